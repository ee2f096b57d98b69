#include "app/network/messages/pages.h"

#include "app/core/navigation.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/messages/conversation_list.h"
#include "app/network/messages/conversation_screen.h"
#include "app/network/messages/fresh_conversations.h"
#include "app/openers/messages.h"
#include "engine/views/lasting.h"

namespace {

View panel(const Theme& theme, View content) {
    return Box{.padding = 1,
               .fill = theme.card,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .clips = true,
               .child = std::move(content)};
}

View nothingChosen(const Theme& theme) {
    return Placed{.child = Column{.gap = gap8,
                                  .across = Across::Center,
                                  .children = {Icon{"message-square", 32, theme.mutedText},
                                               Text{"Choisissez une conversation.", {.color = theme.mutedText}}}}};
}

View listHead(const ConversationListTitle& title, const Theme& theme) {
    const View texts = Column{
        .children = {Text{title.title, {.weight = 500, .maxLines = 1}},
                     Text{title.subtitle, {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}}}};
    return Box{.padding = {gap16, gap8, gap8, gap8},
               .border = {theme.hairline, 1, Qt::BottomEdge},
               .child = Row{.gap = gap8, .children = {Expanded{texts}, ArchiveButton{}}}};
}

}  // namespace

class MessagingPage::State final : public ViewState<MessagingPage> {
    struct Chosen {
        qint64 id = 0;
        QString name;
    };

    // Measured as a whole, so that a conversation goes on when the window gets wider or narrower.
    View build(Context&) override {
        return FreshConversations{Measured{[this](Context& context, QSizeF room) {
            if (isWideLayout(context)) return sideBySide(context, room.width() - 2 * pageMargin);
            return chosen_.id ? conversationOnly(context) : listOnly(context);
        }}};
    }

    View conversation() {
        return lasting(
            QString::number(chosen_.id),
            ConversationScreen{
                .id = chosen_.id, .title = chosen_.name, .isEmbedded = true, .onLeave = [this] { leave(); }});
    }

    View sideBySide(Context& context, double width) {
        const Theme& theme = themeOf(context);
        const auto choose = [this](qint64 id, const QString& name) { this->choose({id, name}); };
        const View list = Column{.children = {listHead(conversationListTitle(context, "Conversations"), theme),
                                              Expanded{ConversationList{.selected = chosen_.id, .onOpen = choose}}}};
        const View beside = chosen_.id ? conversation() : nothingChosen(theme);
        const Row panels{.gap = gap16,
                         .across = Across::Stretch,
                         .children = {Box{.width = width < 700 ? 276 : 320, .child = panel(theme, list)},
                                      Expanded{panel(theme, beside)}}};
        return HeaderPage{
            .header = PageHeader{"Messagerie", "Vos échanges avec le support Tolvi, gardés au même endroit."},
            .body = Box{.padding = {pageMargin, gap4, pageMargin, pageMargin}, .child = panels}};
    }

    // The conversation that the user leaves may hold something that isn't sent yet, and then asks first.
    void choose(const Chosen& chosen) {
        if (chosen.id == chosen_.id || !mayClose(context(), CloseBy::Back, [this, chosen] { choose(chosen); })) return;
        chosen_ = chosen;
        rebuild();
    }

    void leave() {
        if (!mayClose(context(), CloseBy::Back, [this] { leave(); })) return;
        chosen_ = {};
        rebuild();
    }

    View conversationOnly(Context& context) {
        return Column{.children = {Expanded{conversation()}, Box{.height = context.find<CoveredBelow>().height}}};
    }

    static View listOnly(Context& context) {
        const ConversationListTitle title = conversationListTitle(context, "Messagerie");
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
