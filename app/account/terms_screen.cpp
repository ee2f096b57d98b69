/*
 * Lays out the terms of use from a table of sections held in the code. A version line comes first,
 * then each section in the order of the table, as a heading followed by its paragraphs. Nothing is
 * loaded or kept between builds, so new wording means a change to the table, with no layout code
 * to touch.
 */
#include "app/account/pages.h"
#include "app/kit/screen.h"

namespace {

struct TermsSection {
    // Plain pointers are enough because they point at string literals, which live as long as the
    // program; text built at run time would need an owner.
    const char* title;
    std::vector<const char*> paragraphs;
};

// A comma starts a new paragraph, while neighbouring literals without one are joined into a single
// string. That is why a line cut inside a paragraph ends with a space: without it “grossistes.”
// and “On” would run together. Losing a comma merges two paragraphs without any error.
const std::vector<TermsSection> terms{
    {"Ce qu’est Tolvi",
     {"Tolvi est un outil de gestion pour les professionnels de la téléphonie : revendeurs, réparateurs, grossistes. "
      "On y tient sa boutique au quotidien — stock, IMEI, achats, ventes, factures, clients, dettes, équipe.",
      "Tolvi est un outil. Tolvi ne vend rien, n’achète rien, ne garde pas d’argent en dépôt et ne livre pas. Vos "
      "ventes, vos prix et vos engagements envers vos clients et fournisseurs restent les vôtres."}},
    {"Votre compte",
     {"Un compte est personnel. Votre numéro de téléphone est votre identifiant : vous répondez de tout ce qui est "
      "fait depuis votre compte, et vous ne prêtez pas votre code secret.",
      "Vous inscrivez une boutique réelle. Un compte ouvert pour tromper ou pour frauder est fermé sans préavis.",
      "Un membre d’équipe que vous ajoutez agit en votre nom. Il reçoit un code provisoire qu’il doit changer dès sa "
      "première connexion, et ne voit que ce que ses accès lui ouvrent.",
      "Vous pouvez fermer votre compte à tout moment depuis « Mon compte ». Votre nom, votre numéro, votre e-mail, "
      "votre photo et vos accès sont alors effacés. Vos données de gestion ne sont plus accessibles à personne ; les "
      "factures et dettes qui engagent une autre personne restent, sans votre identité, et un client qui vous doit de "
      "l’argent ne voit pas sa dette disparaître parce que vous partez. Pour faire effacer aussi vos données de "
      "gestion, écrivez au support."}},
    {"Votre stock et vos appareils",
     {"Votre stock vous appartient. Les quantités, les prix d’achat, les marges, les IMEI et vos clients ne sont "
      "jamais montrés à un autre professionnel, ni vendus, ni partagés avec qui que ce soit.",
      "Vous n’enregistrez que des appareils dont vous pouvez justifier la provenance. Un appareil volé ou bloqué n’a "
      "pas sa place dans Tolvi ; sur réquisition légale, Tolvi coopère avec les autorités.",
      "Les chiffres que Tolvi calcule — marges, bénéfices, statistiques — viennent de ce que vous saisissez. Ils vous "
      "aident à gérer, ils ne remplacent pas votre comptabilité ni vos obligations fiscales."}},
    {"Vos clients et vos données de gestion",
     {"Les clients que vous enregistrez, leurs achats, leurs dettes et vos factures sont stockés pour vous et vous "
      "seul.",
      "Tolvi conserve ces données tant que votre compte existe, avec une sauvegarde de la nuit gardée 14 jours pour "
      "réparer une panne."}},
    {"Ce que Tolvi peut faire",
     {"Tolvi fait de son mieux pour que le service reste disponible et vos données en sécurité, mais une panne ou une "
      "coupure de réseau peut arriver.",
      "Tolvi peut suspendre ou fermer un compte qui ne respecte pas ces conditions.",
      "Tolvi peut faire évoluer l’application et ces conditions."}},
    {"Pour nous joindre", {"Dans la messagerie, « Support Tolvi » ouvre une conversation avec l’équipe Tolvi."}}};

View sectionView(const TermsSection& section, const Theme& theme) {
    Column column{.gap = gap12,
                  .children = {Box{.padding = {0, gap12, 0, 0},
                                   .child = Text{section.title, {.size = theme.text.large, .weight = 700}}}}};
    // Paragraphs go into the same column as the heading, so one gap separates them all and a
    // section with a single paragraph needs no special case.
    for (const char* paragraph : section.paragraphs) column.children.push_back(Text{paragraph, {.lineHeight = 1.5}});
    return column;
}

}  // namespace

View TermsScreen::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The version is written by hand and not tied to the table, so it stays the same when the
    // wording changes unless it is edited too.
    Column all{.gap = gap12,
               .children = {Text{"Version 1.2 — écrites pour être lues.",
                                 {.size = theme.text.small, .color = theme.mutedText}}}};
    for (const TermsSection& section : terms) all.children.push_back(sectionView(section, theme));
    // The handler copies the context, since the parameter is a reference and the tap comes after
    // build has returned.
    const PageHeader header{.title = "Conditions d’utilisation", .onBack = [context] { popOrGoDashboard(context); }};
    return HeaderPage{.header = header, .body = PageBody{all}, .maxWidth = 672};
}
