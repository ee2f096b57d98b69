/*
 * Converts payment methods to their stored codes and display labels, and codes back to methods.
 * Both switches must cover a new method, as paymentMethodOf finds it through codeOf.
 */
#include "app/records/payment_methods.h"

QString codeOf(ModePaiement method) {
    switch (method) {
        case ModePaiement::especes: return "especes";
        case ModePaiement::wave: return "wave";
        case ModePaiement::orangeMoney: return "orange_money";
        case ModePaiement::freeMoney: return "free_money";
        case ModePaiement::virement: return "virement";
        case ModePaiement::cheque: return "cheque";
    }
    // Reached only by a value outside the listed cases, which gets an empty text.
    return {};
}

QString labelOf(ModePaiement method) {
    switch (method) {
        case ModePaiement::especes: return "Espèces";
        case ModePaiement::wave: return "Wave";
        case ModePaiement::orangeMoney: return "Orange Money";
        case ModePaiement::freeMoney: return "Free Money";
        case ModePaiement::virement: return "Virement";
        case ModePaiement::cheque: return "Chèque";
    }
    return {};
}

// The match is exact: "cheque" gives cheque, while "Cheque" or an unknown code gives especes, so a
// caller can't tell those from real cash.
ModePaiement paymentMethodOf(const QString& code) {
    for (const ModePaiement method : membersOf<ModePaiement>())
        if (codeOf(method) == code) return method;
    return ModePaiement::especes;
}
