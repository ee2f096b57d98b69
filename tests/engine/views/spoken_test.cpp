/*
 * Checks what assistive software gets from the stage: roles, names, states, actions, editable text
 * and announcements. The tests query the accessible interface of the stage, turn the tree below it
 * into lines of text and compare these, or look up one control by its name and act on it.
 * Announcements are read from the same lines, of which they are the last. Small components with a
 * build method start overlays or notices, as these need the Context of a view that is on the
 * stage.
 */
#include "engine/views/spoken.h"

#include <gmock/gmock.h>

#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/notice.h"
#include "engine/views/overlay.h"
#include "engine/views/pages.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

// All that a screen reader finds, one line each: "role name, states", indented by depth.
QStringList heard(QAccessibleInterface* from, int depth = 0) {
    QStringList lines;
    for (int i = 0; i < from->childCount(); ++i) {
        QAccessibleInterface* child = from->child(i);
        // Each visit also checks that the tree agrees with itself both ways, from parent to child
        // and back.
        EXPECT_EQ(from->indexOfChild(child), i);
        EXPECT_EQ(child->parent(), from);
        const QString name = child->text(QAccessible::Name);
        if (!name.isEmpty()) {
            QString line = QString(2 * depth, ' ') + qAccessibleRoleString(child->role()) + " " + name;
            if (child->state().selected) line += ", selected";
            if (child->state().checked) line += ", checked";
            if (child->state().disabled) line += ", disabled";
            lines << line;
        }
        lines << heard(child, depth + !name.isEmpty());
    }
    return lines;
}

// Takes the first exact match, depth first, and may return the starting point itself. It gives
// nullptr when there is none, while the callers use the result at once, so the name they ask for
// must be there.
QAccessibleInterface* controlNamed(QAccessibleInterface* from, const QString& name) {
    if (from->text(QAccessible::Name) == name) return from;
    for (int i = 0; i < from->childCount(); ++i)
        if (QAccessibleInterface* found = controlNamed(from->child(i), name)) return found;
    return nullptr;
}

}  // namespace

// The row hides its child texts behind its own label, yet the button within it must still be
// found, one level deeper. The switch has no label and is named by joining its texts; without an
// onTap it counts as disabled. Being selected is told as "selected" for the tab but as "checked"
// for the switch.
TEST(Spoken, ScreenReadersHearTextsAndControlsByTheirTexts) {
    QStringList done;
    const View row = Tap{.onTap = [] {},
                         .spokenLabel = "Awa Diop, 25 000 F",
                         .role = Role::ListItem,
                         .hidesChildText = true,
                         .spokenActions = {{"Archiver", [&] { done << "archived"; }}},
                         .child = Row{.children = {Text{"Awa Diop"}, Text{"25 000 F"},
                                                   Tap{.onTap = [&] { done << "paid"; }, .child = Text{"Régler"}}}}};
    TestApp app{Column{
        .children = {
            Text{"Dettes"},
            Tap{.onTap = [] {}, .role = Role::Tab, .isSelected = true, .child = Text{"En retard"}},
            Tap{.role = Role::Switch, .isSelected = true, .child = Column{.children = {Text{"TVA"}, Text{"18 %"}}}},
            Expanded{Scroll{.child = row}},
        }}};
    QAccessibleInterface* stage = QAccessible::queryAccessibleInterface(&app.stage());
    EXPECT_EQ(heard(stage), (QStringList{
                                "StaticText Dettes",
                                "PageTab En retard, selected",
                                "CheckBox TVA, 18 %, checked, disabled",
                                "ListItem Awa Diop, 25 000 F",
                                "  Button Régler",
                            }));

    // The row's extra action is called by its own name, the button by the standard name for
    // pressing.
    controlNamed(stage, "Awa Diop, 25 000 F")->actionInterface()->doAction("Archiver");
    controlNamed(stage, "Régler")->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(done, (QStringList{"archived", "paid"}));
}

namespace {

// The dialog gets no name of its own, so it is called by its first text, which is then heard once
// more as a text within it.
Task<void> askAmount(Context from) {
    const View content =
        Column{.children = {Text{"Régler la dette"}, Field{.control = TextControl{"25000"}, .spokenLabel = "Montant"}}};
    co_await showOverlay<bool>(from, {content});
}

struct SettleButton {
    View build(Context& context) const {
        // The context is copied into the closure because the tap comes after build() has returned.
        return Tap{.onTap = [context] { start(askAmount(context)); }, .child = Text{"Régler"}};
    }
};

}  // namespace

// The text and the button beneath the overlay are heard before the tap and must be gone from the
// tree after it, not just come later.
TEST(Spoken, ADialogIsAllThatIsHeard) {
    TestApp app{OverlayHost{Column{.children = {Text{"Dettes"}, SettleButton{}}}}};
    QAccessibleInterface* stage = QAccessible::queryAccessibleInterface(&app.stage());
    EXPECT_EQ(heard(stage), (QStringList{"StaticText Dettes", "Button Régler"}));
    app.tap("Régler");
    EXPECT_EQ(heard(stage),
              (QStringList{"Dialog Régler la dette", "  StaticText Régler la dette", "  EditableText Montant"}));
}

namespace {

// The entry has the role of a menu item and is the only control in the overlay, which is what
// makes it a menu. The label lies on a part around the scroll, and the menu takes its name from
// there.
Task<void> showMenu(Context button) {
    const View entry = Tap{.onTap = [] {}, .role = Role::MenuItem, .child = Text{"Archiver"}};
    co_await showOverlay<bool>(button, popover(button, Spoken{.label = "Actions", .child = Scroll{.child = entry}}));
}

struct MenuButton {
    View build(Context& context) const {
        return Tap{.onTap = [context] { start(showMenu(context)); }, .child = Text{"Plus"}};
    }
};

}  // namespace

TEST(Spoken, ADialogOfMereEntriesIsAMenu) {
    TestApp app{OverlayHost{MenuButton{}}};
    app.tap("Plus");
    EXPECT_EQ(heard(QAccessible::queryAccessibleInterface(&app.stage())).first(), "PopupMenu Actions");
}

// A field has to give its whole text, keep its hint out of the description, and not reveal a
// hidden value.
TEST(Spoken, AFieldIsReadToItsLastLetter) {
    TestApp app{Column{.children = {Field{.control = TextControl{"25000"}, .hint = "150000", .spokenLabel = "Montant"},
                                    Field{.control = TextControl{"2580"}, .spokenLabel = "Code", .hidesText = true}}}};
    QAccessibleInterface* stage = QAccessible::queryAccessibleInterface(&app.stage());
    QAccessibleTextInterface* amount = controlNamed(stage, "Montant")->textInterface();
    int start = -1, end = -1;
    // Position 4 is the last letter of "25000"; the range it belongs to has to span the whole
    // text.
    amount->attributes(4, &start, &end);
    EXPECT_EQ(amount->text(start, end), "25000");
    EXPECT_EQ(controlNamed(stage, "Montant")->text(QAccessible::Description), "") << "a hint isn't what was typed";
    // The value "2580" contains a 5, so finding none shows that something else is given out in its
    // place.
    EXPECT_FALSE(controlNamed(stage, "Code")->textInterface()->text(0, 4).contains('5'));

    // Replaces "25" with "31" and leaves the zeros, hence 31000. Tab then leaves the field before
    // its value is read.
    controlNamed(stage, "Montant")->editableTextInterface()->replaceText(0, 2, "31");
    app.press("Tab");
    EXPECT_EQ(app.valueOf("Montant"), "31000");
}

namespace {

// The last announcement of a screen reader: the end of all that it finds.
QString news(TestApp& app) {
    const QStringList all = heard(QAccessible::queryAccessibleInterface(&app.stage()));
    // The prefix with its space is 13 characters long. It must stand at the start of the line, so
    // an announcement is only found at the outermost level; an empty string means there is none.
    return all.last().startsWith("Notification ") ? all.last().mid(13) : "";
}

// The notice also holds a button, but only its text is expected in the announcement.
struct SaveButton {
    View build(Context& context) const {
        const View notice = Row{.children = {Text{"Dette enregistrée"}, Tap{.onTap = [] {}, .child = Text{"Annuler"}}}};
        return Tap{.onTap = [context, notice] { showNotice(context, {notice}); }, .child = Text{"Enregistrer"}};
    }
};

}  // namespace

// Three cases in turn: a notice that appears, a live region that arrives with its text, and one
// whose text changes while it stays.
TEST(Spoken, WhatComesWhileTheFocusIsElsewhereIsSaid) {
    TestApp app{OverlayHost{SaveButton{}}};
    EXPECT_EQ(news(app), "");
    app.tap("Enregistrer");
    EXPECT_EQ(news(app), "Dette enregistrée");
    app.show(LiveRegion{Text{"Le montant manque"}});
    EXPECT_EQ(news(app), "Le montant manque");
    app.show(LiveRegion{Text{"Le client manque"}});
    EXPECT_EQ(news(app), "Le client manque");
}

namespace {

Task<void> ask(Context from) { co_await showOverlay<bool>(from, {.content = Text{"Vider le panier ?"}}); }

struct AskButton {
    View build(Context& context) const {
        return Tap{.onTap = [context] { start(ask(context)); }, .child = Text{"Vider"}};
    }
};

}  // namespace

// The page changes twice, once freely and once under the open dialog. The second change mustn't be
// announced, so the last news is still the one from before the dialog.
TEST(Spoken, WhatADialogCoversIsntSaid) {
    const auto page = [](const char* note) {
        return OverlayHost{Column{.children = {AskButton{}, LiveRegion{Text{note}}}}};
    };
    TestApp app{page("1 article")};
    app.show(page("2 articles"));
    EXPECT_EQ(news(app), "2 articles");
    app.tap("Vider");
    app.show(page("3 articles"));
    EXPECT_EQ(news(app), "2 articles");
}

// The title is the first text outside a button: neither "Retour" nor "3 dossiers" is said. It is
// said when a page is added and also when the one above it goes. If a page holds a stack itself,
// the title of the top page in there is said instead of "Menu".
TEST(Spoken, APageThatComesIsCalledByItsTitle) {
    const auto page = [](quint64 key, const char* title) {
        const View back = Tap{.onTap = [] {}, .spokenLabel = "Retour", .child = Text{"<"}};
        return Page{key, Row{.children = {back, Text{title}, Text{"3 dossiers"}}}};
    };
    TestApp app{PageStack{{page(1, "Dettes")}}};
    app.show(PageStack{{page(1, "Dettes"), page(2, "Awa Diop")}});
    EXPECT_EQ(news(app), "Awa Diop");
    app.show(PageStack{{page(1, "Dettes")}});
    EXPECT_EQ(news(app), "Dettes");
    const Page framed{3, Row{.children = {Text{"Menu"}, Expanded{PageStack{{page(1, "Clients"), page(2, "Stock")}}}}}};
    app.show(PageStack{{page(1, "Dettes"), framed}});
    EXPECT_EQ(news(app), "Stock");
}
