/*
 * Shows one device in a sheet and runs the changes that can be made to it. The state works on its
 * own copy of the device: the sheets opened from here and takeBack() give back a new one, which
 * applyChange() puts in its place. Sending to repair, declaring lost and deleting go through
 * takeOut(), which asks first and closes the card afterwards. A flag shared with openDeviceCard()
 * lets the caller learn of a change even when the card is dismissed without a result.
 */
#include "app/shop/stock/device_card.h"

#include "app/core/destinations.h"
#include "app/core/media_url.h"
#include "app/kit/form_sheet.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/stock/device_sheets.h"
#include "app/shop/stock/stock_detail_views.h"
#include "app/shop/stock/stock_edit_forms.h"

namespace {

struct DeviceCard {
    qint64 stockId;
    ProduitModel product;
    AppareilModel device;
    std::shared_ptr<bool> hasChanged;  // true once the device was changed here
    class State;
};

// A change that takes the device out of the stock.
struct Removal {
    Question question;
    // Has the arguments of deleteDevice, so that a change of status and a deletion can both run
    // through takeOut(). Nothing is returned: takeOut() knows a failure by the exception.
    std::function<Task<void>(Providers providers, qint64 stock, qint64 product, AppareilModel device)> work;
    QString done;
};

// Binds a status code to the arguments that takeOut() passes. The pointer is kept, not a copy of
// the text, so it must outlive the returned function, as a string literal does.
auto settingStatus(const char* status) {
    return [status](Providers providers, qint64 stock, qint64 product, AppareilModel device) {
        return setDeviceStatus(providers, stock, product, device, status);
    };
}

const Removal sendToRepair{
    {.title = "Envoyer en réparation",
     .message = "Il sortira du stock vendable le temps de la réparation. Vous pourrez le faire revenir depuis cette "
                "fiche.",
     .confirmLabel = "Envoyer en SAV"},
    settingStatus("sav"),
    "Appareil envoyé en SAV."};
const Removal declareLost{
    {.title = "Déclarer cet appareil perdu",
     .message = "Il sortira du stock et ne pourra plus être vendu. Son numéro restera dans l’historique.",
     .confirmLabel = "Déclarer perdu",
     .isDestructive = true},
    settingStatus("perdu"),
    "Appareil déclaré perdu."};
const Removal deletion{
    {.title = "Supprimer cet appareil ?",
     .message = "Pour un appareil entré par erreur, ou dont l’achat est annulé. Il sort du stock ; vous pourrez "
                "ressaisir son numéro plus tard.",
     .confirmLabel = "Supprimer",
     .isDestructive = true},
    deleteDevice,
    "Appareil supprimé du stock."};

class DeviceCard::State final : public ViewState<DeviceCard> {
    // The copy is what gets drawn and sent from here on; view().device stays as it was when the
    // card was opened.
    void opened() override { device_ = view().device; }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        return FormSheet{.title = device_.hasImei() ? formatImeiGroups(device_.numeroImei) : "Appareil sans IMEI",
                         .subtitle = formatProductLabel(view().product),
                         .fields = {Column{.gap = gap12, .children = {head(theme), facts(), otherWays(theme)}}},
                         .error = error_,
                         .isSaving = isBusy_,
                         .actions = mainWays()};
    }

    // --- what is known

    View head(const Theme& theme) {
        if (device_.hasImei()) return ImeiCopyBlock{*device_.numeroImei};
        const QColor amber = theme.accents.amber;
        const QString advice =
            "Entré sans numéro. Scannez la boîte ou le tiroir SIM pour le retrouver ensuite à la vente et à la "
            "vérification.";
        return Box{.padding = gap12,
                   .fill = faded(amber, 0.12),
                   .radius = theme.controlRadius,
                   .child = Row{.gap = gap8,
                                .across = Across::Start,
                                .children = {Icon{"triangle-alert", 16, amber}, Expanded{Text{advice}}}}};
    }

    bool seesCost() { return seesMargins(context().watch(sessionProvider)); }

    View facts() {
        // An empty value gives an empty View in place of a label with nothing beside it, so the
        // callers below needn't test each value themselves.
        const auto fact = [](const QString& label, const QString& value) {
            return value.isEmpty() ? View{} : DetailValueRow{label, value};
        };
        const QString battery = device_.batterie ? QString{"%1 %"}.arg(*device_.batterie) : "";
        const View status = Row{.children = {Expanded{Text{"Statut", {.color = themeOf(context()).mutedText}}},
                                             AppBadge{deviceStatusLabel(device_.statut)}}};
        return Column{
            .children = {
                seesCost() ? View{DetailValueRow{"Prix d’achat", formatMoney(device_.prixAchat), true}} : View{},
                fact("Entré le", formatDateDayMonthYear(device_.dateEntree)),
                fact("État", deviceStateText(device_.etat)), fact("Batterie", battery),
                fact("Défauts", device_.defauts.join(", ")), photo(),
                fact("IMEI 2", device_.imeiSecondaire.value_or(QString{})), Box{.padding = {0, gap8}, .child = status},
                fact("Notes", device_.notes.value_or(QString{}))}};
    }

    View photo() {
        const auto address = resolveMediaUrl(device_.photo);
        if (!address) return {};
        // The address is captured by value because the tap comes after this method has returned.
        return Tap{.onTap = [this, address] { start(showGalleryViewer(context(), {*address})); },
                   .spokenLabel = "Agrandir la photo",
                   .tooltip = "Agrandir la photo",
                   .radius = 8,
                   .child = Box{.padding = {0, gap8},
                                .child = AspectRatio{4.0 / 3, NetworkPhoto{.path = *device_.photo, .radius = 8}}}};
    }

    // --- what can be done

    AppButton button(const QString& label, const QString& icon, ButtonLook look, std::function<void()> action) {
        // Passing each action through isBusy_ keeps a second change from starting while takeOut()
        // or takeBack() waits for its answer.
        return {.label = label, .look = look, .icon = icon, .onTap = actionIf(!isBusy_, action)};
    }

    bool maySell() { return canAccess("/ventes", context().watch(sessionProvider).session); }

    std::vector<AppButton> mainWays() {
        // Selling needs both a number and a status with nothing against it. Without a number the
        // sale button is still listed, but in outline and without its action, and the button that
        // asks for the IMEI becomes the primary one. The sale itself isn't made here: the card
        // closes with vente and leaves it to the caller.
        const bool hasNumber = device_.hasImei(), isForSale = hasNumber && whyNotForSale(device_.statut).isEmpty();
        std::vector<AppButton> ways;
        if (maySell())
            ways.push_back(button("Vendre celui-ci", "shopping-cart",
                                  hasNumber ? ButtonLook::Primary : ButtonLook::Outline,
                                  actionIf(isForSale, [this] { closeOverlay(context(), DeviceCardResult::vente); })));
        if (!hasNumber)
            ways.push_back(
                button("Renseigner l’IMEI", "scan-barcode", ButtonLook::Primary, [this] { start(tellNumber()); }));
        return ways;
    }

    View otherWays(const Theme& theme) {
        using enum ButtonLook;
        // The missing number is told before anything about the status. The reason explains why the
        // sale button does nothing, so it is left out for those who don't get that button.
        const QString reason =
            device_.hasImei() ? whyNotForSale(device_.statut) : "Renseignez l’IMEI pour vendre cet appareil précis.";
        const View why = reason.isEmpty() || !maySell()
                             ? View{}
                             : Text{reason, {.size = theme.text.small, .color = theme.mutedText}};
        // The handler copies the Removal and takeOut() takes it by value, so the coroutine owns
        // its texts and its work while it waits, even if the buttons are rebuilt meanwhile.
        const auto remove = [this](const Removal& removal) { return [this, removal] { start(takeOut(removal)); }; };
        // Both are built but one is shown, depending on isKeptAside(): the way back into the
        // stock, or the way out to repair.
        const AppButton repair = button("En SAV", "package-minus", Outline, remove(sendToRepair)),
                        comeBack = button("Remettre en stock", "undo-2", Outline, [this] { start(takeBack()); });
        return Column{
            .gap = gap8,
            .children = {buttonRow({button("Modifier", "pencil", Outline, [this] { start(edit()); }),
                                    button("État", "clipboard-check", Outline, [this] { start(tellState()); })}),
                         buttonRow({button("Réparation", "wrench", Outline, [this] { start(addRepair()); }),
                                    isKeptAside(device_.statut) ? comeBack : repair}),
                         buttonRow({button("Perdu", "circle-x", DestructiveGhost, remove(declareLost)),
                                    button("Supprimer", "trash-2", DestructiveGhost, remove(deletion))}),
                         why}};
    }

    // Takes over the device that a sheet or takeBack() gives back. An empty result, or a device
    // equal to the present copy, ends here, so that no toast announces a change that didn't
    // happen. The copy and the shared flag are updated before the isShown() test; the toast and
    // the redraw come after it because they need the card on screen.
    void applyChange(const std::optional<AppareilModel>& changed, const QString& message) {
        if (!changed || *changed == device_) return;
        *view().hasChanged = true;
        device_ = *changed;
        if (!isShown()) return;
        showToast(context(), {message});
        rebuild();
    }

    Task<void> tellNumber() {
        applyChange(co_await openDeviceNumberSheet(context(), view().stockId, view().product, device_),
                    "Numéro enregistré.");
    }
    Task<void> tellState() {
        applyChange(co_await openDeviceConditionSheet(context(), view().stockId, view().product.id, device_),
                    "État enregistré.");
    }
    Task<void> addRepair() {
        const auto changed = co_await openRepairCostForm(context(), view().stockId, view().product, device_);
        // The message below reads the new cost from the result, so a form left without one has to
        // stop here.
        if (!changed) co_return;
        applyChange(changed, seesCost() ? "Prix de revient : " + formatMoney(changed->prixAchat) : "Réparation notée.");
    }
    Task<void> edit() {
        const auto changed = co_await openDeviceEditForm(context(), view().stockId, view().product, device_);
        applyChange(changed, "Appareil modifié.");
        // Unlike the other sheets, this form ends the card: once it gives a device back, the
        // caller gets modifie.
        if (changed && isShown()) closeOverlay(context(), DeviceCardResult::modifie);
    }

    // Asks, does the work, then closes the card with modifie. When the work fails the card stays
    // open with the message, and its buttons get their actions back.
    Task<void> takeOut(Removal removal) {
        if (!co_await showConfirmDialog(context(), removal.question)) co_return;
        setBusy(true, {});
        QString failure;
        try {
            co_await removal.work(providers(), view().stockId, view().product.id, device_);
            *view().hasChanged = true;
        } catch (const std::exception&) {
            // An empty string stands for success after the try, so the message is kept in a
            // variable that outlives the handler.
            failure = failureMessage(std::current_exception(), "L’appareil n’a pas pu être modifié.");
        }
        setBusy(false, failure);
        if (!failure.isEmpty() || !isShown()) co_return;
        showToast(context(), {removal.done});
        closeOverlay(context(), DeviceCardResult::modifie);
    }
    // The result is filled only once the service has accepted the new status. After a failure it
    // stays empty, applyChange() ignores it, and the card keeps the old status with the error
    // shown.
    Task<void> takeBack() {
        setBusy(true, {});
        std::optional<AppareilModel> device;
        QString failure;
        try {
            co_await setDeviceStatus(providers(), view().stockId, view().product.id, device_, "en_stock");
            device = device_;
            device->statut = "en_stock";
        } catch (const std::exception&) {
            failure = failureMessage(std::current_exception(), "L’appareil n’a pas pu être remis en stock.");
        }
        setBusy(false, failure);
        applyChange(device, "Appareil remis en stock.");
    }
    // Sets both values before the redraw. The callers pass an empty error when they start, which
    // removes the message of an earlier attempt.
    void setBusy(bool isBusy, const QString& error) {
        isBusy_ = isBusy;
        error_ = error;
        rebuild();
    }

    AppareilModel device_;
    bool isBusy_ = false;
    QString error_;
};

}  // namespace

Task<std::optional<DeviceCardResult>> openDeviceCard(Context from, qint64 stockId, ProduitModel product,
                                                     AppareilModel device) {
    // Held on both sides of the sheet: the card's state writes it, and it is read below once the
    // sheet has ended.
    const auto hasChanged = std::make_shared<bool>(false);
    const auto result = co_await showAdaptiveSheet<DeviceCardResult>(
        from, DeviceCard{stockId, std::move(product), std::move(device), hasChanged},
        {.dialogWidth = 448, .guardsInput = false});
    // An explicit result wins over the flag. Saving a number and then choosing to sell gives
    // vente; saving it and dismissing the card gives modifie; dismissing an untouched card gives
    // nothing.
    if (!result && *hasChanged) co_return DeviceCardResult::modifie;
    co_return result ? std::optional{*result} : std::nullopt;
}
