#include "app/account/registration_screen.h"

#include "app/account/auth_page_frame.h"
#include "app/account/legal_notice.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/account/shop_images.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/brand_marks.h"
#include "app/kit/buttons.h"
#include "app/kit/code_entry.h"
#include "app/kit/input_filters.h"
#include "app/kit/message_state.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/layout.h"
#include "engine/views/part.h"

namespace {

constexpr auto signInPath = "/connexion", title = "Ouvrir ma boutique";

// Outlives the page, which goes as soon as somebody is signed in.
Context placeAroundPages(const Context& page) {
    const Theme& theme = themeOf(page);
    Part* part = page.part();
    while (part->parent() && themeOf(part->parent()->context()) == theme) part = part->parent();
    return part->context();
}

Task<void> giveImages(Context from, ShopImages images) {
    if (!co_await uploadShopImages(from, images))
        showToast(from, {.title = "Compte créé.",
                         .description = "Le logo ou la photo n’a pas pu être envoyé : ajoutez-le depuis « Modifier » "
                                        "dans votre boutique.",
                         .isFailure = true,
                         .time = 15s});
}

std::vector<std::pair<QString, QString>> refusalsOf(const Registration& typed) {
    const QString rule = codeRuleMessage(typed.code);
    const bool differs = rule.isEmpty() && typed.code != typed.confirmation;
    return {{"nom", typed.name.isEmpty() ? "Entrez votre nom." : ""},
            {"telephone", typed.phone.isEmpty() ? "Entrez votre numéro de téléphone." : ""},
            {"nom_boutique", typed.shopName.isEmpty() ? "Entrez le nom de votre boutique." : ""},
            {"mot_de_passe", rule},
            {"mot_de_passe_confirmation", differs ? "Les deux codes ne sont pas identiques." : ""}};
}

}  // namespace

class RegistrationScreen::State final : public ViewState<RegistrationScreen> {
    Registration typed() const {
        return {.name = name_.text().trimmed(),
                .phone = phone_.text().trimmed(),
                .shopName = shopName_.text().trimmed(),
                .address = address_.text().trimmed(),
                .code = code_.text(),
                .confirmation = confirmation_.text(),
                .referralCode = referral_.text().trimmed()};
    }

    Task<void> submit() {
        const Registration registration = typed();
        if (!isAccepted_ || form_.isSaving() || !form_.accepts(refusalsOf(registration))) co_return;
        const Context around = placeAroundPages(context());
        const bool isOpen = co_await form_.save([=, this] { return registerShop(providers(), registration); });
        if (isOpen) co_await giveImages(around, images_);
    }

    LabelledTextField field(const QString& label, const TextControl& control, const QString& key,
                            const QString& hint = {}, const QString& help = {}) {
        return {.label = label,
                .control = control,
                .hint = hint,
                .help = help,
                .error = form_.errorOf(key),
                .onChanged = [this, key](const QString&) { form_.forget(key), rebuild(); }};
    }

    View codeField(const QString& label, const TextControl& control, const QString& key, const QString& help,
                   const TextControl& next) {
        return CodeEntry{.label = label,
                         .control = control,
                         .help = help,
                         .error = form_.errorOf(key),
                         .onChanged = [this, key](const QString&) { form_.forget(key); },
                         .onCompleted = [next](const QString&) { next.focus(); }};
    }

    View form(bool isWide) {
        const auto inWide = [isWide](const char* help) { return isWide ? QString{help} : QString{}; };
        LabelledTextField referral = field("Code de parrainage (facultatif)", referral_, "code_parrainage");
        referral.formatters = {upperCaseFormatter};
        const std::vector<View> fields{
            field("Votre nom", name_, "nom", "Moussa Diop"),
            field("Téléphone", phone_, "telephone", "77 123 45 67", inWide("C’est votre identifiant de connexion.")),
            field("Nom de votre boutique", shopName_, "nom_boutique", "Sandaga Phones",
                  inWide("Votre boutique est créée avec le compte : son nom figure sur vos factures.")),
            field("Adresse", address_, "adresse", "Sandaga, immeuble B, Dakar"),
            codeField("Code secret (4 chiffres)", code_, "mot_de_passe",
                      "Évitez 0000, 1234 ou votre année de naissance.", confirmation_),
            codeField("Confirmez le code", confirmation_, "mot_de_passe_confirmation", {}, referral_),
            referral,
            ShopImagesCard{images_, [this](ShopImages images) { images_ = std::move(images), rebuild(); }},
            TermsAcceptanceCard{isAccepted_, [this](bool isAccepted) { isAccepted_ = isAccepted, rebuild(); }}};
        const bool isSaving = form_.isSaving();
        const auto submitNow = actionIf(isAccepted_ && !isSaving, [this] { start(submit()); });
        const View button = AppButton{.label = isSaving ? "" : "Créer mon compte",
                                      .isBusy = isSaving,
                                      .isWide = true,
                                      .spokenLabel = isSaving ? "Creation du compte en cours" : "",
                                      .onTap = submitNow};
        return doneByEnter(
            submitNow,
            Column{
                .gap = gap16,
                .across = Across::Stretch,
                .children = {lockedWhile(isSaving, Column{.gap = gap24, .across = Across::Stretch, .children = fields}),
                             button, form_.error().isEmpty() ? View{} : DestructiveAlert{form_.error()}}});
    }

    View narrow(Context& context) {
        const Theme& theme = themeOf(context);
        const auto leave = actionIf(!form_.isSaving(), [context] { goToEntryPage(context, signInPath); });
        const View back =
            Row{.children = {IconOnlyButton{.icon = "arrow-left", .label = "Retour a la connexion", .onTap = leave}}};
        const View heading =
            Column{.gap = gap8,
                   .across = Across::Center,
                   .children = {BrandMark{56},
                                Text{title, {.size = theme.text.huge, .weight = 700, .align = TextAlign::Center}}}};
        const View signIn =
            AppButton{.label = "J'ai déjà un compte", .look = ButtonLook::Ghost, .isWide = true, .onTap = leave};
        return CentredPage{.children = {back, heading, form(false), signIn}};
    }

    // Of no use to a number that has an account already.
    bool holdsEntry() const {
        const auto isTyped = [](const TextControl& control) { return !control.text().trimmed().isEmpty(); };
        return form_.errorOf("telephone").isEmpty() && (isTyped(name_) || isTyped(shopName_) || !images_.isEmpty());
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

    TextControl name_, phone_, shopName_, address_, code_, confirmation_, referral_;
    ShopImages images_;
    bool isAccepted_ = false;
    OldFormState form_{[this] { rebuild(); },
                       {{"nom", name_},
                        {"telephone", phone_},
                        {"nom_boutique", shopName_},
                        {"adresse", address_},
                        {"mot_de_passe", code_},
                        {"mot_de_passe_confirmation", confirmation_},
                        {"code_parrainage", referral_}}};
    const Subscription numberWatch_ = phone_.listen([this] { providers().set(typedNumberProvider, phone_.text()); });
};
OpenedPart RegistrationScreen::open() { return openState<RegistrationScreen>(); }
