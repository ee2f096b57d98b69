/*
 * Checks the papers at three levels: amounts in French words, the PDF of an invoice read back as
 * text, and the pages that find, print, share, preview and delete papers. The tests of the PDF
 * need no app: they change one made-up invoice, build it and look for words in what comes out.
 * Those of the app use a local service whose world they read and alter directly, while
 * DocumentsApp answers for the printer and for the sharing of files. The last test calls the
 * service layer without a page.
 */
#include <gmock/gmock.h>

#include "app/shop/documents/amount_in_words.h"
#include "app/shop/documents/invoice_pdf.h"
#include "app/shop/services/documents.h"
#include "engine/channels/channel_names.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/world.h"
#include "tests/support/pdf_text.h"
#include "tests/support/shop_app.h"

using namespace testing;

// Papers for the client: a receipt, an invoice or a proforma.

namespace {

// The total is given and does not follow from the lines: with one line or eighty it stays 1 250
// 000, of which 1 000 000 is paid. What is left is not given, so a paper has to work out the 250
// 000 itself.
FactureModel invoiceOf(int lines) {
    FactureModel invoice = readRecord<FactureModel>(parseJson(R"({
        "id": 1, "numero": "F-2026-0042", "type": "facture", "date_emission": "2025-03-05T10:00:00",
        "total": 1250000, "montant_paye": 1000000, "remise": 15000, "taxe": 7500, "notes": "Garantie : 3 mois.",
        "client": {"id": 2, "nom": "Aïssatou N’Diaye-Sène", "telephone": "77 123 45 67"},
        "boutique": {"id": 3, "nom": "Jamm Mobile", "adresse": "Rue 10", "quartier": "Médina", "ville": "Dakar"}})"));
    for (int i = 0; i < lines; ++i)
        invoice.articles.push_back({.id = i,
                                    .description = QString{"Écran n°%1"}.arg(i),
                                    .imei = QString::number(356938035600000 + i),
                                    .couleur = i == 0 ? std::optional<QString>{"Noir"} : std::nullopt,
                                    .prixUnitaire = 15'000,
                                    .total = 15'000});
    return invoice;
}

// Both channels end in the same handler. What is handed over lands in asked, requests to draw are
// counted in drawn instead, and the two flags change the reply from one step of a test to the
// next.
struct DocumentsApp : ShopApp {
    DocumentsApp() {
        for (const char* channel : {printingChannel, sharingChannel})
            answerChannel(channel, [this](const QString& method, const Json& arguments, const Reply& reply) {
                // Comes first, so that a broken device also refuses to draw, and what it refused
                // is not kept in asked.
                if (isBroken) return reply.failure(notPossible, "no paper");
                if (method == u"draw") return drawRed(arguments, reply);
                asked.push_back({method, arguments});
                reply.success(hasFileManager);
            });
    }
    // The handlers hold this, so they have to go before the object does.
    ~DocumentsApp() {
        for (const char* channel : {printingChannel, sharingChannel}) answerChannel(channel, {});
    }

    // Two pages, as high as they are wide.
    void drawRed(const Json& arguments, const Reply& reply) {
        EXPECT_TRUE(textInPdf(arguments["document"].get<QByteArray>()).contains("FACTURE DE DÉMO"));
        QImage page{20, 20, QImage::Format_RGB32};
        page.fill(Qt::red);
        ++drawn;
        // One request brings one page, although the reply tells of two: the app has to ask again
        // for the second. The byte array copies the pixels, which are gone with page when the
        // function ends.
        reply.success({{"pages", 2},
                       {"width", 20},
                       {"height", 20},
                       {"pixels", QByteArray{reinterpret_cast<const char*>(page.constBits()), page.sizeInBytes()}}});
    }

    const server::Document& newest() { return service.world().shops.front().documents.back(); }
    // Takes the oldest request and empties the whole list, so that the next call waits for a new
    // one. If nothing comes the test has failed, but goes on with an empty value instead of
    // reading from an empty list.
    Json handedOver() {
        EXPECT_TRUE(waitUntil([&] { return !asked.empty(); }));
        return asked.empty() ? Json{} : std::exchange(asked, {}).front().second;
    }

    std::vector<std::pair<QString, Json>> asked;
    bool isBroken = false, hasFileManager = true;
    int drawn = 0;
};

}  // namespace

TEST(Documents, WriteAmountsOut) {
    // The cases stand on the borders of the French rules. Vingts and cents keep their s at the end
    // and before millions, as in 80 000 000, but lose it before another number and before mille,
    // as in 201 and 80 000. Et joins 21 and 71, yet not 81 or 91. Mille takes no un, while million
    // does. Milliard is the largest unit, so 2 000 000 000 000 becomes deux mille milliards.
    const std::pair<qint64, const char*> cases[]{{0, "Zéro"},
                                                 {1, "Un"},
                                                 {16, "Seize"},
                                                 {21, "Vingt et un"},
                                                 {70, "Soixante-dix"},
                                                 {71, "Soixante et onze"},
                                                 {80, "Quatre-vingts"},
                                                 {81, "Quatre-vingt-un"},
                                                 {91, "Quatre-vingt-onze"},
                                                 {99, "Quatre-vingt-dix-neuf"},
                                                 {100, "Cent"},
                                                 {180, "Cent quatre-vingts"},
                                                 {201, "Deux cent un"},
                                                 {300, "Trois cents"},
                                                 {1'000, "Mille"},
                                                 {1'080, "Mille quatre-vingts"},
                                                 {3'003, "Trois mille trois"},
                                                 {80'000, "Quatre-vingt mille"},
                                                 {300'000, "Trois cent mille"},
                                                 {1'000'001, "Un million un"},
                                                 {1'250'000, "Un million deux cent cinquante mille"},
                                                 {80'000'000, "Quatre-vingts millions"},
                                                 {300'000'000, "Trois cents millions"},
                                                 {2'000'000'001, "Deux milliards un"},
                                                 {999'999'999'999,
                                                  "Neuf cent quatre-vingt-dix-neuf milliards neuf cent "
                                                  "quatre-vingt-dix-neuf millions neuf cent quatre-vingt-dix-neuf "
                                                  "mille neuf cent quatre-vingt-dix-neuf"},
                                                 {2'000'000'000'000, "Deux mille milliards"},
                                                 {-5'000, "Moins cinq mille"}};
    for (const auto& [amount, words] : cases) EXPECT_EQ(amountInWordsCapitalised(amount), words);
}

TEST(Documents, ALongInvoiceGoesOnOverThePagesAndLosesNothing) {
    const QByteArray pdf = buildInvoicePdf(invoiceOf(80), {});
    const QString text = textInPdf(pdf);
    for (int i = 0; i < 80; ++i) EXPECT_TRUE(text.contains(QString::number(356938035600000 + i))) << i;
    for (const char* part :
         {"FACTURE", "F-2026-0042", "5 mars 2025", "Jamm Mobile", "Rue 10 - Médina, Dakar", "Aïssatou N’Diaye-Sène",
          "Écran n°0 (Noir)", "Remise − 15 000 F", "Taxe + 7 500 F", "Total 1 250 000 F", "Payé 1 000 000 F",
          "Reste dû 250 000 F", "la somme de : Un million deux cent cinquante mille francs CFA", "Garantie : 3 mois.",
          "page 3 / 3"})
        EXPECT_TRUE(text.contains(part)) << part << " in\n" << qPrintable(text);
    EXPECT_EQ(text.count("Prix unit."), 3) << "at the head of each page";

    EXPECT_FALSE(pdf.contains("CreationDate")) << "shared again, it would be another file";
    // The first two lines of pdffonts are its table head, and one line for each font follows. The
    // check for emptiness keeps the loop from passing on a file without fonts.
    const QStringList fonts = toldOfPdf("pdffonts", {"FILE"}, pdf).split('\n', Qt::SkipEmptyParts).mid(2);
    EXPECT_FALSE(fonts.isEmpty());
    for (const QString& font : fonts) EXPECT_TRUE(font.contains("Inter") && font.contains(" yes ")) << qPrintable(font);
}

// The lengths are tried one after the other, since the totals can slip to a page of their own just
// where the lines barely fill the one before. No check names that length, so the layout may
// change.
TEST(Documents, NoTotalStandsAloneOnItsPage) {
    for (int lines = 20; lines < 30; ++lines) {
        const QString text = textInPdf(buildInvoicePdf(invoiceOf(lines), {}));
        EXPECT_EQ(text.count("Prix unit."), text.contains("page 2 / 2") ? 2 : 1) << lines;
        // The last head must come before the last article, so at least one line of goods shares
        // the page with the totals. With 25 lines that article is Écran n°24; if it were missing,
        // −1 would fail here too.
        EXPECT_LT(text.lastIndexOf("Prix unit."), text.indexOf(QString{"Écran n°%1"}.arg(lines - 1))) << lines;
    }
}

TEST(Documents, AShopsOwnFormGoesOnUntilAllArticlesAreWritten) {
    FactureModel invoice = invoiceOf(20);
    // Two entries hold nothing but spaces: a speciality, and telephones, for which the second
    // layout has to fall back on the shop's own 77 000 11 22.
    const Json settings =
        parseJson(R"({"sous_titre": "Vente et réparation", "specialites": [" ", "Réparation : écrans"],
        "modes_paiement": ["Wave"], "reseaux": [{"type": "instagram", "texte": "@jamm"}], "telephones": "  ",
        "whatsapp": "70 000 00 00", "remarques": "NB: Ni repris ni échangé.", "mention_pied": "Merci."})");
    const std::pair<const char*, QStringList> layouts[]{
        {"bandeau",
         {"JAMM MOBILE", "MÉTHODE DE PAIEMENT", "@jamm", "05 / 03 / 2025", "PRÉNOMS Aïssatou", "NOM N’Diaye-Sène",
          "70 000 00 00", "Merci.", "Adresse : Rue 10 - Médina, Dakar"}},
        {"double_cadre", {"JAMM", "05/03/2025", "Aïssatou N’Diaye-Sène · 77 123 45 67", "Tél. : 77 000 11 22"}}};
    for (const auto& [disposition, own] : layouts) {
        invoice.boutique->telephone = "77 000 11 22";
        // Taken afresh for each layout, because the end of the loop spoils the specialities.
        invoice.boutique->modeleFacture = settings;
        invoice.boutique->modeleFacture["disposition"] = disposition;
        const QString text = textInPdf(buildInvoicePdf(invoice, {}));
        for (int i = 0; i < 20; ++i) EXPECT_TRUE(text.contains(QString::number(356938035600000 + i))) << i;
        for (const QString& part :
             own + QStringList{"FACTURE", "N° F-2026-0042", "Vente et réparation", "Réparation : écrans",
                               "Écran n°0 (Noir) · IMEI 356938035600000", "en page 2", "1 250 000 F",
                               "Remise 15 000 F · Taxe 7 500 F · Payé 1 000 000 F · Reste 250 000 F",
                               "Un million deux cent cinquante mille francs CFA", "NB: Ni repris ni échangé.",
                               "Garantie : 3 mois.", "F-2026-0042 - page 2 / 2"})
            EXPECT_TRUE(text.contains(part)) << disposition << ": " << qPrintable(part) << " in\n" << qPrintable(text);
        // A text where a list belongs: building has to throw, so whoever calls it must be ready
        // for settings of a wrong shape.
        invoice.boutique->modeleFacture["specialites"] = "Réparation";
        EXPECT_ANY_THROW(buildInvoicePdf(invoice, {}));
    }
}

TEST(Documents, ACancelledOneSaysSo) {
    FactureModel invoice = invoiceOf(1);
    invoice.statut = "annulee";
    EXPECT_TRUE(textInPdf(buildInvoicePdf(invoice, {})).contains("FACTURE ANNULÉE"));
    invoice.type = "recu";
    // The word agrees with the paper, as reçu is masculine. The space at the end tells ANNULÉ from
    // ANNULÉE, which begins the same.
    EXPECT_TRUE(textInPdf(buildInvoicePdf(invoice, {})).contains("REÇU ANNULÉ "));
}

TEST(Documents, APaperClaimsWhatIsOwedAndSaysWhatWasPaid) {
    FactureModel quotation = invoiceOf(1), exchange = quotation;
    quotation.type = "proforma";
    // Nothing is left to pay although 50 000 is missing from the total: 1 250 000 less 1 200 000
    // was settled with goods taken back.
    exchange.montantPaye = 1'200'000, exchange.resteAPayer = 0;
    FactureModel receipt = invoiceOf(1), cancelled = receipt;
    receipt.type = "recu";
    receipt.montantPaye = receipt.total, receipt.resteAPayer = 0;
    cancelled.statut = "annulee";
    for (const char* disposition : {"", "bandeau", "double_cadre"}) {
        for (FactureModel* paper : {&quotation, &exchange, &receipt, &cancelled})
            if (*disposition) paper->boutique->modeleFacture = {{"disposition", disposition}};
        const QString quoted = textInPdf(buildInvoicePdf(quotation, {})),
                      exchanged = textInPdf(buildInvoicePdf(exchange, {}));
        for (const char* claim : {"Payé", "Reste", "DOIT"}) EXPECT_FALSE(quoted.contains(claim)) << disposition;
        EXPECT_TRUE(textInPdf(buildInvoicePdf(receipt, {})).contains("Payé 1 250 000 F")) << disposition;
        // DOIT says that the client owes. The cancelled paper has 250 000 open and still may not
        // claim it.
        for (const FactureModel& paper : {exchange, receipt, cancelled})
            EXPECT_FALSE(textInPdf(buildInvoicePdf(paper, {})).contains("DOIT")) << disposition;
        for (const char* part : {"Payé 1 200 000 F", "Repris en échange 50 000 F"})
            EXPECT_TRUE(exchanged.contains(part)) << disposition;
    }
}

TEST(Documents, WhatIsLeftToPayOnASaleCountsOnceHoweverManyPapersItHas) {
    // Both have the same id, number and amounts and differ in their articles alone, so nothing
    // else can tell the two sales apart.
    const FactureModel invoice = invoiceOf(2), other = invoiceOf(3);
    FactureModel receipt = invoice, cancelled = other;
    receipt.type = "recu";
    cancelled.statut = "annulee";
    const InvoiceTotals totals = invoiceTotals({invoice, other, receipt, cancelled});
    // Each sale leaves 250 000 once: the receipt repeats the first sale, and the cancelled paper
    // claims nothing. The count and the amount issued take in all four, 4 times 1 250 000.
    EXPECT_EQ(totals.remaining, 500'000);
    EXPECT_EQ(totals.count, 4);
    EXPECT_EQ(totals.issued, 5'000'000);

    // A cable has no number of its own. An invoice and a receipt for it are one sale, but a second
    // invoice is another: 2 000 twice makes 4 000.
    const FactureModel cable{.type = "facture",
                             .total = 2'000,
                             .resteAPayer = 2'000,
                             .articles = {{.description = "Câble", .total = 2'000}}};
    FactureModel cableReceipt = cable;
    cableReceipt.type = "recu";
    EXPECT_EQ(invoiceTotals({cable, cableReceipt, cable}).remaining, 4'000) << "the same was sold on credit twice";
}

TEST(Documents, AnInvoiceIsDrawnWithWhateverIsKnown) {
    const QString text = textInPdf(buildInvoicePdf({.id = 1, .numero = "D-1"}, {}));
    for (const char* part :
         {"Tolvi", "DOCUMENT", "Client de passage", "Le détail des lignes n’est pas disponible.", "Zéro francs CFA"})
        EXPECT_TRUE(text.contains(part)) << part << " in\n" << qPrintable(text);
    EXPECT_FALSE(text.contains("Reste dû"));
    const FactureModel exchanged{.total = 195'000, .montantPaye = 120'000, .resteAPayer = 0};
    // The words run on from the payment into the closing sentence, so no line about a rest can
    // stand between them. 195 000 less 120 000 gives the 75 000.
    EXPECT_TRUE(textInPdf(buildInvoicePdf(exchanged, {})).contains("Payé 120 000 F Repris en échange 75 000 F Arrêté"));
}

TEST(Documents, AreFoundPrintedAndShared) {
    DocumentsApp app;
    const QString number = app.newest().number;
    app.open("/factures");
    app.tap("Proforma");
    EXPECT_TRUE(app.shows("0 F")) << "nobody owes a quotation";
    app.tap("Tout");
    app.type("N°, client, téléphone, IMEI, modèle, date…", number);
    EXPECT_TRUE(app.shows("1 document"));
    EXPECT_EQ(app.service.lastRequest("GET /factures").query["q"], number.toStdString());
    app.tap(number);

    app.tap("Imprimer");
    const Json printed = app.handedOver();
    EXPECT_EQ(printed["name"], number.toStdString());
    EXPECT_TRUE(textInPdf(printed["document"].get<QByteArray>()).contains(number)) << "the service has no PDF of it";

    // These bytes are no complete PDF, so finding them again shows that a file of the service is
    // passed on untouched and not drawn anew.
    app.service.answerInstead("%PDF-1.4 of the service", QString{"GET /factures/%1/pdf"}.arg(app.newest().id));
    app.tap("Partager");
    const Json file = app.handedOver()["files"][0];
    EXPECT_EQ(file["name"], number.toStdString() + ".pdf");
    EXPECT_EQ(file["content"].get<QByteArray>(), "%PDF-1.4 of the service");
    app.hasFileManager = false;
    app.tap("Partager");
    EXPECT_TRUE(app.shows(number + ".pdf est dans vos téléchargements."));

    app.isBroken = true;
    app.tap("Imprimer");
    EXPECT_TRUE(app.shows("Le document n’a pas pu être préparé."));
    app.tap("Partager");
    EXPECT_TRUE(app.shows("Le document n’a pas pu être partagé."));
}

TEST(Documents, ArePrintedAsTheyAreByNow) {
    DocumentsApp app;
    app.open(QString{"/factures/%1"}.arg(app.newest().id));
    app.waitForAnswers();
    // The sale is cancelled behind the open page, which still knows it as valid. A paper printed
    // from what the page holds would be out of date.
    auto& sales = app.service.world().shops.front().sales;
    std::ranges::find(sales, app.newest().sale, &server::Sale::id)->isCancelled = true;
    ManualClock clock{now()};  // the service has as long as it needs
    app.tap("Imprimer");
    EXPECT_TRUE(textInPdf(app.handedOver()["document"].get<QByteArray>()).contains("ANNUL"));

    app.service.neverAnswer();
    app.tap("Imprimer");
    // The first press made the first of the two requests. The clock may move once the second is
    // out, or the time would pass before the wait for it begins.
    app.sent(QString{"GET /factures/%1/pdf"}.arg(app.newest().id), 2);
    clock.advance(4s);  // two to reach the service, and two from the moment that the program hears it was reached
    EXPECT_TRUE(textInPdf(app.handedOver()["document"].get<QByteArray>()).contains("ANNUL")) << "drawn here by then";
}

TEST(Documents, TheShopSeesWhatItsClientsGet) {
    DocumentsApp app;
    app.open("/factures");
    app.service.failWith(500, "GET /factures/apercu", 1);
    app.tap("Aperçu");
    EXPECT_TRUE(app.shows("Aperçu de ma facture"));
    app.isBroken = true;
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("L’aperçu n’a pas pu être chargé."));
    app.isBroken = false;
    app.tabTo("Réessayer");  // a click there would be taken for the rest of a double click
    app.press("Return");

    EXPECT_TRUE(app.waitUntil([&] { return app.drawn == 2; }));
    // The drawn page is pure red, so its size on the screen can be counted. In this format the
    // rows have no padding, and the pixels can be read as one run of 32 bits each.
    const auto redPixels = [&app] {
        const QImage picture = app.picture().convertToFormat(QImage::Format_RGB32);
        const auto* first = reinterpret_cast<const QRgb*>(picture.constBits());
        return std::count(first, first + picture.width() * picture.height(), qRgb(255, 0, 0));
    };
    app.tap("Letter");
    EXPECT_TRUE(app.isSelected("Letter"));
    const auto onLetter = redPixels();
    // The two pages have 800 pixels together, so such a count shows that they were scaled up.
    EXPECT_GT(onLetter, 100'000);
    app.tap("A4");
    EXPECT_EQ(redPixels(), onLetter) << "the page itself stays as it is";
    EXPECT_EQ(app.drawn, 2);
}

TEST(Documents, ADeletedOneIsGoneAlsoWhenTheAnswerWasLost) {
    DocumentsApp app;
    const QString number = app.newest().number;
    app.open("/factures");
    app.tap(number);
    // The service deletes the paper and the reply is lost, so the page has to find out that it is
    // gone instead of reporting an error.
    app.service.cutAnswer("DELETE", 1);
    app.tap("Supprimer le document");
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Document supprimé."));
    EXPECT_TRUE(app.hides(number));
}

struct DocumentServiceTest : CoreTest {
    DocumentServiceTest() { signIn(); }
};

TEST_F(DocumentServiceTest, ADocumentWhoseAnswerWasLostIsMadeOnce) {
    const auto& shop = service.world().shops.front();
    const auto sold = std::ranges::find(shop.sales, false, &server::Sale::isCancelled);
    const Json answer = resultOf(client().getJson(QString{"/ventes/%1"}.arg(sold->id)));
    const VenteModel sale = readRecord<VenteModel>(answer["data"]);
    const size_t before = shop.documents.size();
    // The paper is made, but its answer does not arrive. The call must then find that paper and
    // return it: one more in the list, with its number.
    service.cutAnswer("POST", 1);
    const FactureModel made = resultOf(documentFromSale(providers, sale, "recu"));
    EXPECT_EQ(shop.documents.size(), before + 1);
    EXPECT_EQ(made.numero, shop.documents.back().number);
    EXPECT_EQ(made.type, "recu");
    // The same call with the same sale has to make a second paper, so the search for a lost one
    // must not take this earlier one for it.
    EXPECT_NE(resultOf(documentFromSale(providers, sale, "recu")).id, made.id) << "another one is wanted now";
}
