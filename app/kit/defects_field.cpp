/*
 * Edits a form's list of defects: a numbered text field for each, then chips that append a blank
 * or a usual one. The views hold a pointer to one TypedDefects, which has to outlive them and
 * their taps. Its changes go one way: copy the vector, alter the copy, set it back on the form
 * choice.
 */
#include "app/kit/defects_field.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"

QStringList TypedDefects::texts() const {
    QStringList texts;
    for (const FormText& line : *lines)
        if (const QString text = line.trimmed(); !text.isEmpty()) texts += text;
    return texts;
}

void TypedDefects::add(const QString& text) const {
    std::vector<FormText> all = *lines;
    all.push_back({form_, QString{"defauts.%1"}.arg(all.size())});
    all.back().setText(text);
    lines.set(std::move(all));
}

// `index` must be that of an existing line. The lines behind it move up and are renamed: without
// the second of three, defauts.2 becomes defauts.1. Otherwise the next `add`, which names by
// count, would give defauts.2 twice.
void TypedDefects::remove(size_t index) const {
    std::vector<FormText> all = *lines;
    all.erase(all.begin() + index);
    for (size_t i = index; i < all.size(); ++i) all[i].rename(QString{"defauts.%1"}.arg(i));
    lines.set(std::move(all));
}

namespace {

View line(const Context& context, const TypedDefects* typed, size_t index) {
    const QString number = QString::number(index + 1);
    const auto remove = [context, typed, index] {
        noteEntry(context);
        typed->remove(index);
    };
    return LabelledTextField{.label = "Défaut " + number,
                             .control = (*typed->lines)[index],
                             .hint = "batterie : état batterie",
                             .trailing = FieldButton{"x", "Retirer le défaut " + number, remove}};
}

View more(const DefectsField& field) {
    const TypedDefects* typed = field.typed;
    const auto add = [typed](const QString& text) {
        return [typed, text] {
            typed->add(text);
            if (text.isEmpty()) typed->lines->back().focus();
        };
    };
    const QStringList known = typed->texts();
    const bool isUsual = field.addLabel.isEmpty();
    const QString another = isUsual ? "Autre défaut" : field.addLabel;
    std::vector<View> chips{
        ChoicePill{.label = another, .icon = "plus", .spokenLabel = "Ajouter : " + another, .onTap = add({})}};
    // Compared letter for letter with the trimmed lines, so a usual defect comes back once its
    // line is edited or removed.
    for (const QString& usual : field.usual)
        if (!known.contains(usual))
            chips.push_back(
                ChoicePill{.label = usual, .spokenLabel = "Ajouter le défaut : " + usual, .onTap = add(usual)});
    // The limit is kept here, by offering nothing more to tap; `add` itself doesn't count.
    if (typed->lines->size() >= TypedDefects::most) chips.clear();
    return FieldWithError{.label = isUsual && typed->lines->empty() ? "Défauts" : "",
                          .field = Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(chips)},
                          .help = field.help,
                          .entry = typed->lines};
}

}  // namespace

View DefectsField::build(Context& context) const {
    Column fields{.gap = gap24};
    // The key is the address of the line's value, since an index passes to the next line on
    // removal.
    for (size_t i = 0; i < typed->lines->size(); ++i)
        fields.children.push_back(keyed(quint64(&(*typed->lines)[i].value()), line(context, typed, i)));
    fields.children.push_back(more(*this));
    return fields;
}
