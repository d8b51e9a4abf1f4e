#include "lan/LanCallers.h"

#include "base/BackgroundJob.h"
#include "lan/LanAddress.h"

static constexpr std::size_t most_callers = 4;
static constexpr std::chrono::milliseconds longest_wait { 75 };

void serve_lan_callers(Listener& listener, std::function<void(Socket)> const& talk)
{
    // One thread at a time waits for a caller. It talks to him itself, while the next one waits.
    std::mutex waiting;
    auto const receive = [&](std::stop_token const&) -> Result<> {
        while (true) {
            std::unique_lock lock(waiting);
            auto caller = listener.accept(longest_wait);
            lock.unlock();
            if (!caller)
                return {};
            if (!*caller || !is_lan_address((*caller)->partner().address))
                continue;
            try {
                talk(std::move(**caller));
            } catch (std::exception const&) {
            }
        }
    };

    std::vector<BackgroundJob> others;
    while (others.size() + 1 < most_callers) {
        auto other = BackgroundJob::start("lan-caller", receive);
        if (!other)
            break; // fewer will do
        others.push_back(std::move(*other));
    }
    (void)receive({});
}
