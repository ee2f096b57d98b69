#include "app/admin/tips_screen.h"

#include "app/admin/services/tips.h"
#include "app/admin/tip_form.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/list_page.h"
#include "app/kit/round_button.h"
#include "app/kit/theme.h"

namespace {

using Tips = std::vector<WrittenTip>;

View addButton(const Context& page, const char* label) {
    return AppButton{.label = label, .icon = "plus", .onTap = [page] { start(openTipForm(page, {})); }};
}

View tipRow(const Context& page, const WrittenTip& tip) {
    return RecordListRow{
        .title = tip.titre, .subtitle = tip.texte, .badge = tip.isShown() ? "" : "Masquée", .onTap = [page, tip] {
            start(openTipForm(page, tip));
        }};
}

}  // namespace

View AdminTipsScreen::build(Context& context) const {
    const auto tips = context.watch(writtenTipsProvider);
    const qint64 count = tips.hasData() ? qint64(tips->size()) : 0;
    const auto row = [context, data = tips.data](int index) { return tipRow(context, (*data)[index]); };
    const ListPage page{
        .title = "Le saviez-vous ?",
        .subtitle = "Trois fiches par jour, à tour de rôle.",
        .actions = {isWideLayout(context) && count > 0 ? addButton(context, "Ajouter une fiche") : View{}},
        .source = {.state = loadStateOf(tips, "Les fiches n'ont pas pu être chargées."),
                   .onRetry = [context] { context.providers().invalidate(writtenTipsProvider); },
                   .paging = {.total = count, .loaded = count}},
        .rows = {.count = int(count), .row = row},
        .empty = {.icon = "lightbulb",
                  .title = "Aucune fiche",
                  .message = "Sans fiche, le tableau de bord montre celles livrées avec l'application.",
                  .actions = {addButton(context, "Ajouter")}},
        .countedAs = "fiche"};
    return FloatingActions{page, {{"Ajouter une fiche", "plus", [context] { start(openTipForm(context, {})); }}}};
}
