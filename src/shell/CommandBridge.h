#pragma once

#include "commands/Dispatcher.h"

#include "Printing.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QObject>
#include <QWebEnginePage>

// Carries the page's command calls to the dispatcher and the answers back. In the page, bridge.js offers it as
// trevalon.invoke. The page's engine has time zones of its own, which grow old; trevalon.readTimeZone gives it those of the
// program, and trevalon.setClosingQuestion has the window ask in the page's words.
class CommandBridge : public QObject {
    Q_OBJECT
public:
    CommandBridge(QWebEnginePage&, PageServer&, Dispatcher&);

    // Forgets what a page had begun to send when it ended.
    void forget_bodies() { m_bodies.clear(); }

    // Called by bridge.js. The body of a call comes first, in slices.
    Q_INVOKABLE void receive_body(QString const& call, QString const& slice_in_base64);
    Q_INVOKABLE void run_command(QString const& call, QString const& name, QString const& arguments, bool has_body, QJsonObject const& headers);

    // The changes of the zone's clocks, each as [seconds from 1970 on, seconds ahead of UTC]. None for an unknown zone.
    Q_INVOKABLE QJsonArray read_time_zone(QString const& name);

    Q_INVOKABLE void set_closing_question(QString const& question) { Q_EMIT closing_question_changed(question); }

Q_SIGNALS:
    void answered(QString const& call, bool succeeded, QString const& json);
    void closing_question_changed(QString const& question);

private:
    Dispatcher& m_dispatcher;
    ReportPrinter m_printer;
    std::map<QString, Bytes> m_bodies;
};
