#include "lan/LanCallers.h"

#include <algorithm>
#include <semaphore>

#include "base/BackgroundJob.h"
#include "lan/LanAddress.h"

namespace {

constexpr std::size_t most_threads = 32;
constexpr std::ptrdiff_t most_conversations = 4;
constexpr std::chrono::milliseconds longest_wait { 75 };

// One thread at a time waits for a caller. It sees to him itself, while the next one waits.
class Reception {
public:
    Reception(Listener& listener, LanGreeting const& greet, std::function<void(LanSession)> const& talk, std::function<void(Ipv4Endpoint const&)> const& on_move)
        : m_listener(listener)
        , m_greet(greet)
        , m_talk(talk)
        , m_on_move(on_move)
        , m_first_address(listener.endpoint())
    {
        m_threads.reserve(most_threads);
    }

    void serve();

private:
    using Places = std::counting_semaphore<most_conversations>;

    struct GiveBack {
        void operator()(Places* places) const { places->release(); }
    };

    // A caller who has proven nothing yet.
    struct Stranger {
        std::array<std::uint8_t, 4> address;
        std::stop_source leave;
    };

    void receive_callers();
    std::optional<Socket> wait_for_caller();
    void keep_reachable();
    void let_next_one_wait();
    void send_stranger_away();
    void see_to(Socket);
    Result<LanSession, LanError> meet(Socket, std::stop_source const& leave);
    std::optional<BackgroundJob> take_thread();

    Listener& m_listener;
    LanGreeting const& m_greet;
    std::function<void(LanSession)> const& m_talk;
    std::function<void(Ipv4Endpoint const&)> const& m_on_move;
    Ipv4Endpoint m_first_address;
    std::chrono::steady_clock::time_point m_next_look {}; // at this computer's addresses
    std::mutex m_door; // held by who waits for a caller and looks at the addresses
    Places m_places { most_conversations };

    std::mutex m_mutex; // guards all below
    std::vector<BackgroundJob> m_threads; // beside the one that serves
    std::size_t m_busy_threads { 0 };
    std::vector<Stranger> m_strangers; // the oldest first
};

void Reception::serve()
{
    receive_callers();
    while (take_thread()) { } // waits for the end of its conversation
}

void Reception::receive_callers()
{
    while (auto caller = wait_for_caller()) {
        see_to(std::move(*caller));
        std::lock_guard const lock(m_mutex);
        --m_busy_threads;
    }
}

// Nothing when nobody will ever come.
std::optional<Socket> Reception::wait_for_caller()
{
    std::lock_guard const turn(m_door);
    while (true) {
        auto caller = m_listener.accept(longest_wait);
        if (!caller)
            return {};
        keep_reachable();
        if (*caller && is_lan_address((*caller)->partner().address))
            return std::move(**caller);
    }
}

// While the office's network is down, another one of this computer may stand in for it. That is left when the first address is back.
void Reception::keep_reachable()
try {
    auto const now = std::chrono::steady_clock::now();
    if (now < m_next_look)
        return;
    m_next_look = now + std::chrono::seconds(1);
    auto const address = find_new_address(m_first_address).value_or(m_first_address);
    if (address != m_listener.endpoint() && m_listener.move_to(address))
        m_on_move(address);
} catch (std::exception const&) {
}

// Some thread always waits for the next caller: a further one, or else that of a stranger.
void Reception::let_next_one_wait()
{
    std::lock_guard const lock(m_mutex);
    if (++m_busy_threads <= m_threads.size())
        return;
    if (m_threads.size() < most_threads) {
        auto thread = BackgroundJob::start("lan-caller", [this](std::stop_token const&) -> Result<> {
            receive_callers();
            return {};
        });
        if (thread)
            return m_threads.push_back(std::move(*thread));
    }
    send_stranger_away();
}

// The oldest from the address that has the most, so that nobody is crowded out by the many connections of another.
void Reception::send_stranger_away()
{
    auto const crowd = [&](Stranger const& stranger) { return std::ranges::count(m_strangers, stranger.address, &Stranger::address); };
    auto const stranger = std::ranges::max_element(m_strangers, {}, crowd);
    if (stranger == m_strangers.end())
        return;
    stranger->leave.request_stop();
    m_strangers.erase(stranger);
}

void Reception::see_to(Socket caller)
try {
    let_next_one_wait();
    std::stop_source leave;
    std::stop_callback const end(m_listener.stop_token(), [&] { leave.request_stop(); });
    caller.set_stop_token(leave.get_token());
    auto session = meet(std::move(caller), leave);
    if (!session)
        return;
    m_places.acquire();
    std::unique_ptr<Places, GiveBack> const place(&m_places);
    m_talk(std::move(*session));
} catch (std::exception const&) {
}

Result<LanSession, LanError> Reception::meet(Socket caller, std::stop_source const& leave)
{
    {
        std::lock_guard const lock(m_mutex);
        m_strangers.push_back({ caller.partner().address, leave });
    }
    auto session = m_greet(std::move(caller));
    std::lock_guard const lock(m_mutex);
    std::erase_if(m_strangers, [&](Stranger const& stranger) { return stranger.leave == leave; });
    return session;
}

std::optional<BackgroundJob> Reception::take_thread()
{
    std::lock_guard const lock(m_mutex);
    if (m_threads.empty())
        return {};
    auto thread = std::move(m_threads.back());
    m_threads.pop_back();
    return thread;
}

}

void serve_lan_callers(Listener& listener, LanGreeting const& greet, std::function<void(LanSession)> const& talk, std::function<void(Ipv4Endpoint const&)> const& on_move)
{
    Reception(listener, greet, talk, on_move).serve();
}
