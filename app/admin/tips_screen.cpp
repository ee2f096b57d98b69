#include "app/admin/pages.h"
#include "app/admin/services/tips.h"
#include "app/admin/tip_form.h"
#include "app/kit/cards.h"
#include "app/kit/list_page.h"
#include "app/kit/theme.h"

namespace {

using Tips = std::vector<WrittenTip>;

View tipRow(const Context& page, const WrittenTip& tip) {
    return RecordListRow{
        .title = tip.titre, .subtitle = tip.texte, .badge = tip.isShown() ? "" : "Masquée", .onTap = [page, tip] {
            start(openTipForm(page, tip));
        }};
}

}  // namespace

View AdminTipsScreen::build(Context& context) const {
    const auto tips = listed(context, writtenTipsProvider, {}, "Les fiches n’ont pas pu être chargées.");
    return ListPage{.title = "Le saviez-vous ?",
                    .subtitle = "Trois fiches par jour, à tour de rôle.",
                    .add = {"Ajouter une fiche", [context] { start(openTipForm(context, {})); }, "Ajouter"},
                    .rows = rowsOf(context, tips, {}, tipRow),
                    .empty = {.icon = "lightbulb",
                              .title = "Aucune fiche",
                              .message = "Sans fiche, le tableau de bord montre celles livrées avec l’application."},
                    .countedAs = "fiche"};
}
