/*
 * Drives a dispatcher in a temporary folder and measures each call. The constructor imports a
 * package and keeps the epoch it gets back, which later calls send as a header. A call blocks
 * until its answer arrives, so the locals that the callback refers to stay alive, and a failed
 * answer comes back as an empty value.
 */
#pragma once

#include <semaphore>

#include "commands/Dispatcher.h"
#include "support/TemporaryFolder.h"

// The program with the competition open, called as by the page.
class Program {
public:
    static inline std::string const code = std::string(43, 'A');

    explicit Program(std::string const& package)
    {
        auto opened = call("import_workspace_slot", { { "packageText", package }, { "transferCode", code } });
        m_epoch = *opened.find("epoch")->get<std::string>();
    }

    // With the content of a file in place of the arguments, if there is one.
    json::Value call(std::string name, json::Value::Object arguments, std::optional<Bytes> file = {})
    {
        std::binary_semaphore answered(0);
        Answer answer;
        std::chrono::steady_clock::time_point end;
        Call call { .name = std::move(name), .arguments = json::write(json::Value(std::move(arguments))), .body = std::move(file) };
        if (m_epoch)
            call.headers = { { "x-trevalon-workspace-epoch", *m_epoch } };
        call.answer = [&](Answer given) {
            // Taken before anything else in the callback, so that copying the answer and waking
            // the caller are not counted.
            end = std::chrono::steady_clock::now();
            answer = std::move(given);
            answered.release();
        };
        auto const start = std::chrono::steady_clock::now();
        m_dispatcher.dispatch(std::move(call));
        answered.acquire();
        duration_of_last_call = end - start;
        return answer.ok ? json::parse(answer.json).value() : json::Value();
    }

    std::chrono::duration<double> duration_of_last_call {};

private:
    TemporaryFolder m_folder;
    Dispatcher m_dispatcher { m_folder.path };
    std::optional<std::string> m_epoch;
};
