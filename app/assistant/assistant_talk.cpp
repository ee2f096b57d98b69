/*
 * Draws the talk as bubbles: the user's words at the end side, the assistant's reply with its
 * texts, video and voice buttons at the start side, each with its time. It keeps no state: the
 * exchanges, the waiting flag and the scroll control come from the page, and whether a voice is
 * loading or playing is looked up by the voice's name. When nothing was said and no answer is
 * awaited, a greeting takes the place of the list.
 */
#include "app/assistant/assistant_talk.h"

#include "app/assistant/services/assistant.h"
#include "app/core/destinations.h"
#include "app/core/outside_links.h"
#include "app/core/sound.h"
#include "app/kit/avatars.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"

namespace {

constexpr double widest = 420, roundness = 14;

View portrait(double size) { return InitialsAvatar{.name = assistantName, .size = size, .letters = 1}; }

View timeOf(const Exchange& exchange, const Theme& theme) {
    return Text{formatClockTime(exchange.time),
                {.size = theme.text.extraSmall, .color = theme.mutedText, .equalFigures = true}};
}

// The arguments are copies, since the coroutine goes on after the tap's handler has returned. Only
// a failure is told.
Task<void> watchVideo(Context from, QString address) {
    if (!co_await openExternalUrl(address))
        showToast(from, {.title = "La vidéo ne peut pas être ouverte ici.", .isFailure = true});
}

// Keeps nothing but the name of the voice, so two exchanges with the same voice show the same
// state.
struct VoiceButton {
    QString voice;

    View build(Context& context) const {
        const Sound sound = soundCalled(context, voice);
        const bool hasFailed = sound.failure != SoundFailure::None;
        // isPlaying is captured when the button is built, so a tap does what its label said at
        // that moment.
        const auto turn = [context, voice = voice, isPlaying = sound.isPlaying] {
            const SoundSource fetch = [providers = context.providers(), voice] { return fetchVoice(providers, voice); };
            if (isPlaying) return stopSounds(context);
            // Comes before playing, so that two answers aren't heard at once. A voice that has
            // failed takes the same path and is tried again.
            silenceSounds(context);
            start(playSound(context, voice, fetch));
        };
        return AppButton{.label = hasFailed         ? "Voix indisponible, réessayer"
                                  : sound.isPlaying ? "Pause"
                                                    : "Écouter",
                         .look = hasFailed ? ButtonLook::DestructiveGhost : ButtonLook::Ghost,
                         .size = ButtonSize::Small,
                         .icon = sound.isPlaying ? "pause" : "play",
                         .isBusy = sound.isLoading,
                         .onTap = turn};
    }
};

// Lines up the button's label with the text above it.
View inLine(const View& smallButton) { return Box{.padding = {-10, 0, 0, 0}, .child = smallButton}; }

View question(const Exchange& exchange, const Theme& theme) {
    // The service may name no question, and the page may have no label to put there; the dots then
    // keep the bubble from being empty.
    const QString words = exchange.said.question.value_or(QString{});
    const View text = Text{words.isEmpty() ? "…" : words};
    const View bubble =
        Box{.maxWidth = widest,
            .padding = {gap12, gap8},
            .fill = faded(theme.accent, 0.12),
            .radius = {roundness, roundness, 4, roundness},
            .child = Row{.gap = gap12, .across = Across::End, .children = {Shrinking{text}, timeOf(exchange, theme)}}};
    return Row{.along = Along::End, .children = {Shrinking{bubble}}};
}

View answer(const Context& context, const Exchange& exchange, const Theme& theme) {
    const ReponseAssistant& said = exchange.said;
    const QString video = said.video.value_or(QString{});
    const auto watch = [context, video] { start(watchVideo(context, video)); };
    // Parts without content are left out, so a reply made up by the page shows just its text and
    // time. In the last row an empty Box stands in for a missing voice button: the row spreads two
    // children, which keeps the time at the far end.
    const View texts =
        Column{.gap = gap4,
               .children = {Text{assistantName, {.weight = 600}}, said.reponse.isEmpty() ? View{} : Text{said.reponse},
                            said.wolof.isEmpty() ? View{} : Text{said.wolof, {.isItalic = true}},
                            video.isEmpty() ? View{}
                                            : AppButton{.label = "Voir la vidéo",
                                                        .look = ButtonLook::Outline,
                                                        .size = ButtonSize::Small,
                                                        .icon = "external-link",
                                                        .onTap = watch},
                            Row{.gap = gap12,
                                .along = Along::Spread,
                                .children = {said.voix.isEmpty() ? View{Box{}} : inLine(VoiceButton{said.voix}),
                                             timeOf(exchange, theme)}}}};
    const View bubble = Box{.maxWidth = widest,
                            .padding = {gap12, gap8},
                            .fill = theme.background,
                            .border = {theme.border},
                            .radius = {4, roundness, roundness, roundness},
                            .child = texts};
    return Row{.gap = gap8, .across = Across::Start, .children = {portrait(28), Shrinking{bubble}}};
}

View pill(const QString& text, const Theme& theme) {
    return Box{.padding = {gap12, gap4},
               .fill = theme.muted,
               .radius = 14,
               .child = Text{text, {.size = theme.text.extraSmall, .color = theme.mutedText}}};
}

View greeting(Context& context) {
    const Theme& theme = themeOf(context);
    const auto& session = context.watch(sessionProvider).session;
    // Gives an empty view for a page that the session can't open, so nobody is invited to ask for
    // what handleReply would refuse.
    const auto example = [&](const char* page, const char* words) {
        return canAccess(page, session) ? pill(words, theme) : View{};
    };
    return Column{.gap = gap12,
                  .across = Across::Center,
                  .children = {portrait(64), Text{QString{"Salam, je suis "} + assistantName, {.weight = 600}},
                               Text{"Demandez en wolof", {.color = theme.mutedText}},
                               example("/ventes", "« Ñaata laa jaay tey ? »"),
                               example("/stock", "« Dama bëgg def entrée de stock »")}};
}

}  // namespace

View AssistantTalk::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // isAnswering counts too: the greeting goes as soon as the first question is sent, before
    // there is any exchange to show.
    if (exchanges.empty() && !isAnswering) return Aligned{.child = Scroll{.child = greeting(context)}};
    Column all{.gap = gap12, .children = {Row{.along = Along::Center, .children = {pill("Aujourd’hui", theme)}}}};
    for (const Exchange& exchange : exchanges)
        all.children.push_back(
            Column{.gap = gap8, .children = {question(exchange, theme), answer(context, exchange, theme)}});
    // Stands last, where the awaited answer will appear.
    if (isAnswering) all.children.push_back(AssistantTypingIndicator{});
    // The page hands in the same control for each build, and the list starts at its end, where the
    // newest exchange is.
    return Scroll{
        .control = scroll, .startsAtEnd = true, .child = Box{.padding = {gap12, gap12, gap12, gap16}, .child = all}};
}
