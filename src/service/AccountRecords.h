#pragma once

#include "json/Record.h"

// What the web service and the account say to each other.

// How someone signs in, and how a session goes on. What a request does not need stays away.
struct AuthRequestBody {
    std::optional<std::string> email {};
    std::optional<std::string> password {};
    std::optional<std::string> challenge_token {};
    std::optional<std::string> code {};
    std::optional<std::string> recovery_code {};
    std::optional<std::string> refresh_token {};
    std::string client { "desktop" };

    static json::Table const fields;
};

// The answer to the right password where a second factor is needed. Otherwise that is a session.
struct LoginChallenge {
    bool second_factor_required;
    std::string token;
    bool recovery_available;

    bool is_sound() const;

    static json::Table const fields;
};

struct AccountSession {
    std::string id;
    std::string access_token;
    std::string refresh_token; // good for one renewal

    bool is_sound() const;

    static json::Table const fields;
};

struct AccountProfile {
    std::string session_id;
    std::string account_id;
    std::string first_name;
    std::string last_name;
    std::optional<std::string> middle_name;
    bool second_factor_passed;

    std::string full_name() const;

    static json::Table const fields;
};

enum class CompetitionStatus : std::uint8_t {
    Draft,
    Published,
    RegistrationOpen,
    RegistrationClosed,
    InProgress,
    Finished,
    Cancelled,
};
constexpr std::array<std::string_view, 7> spellings(CompetitionStatus)
{
    return { "draft", "published", "registration_open", "registration_closed", "in_progress", "finished", "cancelled" };
}

struct DesktopAccountCompetition {
    std::string id;
    std::string name;
    CompetitionStatus status;
    std::string starts_on;
    std::string ends_on;
    std::optional<std::string> venue;

    bool is_sound() const;

    static json::Table const fields;
};

// What the account may do with the roster of a competition.
struct PackageOptions {
    struct Actions {
        bool may_export;

        static json::Table const fields;
    };

    Actions next_actions;
    bool second_factor_required;

    static json::Table const fields;
};

struct PackageDownload {
    json::Value package;
    std::string transfer_code;

    static json::Table const fields;
};
