#include "app/account/pages.h"
#include "app/core/app_settings.h"
#include "app/kit/avatars.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/screen.h"

namespace {

const Loader<ReferralData> referralProvider{
    [](Ref ref) { return ref.watch(apiClientProvider).get<ReferralData>("/communaute/parrainage"); }};

Task<void> shareCode(Context from, QString code) {
    return shareWithOthers(from,
                           "Je gère ma boutique avec Tolvi. Inscris-toi avec mon code " + code + " : " + siteAddress());
}

View codeCard(const Context& context, const QString& code) {
    const Theme& theme = themeOf(context);
    const TextStyle style{.size = theme.text.gigantic,
                          .weight = 700,
                          .lineHeight = 1.2,
                          .letterSpacing = 3,
                          .equalFigures = true,
                          .shrinks = true};
    const View shown = Box{.padding = gap16,
                           .fill = faded(theme.accent, 0.08),
                           .radius = theme.controlRadius,
                           .child = Row{.along = Along::Center, .children = {Shrinking{Text{code, style}}}}};
    const bool isKnown = !code.isEmpty();
    const auto copy = [context, code] {
        copyWithConfirmation(context, code, "Code copié. Envoyez-le à votre confrère.");
    };
    const View buttons =
        buttonRow({{.label = isWideLayout(context) ? "Copier" : "Copier mon code",
                    .look = ButtonLook::Outline,
                    .icon = "copy",
                    .onTap = actionIf(isKnown, copy)},
                   {.label = "Partager", .icon = "share-2", .onTap = actionIf(isKnown, [context, code] {
                                                                start(shareCode(context, code));
                                                            })}});
    return BorderedCard{.title = "Votre code", .child = Column{.gap = gap12, .children = {shown, buttons}}};
}

View line(const QString& icon, const QString& text, const Theme& theme) {
    return Row{.gap = gap12,
               .across = Across::Start,
               .children = {Box{.padding = {0, 2}, .child = Icon{icon, 16, theme.mutedText}}, Expanded{Text{text}}}};
}

View howItWorks(const std::optional<QString>& sponsor, const Theme& theme) {
    const char* where =
        theme.isTouch ? "Il apparaît alors dans vos filleuls, ci-dessous." : "Il apparaît alors dans vos filleuls.";
    return BorderedCard{
        .title = "Comment ça marche",
        .child = Column{
            .gap = gap8,
            .children = {line("send", "Donnez votre code à un confrère revendeur.", theme),
                         line("pencil", "Il le saisit à son inscription, dans « Code de parrainage ».", theme),
                         line("users", where, theme),
                         sponsor ? line("user", "Vous avez été parrainé par " + *sponsor + ".", theme) : View{}}}};
}

View refereeRow(const Filleul& referee) {
    return RecordListRow{
        .title = referee.nom,
        .subtitle = joinKnown(
            {referee.ville, referee.createdAt ? "inscrit " + formatRelativeTime(referee.createdAt) : QString{}}),
        .leading = InitialsAvatar{.name = referee.nom, .size = 36}};
}

View referees(const Context& context, const std::vector<Filleul>& all) {
    const char* invitation = isWideLayout(context) ? "Faites venir les confrères avec qui vous traitez déjà."
                                                   : "Le réseau vaut ce que valent ceux qui y sont : faites venir les "
                                                     "confrères avec qui vous traitez déjà.";
    const QString count = all.empty() ? QString{} : " (" + formatCount(double(all.size())) + ")";
    TileGroup rows{.tiles = {Box{.padding = {gap16, gap12}, .child = RowContent{"Vos filleuls" + count}}}};
    std::ranges::transform(all, std::back_inserter(rows.tiles), refereeRow);
    if (all.empty())
        rows.tiles.push_back(MessageState{.icon = "users", .title = "Personne pour le moment", .message = invitation});
    return rows;
}

}  // namespace

class ReferralScreen::State final : public ViewState<ReferralScreen> {
    View content(Context& context) {
        const auto& referral = context.watch(referralProvider);
        if (!referral.hasData())
            return whileLoading(context, "Votre code de parrainage n’a pas pu être chargé.", referralProvider);
        const View own =
            Column{.gap = gap16,
                   .children = {codeCard(context, referral->code), howItWorks(referral->parrainNom, themeOf(context))}};
        return PageBody{ResponsiveColumns{.children = {own, referees(context, referral->filleuls)}}};
    }

    View build(Context& context) override {
        if (!isWideLayout(context)) return TitledSection{.title = "Parrainer un ami", .body = content(context)};
        return HeaderPage{
            .header = PageHeader{"Parrainage", "Donnez votre code : le confrère le saisit à son inscription."},
            .body = content(context),
            .maxWidth = widestPage};
    }
};
OpenedPart ReferralScreen::open() { return openState<ReferralScreen>(); }
