/*
 * Draws one message as a bubble, whether it has been sent or is still on its way. An unsent entry
 * is first turned into the same model as a sent one, so both take one path: contentOf joins text,
 * media and stamp, surface gives colours and corners, and onItsSide places the bubble. Media of
 * sent messages come from addresses, those of unsent ones from the entry itself. A voice note is a
 * view with state of its own; its sound is looked up by address, and the state holds no more than
 * the press and drag on the curve.
 */
#include "app/network/messages/message_parts.h"

#include <QUrl>

#include "app/core/http_transport.h"
#include "app/core/media_url.h"
#include "app/core/sound.h"
#include "app/kit/loading_effects.h"
#include "app/kit/photo_picker.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/kit/voice_visuals.h"
#include "engine/views/drag.h"
#include "engine/views/picture.h"
#include "engine/views/spoken.h"

namespace {

// Plays a recorded voice within its message. It is fetched when it is first heard.
struct VoiceNotePlayer {
    QString address;
    qint64 seed = 0;  // of its curve
    bool isOwn = false;
    class State;
};

constexpr std::array speeds{1.0, 1.5, 2.0};

// Goes from 1 to 1.5 to 2 and back to 1; a speed that isn't in the list also leads to 1. The three
// figures are exact in binary, so finding them by equality works.
double speedAfter(double speed) {
    const auto* const now = std::ranges::find(speeds, speed);
    return now == speeds.end() || now + 1 == speeds.end() ? speeds.front() : now[1];
}

// The file may lie on any server, so the request carries nothing that tells who the user is.
Task<QByteArray> download(QString address) {
    HttpResponse answer = co_await sendHttpRequest({.url = QUrl{address}});
    // Even other answers of success, such as 204 or 206, are thrown, so that an error page or a
    // part of a file isn't handed on as a recording.
    if (answer.status != 200) throw HttpFailure{HttpFailure::Other, answer.status};
    co_return std::move(answer.body);
}

QString timeOf(const Sound& sound, Millis position) {
    if (!sound.duration) return "Vocal";
    // At rest the whole length is shown, otherwise the place reached: a note of 12 seconds reads
    // as 12 before it is played, and as 5 when paused there. A note moved back to its start and
    // not playing counts as untouched again.
    const bool isUntouched = !sound.isPlaying && position == 0ms;
    return formatRecordingClock(isUntouched ? *sound.duration : position);
}

class VoiceNotePlayer::State final : public ViewState<VoiceNotePlayer> {
    void playOrPause(bool isPlaying) {
        // A reference is enough here, but the lambda below copies the address, since the download
        // may run when this view has been replaced by another.
        const QString& address = view().address;
        if (isPlaying)
            stopSounds(providers());
        else
            start(playSound(providers(), address, [address] { return download(address); }));
    }

    void moveTo(Millis position) {
        // From here on the curve follows the sound's own position again. If this stayed set, the
        // curve would stand still where the drag ended.
        moved_.reset();
        moveSound(providers(), view().address, position);
    }

    // The left and right arrows jump five seconds and stop at the ends: from 3 seconds, left leads
    // to 0. Without a known duration there is no end to stop at, so the key isn't taken.
    bool takesKey(const QKeyEvent& key, const Sound& sound) {
        const int step = key.key() == Qt::Key_Left ? -1 : key.key() == Qt::Key_Right ? 1 : 0;
        if (step == 0 || !sound.duration) return false;
        moveTo(std::clamp(sound.position + step * 5s, Millis{0}, *sound.duration));
        return true;
    }

    View build(Context& context) override {
        const Sound sound = soundCalled(context, view().address);
        // A failure takes the place of the whole player, whose button and curve would have nothing
        // to act on.
        if (sound.failure != SoundFailure::None) return failure(context, sound.failure);
        const bool isPlaying = sound.isPlaying;
        const IconOnlyButton button{.icon = isPlaying ? "pause" : "play",
                                    .label = isPlaying ? "Mettre en pause" : "Écouter le vocal",
                                    .look = ButtonLook::Primary,
                                    .isRound = true,
                                    .isBusy = sound.isLoading,
                                    .onTap = [this, isPlaying] { playOrPause(isPlaying); }};
        return KeyWatch{[this, sound](const QKeyEvent& key) { return takesKey(key, sound); },
                        Row{.gap = gap8, .children = {button, progress(context, sound), speed(sound)}}};
    }

    View failure(const Context& context, SoundFailure failure) {
        const QColor& ink = themeOf(context).mutedText;
        const char* text =
            failure == SoundFailure::Unreadable ? "Vocal illisible" : "Cet ordinateur n’a pas de haut-parleur.";
        const IconOnlyButton retry{
            .icon = "refresh-cw", .label = "Réessayer d’écouter le vocal", .size = ButtonSize::Small, .onTap = [this] {
                // False means that nothing is playing, so this goes the way that starts the sound,
                // with the same download as a first try.
                playOrPause(false);
            }};
        return Row{.gap = gap8, .children = {Icon{"volume-x", 18, ink}, Shrinking{Text{text, {.color = ink}}}, retry}};
    }

    // The user taps the curve, or draws along it, to hear another part.
    View progress(const Context& context, const Sound& sound) {
        const Theme& theme = themeOf(context);
        // While the user draws, their place goes before the sound's, so that playback doesn't pull
        // the curve away from the pointer. An unknown duration counts as zero, which the lines
        // below rely on.
        const Millis duration = sound.duration.value_or(0ms), position = moved_.value_or(sound.position);
        // Turns a place on the curve into a time. A quarter of the width in a note of 20 seconds
        // gives 5 seconds; a pointer beyond either edge gives the start or the end.
        const auto positionAt = [duration](double x) {
            return Millis{qint64(std::clamp(x / VoiceNoteWaveform::width, 0.0, 1.0) * double(duration.count()))};
        };
        // A duration of zero must not be divided by, so the curve then shows nothing as played.
        const double share = duration > 0ms ? double(position.count()) / double(duration.count()) : 0;
        // The press is noted even when no drag may start, because onTap reads it too. The handlers
        // for a drag get the distance moved, not a place, hence the sum: pressed at 40 and moved
        // by -15 means 25. While drawing, only moved_ changes; the sound itself is moved at the
        // end.
        const Drag curve{.mayStart = [=, this](QPointF at) { return pressedAt_ = at.x(), duration > 0ms; },
                         .onMove = [=, this](QPointF by) { moved_ = positionAt(pressedAt_ + by.x()), rebuild(); },
                         .onEnd = [=, this](QPointF by, QPointF) { moveTo(positionAt(pressedAt_ + by.x())); },
                         .onTap = [=, this] { moveTo(positionAt(pressedAt_)); },
                         .child = VoiceNoteWaveform{view().seed, share, view().isOwn ? 0.45 : 0.35}};
        const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .equalFigures = true};
        return Column{.across = Across::Start, .children = {curve, Text{timeOf(sound, position), style}}};
    }

    View speed(const Sound& sound) {
        // The button shows the speed in use and a tap sets the next one. With a decimal comma 1.5
        // reads as 1,5×, while 1.0 reads as 1×.
        if (!sound.duration) return {};
        const QString figure = QString::number(sound.speed).replace('.', ',') + "×";
        return AppButton{
            .label = figure,
            .look = ButtonLook::Secondary,
            .size = ButtonSize::Small,
            .spokenLabel = "Vitesse de lecture : " + figure,
            .tooltip = "Vitesse de lecture",
            .onTap = [this, next = speedAfter(sound.speed)] { setSoundSpeed(providers(), view().address, next); }};
    }

    // Measured from the left edge of the curve, and kept between the press and the moves that are
    // added to it.
    double pressedAt_ = 0;
    std::optional<Millis> moved_;  // known while the user draws along the curve
};

constexpr double widest = 520, blockWidth = 260, roundness = 14;
constexpr Corners ownCorners{roundness, roundness, 4, roundness};

// A message may name any address, but only files on the web are opened.
QString webAddress(const std::optional<QString>& file) {
    // No file, or a scheme such as file:, gives an empty text, which callers must expect. QUrl
    // gives the scheme in lower case, so two comparisons are enough.
    const QString address = resolveMediaUrl(file).value_or(QString{}), scheme = QUrl{address}.scheme();
    return scheme == u"https" || scheme == u"http" ? address : QString{};
}

constexpr double photoHeight = 195;

View photo(const MessageModel& message, const Theme& theme) {
    const View missing = Aligned{
        .child = Row{.gap = gap8,
                     .children = {Icon{"image-off", 18, theme.mutedText},
                                  Text{"Photo indisponible", {.size = theme.text.small, .color = theme.mutedText}}}}};
    // The height is set before the picture is there, so that the messages around it don't shift
    // when it arrives or fails.
    return Box{.height = photoHeight,
               .fill = theme.muted,
               .radius = 8,
               .child = Picture{.address = webAddress(message.fichier),
                                .radius = 8,
                                .placeholder = PulsingPlaceholder{},
                                .failure = missing,
                                .spokenLabel = "Photo"}};
}

View ownPhoto(const QByteArray& bytes) {
    return Spoken{.label = "Photo", .child = PickedPhoto{.bytes = bytes, .height = photoHeight}};
}

View fileLine(const QString& icon, const QString& name, const Theme& theme) {
    return Row{.gap = gap8,
               .children = {Icon{icon, 20, theme.accent}, Expanded{Text{name, {.weight = 500, .maxLines = 1}}}}};
}

View voice(const MessageModel& message) {
    const QString address = webAddress(message.fichier);
    // Without an id the curve is drawn from a hash of the address; otherwise notes whose id is 0
    // would all look alike.
    return VoiceNotePlayer{address, message.id ? message.id : qint64(qHash(address)), message.deMoi};
}

View offer(const MessageModel& message, const Theme& theme) {
    return Column{.children = {Text{"Proposition", {.size = theme.text.extraSmall, .color = theme.mutedText}},
                               Text{formatMoney(message.montantPropose),
                                    {.size = theme.text.extraLarge, .weight = 700, .color = theme.accent}}}};
}

View citedListing(const AnnonceCitee& listing, const Theme& theme) {
    // The final price goes before the asked one. With neither, words stand in for the figure
    // below.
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
View mediaOf(const MessageBubble& bubble, const Theme& theme) {
    const MessageModel& message = bubble.message;
    // There is no default case, so that a compiler that checks switches over enums can point at a
    // kind added later. Text has no media and leads to the empty view at the end.
    switch (message.kind()) {
        case MessageKind::Photo: return bubble.photo.isEmpty() ? photo(message, theme) : ownPhoto(bubble.photo);
        case MessageKind::Voice: return voice(message);
        case MessageKind::Document: return fileLine("file-text", message.fileName(), theme);
        case MessageKind::Offer: return offer(message, theme);
        case MessageKind::Text: break;
    }
    return {};
}

View deliveryMark(const MessageModel& message, const Theme& theme) {
    // A message that has been read counts as arrived even where estRecu isn't set, so it gets the
    // double check as well. Colour and label then tell read from received.
    const bool hasArrived = message.estLu || message.estRecu;
    return Spoken{
        .label = message.estLu ? "Lu"
                 : hasArrived  ? "Reçu"
                               : "Envoyé",
        .child = Icon{hasArrived ? "check-check" : "check", 14, message.estLu ? theme.accents.sky : theme.mutedText}};
}

// The text of a message, and beside its end the time and how far it has come.
View contentOf(const MessageModel& message, const View& media, const View& mark, const Theme& theme) {
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .equalFigures = true};
    const View time = message.createdAt ? View{Text{formatClockTime(*message.createdAt), style}} : View{};
    const View stamp = Row{.gap = gap4, .children = {time, mark}};
    const View listing = message.publication ? citedListing(*message.publication, theme) : View{};
    // An empty box stands in for missing words, so that the stamp keeps a neighbour. Beneath a
    // photo without text, that box is stretched and pushes the stamp to the far end.
    const View words = message.contenu.isEmpty() ? View{Box{}} : Text{message.contenu};
    // Words alone make a bubble as wide as they need. With a listing or media the bubble has the
    // fixed blockWidth, and its last line fills that width instead of shrinking.
    if (!listing && !media) return Row{.gap = gap12, .across = Across::End, .children = {Shrinking{words}, stamp}};
    const View lastLine = Row{.gap = gap12, .across = Across::End, .children = {Expanded{words}, stamp}};
    return Box{.width = blockWidth, .child = Column{.gap = gap8, .children = {listing, media, lastLine}}};
}

// Colour, border and corners tell the eye who has written; the spoken label tells the same to
// those who listen.
View surface(const MessageModel& message, const View& content, const Theme& theme) {
    const Corners corners = message.deMoi ? ownCorners : Corners{roundness, roundness, roundness, 4};
    return Box{.maxWidth = widest,
               .fill = message.deMoi ? faded(theme.accent, 0.12) : theme.background,
               .border = message.deMoi ? Border{} : Border{theme.border},
               .radius = corners,
               .child = Spoken{.label = message.deMoi ? "Vous" : "Confrère", .child = content}};
}

// This much stays free on the other side, so that it is seen at once who has written. Photos and players are narrow by
// themselves, and need all the room that the smallest window has.
View onItsSide(const MessageModel& message, const View& bubble) {
    // A cited listing gives even a text message the fixed width of a block, so it needs the room
    // like a photo does. For plain text 64 stays free: before the user's own messages, after those
    // of others.
    const bool isNarrow = message.kind() != MessageKind::Text || message.publication;
    const double otherSide = isNarrow ? 0 : 64;
    return Box{.padding = message.deMoi ? Insets{otherSide, 0, 0, 0} : Insets{0, 0, otherSide, 0},
               .child = Row{.along = message.deMoi ? Along::End : Along::Start, .children = {Shrinking{bubble}}}};
}

// The user's own messages open a menu.
struct Deletable {
    std::function<void()> onDelete;
    View content;
    View build(Context& context) const {
        // The menu is opened long after this build has returned, so the lambda holds copies of the
        // context and the callback, not references to this view.
        const auto openMenu = [context, onDelete = onDelete] {
            const Action remove{.label = "Supprimer", .icon = "trash-2", .onTap = onDelete, .isDestructive = true};
            showAnchoredPopover(context, "Message", MenuList{{{remove}}});
        };
        return Tap{.onTap = openMenu, .radius = ownCorners, .child = content};
    }
};

// --- messages that are on their way

MessageModel asMessage(const MessageEntry& entry) {
    // Fills in what drawing needs. Marked as the user's own, it gets their side, colours and
    // corners; without a file, the type keeps its default.
    MessageModel message{.deMoi = true, .contenu = entry.text, .createdAt = entry.begun};
    if (!entry.file) return message;
    message.type = entry.type();
    // This is a bare file name and not an address. Unsent files are therefore drawn by fileOf from
    // the entry, and must not go through mediaOf, which would try to load them.
    message.fichier = entry.file->fileName;
    return message;
}

// A photo is drawn from the bytes at hand. A voice note gets a plain line and no player, because
// the player fetches its sound from an address.
View fileOf(const MessageModel& message, const MessageEntry& entry, const Theme& theme) {
    if (!entry.file) return {};
    if (message.kind() == MessageKind::Photo) return ownPhoto(entry.file->bytes);
    const bool isVoice = message.kind() == MessageKind::Voice;
    return fileLine(isVoice ? "mic" : "file-text", isVoice ? "Vocal" : message.fileName(), theme);
}

View progressMark(UnsentMessage::State state, const Theme& theme) {
    // Reading the file and waiting for a turn look the same to the user: in both cases nothing is
    // being sent yet.
    switch (state) {
        case UnsentMessage::State::Reading:
        case UnsentMessage::State::Waiting:
            return Spoken{.label = "En attente", .child = Icon{"clock", 14, theme.mutedText}};
        case UnsentMessage::State::Sending:
            return Spoken{.label = "Envoi en cours", .child = Spinner{14, theme.mutedText}};
        case UnsentMessage::State::Failed:
            return Spoken{.label = "Non envoyé", .child = Icon{"circle-alert", 14, theme.destructive}};
    }
    return {};
}

View failureWithActions(const UnsentBubble& bubble, const Theme& theme) {
    const TextStyle style{.size = theme.text.small, .color = theme.destructive, .align = TextAlign::End};
    const View buttons =
        Row{.gap = gap8,
            .along = Along::End,
            .children = {
                AppButton{.label = "Réessayer",
                          .look = ButtonLook::Outline,
                          .size = ButtonSize::Small,
                          .icon = "refresh-cw",
                          .onTap = bubble.onRetry},
                IconOnlyButton{
                    .icon = "x", .label = "Retirer ce message", .size = ButtonSize::Small, .onTap = bubble.onGiveUp}}};
    // The reason stands in a live region so that it is read out when it appears, as the user may
    // be looking elsewhere.
    return Column{.gap = gap4, .children = {LiveRegion{Text{bubble.message.failure, style}}, buttons}};
}

}  // namespace

View MessageBubble::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // What others wrote has no mark, since how far it has come matters to its sender alone.
    const View mark = message.deMoi ? deliveryMark(message, theme) : View{};
    const View content = Box{.padding = {gap12, gap8}, .child = contentOf(message, mediaOf(*this, theme), mark, theme)};
    // The padding belongs to the content, so a tap near the edge of the bubble opens the menu too.
    // Deletable stays inside the surface, which draws the fill beneath it.
    return onItsSide(message, surface(message, onDelete ? View{Deletable{onDelete, content}} : content, theme));
}

View UnsentBubble::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const MessageModel shown = asMessage(message.entry);
    const View content =
        Box{.padding = {gap12, gap8},
            .child = contentOf(shown, fileOf(shown, message.entry, theme), progressMark(message.state, theme), theme)};
    // One thing at most stands beneath the bubble, and a failure with its buttons goes first.
    const bool hasFailed = message.state == UnsentMessage::State::Failed;
    const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .align = TextAlign::End};
    const View reason = isHeldUp ? View{Text{"Partira après le message qui n’est pas envoyé.", style}} : View{};
    return Column{.gap = gap4,
                  .children = {onItsSide(shown, surface(shown, content, theme)),
                               hasFailed ? failureWithActions(*this, theme) : reason}};
}
