/*
 * Edits text while carrying anchor and caret along, and builds filters that see the value before
 * and after an edit; keepDigits rests on keepOnly and that on rewrite, while atMost cuts through
 * replace.
 */
#include "engine/views/text_formatters.h"

void TextValue::replace(int at, int length, const QString& with) {
    text.replace(at, length, with);
    // An index inside the replaced stretch lands behind the new text, one at its start stays:
    // caret 5 after replace(1, 2, "xyz") is max(1, 3) + 3 = 6.
    for (int* index : {&anchor, &caret})
        if (*index > at) *index = std::max(at, *index - length) + int(with.size());
}

void TextValue::replaceSelection(const QString& with) {
    const int from = std::min(anchor, caret);
    text.replace(from, std::abs(caret - anchor), with);
    anchor = caret = from + int(with.size());
}

TextValue rewrite(const TextValue& value, const std::function<QString(int at)>& letter) {
    TextValue result;
    for (int i = 0; i < value.text.size(); ++i) {
        result.text += letter(i);
        if (i < value.anchor) result.anchor = int(result.text.size());
        if (i < value.caret) result.caret = int(result.text.size());
    }
    return result;
}

TextFormatter keepOnly(std::function<bool(QChar)> isAllowed) {
    return [isAllowed = std::move(isAllowed)](const TextValue&, const TextValue& now) {
        return rewrite(now, [&](int at) { return isAllowed(now.text[at]) ? QString{now.text[at]} : QString{}; });
    };
}

TextFormatter keepDigits() {
    return keepOnly([](QChar letter) { return letter >= u'0' && letter <= u'9'; });
}

TextFormatter atMost(int length) {
    return [length](const TextValue& before, TextValue now) {
        // A text already over the limit may keep its length, but not grow.
        const auto excess = int(now.text.size() - std::max<qsizetype>(length, before.text.size()));
        if (excess <= 0) return now;
        if (before.text.size() >= length && !before.hasSelection()) return before;
        // Cuts just before the caret, where the typing ended: with a limit of 5, "abcd" and a
        // pasted "xyz" become "abcdx".
        int from = std::max(0, now.caret - excess);
        int end = std::min(int(now.text.size()), from + excess);
        if (from > 0 && now.text[from - 1].isHighSurrogate()) --from;  // never half a sign
        now.replace(from, end - from, {});
        return now;
    };
}
