/*
 * Tests records that list their fields once, in fields(), and are read, written, shown, compared
 * and hashed by that list. fullPhone gives Phone values that differ from its first ones, except
 * for repairer. phone reads JSON text into a Phone, and failureOf gives the message when reading
 * throws.
 */
#include "engine/record_fields.h"

#include <gtest/gtest.h>
#include <cmath>

struct Maker {
    QString name;
    Fields fields() const { return {"Maker", {{"name", name, required}}}; }
};

// Has the same fields as Maker, yet the static_assert at the end demands that the two can't be
// compared.
struct Importer {
    QString name;
    Fields fields() const { return {"Importer", {{"name", name, required}}}; }
};

struct Phone {
    qint64 id = 0, unitsLeft = 1;
    std::optional<double> weight;
    bool isNew = true;
    std::optional<DateTime> soldOn;
    QStringList colours;
    std::vector<Maker> makers;
    std::shared_ptr<const Maker> repairer;
    Json extras;
    std::optional<qint64> price;
    std::optional<QString> pin;

    // The key is the name in JSON. In text and failures units_left becomes unitsLeft, named turns
    // new into isNew, and offer.price is read from an inner object but shown as price. pin is read
    // in its own way, so the number 1234 gives a text, and secret keeps it out of textOf, though
    // it is still written and compared.
    Fields fields() const {
        return {"Phone",
                {{"id", id, required},
                 {"units_left", unitsLeft},
                 {"weight", weight},
                 {"new", isNew, named{"isNew"}},
                 {"sold_on", soldOn},
                 {"colours", colours},
                 {"makers", makers},
                 {"repairer", repairer},
                 {"extras", extras},
                 {"offer.price", price},
                 {"pin", pin, jsonText, secret}}};
    }
};

namespace {

const char* fullPhone = R"({"id":7,"units_left":2,"weight":4.0,"new":false,"sold_on":"2025-03-01T14:05:09.000250Z",
    "colours":["Noir","Or, rose"],"makers":[{"name":"A"},{"name":""}],"repairer":null,
    "extras":{"a":7,"b":{"c":[7.0,null,true]}},"offer":{"price":150000},"pin":"1234"})";

Phone phone(const char* json = fullPhone) { return readRecord<Phone>(parseJson(json)); }

// Empty when nothing was thrown, so a case that reads without failure can't match its expected
// message.
std::string failureOf(const Json& json) {
    try {
        readRecord<Phone>(json);
    } catch (const JsonFailure& failure) {
        return failure.what();
    }
    return "";
}

TEST(Fields, WritesWhatItRead) {
    EXPECT_EQ(writeJson(writeRecord(phone())), writeJson(parseJson(fullPhone)));
    EXPECT_EQ(writeJson(writeRecord(phone(R"({"id":1})"))),
              R"({"id":1,"units_left":1,"weight":null,"new":true,"sold_on":null,"colours":[],"makers":[],)"
              R"("repairer":null,"extras":null,"offer":{"price":null},"pin":null})");
}

TEST(Fields, ShowsEveryKindOfValueButNoSecret) {
    EXPECT_EQ(textOf(phone()),
              "Phone(id: 7, unitsLeft: 2, weight: 4.0, isNew: false, soldOn: 2025-03-01 14:05:09.000250Z, "
              "colours: [Noir, Or, rose], makers: [Maker(name: A), Maker(name: )], repairer: null, "
              "extras: {a: 7, b: {c: [7.0, null, true]}}, price: 150000)");
}

TEST(Fields, AnAbsentKeyKeepsTheFirstValueAndNumbersAreCut) {
    // 7.9 is cut to 7, null leaves units_left at 1, and the unknown key is passed over.
    const Phone read = phone(R"({"id":7.9,"units_left":null,"weight":3,"pin":1234,"unknown":[]})");
    EXPECT_EQ(read.id, 7);
    EXPECT_EQ(read.unitsLeft, 1);
    EXPECT_EQ(read.weight, 3.0);
    EXPECT_EQ(read.pin, "1234");  // read in its own way
}

TEST(Fields, NamesTheFieldThatDoesNotFitButNotItsValue) {
    // Several of the wrong values say secret, so a message that repeated its input would not
    // match. A failure inside a list names both the outer field and that of the inner record.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"units_left":2})", "Phone.id: it is missing"},
        {R"({"id":"secret"})", "Phone.id: a whole number is needed"},
        {R"({"id":1e30})", "Phone.id: a whole number is needed"},
        {R"({"id":1,"weight":"4"})", "Phone.weight: a number is needed"},
        {R"({"id":1,"new":1})", "Phone.isNew: true or false is needed"},
        {R"({"id":1,"sold_on":"secret"})", "Phone.soldOn: a date is needed"},
        {R"({"id":1,"colours":"secret"})", "Phone.colours: a list is needed"},
        {R"({"id":1,"colours":[null]})", "Phone.colours: a text is needed"},
        {R"({"id":1,"makers":[{"name":"A"},{}]})", "Phone.makers: Maker.name: it is missing"},
        {R"({"id":1,"extras":[]})", "Phone.extras: an object is needed"},
        {R"({"id":1,"offer":"secret"})", "Phone.price: an object is needed"},
        {R"([])", "an object is needed"},
    };
    for (const auto& [json, failure] : cases) EXPECT_EQ(failureOf(parseJson(json)), failure) << json;
}

TEST(Fields, EveryFieldCountsInEqualityAndHash) {
    const Json full = parseJson(fullPhone);
    const Phone read = phone();
    EXPECT_EQ(read, phone());
    EXPECT_EQ(hashOf(read), hashOf(phone()));
    for (const auto& [key, value] : full.items()) {
        // Setting null puts a field back to its first value, which is no change where it was null
        // already; id is required and has to stay.
        if (key == "id" || value.is_null()) continue;
        Json changed = full;
        changed[key] = nullptr;
        EXPECT_NE(readRecord<Phone>(changed), read) << key;
        EXPECT_NE(hashOf(readRecord<Phone>(changed)), hashOf(read)) << key;
    }
}

TEST(Fields, ComparesDeeply) {
    const auto isSame = [](const char* a, const char* b) {
        const bool areEqual = phone(a) == phone(b);
        if (areEqual) EXPECT_EQ(hashOf(phone(a)), hashOf(phone(b)));
        return areEqual;
    };
    EXPECT_TRUE(
        isSame(R"({"id":1,"extras":{"a":1,"b":{"c":2,"d":3}}})", R"({"id":1,"extras":{"b":{"d":3,"c":2},"a":1}})"));
    EXPECT_FALSE(isSame(R"({"id":1,"extras":{"a":[1,2]}})", R"({"id":1,"extras":{"a":[2,1]}})"));
    EXPECT_FALSE(isSame(R"({"id":1,"extras":{}})", R"({"id":1})"));
    EXPECT_FALSE(isSame(R"({"id":1,"colours":["a","b"]})", R"({"id":1,"colours":["b","a"]})"));
    // The two zeros are equal, so their hashes must be too, although their bits differ.
    EXPECT_TRUE(isSame(R"({"id":1,"weight":0.0})", R"({"id":1,"weight":-0.0})"));
    // Each reading makes its own Maker, and repairer is compared by which object it points to, not
    // by content.
    EXPECT_FALSE(isSame(R"({"id":1,"repairer":{"name":"A"}})", R"({"id":1,"repairer":{"name":"A"}})"));

    Phone unweighable = phone();
    // NaN is not equal to itself, yet a record must equal its own copy.
    unweighable.weight = std::nan("");
    EXPECT_EQ(unweighable, Phone{unweighable});
    static_assert(!std::equality_comparable_with<Maker, Importer>);
}

}  // namespace
