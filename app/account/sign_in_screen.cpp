#include "app/account/sign_in_screen.h"

#include "app/account/auth_page_frame.h"
#include "app/account/legal_notice.h"
#include "app/account/qr_sign_in.h"
#include "app/account/secret_field.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/brand_marks.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/spoken.h"

namespace {

constexpr auto signUpPath = "/inscription";

}  // namespace

class SignInScreen::State final : public ViewState<SignInScreen> {
    void opened() override {
        notice_ = providers().read(sessionMessageProvider);
        if (!notice_.isEmpty()) providers().set(sessionMessageProvider, {});
        identifier_.setText(providers().read(typedNumberProvider));
        showsQrCode_ = identifier_.text().isEmpty();
    }

    bool isBusy() { return context().watch(sessionProvider).isLoading; }

    Task<void> submit() {
        const SessionState& now = providers().read(sessionProvider);
        if (now.isLoading || now.session) co_return;  // Enter may come right after the last digit has done it
        error_.clear();
        identifierError_.clear();
        secretError_.clear();
        rebuild();
        const bool isOldPassword = !isFourDigitCode(secret_.text());
        co_await signIn(providers(), identifier_.text(), secret_.text());
        if (!isShown()) co_return;
        if (const auto failure = providers().read(sessionProvider).failure) co_return tellWhy(failure);
        secret_.setText({});
        reviewLocation(providers());
        if (isOldPassword) goOrPush(providers(), "/compte/mot-de-passe");
    }

    void tellWhy(const std::exception_ptr& failure) {
        try {
            std::rethrow_exception(failure);
        } catch (const ApiException& refusal) {
            identifierError_ = refusal.fieldError("identifiant");
            secretError_ = refusal.fieldError("mot_de_passe");
            if (identifierError_.isEmpty() && secretError_.isEmpty()) error_ = refusal.message;
        } catch (...) {
            error_ = "Connexion impossible. Réessayez.";
        }
        const bool asksForIdentifier = !identifierError_.isEmpty() || identifier_.text().trimmed().isEmpty();
        const TextControl& wrong = asksForIdentifier ? identifier_ : secret_;
        if (!secretError_.isEmpty()) secret_.selectAll();  // the next digit begins anew
        wrong.focus();
        rebuild();
    }

    void forget(QString& error) {
        if (error.isEmpty()) return;
        error.clear();
        rebuild();
    }

    View form(bool isWide) {
        const bool isWaiting = isBusy();
        const auto submitNow = [this] { start(submit()); };
        const View identifier = LabelledTextField{.label = isWide ? "Téléphone ou email" : "Téléphone ou e-mail",
                                                  .control = identifier_,
                                                  .hint = "77 123 45 67",
                                                  .error = identifierError_,
                                                  .takesFocus = true,
                                                  .onChanged = [this](const QString&) { forget(identifierError_); }};
        const View secret = SecretField{.codeLabel = "Code secret (4 chiffres)",
                                        .control = secret_,
                                        .error = secretError_,
                                        .onChanged = [this] { forget(secretError_); },
                                        .onFinished = submitNow};
        const View button = AppButton{.label = isWaiting ? "" : "Se connecter",
                                      .isBusy = isWaiting,
                                      .isWide = true,
                                      .spokenLabel = isWaiting ? "Connexion en cours" : "",
                                      .onTap = submitNow};
        return doneByEnter(submitNow,
                           Column{.gap = gap16,
                                  .across = Across::Stretch,
                                  .children = {lockedWhile(isWaiting, Column{.gap = gap24,
                                                                             .across = Across::Stretch,
                                                                             .children = {identifier, secret}}),
                                               button, error_.isEmpty() ? View{} : DestructiveAlert{error_}}});
    }

    View wide() {
        const auto showCode = [this](bool isQr) { return [this, isQr] { showsQrCode_ = isQr, rebuild(); }; };
        const View otherWay = AppButton{.label = "Se connecter avec le QR code",
                                        .look = ButtonLook::Ghost,
                                        .isWide = true,
                                        .onTap = actionIf(!isBusy(), showCode(true))};
        const View way = showsQrCode_
                             ? View{QrSignInPanel{showCode(false)}}
                             : Column{.gap = gap8, .across = Across::Stretch, .children = {form(true), otherWay}};
        return AuthPageFrame{.title = "Content de vous revoir",
                             .subtitle = showsQrCode_ ? "Scannez ce code avec Tolvi sur votre téléphone."
                                                      : "Connectez-vous pour retrouver votre stock et vos ventes.",
                             .notice = notice(),
                             .prompt = "Pas encore de compte ?",
                             .linkLabel = "Créer un compte professionnel",
                             .linkPath = signUpPath,
                             .form = way};
    }

    View narrow(const Theme& theme) {
        const View heading = Column{
            .gap = gap8,
            .across = Across::Center,
            .children = {
                BrandMark{56},
                Text{"Content de vous revoir", {.size = theme.text.huge, .weight = 700, .align = TextAlign::Center}},
                Text{"Votre stock, vos ventes et vos clients vous attendent.",
                     {.color = theme.mutedText, .align = TextAlign::Center}}}};
        const auto signUp = [context = context()] { goToEntryPage(context, signUpPath); };
        const View otherWay = AppButton{.label = "Créer un compte",
                                        .look = ButtonLook::Ghost,
                                        .isWide = true,
                                        .onTap = actionIf(!isBusy(), signUp)};
        return CentredPage{.children = {heading, notice(), form(false), otherWay, LegalNotice{}}};
    }

    View notice() const { return notice_.isEmpty() ? View{} : View{News{InfoNote{.text = notice_}}}; }

    View build(Context& context) override { return isWideLayout(context) ? wide() : narrow(themeOf(context)); }

    TextControl identifier_, secret_;
    bool showsQrCode_ = true;
    QString identifierError_, secretError_, error_;
    QString notice_;  // why the user is here again
};
OpenedPart SignInScreen::open() { return openState<SignInScreen>(); }
