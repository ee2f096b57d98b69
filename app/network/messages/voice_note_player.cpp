/*
 * Plays one voice note, found by its address, and lets the user pause, seek and change the speed.
 * The playing state is held outside the view: build reads a Sound, and the buttons, keys and curve
 * send their wishes back through the sound functions. Only an unfinished drag is kept here, so
 * that the curve and the time can follow the pointer before the sound is moved.
 */
#include "app/network/messages/voice_note_player.h"

#include <QUrl>

#include "app/core/http_transport.h"
#include "app/core/sound.h"
#include "app/kit/buttons.h"
#include "app/kit/theme.h"
#include "app/kit/voice_visuals.h"
#include "engine/views/drag.h"

namespace {

constexpr std::array speeds{1.0, 1.5, 2.0};

double speedAfter(double speed) {
    // The speeds go round: 1 leads to 1.5, 1.5 to 2, and 2 back to 1. A speed that isn't in the
    // list also leads to 1.
    const auto* const now = std::ranges::find(speeds, speed);
    return now == speeds.end() || now + 1 == speeds.end() ? speeds.front() : now[1];
}

// The file may lie on any server, so the request carries nothing that tells who the user is.
Task<QByteArray> download(QString address) {
    HttpAnswer answer = co_await exchange({.url = QUrl{address}});
    // Any status but 200 is thrown as a failure, so the body of an error page is not returned as
    // sound.
    if (answer.status != 200) throw HttpFailure{HttpFailure::Other, answer.status};
    co_return std::move(answer.body);
}

QString timeOf(const Sound& sound, Millis position) {
    if (!sound.duration) return "Vocal";
    // A stopped note at its beginning shows its whole length. Once it plays or has been moved, the
    // position is shown instead.
    const bool isUntouched = !sound.isPlaying && position == 0ms;
    return formatRecordingClock(isUntouched ? *sound.duration : position);
}

}  // namespace

class VoiceNotePlayer::State final : public ViewState<VoiceNotePlayer> {
    void playOrPause(bool isPlaying) {
        const QString& address = view().address;
        if (isPlaying)
            stopSounds(providers());
        else
            start(playSound(providers(), address, [address] { return download(address); }));
    }

    void moveTo(Millis position) {
        // The drag's own position is given up here, so that the next build follows the sound
        // again.
        moved_.reset();
        moveSound(providers(), view().address, position);
    }

    bool takesKey(const QKeyEvent& key, const Sound& sound) {
        const int step = key.key() == Qt::Key_Left ? -1 : key.key() == Qt::Key_Right ? 1 : 0;
        if (step == 0 || !sound.duration) return false;
        // Each arrow key moves by 5 seconds within the note: from second 3, the left arrow leads
        // to 0 and not to -2.
        moveTo(std::clamp(sound.position + step * 5s, Millis{0}, *sound.duration));
        return true;
    }

    View build(Context& context) override {
        const Sound sound = soundCalled(context, view().address);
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
                // The argument says that nothing is playing now, so this starts the sound again.
                playOrPause(false);
            }};
        return Row{.gap = gap8, .children = {Icon{"volume-x", 18, ink}, Shrinking{Text{text, {.color = ink}}}, retry}};
    }

    // The user taps the curve, or draws along it, to hear another part.
    View progress(const Context& context, const Sound& sound) {
        const Theme& theme = themeOf(context);
        const Millis duration = sound.duration.value_or(0ms), position = moved_.value_or(sound.position);
        const auto placeAt = [duration](double x) {
            // The place is a share of the curve's width: a quarter of the way along a note of 60
            // seconds gives 15,000 ms. Clamping keeps a drag beyond either end within the note.
            return Millis{qint64(std::clamp(x / VoiceNoteWaveform::width, 0.0, 1.0) * double(duration.count()))};
        };
        // An unknown duration counts as 0, which must not be divided by.
        const double share = duration > 0ms ? double(position.count()) / double(duration.count()) : 0;
        // The press is noted before the drag is allowed, since the later offsets are added to it:
        // pressed at 40 and moved by 25 means 65. Moving changes only the display, and the sound
        // is moved once, at the end. Without a known duration the drag is refused.
        const Drag curve{.mayStart = [=, this](QPointF at) { return pressedAt_ = at.x(), duration > 0ms; },
                         .onMove = [=, this](QPointF by) { moved_ = placeAt(pressedAt_ + by.x()), rebuild(); },
                         .onEnd = [=, this](QPointF by, QPointF) { moveTo(placeAt(pressedAt_ + by.x())); },
                         .onTap = [=, this] { moveTo(placeAt(pressedAt_)); },
                         .child = VoiceNoteWaveform{view().seed, share, view().isOwn ? 0.45 : 0.35}};
        const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .equalFigures = true};
        return Column{.across = Across::Start, .children = {curve, Text{timeOf(sound, position), style}}};
    }

    View speed(const Sound& sound) {
        if (!sound.duration) return {};
        // The figure is written with a decimal comma, so 1.5 becomes "1,5×" and 1.0 becomes "1×".
        const QString figure = QString::number(sound.speed).replace('.', ',') + "×";
        return AppButton{
            .label = figure,
            .look = ButtonLook::Secondary,
            .size = ButtonSize::Small,
            .spokenLabel = "Vitesse de lecture : " + figure,
            .tooltip = "Vitesse de lecture",
            .onTap = [this, next = speedAfter(sound.speed)] { setSoundSpeed(providers(), view().address, next); }};
    }

    // Where the pointer went down, measured along the curve; a tap uses it as it is.
    double pressedAt_ = 0;
    std::optional<Millis> moved_;  // known while the user draws along the curve
};
OpenedPart VoiceNotePlayer::open() { return openState<VoiceNotePlayer>(); }
