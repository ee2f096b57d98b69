#pragma once

#include "app/core/api_client.h"
#include "app/records/value.h"

// What the service tells administrators of one thing. Where it tells nothing, the record keeps its first values.
template <Record T>
Task<T> loadAdminRecord(Ref ref, QString path, Json query = Json::object()) {
    const ApiClient client = watchShopData(ref);
    const Json answer = co_await client.getJson(path, query);
    const Json& told = jsonAt(answer, "data");
    co_return told.is_null() ? T{} : readRecord<T>(told);
}
