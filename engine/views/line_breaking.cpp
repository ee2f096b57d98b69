#include "engine/views/line_breaking.h"

#include <QRegularExpression>

#include "engine/views/text_shaping.h"

namespace {

// A last word that would stand alone on its line gets the one before it for company.
void keepLastWordCompany(std::vector<QString>& lines, const QFont& font, double width) {
    static const QRegularExpression furtherWord{" .*[\\p{L}\\p{N}]"};
    QString &last = lines.back(), &before = lines[lines.size() - 2];
    if (last.contains(furtherWord) || before.count(' ') < 2) return;
    const qsizetype blank = before.lastIndexOf(' ');
    const QString together = before.mid(blank + 1) + ' ' + last;
    if (QFontMetricsF{font}.horizontalAdvance(together) > width) return;
    before.truncate(blank);
    last = together;
}

}  // namespace

std::vector<QString> breakLines(const QString& text, const QFont& font, double width, int maxLines) {
    // No line begins with a dash or a mark, quotation marks stay with their words, the groups of a number together, and
    // a number stays with its unit or month, or with the name that it ends.
    static const QRegularExpression unbroken{
        " (?=[-–—−+·] )| (?=[»:;?!])|(?<=«) |(?<=\\d) (?=\\d{3}(?!\\d))|"
        "(?<=\\d) (?=\\p{L}{1,4}(?![\\p{L}\\d-])|\\p{Ll}+ \\d{4})| (?=\\d{1,3}$)"};
    QString shown = text;
    shown.replace('\n', QChar::LineSeparator).replace(unbroken, QString{QChar::Nbsp});
    QTextLayout layout{shown, font};
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.setFormats(emojiFormats(shown, font));
    layout.beginLayout();
    std::vector<QString> lines;
    bool isLastWrapped = false;
    while (true) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        isLastWrapped = line.textStart() > 0 && shown[line.textStart() - 1] == ' ';
        line.setLineWidth(width);
        if (int(lines.size()) + 1 == maxLines) {
            lines.push_back(shown.mid(line.textStart()).section(QChar::LineSeparator, 0, 0));
            const bool isCut = line.textStart() + line.textLength() < shown.size();
            if (isCut && lines.back().size() <= line.textLength()) lines.back() += u'…';
            isLastWrapped &= !isCut;
            break;
        }
        QString part = shown.mid(line.textStart(), line.textLength());
        while (part.endsWith(' ') || part.endsWith(QChar::LineSeparator)) part.chop(1);
        lines.push_back(part);
    }
    layout.endLayout();
    if (isLastWrapped) keepLastWordCompany(lines, font, width);
    for (QString& line : lines)  // where a line ends, the facts in it need nothing else between them
        if (line.endsWith(u"\u00A0-") || line.endsWith(u"\u00A0·")) line.chop(2);
    return lines;
}
