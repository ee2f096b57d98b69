#pragma once

#include "app/kit/device_number.h"
#include "app/shop/services/stock.h"
#include "engine/views/box.h"
#include "tests/app/kit/kit_app.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// An empty page that opens sheets.
struct SheetsApp : ShopApp {
    struct Page {
        Context* own;
        View build(Context& context) const {
            *own = context;
            return Box{};
        }
    };

    SheetsApp() {
        show(inWindow(Page{&page}));
        EXPECT_TRUE(waitUntil([this] { return page.isShown(); }));
        resultOf(providers().load(stockToSellProvider));
    }

    server::Shop& shop() { return service.world().shops.front(); }
    server::Device& device(const QString& state, size_t shop = 0, int number = 0) {
        for (server::Device& device : service.world().shops[shop].devices)
            if (device.state == state && device.depot == service.world().shops[shop].depots.front().id &&
                !device.imei.isEmpty() && number-- == 0)
                return device;
        throw std::runtime_error{"no such device"};
    }
    server::Product& product(const server::Device& device) { return *server::find(shop().products, device.product); }

    server::Product& model(const QString& name) {
        return *std::ranges::find(shop().products, name, &server::Product::name);
    }
    // The IMEI of a new phone of that model, which the first eight digits tell.
    QString newNumber(const QString& name, int serial) {
        const auto known = std::ranges::find_if(shop().devices, [&](const server::Device& device) {
            return device.product == model(name).id && !device.imei.isEmpty();
        });
        const QString digits = known->imei.left(8) + QString{"%1"}.arg(900'000 + serial);
        for (int check = 0;; ++check)
            if (const QString number = digits + QString::number(check); isValidImei(number)) return number;
    }

    // Stores the answer that a sheet closes with. One that is still open at the end of its test closes in the next one.
    template <class T, class Kept>
    Task<void> keep(Task<T> answer, Kept* kept) {
        return keepFor(page, std::move(answer), kept);
    }

    Context page;

private:
    template <class T, class Kept>
    static Task<void> keepFor(Context page, Task<T> answer, Kept* kept) {
        T value = co_await std::move(answer);
        if (page.isShown()) *kept = std::move(value);
    }
};
