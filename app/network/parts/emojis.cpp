#include "app/network/parts/emojis.h"

#include "app/kit/popovers.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/text_shaping.h"

namespace {

constexpr double emojiSize = 24;

// clang-format off
constexpr auto quickEmojis = "🔥 ✅ 💯 📱 🆕 ✨ ⭐ 🔋 📦 🚚 💰 💵 🤝 📞 💬 👉 "
                             "⚡ 🎁 ❤️ 👍 🙏 😍 🇸🇳 🕌 🔒 📸 🎧 ⌚ 💻 🔌 🛡️ 🏷️";
// clang-format on

struct QuickEmojis {
    TextControl text;

    View build(Context& context) const {
        constexpr double tileWidth = 36;
        constexpr int columns = 8;
        Grid grid{.columns = columns};
        for (const QString& emoji : emojisHere(context, quickEmojis)) {
            const auto insert = [text = text, emoji] {
                text.insert(emoji);
                text.focus();
            };
            grid.children.push_back(EmojiTile{emoji, closingFirst(context, insert)});
        }
        const View title = Box{.padding = gap8, .child = Text{"Emojis", {.weight = 700}}};
        return Box{.width = columns * tileWidth, .child = Column{.children = {title, grid}}};
    }
};

}  // namespace

QStringList emojisHere(const Context& context, const QString& list) {
    const FontFace& face = fontFace({.size = emojiSize}, context.find<TextDefaults>());
    QStringList emojis = list.split(' ');
    emojis.removeIf([&face](const QString& emoji) { return !canDraw(emoji, face); });
    return emojis;
}

View EmojiTile::build(Context&) const {
    return Tap{.onTap = onTap,
               .radius = 8,
               .child = Box{.height = 40, .child = Aligned{.child = Text{emoji, {.size = emojiSize}}}}};
}

View QuickEmojiButton::build(Context& context) const {
    const auto open = [context, text = text] { showAnchoredPopover(context, "Emojis", QuickEmojis{text}); };
    return FieldButton{"smile", "Insérer un emoji", open};
}
