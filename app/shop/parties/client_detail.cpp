#include "app/shop/parties/client_detail.h"

#include "app/core/openers.h"
#include "app/core/phone_numbers.h"
#include "app/kit/avatars.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/figures.h"
#include "app/kit/screen.h"
#include "app/shop/parties/debt_detail.h"
#include "app/shop/parties/debt_settlement.h"
#include "app/shop/parties/pages.h"
#include "app/shop/parts/sale_row.h"
#include "app/shop/services/clients.h"

namespace {

Task<void> editClient(Context from, ClientModel client) { co_await showClientEditForm(from, client); }

Task<void> noteDebt(Context from, ClientModel client) { co_await pushPage<bool>(from, NewDebtForm{client}); }

struct ClientIdentityCard {
    ClientModel client;

    View build(Context& context) const {
        const QString phone = client.telephone.value_or("");
        const auto call = [context, name = client.nom, phone] { start(showContactSheet(context, name, phone)); };
        const View callButton = phone.trimmed().isEmpty() ? View{}
                                                          : IconOnlyButton{.icon = "phone",
                                                                           .label = "Appeler " + client.nom,
                                                                           .look = ButtonLook::Secondary,
                                                                           .isRound = true,
                                                                           .onTap = call};
        return SubjectCard{.leading = InitialsAvatar{.name = client.nom},
                           .title = client.nom,
                           .facts = {formatPhone(phone), client.adresse.value_or(""), client.ville.value_or(""),
                                     client.email.value_or("")},
                           .otherwise = "Aucune coordonnée",
                           .trailing = callButton};
    }
};

struct ClientDebtRow {
    DetteModel debt;
    std::function<void()> onSettle, onOpen;  // absent when this user may not see the accounts

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const View button = !onSettle ? View{}
                                      : AppButton{.label = settlingLabel(debt),
                                                  .look = ButtonLook::Outline,
                                                  .size = ButtonSize::Small,
                                                  .onTap = onSettle};
        return RecordListRow{
            .title = debt.dueDate() ? "Échéance " + formatDateDayMonthYear(debt.dueDate()) : "Sans échéance",
            .subtitle = debt.notes.value_or(""),
            .amount = formatMoney(debt.resteAPayer),
            .amountColor = theme.destructive,
            .badge = debt.statusLabel(),
            .badgeColor = debt.echue ? theme.destructive : theme.accents.amber,
            .trailing = button,
            .onTap = onOpen};
    }
};

View section(const Context& context, const SectionTitleRow& title, std::vector<View> rows, const char* emptyText) {
    const View content = rows.empty() ? View{Text{emptyText, {.color = themeOf(context).mutedText}}}
                                      : TileGroup{.tiles = std::move(rows)};
    return PageSection{title, content};
}

View editButton(const Context& page, const ClientModel& client, bool isWide) {
    return AppButton{
        .label = "Modifier", .look = ButtonLook::Outline, .icon = "pencil", .isWide = isWide, .onTap = [page, client] {
            start(editClient(page, client));
        }};
}

View debts(Context& page, const ClientDetail& file) {
    const auto& session = page.watch(sessionProvider).session;
    const bool keepsAccounts = session && session->hasModuleAccess("caisse");
    std::vector<View> rows;
    for (const DetteModel& debt : file.dettes) {
        const std::function<void()> settle = [page, debt] { start(recordPaymentFlow(page, debt)); };
        const std::function<void()> open = [page, debt] { start(openDebtActions(page, debt)); };
        rows.push_back(
            keyed(quint64(debt.id), keepsAccounts ? ClientDebtRow{debt, settle, open} : ClientDebtRow{debt}));
    }
    SectionTitleRow title{.title = "Dettes en cours", .linkLabel = "Noter"};
    if (keepsAccounts) title.onLink = [page, client = file.client] { start(noteDebt(page, client)); };
    return section(page, title, std::move(rows), "Rien en cours : ce client ne vous doit rien.");
}

View sales(const Context& page, const ClientDetail& file) {
    std::vector<View> rows;
    for (const VenteModel& sale : file.ventes)
        rows.push_back(
            keyed(quint64(sale.id), SaleRow{.sale = sale, .isInClientFile = true, .onTap = [page, id = sale.id] {
                                                start(openSaleDetail(page, id));
                                            }}));
    return section(page, {.title = "Achats"}, std::move(rows), "Ce client n’a encore rien acheté.");
}

RecordFigures figures(const ClientDetail& file) {
    const auto lastVisit = file.ventes.empty() ? std::nullopt : file.ventes.front().saleDate();
    return {{{.label = "Total acheté", .value = formatMoney(file.client.totalAchete), .tone = FigureTone::Accent},
             {.label = "Vous doit",
              .value = formatMoney(file.totalDu),
              .caption = QString{"%1 dette(s)"}.arg(file.dettes.size()),
              .tone = file.totalDu > 0 ? FigureTone::Alerte : FigureTone::Neutre},
             {.label = "Dernière visite", .value = formatRelativeTime(lastVisit)}}};
}

struct ClientDetailScreen {
    qint64 id;
    std::optional<ClientModel> known;

    View build(Context& context) const {
        const auto& file = context.watch(clientDetailProvider, id);
        if (!file.hasData())
            return recordWhileLoading(context, known ? known->nom : "Client", "La fiche n’a pas pu être chargée.",
                                      clientDetailProvider, id);
        const bool isWide = isWideLayout(context);
        const View edit = editButton(context, file->client, !isWide);
        return RecordPage{.title = file->client.nom,
                          .actions = {edit},
                          .summary = {ClientIdentityCard{file->client}, isWide ? View{} : edit, figures(*file)},
                          .sections = {debts(context, *file), sales(context, *file)}};
    }
};

Task<void> openPage(Context from, ClientDetailScreen screen) { co_await pushPage(from, screen); }

}  // namespace

void openClientDetail(const Context& from, qint64 id, std::optional<ClientModel> known) {
    from.providers().invalidate(clientDetailProvider, id);
    start(openPage(from, {id, std::move(known)}));
}
