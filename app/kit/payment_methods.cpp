/*
 * Holds code, label, icon, kind and colour of each means of payment in one switch, from which the
 * small functions below read one fact each. The way back, from a code to its method, goes through
 * the same switch, so the two can't disagree.
 */
#include "app/kit/payment_methods.h"

#include "app/kit/theme.h"

namespace {

struct PaymentDetails {
    const char *code, *label, *icon, *kind;
    // Points to a member of the palette, not to a colour, so that colorOf can apply it to
    // whichever palette it is given.
    QColor AccentPalette::*color;
};

#pragma clang diagnostic error "-Wswitch"  // none may be missing
PaymentDetails detailsOf(ModePaiement method) {
    constexpr auto sky = &AccentPalette::sky, violet = &AccentPalette::violet;
    // Has no default on purpose: with one, a new method left out here would no longer stop the
    // build.
    switch (method) {
        case ModePaiement::especes: return {"especes", "Espèces", "banknote", "Cash physique", violet};
        case ModePaiement::wave: return {"wave", "Wave", "smartphone", "Mobile Money", sky};
        case ModePaiement::orangeMoney: return {"orange_money", "Orange Money", "smartphone", "Mobile Money", sky};
        case ModePaiement::freeMoney: return {"free_money", "Free Money", "smartphone", "Mobile Money", sky};
        case ModePaiement::virement: return {"virement", "Virement", "landmark", "Banque", violet};
        case ModePaiement::cheque: return {"cheque", "Chèque", "landmark", "Banque", violet};
    }
    Q_UNREACHABLE();
}

}  // namespace

QString codeOf(ModePaiement method) { return detailsOf(method).code; }
QString labelOf(ModePaiement method) { return detailsOf(method).label; }
QString iconOf(ModePaiement method) { return detailsOf(method).icon; }
QString kindOf(ModePaiement method) { return detailsOf(method).kind; }
QColor colorOf(ModePaiement method, const AccentPalette& accents) { return accents.*detailsOf(method).color; }

QString paymentLabel(const QString& code) {
    static const std::map<QString, QString> others{
        {"carte", "Carte bancaire"}, {"paydunya", "PayDunya"}, {"offert", "Offert"}, {"", "—"}};
    // An unknown code comes back as especes, so the result is compared with the code again. For
    // "carte" it is "especes", which differs, and the name is taken from the list above. A code
    // found nowhere is shown as it is.
    const ModePaiement method = paymentMethodOf(code);
    if (codeOf(method) == code) return labelOf(method);
    const auto other = others.find(code);
    return other == others.end() ? code : other->second;
}

ModePaiement paymentMethodOf(const QString& code) {
    for (const ModePaiement method : membersOf<ModePaiement>())
        if (codeOf(method) == code) return method;
    return ModePaiement::especes;
}
