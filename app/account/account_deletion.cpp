/*
 * Builds the sheet in which a user confirms the deletion of their account, and runs that deletion.
 * The opening function copies the linked identity provider out of the session, and its presence
 * decides the kind of proof: a typed secret, or a displayed code to copy by hand. Both kinds share
 * one text control, so checking, saving and showing errors follow the same path. Confirming first
 * tests the proof locally, then hands the secret, if there is one, to the deletion service through
 * the form state.
 */
#include "app/account/entry_parts.h"
#include "app/account/pages.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/kit/code_entry.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"

namespace {

constexpr auto whatIsLost =
    "Votre nom, votre numéro, votre photo et vos accès sont effacés. Plus personne n’ouvre votre stock, vos ventes, "
    "vos factures, vos dettes ni vos clients.";

struct AccountDeletion {
    std::optional<QString> identityProvider;  // known for accounts without a secret code
    class State;
};

class AccountDeletion::State final : public ViewState<AccountDeletion> {
    bool hasSecret() const { return !view().identityProvider; }

    // Returns the message that refuses the proof, or an empty string when it may be sent. The
    // copied code is compared in full here, because confirm() passes nothing of it on. A secret is
    // only tested for presence, and isPassword_ merely picks the wording.
    QString refusal() const {
        const QString typed = proof_.text();
        if (!hasSecret()) return typed == code_ ? QString{} : "Ce n’est pas le code affiché : recopiez " + code_ + ".";
        if (!typed.isEmpty()) return {};
        return isPassword_ ? "Saisissez votre mot de passe." : "Tapez votre code secret.";
    }

    Task<void> confirm() {
        // The button, the end of the input and the form's own save can all start this coroutine,
        // so a second start during a save has to end here.
        if (form_.isSaving() || !form_.accepts({{proof_, refusal()}})) co_return;
        const auto secret = hasSecret() ? std::optional{proof_.text()} : std::nullopt;
        const bool isDeleted = co_await form_.save([=, this] { return deleteAccount(providers(), secret); });
        // The text is selected only when the failure left an error on the proof itself. After
        // another failure it stays as typed.
        if (!isDeleted && !proof_.error().isEmpty()) proof_.selectAll();  // the next digit replaces all of it
    }

    View secretProof() {
        return SecretField{.codeLabel = "Votre code secret",
                           .passwordLabel = "Votre ancien mot de passe",
                           .control = proof_,
                           .help = "Pour confirmer que c’est bien vous.",
                           .takesFocus = true,
                           .onKindChanged = [this](bool isPassword) { isPassword_ = isPassword; },
                           .onFinished = [this] { start(confirm()); }};
    }

    View copyProof() {
        const QString origin = view().identityProvider == u"apple" ? "Apple" : "Google";
        const View entry = CodeEntry{.label = "Tapez ce code pour confirmer",
                                     .control = proof_,
                                     .takesFocus = true,
                                     .onCompleted = [this](const QString&) { start(confirm()); }};
        return Column{.gap = gap16,
                      .children = {Text{"Votre compte vient de " + origin +
                                        " : il n’a pas de code secret Tolvi. Recopiez ce code :"},
                                   CodeBoxes{code_}, entry}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const bool isWide = isWideLayout(context), isSaving = form_.isSaving();
        const View whatStays = Text{
            "Vos factures et vos dettes restent chez les confrères concernés : elles engagent aussi l’autre partie, et "
            "un client qui vous doit de l’argent ne doit pas voir sa dette disparaître parce que vous partez.",
            {.size = theme.text.small, .color = theme.mutedText}};
        const auto submit = [this] { start(confirm()); };
        const AppButton confirmation{.label = isWide ? "Supprimer définitivement" : "Supprimer",
                                     .look = ButtonLook::Destructive,
                                     .isBusy = isSaving,
                                     .onTap = submit};
        // The condition is false while a save runs, so this button cannot close the sheet before
        // the answer is there.
        const AppButton cancel{.label = "Annuler", .look = ButtonLook::Outline, .onTap = actionIf(!isSaving, [context] {
                                                                                    closeOverlay(context);
                                                                                })};
        return FormSheet{.title = isWide ? "Supprimer votre compte ?" : "Supprimer mon compte",
                         .subtitle = whatIsLost,
                         .fields = {whatStays, hasSecret() ? secretProof() : copyProof()},
                         .form = &form_,
                         .onSave = submit,
                         .actions = isWide ? std::vector{cancel, confirmation} : std::vector{confirmation}};
    }

    // Made once with the state, so that the code on display and the one compared in refusal() stay
    // the same through every rebuild.
    const QString code_ = makeConfirmationCode();
    bool isPassword_ = false;
    // Must stay above proof_, which is constructed from it: members are initialised in the order
    // of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText proof_{form_, "mot_de_passe"};
};

}  // namespace

Task<void> openAccountDeletion(Context from) {
    const auto& session = from.read(sessionProvider).session;
    if (!session) co_return;
    // The provider is copied before the first wait. The reference to the session is not used after
    // it, and the sheet keeps one kind of proof for as long as it is open.
    const AccountDeletion deletion{session->utilisateur.connexionSociale};
    co_await showAdaptiveSheet<Nothing>(from, deletion, {.dialogWidth = 448, .guardsInput = false});
}
