#include <QCommandLineParser>
#include <QCoreApplication>

#include <iostream>

#include "tests/service/local_service.h"

// The local service on its own: prints its address and answers until it is stopped.
int main(int count, char** arguments) {
    QCoreApplication application{count, arguments};
    QCommandLineParser options;
    const QCommandLineOption port{"port", "Listens on this port instead of a free one.", "port", "0"};
    options.addOption(port);
    options.addHelpOption();
    options.process(application);
    try {
        const LocalService service{options.value(port).toUShort()};
        std::cout << service.url().toStdString() << std::endl;
        return application.exec();
    } catch (const std::exception& failure) {
        std::cerr << failure.what() << std::endl;
        return 1;
    }
}
