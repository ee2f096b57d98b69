#include "app/network/messages/message_composer.h"

#include <QFileInfo>

#include "app/core/user_changes.h"
#include "app/kit/buttons.h"
#include "app/kit/chips.h"
#include "app/kit/message_state.h"
#include "app/kit/photo_picker.h"
#include "app/kit/popovers.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/network/messages/conversation_menu.h"
#include "app/network/messages/emoji_panel.h"
#include "app/network/messages/voice_note_capture.h"
#include "app/network/services/conversations.h"
#include "engine/channels/channel_names.h"
#include "engine/views/layout.h"

namespace {

constexpr int photoWidth = 1600;

// --- what is being written

struct Draft {
    QString text;
    DateTime begun = now();
    bool isSending = false;
    QString failure;                              // why the last attempt failed
    std::shared_ptr<const FormPart> unsent = {};  // the file of the last attempt, when it failed

    bool isEmpty() const { return text.isEmpty() && !isSending && failure.isEmpty() && !unsent; }
    bool operator==(const Draft&) const = default;
};

// The drafts of one user, by conversation.
using Drafts = std::map<qint64, Draft>;
const Provider<Drafts> draftsProvider{[](Ref& ref) {
    ref.watch(userChangesProvider);
    return Drafts{};
}};

Draft draftAt(const Providers& providers, qint64 conversation) {
    const Drafts& drafts = providers.read(draftsProvider);
    const auto known = drafts.find(conversation);
    return known == drafts.end() ? Draft{} : known->second;
}

void keep(const Providers& providers, qint64 conversation, const Draft& draft) {
    Drafts drafts = providers.read(draftsProvider);
    if (draft.isEmpty())
        drafts.erase(conversation);
    else
        drafts[conversation] = draft;
    providers.set(draftsProvider, std::move(drafts));
}

struct Sending {
    QString text;
    std::shared_ptr<const FormPart> file;
    QString typed;  // this text leaves the field once it is sent
};

// The user may go on typing or leave the conversation while this is sent.
Task<bool> send(Providers providers, qint64 conversation, Sending sending) {
    Draft draft = draftAt(providers, conversation);
    if (draft.isSending) {  // a file that was chosen or recorded while another one is sent waits for its turn
        if (sending.file) draft.unsent = sending.file;
        keep(providers, conversation, draft);
        co_return false;
    }
    draft.isSending = true;
    draft.failure.clear();
    keep(providers, conversation, draft);
    const auto file = sending.file ? std::optional{*sending.file} : std::nullopt;
    const int user = providers.read(userChangesProvider);
    QString failure;
    try {
        co_await sendMessage(providers, conversation, {sending.text, file, draft.begun});
    } catch (...) {
        failure = failureMessage(std::current_exception(), "L’envoi a échoué. Réessayez.");
    }
    if (providers.read(userChangesProvider) != user) co_return false;
    draft = draftAt(providers, conversation);
    draft.isSending = false;
    draft.failure = failure;
    if (!draft.unsent || draft.unsent == sending.file) draft.unsent = failure.isEmpty() ? nullptr : sending.file;
    if (failure.isEmpty()) {
        draft.begun = now();
        if (draft.text.startsWith(sending.typed)) draft.text.remove(0, sending.typed.size());
    }
    keep(providers, conversation, draft);
    co_return failure.isEmpty();
}

QString nameOf(const FormPart& file) {
    return file.contentType.startsWith(u"audio/") ? QString{"Vocal"} : file.fileName;
}

// --- documents

QString contentTypeOf(const QString& fileName) {
    const QString extension = QFileInfo{fileName}.suffix().toLower();
    if (extension == u"pdf") return "application/pdf";
    return extension == u"png" || extension == u"webp" ? "image/" + extension : QString{"image/jpeg"};
}

std::optional<FormPart> readDocument(const QString& path) {
    QFile file{path};
    if (!file.open(QFile::ReadOnly)) return std::nullopt;
    const QString name = QFileInfo{path}.fileName();
    return FormPart{.fileName = name, .bytes = file.readAll(), .contentType = contentTypeOf(name)};
}

// Gives nothing when the user changes their mind, and tells when a file can't be read.
Task<std::optional<FormPart>> chooseDocument(Context from) {
    const Json documents = {{"name", "Documents"}, {"extensions", {"pdf", "jpg", "jpeg", "png", "webp"}}};
    const Json question = {{"title", "Choisir un document"}, {"filters", Json::array({documents})}, {"several", false}};
    std::optional<FormPart> document;
    QString failure;
    try {
        for (const Json& chosen : co_await ask(filesChannel, "open", question)) {
            const QString path = chosen.get<QString>();
            const std::function<std::optional<FormPart>()> read = [path] { return readDocument(path); };
            document = co_await offLoop(read);
            if (!document) failure = "« " + QFileInfo{path}.fileName() + " » ne peut pas être lu.";
        }
    } catch (const ChannelFailure&) {
        failure = "Les fichiers de cet ordinateur ne peuvent pas être ouverts.";
    }
    if (!failure.isEmpty()) showToast(from, {.title = failure, .isFailure = true});
    co_return document;
}

struct AttachButton {
    std::vector<Action> ways;
    bool isEnabled;
    View build(Context& context) const {
        const auto open = [context, ways = ways] { showWays(context, "Joindre un fichier", {ways}, {0, 0}, {0, 1}); };
        return IconOnlyButton{.icon = "paperclip", .label = "Joindre un fichier", .onTap = actionIf(isEnabled, open)};
    }
};

struct EmojiButton {
    std::function<void(const QString& emoji)> onPick;
    View build(Context& context) const {
        const auto open = [context, onPick = onPick] {
            showAnchoredPopover(context, "Emojis", EmojiPanel{onPick}, {0, 0}, {0, 1});
        };
        return IconOnlyButton{.icon = "smile", .label = "Emojis", .onTap = open};
    }
};

}  // namespace

class MessageComposer::State final : public ViewState<MessageComposer> {
    void opened() override {
        text_.setText(draft().text);
        drafts_ = providers().listen([this] { follow(); }, draftsProvider);
    }

    Draft draft() const { return draftAt(providers(), view().conversation); }
    void follow() {
        if (const QString text = draft().text; text != text_.text()) text_.setText(text);
        rebuild();
    }
    void typed(const QString& text) {
        Draft draft = this->draft();
        draft.text = text;
        keep(providers(), view().conversation, draft);
    }

    void insert(const QString& emoji) {
        text_.insert(emoji);
        typed(text_.text());
    }

    bool isFirst() const {
        const auto& thread = providers().read(messagesProvider, view().conversation);
        return thread.hasData() && std::ranges::none_of(*thread, &MessageModel::deMoi);
    }

    Task<void> submit(Sending sending) {
        const bool isFirst = this->isFirst();
        const bool isSent = co_await send(providers(), view().conversation, std::move(sending));
        if (isSent && isFirst && isShown()) callSafely(view().onFirstSent);
    }
    void submitText() {
        const QString text = text_.text();
        const auto file = draft().unsent;
        if (file || !text.trimmed().isEmpty()) start(submit({text.trimmed(), file, text}));
        if (isWideLayout(context())) text_.focus();
    }
    Task<void> submitFile(Task<std::optional<FormPart>> choice) {
        const std::optional<FormPart> file = co_await choice;
        if (!file || !isShown()) co_return;
        const QString text = text_.text();
        co_await submit({text.trimmed(), std::make_shared<const FormPart>(*file), text});
    }
    void submitVoice(const QByteArray& file) {
        const FormPart note{.fileName = "vocal.m4a", .bytes = file, .contentType = "audio/mp4"};
        start(submit({.file = std::make_shared<const FormPart>(note)}));
    }
    void dropUnsent() {
        Draft draft = this->draft();
        draft.unsent = nullptr;
        draft.failure.clear();
        draft.begun = now();  // the next file is another message, even if this one has arrived
        keep(providers(), view().conversation, draft);
    }

    std::vector<Action> attachments() {
        return {{.label = "Galerie",
                 .icon = "image",
                 .onTap = [this] { start(submitFile(choosePhoto(context(), photoWidth))); }},
                {.label = "Document",
                 .icon = "file-text",
                 .onTap = [this] { start(submitFile(chooseDocument(context()))); },
                 .subtitle = "PDF : facture, bon de livraison"}};
    }

    View replies(bool isSending) {
        ChipRow row;
        for (const QString& reply : view().quickReplies) {
            const auto send = [this, reply] { start(submit({.text = reply})); };
            row.chips.push_back(
                ChoicePill{.label = reply, .spokenLabel = "Envoyer : " + reply, .onTap = actionIf(!isSending, send)});
        }
        return row.chips.empty() ? View{} : row;
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const Draft draft = this->draft();
        const bool isReady = !draft.isSending && (draft.unsent || !draft.text.trimmed().isEmpty());
        const TextInput input{.field = {.control = text_,
                                        .hint = "Écrire un message",
                                        .onChanged = [this](const QString& text) { typed(text); },
                                        .onSubmitted = [this] { submitText(); },
                                        .takesFocus = isWideLayout(context),
                                        .maxLines = 5}};
        const IconOnlyButton sendButton{.icon = "send-horizontal",
                                        .label = "Envoyer",
                                        .look = ButtonLook::Primary,
                                        .isRound = true,
                                        .isBusy = draft.isSending,
                                        .onTap = actionIf(isReady, [this] { submitText(); })};
        const View line =
            Row{.gap = gap8,
                .across = Across::End,
                .children = {AttachButton{attachments(), !draft.isSending && !draft.unsent},
                             EmojiButton{[this](const QString& emoji) { insert(emoji); }}, Expanded{input}}};
        const View failure = draft.failure.isEmpty() ? View{} : DestructiveAlert{draft.failure};
        const bool isFileLeft = draft.unsent && !draft.isSending;
        const View file = isFileLeft ? RemovableChip{nameOf(*draft.unsent), [this] { dropUnsent(); }} : View{};
        return Box{.padding = {gap12, gap8, gap12 + view().endSpace, gap12},
                   .border = {theme.hairline, 1, Qt::TopEdge},
                   .child = VoiceNoteCapture{.above = {replies(draft.isSending), failure, file},
                                             .writing = line,
                                             .sendButton = isReady || draft.isSending ? View{sendButton} : View{},
                                             .onRecorded = [this](const QByteArray& file) { submitVoice(file); }}};
    }

    TextControl text_;
    Subscription drafts_;
};
OpenedPart MessageComposer::open() { return openState<MessageComposer>(); }
