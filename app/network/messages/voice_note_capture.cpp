/*
 * Records a voice note in the line where messages are written, and hands it on for sending.
 * Holding the microphone leads to the Held stage, where the pointer's way decides between sending,
 * cancelling and locking; a tap leads straight to Locked, where buttons do the same work. The
 * stage chooses what build draws, and the recorder lives from the start of record until the note
 * is dropped or handed over by finish. Several methods wait for the recorder, so they check
 * afterwards whether the view is still shown.
 */
#include "app/network/messages/message_parts.h"

#include "app/core/sound.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/screen.h"
#include "app/kit/voice_visuals.h"
#include "engine/views/drag.h"
#include "engine/views/spoken.h"

namespace {

constexpr double wayToCancel = 90, wayToLock = 80;  // the first in pixels to the left, the second upwards

View clock(const Recorder& recorder) {
    return Text{formatRecordingClock(recorder.length()), {.weight = 600, .equalFigures = true}};
}

// The hint follows the pointer and fades as it moves.
View cancelHint(double across, const Theme& theme) {
    const View text =
        Row{.gap = gap4,
            .along = Along::End,
            .children = {Icon{"chevron-left", 16, theme.mutedText},
                         Shrinking{Text{"Glissez pour annuler", {.color = theme.mutedText, .maxLines = 1}}}}};
    // The way across runs from 0 to -90, so the opacity falls from 1 to 0.2; halfway, at -45, it
    // is 0.6.
    return Box{.clips = true,
               .child = Layer{.opacity = 1 - 0.8 * -across / wayToCancel, .shift = {across, 0}, .child = text}};
}

// What was said. It is told when that can't be had.
Task<std::optional<FormPart>> written(Context from, FormPart note, std::unique_ptr<Recorder> recorder) {
    QString problem;
    try {
        // The recorder is owned by this coroutine, so the file can be completed after the capture
        // line has gone back to rest.
        note.bytes = co_await recorder->finish();
        // An empty file counts as a failure too. It then reaches the message below with no
        // description, and the receiver gets nullopt just as after an exception.
        if (!note.bytes.isEmpty()) co_return note;
    } catch (const std::exception& failure) {
        problem = failure.what();
    }
    showToast(orWindow(from),
              {.title = "Le vocal n’a pas pu être enregistré.", .description = problem, .isFailure = true});
    co_return std::nullopt;
}

}  // namespace

// Outside Idle, recorder_ must be set before anything is drawn, since both recording bars
// dereference it. Changes to the stage and to the recorder therefore belong together.
class VoiceNoteCapture::State final : public ViewState<VoiceNoteCapture> {
    void opened() override {
        pages_ = providers().listen([this] { pauseWhenCovered(); }, openPagesProvider);
    }
    // Closing the view discards a note that has not been handed over. One that finish has passed
    // on is no longer held here and is not affected.
    void closed() override { recorder_.reset(); }
    // A warning about the microphone goes with the next message.
    void updated(const VoiceNoteCapture& previous) override {
        // The send button going away is taken as the sign that the written message has left the
        // field.
        if (previous.sendButton && !view().sendButton) notice_.clear();
    }

    // --- recording

    Task<void> record(bool isHeld) {
        // The recorder exists from before the microphone is ready, while the stage is still Idle.
        // Testing it, and not the stage, keeps a second tap from starting another recording in
        // that time.
        if (recorder_) co_return;
        isPressed_ = isHeld;
        notice_.clear();
        stopSounds(providers());  // the microphone would record them
        recorder_ = std::make_unique<Recorder>(SoundKind::Note, [this] { heard(); });
        QString problem;
        try {
            co_await recorder_->start();
        } catch (const MicrophoneFailure& failure) {
            problem = failure.message;
        }
        // The view may have been closed during the wait. Nothing below may then touch the stage or
        // draw.
        if (!isShown()) co_return;
        // The button may have been let go while the microphone was starting. letGo then cleared
        // isPressed_ but sent nothing, as the stage was not yet Held, so the empty recording is
        // dropped here with a hint.
        if (problem.isEmpty() && isHeld && !isPressed_) problem = "Micro prêt : maintenez le bouton pour enregistrer.";
        if (!problem.isEmpty()) co_return drop(problem);
        stage_ = isHeld ? Stage::Held : Stage::Locked;
        announce(context(), "Le vocal s’enregistre.");
        rebuild();
    }

    void heard() {
        // An interruption keeps the recorder and moves to Locked, paused, so the user can send or
        // delete what there is. Releasing the button afterwards sends nothing. While the stage is
        // Idle, record itself deals with failures.
        if (recorder_ && recorder_->isInterrupted() && stage_ != Stage::Idle) {
            stage_ = Stage::Locked;
            isPaused_ = true;
            notice_ = "Le micro ne répond plus. Ce que vous avez dit est gardé.";
        }
        rebuild();
    }

    // Discards the recording and goes back to rest. finish calls rest directly instead, because
    // the recorder has already been given away.
    void drop(const QString& notice = {}) {
        recorder_.reset();
        rest(notice);
    }

    void rest(const QString& notice = {}) {
        stage_ = Stage::Idle;
        isPaused_ = isPressed_ = false;
        way_ = {};
        notice_ = notice;
        rebuild();
    }

    // It is sent at once, though it may not be written yet: its user goes on with the next message.
    void finish() {
        if (!recorder_) return;
        // A press of 0.8 seconds is dropped with a hint, and one of exactly 1 second is sent. The
        // length has to be read before the recorder is moved away below.
        if (recorder_->length() < 1s) return drop("Maintenez pour enregistrer, relâchez pour envoyer.");
        const FormPart note{.fileName = "vocal.m4a", .contentType = "audio/mp4"};
        // The receiver gets the note's description at once, together with the task that delivers
        // its bytes. The move leaves recorder_ empty, so rest must follow before the bars are
        // drawn again.
        callSafely(view().onRecorded, note, written(context(), note, std::move(recorder_)));
        rest();
    }

    Task<void> pauseOrResume() {
        if (!recorder_) co_return;
        QString problem;
        try {
            // isPaused_ selects the direction and is flipped only after the recorder has obeyed,
            // so a failure leaves the bar showing the state as it was.
            co_await (isPaused_ ? recorder_->resume() : recorder_->pause());
        } catch (const ChannelFailure&) {
            problem = isPaused_ ? "Le micro ne répond pas. Vérifiez qu’il est branché, puis réessayez."
                                : "La pause n’a pas pu se faire. Réessayez.";
        }
        // During the wait the view may have been closed, or the note deleted or sent, so both are
        // checked.
        if (!isShown() || !recorder_) co_return;
        if (problem.isEmpty()) {
            isPaused_ = !isPaused_;
            announce(context(), isPaused_ ? "Vocal en pause." : "Le vocal s’enregistre.");
        }
        notice_ = problem;
        rebuild();
    }

    // A page that can't be seen must not record. A held button is gone with its page, so the recording is locked.
    void pauseWhenCovered() {
        // pauseOrResume toggles, so a recording that is already paused must be left out here, or
        // covering the page would resume it.
        if (stage_ == Stage::Idle || isPaused_ || isUppermost(context())) return;
        stage_ = Stage::Locked;
        start(pauseOrResume());
    }

    // --- the held button

    void followPointer(QPointF offset) {
        if (stage_ != Stage::Held) return;
        // The vertical axis is turned round so that upwards is positive, and movement to the right
        // or downwards counts as 0. An offset of (-30, -50) becomes a way of (-30, 50).
        way_ = {std::clamp(offset.x(), -wayToCancel, 0.0), std::clamp(-offset.y(), 0.0, wayToLock)};
        // Clamping stops exactly at the limit, which is why reaching it is enough. Cancelling is
        // tested first, so a move that passes both limits at once drops the note.
        if (way_.x() <= -wayToCancel) return drop();
        if (way_.y() >= wayToLock) {
            stage_ = Stage::Locked;
            way_ = {};
        }
        rebuild();
    }

    void letGo() {
        // The flag is cleared in every stage, since record reads it when the microphone becomes
        // ready. After a lock or a cancel the stage is no longer Held, and nothing is sent.
        isPressed_ = false;
        if (stage_ == Stage::Held) finish();
    }

    // --- leaving

    Task<void> askToDrop(std::function<void()> leave) {
        const Question question{.title = "Supprimer le vocal ?",
                                .message = "Il n’est pas encore envoyé.",
                                .confirmLabel = "Supprimer",
                                .isDestructive = true};
        if (!co_await showConfirmDialog(context(), question) || !isShown()) co_return;
        // The recording must be dropped before leaving: the close guard asks as long as the stage
        // isn't Idle, and would hold up the same departure again.
        drop();
        leave();
    }

    // --- look

    View microphone(const Theme& theme) {
        const bool isHeld = stage_ == Stage::Held;
        const IconOnlyButton button{.icon = "mic",
                                    .label = isHeld ? "Relâchez pour envoyer le vocal" : "Enregistrer un vocal",
                                    .look = ButtonLook::Primary,
                                    .isRound = true,
                                    .onTap = [this] { start(record(false)); }};
        // A press shorter than 180 ms is left to the button's tap, which records without holding.
        // A longer one starts the held recording.
        const Drag held{.holdTime = 180ms,
                        .onStart = [this] { start(record(true)); },
                        .onMove = [this](QPointF offset) { followPointer(offset); },
                        .onEnd = [this](QPointF, QPointF) { letGo(); },
                        .child = button};
        const auto scaled = [held](const double& scale) -> View { return Layer{.scale = scale, .child = held}; };
        // The hint is centred over the button, with a negative inset when it is wider. Its
        // distance above grows from 60 to 92 as the way upwards goes from 0 to 80. The opposite
        // insets are computed so that exactly the hint's own width and height remain.
        const double aside = (theme.controlHeight - SlideToLockHint::width) / 2, above = 60 + 0.4 * way_.y();
        const Pinned hint{.left = aside,
                          .top = -above,
                          .right = aside,
                          .bottom = theme.controlHeight + above - SlideToLockHint::height,
                          .child = Layer{.child = SlideToLockHint{way_.y() / wayToLock}}};
        return Stack{{Eased<double>{isHeld ? 1.3 : 1.0, scaled, 120ms}, isHeld ? View{hint} : View{}}};
    }

    View lockedBar() {
        const std::function<void()> turn = [this] { start(pauseOrResume()); };
        return Row{
            .gap = gap8,
            .children = {IconOnlyButton{.icon = "trash-2", .label = "Supprimer le vocal", .onTap = [this] { drop(); }},
                         clock(*recorder_), Expanded{LiveLevelBars{recorder_->levels(), isPaused_}},
                         IconOnlyButton{.icon = isPaused_ ? "mic" : "pause",
                                        .label = isPaused_ ? "Reprendre" : "Mettre en pause",
                                        .look = ButtonLook::DestructiveGhost,
                                        .onTap = turn}}};
    }

    View heldBar(const Theme& theme) {
        return Row{.gap = gap8,
                   .children = {RecordingPulseBadge{}, clock(*recorder_), Expanded{cancelHint(way_.x(), theme)}}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const bool isIdle = stage_ == Stage::Idle;
        const View bar = isIdle ? view().writing : stage_ == Stage::Held ? heldBar(theme) : lockedBar();
        const IconOnlyButton send{.icon = "send-horizontal",
                                  .label = "Envoyer le vocal",
                                  .look = ButtonLook::Primary,
                                  .isRound = true,
                                  .onTap = [this] { finish(); }};
        // The microphone stays in place while it is held, even if there is a send button, because
        // it is the part that follows the pointer.
        const View end = stage_ == Stage::Locked       ? keyed("note", send)
                         : isIdle && view().sendButton ? view().sendButton
                                                       : microphone(theme);
        const View notice = notice_.isEmpty() ? View{} : View{DestructiveAlert{notice_}};
        const View line = Row{.gap = gap8, .across = Across::End, .children = {Expanded{bar}, end}};
        Column all{.gap = gap8};
        // Leaving these out while recording shifts the position of the line below, and its key is
        // what lets it be recognised as the same one.
        if (isIdle) all.children = view().above;
        // This line holds the pressed button, so it must stay the same part.
        all.children.insert(all.children.end(), {notice, keyed("line", line)});
        return CloseGuard{[this] { return stage_ != Stage::Idle; },
                          [this](CloseBy, const auto& again) { start(askToDrop(again)); }, all};
    }

    enum class Stage { Idle, Held, Locked } stage_ = Stage::Idle;
    std::unique_ptr<Recorder> recorder_;
    // isPressed_ tells of the finger or mouse, not of the recording: it can be false again before
    // the microphone has started.
    bool isPressed_ = false, isPaused_ = false;
    QPointF way_;  // the pointer's way since the button was pressed
    QString notice_;
    Subscription pages_;
};
OpenedPart VoiceNoteCapture::open() { return openState<VoiceNoteCapture>(); }
