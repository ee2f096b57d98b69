/*
 * Runs the sign-in with Apple behind one button, and registers an account for an identity that has
 * none yet. The button asks for the identity and then tries to open a session with it. When the
 * answer is that a registration is required, a setup page opens with the identity and what is
 * already known; other failures end in a toast. The setup page asks for a telephone number,
 * registers the account and then passes on the chosen shop images.
 */
#include "app/account/entry_parts.h"
#include "app/account/legal_notice.h"
#include "app/account/services/session_actions.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"

namespace {

// Apple tells no telephone number, and everybody here is known by theirs.
struct FirstSetupScreen {
    AppleIdentity identity;
    SocialSignUpRequired known;
    class State;
};

class FirstSetupScreen::State final : public ViewState<FirstSetupScreen> {
    // Filled in even when build() leaves the field out: displayName() reads name_, so this is how
    // a name known from Apple reaches the registration.
    void opened() override { name_.setText(nameAtApple()); }

    QString nameAtApple() const { return view().known.nom.value_or(view().identity.name).trimmed(); }
    QString displayName() const {
        // The first name that is not blank wins. With an empty name and the shop "Sandaga Phones",
        // the user is registered as "Sandaga Phones".
        for (const FormText* text : {&name_, &shopName_})
            if (const QString name = text->trimmed(); !name.isEmpty()) return name;
        return "Vendeur";
    }

    Task<void> submit() {
        if (!form_.accepts({{phone_, phone_.trimmed().isEmpty() ? "Entrez votre numéro de téléphone." : ""}}))
            co_return;
        // Taken before the save, because this page may be closed once the account is open, and the
        // images still need a context to work with.
        const Context around = contextAroundPages(context());
        const AppleRegistration registration{view().identity, view().known, displayName(), phone_.trimmed(),
                                             shopName_.trimmed()};
        const bool isOpen = co_await form_.save([=, this] { return registerWithApple(providers(), registration); });
        if (isOpen) co_await giveShopImages(around, images_);
    }

    View build(Context& context) override {
        const bool isSaving = form_.isSaving();
        // submit() does not itself test for a running save. This condition does so for both the
        // button and the Enter key, so a second press cannot register twice.
        const auto submitNow = actionIf(!isSaving, [this] { start(submit()); });
        const View name = LabelledTextField{.label = "Votre nom (facultatif)", .control = name_, .hint = "Moussa Sow"};
        const View fields = Column{
            .gap = gap24,
            .children = {
                nameAtApple().isEmpty() ? name : View{},
                LabelledTextField{.label = "Téléphone", .control = phone_, .hint = "77 123 45 67"},
                LabelledTextField{
                    .label = "Nom de votre boutique", .control = shopName_, .hint = "Sandaga Phones (facultatif)"},
                ShopImagesCard{images_, [this](ShopImages images) { images_ = std::move(images), rebuild(); }}}};
        const View button = AppButton{
            .label = isSaving ? "Création…" : "Terminer", .isBusy = isSaving, .isWide = true, .onTap = submitNow};
        // The way back is shut as well while the registration is under way.
        const auto leave = actionIf(!isSaving, [context] { popPage(context); });
        const View back = Row{.children = {IconOnlyButton{.icon = "arrow-left", .label = "Retour", .onTap = leave}}};
        const EntryHeading heading{
            "Votre numéro",
            "C’est votre identifiant : vous vous connecterez avec ce numéro, et il figure sur vos factures."};
        const View page =
            CentredPage{.children = {back, heading, SubmitOnEnter{submitNow, lockedWhile(isSaving, fields)},
                                     form_.error().isEmpty() ? View{} : DestructiveAlert{form_.error()}, button,
                                     LegalNotice{"En créant mon compte"}}};
        return UnsavedInputGuard{.child = page};
    }

    ShopImages images_;
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"}, shopName_{form_, "nom_boutique"};
};

Task<void> startAppleSignIn(Context page) {
    std::optional<AppleIdentity> identity;
    std::optional<SocialSignUpRequired> unknown;
    QString failure;
    // A catch block may not contain co_await, so the handlers only note what happened, and the
    // toast and the setup page follow after them. When no identity comes back, nothing is noted
    // and the function ends quietly.
    try {
        identity = co_await askForAppleIdentity();
        if (identity) co_await signInWithApple(page, *identity);
    } catch (const SocialSignUpRequired& required) {
        unknown = required;
    } catch (const AppleIdentityNotConfirmed&) {
        failure = "Apple n’a pas pu confirmer votre identité. Réessayez.";
    } catch (...) {
        // The exception has to be turned into a text inside the handler, where current_exception()
        // still refers to it.
        failure = failureMessage(std::current_exception(), "La connexion a échoué. Réessayez.");
    }
    if (!failure.isEmpty()) showToast(page, {.title = failure, .isFailure = true});
    // The user may have moved on during the waits, so the setup page opens only if this page is
    // still in front.
    if (unknown && isInFront(page)) co_await pushPage(page, FirstSetupScreen{*identity, *unknown}, Transition::fade);
}

}  // namespace

class AppleSignInButton::State final : public ViewState<AppleSignInButton> {
    Task<void> signIn() {
        // Needs a name: a temporary would be destroyed at the end of this line, before the sign-in
        // has even begun.
        const auto busy = markMeanwhile(isBusy_);
        co_await startAppleSignIn(context());
    }
    View build(Context&) override {
        return AppButton{
            .label = "Continuer avec Apple", .isBusy = isBusy_, .isWide = true, .onTap = [this] { start(signIn()); }};
    }
    bool isBusy_ = false;
};
OpenedPart AppleSignInButton::open() { return openState<AppleSignInButton>(); }
