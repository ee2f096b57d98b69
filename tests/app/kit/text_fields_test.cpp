/*
 * Checks the text fields, the search field, the code entry and the toast through what a user
 * types, sees and hears. Where time matters a ManualClock is moved by hand, so waits are exact and
 * take no real time. Several tests show the same view again with other values, as an owner that
 * rebuilds would, and check that text, layout and focus survive it.
 */
#include "app/kit/text_fields.h"

#include <QLineEdit>

#include "app/kit/code_entry.h"
#include "app/kit/search_field.h"
#include "app/kit/tiles.h"
#include "app/kit/toast.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// 0 means not found, so the text looked for must stand below the top edge of the window.
double topOf(const QString& text, const Part& from) {
    if (from.spokenText() == text) return from.boundsInWindow().top();
    for (const Part* child : from.children())
        if (const double top = topOf(text, *child); top > 0) return top;
    return 0;
}

}  // namespace

TEST(TextFields, StayWhereTheyAreWhenErrorsCome) {
    // Both builds of the form use these same controls, so the fields keep their text when an error
    // comes.
    const TextControl name, amount;
    const auto form = [&](const QString& error) {
        return inWindow(Column{
            .gap = 24,
            .children = {
                LabelledTextField{.label = "Nom", .control = name, .error = error},
                AmountInputField{.label = "Montant", .control = amount, .help = "Reste : 5 000 F", .error = error},
                Text{"Suite"}}});
    };
    TestApp app{form("")};
    const double before = topOf("Suite", app.stage().root());
    // Guards the comparison below: if "Suite" weren't found, both heights would be 0 and equal.
    EXPECT_GT(before, 0);
    app.show(form("Indiquez ceci."));
    EXPECT_TRUE(app.shows("Indiquez ceci."));
    EXPECT_EQ(topOf("Suite", app.stage().root()), before);
    app.type("Montant", "150000");
    EXPECT_EQ(app.valueOf("Montant"), "150.000");
}

TEST(TextFields, AreReadOutWithTheirNotes) {
    const auto form = [](const QString& error) {
        return inWindow(
            AmountInputField{.label = "Montant", .control = TextControl{}, .help = "Reste : 5 000 F", .error = error});
    };
    TestApp app{form("")};
    const auto heard = [&app] {
        const QWidget* field = app.stage().findChild<QLineEdit*>();
        return field->accessibleName() + ", " + field->accessibleDescription();
    };
    EXPECT_EQ(heard(), "Montant, Reste : 5 000 F");
    app.show(form("Indiquez le montant."));
    // The error replaces the help in what is read out, instead of being added to it.
    EXPECT_EQ(heard(), "Montant, Indiquez le montant.");
}

TEST(TextFields, OpenAnEyeOnSecrets) {
    const TextControl secret{"Xy12"};
    TestApp app{inWindow(LabelledTextField{.label = "Mot de passe", .control = secret, .isSecret = true})};
    // A hidden text reads as empty here. The check after "Afficher" shows that it was there all
    // along.
    EXPECT_EQ(app.valueOf("Mot de passe"), "");
    app.tap("Afficher");
    EXPECT_EQ(app.valueOf("Mot de passe"), "Xy12");
    app.tap("Masquer");
    EXPECT_EQ(app.valueOf("Mot de passe"), "");
}

TEST(SearchField, WaitsForAPauseAndFollowsItsOwner) {
    ManualClock clock;
    QStringList searched;
    const auto search = [&](const QString& text) {
        return inWindow(SearchField{
            .hint = "Nom…", .text = text, .delay = 350ms, .onChanged = [&](const QString& now) { searched << now; }});
    };
    TestApp app{search("")};
    app.type("Nom…", "awa");
    clock.advance(300ms);
    // Typed 300 ms into a delay of 350 ms, so the wait starts again, and the 400 ms that follow
    // end it just once.
    app.type(" d");
    clock.advance(400ms);
    EXPECT_EQ(searched, QStringList{"awa d"}) << "once, with all that was typed";

    app.type("i");
    // "awa d" is what the field last reported, so this is no news and the "i" typed since must
    // stay. The empty text below is a real change and replaces it.
    app.show(search("awa d"));  // the owner answers to what it was told
    EXPECT_EQ(app.valueOf("Nom…"), "awa di");
    app.show(search(""));  // and drops all its filters
    EXPECT_EQ(app.valueOf("Nom…"), "");
    // Long enough for the wait begun by "i" to run out, had it not been dropped along with the
    // text.
    clock.advance(1s);
    EXPECT_EQ(searched.size(), 1);

    app.type("x");
    app.tap("Effacer la recherche");
    EXPECT_TRUE(app.hides("Effacer la recherche"));
    app.type("y");
    EXPECT_EQ(app.valueOf("Nom…"), "y") << "the field has kept the focus";
}

TEST(SearchField, TakesOnlyWhatIsFoundForItsTextAndKeepsTheFocus) {
    QStringList taken;
    const auto list = [&](const QStringList& names, bool isSearching) {
        // The names are copied into the row builder, which the lazy column may call after this
        // function has returned.
        const auto row = [&taken, names](int i) -> View {
            return ActionTile{.title = names[i], .onTap = [&taken, name = names[i]] { taken << name; }};
        };
        const SearchField search{.hint = "Nom…", .onChanged = [](const QString&) {}, .isSearching = isSearching};
        return inWindow(Column{.children = {search, LazyColumn{.count = int(names.size()), .row = row}}});
    };
    TestApp app{list({"Awa", "Binta"}, false)};
    app.type("Nom…", "fatou");
    app.show(list({"Awa", "Binta"}, true));
    // The rows shown belong to an earlier text, so Return must wait for the right ones. Pressed
    // twice, it still takes only one.
    app.press("Return, Return");
    app.type("cou");
    EXPECT_EQ(taken, QStringList{}) << "they were found for another text";
    app.show(list({"Fatou", "Fatoumata"}, false));
    // What was typed after Return begins a new text instead of growing into "fatoucou".
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Nom…") == "cou"; })) << "the next search";
    EXPECT_EQ(taken, QStringList{"Fatou"});
}

TEST(CodeEntry, TakesFourDigitsAndHidesThem) {
    QStringList codes;
    const TextControl code;
    TestApp app{inWindow(
        CodeEntry{.label = "Code secret", .control = code, .onCompleted = [&](const QString& now) { codes << now; }})};
    app.tap("Code secret");
    app.type("4a8");
    // The letter was dropped, leaving 48. Left mustn't move the caret, or 21 would land in front
    // and make 2148.
    app.press("Left, Left");
    app.type("21");
    EXPECT_EQ(codes, QStringList{"4821"}) << "in the order they were typed";
    // A fifth digit is ignored, and doesn't report the code a second time.
    app.type("7");
    EXPECT_EQ(code.text(), "4821");
    EXPECT_EQ(codes.size(), 1);
    EXPECT_TRUE(app.hides("4"));
    app.tap("Afficher le code");
    // Backspace takes the last digit whatever Left did before it: 4821 becomes 482.
    app.press("Left, Backspace");
    EXPECT_EQ(code.text(), "482");
}

TEST(Toast, OffersAnActionAndGoes) {
    ManualClock clock;
    Context at;
    int added = 0;
    // The comma keeps the context for the toast below and then returns the text as the view.
    TestApp app{inWindow(Measured{[&](Context& context, QSizeF) { return at = context, Text{"Écran"}; }})};
    showToast(at, {.title = "Garder Awa ?", .actionLabel = "Ajouter", .onAction = [&] { ++added; }, .time = 8s});
    // One second short of the time the toast is given.
    clock.advance(7s);
    EXPECT_TRUE(app.shows("Garder Awa ?"));
    app.tap("Ajouter");
    clock.advance(1s);
    EXPECT_EQ(added, 1);
    EXPECT_TRUE(app.hides("Garder Awa ?"));
}
