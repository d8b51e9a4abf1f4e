/*
 * Puts the bridge script and this object into the page, then collects body slices per call, hands
 * each call to the dispatcher and emits its answer under the same id. The slices of a call have to
 * arrive before run_command, which takes the body away.
 */
#include "CommandBridge.h"

#include "Scripts.h"
#include "platform/TimeZone.h"

#include <QWebChannel>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>

CommandBridge::CommandBridge(QWebEnginePage& page, PageServer& server, Dispatcher& dispatcher)
    : m_dispatcher(dispatcher)
    , m_printer(page, server)
{
    QWebEngineScript script;
    // At document creation, so that the script is there before the page's own scripts run.
    script.setInjectionPoint(QWebEngineScript::DocumentCreation);
    script.setWorldId(QWebEngineScript::MainWorld);
    script.setSourceCode(read_script(":/qtwebchannel/qwebchannel.js") + read_script(":/shell/bridge.js"));
    page.scripts().insert(script);

    auto* channel = new QWebChannel(&page);
    channel->registerObject("program", this);
    page.setWebChannel(channel);
}

void CommandBridge::receive_body(QString const& call, QString const& slice)
{
    // Each slice is decoded by itself, so a split has to fall between whole groups of four
    // characters: YWJj gives three bytes, but YW and Jj apart give two.
    auto bytes = QByteArray::fromBase64(slice.toLatin1());
    auto& body = m_bodies[call];
    body.insert(body.end(), bytes.begin(), bytes.end());
}

void CommandBridge::run_command(QString const& id, QString const& name, QString const& arguments, bool has_body, QJsonObject const& headers)
{
    Call call { .name = name.toStdString(), .arguments = arguments.toStdString() };
    if (has_body) {
        call.body = std::move(m_bodies[id]);
        m_bodies.erase(id);
    }
    for (auto header = headers.begin(); header != headers.end(); ++header)
        call.headers.emplace_back(header.key().toStdString(), header.value().toString().toStdString());
    call.print_report = [this] { return m_printer.print(); };
    call.answer = [this, id](Answer answer) {
        // An answer given in another thread is queued to this object's thread before the signal
        // goes out.
        QMetaObject::invokeMethod(this, [this, id, answer = std::move(answer)] {
            Q_EMIT answered(id, answer.ok, QString::fromStdString(answer.json));
        });
    };
    m_dispatcher.dispatch(std::move(call));
}

QJsonArray CommandBridge::read_time_zone(QString const& name)
{
    QJsonArray changes;
    if (auto zone = TimeZone::find(name.toStdString())) {
        for (auto [time, offset] : zone->clock_changes())
            changes.append(QJsonArray { qint64(time.time_since_epoch().count()), qint64(offset.count()) });
    }
    return changes;
}
