/*
 * Finds a colour to draw for the name of a device's colour. The name is brought into its search
 * form and looked up in a fixed table, first as a whole and then word by word, so a longer or
 * unknown name still gets the colour of a word that is known. Nothing is kept between calls but
 * the table, which is built at the first one.
 */
#include "app/kit/color_names.h"

#include <QHash>

#include "app/kit/text_format.h"

// Keys are compared with the outcome of searchForm(), so a new one has to be written in that form:
// lower case and no accents, like "dore" or "lumiere stellaire". A key in another form would never
// be found.
static const QHash<QString, QRgb>& knownColors() {
    static const QHash<QString, QRgb> colors{
        {"noir", 0x1C1C1E},
        {"blanc", 0xF5F5F0},
        {"gris", 0x8E8E93},
        {"argent", 0xD9D9DE},
        {"or", 0xE6C98F},
        {"dore", 0xE6C98F},
        {"rose", 0xF2C4CE},
        {"rouge", 0xC8102E},
        {"bleu", 0x3B6EA8},
        {"vert", 0x4E7A5A},
        {"jaune", 0xF5D76E},
        {"violet", 0x7B5EA7},
        {"mauve", 0xB9A7D6},
        {"orange", 0xF08A24},
        {"corail", 0xF47F6B},
        {"lavande", 0xC5B8E6},
        {"lilas", 0xC8A2C8},
        {"creme", 0xF1E9D2},
        {"citron", 0xE8E26A},
        {"graphite", 0x4A4A4F},
        {"minuit", 0x232A35},
        {"sarcelle", 0x4A8C8C},
        {"outremer", 0x5A63C9},
        {"sauge", 0xA3B18A},
        {"productred", 0xC8102E},
        {"noir de jais", 0x0B0B0C},
        {"gris sideral", 0x4B4B4F},
        {"or rose", 0xE8C2B8},
        {"vert nuit", 0x3B4A3F},
        {"bleu pacifique", 0x2E4A62},
        {"lumiere stellaire", 0xF0E6D6},
        {"bleu alpin", 0x6A8CAF},
        {"vert alpin", 0x4E5E4A},
        {"noir sideral", 0x2B2B2E},
        {"violet intense", 0x5B4A6E},
        {"titane naturel", 0xBAB4A9},
        {"titane bleu", 0x3F4B5A},
        {"titane blanc", 0xEDEDE8},
        {"titane noir", 0x3A3A3C},
        {"titane sable", 0xC9B79C},
        {"bleu brume", 0x9FB4C7},
        {"blanc nuage", 0xF7F7F2},
        {"or clair", 0xEAD9B0},
        {"bleu ciel", 0xB5D3EA},
        {"orange cosmique", 0xE8742C},
        {"bleu intense", 0x1F3A68},
        {"phantom black", 0x1C1C1E},
        {"phantom white", 0xF2F2F0},
        {"phantom gray", 0x7D7F84},
        {"phantom pink", 0xE8C4C4},
        {"phantom violet", 0x9C8CC0},
        {"pink gold", 0xEBC6B8},
        {"onyx black", 0x1E1E20},
        {"marble grey", 0xC9C9C9},
        {"cobalt violet", 0x6C5CA8},
        {"amber yellow", 0xF2D27A},
        {"titanium black", 0x2C2C2E},
        {"titanium gray", 0x8A8A8E},
        {"titanium violet", 0x6E5E80},
        {"titanium yellow", 0xE6D59A},
        {"bleu nuit", 0x1F2A44},
        {"bleu glacier", 0xBFD8E6},
        {"bleu clair", 0xA9C8E8},
        {"vert clair", 0xB7D8B0},
    };
    return colors;
}

std::optional<QColor> colorFromName(const QString& name) {
    // The brackets go without a space in their place, so "(PRODUCT)RED" becomes one word and meets
    // the key "productred".
    const QString known = searchForm(QString{name}.remove('(').remove(')'));
    const auto& colors = knownColors();
    // The whole name comes first, or "bleu nuit" would end as plain "bleu", 0x3B6EA8 instead of
    // 0x1F2A44. The values carry no alpha, and QColor makes them opaque.
    if (const auto whole = colors.find(known); whole != colors.end()) return QColor{*whole};
    // The words are tried in the order of the name, and the first known one wins. Keys of two
    // words can't match here: "bleu nuit mat" gives the colour of "bleu".
    for (const QString& word : known.split(' '))
        if (const auto found = colors.find(word); found != colors.end()) return QColor{*found};
    return std::nullopt;
}
