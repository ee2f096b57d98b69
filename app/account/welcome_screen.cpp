/*
 * Greets someone without a session and sends them to sign in or to register. The width picks the
 * layout: the narrow one stacks a heading, an Apple button where offered and the entry buttons,
 * while the wide one fills a ready-made frame. Both take their wording from the same constants.
 */
#include "app/account/entry_parts.h"
#include "app/account/legal_notice.h"
#include "app/account/pages.h"
#include "app/core/platform_services.h"
#include "app/kit/brand_marks.h"
#include "app/kit/screen.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr auto title = "Rejoignez Tolvi", promise = "Le stock et les ventes des revendeurs de téléphones.",
               question = "Vous avez déjà un compte ?";

// The context is captured by value because the tap comes after the page has been built.
AppButton entryButton(const Context& context, const QString& label, ButtonLook look, const QString& path) {
    return {.label = label, .look = look, .isWide = true, .onTap = [context, path] { navigateTo(context, path); }};
}

View narrow(const Context& context) {
    const Theme& theme = themeOf(context);
    const TextStyle muted{.color = theme.mutedText, .align = TextAlign::Center, .lineHeight = 1.45};
    // promise is a plain C string, so the sentence before it is made a QString first: two C
    // strings cannot be added.
    const View heading =
        Column{.gap = gap8,
               .across = Across::Center,
               .children = {BrandMark{56},
                            Text{title, {.size = theme.text.gigantic, .weight = 700, .align = TextAlign::Center}},
                            Text{QString{"Lo amoul, sa mbokou diaye kat amnako.\n"} + promise, muted}}};
    const View foot = Column{
        .gap = gap12,
        .children = {Text{question, muted}, entryButton(context, "Se connecter", ButtonLook::Secondary, "/connexion"),
                     entryButton(context, "Créer un compte", ButtonLook::Ghost, "/inscription"),
                     LegalNotice{"En continuant"}}};
    // Where the channel is not offered, an empty view takes the button's place.
    const View apple = isOffered(context, appleIdentityChannel) ? AppleSignInButton{} : View{};
    return CentredPage{.children = {heading, apple}, .foot = foot};
}

}  // namespace

View WelcomeScreen::build(Context& context) const {
    if (!isWideLayout(context)) return narrow(context);
    // Signing in is the frame's link here, so the form holds registration alone.
    return AuthPageFrame{.title = title,
                         .subtitle = promise,
                         .prompt = question,
                         .linkLabel = "Se connecter",
                         .linkPath = "/connexion",
                         .form = entryButton(context, "Créer un compte", ButtonLook::Primary, "/inscription")};
}
