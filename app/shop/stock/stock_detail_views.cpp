/*
 * Turns stock values into what the screens show: the kinds of goods and their chooser, the look of
 * a movement, the summary of a lot with its device tiles, and the blocks for a single device.
 * LotSummary builds one StockDeviceTile per device and passes taps on to its caller. A missing
 * number is marked in amber in the lot's heading, on the device's icon and on its badge. Purchase
 * prices appear only to sessions that may see margins.
 */
#include "app/shop/stock/stock_detail_views.h"

#include "app/kit/screen.h"
#include "app/kit/stock_kinds.h"
#include "app/shop/parts/device_labels.h"

// The kinds marked true are entered one device at a time; enterStock() picks its form by that
// mark. The others leave it at its default.
StockKindEntry entryOf(Rayon kind) {
    switch (kind) {
        case Rayon::telephone: return {"Téléphones", "Un par un, avec leur IMEI", true};
        case Rayon::tablette: return {"Tablettes", "Une par une, avec leur IMEI ou leur numéro de série", true};
        case Rayon::montre: return {"Montres", "Par quantité, sans numéro"};
        case Rayon::ecouteurs: return {"Écouteurs", "Par quantité, sans numéro"};
        case Rayon::accessoire: return {"Accessoires", "Coques, chargeurs, câbles…"};
        case Rayon::piece: return {"Pièces", "Écrans, batteries et autres pièces de rechange"};
    }
    // Reached only by a value outside the enumeration. The switch has no default case, so a
    // compiler can warn when a new kind is not handled.
    return {};
}

// Shows one choice per kind, in the order of membersOf(). Closing the sheet without choosing gives
// an empty result.
Task<std::optional<Rayon>> openKindChooser(Context from) {
    std::vector<Action> choices;
    for (const Rayon kind : membersOf<Rayon>()) {
        const StockKindEntry entry = entryOf(kind);
        choices.push_back({.label = entry.title, .icon = lookOf(kind).icon, .subtitle = entry.description});
    }
    const std::optional<int> chosen = co_await openActionSheet(from, "Que voulez-vous entrer ?", choices);
    // The position of the choice is cast straight to the enumeration: position 2 becomes Rayon(2).
    // This holds only while membersOf() lists the kinds in the order of their values, from 0 and
    // without gaps.
    co_return chosen ? std::optional{Rayon(*chosen)} : std::nullopt;
}

// Compares the type as stored text. A type that isn't listed here falls through to the look of an
// inventory, and a transfer is given no accent of its own.
MovementLook lookOfMovement(const QString& type, const Context& context) {
    const AccentPalette& accents = themeOf(context).accents;
    if (type == u"entree") return {"Entrée", "package-plus", accents.emerald};
    if (type == u"sortie") return {"Sortie", "package-minus", accents.orange};
    if (type == u"transfert") return {"Transfert", "arrow-left-right"};
    if (type == u"retour") return {"Retour", "undo-2", accents.violet};
    return {"Inventaire", "clipboard-check", accents.sky};
}

// --- Lots

namespace {

View headOf(const LotModel& lot, const Theme& theme, bool seesCost) {
    const TextStyle second{.size = theme.text.small, .color = theme.mutedText};
    const auto tinted = [&](const QString& text, const QColor& color) {
        TextStyle style = second;
        style.color = color;
        return Text{text, style};
    };
    // Each optional fact brings its own dot in front, so no separator is left over when a fact is
    // missing.
    Wrap facts{.gap = gap4, .children = {Text{formatCountOf(lot.nombre, "appareil"), second}}};
    if (lot.sansImei > 0) {
        facts.children.push_back(Text{"·", second});
        facts.children.push_back(tinted(formatCount(lot.sansImei) + " sans IMEI", theme.accents.amber));
    }
    if (lot.prixVente) {
        facts.children.push_back(Text{"·", second});
        facts.children.push_back(tinted("revente " + formatMoney(*lot.prixVente), theme.accents.emerald));
    }
    const QString day =
        lot.dateEntree ? "Entrés le " + formatDateDayMonthYear(lot.dateEntree) : "Date d’entrée inconnue";
    // An unknown purchase price is said in words, so that it can't be mistaken for a price of
    // zero.
    const View price = lot.prixAchat
                           ? Text{formatMoney(*lot.prixAchat), {.weight = 600, .maxLines = 1, .equalFigures = true}}
                           : Text{"Prix inconnu", {.color = theme.mutedText, .maxLines = 1}};
    const View unitCost =
        Column{.across = Across::End,
               .children = {price, Text{"l’unité", {.size = theme.text.extraSmall, .color = theme.mutedText}}}};
    // The resale price among the facts is there for everyone; the purchase price at the right is
    // left out unless seesCost is set.
    return Row{
        .gap = gap12,
        .across = Across::Start,
        .children = {Expanded{Column{.children = {Text{day, {.weight = 600}}, facts}}}, seesCost ? unitCost : View{}}};
}

// A square that is amber when the device's number is missing. A dot at its corner has the device's own colour.
View deviceMark(const AppareilModel& device, const Theme& theme) {
    const QColor ink = device.hasImei() ? theme.mutedText : theme.accents.amber;
    const View square = Box{.width = 36,
                            .height = 36,
                            .fill = faded(ink, 0.12),
                            .radius = theme.controlRadius,
                            .child = Aligned{.child = Icon{"smartphone", 18, ink}}};
    // The colour can be absent or an empty text, and neither gives a dot.
    if (!device.couleur || device.couleur->isEmpty()) return square;
    return Stack{{square, Pinned{.top = -3, .right = -3, .child = ColorSwatchDot{*device.couleur}}}};
}

}  // namespace

View LotSummary::build(Context& context) const {
    TileGroup devices;
    // Each tile is keyed by its device's id, so it stays with its device when a search removes
    // others from the lot. The callback copies the device because a tap comes after this loop has
    // ended.
    for (const AppareilModel& device : lot.appareils)
        devices.tiles.push_back(
            keyed(quint64(device.id), StockDeviceTile{device, [onDevice = onDevice, device] { onDevice(device); }}));
    return Column{.gap = gap8,
                  .children = {headOf(lot, themeOf(context), seesMargins(context.watch(sessionProvider))),
                               lot.appareils.empty() ? View{} : devices}};
}

View StockDeviceTile::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString second = device.imeiSecondaire.value_or(QString{});
    // The parts are collected in the order they are read, with empty texts standing in for what is
    // unknown; joinKnown() gets the whole list.
    QStringList known{device.hasImei() ? "" : "Numéro à renseigner", device.couleur.value_or(QString{}),
                      simLabel(device.typeSim)};
    // Condition and second IMEI are told only once the first number is known. Until then the line
    // asks for the number, followed by the colour and SIM type.
    if (device.hasImei()) known << conditionLabel(device.etat) << (second.isEmpty() ? "" : "IMEI 2 : " + second);
    // Being in stock is the normal case and gets no text. Another status takes the badge, in the
    // muted colour, even when the number is missing; "À compléter" in amber shows only for a
    // device in stock without a number.
    const QString state = device.statut == u"en_stock" ? "" : deviceStatusLabel(device.statut);
    return RecordListRow{.title = formatImeiGroups(device.numeroImei),
                         .subtitle = joinKnown(known),
                         .amount = device.prixVente ? formatMoney(*device.prixVente) : QString{},
                         .badge = !state.isEmpty()   ? state
                                  : device.hasImei() ? ""
                                                     : "À compléter",
                         .badgeColor = state.isEmpty() ? theme.accents.amber : theme.mutedText,
                         .leading = deviceMark(device, theme),
                         .onTap = onTap};
}

// --- One device

View ImeiCopyBlock::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View texts = Column{
        .children = {
            Text{"IMEI", {.size = theme.text.extraSmall, .color = theme.mutedText}},
            Text{number, {.size = theme.text.extraLarge, .weight = 700, .equalFigures = true, .shrinks = true}}}};
    // Holds copies of the context and the number, since the tap comes after build() has returned.
    const auto copy = [context, number = number] { copyWithConfirmation(context, number, "Numéro copié."); };
    return BorderedCard{
        .padding = {gap16, gap12},
        .child = Row{.gap = gap12,
                     .children = {Expanded{texts},
                                  IconOnlyButton{.icon = "copy", .label = "Copier le numéro IMEI", .onTap = copy}}}};
}

// Label and value share the width, with a factor of 2 for the value, and both start at the top so
// that a label stays beside the first line of a long value.
View DetailValueRow::build(Context& context) const {
    const TextStyle told{.weight = isBold ? 700 : 500, .align = TextAlign::End, .equalFigures = true};
    return Box{.padding = {0, gap8},
               .child = Row{.gap = gap12,
                            .across = Across::Start,
                            .children = {Expanded{Text{label, {.color = themeOf(context).mutedText}}},
                                         Expanded{Text{value, told}, 2}}}};
}
