/*
 * Draws amounts per day as curves or bars and lets the pointer or the keyboard read one day at a
 * time. A Plot maps days and amounts to pixels; the painting functions, the marks of the day being
 * read and the hit test all go through it, which keeps them aligned. The chart's state recomputes
 * its Plot whenever its room is measured, and the pointer and key callbacks then use that stored
 * Plot. The picture is a layer of its own under the marks, so moving to another day changes only
 * the day index and the marks. The painting code expects at least one line, and an amount in each
 * line for each day.
 */
#include "app/kit/charts.h"

#include <cmath>
#include <QKeyEvent>
#include <QLocale>
#include <QPainterPath>

#include "app/kit/theme.h"
#include "engine/views/spoken.h"
#include "engine/views/surface.h"
#include "engine/views/text_shaping.h"

namespace {

// --- where days and amounts stand

struct Plot {
    // In the chart's own coordinates, without the margins for the labels.
    QRectF area;
    AmountScale scale;
    int days = 1;
    bool hasColumns = false;  // a day is as wide as its share, instead of a point

    // Also used for curves, as a measure of how crowded the days are.
    double columnWidth() const { return area.width() / days; }
    // Columns are centred in their share, while points run from edge to edge. With 5 days on a
    // width of 400, columns stand at 40, 120 … 360 and points at 0, 100 … 400. A single point is
    // centred too, as `days - 1` would divide by zero.
    double x(int day) const {
        if (hasColumns || days == 1) return area.left() + (day + 0.5) * columnWidth();
        return area.left() + day * area.width() / (days - 1);
    }
    // Linear, with `least` at the bottom edge. Needs `most` above `least`; both ways of making a
    // scale here see to that.
    double y(double amount) const {
        return area.bottom() - (amount - scale.least) / (scale.most - scale.least) * area.height();
    }
    // The inverse of x() for both looks, since it measures between the first and the last day's x.
    // Positions beyond them are clamped to the nearest day. With one day both ends coincide, hence
    // the early return.
    int dayAt(double at) const {
        if (days == 1) return 0;
        const double share = (at - x(0)) / (x(days - 1) - x(0));
        return std::clamp(int(std::lround(share * (days - 1))), 0, days - 1);
    }
    // Labels 72 wide on days 20 wide need 3.6 days, so every 4th day is labelled.
    int daysPerLabel(double labelRoom) const { return std::max(1, int(std::ceil(labelRoom / columnWidth()))); }
};

// The smallest of 1, 2, 5 or 10 times a power of ten that is not below `least`: 230 has the
// magnitude 100 and gives 500, 700 gives 1000. Zero or less gives 1, so a step can be divided by.
double roundStep(double least) {
    if (least <= 0) return 1;
    const double magnitude = std::pow(10, std::floor(std::log10(least)));
    for (const double factor : {1, 2, 5})
        if (least <= factor * magnitude) return factor * magnitude;
    return 10 * magnitude;
}

std::vector<double> stepsOf(const AmountScale& scale) {
    std::vector<double> steps;
    // The half step of tolerance keeps the last amount when the repeated addition ends slightly
    // above `most`.
    for (double amount = scale.least; amount <= scale.most + scale.step / 2; amount += scale.step)
        steps.push_back(amount);
    return steps;
}

// At least zero, even if all amounts are losses. The line must have amounts, as the result of
// max_element is dereferenced.
qint64 highest(const ChartLine& line) { return std::max<qint64>(0, *std::ranges::max_element(line.amounts)); }

// One scale serves all lines and includes zero. The left margin follows the widest amount label,
// so the scale must be known before the area.
Plot curvesPlot(const DayChart& chart, QSizeF size, const FontFace& face) {
    qint64 least = 0, most = 0;
    for (const ChartLine& line : chart.lines) {
        least = std::min(least, *std::ranges::min_element(line.amounts));
        most = std::max(most, highest(line));
    }
    Plot plot{.scale = roundScale(least, most), .days = int(chart.days.size())};
    double labels = 50;
    for (const double amount : stepsOf(plot.scale))
        labels = std::max(labels, shapedLine(formatMoneyCompact(amount), face)->width());
    plot.area = QRectF{{}, size}.adjusted(labels + 6, 8, -8, -24);
    return plot;
}

constexpr double lineAboveBars = 22;  // room for the amounts of the day that is pointed to

// A day without sales still has a foot to stand on.
Plot barsPlot(const DayChart& chart, QSizeF size) {
    // `foot` is the height in pixels of a bar for zero, `below` the room for the day labels.
    constexpr double foot = 8, below = 18;
    // Only the first line sets the height of the bars. At least 1, as a scale of only zeros would
    // have no extent.
    const double most = std::max<double>(1, double(highest(chart.lines.front())));
    const QRectF area = QRectF{{}, size}.adjusted(0, lineAboveBars, 0, -below);
    return {.area = area,
            .scale = {.least = -most * foot / (area.height() - foot), .most = most},
            .days = int(chart.days.size()),
            .hasColumns = true};
}

Plot plotOf(const DayChart& chart, QSizeF size, const FontFace& face) {
    return chart.look == ChartLook::Bars ? barsPlot(chart, size) : curvesPlot(chart, size, face);
}

// --- painting

// Texts at the chart's sides.
struct Labels {
    // A reference, which copies of Labels in painting callbacks share, so the face must outlive
    // them.
    const FontFace& face;
    QColor color;

    // `at` is the middle of its height, and as much of its width as `share` says.
    void paint(QPainter& painter, const QString& text, QPointF at, double share, double rightmost = 1e9) const {
        const auto line = shapedLine(text, face);
        // Kept within `rightmost` first and the left edge second: a text too wide for both starts
        // at 0.
        const double left = std::max(0.0, std::min(at.x() - line->width() * share, rightmost - line->width()));
        painter.setPen(color);
        line->draw(painter, {left, at.y() - face.metrics.height() / 2});
    }
};

QString dayLabel(const QDate& day) {
    // A fixed locale, so the month names don't follow the system's language; static, to build it
    // once.
    static const QLocale french{QLocale::French, QLocale::France};
    return french.toString(day, "dd MMM");
}

void paintAmounts(QPainter& painter, const Plot& plot, const Labels& labels, const QColor& grid) {
    QPen dashes{grid, 1};
    dashes.setDashPattern({3, 3});
    // The default square cap would lengthen each dash at both ends and narrow the gaps.
    dashes.setCapStyle(Qt::FlatCap);
    for (const double amount : stepsOf(plot.scale)) {
        const double y = plot.y(amount);
        // Set anew for each line, because painting a label changes the painter's pen.
        painter.setPen(dashes);
        painter.drawLine(QPointF{plot.area.left(), y}, QPointF{plot.area.right(), y});
        labels.paint(painter, formatMoneyCompact(amount), {plot.area.left() - 6, y}, 1);
    }
}

void paintDays(QPainter& painter, const Plot& plot, const DayChart& chart, const Labels& labels) {
    constexpr int month = 31;
    // Up to 31 columns show just the day's number, which needs 20 pixels instead of 72. Beyond
    // that, numbers would repeat and need their month.
    const bool isNumber = plot.hasColumns && plot.days <= month;  // of a day that is named only once
    const int every = plot.daysPerLabel(isNumber ? 20 : 72);
    for (int day = 0; day < plot.days; day += every) {
        const QDate& date = chart.days[day];
        labels.paint(painter, isNumber ? QString::number(date.day()) : dayLabel(date),
                     {plot.x(day), plot.area.bottom() + (plot.hasColumns ? 11 : 14)}, 0.5,
                     plot.area.right() + (plot.hasColumns ? 0 : 8));
    }
}

void paintCurve(QPainter& painter, const Plot& plot, const ChartLine& line) {
    const int last = plot.days - 1;
    const auto point = [&](int day) { return QPointF{plot.x(day), plot.y(double(line.amounts[day]))}; };
    // Both control points lie halfway between the days, one at each day's height. The curve
    // therefore leaves and arrives horizontally and doesn't swing beyond the two amounts.
    const auto goOnTo = [&](int day, QPainterPath& path) {  // level at each day
        const QPointF from = point(day - 1), to = point(day);
        const double middle = (from.x() + to.x()) / 2;
        path.cubicTo({middle, from.y()}, {middle, to.y()}, to);
    };
    // The filled shape goes down to the bottom of the area, not to the zero line, so it also has a
    // height under losses.
    QPainterPath below{{plot.x(0), plot.area.bottom()}};
    below.lineTo(point(0));
    for (int day = 1; day <= last; ++day) goOnTo(day, below);
    below.lineTo(plot.x(last), plot.area.bottom());
    QLinearGradient fade{plot.area.topLeft(), plot.area.bottomLeft()};
    fade.setColorAt(0.05, faded(line.color, 0.8));
    fade.setColorAt(0.95, faded(line.color, 0.05));
    painter.setRenderHint(QPainter::Antialiasing, false);  // the line covers its edge
    painter.fillPath(below, fade);
    painter.setRenderHint(QPainter::Antialiasing);

    const bool isCrowded = plot.columnWidth() < 4;
    painter.setPen(QPen{line.color, isCrowded ? 1.0 : 2.0, Qt::SolidLine, Qt::RoundCap});
    // An empty brush keeps drawPath from filling the stretches. A single day has no stretch and is
    // shown as a dot, which needs the brush.
    painter.setBrush(last == 0 ? QBrush{line.color} : QBrush{});
    if (last == 0) painter.drawEllipse(point(0), 3, 3);
    for (int day = 1; day <= last; ++day) {  // one by one: a long path takes ten times as long
        QPainterPath stretch{point(day - 1)};
        goOnTo(day, stretch);
        painter.drawPath(stretch);
    }
}

void paintBars(QPainter& painter, const Plot& plot, const DayChart& chart) {
    // A bar is at most 48 wide, with a gap of 1.5 on each side or a quarter of a very narrow
    // column. A column of 100 gets gaps of 26 and a bar of 48; one of 20 gets a bar of 17; one of
    // 4 gets gaps of 1 and a bar of 2.
    const double width = plot.columnWidth(), gap = std::max(std::min(1.5, width / 4), (width - 48) / 2);
    for (int day = 0; day < plot.days; ++day) {
        // A negative amount in any line pales the bar, though only the first line gives its
        // height.
        const bool isLoss = std::ranges::any_of(chart.lines, [day](auto& line) { return line.amounts[day] < 0; });
        // A large loss would lie below the area; the limit keeps the bar's height from turning
        // negative.
        const double top = std::min(plot.y(double(chart.lines.front().amounts[day])), plot.area.bottom());
        const QRectF bar{plot.x(day) - width / 2 + gap, top, width - 2 * gap, plot.area.bottom() - top};
        paintBox(painter, bar, faded(chart.lines.front().color, isLoss ? 0.35 : 1), {}, 3);
    }
}

const FontFace& labelFace(const Context& context) {
    return fontFace({.size = themeOf(context).text.extraSmall}, context.find<TextDefaults>());
}

// The parts of the picture that stay while the user moves from day to day.
struct Drawing {
    // A copy of the whole chart, compared by value: another day being read leaves it equal.
    DayChart chart;
    bool operator==(const Drawing&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const Labels labels{labelFace(context), theme.mutedText};
        // Painting happens later, so the chart is captured by value. The Plot is worked out again
        // from the painted size, which has to match the measured one for the marks to meet the
        // picture.
        return Painted{.paint = [chart = chart, labels, grid = theme.border](QPainter& painter, const QRectF& bounds) {
            painter.translate(bounds.topLeft());
            const Plot plot = plotOf(chart, bounds.size(), labels.face);
            paintDays(painter, plot, chart, labels);
            // Bars have neither grid nor amounts. For curves the grid comes first, so that it lies
            // under them.
            if (chart.look == ChartLook::Bars) return paintBars(painter, plot, chart);
            paintAmounts(painter, plot, labels, grid);
            for (const ChartLine& line : chart.lines) paintCurve(painter, plot, line);
        }};
    }
};

// --- one day, read

View swatch(const QColor& color) { return Box{.width = 8, .height = 8, .fill = color, .radius = 2}; }

// Holds references to the chart and its Plot, so it is meant to be made and used within one call.
struct DayReading {
    const DayChart& chart;
    const Plot& plot;
    int day;

    QString text(const QString& separator) const {
        QStringList texts{formatLongDateFr(chart.days[day])};
        for (const ChartLine& line : chart.lines) texts << line.name + " " + chart.amountText(line.amounts[day]);
        return texts.join(separator);
    }

    // A line above all bars, as a card would hide too many.
    std::vector<View> onBars(const Theme& theme) const {
        const double width = plot.columnWidth();
        const TextStyle style{.size = theme.text.extraSmall, .align = TextAlign::Center, .shrinks = true};
        const View band = Box{.width = width, .height = plot.area.height(), .fill = faded(theme.foreground, 0.12)};
        return {Pinned{.left = plot.x(day) - width / 2, .top = plot.area.top(), .child = band},
                Pinned{.left = 0, .top = 0, .right = 0, .child = Text{text(" · "), style}}};
    }

    std::vector<View> onCurves(const Theme& theme, double room) const {
        const double x = plot.x(day);
        const View rule = Box{.width = 1, .height = plot.area.height(), .fill = theme.mutedText};
        std::vector<View> marks{Pinned{.left = x, .top = plot.area.top(), .child = rule}};
        for (const ChartLine& line : chart.lines) {
            constexpr double size = 10;
            const View dot =
                Box{.width = size, .height = size, .fill = line.color, .border = {theme.card, 2}, .radius = size / 2};
            const double y = plot.y(double(line.amounts[day]));
            marks.push_back(Pinned{.left = x - size / 2, .top = y - size / 2, .child = dot});
        }
        // The card lies beside the day, on the side where there is more room.
        constexpr double width = 232;
        // In a room of 600, a day at 100 has the card to its right, and a day at 500 has it to its
        // left. The limits keep it from passing the edge on its side.
        const double left = x < room / 2 ? std::min(x + gap12, room - width) : std::max(x - gap12 - width, 0.0);
        marks.push_back(Pinned{.left = left, .top = 0, .child = Box{.width = width, .child = card(theme)}});
        return marks;
    }

    View card(const Theme& theme) const {
        const TextStyle small{.size = theme.text.extraSmall, .maxLines = 1};
        TextStyle date = small, amount = small;
        date.color = theme.mutedText;
        amount.weight = 600;
        amount.equalFigures = true;
        Column lines{.gap = gap4, .children = {Text{formatDateDayMonthYear(chart.days[day]), date}}};
        for (const ChartLine& line : chart.lines)
            lines.children.push_back(Row{.gap = gap8,
                                         .children = {swatch(line.color), Expanded{Text{line.name, small}},
                                                      Text{formatMoney(line.amounts[day]), amount}}});
        return Box{.padding = {gap12, gap8},
                   .fill = theme.card,
                   .border = {theme.border},
                   .radius = theme.controlRadius,
                   .shadow = {faded(Qt::black, 0.1), 8, 2},
                   .child = lines};
    }
};

// --- the pointer and the keyboard on a chart

struct Readable {
    // What is spoken for the chart as a whole.
    QString name;
    std::function<void(double x)> onPointed;
    // Returns whether the key was used.
    std::function<bool(int key)> onKey;  // and `End` when the focus comes
    std::function<void()> onLeft;
    View child;
    static OpenedPart open();
};

class ReadableSurface final : public Surface<QWidget> {
public:
    ReadableSurface(Part& part, QWidget* parent) : Surface{part, parent} {
        // Without tracking, Qt reports moves only while a button is held.
        setMouseTracking(true);
        // Focus comes by keyboard; a click reads a day without taking it.
        setFocusPolicy(Qt::TabFocus);
    }
    Readable view;
    FocusLine focusLine;

protected:
    void mouseMoveEvent(QMouseEvent* event) override { point(*event); }
    void mousePressEvent(QMouseEvent* event) override { point(*event); }
    void leaveEvent(QEvent*) override { callSafely(view.onLeft); }
    void keyPressEvent(QKeyEvent* event) override {
        bool isTaken = false;
        // Arrow keys can carry the keypad modifier, so it is let through. Other combinations stay
        // unaccepted and go on to the parent.
        if (event->modifiers() == Qt::NoModifier || event->modifiers() == Qt::KeypadModifier)
            attempt([&] { isTaken = view.onKey(event->key()); });
        event->setAccepted(isTaken);
    }
    void focusInEvent(QFocusEvent* event) override {
        Surface::focusInEvent(event);
        // Starts the reading at the last day, so a keyboard user has a day to move from and hears
        // it at once.
        attempt([this] { view.onKey(Qt::Key_End); });
    }
    void focusOutEvent(QFocusEvent* event) override {
        Surface::focusOutEvent(event);
        callSafely(view.onLeft);
    }
    void paintEvent(QPaintEvent* event) override {
        Surface::paintEvent(event);
        if (!hasFocus()) return;
        QPainter painter{this};
        painter.setRenderHint(QPainter::Antialiasing);
        paintBox(painter, rect(), {}, {focusLine.color, focusLine.width}, 4);
    }

private:
    void point(QMouseEvent& event) {
        callSafely(view.onPointed, event.position().x());
        // The chart only looks at the event; ignored, it still reaches the parent widget.
        event.ignore();
    }
};

class ReadablePart final : public WidgetPart<Readable, ReadableSurface> {
public:
    QString spokenText() const override { return view().name; }
    // The labels and marks inside would be read without context; days are announced by the state
    // instead.
    bool hidesChildText() const override { return true; }
    QAccessible::Role spokenRole() const override { return QAccessible::Chart; }

private:
    void shown(const Readable* previous) override {
        widget()->view = view();
        widget()->focusLine = inherited<FocusLine>();
        WidgetPart::shown(previous);
    }
    // The focus line's colour can change without a new view, which calls for a repaint.
    void inheritedChanged() override {
        widget()->focusLine = inherited<FocusLine>();
        widget()->update();
    }
};

OpenedPart Readable::open() { return std::make_unique<ReadablePart>(); }

}  // namespace

class DayChart::State final : public ViewState<DayChart> {
    void updated(const DayChart& previous) override {
        // The day is an index, which could mean another date or lie past the end of the new days.
        // New amounts for the same days keep it.
        if (previous.days != view().days) day_.reset();
    }

    void read(std::optional<int> day) {
        // Rebuilds only when the day changes, so pointer moves within one day cost no new build.
        if (std::exchange(day_, day) != day) rebuild();
    }
    // Moves stop at the first and last day. With no day being read, the start is the last one, so
    // Left goes to the one before it. An unknown key returns before anything is announced.
    bool step(int key) {
        const int last = plot_.days - 1, now = day_.value_or(last);
        switch (key) {
            case Qt::Key_Left: read(std::max(now - 1, 0)); break;
            case Qt::Key_Right: read(std::min(now + 1, last)); break;
            case Qt::Key_Home: read(0); break;
            case Qt::Key_End: read(last); break;
            default: return false;
        }
        // Each case above has set the day, so it can be dereferenced.
        announce(context(), DayReading{view(), plot_, *day_}.text(", "));
        return true;
    }

    View build(Context&) override {
        const double height = view().look == ChartLook::Bars ? lineAboveBars + 118 : 280;
        const auto draw = [this](Context& context, QSizeF room) -> View {
            // Stored for dayAt() and step(), which run between builds and must see the geometry on
            // screen.
            plot_ = plotOf(view(), room, labelFace(context));
            Stack stack{{Drawing{view()}}};
            if (!day_) return stack;
            const Theme& theme = themeOf(context);
            const DayReading reading{view(), plot_, *day_};
            // Added after the drawing, so the marks lie on top of it.
            std::ranges::move(plot_.hasColumns ? reading.onBars(theme) : reading.onCurves(theme, room.width()),
                              std::back_inserter(stack.children));
            return stack;
        };
        return Readable{.name = view().name,
                        .onPointed = [this](double x) { read(plot_.dayAt(x)); },
                        .onKey = [this](int key) { return step(key); },
                        .onLeft = [this] { read(std::nullopt); },
                        .child = Box{.height = height, .child = Measured{draw}}};
    }

    std::optional<int> day_;
    Plot plot_;
};
OpenedPart DayChart::open() { return openState<DayChart>(); }

// Uses the same swatch as the card of a day, so a line's colour looks alike in both.
View ChartLegend::build(Context& context) const {
    const TextStyle style{.size = themeOf(context).text.small};
    Wrap legend{.gap = gap16, .rowGap = gap4, .along = Along::Center};
    for (const ChartLine& line : lines)
        legend.children.push_back(Row{.gap = 6, .children = {swatch(line.color), Text{line.name, style}}});
    return legend;
}

// Four steps from zero without losses, six in all with them, the extra ones making up for rounding
// both ends outward. From 0 to 900 the step is 500 and the scale runs from 0 to 2000. From -100 to
// 700 the step is 200, one step lies below zero, and it runs from -200 to 1000. Expects `least` at
// or below zero and `most` at or above it, as curvesPlot passes them.
AmountScale roundScale(qint64 least, qint64 most) {
    const double step = roundStep((double(most) - double(least)) / 4);  // the difference may be too large for a qint64
    const double below = std::ceil(-double(least) / step);
    return {.least = -below * step, .most = (below > 0 ? 6 - below : 4) * step, .step = step};
}
