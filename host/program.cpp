#include "host/program.h"

#include <QApplication>
#include <QDebug>
#include <QLibrary>
#include <QLibraryInfo>
#include <QMessageBox>
#include <QScopeGuard>
#include <QStringDecoder>
#include <QTranslator>

#include "engine/channels/work_threads.h"
#include "host/main_window.h"
#include "host/platform.h"
#include "host/plugins/plugins.h"
#include "host/session_end.h"

namespace {

QString textOrEmpty(const QByteArray& utf8) {
    QStringDecoder decode{QStringDecoder::Utf8, QStringDecoder::Flag::Stateless};
    const QString text = decode(utf8);
    return decode.hasError() ? QString{} : text;
}

// Qt's own dialogs and the menus of its text fields get French texts.
void speakFrench() {
    auto* texts = new QTranslator{qApp};
    if (texts->load("qtbase_fr", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(texts);
}

// Lets the program end without a question when the session is over.
class SystemQuit : public QObject {
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Quit) return false;
        QCoreApplication::exit(0);
        return true;
    }
};

}  // namespace

QStringList argumentTexts(const QByteArrayList& commandLine) {
    QStringList texts;
    for (const QByteArray& argument : commandLine.mid(1)) texts.append(textOrEmpty(argument));
    return texts;
}

int runProgram(Platform& platform, const ApplicationOpener& openApplication) {
    if (!platform.attachToParentConsole() && platform.isDebugged()) platform.openConsole();
    platform.startWindowing();
    QApplication::setQuitOnLastWindowClosed(false);
    speakFrench();
    SystemQuit systemQuit;
    qApp->installEventFilter(&systemQuit);

    MainWindow window{platform};
    // The exit is queued, since the application may close the window before the event loop runs.
    window.onClosed = [] {
        QMetaObject::invokeMethod(
            qApp, [] { QCoreApplication::exit(0); }, Qt::QueuedConnection);
    };
    holdSessionEnd(window);
    // The application may only go once all drawing has ended, since documents are drawn with its fonts.
    const auto waitForWork = qScopeGuard(finishWork);
    const Plugins plugins{window, platform};
    QWidget* view = openApplication({.window = &window,
                                     .arguments = argumentTexts(platform.commandLine()),
                                     .afterNextFrame = [&window] { window.showFirstFrame(); }});
    if (!view) return 1;
    const std::unique_ptr<QWidget> closesFirst{view};  // the view may still call the plugins and the window
    window.host(view);
    return QApplication::exec();
}

QString dataFolder() { return QCoreApplication::applicationDirPath() + "/data/"; }

QWidget* openApplicationLibrary(const ApplicationStart& start) {
    QLibrary library{dataFolder() + "app.so"};
    const auto open = reinterpret_cast<ApplicationEntry>(library.resolve(applicationEntryName));
    if (open) return open(start);
    qCritical().noquote() << library.errorString();
    QMessageBox::critical(nullptr, "Tolvi",
                          "Le dossier de Tolvi est incomplet. Copiez-le à nouveau en entier, puis rouvrez Tolvi.");
    return nullptr;
}
