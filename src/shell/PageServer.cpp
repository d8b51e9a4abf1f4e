/*
 * Answers the engine's requests under the program's own scheme, first from pages offered under a
 * single-use address, then from the stored files of the interface.
 */
#include "PageServer.h"

#include "StoredFiles.h"

#include <QBuffer>
#include <QUuid>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>

void PageServer::register_scheme()
{
    QWebEngineUrlScheme description(scheme);
    description.setSyntax(QWebEngineUrlScheme::Syntax::Host);
    description.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled);
    QWebEngineUrlScheme::registerScheme(description);
}

QUrl PageServer::offer(QByteArray html)
{
    QUrl const address(QString("%1://office/%2").arg(scheme, QUuid::createUuid().toString(QUuid::WithoutBraces)));
    m_offered.emplace(address, std::move(html));
    return address;
}

void PageServer::requestStarted(QWebEngineUrlRequestJob* request)
{
    // A child of the request, so that the buffer lives as long as the engine may read from it.
    auto* content = new QBuffer(request);
    // extract takes the page out of the map, so a second request for its address falls through to
    // the stored files.
    if (auto const offered = m_offered.extract(request->requestUrl())) {
        content->setData(offered.mapped());
        request->reply("text/html;charset=utf-8", content);
        return;
    }
    auto const& file = find_stored_file(request->requestUrl().path(QUrl::FullyDecoded));
    content->setData(file.decompress());
    request->reply(QByteArray(file.content_type.data(), file.content_type.size()) + ";charset=utf-8", content);
}
