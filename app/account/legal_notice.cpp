/*
 * Shows the terms and the privacy policy where an account is opened, as a sentence with links, a
 * card to tick and a lone link. Nothing here remembers an acceptance: the card reports a tap and
 * shows what its owner passes in. The terms open by a path within the app, the privacy policy as
 * an outside page.
 */
#include "app/account/legal_notice.h"

#include "app/core/app_settings.h"
#include "app/core/outside_links.h"
#include "app/kit/screen.h"
#include "app/kit/toggles.h"

namespace {

constexpr auto terms = "Conditions d’utilisation", privacy = "Politique de confidentialité";

std::function<void()> showTerms(const Context& context) { return wayTo(context, "/conditions"); }

// Takes the context by value because the coroutine goes on after the caller has returned. If the
// page can't be opened, the message shows its address, so that the user can still reach it.
Task<void> openPrivacyPage(Context context) {
    const QString address = siteAddress() + "/confidentialite";
    if (!co_await openExternalUrl(address))
        showToast(context, {.title = "La page n’a pas pu s’ouvrir.", .description = address, .isFailure = true});
}

}  // namespace

// Only makes the action: nothing opens until it is called, and each call starts a new attempt.
std::function<void()> openPrivacyPageFrom(const Context& context) {
    return [context] { start(openPrivacyPage(context)); };
}

// The lead-in comes without its comma, which is added here: the default gives "En continuant, vous
// acceptez nos …".
View LegalNotice::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle link{.color = theme.accent, .isUnderlined = true};
    return Paragraph{
        .runs = {{leadIn + ", vous acceptez nos "},
                 {terms, link, showTerms(context)},
                 {" et notre "},
                 {privacy, link, openPrivacyPageFrom(context)},
                 {"."}},
        .style = {
            .size = theme.text.extraSmall, .color = theme.mutedText, .align = TextAlign::Center, .lineHeight = 1.4}};
}

// The owner has to set onChanged and pass the new value back. A tap on an empty box calls
// onChanged(true), but the tick appears only once the card is built again with isAccepted true.
View TermsAcceptanceCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View sentence = Text{
        "J’accepte les conditions d’utilisation de Tolvi : je n’enregistre et ne vends que des appareils dont je peux "
        "justifier la provenance.",
        {.size = theme.text.small, .lineHeight = 1.4}};
    const TextStyle linkStyle{.size = theme.text.small, .weight = 600, .color = theme.accent, .isUnderlined = true};
    // A link of its own inside the card that can be tapped, so that the terms can be read without
    // ticking the box.
    const View link = tappableText({.onTap = showTerms(context),
                                    .role = Role::Link,
                                    .tints = TapTints{},
                                    .radius = 4,
                                    .child = Text{"Lire les conditions complètes", linkStyle}});
    const View texts = Expanded{Column{.gap = gap4, .across = Across::Start, .children = {sentence, link}}};
    // Captures copies, since it is called with each tap state after build has returned.
    const auto look = [isAccepted = isAccepted, texts, theme](const TapState& state) -> View {
        const Row content{
            .gap = gap12, .across = Across::Start, .children = {checkMark(isAccepted, state, theme), texts}};
        return Box{.padding = gap12, .border = {theme.border}, .radius = theme.cardRadius, .child = content};
    };
    return Tap{.onTap = [isAccepted = isAccepted, onChanged = onChanged] { onChanged(!isAccepted); },
               .spokenLabel = "J’accepte les conditions d’utilisation de Tolvi",
               .role = Role::CheckBox,
               .isSelected = isAccepted,
               .radius = theme.cardRadius,
               .look = look};
}

View PrivacyLink::build(Context& context) const {
    return Row{.children = {tappableText({.onTap = openPrivacyPageFrom(context),
                                          .role = Role::Link,
                                          .tints = TapTints{},
                                          .radius = 4,
                                          .child = Text{privacy, {.isUnderlined = true}}})}};
}
