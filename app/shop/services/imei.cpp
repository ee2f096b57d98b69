/*
 * Looks devices up by their number and turns the service's answer into what a form can show: a
 * device in stock, a refusal in French, or a model name. The lookups behind sales and intake forms
 * share one pair of turns, and a turn is held until its lookup is over. checkInTurn turns a
 * failure into an empty answer, whereas findPhoneForSale lets it through to its caller. Model
 * recognition goes through a store in memory with a copy on disk, so recogniseModel can answer
 * from it first and refresh it afterwards.
 */
#include "app/shop/services/imei.h"

#include <QFile>

#include "app/core/app_settings.h"
#include "app/kit/device_number.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"
#include "engine/timeout.h"
#include "engine/turns.h"

// The search text may match more than this one number, so each row is compared again: only the
// exact number, in stock and with a product, counts. The rows stand either directly in "data" or
// one level deeper, in a page object that has its own "data".
static Task<std::optional<StockDeviceMatch>> findInStock(Providers providers, QString number) {
    const Json answer = co_await ApiClient{providers}.getJson("/imeis", {{"q", number}, {"statut", "en_stock"}});
    const Json& data = jsonAt(answer, "data");
    for (const Json& device : objectsIn(data.is_object() ? jsonAt(data, "data") : data))
        if (jsonText(jsonAt(device, "numero_imei")) == number && jsonAt(device, "statut") == "en_stock" &&
            jsonAt(device, "produit").is_object())
            co_return readRecord<StockDeviceMatch>(device);
    co_return std::nullopt;
}

Task<VerificationImeiModel> checkImei(Providers providers, QString number) {
    return ApiClient{providers}.get<VerificationImeiModel>("/imeis/verifier", {{"numero", number}});
}

// Narrower than whyNotForSale: "reserve" and "vendu" are refused for sale, too, but don't count as
// kept aside.
bool isKeptAside(const QString& status) { return status == u"sav" || status == u"perdu" || status == u"retourne"; }

// A status that isn't listed here, such as "en_stock" or an empty one, gives an empty text, which
// callers take as no objection.
QString whyNotForSale(const QString& status) {
    if (status == u"sav") return "Ce téléphone est en réparation : remettez-le en stock avant de le vendre.";
    if (status == u"reserve") return "Ce téléphone est réservé : il ne peut pas être vendu.";
    if (status == u"perdu") return "Ce téléphone est déclaré perdu : remettez-le en stock avant de le vendre.";
    if (status == u"retourne")
        return "Ce téléphone a été rendu par un client : remettez-le en stock avant de le vendre.";
    return status == u"vendu" ? "Vous avez déjà vendu ce téléphone." : "";
}

namespace {

QString whyNotForSale(const VerificationImeiModel& known) {
    if (!known.detenteur) return {};  // it isn't the shop's
    // findPhoneForSale gets here only after the stock search found nothing, so a device that is in
    // stock now was entered between the two requests. Scanning it again finds it.
    if (known.statut == u"en_stock") return "Ce téléphone vient d’entrer dans votre stock : scannez-le à nouveau.";
    return whyNotForSale(known.statut.value_or(QString{}));
}

// When a whole box of phones is scanned, only two numbers are looked up at a time, so that the line stays free for
// other requests.
const Provider<std::shared_ptr<Turns>> turnsProvider{[](Ref&) { return std::make_shared<Turns>(2); }};

}  // namespace

// The turn covers both requests, so a number that needs the second one doesn't queue again. The
// second is made only when the first finds nothing in stock.
Task<PhoneForSale> findPhoneForSale(Providers providers, QString number) {
    const Turn turn = co_await nextTurn(providers.read(turnsProvider));
    PhoneForSale phone{.inStock = co_await findInStock(providers, number)};
    if (!phone.inStock) {
        const VerificationImeiModel known = co_await checkImei(providers, number);
        phone.refusal =
            known.isHeldByAnotherSeller()
                ? "Ce téléphone est dans le stock d’un autre vendeur Tolvi : demandez-lui de vous le transférer."
                : whyNotForSale(known);
    }
    co_return phone;
}

// The result is empty both when the number is no longer wanted and when the request fails; callers
// can't tell the two apart. isWanted is asked after the wait for a turn, because the form may have
// changed meanwhile.
static Task<std::optional<VerificationImeiModel>> checkInTurn(Providers providers, QString number, IsWanted isWanted) {
    const Turn turn = co_await nextTurn(providers.read(turnsProvider));
    try {
        if (isWanted()) co_return std::optional{co_await checkImei(providers, number)};
    } catch (const std::exception&) {
    }
    co_return std::nullopt;
}

Task<TypedPhone> checkTypedPhone(Providers providers, QString number, IsWanted isWanted) {
    TypedPhone phone;
    const auto known = co_await checkInTurn(providers, number, std::move(isWanted));
    // Without an answer the line stays as it was typed: no refusal, no model, and not marked as
    // outside stock.
    if (!known) co_return TypedPhone{};
    phone.wasSoldHere = known->wasSoldHere();
    if (known->isInOwnStock()) phone.model = known->produit;
    if (known->isHeldByAnotherSeller())
        phone.refusal = "Dans le stock d’un autre vendeur Tolvi : demandez-lui de vous le transférer.";
    else if (known->statut != u"en_stock" && !phone.wasSoldHere)
        phone.refusal = whyNotForSale(*known);
    // A refused phone is never marked as outside stock. For example, "sav" in this shop gives a
    // refusal and so false here, while a number without a holder gives no refusal and so true.
    phone.isOutsideStock = phone.refusal.isEmpty() && (!known->detenteur || known->statut != u"en_stock");
    co_return phone;
}

// An empty text lets the intake go on, and that includes the case where the lookup gave no answer.
// The checks run from another seller's device, to one kept aside here, to one already in stock,
// and the first that fits decides.
Task<QString> imeiIntakeBlocker(Providers providers, QString number, IsWanted isWanted) {
    const auto known = co_await checkInTurn(providers, number, std::move(isWanted));
    if (known && known->isHeldByAnotherSeller())
        co_return QString{
            "Dans le stock d’un autre vendeur Tolvi : il doit vous le vendre ou le transférer dans Tolvi."};
    const bool isKept = known && known->detenteur && isKeptAside(known->statut.value_or(QString{}));
    if (isKept) co_return QString{"Vous l’avez déjà : remettez-le en stock sur sa fiche."};
    co_return known && known->isInOwnStock() ? QString{"Déjà dans votre stock."} : QString{};
}

// A phone sold here counts only if its sale came strictly after the given moment. With since at
// 10:00, a sale at 10:05 gives true; one at 9:00, or one without a readable date, gives false.
Task<bool> wasEnteredSince(Providers providers, QString number, DateTime since) {
    const auto known = co_await checkInTurn(providers, number, [] { return true; });
    if (!known || !known->wasSoldHere()) co_return known && known->isInOwnStock();
    const auto sold = known->maVente ? dateIn(known->maVente->date) : std::nullopt;
    co_return sold.has_value() && since.isBefore(*sold);
}

const Loader<PageModel<ParkDevice>, QString> imeiRegisterProvider{[](Ref ref, QString search) {
    return watchShopData(ref).get<PageModel<ParkDevice>>("/imeis", {{"par_page", 50}, {"q", search}});
}};

// --- Recognising a model

namespace {

constexpr size_t mostModels = 400;

// The models that the service has told, by the digits that stand for them, the oldest first. They are also kept in a
// file.
class KnownModels {
public:
    // The file is read at the first search, not when the object is made.
    Task<Json> find(QString digits) {
        if (!isRead_) co_await read();
        co_return Json(jsonAt(models_, digits.toUtf8().constData()));
    }

    // Must follow a find, as it does in recogniseModel; otherwise the file would be overwritten
    // before its models had been read. With 400 models held, a new one makes 401 and one is
    // dropped from the front, while storing known digits again drops none.
    void storeModel(const QString& digits, const Json& model) {
        const std::string key = digits.toStdString();
        models_.erase(key);
        models_[key] = model;
        while (models_.size() > mostModels) models_.erase(models_.begin());
        // The text is made here, before the work is handed over, so the thread doesn't touch
        // models_ while it may be changing.
        thread_.start([text = writeJson(models_), path = path()] { trySaveFile(path, text); });
    }

private:
    static QString path() { return supportFolder() + "/reconnaissances_tac.json"; }

    Task<void> read() {
        const std::function<Json()> readFile = [path = path()] {
            QFile file{path};
            return file.open(QFile::ReadOnly) ? tryParseJson(file.readAll()).value_or(Json()) : Json();
        };
        const Json stored = co_await offLoop(readFile, &thread_);
        // Two searches may both start reading before either is done. Only the first to return
        // fills models_; the second would put older models from the file over newer ones. The flag
        // is set even if the file held nothing usable, so it isn't read again.
        if (std::exchange(isRead_, true) || !stored.is_object()) co_return;
        for (const auto& [digits, model] : stored.items())
            if (model.is_object()) models_[digits] = model;
    }

    Json models_ = Json::object();
    bool isRead_ = false;
    OwnThreads thread_;
};
const Provider<std::shared_ptr<KnownModels>> knownModelsProvider{[](Ref&) { return std::make_shared<KnownModels>(); }};

// An answer without a "modele" isn't stored, so it can't displace a model that is already known.
// The key is the head of the number: 356938035643809 is stored under 35693803.
Task<Json> askForModel(Providers providers, std::shared_ptr<KnownModels> known, QString imei) {
    const Json answer = co_await ApiClient{providers}.getJson("/catalogue/depuis-imei/" + pathSegment(imei));
    const Json model = jsonAt(answer, "data");
    if (!jsonText(jsonAt(model, "modele")).isEmpty()) known->storeModel(imei.left(modelDigits), model);
    co_return Json(model);
}

// Runs on its own after recogniseModel has answered, so a failure ends here. It holds the store by
// shared pointer, which keeps it alive until then.
Task<void> learnModel(Providers providers, std::shared_ptr<KnownModels> known, QString imei) {
    try {
        co_await askForModel(providers, known, imei);
    } catch (const std::exception&) {  // the known model is good enough
    }
}

}  // namespace

// A kept model with variants is returned at once. One without variants is asked for again, and
// serves as the fallback if the service refuses; with no kept "modele" either, the ApiException
// goes on to the caller.
Task<TacRecognition> recogniseModel(Providers providers, QString imei) {
    const auto known = providers.read(knownModelsProvider);
    const TacRecognition kept = readTacRecognition(co_await known->find(imei.left(modelDigits)));
    if (!kept.variantes.empty()) {
        start(learnModel(providers, known, imei));  // the answer is kept for the next time
        co_return kept;
    }
    try {  // a model that the catalogue lacked may have been added since
        co_return readTacRecognition(co_await askForModel(providers, known, imei));
    } catch (const ApiException&) {
        if (!kept.modele) throw;
    }
    co_return kept;
}

// An invalid number is turned away without a request. A failure, a wait of more than 8 seconds and
// a recognition without a "modele" all give the same empty result.
Task<std::optional<TacRecognition>> modelBehind(Providers providers, QString number) {
    constexpr Millis patience = 8s;
    if (!isValidImei(number)) co_return std::nullopt;
    std::optional<TacRecognition> known;
    try {
        known = co_await withTimeout(patience, recogniseModel(providers, number));
    } catch (const std::exception&) {
    }
    if (known && !known->modele) known.reset();
    co_return known;
}
