/*
 * Shows a switch for the visibility of the user's shop and saves each change at once. A tap stores
 * the choice in wanted_, which overrides the loaded shop until the save and the reload are over.
 * After a failure the switch falls back to what the provider holds, and isInDoubt_ remembers
 * whether the outcome is uncertain.
 */
#include "app/shop/stock/network_visibility.h"

#include "app/core/my_shops.h"
#include "app/core/offline_cache.h"
#include "app/kit/screen.h"
#include "app/kit/toggles.h"
#include "app/network/services/shops.h"

class NetworkVisibilityCard::State : public ViewState<NetworkVisibilityCard> {
    View build(Context& context) override {
        const auto& shop = context.watch(myShopProvider);
        // The card is empty while the shop is not loaded, when the user has none, and when the
        // shop looked at is another one than their own.
        if (!shop.hasData() || !*shop || (*shop)->id != context.watch(currentShopProvider)) return {};
        const Theme& theme = themeOf(context);
        const bool isVisible = wanted_.value_or((*shop)->stockVisible);
        // Doubt is told only while the device is also offline. Once it is online, the text follows
        // the switch again, though isInDoubt_ stays set until the next change.
        const bool isUnknown = isInDoubt_ && context.watch(offlineStateProvider).isOffline;
        const QString meaning = isUnknown ? "On ne sait pas encore si les autres boutiques voient votre stock."
                                : isVisible
                                    ? "Un confrère qui cherche un modèle voit votre nom, jamais la quantité ni le prix."
                                    : "Votre stock reste invisible aux autres boutiques.";
        LabeledSwitchRow toggle{.label = "Stock visible du réseau",
                                .isOn = isVisible,
                                .spokenLabel = "Dire au réseau ce que j’ai en stock"};
        // While a choice is being saved the switch has no handler, so two saves can't overlap. The
        // shop is copied, because the coroutine needs the state that was shown even if the
        // provider changes meanwhile.
        if (!wanted_) toggle.onChanged = [this, shop = **shop](bool isOn) { start(changeVisibility(shop, isOn)); };
        const Text told{meaning, {.size = theme.text.small, .color = theme.mutedText}};
        return BorderedCard{.padding = {gap16, gap8, gap16, gap12},
                            .child = Row{.gap = gap12,
                                         .children = {Icon{isVisible ? "eye" : "eye-off", 18, theme.mutedText},
                                                      Expanded{Column{.children = {toggle, told}}}}}};
    }

    // The switch shows the user's choice until the service has told the new state.
    Task<void> changeVisibility(BoutiqueModel shown, bool isVisible) {
        wanted_ = isVisible;
        isInDoubt_ = false;
        rebuild();
        try {
            BoutiqueModel changed = shown;
            changed.stockVisible = isVisible;
            co_await saveShop(providers(), shown, changed);
            // The reload is awaited before wanted_ is cleared. Otherwise the switch would jump
            // back to the old value until the new one had come.
            co_await providers().load(myShopProvider);
        } catch (const ApiException& failure) {
            isInDoubt_ = failure.isInDoubt;
            if (isShown()) showToast(context(), {.title = failure.message, .isFailure = true});
        }
        // Reached after success and after an ApiException alike, so the switch becomes usable
        // again in both cases.
        wanted_.reset();
        if (isShown()) rebuild();
    }

    std::optional<bool> wanted_;  // the user's choice while it is being saved
    bool isInDoubt_ = false;
};
OpenedPart NetworkVisibilityCard::open() { return openState<NetworkVisibilityCard>(); }
