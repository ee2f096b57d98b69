/*
 * Takes what the user writes, picks, attaches or records for one conversation and hands it to the
 * unsent messages. The draft kept there is the one that counts: typing writes to it, and a
 * listener brings changes back into the field, so the two stay alike. Sending typed text first
 * empties draft and field, then queues the message; a file is queued by name while its bytes are
 * still being read. The emoji panel returns picks through a callback, keeps the recent ones in
 * storage, and gives way to the field when somebody types.
 */
#include "app/network/messages/message_parts.h"

#include <QApplication>
#include <QFileInfo>

#include "app/core/secure_storage.h"
#include "app/kit/chips.h"
#include "app/kit/photo_picker.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/network/parts/emojis.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"
#include "engine/views/typed_run.h"

namespace {

// Emojis by subject, those picked last before all others. It stays open, so that several can be picked, until somebody
// goes on writing.
struct EmojiPanel {
    std::function<void(const QString& emoji)> onPick;
    class State;
};

constexpr struct {
    const char *name, *icon, *emojis;
} allEmojis[]{
    // clang-format off
    {"Smileys", "😀",
     "😀 😁 😂 🤣 😃 😄 😅 😆 😉 😊 😇 🙂 🙃 😍 🥰 😘 "
     "😋 😎 🤩 🥳 🤔 🤨 😐 😑 🙄 😏 😒 😔 😕 🙁 😢 😭 "
     "😤 😠 😡 🥺 😳 😱 😨 😴 🤤 😷 🤒 🤯 🥶 🥵 🤫 🤗 "
     "🤭 🤝 🙏 💪"},
    {"Gestes", "👍",
     "👍 👎 👌 ✌️ 🤞 🤙 👋 🙌 👏 🙏 🤝 💪 ☝️ 👆 👇 👈 "
     "👉 ✋ 🖐️ 🤚 👊 ✊ 🫶 🤲 ✅ ❌ ⭕ ❓ ❗ ‼️ ⚠️ 🚫"},
    {"Cœurs", "❤️",
     "❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❤️‍🔥 💕 💞 💓 💗 💖 "
     "💘 💝 💯 🔥 ⭐ 🌟 ✨ 🎉 🎊 🎁 🏆 🥇"},
    {"Objets", "📱",
     "📱 📲 ☎️ 📞 💻 ⌨️ 🖥️ 🖱️ 🎧 🔌 🔋 🪫 📸 📷 🎥 ⌚ "
     "📦 📫 🚚 🛵 🚗 ✈️ 🏪 🏬 🔧 🔨 🛠️ 🔩 🔒 🔓 🔑 📋 "
     "📝 🧾 📄 📌 🕐 ⏰ ⏳ 📅"},
    {"Argent", "💰",
     "💰 💵 💴 💶 💷 💸 💳 🪙 🏷️ 🧮 📈 📉 📊 🤑 💎 🛒 "
     "🛍️ 🎯 🤲 🙏 🤝 ✅ ⏱️ 🔔"},
    {"Drapeaux", "🇸🇳",
     "🇸🇳 🇬🇲 🇲🇱 🇬🇳 🇲🇷 🇨🇮 🇬🇼 🇧🇫 🇳🇬 🇬🇭 🇲🇦 🇩🇿 🇹🇳 🇪🇬 🇿🇦 🇰🇪 "
     "🇫🇷 🇪🇸 🇮🇹 🇩🇪 🇬🇧 🇺🇸 🇨🇦 🇧🇷 🇨🇳 🇭🇰 🇦🇪 🇸🇦 🇹🇷 🇮🇳 🇯🇵 🇰🇷"}
    // clang-format on
};

struct Category {
    QString name, icon;
    QStringList emojis;
};

// The emojis that this computer has a picture of.
const std::vector<Category>& categoriesHere(const Context& context) {
    // Worked out at the first call and kept for the whole run. The context is captured by
    // reference, which is fine as the lambda runs at once and isn't kept.
    static const std::vector<Category> here = [&context] {
        std::vector<Category> here;
        for (const auto& [name, icon, emojis] : allEmojis) {
            const QStringList drawn = emojisHere(context, emojis);
            // A subject without a drawable emoji is left out, so an index counts the subjects in
            // this list, not those in allEmojis. If its icon can't be drawn, the first emoji that
            // can stands in.
            if (!drawn.isEmpty()) here.push_back({name, drawn.contains(icon) ? icon : drawn.front(), drawn});
        }
        return here;
    }();
    return here;
}

constexpr auto recentKey = "tolvi_emojis_recents";
// The value of recent marks the tab that is no subject. Being negative, it can't be mistaken for
// an index.
constexpr int mostRecent = 16, recent = -1;

const Loader<QStringList> recentEmojisProvider{[](Ref) -> Task<QStringList> {
    const auto stored = co_await storedTextOrNone(recentKey);
    // Nothing stored, or text that can't be parsed, gives an empty list: damage costs the recent
    // picks, not the panel.
    const auto emojis = stored ? tryParseJson(stored->toUtf8()) : std::nullopt;
    co_return emojis ? textsIn(*emojis) : QStringList{};
}};

Task<void> remember(Providers providers, QString emoji) {
    QStringList emojis = co_await providers.load(recentEmojisProvider);  // the key store may take some time
    // Removed first, so that an emoji stands in the list once: with A, B, C stored, picking C
    // gives C, A, B. A seventeenth different one pushes out the last.
    emojis.removeAll(emoji);
    emojis.prepend(emoji);
    emojis = emojis.mid(0, mostRecent);
    keepText(recentKey, QString::fromUtf8(writeJson(emojis)));
    providers.setData(recentEmojisProvider, emojis);
}

class EmojiPanel::State final : public ViewState<EmojiPanel> {
    // What is typed is for the field, which has the focus once this has closed.
    bool leavesToField(const QKeyEvent& key) {
        // Fetched before the overlay closes, because it is still needed afterwards.
        Stage& stage = context().part()->stage();
        const QWidget* now = stage.focusWidget();
        const bool isOnButton = now && context().part()->holds(*now);
        // Space and Enter press the button that has the focus, so they go to the field only when
        // no button of this panel has it. Letters and Backspace mean nothing here and go to the
        // field wherever the focus is.
        const bool isPress = key.key() == Qt::Key_Space || isEnter(key);
        const bool isForField = isPress ? !isOnButton : isLetter(key) || key.key() == Qt::Key_Backspace;
        if (!isForField) return false;
        closeOverlay(context());
        // The field has the focus again only after the close has taken effect, hence the wait for
        // a frame. Qt's event is gone by then, so a clone is kept; the shared pointer lets the
        // lambda be copied and frees the clone.
        stage.afterFrame([typed = std::shared_ptr<QKeyEvent>{key.clone()}] {
            if (QWidget* field = QApplication::focusWidget()) QCoreApplication::sendEvent(field, typed.get());
        });
        return true;
    }

    void choose(int category) {
        chosen_ = category;
        rebuild();
    }

    View tab(int category, const QString& name, const View& mark, bool isShown, const Theme& theme) {
        // The other tabs have a transparent edge of the same width, so that nothing shifts when
        // another is chosen.
        return Expanded{Box{.border = {isShown ? theme.accent : QColor{Qt::transparent}, 2, Qt::BottomEdge},
                            .child = Tap{.onTap = [this, category] { choose(category); },
                                         .spokenLabel = name,
                                         .role = Role::Tab,
                                         .isSelected = isShown,
                                         .hidesChildText = true,
                                         .tooltip = name,
                                         .child = Box{.height = 40, .child = Aligned{.child = mark}}}}};
    }

    View cell(const QString& emoji) {
        const auto pick = [this, emoji] {
            // Without this, the very first pick would fill the empty recent list, and the panel
            // would jump from the first subject to the recent tab in the next build.
            if (!chosen_) chosen_ = shown_;  // the emojis must not change under the pointer
            start(remember(providers(), emoji));
            callSafely(view().onPick, emoji);
        };
        return EmojiTile{emoji, pick};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const std::vector<Category>& categories = categoriesHere(context);
        // Must come before shown_ is used, as index 0 of an empty list would be out of range.
        if (categories.empty()) return {};
        const auto& known = context.watch(recentEmojisProvider);
        const QStringList recents = known.hasData() ? *known : QStringList{};
        // A choice goes first, then the recent picks if there are any, then the first subject. The
        // result is either recent or a valid index, since the subjects stay the same for the whole
        // run.
        shown_ = chosen_.value_or(recents.isEmpty() ? 0 : recent);

        Row tabs;
        if (!recents.isEmpty())
            tabs.children.push_back(
                tab(recent, "Récents", Icon{"clock", 20, theme.mutedText}, shown_ == recent, theme));
        for (int i = 0; i < int(categories.size()); ++i)
            tabs.children.push_back(
                tab(i, categories[i].name, Text{categories[i].icon, {.size = 20}}, shown_ == i, theme));

        const QString title = shown_ == recent ? QString{"Récents"} : categories[shown_].name;
        Grid grid{.tileWidth = 40};
        for (const QString& emoji : shown_ == recent ? recents : categories[shown_].emojis)
            grid.children.push_back(cell(emoji));
        const TextStyle titleStyle{.size = theme.text.small, .weight = 600, .color = theme.mutedText};
        // The scroll is keyed by the title, so that another tab starts at its top and doesn't take
        // over the place reached in the one before.
        const View panel = Box{.width = 304,
                               .height = 252,
                               .child = Column{.gap = gap8,
                                               .children = {TabGroup{.child = tabs, .isChoice = true},
                                                            Box{.padding = {gap8, 0}, .child = Text{title, titleStyle}},
                                                            Expanded{keyed(title, Scroll{.child = grid})}}}};
        return KeyWatch{[this](const QKeyEvent& key) { return leavesToField(key); }, panel};
    }

    // Unset until a tab or an emoji is picked; so long, the panel decides by the recent picks.
    std::optional<int> chosen_;
    int shown_ = 0;
};

constexpr int photoWidth = 1600;

// --- documents

QString contentTypeOf(const QString& fileName) {
    // Goes by the ending alone, without looking at the bytes: Facture.PDF gives application/pdf,
    // a.webp gives image/webp. Whatever else comes counts as JPEG, which covers both jpg and jpeg.
    const QString extension = QFileInfo{fileName}.suffix().toLower();
    if (extension == u"pdf") return "application/pdf";
    return extension == u"png" || extension == u"webp" ? "image/" + extension : QString{"image/jpeg"};
}

std::optional<FormPart> documentAt(const QString& path) {
    QFile file{path};
    // No value means that the file couldn't be opened. An empty file does open, and gives a part
    // without bytes.
    if (!file.open(QFile::ReadOnly)) return std::nullopt;
    const QString name = QFileInfo{path}.fileName();
    return FormPart{.fileName = name, .bytes = file.readAll(), .contentType = contentTypeOf(name)};
}

// They tell when a file can't be read.
Task<std::optional<FormPart>> readDocument(Context from, QString path) {
    // The file may be large or on a slow disk, so it isn't read on the loop that draws. The lambda
    // holds its own copy of the path and touches no view.
    const std::function<std::optional<FormPart>()> read = [path] { return documentAt(path); };
    const auto document = co_await offLoop(read);
    if (!document)
        showToast(from, {.title = "« " + QFileInfo{path}.fileName() + " » ne peut pas être lu.", .isFailure = true});
    co_return document;
}
Task<std::optional<FormPart>> readPhoto(Context from, QString path) {
    const std::vector<FormPart> photos = co_await readPhotos(from, Json::array({path}), 1, photoWidth);
    // One path goes in, so the first photo is the answer. No photo becomes no value, the same sign
    // that readDocument gives, so submitFile can take either reader.
    co_return photos.empty() ? std::nullopt : std::optional{photos.front()};
}

Task<Json> chooseDocument(Context from) {
    // These endings belong together with contentTypeOf: one added here without a case there would
    // be sent as image/jpeg.
    const Json documents = {{"name", "Documents"}, {"extensions", {"pdf", "jpg", "jpeg", "png", "webp"}}};
    return chooseFiles(from, {{"kind", "documents"},
                              {"title", "Choisir un document"},
                              {"filters", Json::array({documents})},
                              {"several", false}});
}

struct AttachButton {
    std::vector<Action> actions;
    View build(Context& context) const {
        const auto open = [context, actions = actions] {
            showActions(context, "Joindre un fichier", {actions}, {0, 0}, {0, 1});
        };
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
        // What was left unsent in this conversation is back in the field before listening starts.
        text_.setText(draft());
        unsent_ = providers().listen([this] { followDraft(); }, unsentProvider);
    }

    QString draft() const { return unsentIn(providers().read(unsentProvider), view().conversation).draft; }
    void followDraft() {
        // Typing changes the draft, which leads back here with the same text; setting it again
        // could disturb the caret. The rebuild comes either way, because the send button depends
        // on the draft.
        if (const QString text = draft(); text != text_.text()) text_.setText(text);
        rebuild();
    }
    void typed(const QString& text) { keepDraft(providers(), view().conversation, text); }

    void insert(const QString& emoji) {
        text_.insert(emoji);
        // The draft must learn of the emoji too. If it stayed behind, the next followDraft would
        // put the field back to the text without it.
        typed(text_.text());
        text_.focus();
    }

    void send(const QString& text) { sendInTurn(providers(), view().conversation, text); }
    void send(const QString& text, FormPart file, Task<std::optional<FormPart>> reading) {
        // The part has a name and a type but no bytes yet; those come with the reading.
        start(sendOnceRead(providers(), view().conversation, text, std::move(file), std::move(reading)));
    }
    // The field is free for the next message at once.
    QString takeTyped() {
        // Copied before the draft is emptied, since both field and draft are blank afterwards.
        // Text of blanks alone comes back empty, but the field is cleared all the same.
        const QString text = text_.text().trimmed();
        typed({});
        followDraft();
        return text;
    }
    void submitText() {
        if (const QString text = takeTyped(); !text.isEmpty()) send(text);
        text_.focus();
    }
    using Reader = Task<std::optional<FormPart>> (*)(Context from, QString path);
    Task<void> submitFile(Task<Json> choice, Reader read) {
        const Json paths = co_await choice;
        // No paths means that the user chose nothing. The page may also have been left while the
        // choice was open, and then nothing is sent.
        if (paths.empty() || !isShown()) co_return;
        const QString path = jsonText(paths[0]), name = QFileInfo{path}.fileName();
        // The typed text goes along with the file. It is taken only now, so that giving up the
        // choice leaves it in the field.
        send(takeTyped(), {.fileName = name, .contentType = contentTypeOf(name)}, read(context(), path));
    }

    std::vector<Action> attachments() {
        return {{.label = "Galerie",
                 .icon = "image",
                 .onTap = [this] { start(submitFile(choosePhotoFiles(context()), readPhoto)); }},
                {.label = "Document",
                 .icon = "file-text",
                 .onTap = [this] { start(submitFile(chooseDocument(context()), readDocument)); },
                 .subtitle = "PDF : facture, bon de livraison"}};
    }

    View replies() {
        ChipRow row;
        // A tap sends the reply at once and leaves the draft alone, so half-written text isn't
        // lost.
        for (const QString& reply : view().quickReplies)
            row.chips.push_back(ChoicePill{
                .label = reply, .spokenLabel = "Envoyer : " + reply, .onTap = [this, reply] { send(reply); }});
        return row.chips.empty() ? View{} : row;
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // Trimmed like the text in takeTyped, so the button is there exactly when a tap would send
        // something.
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
                                             .onRecorded = [this](const FormPart& note, auto written) {
                                                 // A voice note goes without text: what has been
                                                 // typed stays in the field for a message of its own.
                                                 send({}, note, std::move(written));
                                             }}};
    }

    // Belongs to the state and not to the view, so that the text outlives each rebuild.
    TextControl text_;
    Subscription unsent_;
};
OpenedPart MessageComposer::open() { return openState<MessageComposer>(); }
