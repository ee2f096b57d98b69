#include "engine/views/text.h"

#include <cmath>
#include <QHelpEvent>

#include "engine/views/line_breaking.h"
#include "engine/views/part.h"
#include "engine/views/tap.h"
#include "engine/views/text_shaping.h"
#include "engine/views/tooltip.h"

namespace {

struct LaidOutText {
    std::vector<std::shared_ptr<const ShapedLine>> lines;
    double width = 0, lineHeight = 0, scale = 1;

    QSizeF size() const { return {std::ceil(width), std::ceil(lineHeight * double(lines.size()))}; }
};

constexpr double tolerance = 0.6;  // widths are rounded up on the way

// The lines of a text, as far as there is room for it.
std::vector<QString> linesOf(const QString& text, const TextStyle& style, const FontFace& face, double width) {
    const auto fits = [&](const QString& line) {
        return shapedLine(line, face, style.equalFigures)->width() <= width + tolerance;
    };
    const bool isOneLine = !text.contains('\n');
    if (isOneLine && (style.shrinks || fits(text))) return {text};
    std::vector<QString> lines{text};
    if (!isOneLine || style.maxLines != 1) lines = breakLines(text, face.font, std::max(1.0, width), style.maxLines);
    if (!fits(lines.back())) lines.back() = face.metrics.elidedText(lines.back(), Qt::ElideRight, width);
    return lines;
}

LaidOutText layOut(const QString& text, const TextStyle& style, const TextDefaults& defaults, double width) {
    const FontFace& face = fontFace(style, defaults);
    LaidOutText result;
    result.lineHeight = face.size * (style.lineHeight > 0 ? style.lineHeight : defaults.lineHeight);
    for (const QString& line : linesOf(text, style, face, width)) {
        result.lines.push_back(shapedLine(line, face, style.equalFigures));
        result.width = std::max(result.width, result.lines.back()->width());
    }
    if (!style.shrinks) return result;
    const double longest =
        style.shrinksWith.isEmpty() ? 0 : shapedLine(style.shrinksWith, face, style.equalFigures)->width();
    if (const double needed = std::max(result.width, longest); needed > width + tolerance) {
        result.scale = std::max(0.1, width / needed);
        result.width *= result.scale;
    }
    return result;
}

}  // namespace

QSizeF measureText(const QString& text, const TextStyle& style, const TextDefaults& defaults, double width) {
    return layOut(text, style, defaults, width).size();
}

class TextPart final : public PartOf<Text> {
public:
    QString spokenText() const override { return view().text; }
    std::optional<double> baseline() const override {
        const auto& metrics = fontFace(view().style, defaults_).metrics;
        return (laidOut_.lineHeight - metrics.height()) / 2 + metrics.ascent();
    }

private:
    void shown(const Text* previous) override {
        defaults_ = inherited<TextDefaults>();
        if (!previous) return;
        if (previous->text != view().text || !(withoutColor(previous->style) == withoutColor(view().style)))
            layoutChanged();
        lookChanged();
    }
    void inheritedChanged() override {
        const TextDefaults before = std::exchange(defaults_, inherited<TextDefaults>());
        if (!(withoutColor(before) == withoutColor(defaults_))) layoutChanged();
        lookChanged();
    }
    template <class Style>
    static Style withoutColor(Style style) {
        style.color = {};
        return style;
    }

    QSizeF arrange(const Constraints& constraints) override {
        laidOut_ = layOut(view().text, view().style, defaults_,
                          constraints.maxWidth == unbounded ? 1e9 : constraints.maxWidth);
        return laidOut_.size();
    }

    // A cut text can be read whole under the pointer.
    bool intercepts(QWidget& receiver, QEvent& event) override {
        if (event.type() != QEvent::ToolTip || host() != &receiver || !receiver.toolTip().isEmpty()) return false;
        if (!isCut() || !boundsOnHost().contains(static_cast<QHelpEvent&>(event).pos())) return false;
        showTooltip(context(), view().text);
        return true;
    }
    bool isCut() const {
        const TextStyle& style = view().style;
        const auto lines = linesOf(view().text, style, fontFace(style, defaults_), size().width());
        return lines.back().endsWith(u'…') && !view().text.endsWith(u'…');
    }

    bool paintsItself() const override { return !view().text.isEmpty(); }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        const TextStyle& style = view().style;
        const QColor color = style.color.isValid() ? style.color : defaults_.color;
        const double inner = fontFace(style, defaults_).metrics.height();
        painter.setPen(color);
        double top = bounds.top();
        for (const auto& line : laidOut_.lines) {
            const double slack = bounds.width() - line->width() * laidOut_.scale;
            const double x = bounds.left() + (style.align == TextAlign::Start ? 0
                                              : style.align == TextAlign::End ? slack
                                                                              : slack / 2);
            const double down = (laidOut_.lineHeight - inner * laidOut_.scale) / 2;
            if (laidOut_.scale == 1) {
                line->draw(painter, {x, top + down});
            } else {
                painter.save();
                painter.translate(x, top + down);
                painter.scale(laidOut_.scale, laidOut_.scale);
                line->draw(painter, {0, 0});
                painter.restore();
            }
            paintRules(painter, {x, top, line->width() * laidOut_.scale, laidOut_.lineHeight}, color);
            top += laidOut_.lineHeight;
        }
    }
    void paintRules(QPainter& painter, const QRectF& line, const QColor& color) const {
        const double size = fontFace(view().style, defaults_).size, thickness = std::max(1.0, size / 14);
        const double baseline = line.top() + *this->baseline();
        if (view().style.isStruck)
            painter.fillRect(QRectF{line.left(), baseline - size * 0.28, line.width(), thickness}, color);
        if (view().style.isUnderlined)
            painter.fillRect(QRectF{line.left(), baseline + size * 0.12, line.width(), thickness}, color);
    }

    TextDefaults defaults_;
    LaidOutText laidOut_;
};

// Links are tappable parts without a look of their own, laid over the words.
class ParagraphPart final : public PartOf<Paragraph> {
public:
    QString spokenText() const override {
        QString all;
        for (const TextRun& run : view().runs) all += run.text;
        return all;
    }

private:
    void shown(const Paragraph* previous) override {
        defaults_ = inherited<TextDefaults>();
        if (previous) layoutChanged();
        lookChanged();
        std::vector<View> links;
        for (const TextRun& run : view().runs) {
            if (!run.onTap) continue;
            links.push_back(Tap{.onTap = run.onTap, .spokenLabel = run.text, .role = Role::Link, .radius = 4});
            links.push_back(Tap{.onTap = run.onTap, .role = Role::None, .takesFocus = false});  // on the next line
        }
        show(links);
    }
    void inheritedChanged() override {
        defaults_ = inherited<TextDefaults>();
        layoutChanged();
        lookChanged();
    }

    QSizeF arrange(const Constraints& constraints) override {
        const auto links = writeRuns();
        const TextStyle& style = view().style;
        const bool fills = style.align != TextAlign::Start && constraints.maxWidth != unbounded;
        layout_->setTextOption(QTextOption{!fills                             ? Qt::AlignLeft
                                           : style.align == TextAlign::Center ? Qt::AlignHCenter
                                                                              : Qt::AlignRight});
        const double lineHeight =
            fontFace(style, defaults_).size * (style.lineHeight > 0 ? style.lineHeight : defaults_.lineHeight);
        const double width = constraints.maxWidth == unbounded ? 1e6 : constraints.maxWidth;
        double top = 0, widest = 0;
        layout_->beginLayout();
        for (QTextLine line = layout_->createLine(); line.isValid(); line = layout_->createLine()) {
            line.setLineWidth(width);
            line.setPosition({0, top + (lineHeight - line.height()) / 2});
            widest = std::max(widest, line.naturalTextWidth());
            top += lineHeight;
        }
        layout_->endLayout();
        for (size_t i = 0; i < links.size(); ++i) {
            const auto [start, end] = links[i];
            const int lineEnd = cover(*children()[2 * i], start, end, lineHeight);
            cover(*children()[2 * i + 1], lineEnd, end, lineHeight);
        }
        return {fills ? width : std::ceil(widest), std::ceil(top)};
    }

    // Gives where in the whole text the links begin and end.
    std::vector<std::pair<int, int>> writeRuns() {
        QString text;
        QList<QTextLayout::FormatRange> formats;
        std::vector<std::pair<int, int>> links;
        for (const TextRun& run : view().runs) {
            const auto start = int(text.size());
            text += run.text;
            formats.push_back({start, int(run.text.size()), formatOf(run)});
            if (run.onTap) links.emplace_back(start, text.size());
        }
        layout_ = std::make_unique<QTextLayout>(text, fontFace(view().style, defaults_).font);
        layout_->setFormats(formats);
        layout_->setCacheEnabled(true);
        return links;
    }

    QTextCharFormat formatOf(const TextRun& run) const {
        const TextStyle style = resolved(run.style);
        QTextCharFormat format;
        format.setFont(fontFace(style, defaults_).font);
        format.setForeground(style.color.isValid() ? style.color : defaults_.color);
        format.setFontUnderline(style.isUnderlined);
        format.setFontStrikeOut(style.isStruck);
        return format;
    }

    // Lays a link over its words from `start` on, as far as their line goes, and gives where that ends.
    int cover(Part& link, int start, int end, double lineHeight) {
        const QTextLine line = layout_->lineForTextPosition(start);
        end = std::min(end, line.textStart() + line.textLength());
        const double from = line.cursorToX(start);
        link.fit(Constraints::exactly({line.cursorToX(end) - from, lineHeight}));
        link.moveTo({from, line.y() + (line.height() - lineHeight) / 2});
        return end;
    }

    TextStyle resolved(TextStyle style) const {
        const TextStyle& common = view().style;
        if (style.size == 0) style.size = common.size;
        if (style.weight == 0) style.weight = common.weight;
        if (!style.color.isValid()) style.color = common.color;
        if (style.family.isEmpty()) style.family = common.family;
        return style;
    }

    bool paintsItself() const override { return true; }
    void paint(QPainter& painter, const QRectF& bounds) const override { layout_->draw(&painter, bounds.topLeft()); }

    TextDefaults defaults_;
    std::unique_ptr<QTextLayout> layout_;
};

OpenedPart Text::open() { return std::make_unique<TextPart>(); }
OpenedPart Paragraph::open() { return std::make_unique<ParagraphPart>(); }
