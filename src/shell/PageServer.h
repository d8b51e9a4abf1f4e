#pragma once

#include <QWebEngineUrlSchemeHandler>

#include <map>

// Serves the interface to the window from the program's memory, under a scheme of its own.
class PageServer : public QWebEngineUrlSchemeHandler {
public:
    static constexpr auto scheme = "trevalon";

    // The engine must know the scheme before the application object is made.
    static void register_scheme();

    // Serves a further page, once, and returns its address.
    QUrl offer(QByteArray html);

private:
    void requestStarted(QWebEngineUrlRequestJob*) override;

    std::map<QUrl, QByteArray> m_offered;
};
