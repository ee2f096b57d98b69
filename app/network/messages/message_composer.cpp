#include "app/network/messages/message_composer.h"

#include <QFileInfo>

#include "app/kit/chips.h"
#include "app/kit/photo_picker.h"
#include "app/kit/popovers.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/network/messages/conversation_menu.h"
#include "app/network/messages/emoji_panel.h"
#include "app/network/messages/voice_note_capture.h"
#include "app/network/services/unsent_messages.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr int photoWidth = 1600;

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
    const Json question = {{"kind", "documents"},
                           {"title", "Choisir un document"},
                           {"filters", Json::array({documents})},
                           {"several", false}};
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
    View build(Context& context) const {
        const auto open = [context, ways = ways] { showWays(context, "Joindre un fichier", {ways}, {0, 0}, {0, 1}); };
        return IconOnlyButton{.icon = "paperclip", .label = "Joindre un fichier", .onTap = open};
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
        text_.setText(draft());
        unsent_ = providers().listen([this] { follow(); }, unsentProvider);
    }

    QString draft() const { return unsentIn(providers().read(unsentProvider), view().conversation).draft; }
    void follow() {
        if (const QString text = draft(); text != text_.text()) text_.setText(text);
        rebuild();
    }
    void typed(const QString& text) { keepDraft(providers(), view().conversation, text); }

    void insert(const QString& emoji) {
        text_.insert(emoji);
        typed(text_.text());
    }

    void send(const QString& text, std::optional<FormPart> file = {}) {
        sendInTurn(providers(), view().conversation, text, std::move(file));
    }
    // The field is free for the next message at once.
    void sendTyped(std::optional<FormPart> file = {}) {
        const QString text = text_.text().trimmed();
        if (text.isEmpty() && !file) return;
        typed({});
        follow();
        send(text, std::move(file));
    }
    void submitText() {
        sendTyped();
        text_.focus();
    }
    Task<void> submitFile(Task<std::optional<FormPart>> choice) {
        const std::optional<FormPart> file = co_await choice;
        if (file && isShown()) sendTyped(file);
    }
    void submitVoice(const QByteArray& file) {
        send({}, FormPart{.fileName = "vocal.m4a", .bytes = file, .contentType = "audio/mp4"});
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

    View replies() {
        ChipRow row;
        for (const QString& reply : view().quickReplies)
            row.chips.push_back(ChoicePill{
                .label = reply, .spokenLabel = "Envoyer : " + reply, .onTap = [this, reply] { send(reply); }});
        return row.chips.empty() ? View{} : row;
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const bool isWritten = !draft().trimmed().isEmpty();
        const TextInput input{.field = {.control = text_,
                                        .hint = "Écrire un message",
                                        .onChanged = [this](const QString& text) { typed(text); },
                                        .onSubmitted = [this] { submitText(); },
                                        .takesFocus = true,
                                        .maxLines = 5}};
        const IconOnlyButton sendButton{.icon = "send-horizontal",
                                        .label = "Envoyer",
                                        .look = ButtonLook::Primary,
                                        .isRound = true,
                                        .onTap = [this] { submitText(); }};
        const View line =
            Row{.gap = gap8,
                .across = Across::End,
                .children = {AttachButton{attachments()}, EmojiButton{[this](const QString& emoji) { insert(emoji); }},
                             Expanded{input}}};
        return Box{.padding = {gap12, gap8, gap12 + view().endSpace, gap12},
                   .border = {theme.hairline, 1, Qt::TopEdge},
                   .child = VoiceNoteCapture{.above = {replies()},
                                             .writing = line,
                                             .sendButton = isWritten ? View{sendButton} : View{},
                                             .onRecorded = [this](const QByteArray& file) { submitVoice(file); }}};
    }

    TextControl text_;
    Subscription unsent_;
};
OpenedPart MessageComposer::open() { return openState<MessageComposer>(); }
