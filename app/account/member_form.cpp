/*
 * Adds people to a shop's team and changes their name, rank and areas, with one form for both. The
 * form closes with a SavedMember, or with nothing when it is given up. After an addition, the
 * result decides what comes next: the code to pass on, a notice that the code was lost, or a
 * toast. After a change, it is enough that there is a result.
 */
#include "app/account/pages.h"
#include "app/account/services/team.h"
#include "app/core/phone_numbers.h"
#include "app/kit/choice_field.h"
#include "app/kit/code_entry.h"
#include "app/kit/form_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/screen.h"

namespace {

// An area that isn't listed gets an empty text, so its tile still appears with its label alone.
QString descriptionOf(const QString& area) {
    static const std::map<QString, QString> descriptions{
        {"stock", "Entrées, sorties et inventaire"},
        {"ventes", "Enregistrer une vente au comptoir"},
        {"publications", "Publier et modifier les annonces"},
        {"commandes", "Répondre aux commandes des confrères"},
        {"clients", "Le fichier client de la boutique"},
        {"caisse", "Encaisser, dettes et créances, paiements, budget"}};
    const auto known = descriptions.find(area);
    return known == descriptions.end() ? QString{} : known->second;
}

// --- the form

struct SavedMember {
    // Kept beside the answer because the dialogs that follow need the phone and the name as they
    // were entered.
    MemberEntry entry;
    AddedMember added;
};

struct MemberForm {
    Team team;
    std::optional<TeamMember> member = {};  // absent for a new member
    class State;
};

class MemberForm::State : public ViewState<MemberForm> {
    // Starts from the member's present values. The phone is left out, since its field is shown
    // only for a new member.
    void opened() override {
        if (!view().member) return;
        const MemberEntry known = entryOf(*view().member);
        name_.setText(known.name);
        role_.set(known.role);
        access_.set(known.access);
    }

    View build(Context& context) override {
        const auto& member = view().member;
        // Empty for a new member, or for one whose account has no name; the help about leaving the
        // field empty is then left out.
        const QString account = member ? member->nomCompte.value_or("") : "";
        const View name =
            LabelledTextField{.label = "Nom",
                              .control = name_,
                              .hint = member ? "" : "Moussa Diop",
                              .help = account.isEmpty() ? "" : "Vide : le nom de son compte (" + account + ")."};
        const View phone = LabelledTextField{
            .label = "Téléphone",
            .control = phone_,
            .hint = "77 123 45 67",
            .help =
                "S’il a déjà un compte Tolvi, il est rattaché. Sinon, un compte est créé avec un code secret que "
                "vous lui donnerez."};
        const View rank = ChoiceField<QString>{"Son rang", role_, {{"employe", "Employé"}, {"gerant", "Gérant"}}};
        return FormSheet{.title = member ? "Modifier " + member->nom : "Ajouter quelqu’un",
                         .fields = {name, member ? View{} : phone, rank, access(context)},
                         .form = &form_,
                         .saveLabel = member ? "Enregistrer" : "Ajouter",
                         .onSave = [this] { start(save()); }};
    }

    // A manager has every area, but the list of areas stays so that nothing moves when the rank changes.
    View access(const Context& context) {
        // For a manager every area is shown ticked and can't be tapped, but access_ itself isn't
        // touched. With only "stock" chosen, a change to manager ticks everything, and a change
        // back to employee shows "stock" alone again.
        const bool isManager = *role_ == u"gerant";
        const char* what = isManager ? "Tous les accès de la boutique. Il la tient en votre absence ; vos marges "
                                       "restent à vous seul."
                                     : "Cochez ce dont il a besoin pour travailler, rien de plus.";
        TileGroup areas;
        for (const auto& [key, label] : view().team.accessLabels)
            areas.tiles.push_back(ActionTile{.title = label,
                                             .subtitle = descriptionOf(key),
                                             .isChecked = isManager || access_->contains(key),
                                             .onTap = actionIf(!isManager, [this, context, key = key] {
                                                 noteEntry(context);
                                                 QStringList chosen = *access_;
                                                 // Toggles the area: removeOne gives false when it
                                                 // wasn't there, and then it is added. From stock and
                                                 // ventes, a tap on stock leaves ventes; another tap
                                                 // gives ventes, stock.
                                                 if (!chosen.removeOne(key)) chosen.push_back(key);
                                                 access_.choose(chosen);
                                             })});
        const Theme& theme = themeOf(context);
        const View head = FieldWithError{.label = accessLabel,  // a refusal below the areas would be out of sight
                                         .field = Text{what, {.size = theme.text.small, .color = theme.mutedText}},
                                         .error = access_.error()};
        return Column{.gap = access_.error().isEmpty() ? gap8 : gap24, .children = {head, Landmark{areas_, areas}}};
    }

    Task<void> save() {
        // For a manager too, the entry carries the areas that were chosen, not all those shown as
        // ticked.
        const MemberEntry entry{name_.trimmed(), phone_.trimmed(), *role_, *access_};
        // The checks apply to new members only. When editing, an empty name is allowed and an
        // employee may be left without areas; a new manager passes without any, since the rank
        // brings them all.
        const bool isNew = !view().member, mayNothing = entry.role == u"employe" && entry.access.isEmpty();
        // Comes before the check, so that a refusal of the areas already has its place and its
        // label.
        access_.showIn(*areas_, accessLabel);
        if (!form_.accepts({{name_, isNew && entry.name.isEmpty() ? "Entrez son nom." : ""},
                            {phone_, isNew && entry.phone.isEmpty() ? "Entrez son numéro de téléphone." : ""},
                            {access_, isNew && mayNothing ? "Cochez au moins une case." : ""}}))
            co_return;
        // Gives nothing when the save fails: the sheet then stays open with what was entered.
        const auto added =
            co_await form_.save([this, entry] { return write(providers(), view(), entry, form_.begun()); });
        if (added && isShown()) closeOverlay(context(), SavedMember{entry, *added});
    }

    // Takes everything by value, so that the coroutine doesn't depend on the form's state while it
    // waits. A change has no code to tell and gives an empty AddedMember, which still counts as
    // success in save().
    static Task<AddedMember> write(Providers providers, MemberForm form, MemberEntry entry, DateTime begun) {
        if (!form.member) co_return co_await addTeamMember(providers, form.team, entry, begun);
        co_await updateTeamMember(providers, form.team.shop, *form.member, entry);
        co_return AddedMember{};
    }

    static constexpr const char* accessLabel = "Ce qu’il peut ouvrir";
    // Shared with the Landmark around the tiles, so that save() can point to them.
    const std::shared_ptr<Context> areas_ = std::make_shared<Context>();
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"};
    // A change of rank drops the error about the areas, as a manager needs none ticked. The
    // callback names access_, which is declared below, so it must not run before the members are
    // built.
    const FormChoice<QString> role_{form_, "role", "employe", [this](const QString&) { access_.forgetError(); }};
    const FormChoice<QStringList> access_{form_, "acces"};
};

// --- the code of a new account

Task<void> showCodeOf(Context from, QString phone, QString code) {
    const View number =
        Row{.gap = gap4,
            .along = Along::Center,
            .children = {Text{"Téléphone"},
                         Text{formatPhone(phone), {.weight = 700, .maxLines = 1, .equalFigures = true}}}};
    // The phone is grouped for reading in the dialog, but copied as it was typed.
    co_await showCodeToNote(
        from,
        {.title = "Compte créé",
         .subtitle = "Dictez-lui son numéro et ce code. Le code ne sera plus affiché : il en choisira un à lui en "
                     "se connectant.",
         .above = number,
         .code = code,
         .copiedText = "Tolvi - " + phone + " / " + code});
}

// The service tells a code only once, and only its support can give another one.
struct LostCode {
    QString name;

    // Stands in for the code dialog when the member was added but no code came with the result. It
    // can't tell whether the account is new, so the text covers both cases.
    View build(Context& context) const {
        return FormSheet{
            .title = name + " est dans l’équipe",
            .subtitle =
                "La connexion a coupé avant la réponse de Tolvi. S’il avait déjà un compte, il garde son code "
                "secret. Sinon, le code de son nouveau compte n’a pas pu s’afficher : demandez-en un autre au "
                "support Tolvi, dans la messagerie.",
            .actions = {{.label = "Compris", .onTap = [context] { closeOverlay(context); }}}};
    }
};

// Gives an empty result when the sheet is closed without saving.
Task<std::optional<SavedMember>> showForm(Context from, MemberForm form) {
    return showAdaptiveSheet<SavedMember>(from, form, {.dialogWidth = 440});
}

}  // namespace

Task<void> addMemberTo(Context from, Team team) {
    const auto saved = co_await showForm(from, {team});
    if (!saved) co_return;
    const auto& [entry, added] = *saved;
    // The order matters: a code that is there is shown first, because it can't be shown again
    // later. Without one, asFound leads to the notice about the lost answer, and what remains is a
    // plain addition with nothing to pass on.
    if (!added.code.isEmpty())
        co_await showCodeOf(from, entry.phone, added.code);
    else if (added.asFound)
        co_await showAdaptiveSheet<Nothing>(from, LostCode{entry.name}, {.guardsInput = false});
    else
        showToast(from, {"Membre ajouté."});
}

// Only the presence of a result counts here, since a change brings no code.
Task<void> editMemberOf(Context from, Team team, TeamMember member) {
    if (co_await showForm(from, {team, member})) showToast(from, {"Membre mis à jour."});
}
