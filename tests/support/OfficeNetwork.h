#pragma once

#include <fcntl.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cstring>
#include <stdexcept>
#include <string>

// A network of this test's own, in which every address from 10.0.0.0 to 10.255.255.255 is this computer's. What the test
// starts from then on, threads and processes, is in it too.
class OfficeNetwork {
public:
    OfficeNetwork()
    {
        auto const user = getuid();
        // Only root may make a network namespace directly; others get that right from a user
        // namespace of their own. Linux refuses a new user namespace to a process with several
        // threads, so construct this before any start.
        require(unshare(user == 0 ? CLONE_NEWNET : CLONE_NEWUSER | CLONE_NEWNET) == 0);
        // For user 1000 this writes "0 1000 1", which makes that user root inside.
        if (user != 0)
            write_file("/proc/self/uid_map", "0 " + std::to_string(user) + " 1");

        ifreq request { .ifr_ifrn = { "lo" }, .ifr_ifru = {} };
        auto const control = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        auto const set = [&](unsigned long what, std::uint32_t address) {
            sockaddr_in const value { .sin_family = AF_INET, .sin_port = 0, .sin_addr = { htonl(address) }, .sin_zero = {} };
            std::memcpy(&request.ifr_addr, &value, sizeof(value));
            require(ioctl(control, what, &request) == 0);
        };
        set(SIOCSIFADDR, 0x0a000001);
        set(SIOCSIFNETMASK, 0xff000000);
        // The interface of a new namespace starts down and carries nothing until this is set.
        request.ifr_flags = IFF_UP;
        require(ioctl(control, SIOCSIFFLAGS, &request) == 0);
        close(control);
    }

private:
    static void require(bool success)
    {
        if (!success)
            throw std::runtime_error("this system gives no network to a test");
    }

    static void write_file(char const* path, std::string const& text)
    {
        auto const file = open(path, O_WRONLY | O_CLOEXEC);
        // The kernel takes a user map in a single write, so a partial one counts as failure.
        require(write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size()));
        close(file);
    }
};
