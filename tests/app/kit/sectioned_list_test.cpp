/*
 * Checks what a sectioned list shows when it has no rows, and how its headings move when it has
 * many. The second test compares heights on the stage before and after key presses, so it depends
 * on the window being far shorter than the 60 rows of a section.
 */
#include "app/kit/sectioned_list.h"

#include <QAbstractButton>

#include "engine/views/tap.h"
#include "tests/app/kit/kit_app.h"

namespace {

// Looks at a part before its children and gives the first exact match, or null.
const Part* saying(const QString& text, const Part& from) {
    if (from.spokenText() == text) return &from;
    for (const Part* child : from.children())
        if (const Part* found = saying(text, *child)) return found;
    return nullptr;
}

}  // namespace

TEST(SectionedList, SaysWhyThereIsNothingBelowItsHeader) {
    SectionedList list{.header = Text{"Journal"},
                       .state = {.error = "Pas de réseau."},
                       .onRetry = [] {},
                       .empty = {.title = "Rien encore"},
                       .footer = Text{"C’est tout."}};
    TestApp app{inWindow(list)};
    // The error comes with a way to retry and takes the place of both the empty title and the
    // footer.
    EXPECT_EQ(app.texts(), (QStringList{"Journal", "Pas de réseau.", "Réessayer"}));
    list.state = {};
    app.show(inWindow(list));
    EXPECT_TRUE(app.shows("Rien encore"));
    EXPECT_TRUE(app.hides("C’est tout."));
}

TEST(SectionedList, KeepsTheHeadingOfWhatIsInSight) {
    const auto row = [](int i) -> View { return Tap{.onTap = [] {}, .child = Text{QString{"Vente %1"}.arg(i)}}; };
    TestApp app{inWindow(SectionedList{.sections = {{"Aujourd’hui", 60, row}, {"Hier", 60, row}}}), {}, {600, 400}};
    const auto topOf = [&](const QString& heading) {
        return saying(heading, app.stage().root())->boundsInWindow().center().y();
    };
    const double inPlace = topOf("AUJOURD’HUI");
    // The first Down moves the heading up from its place in the list to the top, where the next
    // three must leave it.
    app.press("Down");
    const double atTop = topOf("AUJOURD’HUI");
    EXPECT_LT(atTop, inPlace);
    app.press("Down, Down, Down");
    EXPECT_EQ(topOf("AUJOURD’HUI"), atTop);
    const QPoint heading = saying("AUJOURD’HUI", app.stage().root())->boundsInWindow().center().toPoint();
    EXPECT_FALSE(qobject_cast<QAbstractButton*>(app.stage().childAt(heading))) << "rows pass below it";
    while (topOf("HIER") > 30) app.press("Down");
    EXPECT_LT(topOf("AUJOURD’HUI"), atTop) << "pushed away by the next one";
    app.press("Down, Down");
    // The second heading ends at the very height where the first one stood.
    EXPECT_EQ(topOf("HIER"), atTop);
}
