#pragma once

#include "engine/views/part.h"

// The text of the screen, in one reading for screen readers and for tests.

// The parts within another that have words or a widget of their own, in reading order. What lies under a dialog isn't
// read. A widget may hold further ones.
std::vector<Part*> spokenWithin(const Part& part);

// Whether a part can be tapped or typed in.
bool isControl(const Part& part);

// A part's label, or else the texts within.
QString spokenName(const Part& part);

// Whether the control or the label around a part says its words already.
bool isSaidAbove(const Part& part);

// The name of a page or dialog: its title, if one is marked, or else its first words that are no control's.
QString spokenTitle(const Part& part);

// Marks the title where a page says something else before it.
struct PageTitle {
    View child;
    static OpenedPart open();
};

// --- screen readers

void speakToScreenReaders();

// Has screen readers say the text at once, wherever they are.
void announce(const Context& from, const QString& text);

// For content that appears while the focus is elsewhere. Its texts are announced when it appears, and when they change,
// unless a dialog lies over it.
struct LiveRegion {
    View child;
    class State;
    static OpenedPart open();
};
