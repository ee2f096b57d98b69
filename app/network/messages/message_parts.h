#pragma once

#include "app/kit/actions.h"
#include "app/network/services/unsent_messages.h"
#include "engine/views/scroll.h"

// The parts of the messages' pages.

// One conversation: a page of its own, or a part of the wide messaging page.
struct ConversationScreen {
    qint64 id = 0;
    QString title;  // until it is known who it is with
    bool isEmbedded = false;
    std::function<void()> onLeave = {};  // back, or once it is put away; a page of its own closes
    class State;
    static OpenedPart open();
};

// The messages of a conversation, the newest at the foot, and below them those on their way. What arrives meanwhile is
// shown as soon as the list of conversations tells of it, unless the user reads further up.
struct MessageThread {
    qint64 conversation = 0;
    QString invitation = {};  // while nothing was said
    ScrollControl scroll = {};
    std::function<void()> onFirstSent = {};  // the user's first words there
    class State;
    static OpenedPart open();
};

// One message: what others wrote is shown as it is, whatever it looks like.
struct MessageBubble {
    MessageModel message;
    QByteArray photo = {};  // where it needn't be loaded
    std::function<void()> onDelete = {};
    View build(Context& context) const;
};

// One of the user's own that is on its way, or that hasn't arrived.
struct UnsentBubble {
    UnsentMessage message;
    bool isHeldUp = false;  // by one that has failed, maybe out of sight
    std::function<void()> onRetry, onGiveUp;
    View build(Context& context) const;
};

// The field for a new message, and its buttons. What is typed stays until it is sent, also when the conversation is
// left.
struct MessageComposer {
    qint64 conversation = 0;
    QStringList quickReplies = {};
    double endSpace = 0;  // kept free beside the button that sends
    class State;
    static OpenedPart open();
};

// The line in which one writes or speaks. While a voice is recorded, it shows that instead. The microphone is held
// and let go to send, or tapped to go on by itself.
struct VoiceNoteCapture {
    std::vector<View> above;  // none of it is shown while somebody speaks
    View writing;
    View sendButton;  // instead of the microphone, once something is written
    std::function<void(FormPart note, Task<std::optional<FormPart>> written)> onRecorded;
    class State;
    static OpenedPart open();
};

// --- what can be done with a conversation, and with whom it is

// Once the conversation is loaded: only then it is known how to reach them.
struct ConversationMenuButton {
    qint64 id;
    std::function<void()> onLeave = {};  // see ConversationScreen
    View build(Context& context) const;
};

// Pins a conversation, archives it or brings it back. Whoever does so has finished with it: it is left at once.
std::vector<Action> pinAndArchiveActions(const Context& from, const ConversationModel& conversation,
                                         const std::function<void()>& leave = {});

// A menu at the part that was pressed, with its corners as in `popover`, or a sheet in a narrow window.
void showActions(const Context& button, const QString& title, const std::vector<std::vector<Action>>& groups,
                 QPointF buttonCorner = {1, 1}, QPointF menuCorner = {1, 0});

// Asks whether to add somebody to the client book who isn't in it yet.
Task<void> offerToKeepContact(Context from, InterlocuteurModel partner);

// Around a page that shows messages: looks for new ones when it opens and whenever it comes back up.
struct FreshConversations {
    View child;
    class State;
    static OpenedPart open();
};

// Beside all pages: what others send is soon counted in the menus, and shown where it is looked at. Messages that fail
// are told, and those not sent yet are asked about before their user leaves.
struct NetworkNews {
    View build(Context& context) const;
};
