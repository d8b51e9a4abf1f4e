/*
 * Sends one HTTPS request with libcurl and enforces its own limits on time and size, and checks
 * origins and tokens that come as text. send sets up a handle and drives it in a loop, while the
 * callbacks of Exchange collect the reply in the same thread. After each round the loop compares
 * the progress with the one before, and gives up when nothing has moved for too long or the whole
 * takes too long. Stop requests from other threads wake the loop. What curl reports at the end is
 * then turned into a reply or one of three failures.
 */
#include "platform/Https.h"

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <curl/curl.h>
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <memory>
#include <new>

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

// What a request and its reply may take, each for itself. Whatever takes longer must come on at this speed at least: a large journal
// gets through a slow line, and nobody who drips holds his place.
constexpr auto most_time = 15'000ms;
constexpr std::size_t least_speed = 32 << 10; // in bytes a second
constexpr std::size_t most_header_bytes = 16 << 10;
constexpr std::size_t most_reason_bytes = 4 << 10;

// What a request waits for, and how long it may wait while nothing moves.
enum class Step {
    FindHost,
    Connect,
    Secure,
    Send,
    GetHeaders,
    GetBody,
};
// Indexed by Step, so the order here must be that of the enum.
constexpr std::chrono::milliseconds most_waiting[] { 1500ms, 2500ms, 3500ms, 3500ms, 7000ms, 3500ms };

struct Exchange {
    HttpsRequest const& request;
    CURL* handle;
    HttpsReply reply {};
    std::size_t header_bytes { 0 };
    std::size_t most_body_bytes { 0 };
    bool is_too_large { false };

    // Called for each line, the empty one behind the headers included. Returning less than the size ends the exchange.
    static std::size_t take_header(char const* line, std::size_t, std::size_t size, void* user)
    {
        auto& exchange = *static_cast<Exchange*>(user);
        // Counts all lines together, those of interim replies included, so many short headers
        // reach the limit as surely as one long one.
        exchange.header_bytes += size;
        if (exchange.header_bytes > most_header_bytes)
            return 0;
        if (*line != '\r' && *line != '\n')
            return size;
        auto const status = exchange.read_info<long>(CURLINFO_RESPONSE_CODE);
        if (status < 200)
            return size; // another one follows
        exchange.reply.status = status;
        if (status == 200)
            exchange.most_body_bytes = exchange.request.most_reply_bytes;
        else if (exchange.request.wants_reason && (status == 409 || status == 422))
            exchange.most_body_bytes = most_reason_bytes;
        // Returning 0 breaks off a reply whose body nobody wants. The status is already stored, so
        // send still returns it.
        return exchange.most_body_bytes > 0 ? size : 0;
    }

    static std::size_t take_body(char const* bytes, std::size_t, std::size_t size, void* user)
    {
        auto& exchange = *static_cast<Exchange*>(user);
        exchange.is_too_large = exchange.reply.body.size() + size > exchange.most_body_bytes;
        if (exchange.is_too_large)
            return 0;
        exchange.reply.body.append(bytes, size);
        return size;
    }

    // The step, and how many bytes of the request or of the reply have arrived.
    std::pair<Step, std::size_t> progress() const
    {
        if (reply.status)
            return { Step::GetBody, reply.body.size() };
        // curl reports 0 for a time until that step is done, so the first 0 in this order shows
        // the step that is under way.
        if (!read_info<curl_off_t>(CURLINFO_NAMELOOKUP_TIME_T))
            return { Step::FindHost, 0 };
        if (!read_info<curl_off_t>(CURLINFO_CONNECT_TIME_T))
            return { Step::Connect, 0 };
        if (!read_info<curl_off_t>(CURLINFO_APPCONNECT_TIME_T))
            return { Step::Secure, 0 };
        auto const sent = static_cast<std::size_t>(read_info<curl_off_t>(CURLINFO_SIZE_UPLOAD_T));
        auto const on_their_way = count_bytes_on_their_way();
        bool const is_sent = on_their_way == 0 && sent >= request.json.value_or("").size();
        // Of 50000 bytes sent with 20000 still on their way, 30000 have arrived. The queue also
        // holds headers and encryption, so it can exceed what was sent of the body; std::min keeps
        // the unsigned difference from wrapping around.
        return { is_sent ? Step::GetHeaders : Step::Send, sent - std::min(sent, on_their_way) };
    }

    // What the system has taken over and the other side has not received yet. On a slow line that is a lot.
    std::size_t count_bytes_on_their_way() const
    {
        int count = 0;
        auto const socket = read_info<curl_socket_t>(CURLINFO_ACTIVESOCKET);
        return ioctl(socket, SIOCOUTQ, &count) == 0 ? static_cast<std::size_t>(count) : 0;
    }

    template<typename T>
    T read_info(CURLINFO info) const
    {
        T value {};
        curl_easy_getinfo(handle, info, &value);
        return value;
    }
};

bool is_this_computer(std::string const& host)
{
    in_addr address;
    if (inet_pton(AF_INET, host.c_str(), &address) == 1)
        return ntohl(address.s_addr) >> 24 == 127;
    return curl_strequal(host.c_str(), "localhost");
}

template<auto free>
struct Free {
    void operator()(auto* object) const { free(object); }
};

// What libcurl takes as a list. It must outlive the transfer.
class TextList {
public:
    void add(std::string const& text)
    {
        // On failure the old list is untouched and still owned. On success the result is usually
        // the same head as before, so it must be released first: a reset alone would free the list
        // that it has just taken.
        auto* const longer = curl_slist_append(m_list.get(), text.c_str());
        if (!longer)
            throw std::bad_alloc();
        (void)m_list.release();
        m_list.reset(longer);
    }
    curl_slist* get() const { return m_list.get(); }

private:
    std::unique_ptr<curl_slist, Free<curl_slist_free_all>> m_list;
};

}

Result<HttpsReply, HttpsFailure> HttpsClient::send(HttpsRequest const& request, std::stop_token stop) const
{
    TextList headers;
    TextList detour;
    std::unique_ptr<CURLM, Free<curl_multi_cleanup>> const multi { curl_multi_init() };
    std::unique_ptr<CURL, Free<curl_easy_cleanup>> const handle { curl_easy_init() };
    if (!multi || !handle)
        throw std::bad_alloc();
    auto const set = [&](CURLoption option, auto value) { curl_easy_setopt(handle.get(), option, value); };

    set(CURLOPT_URL, fmt::format("https://{}:{}{}", request.host, request.port, request.path).c_str());
    set(CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
    set(CURLOPT_SSLVERSION, CURL_SSLVERSION_TLSv1_2);
    set(CURLOPT_USERAGENT, "Trevalon desktop");
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L); // a name that is still being looked up holds nobody up

    // No program that is started meanwhile, such as a file manager, may keep the connection.
    set(
        CURLOPT_OPENSOCKETFUNCTION, +[](void*, curlsocktype, curl_sockaddr* address) -> curl_socket_t {
            return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
        });

    // The search folder is switched off as well, or the authorities of the system would count
    // beside this one.
    if (m_certificate_authority) {
        set(CURLOPT_CAINFO, m_certificate_authority->c_str());
        set(CURLOPT_CAPATH, nullptr);
    } else if (curl_version_info(CURLVERSION_NOW)->capath) {
        set(CURLOPT_CAINFO, nullptr); // the same authorities in one file, all of which would be read first
    }
    // An empty proxy also overrides the one that the environment names.
    if (request.stand_in_port || is_this_computer(request.host))
        set(CURLOPT_PROXY, "");
    if (request.stand_in_port) {
        detour.add(fmt::format("::127.0.0.1:{}", *request.stand_in_port));
        set(CURLOPT_CONNECT_TO, detour.get());
    }

    headers.add("Accept: application/json");
    headers.add("Cache-Control: no-store");
    if (request.bearer_token)
        headers.add(fmt::format("Authorization: Bearer {}", *request.bearer_token));
    // A header with nothing behind the colon is removed, here the form type that curl would add to
    // a POST.
    headers.add(request.json ? "Content-Type: application/json" : "Content-Type:");
    headers.add("Expect:"); // or a large body waits for a permission that few servers give
    set(CURLOPT_HTTPHEADER, headers.get());
    if (request.is_post) {
        // curl keeps only the pointer to the body, so the text behind request.json must live until
        // the transfer ends.
        auto const body = request.json.value_or("");
        set(CURLOPT_POST, 1L);
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
        set(CURLOPT_POSTFIELDS, body.data());
    }

    Exchange exchange { request, handle.get() };
    set(CURLOPT_HEADERFUNCTION, Exchange::take_header);
    set(CURLOPT_HEADERDATA, &exchange);
    set(CURLOPT_WRITEFUNCTION, Exchange::take_body);
    set(CURLOPT_WRITEDATA, &exchange);

    curl_multi_add_handle(multi.get(), handle.get());
    auto const wake = [&] { curl_multi_wakeup(multi.get()); };
    // Without the wake-up, a stop would go unnoticed until the poll runs out. Both callbacks are
    // declared after multi and so are gone before it is.
    std::stop_callback const on_stop(stop, wake);
    std::stop_callback const on_end(m_stop.get_token(), wake);
    auto progress = exchange.progress();
    auto began_at = Clock::now(); // the request, or the reply
    auto moved_at = began_at;
    // Stands when the loop ends by a stop or a limit, before curl has a result of its own.
    auto result = CURLE_OPERATION_TIMEDOUT;
    while (!stop.stop_requested() && !m_stop.stop_requested()) {
        int running = 0;
        curl_multi_perform(multi.get(), &running);
        if (!running) {
            int others;
            if (auto const* end = curl_multi_info_read(multi.get(), &others))
                result = end->data.result;
            break;
        }
        auto const now = Clock::now();
        auto const earlier = std::exchange(progress, exchange.progress());
        if (earlier != progress)
            moved_at = now;
        // The reply gets its own time once its headers are complete. The wait for them still
        // counts as the request's.
        if (earlier.first != progress.first && progress.first == Step::GetBody)
            began_at = now;
        // Every 32 KiB that arrived add a second: a reply of which 1 MiB is here may take 15 + 32
        // = 47 s. A standstill ends it sooner, in the body after 3.5 s.
        auto const deadline = began_at + most_time + std::chrono::seconds(progress.second / least_speed);
        auto const until = std::min(deadline, moved_at + most_waiting[static_cast<std::size_t>(progress.first)]);
        if (now >= until)
            break;
        // Rounded up, since a remainder below 1 ms would become 0 and make the loop spin.
        auto waiting = std::chrono::ceil<std::chrono::milliseconds>(until - now);
        if (progress.first == Step::Send)
            waiting = std::min(waiting, 100ms); // nothing tells when the other side has received the last of it
        curl_multi_poll(multi.get(), nullptr, 0, static_cast<int>(waiting.count()), nullptr);
    }
    curl_multi_remove_handle(multi.get(), handle.get());

    auto& reply = exchange.reply;
    if (!reply.status)
        return fail(result == CURLE_COULDNT_CONNECT ? HttpsFailure::NotConnected : HttpsFailure::Interrupted);
    bool const is_whole = result == CURLE_OK;
    // A refusal is a reply even when it was cut off, as take_header does on purpose; only its
    // incomplete reason is dropped. A status 200 must be whole.
    if (reply.status != 200) {
        if (!is_whole)
            reply.body.clear();
    } else if (exchange.is_too_large || (is_whole && reply.body.empty())) {
        return fail(HttpsFailure::Unusable);
    } else if (!is_whole) {
        return fail(HttpsFailure::Interrupted);
    }
    return std::move(reply);
}

// The host is a view into the text, which must outlive the result.
std::optional<HttpsOrigin> HttpsOrigin::parse(std::string_view text)
{
    constexpr std::string_view scheme = "https://";
    if (!text.starts_with(scheme))
        return {};
    text.remove_prefix(scheme.size());
    if (text.ends_with('/'))
        text.remove_suffix(1);

    HttpsOrigin origin { text, 443 };
    if (auto const colon = text.find(':'); colon != text.npos) {
        origin = { text.substr(0, colon), 0 };
        auto const port = text.substr(colon + 1);
        auto const* const end = port.data() + port.size();
        // from_chars leaves the port at 0 when there are no digits or the number is too large, so
        // "" and "70000" fail by the last test. "80a" fails because the reading stops before the
        // end.
        if (port.size() > 5 || std::from_chars(port.data(), end, origin.port).ptr != end || !origin.port)
            return {};
    }
    if (origin.host.size() > 253)
        return {};

    auto is_letter_or_digit = [](char character) {
        return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') || (character >= '0' && character <= '9');
    };
    // Takes one label after the other: of "a.b" first "a", then "b", which is all that is left and
    // ends the loop. An empty host, "a..b" and "a." fail by their empty label.
    for (auto rest = origin.host;;) {
        auto const label = rest.substr(0, rest.find('.'));
        if (label.empty() || label.size() > 63 || !is_letter_or_digit(label.front()) || !is_letter_or_digit(label.back())
            || !std::ranges::all_of(label, [&](char character) { return character == '-' || is_letter_or_digit(character); }))
            return {};
        if (label.size() == rest.size())
            return origin;
        rest.remove_prefix(label.size() + 1);
    }
}

bool is_bearer_token(std::string_view text)
{
    constexpr std::string_view characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~+/";
    // Equals signs may stand only at the end. In "abc==" the last other character is at 2 and the
    // first one outside the set at 3, which is valid; in "a=b" they are at 2 and 1. Without a bad
    // character npos is the larger, and a text of nothing but equals signs has no last.
    auto const last = text.find_last_not_of('=');
    return text.size() <= 512 && last != text.npos && text.find_first_not_of(characters) > last;
}
