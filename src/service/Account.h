#pragma once

#include "service/AccountRecords.h"
#include "service/WebService.h"

// The one account of the web service that the running program is signed in to. It lives in memory alone. Whoever uses it holds a
// lock meanwhile (session/ApplicationState.h), requests included, so that there is one conversation with the service at a time.

// What the page shows of the account.
struct DesktopAccountStatus {
    struct SignedOut {
        std::optional<bool> logout_confirmed; // after a logout: whether the service knows of it

        static json::Table const fields;
    };
    struct SecondFactor {
        Channel channel;
        bool recovery_available;

        static json::Table const fields;
    };
    struct Connected {
        Channel channel;
        std::string name;
        bool second_factor_passed;
        std::vector<DesktopAccountCompetition> competitions;

        static json::Table const fields;
    };
    struct Offline { // signed in, but what the service last said of the account no longer holds
        Channel channel;

        static json::Table const fields;
    };

    std::variant<SignedOut, SecondFactor, Connected, Offline> state;

    static json::Variants const variants;
};

// Whether the account may have the roster of a competition now.
struct DesktopAccountAccess {
    bool may_export;
    bool second_factor_required;

    static json::Table const fields;
};

struct DesktopAccountPackage {
    std::string package_text;
    std::string transfer_code;

    static json::Table const fields;
};

struct AccountIdentity {
    Channel channel;
    std::string account_id;
};

class Account {
public:
    template<typename T = void>
    using Result = ::Result<T, AccountError>;

    explicit Account(WebService const& service)
        : m_service(service)
    {
    }

    DesktopAccountStatus status() const;
    bool is_signed_in() const { return std::holds_alternative<Active>(m_state); }

    // Ends the session that there was, unless the input is refused. With a second factor the account then waits for it.
    Result<DesktopAccountStatus> log_in(std::string_view channel, std::string_view email, std::string_view password);
    Result<DesktopAccountStatus> pass_second_factor(std::string_view code, bool is_recovery_code);
    DesktopAccountStatus log_out();

    // Loads the name and the competitions anew.
    Result<DesktopAccountStatus> refresh();

    // Of a competition in the list that was loaded last.
    Result<DesktopAccountAccess> check_access(Uuid const& competition);
    Result<DesktopAccountPackage> download_package(Uuid const& competition);

    // Asks the service who is signed in. AccessDenied on another channel than the wanted one, and without a second factor.
    Result<AccountIdentity> identify(std::optional<Channel> wanted = {});

    // Sends a request in the name of the account. A refusal is the answer, and changes nothing here.
    Result<HttpsReply> send(ServiceRequest const&, std::optional<std::string_view> json = {}) const;

    // For a request that showed that the session has ended, or that the list of competitions may be out of date.
    void forget_session() { m_state = SignedOut {}; }
    void forget_view();

private:
    struct SignedOut {
        std::optional<bool> logout_confirmed;
    };
    struct PendingSecondFactor {
        LoginChallenge challenge;
        Channel channel;
    };
    struct View {
        std::string name;
        bool second_factor_passed;
        std::vector<DesktopAccountCompetition> competitions;
    };
    struct Active {
        AccountSession session;
        Channel channel;
        std::optional<View> view;
        std::optional<Uuid> account_id; // once the service has confirmed it for this session
    };

    // One renewal of an expired session is enough for a command.
    enum class Renewal {
        Allowed,
        Used,
    };

    Result<DesktopAccountStatus> accept(AccountSession, Channel);
    std::optional<bool> end_session();
    Result<> renew_session();
    template<typename T>
    Result<T> ask(ServiceRequest const&, Renewal&);
    Result<AccountProfile> load_profile(Renewal&);
    Result<DesktopAccountPackage> load_package(Uuid const& competition);

    WebService const& m_service;
    std::variant<SignedOut, PendingSecondFactor, Active> m_state;
};
