#include "app/network/messages/message_bubble.h"

#include <QUrl>

#include "app/core/media_url.h"
#include "app/kit/loading_effects.h"
#include "app/kit/popovers.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/network/messages/voice_note_player.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/picture.h"

namespace {

constexpr double widest = 520, blockWidth = 260, roundness = 14;

// A message may name any address, but only files on the web are opened.
QString webAddress(const std::optional<QString>& file) {
    const QString address = resolveMediaUrl(file).value_or(QString{}), scheme = QUrl{address}.scheme();
    return scheme == u"https" || scheme == u"http" ? address : QString{};
}

View photo(const MessageModel& message, const Theme& theme) {
    const View missing = Placed{
        .child = Row{.gap = gap8,
                     .children = {Icon{"image-off", 18, theme.mutedText},
                                  Text{"Photo indisponible", {.size = theme.text.small, .color = theme.mutedText}}}}};
    return Box{.height = 195,
               .fill = theme.muted,
               .radius = 8,
               .child = Picture{.address = webAddress(message.fichier),
                                .radius = 8,
                                .placeholder = PulsingPlaceholder{},
                                .failure = missing,
                                .spokenLabel = "Photo"}};
}

View document(const MessageModel& message, const Theme& theme) {
    return Row{.gap = gap8,
               .children = {Icon{"file-text", 20, theme.accent},
                            Expanded{Text{message.fileName(), {.weight = 500, .maxLines = 1}}}}};
}

View voice(const MessageModel& message) {
    const QString address = webAddress(message.fichier);
    return VoiceNotePlayer{address, message.id ? message.id : qint64(qHash(address)), message.deMoi};
}

View offer(const MessageModel& message, const Theme& theme) {
    return Column{.children = {Text{"Proposition", {.size = theme.text.extraSmall, .color = theme.mutedText}},
                               Text{formatMoney(message.montantPropose),
                                    {.size = theme.text.extraLarge, .weight = 700, .color = theme.accent}}}};
}

View citedListing(const AnnonceCitee& listing, const Theme& theme) {
    const auto price = listing.prixFinal ? listing.prixFinal : listing.prix;
    const View texts =
        Column{.children = {Text{listing.titre, {.weight = 600, .maxLines = 2}},
                            Text{joinKnown({price ? formatMoney(price) : QString{"Prix à discuter"}, listing.ville}),
                                 {.size = theme.text.extraSmall, .weight = 700, .maxLines = 1}}}};
    const QString address = webAddress(listing.photo);
    const View thumbnail =
        address.isEmpty() ? View{} : Box{.width = 46, .height = 46, .child = Picture{.address = address, .radius = 6}};
    return Box{.padding = gap8,
               .fill = faded(theme.foreground, 0.05),
               .radius = 8,
               .child = Row{.gap = gap8, .children = {thumbnail, Expanded{texts}}}};
}

// The photo, the voice note or the file that stands above a message's text.
View mediaOf(const Context& context, const MessageModel& message) {
    const Theme& theme = themeOf(context);
    switch (message.kind()) {
        case MessageKind::Photo: return photo(message, theme);
        case MessageKind::Voice: return voice(message);
        case MessageKind::Document: return document(message, theme);
        case MessageKind::Offer: return offer(message, theme);
        case MessageKind::Text: break;
    }
    return {};
}

View deliveryMark(const MessageModel& message, const Theme& theme) {
    const bool hasArrived = message.estLu || message.estRecu;
    return Spoken{
        .label = message.estLu ? "Lu"
                 : hasArrived  ? "Reçu"
                               : "Envoyé",
        .child = Icon{hasArrived ? "check-check" : "check", 14, message.estLu ? theme.accents.sky : theme.mutedText}};
}

View stamp(const MessageModel& message, const Theme& theme) {
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .equalFigures = true};
    return Row{.gap = gap4,
               .children = {message.createdAt ? View{Text{formatClockTime(*message.createdAt), style}} : View{},
                            message.deMoi ? deliveryMark(message, theme) : View{}}};
}

View contentOf(const Context& context, const MessageModel& message) {
    const Theme& theme = themeOf(context);
    const View listing = message.publication ? citedListing(*message.publication, theme) : View{};
    const View media = mediaOf(context, message);
    const View words = message.contenu.isEmpty() ? View{Box{}} : Text{message.contenu};
    if (!listing && !media)
        return Row{.gap = gap12, .across = Across::End, .children = {Shrinking{words}, stamp(message, theme)}};
    const View lastLine =
        Row{.gap = gap12, .across = Across::End, .children = {Expanded{words}, stamp(message, theme)}};
    return Box{.width = blockWidth,
               .child = Column{.gap = gap8, .across = Across::Stretch, .children = {listing, media, lastLine}}};
}

// The surface of a message. The user's own messages open a menu.
struct Surface {
    MessageBubble bubble;
    View build(Context& context) const {
        const auto& [message, onDelete] = bubble;
        const Theme& theme = themeOf(context);
        const Corners corners =
            message.deMoi ? Corners{roundness, roundness, 4, roundness} : Corners{roundness, roundness, roundness, 4};
        const View content = Box{.padding = {gap12, gap8}, .child = contentOf(context, message)};
        const auto openMenu = [context, onDelete = onDelete] {
            const Action remove{.label = "Supprimer", .icon = "trash-2", .onTap = onDelete, .isDestructive = true};
            showAnchoredPopover(context, "Message", MenuList{{{remove}}});
        };
        const View inner = onDelete ? View{Tap{.onTap = openMenu, .radius = corners, .child = content}} : content;
        return Box{.maxWidth = widest,
                   .fill = message.deMoi ? faded(theme.accent, 0.12) : theme.background,
                   .border = message.deMoi ? Border{} : Border{theme.border},
                   .radius = corners,
                   .child = Spoken{.label = message.deMoi ? "Vous" : "Confrère", .child = inner}};
    }
};

}  // namespace

View MessageBubble::build(Context&) const {
    // This much stays free on the other side, so that it is seen at once who has written. Photos and players are narrow
    // by themselves, and need all the room that the smallest window has.
    const bool isNarrow = message.kind() != MessageKind::Text || message.publication;
    const double otherSide = isNarrow ? 0 : 64;
    return Box{
        .padding = message.deMoi ? Insets{otherSide, 0, 0, 0} : Insets{0, 0, otherSide, 0},
        .child = Row{.along = message.deMoi ? Along::End : Along::Start, .children = {Shrinking{Surface{*this}}}}};
}
