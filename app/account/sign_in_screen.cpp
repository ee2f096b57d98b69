/*
 * Signs a user in with an identifier and a secret, or in a wide window with a QR code as well.
 * submit checks the fields, awaits signIn and then reads the outcome from sessionProvider, because
 * signIn doesn't throw. tellWhy puts a failure under a field. build chooses between wide() and
 * narrow(), and both draw the same form_, so that what was typed outlasts a change of the window's
 * width.
 */
#include "app/account/entry_parts.h"
#include "app/account/legal_notice.h"
#include "app/account/pages.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "engine/views/spoken.h"

constexpr auto signUpPath = "/inscription";

class SignInScreen::State final : public ViewState<SignInScreen> {
    void opened() override {
        // Copied before the provider is emptied: the message stays for as long as this screen
        // does, and doesn't come back on the next one.
        notice_ = providers().read(sessionMessageProvider);
        if (!notice_.isEmpty()) providers().set(sessionMessageProvider, {});
        // Has to come before the next line, which looks at the field. Whoever brings a number from
        // registering gets the form at once, and everybody else the QR code if the window is wide.
        identifier_.setText(providers().read(typedNumberProvider));
        showsQrCode_ = identifier_.text().isEmpty();
    }

    // Watches instead of reading, so that the page is built again when the loading starts or ends.
    bool isBusy() { return context().watch(sessionProvider).isLoading; }

    Task<void> submit() {
        const SessionState& now = providers().read(sessionProvider);
        if (now.isLoading || now.session) co_return;  // the last digit submits by itself, and Enter may follow it
        // The identifier is checked trimmed, just as signIn sends it, so one made of spaces is
        // refused here. The secret is taken as typed.
        if (!form_.accepts({{identifier_, identifier_.trimmed().isEmpty() ? "Entrez votre numéro de téléphone." : ""},
                            {secret_, secret_.text().isEmpty() ? "Entrez votre code secret." : ""}}))
            co_return;
        // Worked out before the wait and before the field is emptied below. A secret such as
        // "1234" changes nothing, while a longer one or one with letters leads to the password
        // page after signing in.
        const bool isOldPassword = !isFourDigitCode(secret_.text());
        co_await signIn(providers(), identifier_.text(), secret_.text());
        // The page may have been left during the wait, and then there is no form to fill or to
        // refuse.
        if (!isShown()) co_return;
        if (const auto failure = providers().read(sessionProvider).failure) co_return tellWhy(failure);
        secret_.setText({});
        reviewLocation(providers());
        // Comes after reviewLocation, so that the password page opens from the place which that
        // has settled on.
        if (isOldPassword) goOrPush(providers(), "/compte/mot-de-passe");
    }

    // Every failure is told under a field, where room is kept for it, so that nothing moves.
    void tellWhy(const std::exception_ptr& failure) {
        form_.refuse(failure);
        if (!secret_.error().isEmpty()) secret_.selectAll();  // the next digit replaces all of it
        // An empty form error means that the failure has found its field. Otherwise all errors are
        // cleared and the message goes under the secret, the last field before the button.
        if (form_.error().isEmpty()) return;
        form_.forgetErrors();
        secret_.refuse(failureMessage(failure, "Connexion impossible. Réessayez."));
        secret_.focus();
    }

    View form(bool isWide) {
        const bool isWaiting = isBusy();
        // The last digit, Enter and the button share this action; the check at the start of submit
        // stops the ones that come too late.
        const auto submitNow = [this] { start(submit()); };
        const View identifier = LabelledTextField{.label = isWide ? "Téléphone ou email" : "Téléphone ou e-mail",
                                                  .control = identifier_,
                                                  .hint = "77 123 45 67",
                                                  .takesFocus = true};
        const View secret =
            SecretField{.codeLabel = "Code secret (4 chiffres)", .control = secret_, .onFinished = submitNow};
        // The visible label gives way to the busy sign while waiting, so the spoken label has to
        // say what is going on.
        const View button = AppButton{.label = isWaiting ? "" : "Se connecter",
                                      .isBusy = isWaiting,
                                      .isWide = true,
                                      .spokenLabel = isWaiting ? "Connexion en cours" : "",
                                      .onTap = submitNow};
        // Just the fields are locked while waiting. The button stays outside, where it shows the
        // progress.
        return SubmitOnEnter{
            submitNow,
            Column{
                .gap = gap16,
                .children = {lockedWhile(isWaiting, Column{.gap = gap24, .children = {identifier, secret}}), button}}};
    }

    View wide() {
        // Gives an action and doesn't run it: showCode(true) is what a button calls later to show
        // the QR code.
        const auto showCode = [this](bool isQr) { return [this, isQr] { showsQrCode_ = isQr, rebuild(); }; };
        const View otherWay = AppButton{.label = "Se connecter avec le QR code",
                                        .look = ButtonLook::Ghost,
                                        .isWide = true,
                                        .onTap = actionIf(!isBusy(), showCode(true))};
        // The panel gets the way back to the form. Switching over loses no typed text, as the
        // fields belong to the State and not to the view.
        const View entry = showsQrCode_ ? View{QrSignInPanel{showCode(false)}}
                                        : Column{.gap = gap8, .children = {form(true), otherWay}};
        return AuthPageFrame{.title = "Content de vous revoir",
                             .subtitle = showsQrCode_ ? "Scannez ce code avec Tolvi sur votre téléphone."
                                                      : "Connectez-vous pour retrouver votre stock et vos ventes.",
                             .notice = notice(),
                             .prompt = "Pas encore de compte ?",
                             .linkLabel = "Créer un compte professionnel",
                             .linkPath = signUpPath,
                             .form = entry};
    }

    // Takes no notice of showsQrCode_: a narrow window has the form alone, and a link to
    // registering in place of the QR code.
    View narrow() {
        const EntryHeading heading{"Content de vous revoir", "Votre stock, vos ventes et vos clients vous attendent."};
        // Holds its own copy of the context rather than this State.
        const auto signUp = [context = context()] { goToEntryPage(context, signUpPath); };
        const View otherWay = AppButton{.label = "Créer un compte",
                                        .look = ButtonLook::Ghost,
                                        .isWide = true,
                                        .onTap = actionIf(!isBusy(), signUp)};
        return CentredPage{.children = {heading, notice(), form(false), otherWay, LegalNotice{}}};
    }

    // In a live region, so that a screen reader says the notice without being moved to it.
    View notice() const { return notice_.isEmpty() ? View{} : View{LiveRegion{InfoNote{.text = notice_}}}; }

    View build(Context& context) override { return isWideLayout(context) ? wide() : narrow(); }

    // Must stay above the two fields, which take it in their constructors: members are initialised
    // in the order of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText identifier_{form_, "identifiant"}, secret_{form_, "mot_de_passe"};
    bool showsQrCode_ = true;
    QString notice_;  // tells why the user has to sign in again
};
OpenedPart SignInScreen::open() { return openState<SignInScreen>(); }
