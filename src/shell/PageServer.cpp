#include "PageServer.h"

#include "StoredFiles.h"

#include <QBuffer>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>

void PageServer::register_scheme()
{
    QWebEngineUrlScheme description(scheme);
    description.setSyntax(QWebEngineUrlScheme::Syntax::Host);
    description.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled);
    QWebEngineUrlScheme::registerScheme(description);
}

void PageServer::requestStarted(QWebEngineUrlRequestJob* request)
{
    auto const& file = find_stored_file(request->requestUrl().path(QUrl::FullyDecoded));
    auto* content = new QBuffer(request);
    content->setData(file.decompress());
    request->reply(QByteArray(file.content_type.data(), file.content_type.size()) + ";charset=utf-8", content);
}
