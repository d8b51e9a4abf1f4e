#include "Program.h"

#include "HeldKeys.h"
#include "MainWindow.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QMessageBox>
#include <QTranslator>

#include <cstdio>

// The page's content policy keeps it from foreign addresses, but knows nothing of WebRTC. So the engine sends no datagrams,
// and finds no host for a name or a number.
static void keep_engine_off_the_network()
{
    constexpr auto variable = "QTWEBENGINE_CHROMIUM_FLAGS";
    qputenv(variable, qgetenv(variable) + R"( --force-webrtc-ip-handling-policy=disable_non_proxied_udp --host-resolver-rules="MAP * ~NOTFOUND, EXCLUDE localhost")");
}

int run_program(int argument_count, char** arguments, std::optional<std::filesystem::path> const& data_folder, Surroundings surroundings)
{
    PageServer::register_scheme();
    keep_engine_off_the_network();
    // Qt itself would explain a missing display in a dozen lines.
    qInstallMessageHandler([](QtMsgType type, QMessageLogContext const&, QString const&) {
        if (type != QtFatalMsg)
            return;
        std::fputs("trevalon: there is no display on which a window can be opened\n", stderr);
        std::_Exit(1);
    });
    // Dialogues, the engine's own texts and the form of times in inputs follow the interface, not the computer.
    QLocale::setDefault(QLocale(QLocale::Russian, QLocale::Russia));
    QApplication application(argument_count, arguments);
    HeldKeys held_keys;
    application.installEventFilter(&held_keys);
    QTranslator translator;
    if (translator.load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(&translator);
    qInstallMessageHandler(nullptr);

    if (!data_folder) {
        QMessageBox::critical(nullptr, "Trevalon — секретариат",
            "Программа не может создать папку для своих данных.\n\n"
            "Проверьте, что на диске есть свободное место и что в домашнюю папку можно записывать файлы, и запустите программу снова.");
        return 1;
    }

    Dispatcher dispatcher(*data_folder, all_commands(), std::move(surroundings));
    MainWindow window(dispatcher);
    auto status = application.exec();
    // The last commands still answer to the window.
    dispatcher.close();
    return status;
}
