/*
 * Turns a line of text into positioned pieces, measured at once but laid out into glyphs only when
 * first drawn. A style is resolved to a face that is kept until the program ends, so its address
 * can be part of the key under which lines are cached. A line's constructor walks through the
 * text, leaves distances for narrow blanks and, on request, gives figures equal room. The caches
 * and the late glyphs have no lock, so calls must not overlap between threads.
 */
#include "engine/views/text_shaping.h"

#include <QCache>
#include <QRegularExpression>

#include "engine/assets.h"

namespace {

// Parts the groups of digits in a number. Many fonts lack it, so it is replaced by a distance.
constexpr QChar narrowBlank{0x202F};
// A share of the font size, as is the next: at size 20 they give 4 and 6.4 pixels.
constexpr double narrowBlankWidth = 0.2;
constexpr double wideBlankWidth = 0.32;  // the same among figures of equal width, where a 1 has empty room at its sides
constexpr double equalFigureWidth = 0.94;  // of the widest figure, which has room to spare at its sides
constexpr double moreBetweenWords = 0.05;  // the program's face has a narrow blank
constexpr QChar colourMark{0xFE0F};        // after a letter of which the coloured form is meant

const QStringList emojiFamilies{"Noto Color Emoji", "Segoe UI Emoji", "Apple Color Emoji"};

// Comparing the face by address works because fontFace keeps one object for each resolved style.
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
    QFont font;
    font.setFamilies(QStringList{family} + emojiFamilies);  // or a face without colours may stand in
    font.setWeight(QFont::Weight(weight));
    font.setPixelSize(std::max(1, qRound(size)));
    // setPixelSize takes whole numbers only, so a fractional size is set in points, for 96 dots to
    // the inch: 13.5 pixels are 10.125 points.
    if (size != qRound(size)) font.setPointSizeF(size * 72 / 96);
    if (letterSpacing != 0) font.setLetterSpacing(QFont::AbsoluteSpacing, letterSpacing);
    font.setWordSpacing(moreBetweenWords * size - std::min(0.0, letterSpacing));  // tight titles keep their words apart
    font.setItalic(isItalic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

struct Glyphs {
    QList<QGlyphRun> runs;
    double width, ascent;
};

// The marks are left out: an emoji made of several would fall apart at them.
Glyphs glyphsOf(QString text, const QFont& font) {
    // Must be found before the loop removes the marks that tell them.
    QList<QTextLayout::FormatRange> formats = emojiFormats(text, font);
    // The count of removed units shifts later ranges: two emojis of 3 units with their marks, at 0
    // and 3, end up with 2 units each at 0 and 2.
    for (int left = 0; auto& [start, length, format] : formats) {
        const QString emoji = text.mid(start - left, length).remove(colourMark);
        text.replace(start - left, length, emoji);
        start -= left;
        left += length - int(emoji.size());
        length = int(emoji.size());
    }
    QTextLayout layout{text, font};
    layout.setFormats(formats);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setLineWidth(1e6);
    layout.endLayout();
    return {layout.glyphRuns(), line.naturalTextWidth(), line.ascent()};
}

double widthOf(const QString& text, const FontFace& face) {
    return text.contains(colourMark) ? glyphsOf(text, face.font).width : face.metrics.horizontalAdvance(text);
}

}  // namespace

// Defaults are filled in before the key is made, so a style that spells them out shares their
// face. The reference stays valid, as nothing is erased from the map.
const FontFace& fontFace(const TextStyle& style, const TextDefaults& defaults) {
    const QString& family = style.family.isEmpty() ? defaults.family : style.family;
    const double size = style.size > 0 ? style.size : defaults.size;
    const int weight = style.weight > 0 ? style.weight : defaults.weight;
    using Key = std::tuple<QString, double, int, double, bool>;
    static std::map<Key, std::unique_ptr<FontFace>> faces;
    auto& face = faces[Key{family, size, weight, style.letterSpacing, style.isItalic}];
    if (!face) {
        loadFonts();
        const QFont font = makeFont(family, size, weight, style.letterSpacing, style.isItalic);
        const QFontMetricsF metrics{font};
        double widest = 0;
        for (char16_t figure = u'0'; figure <= u'9'; ++figure)
            widest = std::max(widest, metrics.horizontalAdvance(QChar{figure}));
        face = std::make_unique<FontFace>(FontFace{font, metrics, size, widest * equalFigureWidth});
    }
    return *face;
}

QList<QTextLayout::FormatRange> emojiFormats(const QString& text, const QFont& font) {
    QList<QTextLayout::FormatRange> formats;
    if (!text.contains(colourMark)) return formats;
    // Matches a whole sign as a reader sees it, so an emoji joined from several gets one range,
    // wherever in it the mark stands.
    static const QRegularExpression letter{"\\X", QRegularExpression::UseUnicodePropertiesOption};
    QTextCharFormat coloured;
    coloured.setFontFamilies(emojiFamilies + font.families());
    for (const QRegularExpressionMatch& each : letter.globalMatch(text))
        if (each.capturedView().contains(colourMark))
            formats.push_back({int(each.capturedStart()), int(each.capturedLength()), coloured});
    return formats;
}

bool canDraw(const QString& text, const FontFace& face) {
    // Glyph 0 stands for a letter the font lacks. Empty text has no runs and passes.
    const auto isWhole = [](const QGlyphRun& run) { return !run.glyphIndexes().contains(0); };
    return std::ranges::all_of(glyphsOf(text, face.font).runs, isWhole);
}

ShapedLine::ShapedLine(QString text, const FontFace& face, bool hasEqualFigures) : face_{face} {
    const auto isApart = [&](QChar letter) {
        return letter == narrowBlank || (hasEqualFigures && letter >= u'0' && letter <= u'9');
    };
    const auto reachesBack = [&](qsizetype at) {  // to a 1, as in "1 janv."
        return at > 1 && text[at] == u'j' && text[at - 1].isSpace() && text[at - 2] == u'1';
    };
    for (qsizetype at = 0; at < text.size();) {
        if (text[at] == narrowBlank) {
            width_ += face.size * (hasEqualFigures ? wideBlankWidth : narrowBlankWidth);
            ++at;
        } else if (isApart(text[at])) {
            at = addFigures(text, at);
        } else {
            // A j that reaches left of its origin has a negative bearing: -1.5 moves it 1.5 to the
            // right.
            if (reachesBack(at)) width_ -= std::min(0.0, face.metrics.leftBearing(u'j'));
            // Starts one letter on, so the piece is never empty and the loop advances even at such
            // a j.
            qsizetype end = at + 1;
            while (end < text.size() && !isApart(text[end]) && !reachesBack(end)) ++end;
            pieces_.push_back({width_, text.mid(at, end - at)});
            width_ += widthOf(pieces_.back().text, face);
            at = end;
        }
    }
}

// The figures of a group share its room evenly: each in the middle of its own, a 1 would seem to begin another group.
qsizetype ShapedLine::addFigures(const QString& text, qsizetype begin) {
    // The caller has seen a figure at begin, so the count is never 0. With a figureWidth of 9.4
    // and advances of 6 and 10, "10" has 2.8 to spare, 1.4 for each: the pieces start at 0.7 and
    // 8.1, and the group is 18.8 wide, twice 9.4. The spare may be negative.
    qsizetype end = begin;
    double spare = 0;
    for (; end < text.size() && text[end] >= u'0' && text[end] <= u'9'; ++end)
        spare += face_.figureWidth - face_.metrics.horizontalAdvance(text[end]);
    spare /= double(end - begin);
    for (qsizetype at = begin; at < end; ++at) {
        pieces_.push_back({width_ + spare / 2, text.mid(at, 1)});
        width_ += face_.metrics.horizontalAdvance(text[at]) + spare;
    }
    return end;
}

void ShapedLine::draw(QPainter& painter, QPointF topLeft) const {
    if (glyphs_.empty()) {
        for (const Piece& piece : pieces_) {
            const auto [runs, width, ascent] = glyphsOf(piece.text, face_.font);
            // An emoji font can raise the ascent of its piece; the difference puts all pieces on
            // the face's baseline: 15 against 19 moves one up by 4.
            const QPointF offset{piece.x, face_.metrics.ascent() - ascent};
            for (const QGlyphRun& run : runs) glyphs_.emplace_back(offset, run);
        }
    }
    for (const auto& [offset, run] : glyphs_) painter.drawGlyphRun(topLeft + offset, run);
}

std::shared_ptr<const ShapedLine> shapedLine(const QString& text, const FontFace& face, bool hasEqualFigures) {
    // Holds shared pointers, so a line pushed out of the cache lives on while a caller still has
    // it.
    static QCache<LineKey, std::shared_ptr<const ShapedLine>> lines{6000};
    const LineKey key{text, &face, hasEqualFigures};
    if (const auto* known = lines.object(key)) return *known;
    auto line = std::make_shared<const ShapedLine>(text, face, hasEqualFigures);
    lines.insert(key, new std::shared_ptr<const ShapedLine>{line});
    return line;
}
