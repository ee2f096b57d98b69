/*
 * Builds the messaging page in two shapes: the list beside the chosen conversation in a wide
 * layout, and in a narrow one the list, from which a conversation opens as a page of its own. The
 * list puts the support above a scrolled column of the other conversations, and both are drawn as
 * a TalkRow. archivedViewProvider decides which conversations are listed, and the title, the
 * archive button and the list watch it. MessagingPage::State holds the chosen conversation and
 * changes it through choose() and leave(), which first ask whether the open one may be closed.
 */
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/brand_marks.h"
#include "app/kit/loading_effects.h"
#include "app/kit/paging_footer.h"
#include "app/kit/screen.h"
#include "app/network/messages/message_parts.h"
#include "app/network/messages/pages.h"
#include "engine/views/drag.h"
#include "engine/views/lasting.h"
#include "engine/views/tab_stops.h"

namespace {

// The list of conversations: the support, and below it the other professionals.
struct ConversationList {
    qint64 selected = 0;
    std::function<void(qint64 id, const QString& name)> onOpen;
    View build(Context& context) const;
};

// Between the conversations and those put away.
struct ArchiveButton {
    View build(Context& context) const;
};

struct ConversationListTitle {
    QString title, subtitle = {};
};
ConversationListTitle conversationListTitle(Context& context, const ConversationListTitle& usual);

constexpr double portraitSize = 44;

QString dateLabel(const DateTime& time) {
    // Today gives the time, 1 day ago "Hier", 2 to 6 days the weekday, such as "Lundi", and 7 or
    // more the date, since at 7 the weekday would be the same as today's.
    const int days = daysFromToday(time);
    const QDate date = time.toLocal().date();
    if (days == 0) return formatClockTime(time);
    if (days == 1) return "Hier";
    if (days > 6) return date.toString("dd/MM/yyyy");
    const QString day = formatWeekdayFr(date);
    return day.left(1).toUpper() + day.mid(1);
}

struct TalkRow {
    View portrait;
    ConversationModel talk;  // its town and its mark of verification are the partner's
    QString line;            // the last message, or a text instead
    bool hasFailed = false, isSelected = false;
    std::function<void()> onTap = {};
    std::vector<Action> actions = {};

    View build(Context& context) const;
    QString spokenForm() const;
    View firstLine(const Theme& theme) const;
    View lastLine(const Theme& theme) const;

    QColor ground(const Theme& theme) const {
        return isSelected ? tinted(theme.accent, theme.background).fill : theme.background;
    }
    QColor readable(const QColor& ink, const Theme& theme) const {  // this also holds under the pointer
        // The ground is mixed with as much of the foreground as the hover tint has opacity, and
        // the ink is fitted to the result. Fitted to the plain ground, it could lose contrast
        // under the pointer.
        return readableOn(mixed(theme.foreground, ground(theme), theme.tapTints.hovered.alphaF()), ink);
    }
    QColor quiet(const Theme& theme) const { return readable(theme.mutedText, theme); }
};

// Spoken in place of the texts in the row, which build() hides. Parts that don't apply are passed
// empty. 1 unread message gives "1 non lu", 3 give "3 non lus", and 0 gives nothing.
QString TalkRow::spokenForm() const {
    const InterlocuteurModel partner = talk.partner();
    const QString unread = QString{talk.nonLus == 1 ? "%1 non lu" : "%1 non lus"}.arg(talk.nonLus);
    return joinKnown({talk.name(), partner.estVerifie ? "professionnel vérifié" : "",
                      talk.estSupport ? QString{} : partner.shopOrTown(), line,
                      talk.dernierMessageA ? dateLabel(*talk.dernierMessageA) : QString{},
                      talk.nonLus > 0 ? unread : QString{}, talk.epingle ? "épinglée" : ""},
                     ", ");
}

View TalkRow::firstLine(const Theme& theme) const {
    const bool isNew = talk.nonLus > 0;
    const TextStyle timeStyle{.size = theme.text.extraSmall,
                              .weight = isNew ? 600 : 400,
                              .color = isNew ? readable(theme.accent, theme) : quiet(theme),
                              .maxLines = 1};
    const View name = Row{.gap = gap4,
                          .children = {Shrinking{Text{talk.name(), {.weight = isNew ? 600 : 500, .maxLines = 1}}},
                                       talk.partner().estVerifie ? View{VerifiedMark{}} : View{},
                                       talk.epingle ? Icon{"pin", 13, quiet(theme)} : View{}}};
    const View time = talk.dernierMessageA ? View{Text{dateLabel(*talk.dernierMessageA), timeStyle}} : View{};
    return Row{.gap = gap8, .children = {Expanded{name}, time}};
}

View TalkRow::lastLine(const Theme& theme) const {
    const bool isNew = talk.nonLus > 0;
    // A failure outranks new messages, and these outrank the quiet look.
    const QColor ink = hasFailed ? theme.destructive : isNew ? theme.foreground : quiet(theme);
    const TextStyle style{.size = theme.text.small, .weight = isNew ? 500 : 400, .color = ink, .maxLines = 1};
    return Row{.gap = gap8, .children = {Expanded{Text{line, style}}, CountBadge{int(talk.nonLus)}}};
}

View TalkRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString town = talk.estSupport ? QString{} : talk.partner().shopOrTown();
    const TextStyle townStyle{.size = theme.text.extraSmall, .color = quiet(theme), .maxLines = 1};
    const View texts =
        Column{.children = {firstLine(theme), town.isEmpty() ? View{} : Text{town, townStyle}, lastLine(theme)}};
    // The same actions as behind the long press, for those who use the row by speech.
    std::vector<SpokenAction> spoken;
    for (const Action& action : actions) spoken.push_back({action.label, action.onTap});
    // Captures copies, as the menu may open long after this row value is gone.
    const auto openActions = [context, name = talk.name(), actions = actions] {
        showActions(context, name, {actions});
    };
    const View row = Tap{.onTap = onTap,
                         .onLongPress = actionIf(!actions.empty(), openActions),
                         .spokenLabel = spokenForm(),
                         .isSelected = isSelected,
                         .hidesChildText = true,
                         .spokenActions = spoken,
                         .child = Box{.minHeight = 68,
                                      .padding = {gap16, gap8},
                                      .child = Row{.gap = gap12, .children = {portrait, Expanded{texts}}}}};
    // The row has a ground of its own only when selected. SwipedRow therefore lays one beneath it,
    // or the colour behind would show through.
    return Box{.fill = isSelected ? QBrush{ground(theme)} : QBrush{},
               .border = {theme.hairline, 1, Qt::BottomEdge},
               .child = row};
}

// A message that couldn't be sent is told instead of the last one.
void markFailure(Context& context, TalkRow& row) {
    // Has to run after the usual line is set, since it overwrites it. A failed "Bonjour" reads
    // "Non envoyé : Bonjour", and line breaks in the text become spaces.
    const Unsent unsent = unsentIn(context.watch(unsentProvider), row.talk.id);
    const UnsentMessage* failed = unsent.failed();
    if (!failed) return;
    row.line = joinKnown({"Non envoyé", failed->entry.text.simplified()}, " : ");
    row.hasFailed = true;
}

QString lastSaid(const ConversationModel& talk) {
    // simplified() brings a message of several lines onto one. Without a message the title of the
    // publication stands in, and without that a fixed text.
    if (!talk.dernierMessage.isEmpty()) return talk.dernierMessage.simplified();
    return talk.publication ? talk.publication->titre : QString{"Nouvelle discussion"};
}

// A row that can be drawn to the left, which archives the conversation or brings it back.
struct SwipedRow {
    View row;
    Action move;
    class State;
};

class SwipedRow::State final : public ViewState<SwipedRow> {
    void letGo() {
        // A shift to the left is negative. In a row 400 wide, -161 passes the 160 that are needed
        // and -160 doesn't.
        const bool isFar = -shift_ > 0.4 * context().bounds().width();
        // The row goes back in either case. The action comes last, since it may take the
        // conversation out of this list, and the row with it.
        shift_ = 0;
        rebuild();
        if (isFar) view().move.onTap();
    }

    View behind(const Theme& theme) const {
        const View word = Column{.gap = 2,
                                 .along = Along::Center,
                                 .across = Across::Center,
                                 .children = {Icon{view().move.icon, 22, theme.onAccent},
                                              Text{view().move.label, {.weight = 600, .color = theme.onAccent}}}};
        return Pinned{0, 0, 0, 0,
                      Box{.padding = {20, 0},
                          .fill = theme.accent,
                          .child = Row{.along = Along::End, .across = Across::Stretch, .children = {word}}}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // The filled box moves with the row and covers what behind() draws, so the word appears
        // just in the strip that is left free.
        const Layer moved{.shift = {shift_, 0}, .child = Box{.fill = theme.background, .child = view().row}};
        // The offset replaces the shift and isn't added to it, so it has to count from where the
        // drag began. Movement to the right is cut to 0.
        return Drag{.onMove = [this](QPointF offset) { shift_ = std::min(0.0, offset.x()), rebuild(); },
                    .onEnd = [this](QPointF, QPointF) { letGo(); },
                    .child = Stack{{shift_ < 0 ? behind(theme) : View{}, keyed("row", moved)}}};
    }

    double shift_ = 0;
};

View talkRow(Context& context, const ConversationList& list, const ConversationModel& talk) {
    const InterlocuteurModel partner = talk.partner();
    const auto open = [onOpen = list.onOpen, id = talk.id, name = talk.name()] { onOpen(id, name); };
    // Without an id there is nothing to open, pin or archive, so such a row has no actions and
    // can't be swiped.
    const std::vector<Action> actions = talk.id > 0 ? pinAndArchiveActions(context, talk) : std::vector<Action>{};
    // The test for a positive id keeps a row without one from looking selected while list.selected
    // is 0, which means none.
    TalkRow row{
        .portrait = InitialsAvatar{.name = partner.nom, .photo = partner.photo.value_or(""), .size = portraitSize},
        .talk = talk,
        .line = lastSaid(talk),
        .isSelected = talk.id > 0 && talk.id == list.selected,
        .onTap = actionIf(talk.id > 0, open),
        .actions = actions};
    markFailure(context, row);
    // The swipe takes the last action, so pinAndArchiveActions() has to keep the archiving one at
    // the end. Wide layouts do without the swipe and leave the actions to the long press.
    return actions.empty() || isWideLayout(context) ? View{row} : SwipedRow{row, actions.back()};
}

// The row of the support, which everybody may write to. When no conversation with it is listed yet, one is begun.
struct SupportRow {
    ConversationList list;

    View build(Context& context) const {
        const auto& known = context.watch(conversationsProvider, false);
        // Points into the loaded list and is good for this build only. What the row and its
        // callbacks need later is copied.
        const ConversationModel* listed = nullptr;
        if (known.hasData())
            for (const ConversationModel& each : *known->all)
                if (each.estSupport) listed = &each;
        TalkRow row{.portrait = BrandMark{portraitSize},
                    .talk = listed ? *listed : ConversationModel{.estSupport = true},
                    .line = "Connexion au support…"};
        // Until the first load ends it isn't known whether a talk with the support exists, so none
        // is begun yet. If that load fails, the row goes on and asks for one all the same.
        if (!listed && known.isLoading && !known.hasData()) return row;
        if (!listed) beginSupportTalk(context, row);
        // A listed talk and one just begun meet here, both with an id. The lines set by
        // beginSupportTalk() therefore stay visible only when no id came back or the attempt
        // failed.
        if (row.talk.id > 0) {
            row.line = row.talk.dernierMessage.isEmpty() ? QString{"Une question, un souci ? Écrivez-nous ici."}
                                                         : row.talk.dernierMessage.simplified();
            row.onTap = [onOpen = list.onOpen, talk = row.talk] { onOpen(talk.id, talk.name()); };
            row.isSelected = row.talk.id == list.selected;
            markFailure(context, row);
        }
        return row;
    }

    static void beginSupportTalk(Context& context, TalkRow& row) {
        // Watching the provider asks for a talk, so this is called only once the list has shown
        // none. While the answer is awaited, the row keeps the line it came with.
        const auto& begun = context.watch(supportConversationProvider);
        if (begun.hasData()) {
            row.talk.id = begun->value_or(0);
            row.line = "Indisponible pour le moment";
        } else if (begun.hasFailed() && !begun.isLoading) {
            row.line = failureMessage(begun.failure, "Le support n’a pas pu être joint. Réessayez plus tard.");
            row.hasFailed = true;
            row.onTap = loadingAgain(context, supportConversationProvider);
        }
    }
};

void showMore(const Context& context, bool areArchived) {
    start(loadMore(context, conversationsProvider, areArchived));
}

View emptyList(const Context& context, bool areArchived) {
    if (!areArchived)
        return MessageState{.icon = "messages-square",
                            .title = "Aucune conversation",
                            .message = "Une question ? Écrivez au support Tolvi, juste au-dessus."};
    const auto back = [context] { context.providers().set(archivedViewProvider, false); };
    return MessageState{
        .icon = "archive",
        .title = "Aucune archive",
        .message = isWideLayout(context) ? "Les conversations que vous archivez se rangent ici."
                                         : "Glissez une conversation vers la gauche pour la ranger ici.",
        .actions = {AppButton{.label = "Voir les conversations", .look = ButtonLook::Outline, .onTap = back}}};
}

// A view of its own for each row, so that what talkRow() watches, such as the unsent messages,
// goes through the row's context and not the list's.
struct FoundTalk {
    ConversationList list;
    ConversationModel talk;
    View build(Context& context) const { return talkRow(context, list, talk); }
};

View talks(Context& context, const ConversationList& list, bool areArchived) {
    const auto& known = context.watch(conversationsProvider, areArchived);
    const LoadState state = loadStateOf(known, "Les conversations n’ont pas pu être chargées.");
    if (!state.error.isEmpty()) return loadFailure(state.error, [context] { reloadConversations(context); });
    if (state.isLoading) return ListSkeleton{};
    // A copy, as the loaded list is shared and has to keep its support entry, which SupportRow
    // looks for. The pointer lets rows that are built later share this copy.
    const auto shown = std::make_shared<std::vector<ConversationModel>>(*known->all);
    std::erase_if(*shown, [](const ConversationModel& talk) { return talk.estSupport; });
    if (shown->empty()) return emptyList(context, areArchived);
    const LazyColumn rows{.count = int(shown->size()), .usualHeight = 76, .row = [list, shown](int index) {
                              const ConversationModel& talk = (*shown)[index];
                              // Keyed by the conversation, so that a half-drawn swipe stays with
                              // it when the order of the list changes.
                              return keyed(quint64(talk.id), FoundTalk{list, talk});
                          }};
    if (!known->hasMore()) return rows;
    const LoadMoreFooter footer{
        known->isLoadingMore, known->loadMoreError, {}, [context, areArchived] { showMore(context, areArchived); }};
    return Column{.children = {rows, Box{.padding = gap12, .child = footer}}};
}

View ConversationList::build(Context& context) const {
    const bool areArchived = context.watch(archivedViewProvider);
    const View support = areArchived ? View{} : SupportRow{*this};
    const auto& known = context.watch(conversationsProvider, areArchived);
    // After an error, nearing the end asks for nothing more. The footer, which is given the error,
    // offers the next attempt.
    const bool canGrow = known.hasData() && known->hasMore() && known->loadMoreError.isEmpty();
    const Scroll scroll{.onNearEnd = actionIf(canGrow, [=] { showMore(context, areArchived); }),
                        .child = talks(context, *this, areArchived)};
    // The two lists have different keys, so that one doesn't take over how far the other was
    // scrolled.
    const View scrolled = keyed(quint64(areArchived ? 2 : 1), scroll);
    return ArrowRows{Column{.children = {support, Expanded{scrolled}}}};
}

// Flips the shared flag from the value seen in this build. The list and its title follow, as they
// watch it too.
View ArchiveButton::build(Context& context) const {
    const bool areArchived = context.watch(archivedViewProvider);
    return IconOnlyButton{
        .icon = areArchived ? "archive-restore" : "archive",
        .label = areArchived ? "Revenir aux conversations" : "Voir les conversations archivées",
        .onTap = [context, areArchived] { context.providers().set(archivedViewProvider, !areArchived); }};
}

ConversationListTitle conversationListTitle(Context& context, const ConversationListTitle& usual) {
    if (context.watch(archivedViewProvider)) return {"Archivées", "Celles que vous avez rangées à part."};
    return usual;
}

View panel(const Theme& theme, View content) {
    return Box{.padding = 1,
               .fill = theme.card,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .clips = true,
               .child = std::move(content)};
}

View nothingChosen(const Theme& theme) {
    return Aligned{.child = Column{.gap = gap8,
                                   .across = Across::Center,
                                   .children = {Icon{"message-square", 32, theme.mutedText},
                                                Text{"Choisissez une conversation.", {.color = theme.mutedText}}}}};
}

View listHead(const ConversationListTitle& title, const Theme& theme) {
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    const View texts = Column{.children = {Text{title.title, {.weight = 500, .maxLines = 1}},
                                           title.subtitle.isEmpty() ? View{} : Text{title.subtitle, style}}};
    return Box{.height = 56,
               .padding = {gap16, 0, gap8, 0},
               .border = {theme.hairline, 1, Qt::BottomEdge},
               .child = Row{.gap = gap8, .children = {Expanded{texts}, ArchiveButton{}}}};
}

}  // namespace

class MessagingPage::State final : public ViewState<MessagingPage> {
    // An id of 0 means that none is chosen. The name serves as the title until the conversation
    // itself is loaded.
    struct Chosen {
        qint64 id = 0;
        QString name;
    };

    // Measured as a whole, so that a conversation goes on when the window gets wider or narrower.
    View build(Context&) override {
        return FreshConversations{Measured{[this](Context& context, QSizeF room) {
            if (isWideLayout(context)) return sideBySide(context, room);
            return chosen_.id ? conversationOnly(context) : listOnly(context);
        }}};
    }

    View conversation() {
        // Both layouts use this with the id as the name, so that the conversation is recognised
        // when it moves from one to the other. Another id stands for another conversation, with a
        // state of its own.
        return lasting(
            QString::number(chosen_.id),
            ConversationScreen{
                .id = chosen_.id, .title = chosen_.name, .isEmbedded = true, .onLeave = [this] { leave(); }});
    }

    // In a low window the messages have the room of the title, which the bar above says too.
    View sideBySide(Context& context, QSizeF room) {
        // What is left between the margins decides how wide the list is: 699 gives it 276, and 700
        // gives it 320.
        const double width = room.width() - 2 * pageMargin;
        const bool isLow = room.height() < 560;
        const Theme& theme = themeOf(context);
        // The lambda has the same name as the method, hence the this-> inside it.
        const auto choose = [this](qint64 id, const QString& name) { this->choose({id, name}); };
        const View list = Column{
            .children = {listHead(conversationListTitle(context, {isLow ? "Messagerie" : "Conversations"}), theme),
                         Expanded{ConversationList{.selected = chosen_.id, .onOpen = choose}}}};
        const View beside = chosen_.id ? conversation() : nothingChosen(theme);
        const Row panels{.gap = gap16,
                         .across = Across::Stretch,
                         .children = {Box{.width = width < 700 ? 276 : 320, .child = panel(theme, list)},
                                      Expanded{panel(theme, beside)}}};
        if (isLow) return Box{.padding = {pageMargin, gap16}, .fill = theme.background, .child = panels};
        return HeaderPage{.header = PageHeader{"Messagerie", "Vos échanges avec vos confrères et le support Tolvi."},
                          .body = Box{.padding = {pageMargin, gap4, pageMargin, pageMargin}, .child = panels}};
    }

    // The conversation that the user leaves may hold something that isn't sent yet, and then asks first.
    void choose(const Chosen& chosen) {
        // Choosing the open conversation again changes nothing and asks nothing. mayClose() gets
        // the same call to repeat once the user has agreed, and the choice is captured by value
        // because the reference may be gone by then.
        if (chosen.id == chosen_.id || !mayClose(context(), CloseBy::Back, [this, chosen] { choose(chosen); })) return;
        chosen_ = chosen;
        rebuild();
    }

    // Given to the conversation as onLeave. With the id back at 0, build() shows the list in a
    // narrow window and the request to choose one in a wide one.
    void leave() {
        if (!mayClose(context(), CloseBy::Back, [this] { leave(); })) return;
        chosen_ = {};
        rebuild();
    }

    View conversationOnly(Context& context) {
        return Column{.children = {Expanded{conversation()}, Box{.height = context.find<CoveredBelow>().height}}};
    }

    static View listOnly(Context& context) {
        const ConversationListTitle title =
            conversationListTitle(context, {"Messagerie", "Vos confrères et le support Tolvi."});
        // A static method has no state to start the task from, hence the free ::start(). The
        // conversation opens as a page of its own, and chosen_ stays as it is.
        const auto open = [context](qint64 id, const QString& name) { ::start(openConversation(context, id, name)); };
        return Column{.children = {ScreenTopBar{.title = title.title,
                                                .subtitle = title.subtitle,
                                                .onBack = [context] { popOrGoDashboard(context); },
                                                .actions = {ArchiveButton{}}},
                                   Expanded{ConversationList{.onOpen = open}},
                                   Box{.height = context.find<CoveredBelow>().height}}};
    }

    Chosen chosen_;
};
OpenedPart MessagingPage::open() { return openState<MessagingPage>(); }
