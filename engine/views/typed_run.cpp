#include "engine/views/typed_run.h"

#include <QWidget>

void TypedRun::add(const QKeyEvent& letter) {
    const qint64 now = timeOf(letter);
    if (now - lastAt > rest) text.clear();
    if (text.isEmpty()) begunAt = now;
    lastAt = now;
    text += letter.text();
}

static int awaitedGuns = 0;

Timer whenGunIsDone(std::function<void()> call) {
    constexpr Millis untilThen = 80ms;
    ++awaitedGuns;
    std::shared_ptr<void> mark{nullptr, [](void*) { --awaitedGuns; }};
    return after(untilThen, [mark, call = std::move(call)]() mutable {
        mark.reset();
        callSafely(call);
    });
}

bool isGunAwaited() { return awaitedGuns > 0; }

void typeIn(QWidget& field, const QString& letters) {
    QInputMethodEvent typed;
    typed.setCommitString(letters);
    static_cast<QObject&>(field).event(&typed);
}

bool isLetter(const QKeyEvent& key) {
    const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier);
    return !isCommand && !key.text().isEmpty() && key.text().front().isPrint();
}

bool isShift(const QKeyEvent& key) {
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

bool isEnter(const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

// A screen reader hands keys on without the time at which they were pressed.
qint64 timeOf(const QKeyEvent& key) { return key.timestamp() ? qint64(key.timestamp()) : qint64(uptime()); }
