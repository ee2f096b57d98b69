/*
 * Draws sound as rows of upright strokes and animates two signs shown around a recording. The
 * note's waveform invents its bars from the seed alone, so no audio is needed and the same seed
 * gives the same picture, while the live bars draw the levels they are handed. Both go through
 * prepare, which sets the pen, and drawBar, which draws around a middle line. The badge and the
 * lock hint each own a motion whose ticks rebuild them, and derive their look from its position.
 */
#include "app/kit/voice_visuals.h"

#include <QPainter>

#include "app/kit/theme.h"
#include "engine/views/motion.h"

namespace {

constexpr int barCount = 30;

// Shares of the height.
std::array<double, barCount> barsOf(qint64 seed) {
    constexpr quint64 low31 = 0x7fffffff;
    // Only the low 31 bits of the seed count, and 0 is raised to 1, so seeds 0 and 1 give the same
    // bars.
    quint64 state = std::max<quint64>(quint64(seed) & low31, 1);
    std::array<double, barCount> raw{}, bars{};
    for (double& each : raw) {
        state = (state * 1103515245 + 12345) & low31;
        // Dropping 16 of 31 bits leaves 0 to 32767, so the share runs from 0 to 1.
        each = double(state >> 16) / 32767;
    }
    for (int i = 0; i < barCount; ++i) {
        // A bar weighs double against its neighbours, and an end bar stands in for the neighbour
        // it lacks. The result stays within 0.2 and 1, so no bar vanishes: 0, 1, 0 gives 2 / 4 *
        // 0.8 + 0.2 = 0.6.
        const double around = raw[std::max(i - 1, 0)] + 2 * raw[i] + raw[std::min(i + 1, barCount - 1)];
        bars[i] = around / 4 * 0.8 + 0.2;
    }
    return bars;
}

void drawBar(QPainter& painter, double x, double middle, double half) {
    painter.drawLine(QPointF{x, middle - half}, QPointF{x, middle + half});
}

void prepare(QPainter& painter, const QColor& ink, double width) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen{ink, width, Qt::SolidLine, Qt::RoundCap});
}

QVariantList asVariants(const std::deque<double>& levels) { return {levels.begin(), levels.end()}; }

}  // namespace

QString formatRecordingClock(Millis time) {
    // Cuts off the part of a second. Minutes run on past the hour: 3725 seconds read 62:05.
    const qint64 seconds = time / 1s;
    return QString{"%1:%2"}.arg(seconds / 60).arg(seconds % 60, 2, 10, QChar{'0'});
}

View VoiceNoteWaveform::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor heard = theme.accent, rest = faded(theme.mutedText, fade);
    const auto paint = [=, *this](QPainter& painter, const QRectF& bounds) {
        const auto bars = barsOf(seed);
        const double step = bounds.width() / barCount;
        for (int i = 0; i < barCount; ++i) {
            // A bar lights once progress reaches its middle: at 0.5 bar 14 (0.483) is lit and bar
            // 15 (0.517) isn't.
            prepare(painter, progress < (i + 0.5) / barCount ? rest : heard, 2.5);
            drawBar(painter, bounds.left() + step * (i + 0.5), bounds.center().y(), bars[i] * bounds.height() / 2);
        }
    };
    return Painted{.size = {width, 26}, .paint = paint, .inputs = {seed, progress, heard, rest}};
}

View LiveLevelBars::build(Context& context) const {
    const QColor ink = faded(themeOf(context).mutedText, isPaused ? 0.5 : 1);
    const auto paint = [levels = levels, ink](QPainter& painter, const QRectF& bounds) {
        prepare(painter, ink, 3);
        // Starts half a pen's width inside the edge and walks back from the newest level. A width
        // of 100 holds 20 bars; older levels aren't drawn. Level 0 still gives a stroke 4 high.
        double x = bounds.right() - 1.5;
        for (auto level = levels.rbegin(); level != levels.rend() && x > bounds.left(); ++level, x -= 5)
            drawBar(painter, x, bounds.center().y(), *level * (bounds.height() / 2 - 2) + 2);
    };
    return Painted{.size = {0, 28}, .paint = paint, .inputs = {asVariants(levels), ink}};
}

class RecordingPulseBadge::State final : public ViewState<RecordingPulseBadge> {
    void opened() override { pulse_.swing(700ms); }
    View build(Context& context) override {
        const QColor& ink = themeOf(context).destructive;
        const double beat = Curve::easeInOut.at(pulse_.position());
        // As beat goes from 0 to 1 the halo grows from 0.7 to full size while it fades from 0.35
        // to 0.1, and the microphone gets stronger.
        const View halo = Layer{.opacity = 0.35 - 0.25 * beat,
                                .scale = 0.7 + 0.3 * beat,
                                .child = Box{.width = 36, .height = 36, .fill = ink, .radius = 18}};
        const View mark = Aligned{.child = Icon{"mic", 22, faded(ink, 0.55 + 0.45 * beat)}};
        return Box{.width = 36, .height = 36, .child = Stack{{halo, Layer{.child = mark}}}};
    }
    Motion pulse_{[this] { rebuild(); }};
};
OpenedPart RecordingPulseBadge::open() { return openState<RecordingPulseBadge>(); }

class SlideToLockHint::State final : public ViewState<SlideToLockHint> {
    void opened() override { bob_.swing(800ms); }
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // The clamp keeps the mix between the two colours when the finger goes beyond either end.
        const QColor ink = mix(theme.mutedText, theme.accent, std::clamp(view().progress, 0.0, 1.0));
        const View arrow = Layer{.shift = {0, 4 - 8 * bob_.position()}, .child = Icon{"chevron-up", 16, ink}};
        return Spoken{
            .label = "Glissez vers le haut pour verrouiller",
            .child = Box{
                .width = width,
                .height = height,
                .padding = {0, gap8},
                .fill = theme.background,
                .border = {theme.border},
                .radius = 24,
                .child = Column{.gap = gap4, .across = Across::Center, .children = {Icon{"lock", 18, ink}, arrow}}}};
    }
    Motion bob_{[this] { rebuild(); }};
};
OpenedPart SlideToLockHint::open() { return openState<SlideToLockHint>(); }
