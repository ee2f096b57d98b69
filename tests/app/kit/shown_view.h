/*
 * Shows a single view on a stage of its own, so that a test can read, tap and measure it without a
 * whole app. The constructor and tap each run a frame, and the questions walk the tree of parts
 * from the root anew each time, so nothing found earlier is kept.
 */
#pragma once

#include <QAbstractButton>

#include "app/kit/theme.h"
#include "engine/views/stage.h"

// One part of a screen on its own, in the light theme of wide windows.
class ShownView {
public:
    explicit ShownView(View view, QSize size = {600, 400}) {
        stage_.resize(size);
        stage_.show(withTheme(chooseTheme(false, true), std::move(view)));
        stage_.frame();
    }

    // What a screen reader says, in order.
    QStringList spoken() const { return spokenIn(stage_.root()); }

    // Null when nothing tappable says that.
    QAbstractButton* button(const QString& text) const {
        const Part* part = tappable(stage_.root(), text);
        // The cast holds because tappable returns only parts whose widget is such a button.
        return part ? static_cast<QAbstractButton*>(part->widget()) : nullptr;
    }
    void tap(const QString& text) {
        // Without a match nothing is clicked and nothing is reported, so a test has to check the
        // effect.
        if (QAbstractButton* found = button(text)) found->click();
        stage_.frame();
    }

    // Where a text stands.
    QRectF boundsOf(const QString& text) const {
        const Part* part = saying(stage_.root(), text);
        return part ? part->boundsInWindow() : QRectF{};
    }

private:
    static QStringList spokenIn(const Part& part) {
        QStringList all;
        if (!part.spokenText().isEmpty()) all << part.spokenText();
        // Texts below such a part are left out here, and so they can't be used to find a button
        // around them either.
        if (!part.hidesChildText())
            for (const Part* child : part.children()) all << spokenIn(*child);
        return all;
    }
    static const Part* tappable(const Part& part, const QString& text) {
        // The outermost button wins, and the text may stand anywhere inside it, but must be the
        // whole of what one part says.
        if (dynamic_cast<QAbstractButton*>(part.widget()) && spokenIn(part).contains(text)) return &part;
        for (const Part* child : part.children())
            if (const Part* found = tappable(*child, text)) return found;
        return nullptr;
    }
    static const Part* saying(const Part& part, const QString& text) {
        // Children come first, so the bounds are those of the innermost part that says the text.
        for (const Part* child : part.children())
            if (const Part* found = saying(*child, text)) return found;
        return part.spokenText() == text ? &part : nullptr;
    }

    Stage stage_;
};
