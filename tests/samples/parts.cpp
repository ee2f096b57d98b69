/*
 * Shows the kit's display parts on four sample pages: controls, lists, states and marks. Each page
 * is a struct without fields whose const build() makes everything from literals and the theme, so
 * nothing tapped changes what is drawn. Parts are repeated with different arguments to bring out
 * their variants, such as a long name, a very large amount, a missing action or an error. The
 * small helpers at the top lay out the rows and titled groups, and the array at the end gives each
 * page its name.
 */
#include "app/kit/avatars.h"
#include "app/kit/badges.h"
#include "app/kit/brand_marks.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/figures.h"
#include "app/kit/loading_effects.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/paging_footer.h"
#include "app/kit/pictograms.h"
#include "app/kit/summary_tiles.h"
#include "app/kit/tables.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/kit/toggles.h"
#include "engine/views/icon.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "tests/support/look_sample.h"

namespace {

// Does nothing when called but is not an empty std::function, and the two are different arguments:
// a part can test whether it was given an action. Pass this where a control should count as having
// one, and {} or no argument where it should have none.
const std::function<void()> nothing = [] {};
// Stands in for the text that does not fit. It is given to a pill, a removable chip, a table cell
// and a row title, so a change in how these cut or wrap text shows up in the samples.
const QString longName = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga";

// Lays parts side by side and carries on below when the width runs out, with 12 between them in
// both directions. The vector is taken by value and moved on, so a caller may pass a braced list
// or a vector it still needs.
View line(std::vector<View> children) { return Wrap{.gap = 12, .rowGap = 12, .children = std::move(children)}; }

// A title above a stack of views. The stack is a column of its own so that its gap of 12 falls
// between the lines only, and not between the title and the first line.
struct Section {
    QString title;
    std::vector<View> lines;
    View build(Context&) const {
        return Column{.children = {SectionTitleRow{.title = title}, Column{.gap = 12, .children = lines}}};
    }
};

// Selected, checked and busy conditions are fixed arguments here, not state: a tapped pill or
// switch calls an empty function and keeps its look. To show another condition, add another part
// with that argument.
struct Controls {
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // Makes one row with the same five labels and looks, so that rows differ only by size,
        // busy flag and action. It is called four times: medium, small, medium without an action,
        // and medium while busy, twenty buttons in all.
        const auto buttons = [](ButtonSize size, bool isBusy, const std::function<void()>& onTap) {
            std::vector<View> all;
            const std::pair<const char*, ButtonLook> looks[] = {{"Enregistrer", ButtonLook::Primary},
                                                                {"Dupliquer", ButtonLook::Secondary},
                                                                {"Annuler", ButtonLook::Outline},
                                                                {"Plus tard", ButtonLook::Ghost},
                                                                {"Supprimer", ButtonLook::Destructive}};
            // Size, busy flag and action are the same for the whole row; only label and look come
            // from the table. A look added to the table therefore appears in all four rows.
            for (const auto& [label, look] : looks)
                all.push_back(AppButton{.label = label, .look = look, .size = size, .isBusy = isBusy, .onTap = onTap});
            return line(all);
        };
        // Some parts sit in boxes of fixed width because their layout depends on it: the wide
        // button gets 320 to fill, while the long label about settling a debt gets only 160. The
        // last switch and the last two check boxes are given no callback, unlike those before
        // them, to show the two cases together. SegmentTabs counts from zero, so index 1 selects
        // "Semaine".
        return ScrollPage{
            .header =
                PageHeader{
                    "Commandes",
                    "Boutons, puces, cases et réglages",
                    nothing,
                    {AppButton{.label = "Imprimer", .look = ButtonLook::Outline, .icon = "printer", .onTap = nothing},
                     AppButton{.label = "Nouvelle dette", .icon = "plus", .onTap = nothing}}},
            .sections = {
                Section{
                    "Boutons",
                    {buttons(ButtonSize::Medium, false, nothing), buttons(ButtonSize::Small, false, nothing),
                     buttons(ButtonSize::Medium, false, {}), buttons(ButtonSize::Medium, true, nothing),
                     line(
                         {AppButton{.label = "Nouveau client", .icon = "plus", .onTap = nothing},
                          AppButton{.label = "Suivant",
                                    .look = ButtonLook::Outline,
                                    .trailingIcon = "chevron-right",
                                    .onTap = nothing},
                          AppButton{.label = "Régler",
                                    .look = ButtonLook::Outline,
                                    .size = ButtonSize::Small,
                                    .icon = "banknote",
                                    .onTap = nothing},
                          IconOnlyButton{.icon = "ellipsis", .label = "Actions", .onTap = nothing},
                          IconOnlyButton{.icon = "ellipsis", .label = "Actions", .size = ButtonSize::Small},
                          IconOnlyButton{.icon = "x", .label = "Fermer", .look = ButtonLook::Outline, .onTap = nothing},
                          IconOnlyButton{.icon = "plus",
                                         .label = "Ajouter",
                                         .look = ButtonLook::Primary,
                                         .isRound = true,
                                         .onTap = nothing}}),
                     Box{.width = 320, .child = AppButton{.label = "Se connecter", .isWide = true, .onTap = nothing}},
                     Box{.width = 160,
                         .child = AppButton{.label = "Enregistrer le règlement de la dette", .onTap = nothing}}}},
                Section{"Bas de formulaire",
                        {Box{.width = 420,
                             .child = TotalActionBar{formatMoney(12'345'678'900), "3 articles", "Enregistrer la vente",
                                                     false, nothing}},
                         Box{.width = 420,
                             .child = TotalActionBar{.amount = formatMoney(0),
                                                     .caption = "Aucun article",
                                                     .label = "Enregistrer la vente"}},
                         Row{.gap = 8,
                             .children = buildFormActions({.label = "Enregistrer",
                                                           .total = "Total 45 000 F",
                                                           .isBusy = true,
                                                           .onCancel = nothing})}}},
                Section{
                    "Puces",
                    {line({ChoicePill{.label = "Tout", .isSelected = true, .onTap = nothing},
                           ChoicePill{.label = "On me doit", .onTap = nothing},
                           ChoicePill{.label = "En retard", .icon = "clock", .onTap = nothing},
                           ChoicePill{.label = longName, .onTap = nothing}}),
                     line({ChoicePill{.label = "Tout", .isSelected = true, .look = ChipLook::Filter, .onTap = nothing},
                           ChoicePill{.label = "On me doit", .look = ChipLook::Filter, .onTap = nothing},
                           ChoicePill{.label = "Je dois", .look = ChipLook::Filter, .onTap = nothing},
                           FilterBarDivider{},
                           ChoicePill{.label = "Ouvertes",
                                      .isSelected = true,
                                      .look = ChipLook::OutlinedFilter,
                                      .onTap = nothing},
                           ChoicePill{.label = "Échues", .look = ChipLook::OutlinedFilter, .onTap = nothing}}),
                     line({RemovableChip{"Du 1 au 31 mars 2026", nothing}, RemovableChip{longName, nothing}}),
                     SegmentTabs{{"Jour", "Semaine", "Mois"}, 1, [](int) {}}}},
                Section{"Réglages",
                        {Box{.width = 360,
                             .child = Column{.children = {LabeledSwitchRow{"Prix négociable", true, [](bool) {}},
                                                          LabeledSwitchRow{"Vente flash", false, [](bool) {}},
                                                          LabeledSwitchRow{"Livraison possible", true}}}},
                         line({CheckBox{true, "Déjà réparé", [](bool) {}}, CheckBox{false, "Garantie", [](bool) {}},
                               CheckBox{true, "Verrouillé"}, CheckBox{false, "Indisponible"}})}},
                Section{
                    "Marques",
                    {line({AppBadge{"Annulée"}, AppBadge{"Partielle", theme.accents.amber},
                           AppBadge{"Soldée", theme.accents.emerald},
                           AppBadge{"En retard", theme.destructive, {}, "clock"},
                           AppBadge{.label = "Nouveau", .variant = BadgeVariant::Primaire},
                           AppBadge{.label = "12 ventes", .variant = BadgeVariant::Contour, .icon = "shopping-bag"},
                           AppBadge{.label = "Doux", .variant = BadgeVariant::Doux},
                           AppBadge{.label = "Refusé", .variant = BadgeVariant::Destructif}}),
                     line({CountBadge{3}, CountBadge{27}, CountBadge{27, theme.accents.amber}, VerifiedMark{},
                           VerifiedMark{VerifiedMark::Size::Entete}, ColorSwatchDot{"Bleu alpin"}, ColorSwatchDot{"?"},
                           ColorSwatchDot{"or rose", 20}, PageDots{3, 1}, PageDots{4, 2, {}, true},
                           BadgeRow{{{"valeur_sure", "Valeur sûre"},
                                     {"meilleur_vendeur", "Meilleur vendeur"},
                                     {"novice", "Novice"}}}}),
                     line({InitialsAvatar{"Awa Diop"}, InitialsAvatar{.name = "Moussa", .size = 28},
                           InitialsAvatar{.name = "Fatou Sow", .size = 16, .letters = 1},
                           InitialsAvatar{.name = "Boutique Touba",
                                          .size = 52,
                                          .radius = 12,
                                          .fill = faded(theme.accent, 0.1),
                                          .ink = theme.accent}})}},
            }};
    }
};

// One row of the sample table. Town and phone may be empty, and the columns decide what to show
// then. The total is a double: the 12,345,678,900 used below is past the range of a 32-bit
// integer, yet a double still holds whole amounts of that size exactly.
struct Client {
    qint64 id;
    QString name, town, phone;
    double total;
    QString state;
};

// Shows the same kind of records as a table, as separate cards and as grouped tiles, together with
// the figures and footers that go around such lists. The table is fed from clients, while the
// cards and tiles come from rows(), so a change to one set does not reach the other.
struct Lists {
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // Three cases: a complete client with a large total, one with a long name, and one with
        // neither town nor phone and a total of zero. Keep the last one, since it is what
        // exercises the fallbacks in the columns.
        const std::vector<Client> clients{{1, "Awa Diop", "Dakar", "77 123 45 67", 12'345'678'900, "Partielle"},
                                          {2, longName, "Thiès", "78 900 00 11", 45'000, "En retard"},
                                          {3, "Cheikh Ndiaye", "", "", 0, "Soldée"}};
        // A column gives either cell, which returns a view, or text, which returns a string.
        // Widths are set in different ways too: the client column has a share of 2, the last a
        // fixed width of 132, and the others keep the default. The lambdas that need the theme
        // capture a copy, because they are stored in the columns and may be called after build()
        // has returned.
        const std::vector<TableColumn<Client>> columns{
            {.title = "Client",
             .cell = [theme](const Client& client) -> View {
                 // An empty view takes the place of a missing town, so Cheikh Ndiaye's cell holds
                 // only his name. Both branches of the conditional must give one type, which is
                 // why the empty one is written View{} and the Text converts to it. Each text is
                 // held to one line, so the long name cannot make its row taller by wrapping.
                 return Column{.children = {Text{client.name, {.weight = 500, .maxLines = 1}},
                                            client.town.isEmpty()
                                                ? View{}
                                                : Text{client.town, {.color = theme.mutedText, .maxLines = 1}}}};
             },
             .share = 2},
            {.title = "Téléphone",
             .text = [](const Client& client) { return client.phone.isEmpty() ? "—" : client.phone; }},
            {.title = "Statut",
             .cell = [theme](const Client& client) -> View {
                 // The colour does not depend on the state: "Partielle", "En retard" and "Soldée"
                 // all come out amber in this table. The rows further down choose a colour for
                 // each badge instead.
                 return AppBadge{client.state, theme.accents.amber};
             }},
            {.title = "Total acheté",
             .text = [](const Client& client) { return formatMoney(client.total); },
             .isAmount = true},
            {.title = "",
             .cell = [](const Client&) -> View {
                 // The client is ignored because the actions do nothing. A small button and an
                 // icon button have to fit with a gap of 8 in the 132 given to this column, so a
                 // longer label needs a larger width.
                 return Row{
                     .gap = 8,
                     .children = {
                         AppButton{.label = "Régler",
                                   .look = ButtonLook::Outline,
                                   .size = ButtonSize::Small,
                                   .icon = "banknote",
                                   .onTap = nothing},
                         IconOnlyButton{
                             .icon = "ellipsis", .label = "Actions", .size = ButtonSize::Small, .onTap = nothing}}};
             },
             .width = 132}};
        // Made once and copied into the first row each time rows() runs.
        const View avatar = InitialsAvatar{"Awa Diop"};
        // Called twice, for the cards and for the first tile group, so that both show identical
        // content in two settings. It captures by reference, which holds only because both calls
        // happen before build() returns; do not store it in a view. The three rows differ on
        // purpose: the first has an avatar and a tap action, the second a button at its end and no
        // tap action, the third is cancelled and leaves its badge without a colour.
        const auto rows = [&]() -> std::vector<View> {
            return {RecordListRow{.title = "Awa Diop",
                                  .subtitle = "On vous doit - échéance 3 mars 2026",
                                  .amount = formatMoney(75'000),
                                  .badge = "En retard",
                                  .badgeColor = theme.destructive,
                                  .leading = avatar,
                                  .onTap = nothing},
                    RecordListRow{.title = longName,
                                  .subtitle = "Vous devez",
                                  .amount = formatMoney(12'345'678'900),
                                  .amountColor = theme.destructive,
                                  .badge = "Partielle",
                                  .badgeColor = theme.accents.amber,
                                  .trailing = AppButton{.label = "Régler",
                                                        .look = ButtonLook::Outline,
                                                        .size = ButtonSize::Small,
                                                        .onTap = nothing}},
                    RecordListRow{.title = "Cheikh Ndiaye",
                                  .subtitle = "Vente 1042",
                                  .amount = formatMoney(12'000),
                                  .isCancelled = true,
                                  .badge = "Annulée",
                                  .onTap = nothing}};
        };
        // The figures are written by hand and do not add up with each other: the net position
        // reads -875,000, although the two beside it would give 12,345,228,900. It is there to
        // show a negative amount. The table receives a shared pointer to its own copy of the
        // clients, so the rows outlive the local vector. In the SimpleTable, headings, shares and
        // cells go together by position: four headings, the four shares 3, 1, 2, 2, and four cells
        // in each row, so a new column has to be added in all of them.
        return ScrollPage{
            .header = PageHeader{"Dettes et créances",
                                 "Suivi dans les deux sens : le solde entre les deux dit où en est votre trésorerie.",
                                 {},
                                 {AppButton{.label = "Nouvelle dette", .icon = "plus", .onTap = nothing}}},
            .sections = {
                FigureStrip{{{"On vous doit", formatMoney(12'345'678'900), "12 ouverte(s)", FigureTone::Positif},
                             {"Vous devez", formatMoney(450'000), "2 ouverte(s)", FigureTone::Alerte},
                             {"Position nette", formatMoney(-875'000), "Créances moins dettes", FigureTone::Negatif}},
                            "Calculé sur les dettes chargées."},
                DataTableView<Client>{columns, std::make_shared<const std::vector<Client>>(clients),
                                      [](const Client&) {}},
                LoadMoreFooter{.isLoading = true},
                FigureTilesRow{{{"Total acheté", formatMoneyCompact(1'250'000), "", FigureTone::Accent},
                                {"Vous doit", formatMoneyCompact(75'000), "2 dette(s)", FigureTone::Negatif},
                                {.label = "Dernière visite", .value = "il y a 3 j", .icon = "clock"}}},
                SummaryTiles{{.chiffreAffaires = 12'350'000,
                              .benefice = 1'250'000,
                              .nombreVentes = 42,
                              .montantEncaisse = 9'150'000,
                              .creances = 12'345'678'900,
                              .dettes = 450'000,
                              .nombreCreances = 12,
                              .nombreDettes = 2,
                              .unitesEnStock = 1'250,
                              .valeurStock = 86'400'000}},
                ResponsiveColumns{.children = {Section{"Cartes", rows()},
                                               Section{"Liste",
                                                       {TileGroup{.tiles = rows()},
                                                        TileGroup{.dividers = Dividers::Indented,
                                                                  .tiles = {ActionTile{.icon = "user",
                                                                                       .title = "Profil",
                                                                                       .subtitle = "Nom, photo, ville",
                                                                                       .hasChevron = true,
                                                                                       .onTap = nothing},
                                                                            ActionTile{.icon = "calendar",
                                                                                       .title = "Échéance",
                                                                                       .value = "3 mars 2026",
                                                                                       .hasChevron = true,
                                                                                       .onTap = nothing},
                                                                            ActionTile{.icon = "log-out",
                                                                                       .title = "Se déconnecter",
                                                                                       .isDestructive = true,
                                                                                       .onTap = nothing}}}}}}},
                ResponsiveColumns{
                    .shares = {2, 1},
                    .haveEqualHeights = true,
                    .children = {BorderedCard{.title = "Meilleurs modèles",
                                              .subtitle = "Ces trente derniers jours",
                                              .trailing = IconOnlyButton{.icon = "ellipsis",
                                                                         .label = "Actions",
                                                                         .size = ButtonSize::Small,
                                                                         .onTap = nothing},
                                              .child = SimpleTable{{"Modèle", "Unités", "CA", "Bénéfice"},
                                                                   {3, 1, 2, 2},
                                                                   {{"Kalyo K15 128 Go", "12",
                                                                     formatMoney(12'345'678'900), formatMoney(96'000)},
                                                                    {"Nimba N13", "7", formatMoney(455'000),
                                                                     formatMoney(35'000)}},
                                                                   "Aucune vente"}},
                                 BorderedCard{.borderColor = theme.accent,
                                              .isHighlighted = true,
                                              .onTap = nothing,
                                              .child = RowContent{"Boutique Touba", "Ma boutique",
                                                                  Icon{"check", 18, theme.accent}}}}},
                PagerBar{.page = 2,
                         .pageCount = 5,
                         .error = "La suite n’a pas pu être chargée.",
                         .onNext = nothing,
                         .onRetry = nothing},
            }};
    }
};

// Gathers what a list shows when it has no rows to give: nothing recorded, nothing found, a failed
// load, a load in progress. Retry and reset actions are given as nothing, so tapping them leaves
// the page as it is.
struct States {
    View build(Context&) const {
        // Kept in a variable instead of being written in place, because the tinted version below
        // is derived from it.
        MessageState empty{"users",
                           "Aucun client",
                           "Enregistrez vos clients pour retrouver leur numéro et savoir ce qu’ils vous ont acheté.",
                           {AppButton{.label = "Nouveau client", .icon = "plus", .onTap = nothing}}};
        // A full copy, so icon, texts and button are the same and only the frame differs. Set side
        // by side at equal heights, the two can be compared directly; a change of wording above
        // reaches both.
        MessageState tinted = empty;
        tinted.frame = MessageState::Frame::Tinted;
        // The failure parts are shown with and without a message: pageLoadFailure gets an empty
        // one, loadFailure a sentence. LoadMoreFooter appears here with an error and with its
        // closing text; its loading form is on the lists page, so a change to that part calls for
        // looking at both.
        return ScrollPage{
            .header = PageHeader{"États", "Rien, rien trouvé, échec, chargement"},
            .sections = {
                ResponsiveColumns{.haveEqualHeights = true, .children = {empty, tinted}},
                ResponsiveColumns{.haveEqualHeights = true,
                                  .children = {pageLoadFailure({}, nothing), noMatchInTable(nothing)}},
                ResponsiveColumns{.children = {ListSkeleton{3}, Box{.width = 360, .child = ListingGridSkeleton{2}},
                                               ItemPill{{Text{"Kalyo K15"}, Text{"95 000 F"}}, nothing}}},
                ResponsiveColumns{.children = {loadFailure("Le serveur ne répond pas.", nothing),
                                               noMatchInList(nothing), LoadingView{}}},
                DestructiveAlert{"Le reste à payer est de 45 000 F."}, AssistantTypingIndicator{},
                LoadMoreFooter{.error = "La suite n’a pas pu être chargée.", .onRetry = nothing},
                LoadMoreFooter{.endText = "128 ventes au total"}}};
    }
};

// Puts the brand marks, the pictograms and the texts that fold on one page. The sizes and colours
// passed to the marks are meant to differ from one to the next, so that defaults and explicit
// values stand together.
struct Marks {
    View build(Context&) const {
        // The trailing space matters: the text is also used joined to itself, and without the
        // space the last sentence would run into the first. The two literals are one string to the
        // compiler, hence the space at the end of the first as well.
        const QString long_ =
            "Vente de téléphones neufs et d’occasion, accessoires et pièces. Réparation sur place en une heure, "
            "garantie trois mois. Livraison à Dakar, Thiès et Mbour le jour même. ";
        std::vector<View> pictograms;
        // Draws the kinds numbered 0 to 9 by converting the counter. The bound is a plain number,
        // so a kind added after these stays out of the sample until it is raised, and the compiler
        // will not point that out.
        for (int kind = 0; kind < 10; ++kind) pictograms.push_back(PictogramBox{PictogramKind(kind), 44});
        // The pictograms are laid on a dark green box instead of the page's own background.
        // ExpandableText is given the text once and then twice over, to compare two lengths. Both
        // DetailsSection parts have a null child, so what they show here is their labels, and for
        // the second its button form and hint.
        return ScrollPage{
            .header = PageHeader{"Signes", "Marque, dessins, textes qui se plient"},
            .sections = {
                line({BrandLogo{}, BrandLogo{56}, BrandMark{16},
                      BrandMark{.size = 64, .fill = "#FCFCFC", .ink = "#008858"}, BrandLogo3D{0}, BrandLogo3D{0.5},
                      BrandLogo3D{-1}}),
                Box{.padding = 16, .fill = QColor{"#00694a"}, .radius = 12, .child = line(pictograms)},
                ExpandableText{long_}, ExpandableText{long_ + long_},
                DetailsSection{.closedLabel = "Ajouter une note", .openLabel = "Masquer la note", .child = nullptr},
                DetailsSection{.closedLabel = "Plus de détails",
                               .openLabel = "Moins de détails",
                               .isButton = true,
                               .closedHint = "Description, type de SIM, état, options. Tout est facultatif.",
                               .child = nullptr}}};
    }
};

// The names identify the pages, so they have to stay distinct. The lambdas capture nothing and
// build a new page at each call, which means a page that is never asked for costs no layout work.
const Sample samples[]{{"controls", [] { return View{Controls{}}; }},
                       {"lists", [] { return View{Lists{}}; }},
                       {"states", [] { return View{States{}}; }},
                       {"marks", [] { return View{Marks{}}; }}};

}  // namespace
