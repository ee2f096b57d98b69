/*
 * Notes a debt in either direction and hands it to createDebt(). The State keeps the controls,
 * tied together by form_; build() lays them out, and save() reads them into one NewDebt, checks
 * that and stores it. The choice of direction decides whether a client or a free name is asked
 * for, and a change of it empties both. Once the debt is stored the page closes with true, while a
 * refusal leaves it open.
 */
#include "app/shop/parties/pages.h"

#include "app/kit/choice_field.h"
#include "app/kit/date_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/debts.h"

class NewDebtForm::State : public ViewState<NewDebtForm> {
    void opened() override {
        form_.prepareBy([this] { return prepareDebt(providers(), {.isReceivable = *isReceivable_}); });
        // The form starts as a receivable, so a client that was passed in is shown at once
        // wherever clients may be chosen.
        client_.set(view().client);
        return_ = onReturnTo(context(), [this] {
            // std::exchange lets only the first return during a save open another form: the second
            // one finds hasNext_ true and does nothing.
            if (form_.isSaving() && !std::exchange(hasNext_, true)) afterFrame([this] { start(noteNext()); });
        });
    }

    // Whoever comes for another debt while this one is still being saved gets an empty form.
    Task<void> noteNext() { co_await pushPage<bool>(context(), NewDebtForm{}); }

    Task<void> save() {
        const bool isReceivable = *isReceivable_, isChosen = choosesClient();
        // Read once, before the first wait, so that what is saved is what was checked. With client
        // 12 chosen, clientId is 12 and party stays empty. Where no client can be chosen, clientId
        // is nullopt and party holds the typed name. An amount left empty becomes 0, which the
        // check below refuses.
        const NewDebt debt{.isReceivable = isReceivable,
                           .amount = amount_.number().value_or(0),
                           .clientId = isChosen && *client_ ? std::optional{client_->id} : std::nullopt,
                           .party = isChosen ? QString{} : party_.text(),
                           .date = *date_,
                           .dueDate = dueDate_->isValid() ? std::optional{*dueDate_} : std::nullopt,
                           .notes = notes_.text(),
                           .begun = form_.begun()};
        // An empty text means that the field is fine. isChosen silences either the client or the
        // name, so a field that isn't shown can't block the save. A name of nothing but spaces
        // counts as missing.
        if (!form_.accepts({{amount_, debt.amount < 1 ? "Indiquez le montant." : ""},
                            {client_, isChosen && !debt.clientId ? "Choisissez le client." : ""},
                            {party_, isChosen || !party_.trimmed().isEmpty() ? ""
                                     : isReceivable                          ? "Indiquez qui vous doit."
                                                                             : "Indiquez à qui vous devez."}}))
            co_return;
        const auto created = co_await form_.save([this, debt] { return createDebt(providers(), debt); });
        // The page may have been left during the save. Then there is nothing to tell here and no
        // page to close.
        if (!isShown()) co_return;
        if (!created) co_return tellRefusal(context(), form_, "La dette n’a pas été enregistrée.");
        showToast(context(), {isReceivable ? "Créance enregistrée." : "Dette enregistrée."});
        popPage(context(), true);
    }

    // Without a way to the clients, the one who owes is named.
    bool choosesClient() const { return *isReceivable_ && mayChooseClients(providers()); }

    View build(Context& context) override {
        const std::function<void()> save = [this] { start(this->save()); };
        const View debtor = choosesClient() ? View{ClientPickerField{.client = client_}}
                                            : LabelledTextField{.label = "Qui vous doit ?", .control = party_};
        const View party = *isReceivable_ ? debtor
                                          : LabelledTextField{.label = "À qui devez-vous ?",
                                                              .control = party_,
                                                              .hint = "Nom du fournisseur ou du confrère",
                                                              .trailing = supplierContactButton(context, party_)};
        const View dates = Grid{.tileWidth = 272,
                                .gap = gap16,
                                .rowGap = gap24,
                                .children = {PastDateField{"Date de la dette", date_}, DueDateField{dueDate_}}};
        return FormPage{
            .title = "Nouvelle dette",
            .fields = {EitherField{"On me doit", "Je dois", isReceivable_},
                       AmountInputField{.label = inCurrency("Montant"), .control = amount_, .hint = "150000"}, party,
                       dates,
                       LabelledTextField{.label = "Notes",
                                         .control = notes_,
                                         .hint = "À quoi se rapporte cette somme",
                                         .lines = 3,
                                         .onSubmitted = save}},
            .form = form_,
            .saveLabel = *isReceivable_ ? "Enregistrer la créance" : "Enregistrer la dette",
            .onSave = save};
    }

    Subscription return_;
    bool hasNext_ = false;
    // Stands before the fields because members are initialised in the order of their declaration,
    // and the fields get form_ when they are built.
    FormState form_{[this] { rebuild(); }};
    // Emptied with the direction, so that somebody entered as a debtor isn't saved as the one the
    // shop owes.
    const FormChoice<bool> isReceivable_{form_, "type", true, [this](bool) {
                                             client_.set({});
                                             party_.setText({});
                                         }};
    const FormNumber amount_{form_, "montant"};
    const FormChoice<std::optional<ClientModel>> client_{form_, "client_id"};
    const FormText party_{form_, "tiers_libre"}, notes_{form_, "notes"};
    const FormChoice<QDate> date_{form_, "date_dette"}, dueDate_{form_, "date_echeance"};
};

OpenedPart NewDebtForm::open() { return openState<NewDebtForm>(); }
