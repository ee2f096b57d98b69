#pragma once

#include "app/kit/form.h"
#include "app/records/listings.h"

// Fields for writing listings, besides those of any other form.

// The kind of article, which decides what else is asked.
struct ListingKindField {
    FormChoice<TypeAnnonce> kind;
    View build(Context& context) const;
};

// A brand that the catalogue knows, or another by its name.
struct BrandField {
    FormChoice<BrandChoice> brand;
    QString label = "Marque";
    class State;
    static OpenedPart open();
};

// The phones of a batch, a line for each.
class TypedLot {
public:
    struct Line {
        FormText model;
        FormNumber price;
    };
    explicit TypedLot(FormState& form) : lines{form, "lignes"}, form_{form} {}
    std::vector<ListingLotLine> texts() const;
    void add(const ListingLotLine& line = {}) const;
    void remove(size_t index) const;

    const FormChoice<std::vector<Line>> lines;

private:
    FormState& form_;
};
struct LotField {
    const TypedLot* lot;
    View build(Context& context) const;
};

// The discount as others will read it. Nothing while there is none.
struct DiscountPreview {
    std::optional<qint64> price, percent;
    View build(Context& context) const;
};

// --- fields that a new listing and its correction share

View priceField(const FormNumber& price, bool isWanted);
View discountField(const FormNumber& percent, const QString& help);
View batteryField(const FormNumber& percent);
View switchRow(const QString& label, const FormChoice<bool>& choice);

// Not asked, but told: it is that of the account.
struct ListingTown {
    QString town;
    View build(Context& context) const;
};

// --- empty for what can be published
QString whyNotTitle(const QString& title);
QString whyNotPrice(std::optional<qint64> price);  // of what is for sale
QString whyNotBattery(std::optional<qint64> percent);
