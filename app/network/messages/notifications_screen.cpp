/*
 * Shows the notifications as rows and, on a tap, marks the tapped one as read and leads to what it
 * concerns. The screen's state draws on two shared providers: the inbox supplies the rows, while
 * the separately loaded unread count serves as a signal that the inbox has gone stale. A tap goes
 * through openNotification, which tries a conversation first, then a path from locationOf, and
 * checks the session's access before moving. Wide and narrow windows differ in their header but
 * share the same list.
 */
#include "app/network/messages/pages.h"

#include "app/core/destinations.h"
#include "app/core/openers.h"
#include "app/core/unread_notifications.h"
#include "app/kit/paging_footer.h"
#include "app/kit/screen.h"
#include "app/network/services/notifications.h"

namespace {

// --- where a notification leads

QString locationOf(const NotificationRecord& notification) {
    // One table serves two kinds of key, the source type and the notification's own type, and the
    // lookup is case-sensitive. A new key must therefore be spelled exactly as the record carries
    // it.
    static const std::map<QString, QString> paths{{"Commande", "/commandes"}, {"Vente", "/ventes"},
                                                  {"Dette", "/dettes"},       {"ArticleStock", "/stock"},
                                                  {"Stock", "/stock"},        {"stock_bas", "/stock"},
                                                  {"stock", "/stock"},        {"dette_echue", "/dettes"},
                                                  {"dette", "/dettes"},       {"nouvel_abonne", "/ma-boutique"}};
    const QString source = notification.sourceType.value_or(QString{});
    // An order with an identifier gets its own page: "Commande" with "42" gives "/commandes/42".
    // Without an identifier it falls through to the table and gives "/commandes".
    if (source == u"Commande" && notification.sourceId) return QString{"/commandes/%1"}.arg(*notification.sourceId);
    // A source type found in the table wins over the notification's type. With no source type and
    // the type "stock_bas", the second key is used and gives "/stock".
    const auto path = paths.find(paths.contains(source) ? source : notification.type);
    // An empty string means that there is no page to open, and openNotification then stops without
    // a message.
    return path == paths.end() ? QString{} : path->second;
}

void openNotification(const Context& page, const NotificationRecord& notification) {
    // The read mark is started and not awaited, so moving to the page doesn't wait for it. It
    // comes before every return below, so a notification is marked even when it leads nowhere or
    // access is refused.
    start(markNotificationRead(page, notification));
    // Conversations are handled before the table is asked, because locationOf has no entry for
    // them and would fall back on the type.
    if (notification.sourceType == u"Conversation" && notification.sourceId)
        return start(openConversation(page, *notification.sourceId, notification.titre));
    const QString location = locationOf(notification);
    if (location.isEmpty()) return;
    const auto& session = page.read(sessionProvider).session;
    if (canAccess(location, session)) return goOrPush(page, location);
    // The session may be absent, so it is tested before its access list. The advice about the
    // employer is added only for a session that has such a list; others get the title alone.
    const bool isMember = session && session->hasAccessList();
    showToast(page, {.title = "Cette page ne vous est pas ouverte.",
                     .description = isMember ? "Votre patron coche vos accès dans Mon équipe." : "",
                     .isFailure = true});
}

// --- how it looks

struct Mark {
    QString icon;
    QColor color;
};

// Unknown types get the "info" icon, so a new type still draws a complete row.
Mark markOf(const QString& type, const Theme& theme) {
    static const std::map<QString, QString> icons{{"commande", "package"},
                                                  {"publication", "megaphone"},
                                                  {"nouvel_abonne", "user-plus"},
                                                  {"message", "mail"},
                                                  {"stock", "boxes"},
                                                  {"stock_bas", "boxes"},
                                                  {"dette", "hand-coins"},
                                                  {"dette_echue", "hand-coins"},
                                                  {"paiement", "banknote"},
                                                  {"vente", "shopping-bag"},
                                                  {"avis", "star"},
                                                  {"avis_demande", "star"},
                                                  {"equipe", "users"}};
    const auto icon = icons.find(type);
    // The warning colour goes by prefix, not by the icon table: "stock", "stock_bas", "dette" and
    // "dette_echue" all turn amber, and so would any later type that starts the same way.
    const bool isWarning = type.startsWith(u"stock") || type.startsWith(u"dette");
    return {icon == icons.end() ? "info" : icon->second, isWarning ? theme.accents.amber : theme.accent};
}

struct NotificationRow {
    NotificationRecord notification;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // These names are bound by position. If the fields of NotificationRecord change order,
        // this line must change with them, or fields of the same type would be swapped without a
        // compile error.
        const auto& [id, title, message, type, sourceType, sourceId, isRead, date] = notification;
        const Corners radius = context.find<RowLayout>().radius;
        const auto [icon, color] = markOf(type, theme);
        const double side = theme.isTouch ? 40 : 32;
        const View mark = Box{.width = side,
                              .height = side,
                              .fill = theme.muted,
                              .radius = theme.controlRadius,
                              .child = Aligned{.child = Icon{icon, theme.isTouch ? 19.0 : 16.0, color}}};
        const QString time = formatRelativeTime(date);
        // A read notification keeps the dot's box and only loses its fill, so the time stays in
        // the same place in both states.
        const View dot = Box{.width = 8, .height = 8, .fill = isRead ? QBrush{} : theme.accent, .radius = 4};
        const View first = Row{
            .gap = gap8,
            .children = {Expanded{Text{title, {.weight = isRead ? 500 : 700, .maxLines = 1}}},
                         Text{time, {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}}, dot}};
        const TextStyle style{.size = theme.text.small,
                              .color = isRead ? theme.mutedText : theme.foreground,
                              .maxLines = theme.isTouch ? 3 : 0};
        const View texts = Column{.gap = 2, .children = {first, message.isEmpty() ? View{} : Text{message, style}}};
        const View content =
            Box{.padding = {gap16, gap12},
                .child = Row{.gap = gap12, .across = Across::Start, .children = {mark, Expanded{texts}}}};
        // The tap handler owns a copy of the record, so it doesn't depend on this row object still
        // existing. The spoken label states in words what the dot, the weight and the tint show
        // only to the eye.
        return Box{.fill = isRead ? QBrush{} : faded(theme.accent, 0.05),
                   .radius = radius,
                   .child = Tap{.onTap = [context, told = notification] { openNotification(context, told); },
                                .spokenLabel = (isRead ? "" : "Non lue. ") + title + ". " + message + ". " + time,
                                .hidesChildText = true,
                                .radius = radius,
                                .child = content}};
    }
};

}  // namespace

class NotificationsScreen::State final : public ViewState<NotificationsScreen> {
    void opened() override {
        // The subscription is kept in a member, so that it lasts as long as this state and not
        // just for this call.
        counting_ = providers().listen([this] { followCount(); }, unreadNotificationsProvider);
    }

    // The number of unread notifications is loaded every minute. When it has changed, the list is loaded again, and all
    // times are brought up to date.
    void followCount() {
        const auto& count = providers().read(unreadNotificationsProvider);
        const auto& inbox = providers().read(inboxProvider, Nothing{});
        // The two numbers are compared only when both are loaded and neither is being renewed.
        // Otherwise an old number could be held against a new one and cause a needless reload.
        const bool areKnown = count.hasData() && !count.isLoading && inbox.hasData() && !inbox.isLoading;
        // With a count of 4 and an inbox that reports 3 unread, the inbox is loaded again. With 3
        // and 3 it is left alone.
        if (areKnown && *count != inbox->page.unread) providers().invalidate(inboxProvider, Nothing{});
        rebuild();
    }

    Task<void> markAllRead() {
        // The guard is a local of the coroutine, so it lasts until the awaited request has ended,
        // whether that succeeds or throws. Without a name it would be destroyed at the end of this
        // line.
        const auto busy = markMeanwhile(isMarking_);
        co_await tellFailure(context(), markAllNotificationsRead(providers()));
    }

    // Builds the content for both layouts: first the loading or failure state, then the empty
    // message, then the rows, with a footer only when there are further pages.
    static View list(const Context& context, const Loaded<Inbox>& inbox) {
        const LoadState state = loadStateOf(inbox, "Vos notifications n’ont pas pu être chargées.");
        // The load state matters only while there is no data. Once rows are there, they stay on
        // show during a reload.
        if (!inbox.hasData()) return whileLoading(state, loadingAgain(context, inboxProvider, Nothing{}));
        if (inbox->all->empty())
            return MessageState{.icon = "bell",
                                .title = "Rien de neuf",
                                .message = "Les commandes reçues, les stocks bas et les dettes échues arrivent ici."};
        TileGroup rows;
        for (const NotificationRecord& each : *inbox->all) rows.tiles.push_back(NotificationRow{each});
        if (!inbox->hasMore()) return PageBody{rows};
        // The same action serves the footer and the page body. It is static code without a state
        // object, so the context is captured by value.
        const auto more = [context] { ::start(loadMore(context, inboxProvider, {})); };
        const LoadMoreFooter footer{inbox->isLoadingMore, inbox->loadMoreError, {}, more};
        // The page body gets the action on condition that the last attempt left no error. After a
        // failure the footer still has it, so the user can ask again there.
        return PageBody{Column{.gap = gap16, .children = {rows, footer}},
                        actionIf(inbox->loadMoreError.isEmpty(), more)};
    }

    View build(Context& context) override {
        const auto& inbox = context.watch(inboxProvider, Nothing{});
        const std::function<void()> markAll = [this] { start(markAllRead()); };
        // Without data the answer is false before the inbox is dereferenced, and the button to
        // mark everything stays hidden.
        const bool hasUnread = inbox.hasData() && inbox->page.unread > 0;
        const char* title = "Notifications";
        if (isWideLayout(context)) {
            const View all = AppButton{.label = "Tout marquer lu",
                                       .look = ButtonLook::Ghost,
                                       .icon = "check-check",
                                       .isBusy = isMarking_,
                                       .onTap = markAll};
            return HeaderPage{.header = PageHeader{.title = title, .actions = {hasUnread ? all : View{}}},
                              .body = list(context, inbox),
                              .maxWidth = widestPage};
        }
        const View all = IconOnlyButton{
            .icon = "check-check", .label = "Tout marquer comme lu", .isBusy = isMarking_, .onTap = markAll};
        const ScreenTopBar bar{
            .title = title, .onBack = [context] { popOrGoDashboard(context); }, .actions = {hasUnread ? all : View{}}};
        return Column{.children = {bar, Expanded{list(context, inbox)}}};
    }

    Subscription counting_;
    bool isMarking_ = false;
};
OpenedPart NotificationsScreen::open() { return openState<NotificationsScreen>(); }
