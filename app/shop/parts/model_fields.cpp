/*
 * Finds the catalogue model of a device, either from its number or from a name that the user
 * picks. The number field looks up a number of 15 characters by itself, then chooses the only
 * match, offers the storages, or adds a recognised model to the catalogue. The name field opens a
 * picker that filters the loaded catalogue or asks the service. Both put the result into a
 * FormChoice and then lead on through goOn. Since the user can go on typing during each wait, the
 * number field compares the number asked with the current one before it uses an answer.
 */
#include "app/shop/parts/model_fields.h"

#include "app/kit/chips.h"
#include "app/kit/device_number_field.h"
#include "app/kit/option_picker.h"
#include "app/kit/screen.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/imei.h"
#include "engine/views/awaited.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"

namespace {

using Storage = std::optional<TacRecognition::Capacity>;

QString labelOf(const TacRecognition::Capacity& storage) {
    return QString{"%1 %2"}.arg(storage.stockage).arg(storage.unite);
}

// Variants of one model differ by storage, so that alone names them: 128 without a unit gives "128
// Go". Without a storage the whole product label is used.
QString storageLabel(const ProduitModel& variant) {
    if (!variant.stockage) return formatProductLabel(variant);
    return labelOf({*variant.stockage, variant.uniteStockage.value_or("Go")});
}

// Takes the place of the stock check where none is wanted, so that recognise() can await the same
// type in both cases. Empty means no refusal.
Task<QString> notRefused() { co_return QString{}; }

}  // namespace

class ItemPickerField::State final : public ViewState<ItemPickerField> {
    // Listening tells only of later changes, so a number that is already in the field is handled
    // by hand.
    void opened() override {
        typing_ = view().number.listen([this] { numberChanged(); });
        numberChanged();
    }
    void closed() override {
        typing_ = {};  // the number may live on in another field
        lookUp_ = {};
    }

    QString number() const { return scannedDeviceNumber(view().number.text()); }
    // True when what is shown belongs to the number now in the field. An empty asked_ equals no
    // number, not even an empty one.
    bool isAnswered() const { return !isBusy_ && number() == asked_; }

    // A scan first types its number, then takes it back and puts it in as a whole. The service is asked only once for
    // both, but again after a failure.
    void numberChanged() {
        // During a scan the first entry sets asked_ and starts the look-up. The field is then
        // emptied, but asked_ stays because the state is busy, so the whole number that follows
        // equals it and isn't asked again.
        const QString typed = number();
        // While the field is empty the model isn't awaited, so the pending mark is dropped. It is
        // taken again as soon as something is typed.
        if (isBusy_) lookUp_ = typed.isEmpty() ? nullptr : view().model.pendingLookUp();
        // Without a recognised model, an edit forgets the number, and typing it again asks anew.
        // With one, going back to the same number finds its answer still here.
        if (!isBusy_ && !known_ && typed != asked_) asked_.reset();
        // Other lengths may be serial numbers or half-typed ones. They wait for Enter, which
        // submit() handles.
        if (typed.size() == 15 && typed != asked_) return start(recognise(typed));
        rebuild();
        if (isAnswered()) settleWithoutChoice();
    }

    // asked_ serves as a ticket: each call sets it, and a call that finds another number there
    // after its wait drops its own answer. The number is passed by value so that it outlasts the
    // wait.
    Task<void> recognise(QString typed) {
        asked_ = typed;
        known_.reset();
        setMessages(validateImeiOrSerial(typed), {});
        // Reads the refusal that setMessages() has just stored. A number that fails validation
        // isn't sent to the service.
        isBusy_ = refusal_.isEmpty();
        lookUp_ = isBusy_ ? view().model.pendingLookUp() : nullptr;
        if (!isBusy_) co_return;
        std::optional<TacRecognition> known;
        QString refusal, note;
        try {
            // After a failure nobody waits for the check any more: this state may be gone when its turn comes.
            const auto isWanted = [=, this, field = context()] { return field.isShown() && asked_ == typed; };
            Task<QString> check =
                view().refusesOwnStock ? imeiIntakeBlocker(providers(), typed, isWanted) : notRefused();
            known = co_await recogniseModel(providers(), typed);
            refusal = co_await std::move(check);
        } catch (const ApiException& failure) {
            // A status code means that the service answered, so its message is shown as the
            // field's error and blocks going on. Without one the line failed: that becomes a note,
            // and a note lets Enter ask again.
            if (failure.statusCode)
                refusal = failure.message;
            else
                note =
                    "Pas de réseau : le modèle ne peut pas être reconnu. Choisissez-le ci-dessous, le numéro scanné "
                    "est gardé.";
        } catch (const JsonFailure&) {
            note = "Le modèle n’a pas pu être reconnu : choisissez-le ci-dessous.";
        }
        // This has to come before the members are touched, because isBusy_, known_ and lookUp_
        // then belong to the look-up of the newer number.
        if (!isShown() || asked_ != typed) co_return;  // another number was typed meanwhile
        isBusy_ = false;
        // A refused number doesn't keep its model, so nothing is chosen or offered for it.
        if (refusal.isEmpty()) known_ = std::move(known);
        setMessages(refusal, note);
        if (isAnswered()) settleWithoutChoice();
        // settleWithoutChoice() may just have started add(), which holds lookUp_ for its own wait.
        if (!isAdding_) lookUp_ = {};
    }

    // Acts only when there is nothing to ask. One variant is chosen at once. A model with neither
    // variants nor capacities is added by its name alone. With variants of 128 and 256, say, it
    // does nothing, and recognised() offers both.
    void settleWithoutChoice() {
        if (!known_ || !known_->modele) return;
        if (known_->variantes.size() == 1) return choose(known_->variantes.front());
        if (known_->variantes.empty() && known_->capacites.empty()) start(add({}));
    }

    // This field goes then, and only whoever is still here is led on.
    void choose(const ProduitModel& model) {
        view().model.choose(model);
        const QWidget* const now = QApplication::focusWidget();
        if (now && context().part()->holds(*now)) callSafely(view().goOn);
    }

    // It is chosen by its name, in the field below.
    void leadToModel() {
        // Climbs from this field through its parents and searches each one in tab order, so a
        // nearby combo box is found before one further out. The focus stays where it is when there
        // is none.
        for (const Part* around = context().part(); around; around = around->parent())
            for (QWidget* stop : tabStopsWithin(*around))
                if (partShowing(*stop)->spokenRole() == QAccessible::ComboBox)
                    return stop->setFocus(Qt::TabFocusReason);
    }

    // Adds the recognised model to the catalogue, which doesn't have it yet.
    Task<void> add(Storage storage) {
        // A second tap during the wait would create the product twice. known_ must hold a model
        // here: the callers see to that before they start this.
        if (isAdding_) co_return;
        isAdding_ = true;
        lookUp_ = view().model.pendingLookUp();
        added_ = storage;
        setMessages({}, {});
        // Kept to see after the wait whether the field still holds the same number.
        const auto asked = asked_;
        std::optional<ProduitModel> created;
        QString refusal;
        try {
            created = co_await createRecognisedProduct(providers(), *known_, storage);
        } catch (...) {
            refusal = failureMessage(std::current_exception(), "Le modèle n’a pas pu être ajouté. Réessayez.");
        }
        isAdding_ = false;
        if (!isShown()) co_return;
        // The created product isn't chosen for another number. That number's answer may have come
        // during the wait, when its own add() returned at once because of isAdding_, so it is
        // settled again here.
        if (asked_ != asked) {  // another number was typed meanwhile, perhaps of another model
            rebuild();
            if (isAnswered()) settleWithoutChoice();
        } else {
            setMessages(refusal, {});
            if (created) choose(*created);
        }
        // A look-up of a newer number, or the add() just started above, may still need the pending
        // mark.
        if (!isBusy_ && !isAdding_) lookUp_ = {};
    }

    void setMessages(const QString& refusal, const QString& note) {
        refusal_ = refusal;
        note_ = note;
        rebuild();
    }

    // Handles Enter. An empty number is skipped where the form allows it, a note leads to another
    // try, and a refusal stops. While the look-up is running, the user is led on and the model
    // follows by itself.
    void submit() {
        if (number().isEmpty() && view().onSkipped) return view().onSkipped();
        if (isAnswered() && !note_.isEmpty()) return start(recognise(number()));  // the line may be back
        // Reached by numbers that numberChanged() didn't look up, such as a serial number of 12
        // characters. It is validated without asking the service, and setting asked_ makes it
        // count as answered, so the last line leads to the model field.
        if (!isBusy_ && !isAnswered()) {
            asked_ = number();
            known_.reset();
            setMessages(validateImeiOrSerial(*asked_), {});
        }
        const bool namesNoModel = !known_ || !known_->modele;  // no serial number does
        if (!refusal_.isEmpty()) return;
        isAnswered() && namesNoModel ? leadToModel() : callSafely(view().goOn);
    }

    View build(Context& context) override {
        // The refusal is shown only beside the number it was given for, and disappears during an
        // edit.
        const View field = ImeiSerialField{.label = "Commencez par scanner un appareil",
                                           .control = view().number,
                                           .help = "Le modèle se remplit tout seul ; vous ne choisissez que les Go.",
                                           .error = isAnswered() ? refusal_ : QString{},
                                           .takesFocus = view().takesFocus,
                                           .onSubmitted = [this] { submit(); },
                                           .goOn = view().goOn};
        const Theme& theme = themeOf(context);
        // The order protects the last cases: known_ is read only once it is certain to be there.
        // It is empty after a refusal, where the field's own error says enough. A known_ without a
        // model means that the service answered but doesn't know the number.
        const View below = isBusy_            ? Row{.gap = gap8,
                                                    .children = {Spinner{16, theme.mutedText},
                                                                 Text{"Recherche du modèle…", {.color = theme.mutedText}}}}
                           : !isAnswered()    ? View{}
                           : !note_.isEmpty() ? View{InfoNote{.text = note_}}
                           : !known_          ? View{}
                           : known_->modele   ? recognised()
                                              : View{InfoNote{.text = "Numéro inconnu de Tolvi pour l’instant : "
                                                                      "choisissez le modèle ci-dessous, il sera "
                                                                      "reconnu la prochaine fois."}};
        return Column{.gap = gap12, .children = {field, below ? View{LiveRegion{below}} : View{}}};
    }

    // Variants that the catalogue has come first, and a tap chooses one. The capacities are
    // offered only when there are no variants, and a tap there adds the product. When there are no
    // pills at all, a line of text takes their place.
    View recognised() {
        Wrap choices{.gap = gap8, .rowGap = gap8};
        for (const ProduitModel& variant : known_->variantes)
            choices.children.push_back(
                ChoicePill{.label = storageLabel(variant), .onTap = [this, variant] { choose(variant); }});
        if (known_->variantes.empty())
            for (const TacRecognition::Capacity& storage : known_->capacites)
                choices.children.push_back(capacity(storage));
        const View adding =
            Text{isAdding_ ? "Ajout du modèle…" : "Modèle pris avec son nom : ses capacités ne sont pas connues."};
        return Column{.gap = gap8,
                      .children = {Text{joinKnown({known_->marque, *known_->modele}), {.weight = 700}},
                                   choices.children.empty() ? adding : View{choices}}};
    }

    View capacity(const TacRecognition::Capacity& storage) {
        // Only the pill that was tapped changes to "…", the others keep their labels.
        const bool isAdded = isAdding_ && added_ == storage;
        return ChoicePill{.label = isAdded ? "…" : labelOf(storage), .isSelected = isAdded, .onTap = [this, storage] {
                              start(add(storage));
                          }};
    }

    Subscription typing_;
    // Held from the start of a look-up or an addition until its end, to mark the model as still to
    // come.
    PendingInput lookUp_;
    // The number last looked up or validated. Empty means that the next number of 15 characters is
    // asked for.
    std::optional<QString> asked_;
    QString refusal_, note_;
    std::optional<TacRecognition> known_;
    // Means something only while isAdding_ is true: it isn't cleared afterwards.
    Storage added_;
    bool isBusy_ = false, isAdding_ = false;
};
OpenedPart ItemPickerField::open() { return openState<ItemPickerField>(); }

namespace {

using ModelOption = PickerOption<ProduitModel>;

ModelOption modelOption(const ProduitModel& model) {
    return {model, formatProductLabel(model), model.suiviImei ? "Suivi appareil par appareil" : ""};
}

Task<std::optional<ModelOption>> addModel(Context from, NewProduct typed) {
    const auto model = co_await awaited(from, createProduct(from, typed));
    co_return model ? std::optional{modelOption(*model)} : std::nullopt;
}

std::vector<ModelOption> modelsFor(const ModelPickerField& field, const std::vector<ProduitModel>& catalogue) {
    std::vector<ModelOption> options;
    for (const ProduitModel& model : catalogue)
        if (model.suiviImei || !field.offersOnlyTracked) options.push_back(modelOption(model));
    return options;
}

// An empty text keeps every model that modelsFor() allows.
std::vector<ModelOption> optionsLike(const ModelPickerField& field, const std::vector<ProduitModel>& catalogue,
                                     const QString& typed) {
    std::vector<ModelOption> options = modelsFor(field, catalogue);
    std::erase_if(options, [wanted = searchForm(typed)](const ModelOption& each) {
        return !searchForm(each.label).contains(wanted);
    });
    return options;
}

// A large catalogue takes long to come, and never comes whole: what is typed is asked of the service at once.
Task<std::vector<ModelOption>> findModels(Providers providers, ModelPickerField field, QString typed) {
    // The shared pointer keeps this catalogue alive during the waits below, even if the provider
    // replaces it.
    const std::shared_ptr<const std::vector<ProduitModel>> known = providers.read(catalogueProvider).data;
    if (typed.isEmpty() || (known && isWhole(*known)))
        co_return optionsLike(field, co_await providers.load(catalogueProvider), typed);
    std::vector<ProduitModel> found;
    bool isOutOfReach = false;
    try {
        found = co_await searchCatalogue(providers, typed);
    } catch (const ApiException& failure) {
        // An answer with an error goes to the picker. Without a status code the service wasn't
        // reached, and the loaded catalogue has to do. The flag carries that out of the handler,
        // where co_await isn't allowed.
        if (failure.statusCode) throw;
        isOutOfReach = true;
    }
    if (isOutOfReach) co_return optionsLike(field, co_await providers.load(catalogueProvider), typed);
    // Loaded models come first, then those that only the service found. Known ids 3 and 7 with
    // found ids 7 and 9 give 3, 7, 9.
    std::vector<ModelOption> options = known ? optionsLike(field, *known, typed) : std::vector<ModelOption>{};
    for (const ModelOption& other : modelsFor(field, found))
        if (std::ranges::none_of(options, [&](const ModelOption& each) { return each.value.id == other.value.id; }))
            options.push_back(other);
    co_return options;
}

Task<void> chooseModel(Context from, ModelPickerField field) {
    Picker<ProduitModel> picker{.title = "Choisir un modèle", .searchHint = "iPhone 13, Galaxy A15…"};
    const auto& catalogue = from.read(catalogueProvider);
    // With the whole catalogue at hand the picker gets fixed options and needs no search of the
    // service.
    if (catalogue.hasData() && isWhole(*catalogue))
        picker.options = modelsFor(field, *catalogue);
    else  // the user can search before the catalogue is loaded, and beyond what is loaded of it
        picker.search = [providers = from.providers(), field](QString typed) {
            return findModels(providers, field, typed);
        };
    // The time is taken once, when the picker is opened, so each attempt to add from it carries
    // the same one.
    if (field.addsModels)
        picker.add = [from, begun = now()](QString name) { return addModel(from, {.name = name, .begun = begun}); };
    const auto chosen = co_await pickOption(from, std::move(picker));
    // The form may have been closed while the picker was open. Its choice is then left alone.
    if (!chosen || !from.isShown()) co_return;
    noteEntry(from);
    field.model.choose(chosen->value);
    callSafely(field.goOn);
}

// Rethrows the stored failure to sort it by type. Only a lack of connection gets its own text:
// other failures, including an ApiException of another kind, fall through to the last line.
QString catalogueFailure(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& known) {
        if (known.isConnectivity)
            return "Pas de réseau, et le catalogue n’a jamais été chargé sur cet appareil : le modèle ne peut pas être "
                   "choisi. Revenez-y avec le réseau.";
    } catch (...) {
    }
    return "Le catalogue n’a pas pu être chargé.";
}

}  // namespace

// The tap handler copies the whole field, because it may run after this view object is gone. An
// empty catalogue counts as empty only where no model can be added, since the picker is still
// useful otherwise.
View ModelPickerField::build(Context& context) const {
    const auto& catalogue = context.watch(catalogueProvider);
    SelectField field{.label = "Modèle",
                      .placeholder = "Choisir un modèle",
                      .emptyText = "Aucune entrée pour l’instant.",
                      .isEmpty = catalogue.hasData() && catalogue->empty() && !addsModels,
                      .onRetry = loadingAgain(context, catalogueProvider),
                      .onOpen = [context, field = *this] { start(chooseModel(context, field)); },
                      .entry = model};
    // Data that was loaded earlier outweighs a later failure, so the field stays usable.
    if (!catalogue.hasData() && catalogue.hasFailed()) field.loadError = catalogueFailure(catalogue.failure);
    if (*model) field.selected = {{}, formatProductLabel(**model)};
    return field;
}

void tellReplaced(const Context& from, const QString& number) {
    if (!number.isEmpty())
        showToast(from,
                  {.title = "Modèle non choisi : à scanner de nouveau.", .description = number, .isFailure = true});
}
