/*
 * Talks to the voice assistant with a fake microphone and loudspeaker, a clock moved by hand and a
 * simulated service. A recording goes to the service as a question, or as the words for one step
 * of an entry; the answer is shown, spoken, and may begin a sale or an arrival of goods. The tests
 * set the service's next answer first and speak afterwards. They also check that leaving the page,
 * a refused microphone or a lost line neither starts nor loses anything unexpectedly.
 */
#include "app/core/navigation.h"
#include "tests/app/fake_sound.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

// Free questions go to the first; while an entry is being filled in, the words for one step, such
// as the price, go to the second.
constexpr auto question = "POST /assistant/question", field = "POST /assistant/champ";
const QString newPhone = "356938035643809";

struct Assistant {
    Assistant() {
        // Long enough to count as speech; the test with "short" shows what happens below that.
        sound.heard = QByteArray(60'000, 'a');
        app.tap("Assistant vocal");
        EXPECT_TRUE(app.shows("Salam, je suis Yova"));
    }
    // Records for the given time and sends it. The fake sound and the clock are moved separately,
    // so both get the same time. Nothing is tapped when the recorder is empty, as there is then
    // nothing left to send.
    void say(Millis time = 2s) {
        clock.advance(1s);
        app.tap("Parler à l’assistant");
        EXPECT_TRUE(app.shows("Annuler"));
        sound.speak(time);
        clock.advance(time);
        if (!sound.recorder.isEmpty()) app.tap("Envoyer la question");
    }
    // Replaces one answer only; later questions get the service's usual one again.
    void answerNext(const Json& data) { app.service.answerInstead(writeJson({{"data", data}}), question, 1); }

    // The order matters: the clock and the sound are there before the app starts, and go only
    // after it.
    ManualClock clock;
    FakeSound sound;
    ShopApp app;
};

}  // namespace

TEST(Assistant, IsThereWhenTheServiceSaysSo) {
    ShopApp app;
    EXPECT_TRUE(app.shows("Assistant vocal"));
    app.service.world().hasAssistant = false;
    app.signIn(logins::employee);
    EXPECT_TRUE(app.hides("Assistant vocal"));
}

TEST(Assistant, OffersAMemberOnlyWhatTheMenusDo) {
    Assistant yova;
    EXPECT_TRUE(yova.app.shows("Bénéfice du mois"));
    // Changed before the employee signs in, so that the new session already carries the narrower
    // access.
    for (server::Account& account : yova.app.service.world().accounts)
        if (account.id == 2) account.memberships.front().access = QStringList{"ventes"};
    yova.app.signIn(logins::employee);
    yova.app.tap("Assistant vocal");
    EXPECT_TRUE(yova.app.shows("Ventes du jour"));
    for (const char* closed : {"Bénéfice du mois", "Mon stock", "Qui me doit", "« Dama bëgg def entrée de stock »"})
        EXPECT_TRUE(yova.app.hides(closed)) << closed;
    // The service proposes an entry that this member may not make. The app must refuse it by
    // itself, and not speak the answer either.
    yova.answerNext({{"reponse", "D’accord."}, {"action", "entree_stock"}, {"voix", "reponse"}});
    yova.say();
    EXPECT_TRUE(yova.app.shows("Le stock ne t’est pas ouvert ici.…"));
    EXPECT_TRUE(yova.app.hides("Valider"));
    EXPECT_FALSE(yova.sound.isPlaying);
}

TEST(Assistant, BeginsToSpeakAtTheBeginningAndEndsWithTheEntry) {
    Assistant yova;
    yova.app.tap("Mon stock");
    yova.app.tap("Écouter");
    EXPECT_TRUE(yova.app.shows("Pause"));
    yova.sound.playOn(5s);
    yova.app.tap("Pause");
    yova.app.tap("Écouter");
    EXPECT_TRUE(yova.app.shows("Pause"));
    // A pause keeps the place: the voice goes on at 5 s instead of beginning again.
    EXPECT_EQ(yova.sound.position, 5s);
    yova.app.tap("Pause");

    yova.say();  // the same voice answers
    EXPECT_TRUE(yova.app.waitUntil([&] { return yova.sound.isPlaying; }));
    // The answer has the voice that was paused at 5 s, yet a new answer is heard from its start.
    EXPECT_EQ(yova.sound.position, 0s);
    yova.sound.playOn(5s);
    yova.app.scan("F9FXK1ABCD12");
    EXPECT_TRUE(yova.app.shows("N° de série : F9FXK1ABCD12"));
    EXPECT_TRUE(yova.app.waitUntil([&] { return yova.sound.isPlaying; }));
    EXPECT_EQ(yova.sound.position, 0s);
    yova.app.tap("Arrêter");
    EXPECT_FALSE(yova.sound.isPlaying);
}

TEST(Assistant, ListensOnlyOnceTheLastRecordingHasStarted) {
    Assistant yova;
    // Leaves the question for the microphone open, so that the test decides when each one is
    // answered.
    yova.sound.isAsking = true;
    yova.app.tap("Parler à l’assistant");
    goOrPush(yova.app.providers(), "/conditions");
    yova.app.tap("Retour");
    yova.app.tap("Parler à l’assistant");
    // Leaving the page and coming back has asked a second time. Both entries are used below, hence
    // the assertion.
    ASSERT_EQ(yova.sound.asked.size(), 2);
    // This permission belongs to the attempt that was left, so it must not start a recording.
    yova.sound.asked[0].success(true);
    EXPECT_TRUE(yova.app.waitForAnswers());
    EXPECT_TRUE(yova.app.hides("Envoyer la question"));
    yova.sound.asked[1].success(true);
    EXPECT_TRUE(yova.app.shows("Envoyer la question"));
}

TEST(Assistant, AnswersAloudAndInWriting) {
    Assistant yova;
    yova.answerNext({{"question", "Ñaata laa jaay tey ?"}, {"reponse", "Trois ventes."}, {"voix", "r7"}});
    yova.app.tap("Parler à l’assistant");
    EXPECT_TRUE(yova.app.shows("Annuler"));
    // Nobody taps to send: reaching 15 s ends the recording and sends it.
    yova.clock.advance(15s);  // which is the longest, whatever the microphone gives
    EXPECT_TRUE(yova.app.shows("Ñaata laa jaay tey ?"));
    EXPECT_TRUE(yova.app.shows("Trois ventes."));
    const QByteArray sent = yova.app.service.lastRequest(question).files["audio"];
    // The 60,000 recorded bytes behind a WAV header of 44.
    EXPECT_EQ(sent.size(), 60'044);
    // Bytes 4 to 7 are skipped, since they hold the length; 0 to 3 and 8 to 15 are fixed by the
    // format.
    EXPECT_EQ(sent.first(4) + sent.mid(8, 8), "RIFFWAVEfmt ");
    EXPECT_TRUE(yova.app.shows("Voix indisponible, réessayer")) << "nobody knows that voice";

    yova.app.tap("Mon stock");
    EXPECT_TRUE(yova.app.shows("Ton stock vaut …"));
    yova.app.tap("Écouter");
    EXPECT_TRUE(yova.app.waitUntil([&] { return yova.sound.isPlaying; }));
    yova.app.tap("Retour");
    EXPECT_TRUE(yova.app.waitUntil([&] { return !yova.sound.isPlaying; }));
}

TEST(Assistant, SaysWhatWentWrongAndLosesNothing) {
    Assistant yova;
    yova.sound.isAllowed = false;
    yova.app.tap("Parler à l’assistant");
    EXPECT_TRUE(yova.app.shows("Micro refusé. …"));
    yova.sound.isAllowed = true;

    // Sets the long recording aside while the microphone gives only five bytes, and puts it back
    // afterwards.
    const QByteArray speech = std::exchange(yova.sound.heard, "short");
    yova.say(500ms);
    EXPECT_TRUE(yova.app.shows("Trop court. Parlez, puis touchez le carré pour envoyer."));
    yova.sound.heard = speech;

    yova.app.service.dropConnection(question, 1);
    yova.say();
    EXPECT_TRUE(yova.app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    // Valid JSON, but with a number where the text belongs: it must end as an error that can be
    // retried.
    yova.app.service.answerInstead(R"({"data": {"reponse": 7}})", question, 1);
    yova.app.tap("Réessayer");
    EXPECT_TRUE(yova.app.shows("Une erreur est survenue."));
    yova.clock.advance(1s);
    yova.app.tap("Réessayer");
    EXPECT_TRUE(yova.app.shows("Scanner un IMEI"));
    // Nothing was spoken between the attempts, so the recording has been kept through both
    // failures.
    EXPECT_EQ(yova.app.service.lastRequest(question).files["audio"].size(), 60'044) << "the same words";
}

TEST(Assistant, InterruptsNobodyOnAnotherPage) {
    Assistant yova;
    yova.app.service.holdBack(question, 1);
    yova.say();
    EXPECT_TRUE(yova.app.shows("Un instant…"));
    // The answer comes while another page lies on top. It must not open anything there, but be
    // waiting on the way back.
    goOrPush(yova.app.providers(), "/conditions");
    yova.app.service.letGo();
    EXPECT_TRUE(yova.app.waitForAnswers());
    EXPECT_TRUE(yova.app.hides("Valider"));
    yova.app.tap("Retour");
    EXPECT_TRUE(yova.app.shows("Valider"));
}

TEST(Assistant, FillsInASaleThatTheUserRecords) {
    Assistant yova;
    const auto& devices = yova.app.service.world().shops.front().devices;
    // A sale needs a phone that is in stock; 15 characters single out those known by an IMEI
    // rather than a serial number. The test data must contain one, as the result isn't checked.
    const auto inStock = std::ranges::find_if(
        devices, [](const server::Device& each) { return each.state == "en_stock" && each.imei.size() == 15; });
    yova.say();
    EXPECT_TRUE(yova.app.shows("Valider"));
    yova.app.scan(inStock->imei);
    EXPECT_TRUE(yova.app.shows("Touchez et dites le prix"));
    // Words without an amount keep the entry at the price, and the next attempt goes on from
    // there.
    yova.app.service.answerInstead(R"({"data": {"texte": "Euh"}})", field, 1);
    yova.say();
    EXPECT_TRUE(yova.app.shows("Je n’ai pas entendu de prix. Redites le montant."));
    yova.say();
    EXPECT_TRUE(yova.app.shows("Payé : 180 000 F"));
    EXPECT_TRUE(yova.app.shows("Touchez et dites le client"));
    yova.say();
    EXPECT_TRUE(yova.app.shows("IMEI : 1 / 1"));
    EXPECT_TRUE(yova.app.waitForAnswers());
    yova.clock.advance(1s);
    yova.app.tap("Ajouter - 180 000 F");
    EXPECT_EQ(yova.app.service.countRequests("POST /ventes"), 0) << "the user looks it over first";
    yova.app.tap("Vendre");
    EXPECT_TRUE(yova.app.hides("Vendre"));
    const server::Shop& shop = yova.app.service.world().shops.front();
    // The client was only spoken, so this checks that the words were matched to a client of the
    // shop.
    EXPECT_EQ(shop.sales.back().client, shop.clients.front().id);
    EXPECT_EQ(shop.sales.back().total(), 180'000);
}

TEST(Assistant, FillsInGoodsThatArrive) {
    Assistant yova;
    yova.answerNext({{"reponse", "D’accord."}, {"action", "entree_stock"}});
    yova.say();
    EXPECT_TRUE(yova.app.shows("Valider"));
    yova.app.scan(newPhone);
    yova.say();
    EXPECT_TRUE(yova.app.shows("Prix d’achat : 180 000 F"));
    EXPECT_TRUE(yova.app.waitForAnswers());
    // From here on the assistant gets no answer, so giving up the entry must work without one.
    yova.app.service.neverAnswer(question);
    yova.app.tap("Sans fournisseur");
    EXPECT_TRUE(yova.app.shows("Entrée en stock"));
    yova.app.press("Escape");
    yova.app.tap("Abandonner");
    EXPECT_TRUE(yova.app.shows("Rien n’a été enregistré."));
    EXPECT_TRUE(yova.app.shows("Touchez et parlez")) << "what she would say to it isn't waited for";
}
