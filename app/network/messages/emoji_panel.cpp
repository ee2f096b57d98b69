#include "app/network/messages/emoji_panel.h"

#include "app/core/secure_storage.h"
#include "app/kit/theme.h"
#include "app/records/value.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

struct Category {
    const char *name, *icon, *emojis;
};
const Category categories[]{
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

constexpr auto recentKey = "tolvi_emojis_recents";
constexpr int mostRecent = 16, recent = -1;

const Loader<QStringList> recentEmojisProvider{[](Ref) -> Task<QStringList> {
    const auto stored = co_await storedTextOrNone(recentKey);
    const auto emojis = stored ? tryParseJson(stored->toUtf8()) : std::nullopt;
    co_return emojis ? textsIn(*emojis) : QStringList{};
}};

void remember(const Providers& providers, const QString& emoji) {
    const auto* known = providers.known(recentEmojisProvider);
    QStringList emojis = known && known->hasData() ? **known : QStringList{};
    emojis.removeAll(emoji);
    emojis.prepend(emoji);
    emojis = emojis.mid(0, mostRecent);
    keepText(recentKey, QString::fromUtf8(writeJson(emojis)));
    providers.setData(recentEmojisProvider, emojis);
}

}  // namespace

class EmojiPanel::State final : public ViewState<EmojiPanel> {
    void choose(int category) {
        chosen_ = category;
        rebuild();
    }

    View tab(int category, const QString& name, const View& mark, bool isShown, const Theme& theme) {
        return Expanded{Box{.border = {isShown ? theme.accent : QColor{Qt::transparent}, 2, Qt::BottomEdge},
                            .child = Tap{.onTap = [this, category] { choose(category); },
                                         .spokenLabel = name,
                                         .role = Role::Tab,
                                         .isSelected = isShown,
                                         .hidesChildText = true,
                                         .tooltip = name,
                                         .child = Box{.height = 40, .child = Placed{.child = mark}}}}};
    }

    View cell(const QString& emoji) {
        const auto pick = [this, emoji] {
            if (!chosen_) chosen_ = shown_;  // what is looked at doesn't change under the pointer
            remember(providers(), emoji);
            callSafely(view().onPick, emoji);
        };
        return Tap{.onTap = pick,
                   .radius = 8,
                   .child = Box{.height = 40, .child = Placed{.child = Text{emoji, {.size = 24}}}}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const auto& known = context.watch(recentEmojisProvider);
        const QStringList recents = known.hasData() ? *known : QStringList{};
        shown_ = chosen_.value_or(recents.isEmpty() ? 0 : recent);

        Row tabs;
        if (!recents.isEmpty())
            tabs.children.push_back(
                tab(recent, "Récents", Icon{"clock", 20, theme.mutedText}, shown_ == recent, theme));
        for (int i = 0; i < int(std::size(categories)); ++i)
            tabs.children.push_back(
                tab(i, categories[i].name, Text{categories[i].icon, {.size = 20}}, shown_ == i, theme));

        const QString title = shown_ == recent ? "Récents" : categories[shown_].name;
        Grid grid{.tileWidth = 40};
        for (const QString& emoji : shown_ == recent ? recents : QString{categories[shown_].emojis}.split(' '))
            grid.children.push_back(cell(emoji));
        const TextStyle titleStyle{.size = theme.text.small, .weight = 600, .color = theme.mutedText};
        return Box{.width = 304,
                   .height = 252,
                   .child = Column{.gap = gap8,
                                   .across = Across::Stretch,
                                   .children = {tabs, Box{.padding = {gap8, 0}, .child = Text{title, titleStyle}},
                                                Expanded{keyed(title, Scroll{.child = grid})}}}};
    }

    std::optional<int> chosen_;
    int shown_ = 0;
};
OpenedPart EmojiPanel::open() { return openState<EmojiPanel>(); }
