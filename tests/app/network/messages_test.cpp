/*
 * Follows messages from the field to the service and back, along with their files, drafts and
 * failures, and then what can be done with whole conversations. Most often a test opens the talk
 * with Ousmane Diémé, disturbs the service, the clock or the work threads, and compares the screen
 * with the messages the service holds. The file channel and the pool of work threads outlast a
 * single app, so the helpers that change them put them back in their destructors. A helper must
 * therefore live as long as the app needs it.
 */
#include <QImage>
#include <QSemaphore>
#include <QTemporaryDir>
#include <QTemporaryFile>

#include "app/network/services/conversations.h"
#include "engine/channels/work_threads.h"
#include "tests/app/fake_sound.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

// The conversation at place 1, whose id in the requests is 2. It is looked up by place, so a test
// must not put another before it.
server::Conversation& withOusmane(ShopApp& app) { return app.service.world().conversations[1]; }

// Counts what the service has, not what is on screen. The text must match in full, and both sides'
// messages count.
int countSaid(ShopApp& app, const QString& text) {
    const auto& messages = withOusmane(app).messages;
    return int(std::ranges::count(messages, text, &server::Message::text));
}

// Stands for the system's file dialog, in which `chosen` is chosen.
struct Desktop {
    // The handler reads `chosen` when the dialog is asked for, so a test sets it before tapping.
    // It holds `this`, so the destructor has to take it away.
    Desktop() {
        answerChannel(filesChannel,
                      [this](const QString&, const Json&, const Reply& reply) { reply.success(Json(chosen)); });
    }
    ~Desktop() { answerChannel(filesChannel, {}); }
    QStringList chosen;
};

// While it lasts, nothing is read or prepared beside the screen.
class BusyComputer {
public:
    BusyComputer() {
        // The pool is cut to one thread, and that one waits for the semaphore. Other work lines up
        // behind it until the destructor runs.
        workThreads().setMaxThreadCount(1);
        workThreads().start([this] { end_.acquire(); });
    }
    ~BusyComputer() {
        // The task must be released before waiting for the pool, or the wait would never end. The
        // wait must come before the semaphore is destroyed, because the task uses it.
        end_.release();
        workThreads().waitForDone();
        workThreads().setMaxThreadCount(most_);
    }

private:
    // Set before the constructor's body runs, so it holds the limit from before the cut to one.
    const int most_ = workThreads().maxThreadCount();
    QSemaphore end_;
};

}  // namespace

TEST(Messages, AreReadAndAnswered) {
    ShopApp app;
    app.open("/messagerie");
    EXPECT_TRUE(app.shows("…Ousmane Diémé…3 non lus…"));
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Deux Oriva 12, de préférence noirs."));
    EXPECT_TRUE(app.hides("…3 non lus…")) << "what was read is marked so in the list";

    // Typed without naming a field: opening the conversation has put the focus there. The outer
    // blanks are missing from what is sent.
    app.type("  Il m’en reste deux. ");
    app.press("Return");
    EXPECT_TRUE(app.shows("…Ousmane Diémé, Thiès Connect, Il m’en reste deux.…"));
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Écrire un message").isEmpty(); }));
    EXPECT_EQ(app.service.lastRequest("POST /messagerie/conversations/2/messages").body,
              (Json{{"type", "texte"}, {"contenu", "Il m’en reste deux."}}));

    app.tap("Il m’en reste deux., …");
    // The first tap chooses from the message's menu, the second confirms.
    app.tap("Supprimer");
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Message supprimé."));
    EXPECT_TRUE(app.hides("Il m’en reste deux."));
    EXPECT_EQ(countSaid(app, "Il m’en reste deux."), 0);
}

TEST(Messages, ThatAreDeletedAreGoneWhateverBecomesOfTheAnswer) {
    // In one case the answer to the deletion is lost, in the other the service no longer has the
    // message. Either way it is gone, which is what the user wanted, so neither may be told as a
    // failure.
    const std::function<void(ShopApp&)> troubles[]{
        [](ShopApp& app) { app.service.loseAnswer("DELETE", 1); },
        [](ShopApp& app) { std::erase_if(withOusmane(app).messages, &server::Message::isOwn); },  // by another device
    };
    for (const auto& trouble : troubles) {
        ShopApp app;
        app.open("/messagerie");
        app.tap("…Ousmane Diémé…");
        app.tap("Oui, hier soir. Tu cherches quoi ?…");
        // Comes after the message's menu is open, so that the app still offers the deletion.
        trouble(app);
        app.tap("Supprimer");
        app.tap("Supprimer");
        EXPECT_TRUE(app.shows("Message supprimé."));
        EXPECT_TRUE(app.hides("Oui, hier soir. Tu cherches quoi ?"));
    }
}

TEST(Messages, AreSentOnceWhateverTheLineDoes) {
    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    // The message arrives and its answer is cut. Sending it again blindly would make two of it.
    app.service.cutAnswer("POST", 1);
    app.type("Passe demain.");
    app.press("Return");
    EXPECT_TRUE(app.hides("Envoi en cours"));
    EXPECT_EQ(countSaid(app, "Passe demain."), 1) << "it had arrived";

    // This time the request fails. The program must not take the equal message from before for
    // this one, or it would be lost without a word.
    app.service.failWith(500, "POST", 1);
    app.type("Passe demain.");
    app.press("Return");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    EXPECT_EQ(countSaid(app, "Passe demain."), 1) << "the same words as before, and not sent yet";
    app.tap("Réessayer");
    EXPECT_TRUE(app.hides("Tolvi a une panne."));
    EXPECT_TRUE(app.waitUntil([&] { return countSaid(app, "Passe demain.") == 2; }));
}

TEST(Messages, LeaveInTurnWhileTheFieldIsFree) {
    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    // Nothing leaves while requests are held back, so the three messages wait in line. Two of them
    // are equal and both must arrive, in the order they were written.
    app.service.holdBack("POST");
    app.tap("Écrire un message");
    for (const char* words : {"Oui", "Deux noirs", "Oui"}) {
        app.type(words);
        app.press("Return");
        EXPECT_EQ(app.valueOf("Écrire un message"), "");
    }
    EXPECT_TRUE(app.shows("Deux noirs")) << "though none has left";
    app.service.behave();
    EXPECT_TRUE(app.waitUntil([&] { return countSaid(app, "Oui") == 2 && countSaid(app, "Deux noirs") == 1; }));
    EXPECT_TRUE(app.hides("En attente"));
    EXPECT_EQ(withOusmane(app).messages.back().text, "Oui");
}

TEST(Messages, ThatFailAreToldWhereTheirUserIs) {
    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    app.service.failWith(500, "POST", 1);
    // Keeps the outcome open until the user has gone to another page. The failure then has to be
    // told there, and not just in the conversation.
    app.service.holdBack("GET /messagerie/conversations/2/messages");
    app.type("Écrire un message", "Je passe à midi");
    app.press("Return");
    app.tap("Ventes");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Message non envoyé à Ousmane Diémé"));
    app.service.behave();
    app.tap("Messagerie…");
    EXPECT_TRUE(app.shows("…Ousmane Diémé…Non envoyé : Je passe à midi…"));
    // The first tap asks for the removal and the second confirms it. A message that was never sent
    // leaves nothing at the service.
    app.tap("Retirer ce message");
    app.tap("Retirer");
    EXPECT_TRUE(app.hides("Je passe à midi"));
    EXPECT_EQ(countSaid(app, "Je passe à midi"), 0);
}

TEST(Messages, KeepWhatIsTypedWhenTheirConversationIsLeft) {
    for (const QSize& window : {QSize{1280, 800}, QSize{420, 800}}) {
        ShopApp app{logins::owner, window};
        app.open("/messagerie");
        app.tap("…Ousmane Diémé…");
        app.type("Écrire un message", "Je regarde au dépôt");
        // Below 900 the conversation covers the list, so one has to go back before choosing
        // another. In the wide window both are side by side.
        if (window.width() < 900) app.tap("Retour");
        app.tap("…Adja Sy…");
        EXPECT_TRUE(app.shows("Merci, bien reçu."));
        EXPECT_EQ(app.valueOf("Écrire un message"), "");
        if (window.width() < 900) app.tap("Retour");
        app.tap("…Ousmane Diémé…");
        // The draft may come back a moment after the conversation opens, so the test waits for it.
        EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Écrire un message") == "Je regarde au dépôt"; }));
    }
}

TEST(Messages, ArriveWhileTheirConversationIsOpen) {
    // Made before the app, so that the app runs by this clock from its start.
    ManualClock clock;
    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.hides("…3 non lus…"));
    withOusmane(app).messages.push_back({900, false, "Je suis devant la boutique.", now()});
    app.service.world().conversations[2].messages.push_back({901, false, "Tu es là ?", now()});
    app.service.forgetRequests();
    // New messages are asked for from time to time, and 31 seconds are enough for the next round.
    clock.advance(31s);
    EXPECT_TRUE(app.shows("Je suis devant la boutique."));
    EXPECT_TRUE(app.shows("…Adja Sy…2 non lus…"));
    EXPECT_TRUE(app.shows("…Ousmane Diémé, Thiès Connect, Je suis devant la boutique., 09:30"));

    app.tap("Ventes");
    // With the two unread from Adja Sy this makes three. The conversation is still open on its
    // page, but the user is elsewhere, so it must not be marked as read.
    withOusmane(app).messages.push_back({902, false, "Rappelle-moi.", now()});
    clock.advance(30s);
    EXPECT_TRUE(app.shows("Messagerie, 3")) << "the menu counts them: nobody sees the conversation that is open there";
    app.tap("Messagerie…");
    EXPECT_TRUE(app.shows("Rappelle-moi."));
}

TEST(Messages, AreLookedThroughFromWhereOneWrites) {
    ManualClock clock;
    ShopApp app;
    // The reference stays in use below, so messages added through it are those the service tells
    // next.
    auto& messages = withOusmane(app).messages;
    messages.clear();
    for (int i = 1; i <= 120; ++i) messages.push_back({900 + i, false, QString{"Message %1"}.arg(i), now()});
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Message 119"));
    EXPECT_TRUE(app.hides("…3 non lus…"));
    // Pages upwards and waits for the answers, because older messages are loaded along the way.
    // The limit of 20 ends the loop if the text never comes.
    const auto lookUpTo = [&app](const QString& text) {
        for (int pages = 0; pages < 20 && !app.texts().contains(text); ++pages) {
            app.press("PgUp");
            app.waitForAnswers();
        }
        return app.shows(text);
    };
    EXPECT_TRUE(lookUpTo("Message 60")) << "the service tells fifty at a time";
    // Arrives while the user reads far above. The view must not jump, so a notice leads down, and
    // the message stays unread until then.
    messages.push_back({1100, false, "Tu es là ?", now()});
    clock.advance(31s);
    EXPECT_TRUE(app.shows("Nouveau message"));
    EXPECT_TRUE(app.shows("Message 60")) << "the messages that are read stay in sight";
    EXPECT_FALSE(messages.back().read) << "nobody has seen it";
    EXPECT_TRUE(lookUpTo("Message 1"));
    app.tap("Nouveau message");
    clock.advance(1s);
    EXPECT_TRUE(app.shows("Tu es là ?"));
    // Written after looking back, so the view has to be at the end again for it to be seen.
    app.type("Bien vu");
    app.press("Return");
    EXPECT_TRUE(app.shows("Bien vu, …")) << "one's own words come into sight";
}

TEST(Messages, CarryPhotosAndDocuments) {
    Desktop desktop;
    const QTemporaryDir folder;
    // Wider than what is sent: 2000 pixels are brought down to 1600 before the upload.
    QImage photo{2000, 1000, QImage::Format_RGB32};
    photo.fill(Qt::darkCyan);
    photo.save(folder.filePath("ecran.png"));
    QFile invoice{folder.filePath("Facture 12.PDF")};
    // These eight bytes are the size of 8 in the request below. The ending in capitals must still
    // be recognised as a PDF.
    ASSERT_TRUE(invoice.open(QFile::WriteOnly) && invoice.write("%PDF-1.4") > 0);
    invoice.close();

    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    app.type("Écrire un message", "Voilà l’écran ");
    desktop.chosen = {folder.filePath("ecran.png")};
    app.tap("Joindre un fichier");
    app.tap("Galerie…");
    EXPECT_TRUE(app.shows("Photo"));
    EXPECT_TRUE(app.waitUntil([&] { return countSaid(app, "Voilà l’écran") == 1; }));
    EXPECT_TRUE(app.hides("Envoi en cours"));
    EXPECT_EQ(app.service.countRequests("GET /storage"), 0) << "the program has the photo";
    const ReceivedRequest sent = app.service.lastRequest("POST /messagerie/conversations/2/messages");
    EXPECT_EQ(sent.body["contenu"], "Voilà l’écran");
    EXPECT_EQ(QImage::fromData(sent.files["fichier"]).width(), 1600);

    desktop.chosen = {invoice.fileName()};
    // The document arrives though its answer is cut. With the photo that makes two requests in
    // all, so it wasn't sent a second time.
    app.service.cutAnswer("POST", 1);
    app.tap("Joindre un fichier");
    app.tap("Document…");
    EXPECT_TRUE(app.shows("Facture 12.PDF"));
    EXPECT_TRUE(app.waitUntil([&] { return withOusmane(app).messages.back().type == "fichier"; }));
    EXPECT_TRUE(app.hides("Envoi en cours"));
    EXPECT_EQ(app.service.lastRequest("POST /messagerie/conversations/2/messages").body,
              (Json{{"fichier", {{"nom", "Facture 12.PDF"}, {"type", "application/pdf"}, {"taille", 8}}}}));
    EXPECT_EQ(app.service.countRequests("POST /messagerie/conversations/2/messages"), 2);
}

TEST(Messages, GiveAFileItsPlaceBeforeItIsRead) {
    Desktop desktop;
    const QTemporaryDir folder;
    QImage photo{20, 10, QImage::Format_RGB32};
    photo.fill(Qt::darkCyan);
    photo.save(folder.filePath("ecran.png"));
    // Opened for writing and left empty: a file with the name of a photo but no picture in it.
    QFile noPhoto{folder.filePath("dos.jpg")};
    ASSERT_TRUE(noPhoto.open(QFile::WriteOnly));

    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    const auto send = [&](const char* name) {
        desktop.chosen = {folder.filePath(name)};
        app.tap("Joindre un fichier");
        app.tap("Galerie…");
    };
    {
        // The photo can't be prepared while this lasts. It must already have its place in the
        // conversation, so that the price typed next waits behind it.
        const BusyComputer busy;
        app.type("Écrire un message", "Voilà l’écran");
        send("ecran.png");
        EXPECT_TRUE(app.shows("Voilà l’écran"));
        app.type("Écrire un message", "45 000");
        app.press("Return");
        // Left unfinished when the conversation changes. The waiting messages must still leave,
        // and this draft must stay behind unsent.
        app.type("Écrire un message", "Il est");
        app.tap("…Adja Sy…");
    }
    EXPECT_TRUE(app.waitUntil([&] { return countSaid(app, "45 000") == 1; }));
    // The last message but one is the photo with its words, although the plain text was ready to
    // go long before it.
    EXPECT_EQ(std::prev(withOusmane(app).messages.end(), 2)->text, "Voilà l’écran") << "its price comes after it";

    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Écrire un message") == "Il est"; }));
    // The program takes up what is typed together with the file. As the file can't be read, the
    // words have to be in the field again.
    send("dos.jpg");
    EXPECT_TRUE(app.shows("« dos.jpg » n’est pas une photo lisible."));
    EXPECT_EQ(app.valueOf("Écrire un message"), "Il est") << "nothing typed is lost with it";
}

TEST(Messages, KeepTheFileThatFailedForTheNextAttempt) {
    Desktop desktop;
    const QTemporaryDir folder;
    QFile invoice{folder.filePath("Facture 12.pdf")};
    ASSERT_TRUE(invoice.open(QFile::WriteOnly) && invoice.write("%PDF-1.4") > 0);
    invoice.close();
    desktop.chosen = {invoice.fileName()};

    ShopApp app;
    const QString request = "POST /messagerie/conversations/2/messages";
    // The failure holds for one request, so a later attempt with the same file goes through.
    const auto fail = [&] {
        app.service.failWith(500, request, 1);
        app.tap("Joindre un fichier");
        app.tap("Document…");
        EXPECT_TRUE(app.shows("Tolvi a une panne."));
    };
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    app.type("Écrire un message", "La facture");
    fail();
    // Must not overtake the message that failed, as it speaks of it. It leaves once that one has
    // been sent.
    app.type("Écrire un message", "Elle est payée");
    app.press("Return");
    EXPECT_TRUE(app.shows("Partira après le message qui n’est pas envoyé."));
    app.tap("Réessayer");
    EXPECT_TRUE(app.waitUntil([&] { return countSaid(app, "Elle est payée") == 1; }));
    // Second to last, so the order held. The file was kept with its text and didn't have to be
    // chosen again.
    const server::Message& sent = *std::prev(withOusmane(app).messages.end(), 2);
    EXPECT_EQ(sent.text, "La facture") << "what was said of it has waited";
    EXPECT_TRUE(sent.file.endsWith("Facture 12.pdf"));

    // The other way out of a failure: the message is dropped, together with its notice.
    fail();
    app.tap("Retirer ce message");
    app.tap("Retirer");
    EXPECT_TRUE(app.hides("Tolvi a une panne."));
}

TEST(Messages, AreShownAsTheyWereWrittenAndReadNoFileOfThisComputer) {
    const FakeSound sound;
    QTemporaryFile own;
    // The file exists and can be read, so that "Vocal illisible" can't come from a missing file.
    // Flushing puts the bytes on the disk before the app might look.
    ASSERT_TRUE(own.open() && own.write("a sound") && own.flush());
    ShopApp app;
    // Tags and "&amp;" must appear letter by letter, and not as bold text, a picture or a single
    // "&".
    const QString markup = "<b>Promo</b> <img src='http://ailleurs.invalid/x.png'> &amp;";
    server::Message trap{901, false, {}, now()};
    trap.type = "audio";
    // The service names a file of this computer as the recording. The program must refuse to open
    // it.
    trap.file = "file://" + own.fileName();
    withOusmane(app).messages = {{900, false, markup, now()}, trap};
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows(markup));
    app.tap("Écouter le vocal");
    EXPECT_TRUE(app.shows("Vocal illisible"));
}

TEST(Conversations, ArePinnedPutAwayAndBroughtBackByKeyboard) {
    ShopApp app;
    app.open("/messagerie");
    EXPECT_TRUE(app.shows("…Ousmane Diémé…"));
    // Tab leads into the list and the arrows move within it: two steps down from the support is
    // Ousmane Diémé.
    app.tabTo("Support Tolvi");
    app.press("Down, Down");
    EXPECT_TRUE(app.focusIsOn("Ousmane Diémé"));
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Écrire un message"); }));
    // Reaches the menu and its entry without a pointer, as the whole test is about the keyboard.
    const auto choose = [&](const QString& action) {
        app.tabTo("Plus d’options");
        app.press("Return");
        app.tabTo(action);
        app.press("Return");
    };
    choose("Épingler en haut");
    EXPECT_TRUE(app.shows("Conversation épinglée."));
    EXPECT_TRUE(app.shows("…Ousmane Diémé…épinglée"));

    // The request was carried out though its answer is lost, so the user is told of success and
    // the conversation closes.
    app.service.cutAnswer("POST", 1);
    choose("Archiver");
    EXPECT_TRUE(app.shows("Conversation archivée."));
    EXPECT_TRUE(app.shows("Choisissez une conversation."));
    EXPECT_TRUE(app.hides("…Ousmane Diémé…"));
    EXPECT_TRUE(withOusmane(app).isArchived);

    app.tap("Voir les conversations archivées");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Plus d’options"));
    // One and the same request puts a conversation away or brings it back, depending on its state.
    // The program therefore has to look at the state first, and here finds nothing left to do.
    withOusmane(app).isArchived = false;  // another device was first
    app.service.forgetRequests();
    choose("Restaurer");
    EXPECT_TRUE(app.shows("Conversation restaurée."));
    EXPECT_EQ(app.service.countRequests("POST"), 0) << "the service would put it away again";
}

TEST(Conversations, MayBeginWithAnEmptyPage) {
    ShopApp app;
    app.open("/messagerie");
    // Two answers in a row have an empty first page although there are said to be three pages. An
    // empty page alone must not be taken for the end of the list.
    app.service.answerInstead(R"({"data": {"conversations": {"data": [], "current_page": 1, "last_page": 3}}})",
                              "GET /messagerie/conversations", 2);
    // Each round waits for its answers, so the two prepared ones are used up before the last
    // request gets the real list.
    for (int i = 0; i < 2; ++i) {
        app.providers().invalidate(conversationsProvider, false);
        app.waitForAnswers();
    }
    app.providers().invalidate(conversationsProvider, false);
    EXPECT_TRUE(app.shows("…Ousmane Diémé…"));
}

TEST(Conversations, ThatWerePutAwayAreBroughtBackFromWhereverTheyWereOpened) {
    ShopApp app;
    withOusmane(app).isArchived = true;
    // Leads to conversation 2 from outside the list, which leaves out those that were put away.
    app.service.world().notifications.push_back({.id = 90,
                                                 .account = 1,
                                                 .title = "Nouveau message",
                                                 .type = "message",
                                                 .sourceType = "Conversation",
                                                 .source = 2,
                                                 .created = now()});
    app.open("/notifications");
    app.tap("Non lue. Nouveau message…");
    EXPECT_TRUE(app.shows("Il te reste des Oriva 12 ?"));
    // Whether the menu offers to bring it back depends on the conversation's state, which has to
    // have arrived.
    EXPECT_TRUE(app.waitForAnswers());
    app.tap("Plus d’options");
    app.tap("Restaurer…");
    EXPECT_TRUE(app.shows("Conversation restaurée."));
    EXPECT_FALSE(withOusmane(app).isArchived);
}

TEST(Conversations, ArePutAwayWithASwipe) {
    ShopApp app{logins::owner, {420, 800}};
    app.open("/messagerie");
    // A drag to the left, as the distance is turned negative. letGo decides whether it went far
    // enough.
    const auto swipe = [&app](int distance) {
        app.hold("…Ousmane Diémé…");
        app.drag({-distance, 0});
        app.letGo();
    };
    swipe(60);  // not far enough
    swipe(250);
    EXPECT_TRUE(app.shows("Conversation archivée."));
    EXPECT_TRUE(app.hides("…Ousmane Diémé…"));
    // One request for two swipes: the short one of 60 did nothing.
    EXPECT_EQ(app.service.countRequests("POST /messagerie/conversations/2/archiver"), 1);
}

TEST(Conversations, EndInAReportABlockOrANewContact) {
    ShopApp app;
    // Leaves a single message from the other side, so what is typed next is the user's first
    // answer. After it the app offers to keep the contact.
    withOusmane(app).messages = {{900, false, "Bonjour", now()}};
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.shows("Bonjour"));
    app.type("Bonjour Ousmane");
    app.press("Return");
    EXPECT_TRUE(app.shows("Garder Ousmane Diémé dans vos contacts ?"));
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Ousmane Diémé est dans vos contacts."));
    EXPECT_EQ(app.service.lastRequest("POST /clients").body["notes"], "Rencontre dans la messagerie Tolvi.");

    app.tap("Plus d’options");
    app.tap("Signaler ce compte…");
    // Choosing the reason sends the report at once, while blocking below asks for a second tap.
    app.tap("Ne livre pas après paiement");
    EXPECT_TRUE(app.shows("Signalement transmis. Merci."));
    EXPECT_EQ(app.service.world().reports.front().reason, "ne_livre_pas");
    app.tap("Plus d’options");
    app.tap("Bloquer…");
    app.tap("Bloquer");
    EXPECT_TRUE(app.shows("Compte bloqué : Ousmane Diémé."));
    EXPECT_TRUE(app.service.world().blocks.contains({1, 4}));
}

TEST(Messages, TakeEmojisAtTheCaret) {
    ShopApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    app.type("Écrire un message", "Merci");
    app.tap("Emojis");
    app.tap("Gestes");
    // Goes into the text at the caret and also into the recent ones. The panel stays open for the
    // next.
    app.tap("🙏");
    EXPECT_TRUE(app.shows("Récents"));
    app.tap("👍");
    // Typed without naming the field: the focus and the caret must still be behind the second
    // emoji.
    app.type(" à demain");
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Écrire un message") == "Merci🙏👍 à demain"; }));
    // The one used last comes first.
    EXPECT_EQ(app.keyStore.texts["tolvi_emojis_recents"], R"(["👍","🙏"])");
}

TEST(Support, AnswersThoseWhoNeverWroteToItToo) {
    // This user has no conversation yet, so the one with the support has to be asked for on the
    // first tap.
    ShopApp app{logins::employee};
    app.service.failWith(503, "POST /messagerie/support", 1);
    app.open("/messagerie");
    EXPECT_TRUE(app.shows("Aucune conversation"));
    // The failure is shown in the entry itself. The same entry is tapped again for the second
    // attempt, which succeeds.
    app.tap("Support Tolvi, Tolvi a une panne.");
    app.tap("Support Tolvi, Une question, un souci ? Écrivez-nous ici.");
    app.type("Écrire un message", "Et puis");
    app.tap("Faire une vente");
    EXPECT_TRUE(app.shows("…Support Tolvi…Faire une vente…"));
    EXPECT_EQ(app.valueOf("Écrire un message"), "Et puis") << "a quick reply leaves what is typed";
}

TEST(MessageRecord, KnowsWhatItCarriesAndHowFarItCame) {
    const auto read = [](const char* json) { return readRecord<MessageModel>(parseJson(json)); };
    // A photo needs a file: without one, or with a blank path, the message is plain text. A kind
    // that the program doesn't know is read as text even if it has a file, so that a newer service
    // can't break the list.
    const std::pair<const char*, MessageKind> kinds[] = {
        {R"({"contenu":"a"})", MessageKind::Text},
        {R"({"type":"image","fichier":"x/a.jpg"})", MessageKind::Photo},
        {R"({"type":"image","contenu":"a"})", MessageKind::Text},
        {R"({"type":"fichier","fichier":" "})", MessageKind::Text},
        {R"({"type":"offre"})", MessageKind::Offer},
        {R"({"type":"sticker","fichier":"x"})", MessageKind::Text}};
    for (const auto& [json, kind] : kinds) EXPECT_EQ(read(json).kind(), kind) << json;
    // The name is what follows the last slash. A path that ends in one has no name, and "Document"
    // takes its place.
    EXPECT_EQ(read(R"({"fichier":"a/b/recu.pdf"})").fileName(), "recu.pdf");
    EXPECT_EQ(read(R"({"fichier":"a/b/"})").fileName(), "Document");
    // One date of delivery is enough. Empty dates, or a creation date that can't be read, leave
    // the message as not received without failing.
    EXPECT_TRUE(read(R"({"delivre_a":"2026-03-02"})").estRecu);
    EXPECT_FALSE(read(R"({"recu_a":null,"lu_a":null,"created_at":"hier"})").estRecu);

    // Just the id of the partner is known, so a general name stands in for the missing one.
    const auto detail = readConversationDetail(parseJson(R"({"interlocuteurs":[{"id":4}],"publication":{"prix":5}})"));
    EXPECT_EQ(detail.partner->nom, "Professionnel");
    EXPECT_FALSE(detail.listing) << "one that can't be read doesn't close the talk";
}
