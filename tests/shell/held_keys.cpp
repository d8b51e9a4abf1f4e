/*
 * Sends key presses and releases with chosen timestamps through the HeldKeys event filter and
 * checks which presses reach the window marked as repeats.
 */
#include "HeldKeys.h"

#include <gmock/gmock.h>

#include <vector>

// Hears which presses the page would take for new ones.
struct Window : QWindow {
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress)
            are_new.push_back(!static_cast<QKeyEvent*>(event)->isAutoRepeat());
        return QWindow::event(event);
    }

    std::vector<bool> are_new;
};

TEST(HeldKeys, AreToldFromTheirPresses)
{
    int argument_count = 1;
    char name[] = "test";
    char* arguments[] { name, nullptr };
    QGuiApplication application(argument_count, arguments);
    HeldKeys held_keys;
    // A filter on the application sees each event before the window does, so are_new records what
    // held_keys has made of it.
    application.installEventFilter(&held_keys);
    Window window;
    window.show();
    window.requestActivate();
    QCoreApplication::processEvents();
    auto send = [&](QEvent::Type type, quint32 key, quint64 at) {
        QKeyEvent event(type, 0, {}, key, 0, 0);
        event.setTimestamp(at);
        QCoreApplication::sendEvent(&window, &event);
    };

    // Key 36 pressed at 700, the very time of its release, is a repeat. Key 37 at 740 shares the
    // time but not the key, and 36 at 790 comes 50 after its release, so both are new.
    send(QEvent::KeyPress, 36, 100);
    send(QEvent::KeyRelease, 36, 700);
    send(QEvent::KeyPress, 36, 700); // the same finger
    send(QEvent::KeyRelease, 36, 740);
    send(QEvent::KeyPress, 37, 740); // another one
    send(QEvent::KeyPress, 36, 790);
    EXPECT_THAT(window.are_new, testing::ElementsAre(true, false, true, true));
}
