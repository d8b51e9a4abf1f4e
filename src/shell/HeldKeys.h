#pragma once

#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>

// An X server repeats a held key as pairs of a release and a press. When the two reach Qt one by one, as on a busy computer, it takes
// the second for a new press, and the page would do once more what the key has asked for. Both have the same time, so that they can be
// told from the presses of a finger.
class HeldKeys : public QObject {
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if ((event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) || receiver != QGuiApplication::focusWindow())
            return false;
        auto const& key = static_cast<QKeyEvent const&>(*event);
        auto const is_press = key.type() == QEvent::KeyPress;
        if (!is_press) {
            m_released_key = key.nativeScanCode();
            m_released_at = key.timestamp();
        }
        auto const is_known = key.timestamp() != 0; // or it comes from another program, such as a keyboard on the screen
        if (!is_press || !is_known || key.isAutoRepeat() || key.nativeScanCode() != m_released_key || key.timestamp() != m_released_at)
            return false;
        QKeyEvent held(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(), key.nativeModifiers(), key.text(), true);
        held.setTimestamp(key.timestamp());
        QGuiApplication::sendEvent(receiver, &held);
        event->setAccepted(held.isAccepted());
        return true;
    }

    quint32 m_released_key { 0 };
    quint64 m_released_at { 0 };
};
