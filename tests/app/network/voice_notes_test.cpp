/*
 * Records, sends and plays voice notes in one conversation, with a fake sound device and a clock
 * that is moved by hand. Talk holds these together with the app: tests tap controls, let the fake
 * speak or play for a given time, then compare the screen, the device's state and the requests
 * sent. A recording has to survive resizing, other pages and failed sending, and ends by being
 * sent, deleted or left behind on purpose. Notes from the other side are put straight into the
 * service's world.
 */
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "tests/app/fake_sound.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

// Conversation 2 of the service is conversations[1] in its world, the one that messages() returns.
constexpr auto sending = "POST /messagerie/conversations/2/messages";

// In the talk with Ousmane.
struct Talk {
    Talk() { open(); }
    void open() {
        app.open("/messagerie");
        app.tap("…Ousmane Diémé…");
        EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    }
    // Not so soon after the last that it would be meant for what was there before.
    void tap(const QString& control) {
        clock.advance(1s);
        app.tap(control);
    }
    // Leaves the recording running; the caller pauses, sends or deletes it. Its length comes from
    // what the fake hears, not from the clock.
    void record(Millis time) {
        tap("Enregistrer un vocal");
        EXPECT_TRUE(app.shows("Envoyer le vocal"));
        sound.speak(time);
    }
    std::vector<server::Message>& messages() { return app.service.world().conversations[1].messages; }
    // Changes the world behind the app's back. Tests go to another conversation and return
    // afterwards, so that the app asks for the messages again. The content is stored under the
    // very path that the message names, or it couldn't be fetched.
    void addVoice(const QString& name, const QByteArray& content) {
        server::World& world = app.service.world();
        server::Message voice{world.newId(), false, {}, now()};
        voice.type = "audio";
        voice.file = "/storage/messages/" + name;
        world.files[voice.file] = content;
        messages().push_back(voice);
    }

    ManualClock clock;  // a slow click isn't taken for a held button
    FakeSound sound;
    // Declared last, so it is built after the clock and the sound and destroyed before them. Keep
    // this order: the app runs on both.
    ShopApp app;
};

}  // namespace

TEST(VoiceNotes, AreRecordedPausedAndSent) {
    Talk talk;
    talk.record(1500ms);
    EXPECT_TRUE(talk.app.shows("0:01"));
    talk.tap("Mettre en pause");
    EXPECT_TRUE(talk.app.shows("Reprendre"));
    // Spoken during the pause, so it must not count: 1.5 s + 60 s make 1:01, where counting the
    // pause would give 2:01.
    talk.sound.speak(60s);
    talk.tap("Reprendre");
    EXPECT_TRUE(talk.app.shows("Mettre en pause"));
    talk.sound.speak(1min);
    EXPECT_TRUE(talk.app.shows("1:01")) << "the pause doesn't count";
    talk.tap("Envoyer le vocal");
    EXPECT_TRUE(talk.app.shows("Écouter le vocal"));
    EXPECT_EQ(talk.app.service.lastRequest(sending).body,
              (Json{{"fichier", {{"nom", "vocal.m4a"}, {"type", "audio/mp4"}, {"taille", 7}}}}));
    EXPECT_EQ(talk.sound.recorder, "");

    talk.record(5s);
    // Losing the microphone pauses the recording instead of ending it, so what was said can still
    // be sent or deleted.
    talk.sound.unplugMicrophone();
    EXPECT_TRUE(talk.app.shows("Reprendre"));
    talk.tap("Supprimer le vocal");
    EXPECT_TRUE(talk.app.shows("Enregistrer un vocal"));
    EXPECT_EQ(talk.sound.recorder, "");
    EXPECT_EQ(talk.app.service.countRequests(sending), 1);
}

TEST(VoiceNotes, GoOnWhenTheWindowGetsNarrowerOrWider) {
    Talk talk;
    talk.record(1s);
    // At this width the conversation gets a way back, which it lacks at 1280: the layout really
    // changes under the running recording. 1 s before and 60 s after must still add up to 1:01.
    talk.app.resize({700, 800});
    EXPECT_TRUE(talk.app.shows("Retour"));
    talk.sound.speak(1min);
    EXPECT_TRUE(talk.app.shows("1:01"));
    talk.app.resize({1280, 800});
    EXPECT_TRUE(talk.app.hides("Retour"));
    talk.tap("Envoyer le vocal");
    EXPECT_TRUE(talk.app.shows("Écouter le vocal"));
}

TEST(VoiceNotes, SayWhyNothingIsRecorded) {
    Talk talk;
    talk.sound.hasMicrophone = false;
    talk.tap("Enregistrer un vocal");
    EXPECT_TRUE(talk.app.shows("Cet ordinateur n’a pas de micro. Branchez-en un, puis réessayez."));
    talk.sound.hasMicrophone = true;
    talk.sound.isAllowed = false;
    talk.tap("Enregistrer un vocal");
    EXPECT_TRUE(talk.app.shows("Tolvi n’a pas accès au micro. Autorisez-le dans les réglages de l’ordinateur."));
    talk.sound.isAllowed = true;
    // Too short to be sent: the hint appears instead and no request leaves. It goes once a written
    // message is sent.
    talk.record(800ms);
    talk.tap("Envoyer le vocal");
    EXPECT_TRUE(talk.app.shows("Maintenez pour enregistrer, relâchez pour envoyer."));
    EXPECT_EQ(talk.app.service.countRequests(sending), 0);
    talk.app.type("Écrire un message", "Alors j’écris.");
    talk.tap("Envoyer");
    EXPECT_TRUE(talk.app.hides("Maintenez pour enregistrer, relâchez pour envoyer."));
}

TEST(VoiceNotes, AreSentByLettingGoOfAHeldButton) {
    Talk talk;
    // Presses without letting go, which is left to the caller. The 200 ms on the clock make it a
    // held button rather than a click.
    const auto hold = [&] {
        talk.app.hold("Enregistrer un vocal");
        talk.clock.advance(200ms);
        EXPECT_TRUE(talk.app.shows("Glissez pour annuler"));
        talk.sound.speak(2s);
    };
    hold();
    // Sliding left cancels at once, before the button is released.
    talk.app.drag({-100, 0});
    EXPECT_TRUE(talk.app.hides("Glissez pour annuler"));
    talk.app.letGo();
    EXPECT_EQ(talk.sound.recorder, "") << "slid away";

    hold();
    // Sliding up frees the hand: letting go then neither sends nor stops the recording, so it has
    // to be deleted by a tap.
    talk.app.drag({0, -90});
    talk.app.letGo();
    EXPECT_TRUE(talk.app.shows("Supprimer le vocal")) << "it goes on by itself";
    talk.tap("Supprimer le vocal");

    hold();
    // Leaving the page pauses the held recording. Letting go after the return must not send it
    // either.
    goOrPush(talk.app.providers(), "/ventes");
    EXPECT_TRUE(talk.app.waitUntil([&] { return talk.sound.isPaused; }));
    goOrPush(talk.app.providers(), "/messagerie");
    talk.app.letGo();
    talk.tap("Supprimer le vocal");

    hold();
    // None of the three recordings before this one was sent; letting go of the fourth sends
    // exactly one.
    EXPECT_EQ(talk.app.service.countRequests(sending), 0);
    talk.app.letGo();
    EXPECT_TRUE(talk.app.shows("Écouter le vocal"));
    EXPECT_EQ(talk.app.service.countRequests(sending), 1);
}

TEST(VoiceNotes, StayUntilTheyAreSent) {
    Talk talk;
    // Fails once, so that the retry further down gets through. In between, the unsent note must
    // outlast a visit to another conversation.
    talk.app.service.failWith(500, "POST", 1);
    talk.record(3s);
    talk.tap("Envoyer le vocal");
    EXPECT_TRUE(talk.app.shows("Tolvi a une panne."));
    EXPECT_TRUE(talk.app.shows("Vocal"));
    talk.tap("…Adja Sy…");
    EXPECT_TRUE(talk.app.shows("Merci, bien reçu."));
    talk.tap("…Ousmane Diémé…");
    talk.tap("Réessayer");
    EXPECT_TRUE(talk.app.shows("Écouter le vocal"));
    // What the retry sends is still the sound that was heard, byte for byte.
    EXPECT_EQ(talk.app.service.lastRequest(sending).files["fichier"], talk.sound.heard);
}

TEST(VoiceNotes, AreForgottenWhenTheirUserLeaves) {
    Talk talk;
    talk.app.service.failWith(500, "POST", 1);
    talk.record(3s);
    talk.tap("Envoyer le vocal");
    EXPECT_TRUE(talk.app.shows("Vocal"));
    // The service ends the session, and the refresh makes the app notice. This differs from
    // signing out: the unsent note waits for the same user to return, while signing out drops it.
    talk.app.service.endAllSessions();
    start(refreshSession(talk.app.providers()));
    EXPECT_TRUE(talk.app.shows("Votre session a expiré…"));
    talk.app.signIn();
    EXPECT_TRUE(talk.app.shows("Vocal")) << "the user was only asked to sign in again";
    start(signOut(talk.app.providers()));
    EXPECT_TRUE(talk.app.shows("Content de vous revoir"));
    talk.app.signIn();
    // After signing out the conversation has to be opened again, or the missing note would prove
    // nothing.
    talk.open();
    EXPECT_TRUE(talk.app.hides("Vocal"));
}

TEST(VoiceNotes, AreAskedAboutWhenTheirConversationIsLeft) {
    Talk talk;
    talk.record(3s);
    talk.tap("…Adja Sy…");
    EXPECT_TRUE(talk.app.shows("Supprimer le vocal ?"));
    talk.tap("Annuler");
    EXPECT_NE(talk.sound.recorder, "");

    // Another page, unlike another conversation, asks no question: the recording is paused and
    // waits there.
    goOrPush(talk.app.providers(), "/ventes");
    EXPECT_TRUE(talk.app.waitUntil([&] { return talk.sound.isPaused; }))
        << "nobody is heard by a page that can't be seen";
    goOrPush(talk.app.providers(), "/messagerie");
    EXPECT_TRUE(talk.app.shows("Reprendre"));
    talk.tap("Plus d’options");
    // Archiving leaves the conversation as well, so it has to ask the same question.
    talk.app.tabTo("Archiver");
    talk.app.press("Return");
    EXPECT_TRUE(talk.app.shows("Supprimer le vocal ?"));
    talk.tap("Annuler");
    EXPECT_NE(talk.sound.recorder, "");
    talk.tap("…Adja Sy…");
    // Deleting also carries out the move that was asked for: the other conversation opens without
    // a second tap.
    talk.tap("Supprimer");
    EXPECT_TRUE(talk.app.shows("Merci, bien reçu."));
    EXPECT_EQ(talk.sound.recorder, "");
}

TEST(VoiceNotes, ArePlayedOneAtATimeAndFetchedOnce) {
    Talk talk;
    talk.addVoice("1.m4a", "first");
    talk.addVoice("2.m4a", "second");
    talk.tap("…Adja Sy…");
    talk.tap("…Ousmane Diémé…");
    EXPECT_TRUE(talk.app.shows("Écouter le vocal"));

    talk.app.tapNth(1, "Écouter le vocal");
    EXPECT_TRUE(talk.app.shows("Mettre en pause"));
    EXPECT_EQ(talk.sound.file, "first");
    talk.sound.playOn(5s);
    EXPECT_TRUE(talk.app.shows("0:05"));
    talk.tap("Vitesse de lecture : 1×");
    EXPECT_TRUE(talk.app.shows("Vitesse de lecture : 1,5×"));
    EXPECT_EQ(talk.sound.speed, 1.5);
    // The arrow key moves the playing note on by 5 s, from 0:05 to 0:10.
    talk.app.tabTo("Mettre en pause");
    talk.app.press("Right");
    EXPECT_EQ(talk.sound.position, 10s);

    // The first note's button reads “Mettre en pause” while it plays, so this can only mean the
    // second. Starting it takes the player over, at normal speed again.
    talk.tap("Écouter le vocal");
    EXPECT_TRUE(talk.app.waitUntil([&] { return talk.sound.file == "second" && talk.sound.isPlaying; }));
    EXPECT_EQ(talk.sound.speed, 1);
    talk.sound.playOn(FakeSound::duration);
    EXPECT_TRUE(talk.app.hides("Mettre en pause"));

    // With the files gone from the service, the first note can only play from what the app has
    // kept.
    talk.app.service.world().files.clear();
    talk.app.tapNth(1, "Écouter le vocal");
    EXPECT_TRUE(talk.app.shows("Mettre en pause")) << "it was fetched already";
    EXPECT_EQ(talk.sound.position, 10s) << "it goes on where it stood";
    talk.tap("…Adja Sy…");
    EXPECT_TRUE(talk.app.waitUntil([&] { return talk.sound.player.isEmpty(); }));
}

TEST(VoiceNotes, AreNotRecordedWhileAnotherPlays) {
    Talk talk;
    talk.addVoice("1.m4a", "first");
    talk.tap("…Adja Sy…");
    talk.tap("…Ousmane Diémé…");
    talk.tap("Écouter le vocal");
    EXPECT_TRUE(talk.app.waitUntil([&] { return talk.sound.isPlaying; }));
    // Starting to record has to stop the note that plays.
    talk.record(2s);
    EXPECT_FALSE(talk.sound.isPlaying) << "the microphone would hear it";
}

TEST(VoiceNotes, SayWhenTheyCannotBeHeard) {
    Talk talk;
    talk.addVoice("1.m4a", "<html>");
    talk.tap("…Adja Sy…");
    talk.tap("…Ousmane Diémé…");
    talk.tap("Écouter le vocal");
    EXPECT_TRUE(talk.app.shows("Vocal illisible"));
    // The retry must fetch the file again rather than reuse the bad one. With its content mended,
    // the missing loudspeaker is the one thing left to complain about.
    talk.app.service.world().files["/storage/messages/1.m4a"] = "a sound";
    talk.sound.hasLoudspeaker = false;
    talk.tap("Réessayer d’écouter le vocal");
    EXPECT_TRUE(talk.app.shows("Cet ordinateur n’a pas de haut-parleur."));
}
