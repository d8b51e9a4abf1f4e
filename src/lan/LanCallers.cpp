#include "lan/LanCallers.h"

#include <semaphore>

#include "base/WorkerPool.h"
#include "lan/LanAddress.h"

static constexpr std::ptrdiff_t most_callers = 4;
static constexpr std::chrono::milliseconds longest_wait { 75 };

void serve_lan_callers(Listener& listener, std::function<void(Socket)> const& talk)
{
    std::counting_semaphore<most_callers> places(most_callers);
    WorkerPool conversations;
    while (true) {
        places.acquire();
        auto caller = listener.accept(longest_wait);
        if (!caller)
            break;
        if (!*caller || !is_lan_address((*caller)->partner().address)) {
            places.release();
            continue;
        }
        conversations.run([&, caller = std::make_shared<Socket>(std::move(**caller))] {
            try {
                talk(std::move(*caller));
            } catch (std::exception const&) {
            }
            places.release();
        });
    }
    conversations.finish();
}
