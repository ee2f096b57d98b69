/*
 * Opens a client picker from its form field, by keyboard, tap or typing, and checks what it finds,
 * adds and hands back. The choice comes through the field's callback into the fixture, and may
 * come a little later, so the tests wait for it. Where a service does the searching, a map of
 * promises stands in for it, one for each text, and the test settles them in whatever order it
 * wants to try. Time is moved by hand where pauses in typing matter.
 */
#include "app/kit/option_picker.h"

#include "app/core/api_client.h"
#include "engine/clock.h"
#include "tests/app/kit/kit_app.h"

namespace {

using Client = PickerOption<int>;

// A form's client field, and what was chosen there.
struct Fixture {
    std::optional<Client> chosen;
    Picker<int> picker{.title = "Client",
                       .options = {{1, "Awa Diop", "77 123 45 67"},
                                   {2, "Cheikh Ndiaye", "78 900 00 11"},
                                   {3, "Awa Sow"},
                                   {4, "Ets Cheikh"}},
                       .searchHint = "Nom…"};

    View field() {
        // Takes the picker as it is now, so a test sets its `add` or `search` before calling this.
        return inWindow(OptionSelectField<int>{.label = "Client",
                                               .picker = picker,
                                               .placeholder = "Aucun client",
                                               .onChanged = [this](const Client& client) { chosen = client; }});
    }
};

}  // namespace

TEST(OptionPicker, FiltersWhileOneTypesAndIsUsedByKeyboard) {
    // "cheikh" is part of two labels, but only Cheikh Ndiaye begins with it, so one Return takes
    // 2. "awa" begins two of them, so a row is reached first: the second Down leads to Awa Sow, 3.
    const struct {
        const char* name;
        QString typed, keys;
        int expected;
    } cases[] = {{"the only one that begins so", "cheikh", "Return", 2},
                 {"the only match, by a part of the number", "900", "Return", 2},
                 {"the first of several", "awa", "Return, Return", 1},
                 {"one of several", "awa", "Down, Down, Return", 3},
                 {"an earlier one", "", "Down, Down, Up, Return", 1}};
    for (const auto& each : cases) {
        Fixture form;
        TestApp app{form.field()};
        // Tab reaches the field, and Return opens it with its whole list.
        app.press("Tab, Return");
        EXPECT_TRUE(app.shows("Awa Diop"));
        app.type(each.typed);
        app.press(each.keys);
        EXPECT_TRUE(app.waitUntil([&] { return form.chosen.has_value(); })) << each.name;
        EXPECT_EQ(form.chosen->value, each.expected) << each.name;
    }
}

// A name is searched for from its first letter on, and a scan gun is meant for somebody else.
TEST(OptionPicker, OpensByWhatIsTypedOnIt) {
    ManualClock clock;
    Fixture form;
    TestApp app{form.field()};
    app.press("Tab");
    app.scan("356938035643809");
    // Leaves time for an opening that is merely delayed, which would otherwise go unnoticed.
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Awa Diop"));
    app.type("awa s");
    EXPECT_TRUE(app.shows("Awa Sow")) << "a quick hand leaves no pause";
    EXPECT_TRUE(app.hides("Awa Diop"));
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return form.chosen.has_value(); }));
    EXPECT_EQ(form.chosen->value, 3);
}

TEST(OptionPicker, KeepsTheOrderOfLettersTypedWhileItOpens) {
    ManualClock clock;
    Fixture form;
    TestApp app{form.field()};
    app.press("Tab");
    app.type("a");
    // The connection lasts as long as this object, so the handler is gone before the window closes
    // and can't post letters into later tests.
    const QObject opening;
    // Plays a hand that types on: as soon as a field that takes text gets the focus, a "w" is
    // queued for it. The "a" that opened the picker must still come before it. Qt deletes a posted
    // event itself, hence the `new`.
    QObject::connect(qApp, &QApplication::focusChanged, &opening, [](QWidget*, QWidget* field) {
        if (field && field->testAttribute(Qt::WA_InputMethodEnabled))
            QCoreApplication::postEvent(field, new QKeyEvent{QEvent::KeyPress, Qt::Key_W, Qt::NoModifier, "w"});
    });
    clock.advance(100ms);
    EXPECT_TRUE(app.shows("Awa Diop"));
    EXPECT_EQ(app.valueOf("Nom…"), "aw");
}

TEST(OptionPicker, AddsWhatItDoesNotFind) {
    Fixture form;
    form.picker.add = [](QString name) -> Task<std::optional<Client>> { co_return Client{9, name}; };
    TestApp app{form.field()};
    app.tap("Client : Aucun client");
    // Neither the small letters nor the space at the end make it another name than "Awa Diop".
    app.type("awa diop ");
    EXPECT_TRUE(app.hides("Ajouter « awa diop »")) << "it is there already";
    app.type("Nom…", "");
    app.scan("490154203237519");
    EXPECT_TRUE(app.hides("Ajouter « 490154203237519 »")) << "a misread number is nobody's name";
    app.type("Nom…", "Binta");
    EXPECT_TRUE(app.shows("Rien ne correspond à « Binta »."));
    app.tap("Ajouter « Binta »");
    EXPECT_TRUE(app.waitUntil([&] { return form.chosen.has_value(); }));
    EXPECT_EQ(form.chosen->label, "Binta");
}

TEST(OptionPicker, GoesOnAfterAFailedAddition) {
    int attempts = 0;
    Fixture form;
    form.picker.add = [&](QString name) -> Task<std::optional<Client>> {
        // Thrown within the coroutine, so the picker meets it when it awaits the task. It has to
        // show the message and stay open, able to filter and to add again.
        if (++attempts == 1) throw ApiException{"Pas de réseau."};
        co_return Client{9, name};
    };
    TestApp app{form.field()};
    app.tap("Client : Aucun client");
    app.type("Binta");
    app.press("Return");
    EXPECT_TRUE(app.shows("Pas de réseau."));
    app.type("Nom…", "awa");
    EXPECT_TRUE(app.shows("Awa Sow"));
    app.type("Nom…", "Binta");
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return form.chosen.has_value(); }));
    EXPECT_EQ(attempts, 2);
}

TEST(OptionPicker, ShowsOnlyTheNewestAnswerOfTheService) {
    ManualClock clock;
    // Looking a text up creates its promise, so the size tells how many texts were asked for, as
    // long as it is read before the test looks up others. A map never moves its elements, so a
    // promise being awaited stays valid when more are added.
    std::map<QString, Promise<std::vector<Client>>> answers;
    Fixture form;
    form.picker.search = [&](QString text) -> Task<std::vector<Client>> { co_return co_await answers[text]; };
    TestApp app{form.field()};
    app.tap("Client : Aucun client");
    const auto search = [&](const QString& text) {
        app.type("Nom…", text);
        // Longer than the pause after which the typed text is searched for.
        clock.advance(400ms);
    };
    search("aw");
    search("awa");
    EXPECT_EQ(answers.size(), 2) << "one request a pause";
    answers["awa"].resolve({{4, "Awa Fall"}});
    // Answers the older text last; its row must not take the place of those for "awa".
    answers["aw"].resolve({{5, "Aw"}});
    EXPECT_TRUE(app.shows("Awa Fall"));
    EXPECT_TRUE(app.hides("Aw"));

    search("x");
    answers["x"].reject(std::make_exception_ptr(ApiException{"Pas de réseau."}));
    EXPECT_TRUE(app.shows("Pas de réseau."));
}

TEST(OptionPicker, KeysAreMeantForWhatIsFoundForTheTextAsItIsNow) {
    const Client binta{6, "Binta Sy"};
    const struct {
        const char* keys;
        std::vector<Client> found;
    } cases[] = {{"Return, Return", {binta}}, {"Down, Down, Return", {{5, "Binta Ba"}, binta}}};
    for (const auto& each : cases) {
        ManualClock clock;
        std::map<QString, Promise<std::vector<Client>>> answers;
        Fixture form;
        form.picker.search = [&](QString text) -> Task<std::vector<Client>> { co_return co_await answers[text]; };
        TestApp app{form.field()};
        app.tap("Client : Aucun client");
        app.type("Nom…", "awa");
        clock.advance(400ms);
        answers["awa"].resolve({{4, "Awa Fall"}});
        EXPECT_TRUE(app.shows("Awa Fall"));
        // Marks a row found for "awa". The text then changes, and the keys pressed before its
        // answer must neither take that row nor be lost: they are applied once "binta" is
        // answered, where two Downs lead to the second row.
        app.press("Down");
        app.type("Nom…", "binta");
        app.press(each.keys);
        EXPECT_FALSE(form.chosen) << "that row was for another text";
        answers["binta"].resolve(each.found);
        EXPECT_TRUE(app.waitUntil([&] { return form.chosen.has_value(); })) << each.keys;
        EXPECT_EQ(form.chosen->value, binta.value);
    }
}

TEST(OptionPicker, SaysWhyItsFieldCannotBeUsed) {
    int retries = 0;
    Fixture form;
    // Fills in what the cases share, so that each gives only the state it is about: no options,
    // loading, failed, or able to add.
    const auto field = [&](OptionSelectField<int> field) {
        field.label = "Client";
        field.placeholder = "Aucun client";
        field.emptyText = "Aucun client dans votre carnet.";
        field.onRetry = [&] { ++retries; };
        return inWindow(field);
    };
    TestApp app{field({})};
    EXPECT_FALSE(app.isEnabled("Client : Aucun client dans votre carnet."));
    app.show(field({.isLoading = true}));
    // A tap while loading must open nothing, which the absence of the close button shows.
    app.tap("Client : Chargement…");
    EXPECT_TRUE(app.hides("Fermer"));
    app.show(field({.loadError = "Pas de réseau."}));
    // After a failure the field itself is the way to try again, so it stays enabled and doesn't
    // open.
    app.tap("Client : Pas de réseau.");
    EXPECT_EQ(retries, 1);
    // Without options but with `add` there is something to do in the picker, so the field is
    // enabled and shows its placeholder again.
    app.show(field({.picker = {.add = [](QString) -> Task<std::optional<Client>> { co_return std::nullopt; }}}));
    EXPECT_TRUE(app.isEnabled("Client : Aucun client"));
}
