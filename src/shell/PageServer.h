#pragma once

#include <QWebEngineUrlSchemeHandler>

// Serves the interface to the window from the program's memory, under a scheme of its own.
class PageServer : public QWebEngineUrlSchemeHandler {
public:
    static constexpr auto scheme = "trevalon";

    // The engine must know the scheme before the application object is made.
    static void register_scheme();

private:
    void requestStarted(QWebEngineUrlRequestJob*) override;
};
