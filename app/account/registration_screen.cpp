#include "app/account/entry_parts.h"
#include "app/account/legal_notice.h"
#include "app/account/pages.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/core/phone_numbers.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/code_entry.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"

constexpr auto signInPath = "/connexion", title = "Ouvrir ma boutique";

class RegistrationScreen::State final : public ViewState<RegistrationScreen> {
    Registration typed() const {
        return {.name = name_.trimmed(),
                .phone = phone_.trimmed(),
                .shopName = shopName_.trimmed(),
                .address = address_.trimmed(),
                .code = code_.text(),
                .confirmation = confirmation_.text(),
                .referralCode = referral_.trimmed()};
    }

    bool isAccepted() {
        const auto missing = [](const FormText& text, const char* why) { return text.trimmed().isEmpty() ? why : ""; };
        const QString rule = codeRuleMessage(code_.text());
        const bool differs = rule.isEmpty() && code_.text() != confirmation_.text();
        return form_.accepts({{name_, missing(name_, "Entrez votre nom.")},
                              {phone_, missing(phone_, "Entrez votre numéro de téléphone.")},
                              {shopName_, missing(shopName_, "Entrez le nom de votre boutique.")},
                              {code_, rule},
                              {confirmation_, differs ? "Les deux codes ne sont pas identiques." : ""}});
    }

    Task<void> submit() {
        if (!hasAgreed_ || form_.isSaving() || !isAccepted()) co_return;
        const Context around = contextAroundPages(context());
        const Registration typed = this->typed();
        if (!co_await form_.save([this, typed] { return registerShop(providers(), typed); })) co_return;
        tellNumberOf(around, typed);
        co_await giveShopImages(around, images_);
    }

    // The account may be there since an attempt whose answer was lost, before the number was corrected.
    static void tellNumberOf(const Context& around, const Registration& typed) {
        const auto& session = around.read(sessionProvider).session;
        const QString phone = session ? session->utilisateur.telephone : typed.phone;
        if (normalizePhoneDigits(phone) == normalizePhoneDigits(typed.phone)) return;
        showToast(around,
                  {.title = "Votre compte a le numéro " + formatPhone(phone) + ".",
                   .description = "Il était déjà créé quand vous l’avez corrigé : changez-le dans votre profil.",
                   .isFailure = true,
                   .time = 15s});
    }

    LabelledTextField field(const QString& label, const FormText& text, const QString& hint = {},
                            const QString& help = {}) {
        return {.label = label, .control = text, .hint = hint, .help = help, .onChanged = [this](const QString&) {
                    rebuild();
                }};
    }

    static View codeField(const QString& label, const FormText& code, const QString& help, const FormText& next) {
        return CodeEntry{
            .label = label, .control = code, .help = help, .onCompleted = [next](const QString&) { next.focus(); }};
    }

    View form(bool isWide) {
        const auto inWide = [isWide](const char* help) { return isWide ? QString{help} : QString{}; };
        LabelledTextField referral = field("Code de parrainage (facultatif)", referral_);
        referral.formatters = {upperCaseFormatter};
        const std::vector<View> fields{
            field("Votre nom", name_, "Moussa Diop"),
            field("Téléphone", phone_, "77 123 45 67", inWide("C’est votre identifiant de connexion.")),
            field("Nom de votre boutique", shopName_, "Sandaga Phones",
                  inWide("Votre boutique est créée avec le compte : son nom figure sur vos factures.")),
            field("Adresse", address_, "Sandaga, immeuble B, Dakar"),
            codeField("Code secret (4 chiffres)", code_, "Évitez 0000, 1234 ou votre année de naissance.",
                      confirmation_),
            codeField("Confirmez le code", confirmation_, {}, referral_),
            referral,
            ShopImagesCard{images_, [this](ShopImages images) { images_ = std::move(images), rebuild(); }},
            TermsAcceptanceCard{hasAgreed_, [this](bool hasAgreed) { hasAgreed_ = hasAgreed, rebuild(); }}};
        const bool isSaving = form_.isSaving();
        const auto submitNow = actionIf(hasAgreed_ && !isSaving, [this] { start(submit()); });
        const View button = AppButton{.label = isSaving ? "" : "Créer mon compte",
                                      .isBusy = isSaving,
                                      .isWide = true,
                                      .spokenLabel = isSaving ? "Création du compte en cours" : "",
                                      .onTap = submitNow};
        return SubmitOnEnter{
            submitNow, Column{.gap = gap16,
                              .children = {lockedWhile(isSaving, Column{.gap = gap24, .children = fields}), button,
                                           form_.error().isEmpty() ? View{} : DestructiveAlert{form_.error()}}}};
    }

    View narrow(Context& context) {
        const auto leave = actionIf(!form_.isSaving(), [context] { goToEntryPage(context, signInPath); });
        const View back =
            Row{.children = {IconOnlyButton{.icon = "arrow-left", .label = "Retour à la connexion", .onTap = leave}}};
        const View signIn =
            AppButton{.label = "J’ai déjà un compte", .look = ButtonLook::Ghost, .isWide = true, .onTap = leave};
        return CentredPage{.children = {back, EntryHeading{title}, form(false), signIn}};
    }

    // The entry is of no use once the number turns out to have an account, so leaving asks nothing then.
    bool holdsEntry() const {
        const auto isTyped = [](const TextControl& control) { return !control.text().trimmed().isEmpty(); };
        return phone_.error().isEmpty() && (isTyped(name_) || isTyped(shopName_) || !images_.isEmpty());
    }

    View build(Context& context) override {
        return UnsavedInputGuard{.child = isWideLayout(context) ? wide() : narrow(context), .holds = holdsEntry()};
    }

    View wide() {
        return AuthPageFrame{.title = title,
                             .subtitle = "Un compte, une boutique et son stock, créés en une fois.",
                             .prompt = "Déjà inscrit ?",
                             .linkLabel = "Se connecter",
                             .linkPath = signInPath,
                             .form = form(true)};
    }

    ShopImages images_;
    bool hasAgreed_ = false;
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"}, shopName_{form_, "nom_boutique"},
        address_{form_, "adresse"}, code_{form_, "mot_de_passe"}, confirmation_{form_, "mot_de_passe_confirmation"},
        referral_{form_, "code_parrainage"};
    const Subscription numberWatch_ = phone_.listen([this] { providers().set(typedNumberProvider, phone_.text()); });
};
OpenedPart RegistrationScreen::open() { return openState<RegistrationScreen>(); }
