/*
 * Loads, adds, changes and deletes tips, and keeps the loaded list in step with what was done.
 * Writes go through recordOnce or changeOnce first; the list is touched once they have returned,
 * so a failure that throws leaves it as it was. A change first reads the tip again, to find out
 * whether another administrator has altered it since.
 */
#include "app/admin/services/tips.h"

#include "app/core/paged_list.h"
#include "app/core/write_once.h"

namespace {

using Tips = std::vector<WrittenTip>;

constexpr auto tipsPath = "/admin/astuces";

QString pathOf(const WrittenTip& tip) { return QString{"%1/%2"}.arg(tipsPath).arg(tip.id); }

Json bodyFor(const WrittenTip& tip) { return {{"titre", tip.titre}, {"texte", tip.texte}, {"active", tip.isShown()}}; }

Task<std::optional<WrittenTip>> tipNow(Providers providers, qint64 id) {
    // Fetches the whole list and looks for the id in it. A tip that is no longer there gives
    // nothing, which changeTip takes as deleted.
    const Tips tips = co_await ApiClient{providers}.getFresh<Tips>(tipsPath);
    const auto tip = std::ranges::find(tips, id, &WrittenTip::id);
    co_return tip == tips.end() ? std::nullopt : std::optional{*tip};
}

std::optional<bool> jsonBool(const Json& value) {
    // A number or a text such as "true" counts as not told, rather than as yes or no.
    return value.is_boolean() ? std::optional{value.get<bool>()} : std::nullopt;
}

}  // namespace

Fields WrittenTip::fields() const {
    return {
        "WrittenTip",
        {{"id", id, required}, {"titre", titre, jsonText}, {"texte", texte, jsonText}, {"active", active, jsonBool}}};
}

const Loader<Tips> writtenTipsProvider{[](Ref ref) { return watchShopData(ref).get<Tips>(tipsPath); }};

namespace {

// Reads the saved tip from the answer. It is empty when the answer doesn't tell it.
WrittenTip tipIn(const Json& answer) {
    const Json& tip = jsonAt(answer, "data");
    return jsonAt(tip, "id").is_null() ? WrittenTip{} : readRecord<WrittenTip>(tip);
}

// Shows the change at once, whether or not the list can be loaded again.
void showInList(const Providers& providers, const WrittenTip& tip) {
    showChange(providers, writtenTipsProvider, {}, [&tip](Tips& tips) {
        const auto shown = std::ranges::find(tips, tip.id, &WrittenTip::id);
        // A known tip is replaced in its place, a new one goes to the end. An answer that didn't
        // tell the tip leaves id 0, and such an entry isn't added, as it could be neither changed
        // nor deleted.
        if (shown != tips.end())
            *shown = tip;
        else if (tip.id > 0)
            tips.push_back(tip);
    });
}

Likeness likeness(const WrittenTip& written, const WrittenTip& found) {
    if (found.titre != written.titre) return Likeness::None;
    // Compares what would be sent, so the id, which a new tip lacks, plays no part. The same title
    // with another text is merely similar.
    return bodyFor(found) == bodyFor(written) ? Likeness::Unmistakable : Likeness::Similar;
}

// A tip that has been deleted compares as unequal, and so counts as not saved.
Task<bool> isSaved(Providers providers, WrittenTip tip) { co_return co_await tipNow(providers, tip.id) == tip; }

}  // namespace

Task<void> addTip(Providers providers, WrittenTip tip, DateTime begun) {
    const WrittenTip added = co_await recordOnce<WrittenTip>(
        providers, {.path = tipsPath,
                    .body = bodyFor(tip),
                    .likeness = [=](const WrittenTip& found) { return likeness(tip, found); },
                    .text = [](const WrittenTip& found) { return found.titre; },
                    .begun = begun,
                    .read = tipIn});
    showInList(providers, added);
}

Task<std::optional<WrittenTip>> changeTip(Providers providers, WrittenTip tip, std::vector<WrittenTip> known) {
    const std::optional<WrittenTip> now = co_await tipNow(providers, tip.id);
    if (!now) throw ApiException{"Un autre administrateur a supprimé cette fiche entre-temps."};
    // Suppose the author read A and now sends B. Finding A or B lets the change go on; finding C,
    // which is neither, gives C back and sends nothing. Finding B means that an earlier try had
    // arrived.
    if (*now != tip && std::ranges::find(known, *now) == known.end()) co_return *now;
    co_await changeOnce(providers, {"PUT", pathOf(tip), bodyFor(tip)}, [=] { return isSaved(providers, tip); });
    showInList(providers, tip);
    co_return std::nullopt;
}

Task<void> deleteTip(Providers providers, WrittenTip tip) {
    co_await changeOnce(providers, {"DELETE", pathOf(tip)});
    showChange(providers, writtenTipsProvider, {}, [id = tip.id](Tips& tips) {
        // Goes by id, as the list may hold another wording than the caller's copy.
        std::erase_if(tips, [id](const WrittenTip& each) { return each.id == id; });
    });
}
