#include "app/admin/services/tips.h"

#include "app/core/lost_writes.h"
#include "app/core/paged_list.h"

namespace {

using Tips = std::vector<WrittenTip>;

constexpr auto tipsPath = "/admin/astuces";

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(const WrittenTip& tip) { return QString{"%1/%2"}.arg(tipsPath).arg(tip.id); }

Json bodyFor(const WrittenTip& tip) { return {{"titre", tip.titre}, {"texte", tip.texte}, {"active", tip.isShown()}}; }

Tips tipsIn(const Json& answer) { return readValue<Tips>(answer, "data").value_or(Tips{}); }

Task<Tips> tipsNow(Providers providers) { co_return tipsIn(co_await client(providers).getFresh(tipsPath)); }

Task<std::optional<WrittenTip>> tipNow(Providers providers, qint64 id) {
    const Tips tips = co_await tipsNow(providers);
    const auto tip = std::ranges::find(tips, id, &WrittenTip::id);
    co_return tip == tips.end() ? std::nullopt : std::optional{*tip};
}

std::optional<bool> truthIn(const Json& value) {
    return value.is_boolean() ? std::optional{value.get<bool>()} : std::nullopt;
}

}  // namespace

Fields WrittenTip::fields() const {
    return {
        "WrittenTip",
        {{"id", id, required}, {"titre", titre, jsonText}, {"texte", texte, jsonText}, {"active", active, truthIn}}};
}

const Loader<Tips> writtenTipsProvider{[](Ref ref) -> Task<Tips> {
    const ApiClient client = watchShopData(ref);
    co_return tipsIn(co_await client.getJson(tipsPath));
}};

namespace {

// As the answer tells it, if it does.
Task<WrittenTip> sent(Task<Json> write) {
    const Json answer = co_await std::move(write);
    const Json& tip = jsonAt(answer, "data");
    co_return jsonAt(tip, "id").is_null() ? WrittenTip{} : readRecord<WrittenTip>(tip);
}

// At once, whether or not the list can be loaded again.
void showInList(const Providers& providers, const WrittenTip& tip) {
    showChange(providers, writtenTipsProvider, {}, [&tip](Tips& tips) {
        const auto shown = std::ranges::find(tips, tip.id, &WrittenTip::id);
        if (shown != tips.end())
            *shown = tip;
        else if (tip.id > 0)
            tips.push_back(tip);
    });
}

Likeness likeness(const WrittenTip& written, const WrittenTip& found) {
    if (found.titre != written.titre) return Likeness::None;
    return bodyFor(found) == bodyFor(written) ? Likeness::Full : Likeness::Some;
}

Task<std::optional<WrittenTip>> seenChanged(Providers providers, WrittenTip tip) {
    const auto now = co_await tipNow(providers, tip.id);
    co_return now == tip ? now : std::nullopt;
}

Task<std::optional<WrittenTip>> seenDeleted(Providers providers, WrittenTip tip) {
    const auto now = co_await tipNow(providers, tip.id);
    co_return now ? std::nullopt : std::optional{tip};
}

// Deleted by somebody else, it is as it should be.
Task<WrittenTip> sendDeletion(Providers providers, WrittenTip tip) {
    try {
        co_await client(providers).deleteJson(pathOf(tip));
    } catch (const ApiException& failure) {
        constexpr int notFound = 404;
        if (failure.statusCode != notFound) throw;
    }
    co_return WrittenTip{tip};
}

}  // namespace

Task<void> addTip(Providers providers, WrittenTip tip, DateTime begun) {
    const auto send = [=] { return sent(client(providers).post(tipsPath, bodyFor(tip))); };
    const WrittenTip added = co_await recordOnce<WrittenTip>(
        providers, {.place = tipsPath,
                    .send = send,
                    .latest = [=] { return tipsNow(providers); },
                    .likeness = [=](const WrittenTip& found) { return likeness(tip, found); },
                    .text = [](const WrittenTip& found) { return found.titre; },
                    .begun = begun});
    showInList(providers, added);
}

Task<std::optional<WrittenTip>> changeTip(Providers providers, WrittenTip tip, WrittenTip read) {
    const std::optional<WrittenTip> now = co_await tipNow(providers, tip.id);
    if (!now) throw ApiException{"Un autre administrateur a supprimé cette fiche entre-temps."};
    if (*now != tip && *now != read) co_return std::optional{*now};
    const auto send = [=] { return sent(client(providers).put(pathOf(tip), bodyFor(tip))); };
    co_await changeOnce<WrittenTip>(providers, {.place = pathOf(tip) + textOf(tip), .send = send, .changed = [=] {
                                                    return seenChanged(providers, tip);
                                                }});
    showInList(providers, tip);
    co_return std::nullopt;
}

Task<void> deleteTip(Providers providers, WrittenTip tip) {
    co_await changeOnce<WrittenTip>(providers, {.place = pathOf(tip) + "/supprimer",
                                                .send = [=] { return sendDeletion(providers, tip); },
                                                .changed = [=] { return seenDeleted(providers, tip); }});
    showChange(providers, writtenTipsProvider, {}, [id = tip.id](Tips& tips) {
        std::erase_if(tips, [id](const WrittenTip& each) { return each.id == id; });
    });
}
