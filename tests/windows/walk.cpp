/*
 * Plays one of two fixed scripts of keystrokes against the running program, from a thread of its
 * own. Keys go out through SendInput and land wherever Windows has the keyboard focus; what the
 * program shows comes back through tell, which runs a question on the GUI thread and blocks until
 * it is answered. The scripts wait for a text before the steps that depend on it, since a key sent
 * too early would land elsewhere. A text, control or download that doesn't turn up ends the whole
 * process with exit code 1, after a picture and a list of texts.
 */
#include <windows.h>

#include <QAccessible>
#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QGenericPlugin>
#include <QScreen>
#include <QStandardPaths>
#include <QWidget>

#include <cstdio>
#include <thread>

// Uses the built program as a person with a keyboard and a scan gun would: by real keys, and by what a screen reader
// tells. It comes into the program as a plugin of Qt's, and .ci/windows/walk.sh says what it is for.

namespace {

using namespace std::chrono_literals;

// The screen's texts, in reading order.
QStringList textsWithin(QAccessibleInterface* part) {
    // An invisible part hides everything below it too. Null comes in while no window is shown, and
    // gives an empty list, so that waitFor simply asks again.
    if (!part || part->state().invisible) return {};
    QStringList texts{part->text(QAccessible::Name)};
    for (int i = 0; i < part->childCount(); ++i) texts += textsWithin(part->child(i));
    return texts;
}

QWidget* window() {
    const QWidgetList all = QApplication::topLevelWidgets();
    const auto shown = std::ranges::find_if(all, [](QWidget* each) { return each->isVisible(); });
    return shown == all.end() ? nullptr : *shown;
}
QStringList screen() { return textsWithin(QAccessible::queryAccessibleInterface(window())); }

// Empty when nothing has the focus, which goTo takes as not there yet.
QString focusedName() {
    auto* focused = QAccessible::queryAccessibleInterface(QApplication::focusWidget());
    return focused ? focused->text(QAccessible::Name) : QString{};
}

// On a thread of its own, like anybody outside. The program is asked for what it shows between two of its own works.
class Person {
public:
    void press(WORD key) {
        INPUT strokes[2]{};
        for (INPUT& stroke : strokes) {
            stroke.type = INPUT_KEYBOARD;
            stroke.ki.wVk = key;
            stroke.ki.wScan = WORD(MapVirtualKeyW(key, MAPVK_VK_TO_VSC));
        }
        // The first stroke keeps its zeroed flags, which means key down.
        strokes[1].ki.dwFlags = KEYEVENTF_KEYUP;
        SendInput(2, strokes, sizeof(INPUT));
    }

    // Digits only: '7' is 0x37, also the virtual key of 7, but 'a' is 0x61, which is 1 on the
    // number pad.
    void type(const QByteArray& digits, std::chrono::milliseconds pace = 120ms) {
        for (const char digit : digits) {
            press(WORD(digit));
            std::this_thread::sleep_for(pace);
        }
    }
    void scan(const QByteArray& number) {
        type(number, 5ms);
        press(VK_RETURN);
    }

    // Goes there by Tab or an arrow.
    void goTo(const QString& control, WORD key = VK_TAB) {
        waitFor(control);
        // Looks before the first press, so a control that already has the focus costs no key.
        for (int presses = 0; !tell(focusedName).startsWith(control); ++presses) {
            if (presses == 100) fail("No key leads to “" + control + "”");
            // Read before the press, as the focus may have moved by the time the press returns.
            const QString before = tell(focusedName);
            press(key);
            // Running out of time is no failure here: between two neighbours of the same name no
            // change is seen, and the next press follows after a second.
            wait([&] { return tell(focusedName) != before; }, 1s);  // two may have the same name
        }
    }
    void choose(const QString& control) {
        goTo(control);
        press(VK_RETURN);
    }

    void waitFor(const QString& text) {
        const auto isThere = [&text] {
            return std::ranges::any_of(screen(), [&](const QString& each) { return each.startsWith(text); });
        };
        if (!wait([&] { return tell(isThere); }, patience)) fail("“" + text + "” isn't there");
    }

    void keepPicture(const QString& name) {
        tell([&] { return QGuiApplication::primaryScreen()->grabWindow().save(folder() + name + ".png"); });
    }

    // Takes a wildcard such as "*.pdf". A match from before counts as well, so the folder must
    // start without one.
    void waitForDownload(const QString& kind) {
        const QDir folder{QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)};
        if (!wait([&] { return !folder.entryList({kind}).isEmpty(); }, patience))
            fail("No " + kind + " is in " + folder.path());
    }

    void closeWindow() {
        // Posted, so this thread doesn't wait for the window to deal with it; the handle itself is
        // asked for on the GUI thread.
        PostMessageW(tell([] { return HWND(window()->winId()); }), WM_SYSCOMMAND, SC_CLOSE, 0);
    }

private:
    static constexpr auto patience = 60s;

    static QString folder() { return qEnvironmentVariable("TOLVI_WALK") + '/'; }

    // Must not be called on the GUI thread, which would then wait for itself. The blocking is also
    // what lets questions capture the caller's locals by reference.
    template <class Question>
    std::invoke_result_t<Question> tell(Question question) {
        std::invoke_result_t<Question> answer{};
        QMetaObject::invokeMethod(
            qApp, [&] { answer = question(); }, Qt::BlockingQueuedConnection);
        return answer;
    }

    template <class Condition>
    bool wait(Condition isTrue, std::chrono::milliseconds patience) {
        QElapsedTimer timer;
        timer.start();
        while (!isTrue()) {
            if (timer.hasExpired(patience.count())) return false;
            std::this_thread::sleep_for(20ms);
        }
        return true;
    }

    [[noreturn]] void fail(const QString& what) {
        keepPicture("failure");
        const QStringList shown = tell(screen);
        std::fprintf(stderr, "%s. The screen says:\n  %s\n", qUtf8Printable(what), qUtf8Printable(shown.join("\n  ")));
        std::fflush(stderr);
        // Ends the process without destructors or exit handlers, while the GUI thread may still be
        // running, hence the flush before it.
        TerminateProcess(GetCurrentProcess(), 1);
        std::abort();
    }
};

void sell(Person& person) {
    person.waitFor("IMEI du téléphone vendu");
    person.scan(qgetenv("TOLVI_WALK_PHONE"));  // at once
    person.press(VK_F2);
    person.waitFor("Montant reçu");
    person.keepPicture("payment");
    person.press(VK_RETURN);
    person.waitFor("Vente enregistrée");
}

void firstDay(Person person) {
    person.choose("Se connecter avec un numéro");
    person.waitFor("Téléphone ou email");
    person.type("771234567");
    person.press(VK_TAB);
    person.type("2580");             // signs in with its last digit
    person.goTo("Tableau de bord");  // in the menu, which is one stop for Tab
    person.goTo("Mon compte", VK_UP);
    person.press(VK_RETURN);
    person.choose("Vue Caisse");
    sell(person);
    person.choose("Facture et détail");
    person.choose("Reçu ou facture");
    // The comma matters: names are matched by their beginning, and "Reçu" alone would also fit
    // "Reçu ou facture".
    person.choose("Reçu, ");
    person.choose("Partager");
    person.waitForDownload("*.pdf");
    person.keepPicture("receipt");
    person.closeWindow();
}

// Has no sign-in: the program must open on the sale by itself, or sell gives up after a minute.
void secondDay(Person person) {
    sell(person);
    person.press(VK_RETURN);
    person.keepPicture("second_day");
    person.closeWindow();
}

}  // namespace

class Walk : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "walk.json")

    QObject* create(const QString&, const QString& day) override {
        // Every specification but "firstDay" gets the second day. Detached because create has to
        // return before the event loop can answer the thread's questions.
        std::thread{day == u"firstDay" ? firstDay : secondDay, Person{}}.detach();
        return new QObject{this};
    }
};

#include "walk.moc"
