/*
 * Shows emojis in a grid under tabs: the recent ones if there are any, then the categories of
 * which this computer can draw something. A picked emoji goes to onPick, while remember puts it at
 * the head of the stored recents and publishes the new list through recentEmojisProvider, which
 * the panel watches. The tab on show is an index into categoriesHere, or -1 for the recents.
 */
#include "app/network/messages/emoji_panel.h"

#include "app/core/secure_storage.h"
#include "app/kit/theme.h"
#include "app/network/parts/emojis.h"
#include "app/records/value.h"
#include "engine/views/scroll.h"

namespace {

// Each row has a tab name, the emoji that marks the tab, and its emojis in one string, parted by
// spaces. An emoji may stand in several rows.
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
    // Worked out once, with the context of the first caller, and kept until the program ends. The
    // lambda runs at once, so its reference to the context doesn't outlive the call, and the
    // returned reference stays valid.
    static const std::vector<Category> here = [&context] {
        std::vector<Category> here;
        for (const auto& [name, icon, emojis] : allEmojis) {
            const QStringList drawn = emojisHere(context, emojis);
            // A category with nothing to draw is dropped, so tab indexes count the categories kept
            // here, not the rows of allEmojis. If the mark itself can't be drawn, the first emoji
            // that can takes its place.
            if (!drawn.isEmpty()) here.push_back({name, drawn.contains(icon) ? icon : drawn.front(), drawn});
        }
        return here;
    }();
    return here;
}

constexpr auto recentKey = "tolvi_emojis_recents";
// The value -1 can't be mistaken for a category, as their indexes start at 0.
constexpr int mostRecent = 16, recent = -1;

// Nothing stored, or text that is not valid JSON, gives an empty list, and the panel then has no
// tab for recents.
const Loader<QStringList> recentEmojisProvider{[](Ref) -> Task<QStringList> {
    const auto stored = co_await storedTextOrNone(recentKey);
    const auto emojis = stored ? tryParseJson(stored->toUtf8()) : std::nullopt;
    co_return emojis ? textsIn(*emojis) : QStringList{};
}};

Task<void> remember(Providers providers, QString emoji) {
    QStringList emojis = co_await providers.load(recentEmojisProvider);  // the key store may take some time
    // Removing before prepending keeps each emoji once: picking c from a, b, c gives c, a, b. With
    // 16 kept, a new one pushes out the last.
    emojis.removeAll(emoji);
    emojis.prepend(emoji);
    emojis = emojis.mid(0, mostRecent);
    keepText(recentKey, QString::fromUtf8(writeJson(emojis)));
    // Updates whoever watches the recents without reading the store again.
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
            if (!chosen_) chosen_ = shown_;  // the emojis must not change under the pointer
            start(remember(providers(), emoji));
            callSafely(view().onPick, emoji);
        };
        return EmojiTile{emoji, pick};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const std::vector<Category>& categories = categoriesHere(context);
        // Below, a category is looked up by index, which needs at least one.
        if (categories.empty()) return {};
        const auto& known = context.watch(recentEmojisProvider);
        const QStringList recents = known.hasData() ? *known : QStringList{};
        // Until a tab is chosen, the recents come first if there are any, otherwise category 0.
        // The first pick ever would thus switch to the recents, which is why cell() fixes the
        // shown tab in chosen_ before it starts remember.
        shown_ = chosen_.value_or(recents.isEmpty() ? 0 : recent);

        Row tabs;
        if (!recents.isEmpty())
            tabs.children.push_back(
                tab(recent, "Récents", Icon{"clock", 20, theme.mutedText}, shown_ == recent, theme));
        for (int i = 0; i < int(categories.size()); ++i)
            tabs.children.push_back(
                tab(i, categories[i].name, Text{categories[i].icon, {.size = 20}}, shown_ == i, theme));

        // Also the key of the scroll below, so that the grids of two tabs are told apart.
        const QString title = shown_ == recent ? QString{"Récents"} : categories[shown_].name;
        Grid grid{.tileWidth = 40};
        for (const QString& emoji : shown_ == recent ? recents : categories[shown_].emojis)
            grid.children.push_back(cell(emoji));
        const TextStyle titleStyle{.size = theme.text.small, .weight = 600, .color = theme.mutedText};
        return Box{.width = 304,
                   .height = 252,
                   .child = Column{.gap = gap8,
                                   .children = {tabs, Box{.padding = {gap8, 0}, .child = Text{title, titleStyle}},
                                                Expanded{keyed(title, Scroll{.child = grid})}}}};
    }

    // Empty until a tab is pressed or an emoji picked; from then on new recents no longer change
    // the tab.
    std::optional<int> chosen_;
    // Set by each build and read when an emoji is picked, to know which tab to hold on to.
    int shown_ = 0;
};
OpenedPart EmojiPanel::open() { return openState<EmojiPanel>(); }
