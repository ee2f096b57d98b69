#include "engine/views/text_shaping.h"

#include <QCache>
#include <QTextLayout>

#include "engine/assets.h"

namespace {

constexpr QChar narrowBlank{0x202F};  // between the groups of a number; many faces lack it
constexpr double narrowBlankWidth = 0.2;
constexpr double wideBlankWidth = 0.32;    // among equal figures, where a 1 has room of its own at its sides
constexpr double equalFigureWidth = 0.94;  // of the widest figure, which has room to spare at its sides

struct LineKey {
    QString text;
    const FontFace* face;
    bool hasEqualFigures;
    bool operator==(const LineKey&) const = default;
};
size_t qHash(const LineKey& key, size_t seed) {
    return qHashMulti(seed, key.text, quintptr(key.face), key.hasEqualFigures);
}

QFont makeFont(const QString& family, double size, int weight, double letterSpacing, bool isItalic) {
    QFont font{family};
    font.setWeight(QFont::Weight(weight));
    font.setPixelSize(std::max(1, qRound(size)));
    if (size != qRound(size)) font.setPointSizeF(size * 72 / 96);
    if (letterSpacing != 0) font.setLetterSpacing(QFont::AbsoluteSpacing, letterSpacing);
    font.setItalic(isItalic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

}  // namespace

const FontFace& fontFace(const TextStyle& style, const TextDefaults& defaults) {
    const QString& family = style.family.isEmpty() ? defaults.family : style.family;
    const double size = style.size > 0 ? style.size : defaults.size;
    const int weight = style.weight > 0 ? style.weight : defaults.weight;
    using Key = std::tuple<QString, double, int, double, bool>;
    static std::map<Key, std::unique_ptr<FontFace>> faces;
    auto& face = faces[Key{family, size, weight, style.letterSpacing, style.isItalic}];
    if (!face) {
        useAssets();
        const QFont font = makeFont(family, size, weight, style.letterSpacing, style.isItalic);
        const QFontMetricsF metrics{font};
        double widest = 0;
        for (char16_t figure = u'0'; figure <= u'9'; ++figure)
            widest = std::max(widest, metrics.horizontalAdvance(QChar{figure}));
        face = std::make_unique<FontFace>(FontFace{font, metrics, size, widest * equalFigureWidth});
    }
    return *face;
}

ShapedLine::ShapedLine(QString text, const FontFace& face, bool hasEqualFigures) : face_{face} {
    const auto isApart = [&](QChar letter) {
        return letter == narrowBlank || (hasEqualFigures && letter >= u'0' && letter <= u'9');
    };
    for (qsizetype at = 0; at < text.size();) {
        if (text[at] == narrowBlank) {
            width_ += face.size * (hasEqualFigures ? wideBlankWidth : narrowBlankWidth);
            ++at;
        } else if (isApart(text[at])) {
            pieces_.push_back({width_, text.mid(at, 1), true});
            width_ += face.figureWidth;
            ++at;
        } else {
            qsizetype end = at;
            while (end < text.size() && !isApart(text[end])) ++end;
            pieces_.push_back({width_, text.mid(at, end - at), false});
            width_ += face.metrics.horizontalAdvance(pieces_.back().text);
            at = end;
        }
    }
}

void ShapedLine::draw(QPainter& painter, QPointF topLeft) const {
    if (glyphs_.empty()) {
        for (const Piece& piece : pieces_) {
            QTextLayout layout{piece.text, face_.font};
            layout.beginLayout();
            QTextLine line = layout.createLine();
            line.setLineWidth(1e6);
            layout.endLayout();
            const double inset = piece.isFigure ? (face_.figureWidth - line.naturalTextWidth()) / 2 : 0;
            for (const QGlyphRun& run : layout.glyphRuns()) glyphs_.emplace_back(piece.x + inset, run);
        }
    }
    for (const auto& [x, run] : glyphs_) painter.drawGlyphRun(topLeft + QPointF{x, 0}, run);
}

std::shared_ptr<const ShapedLine> shapedLine(const QString& text, const FontFace& face, bool hasEqualFigures) {
    static QCache<LineKey, std::shared_ptr<const ShapedLine>> lines{6000};
    const LineKey key{text, &face, hasEqualFigures};
    if (const auto* known = lines.object(key)) return *known;
    auto line = std::make_shared<const ShapedLine>(text, face, hasEqualFigures);
    lines.insert(key, new std::shared_ptr<const ShapedLine>{line});
    return line;
}
