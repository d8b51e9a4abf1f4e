#include "MainWindow.h"

#include "platform/Folders.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QTranslator>

#include <cstdio>

[[noreturn]] static void stop(char const* reason)
{
    std::fprintf(stderr, "trevalon: %s\n", reason);
    std::_Exit(1);
}

// The page's content policy keeps it from foreign addresses, but knows nothing of WebRTC. So the engine sends no datagrams,
// and finds no host for a name or a number.
static void keep_engine_off_the_network()
{
    constexpr auto variable = "QTWEBENGINE_CHROMIUM_FLAGS";
    qputenv(variable, qgetenv(variable) + R"( --force-webrtc-ip-handling-policy=disable_non_proxied_udp --host-resolver-rules="MAP * ~NOTFOUND, EXCLUDE localhost")");
}

int main(int argument_count, char** arguments)
{
    auto folder = data_folder();
    if (!folder)
        stop("there is no folder for the data: neither XDG_DATA_HOME nor HOME names one that can be used");

    PageServer::register_scheme();
    keep_engine_off_the_network();
    // Qt itself would explain a missing display in a dozen lines.
    qInstallMessageHandler([](QtMsgType type, QMessageLogContext const&, QString const&) {
        if (type == QtFatalMsg)
            stop("there is no display on which a window can be opened");
    });
    // Dialogues, the engine's own texts and the form of times in inputs follow the interface, not the computer.
    QLocale::setDefault(QLocale(QLocale::Russian, QLocale::Russia));
    QApplication application(argument_count, arguments);
    QTranslator translator;
    if (translator.load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(&translator);
    qInstallMessageHandler(nullptr);

    Dispatcher dispatcher(*folder);
    MainWindow window(dispatcher);
    auto status = application.exec();
    // The last commands still answer to the window.
    dispatcher.close();
    return status;
}
