/*
 * Shows the list of tips and the sheet that adds, changes or deletes one. A tap on a row or on the
 * add button opens the sheet, and its State checks the fields before it calls the service. When a
 * change meets another administrator's version, the author is asked whether to replace it, and a
 * yes saves again. The sheet closes with a text on success, which openTipForm then shows as a
 * toast.
 */
#include "app/admin/pages.h"
#include "app/admin/services/tips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/list_page.h"
#include "app/kit/toggles.h"

namespace {

struct TipForm {
    std::optional<WrittenTip> tip;  // absent for a new tip
    class State;
};

class TipForm::State final : public ViewState<TipForm> {
    void opened() override {
        const auto& tip = view().tip;
        // A new tip keeps the empty fields and the switch's first value, which is on.
        if (!tip) return;
        known_ = {*tip};
        title_.setText(tip->titre);
        text_.setText(tip->texte);
        isShown_.set(tip->active.value_or(true));
    }

    Task<void> save() {
        // Trimmed before the check, so a title of spaces counts as empty. A new tip has id 0.
        const WrittenTip tip{view().tip ? view().tip->id : 0, title_.trimmed(), text_.trimmed(), *isShown_};
        if (!form_.accepts({{title_, tip.titre.isEmpty() ? "Donnez un titre." : ""},
                            {text_, tip.texte.isEmpty() ? "Écrivez le texte de la fiche." : ""}}))
            co_return;
        bool isSaved = false;
        std::optional<WrittenTip> others;
        if (view().tip) {
            // Three outcomes: none at all when saving failed, one that holds nothing when the tip
            // was saved, and one that holds a tip when somebody else's version stood in the way.
            const auto outcome = co_await form_.save([=, this] { return changeTip(providers(), tip, known_); });
            // Noted even after a failure, since the text may have arrived although its answer was
            // lost. Otherwise the next try would take the author's own words for another
            // administrator's.
            known_.push_back(tip);
            isSaved = outcome && !*outcome;
            if (outcome) others = *outcome;
        } else {
            isSaved = co_await form_.save([=, this] { return addTip(providers(), tip, form_.begun()); });
        }
        // The sheet may have been closed during the wait; then there is nothing left to close and
        // nobody to ask.
        if (!isShown()) co_return;
        if (isSaved) closeOverlay(context(), QString{"Fiche enregistrée."});
        if (others) co_await replace(*others);
    }

    Task<void> replace(WrittenTip others) {
        const Question question{.title = "Remplacer la fiche d’un autre administrateur ?",
                                .message = "Il vient de la changer : « " + others.titre + " — " + others.texte + " »",
                                .confirmLabel = "Remplacer",
                                .isDestructive = true};
        // Both waits matter: the author may refuse, or the sheet may be gone by the time of the
        // answer.
        if (!co_await showConfirmDialog(context(), question) || !isShown()) co_return;
        // Once known, this version no longer stops changeTip. Should yet another one have come in
        // meanwhile, save() finds it and asks again.
        known_.push_back(others);
        co_await save();
    }

    Task<void> remove() {
        const Question question{
            .title = "Supprimer la fiche ?",
            .message = "Elle ne s’affichera plus. Pour la cacher un temps, décochez plutôt « Visible ».",
            .confirmLabel = "Supprimer",
            .isDestructive = true};
        if (!co_await showConfirmDialog(context(), question) || !isShown()) co_return;
        const bool isDeleted = co_await form_.save([this] { return deleteTip(providers(), *view().tip); });
        // After a failure the sheet stays open, so that the author can try again.
        if (isDeleted && isShown()) closeOverlay(context(), QString{"Fiche supprimée."});
    }

    View build(Context&) override {
        const std::function<void()> onSave = [this] { start(save()); };
        const View visible =
            FieldWithError{.field = LabeledSwitchRow{.label = "Visible",
                                                     .isOn = *isShown_,
                                                     .onChanged = [this](bool isOn) { isShown_.choose(isOn); }},
                           .help = "Décochée, la fiche ne s’affiche plus.",
                           .entry = isShown_};
        // The limits of 60 and 200 characters are kept while typing, which is why save() checks
        // for empty fields alone.
        FormSheet sheet{.title = view().tip ? "Modifier la fiche" : "Nouvelle fiche",
                        .fields = {LabelledTextField{.label = "Titre",
                                                     .control = title_,
                                                     .hint = "Scannez, Tolvi reconnaît",
                                                     .formatters = {atMost(60)}},
                                   LabelledTextField{.label = "Texte",
                                                     .control = text_,
                                                     .hint = "Une ou deux phrases, un seul geste.",
                                                     .formatters = {atMost(200)},
                                                     .lines = 4},
                                   visible},
                        .form = &form_,
                        .onSave = onSave};
        // An existing tip gets its own pair of buttons, as it can also be deleted. Deleting is off
        // while the form is saving, so the two requests can't be started on top of each other from
        // here.
        if (view().tip)
            sheet.actions = {{.label = "Supprimer",
                              .look = ButtonLook::Destructive,
                              .icon = "trash-2",
                              .onTap = actionIf(!form_.isSaving(), [this] { start(remove()); })},
                             {.label = "Enregistrer", .isBusy = form_.isSaving(), .onTap = onSave}};
        return sheet;
    }

    // Grows with each try and each confirmed replacement. changeTip overwrites a version found in
    // here without asking.
    std::vector<WrittenTip> known_;  // the tip as it was read, and sent
    // Must stay above the fields: members are built in the order of their declaration, and the
    // fields take this form when they are built.
    FormState form_{[this] { rebuild(); }};
    const FormText title_{form_, "titre"}, text_{form_, "texte"};
    const FormChoice<bool> isShown_{form_, "active", true};
};

Task<void> openTipForm(Context from, std::optional<WrittenTip> tip) {
    // Gives a text when the sheet was closed by a save or a deletion. Closed in another way it
    // gives none, and no toast appears.
    const auto told = co_await showAdaptiveSheet<QString>(from, TipForm{std::move(tip)}, {.dialogWidth = 440});
    if (told) showToast(from, {*told});
}

View tipRow(const Context& page, const WrittenTip& tip) {
    // Page and tip are copied into the handler, as it runs long after this call has returned.
    return RecordListRow{
        .title = tip.titre, .subtitle = tip.texte, .badge = tip.isShown() ? "" : "Masquée", .onTap = [page, tip] {
            start(openTipForm(page, tip));
        }};
}

}  // namespace

View AdminTipsScreen::build(Context& context) const {
    // Watches the same provider that the service functions update, so a saved or deleted tip shows
    // here without a reload.
    const auto tips = listed(context, writtenTipsProvider, {}, "Les fiches n’ont pas pu être chargées.");
    return ListPage{.title = "Le saviez-vous ?",
                    .subtitle = "Trois fiches par jour, à tour de rôle.",
                    .add = {"Ajouter une fiche", [context] { start(openTipForm(context, {})); }, "Ajouter"},
                    .rows = rowsOf(context, tips, {}, tipRow),
                    .empty = {.icon = "lightbulb",
                              .title = "Aucune fiche",
                              .message = "Sans fiche, le tableau de bord montre celles livrées avec l’application."},
                    .countedAs = "fiche"};
}
