#include "app/shop/parties/new_debt_form.h"

#include "app/core/navigation.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/date_field.h"
#include "app/kit/input_filters.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/debts.h"
#include "engine/views/layout.h"

class NewDebtForm::State : public ViewState<NewDebtForm> {
    void opened() override {
        debt_.date = now().date();
        client_ = view().client;
    }

    void setReceivable(bool isReceivable) {
        noteEntry(context());
        debt_.isReceivable = isReceivable;
        client_.reset();
        party_.setText({});
        form_.forget("client_id");
        form_.forget("tiers_libre");
        rebuild();
    }

    Task<void> save() {
        NewDebt debt = debt_;
        debt.amount = typedNumber(amount_.text()).value_or(0);
        debt.party = party_.text();
        debt.notes = notes_.text();
        debt.begun = form_.begun();
        if (client_) debt.clientId = client_->id;
        const bool hasParty = client_ || !debt.party.trimmed().isEmpty();
        if (!form_.accepts({{"montant", debt.amount < 1 ? "Indiquez le montant." : ""},
                            {"client_id", hasParty || !debt.isReceivable ? "" : "Choisissez le client."},
                            {"tiers_libre", hasParty || debt.isReceivable ? "" : "Indiquez à qui vous devez."}}))
            co_return;
        const auto created = co_await form_.save([this, debt] { return createDebt(providers(), debt); });
        if (!isShown()) co_return;
        if (!created) co_return tellElsewhere();
        showToast(context(), {debt.isReceivable ? "Créance enregistrée." : "Dette enregistrée."});
        popPage(context(), true);
    }

    // Who went on to another page meanwhile doesn't see what the form says.
    void tellElsewhere() {
        if (!isUppermost(context()))
            showToast(context(),
                      {.title = "La dette n’a pas été enregistrée.", .description = form_.error(), .isFailure = true});
    }

    View build(Context& context) override {
        const std::function<void()> submit = [this] { start(save()); };
        const View amount = AmountInputField{.label = "Montant (FCFA)",
                                             .control = amount_,
                                             .hint = "150000",
                                             .error = form_.errorOf("montant"),
                                             .takesFocus = isWideLayout(context),
                                             .onChanged = [this](const QString&) { form_.forget("montant"); }};
        const View notes = LabelledTextField{.label = "Notes",
                                             .control = notes_,
                                             .hint = "À quoi se rapporte cette somme",
                                             .error = form_.errorOf("notes"),
                                             .lines = 3,
                                             .onSubmitted = submit};
        const View dates = Grid{.tileWidth = 220, .gap = gap16, .rowGap = gap24, .children = {date(), dueDate()}};
        const View fields =
            Column{.gap = gap24,
                   .across = Across::Stretch,
                   .children = {direction(), form_.error().isEmpty() ? View{} : DestructiveAlert{form_.error()}, amount,
                                party(), dates, notes}};
        const std::function<void()> leave = [context] { popOrGoDashboard(context); };
        const View saveButton =
            BottomActionButton{.label = debt_.isReceivable ? "Enregistrer la créance" : "Enregistrer la dette",
                               .busyLabel = "Enregistrement...",
                               .isBusy = form_.isSaving(),
                               .onTap = submit};
        return UnsavedInputGuard{pageOf(context, lockedWhile(form_.isSaving(), fields), saveButton, leave)};
    }

    static View pageOf(const Context& context, const View& fields, const View& saveButton,
                       const std::function<void()>& leave) {
        const char* title = "Nouvelle dette";
        if (isWideLayout(context))
            return HeaderPage{.header = PageHeader{.title = title, .onBack = leave},
                              .body = PageBody{fields},
                              .footer = saveButton,
                              .maxWidth = 560};
        const Border line{themeOf(context).hairline, 1, Qt::TopEdge};
        return TitledSection{.title = title,
                             .onBack = leave,
                             .body = PageBody{fields},
                             .bottom = Box{.padding = {gap16, gap12}, .border = line, .child = saveButton}};
    }

    View direction() {
        const auto choice = [this](const QString& label, bool isReceivable) {
            return AppButton{.label = label,
                             .isChosen = debt_.isReceivable == isReceivable,
                             .onTap = [this, isReceivable] { setReceivable(isReceivable); }};
        };
        return buttonRow({choice("On me doit", true), choice("Je dois", false)});
    }

    View party() {
        if (debt_.isReceivable)
            return ClientPickerField{
                .client = client_, .error = form_.errorOf("client_id"), .onChanged = [this](const ClientModel& client) {
                    client_ = client;
                    form_.forget("client_id");
                    rebuild();
                }};
        return LabelledTextField{.label = "À qui devez-vous ?",
                                 .control = party_,
                                 .hint = "Nom du fournisseur ou du confrère",
                                 .error = form_.errorOf("tiers_libre"),
                                 .onChanged = [this](const QString&) { form_.forget("tiers_libre"); }};
    }

    View date() {
        return PastDateField{"Date de la dette", debt_.date, form_.errorOf("date_dette"), [this](const QDate& date) {
                                 debt_.date = date;
                                 form_.forget("date_dette");
                                 rebuild();
                             }};
    }

    View dueDate() {
        return DueDateField{debt_.dueDate.value_or(QDate{}), form_.errorOf("date_echeance"), [this](const QDate& date) {
                                debt_.dueDate = date.isValid() ? std::optional{date} : std::nullopt;
                                form_.forget("date_echeance");
                                rebuild();
                            }};
    }

    NewDebt debt_;
    std::optional<ClientModel> client_;
    TextControl amount_, party_, notes_;
    FormState form_{
        [this] { rebuild(); },
        {{"montant", amount_}, "client_id", {"tiers_libre", party_}, "date_dette", "date_echeance", {"notes", notes_}}};
};

OpenedPart NewDebtForm::open() { return openState<NewDebtForm>(); }
