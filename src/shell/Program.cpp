#include "Program.h"

#include "MainWindow.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QTranslator>

#include <cstdio>

void refuse_to_start(char const* reason)
{
    std::fprintf(stderr, "trevalon: %s\n", reason);
    std::_Exit(1);
}

int run_program(int argument_count, char** arguments, std::filesystem::path const& data_folder, Surroundings surroundings)
{
    PageServer::register_scheme();
    // Qt itself would explain a missing display in a dozen lines.
    qInstallMessageHandler([](QtMsgType type, QMessageLogContext const&, QString const&) {
        if (type == QtFatalMsg)
            refuse_to_start("there is no display on which a window can be opened");
    });
    // Dialogues, the engine's own texts and the form of times in inputs follow the interface, not the computer.
    QLocale::setDefault(QLocale(QLocale::Russian, QLocale::Russia));
    QApplication application(argument_count, arguments);
    QTranslator translator;
    if (translator.load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(&translator);
    qInstallMessageHandler(nullptr);

    Dispatcher dispatcher(data_folder, all_commands(), std::move(surroundings));
    MainWindow window(dispatcher);
    auto status = application.exec();
    // The last commands still answer to the window.
    dispatcher.close();
    return status;
}
