/*
 * Checks by a table how a reference to a picture becomes a full address, and that blank or absent
 * references give none.
 */
#include "app/core/media_url.h"

#include <gmock/gmock.h>

TEST(MediaUrl, LeadsToTheServiceUnlessAnotherPublicServerIsNamed) {
    qputenv("TOLVI_API_BASE_URL", "https://api.example.org:8443/api");
    const struct {
        const char *reference, *address;
    } cases[]{
        {"avatars/u1.png", "https://api.example.org:8443/storage/avatars/u1.png"},
        {" //storage/logos/b.png ", "https://api.example.org:8443/storage/logos/b.png"},
        {"http://localhost:8000/storage/x.jpg?v=2#top", "https://api.example.org:8443/storage/x.jpg?v=2"},
        {"http://172.20.0.4/storage/a%20b.jpg", "https://api.example.org:8443/storage/a%20b.jpg"},
        {"https://shop.tunnel.invalid/storage/x.jpg", "https://api.example.org:8443/storage/x.jpg"},
        {"https://API.example.org/storage/x.jpg", "https://api.example.org:8443/storage/x.jpg"},
        {"http://172.32.0.4/x.jpg", "http://172.32.0.4/x.jpg"},
        {"https://cdn.example.com/x.jpg", "https://cdn.example.com/x.jpg"},
    };
    for (const auto& [reference, address] : cases) EXPECT_EQ(resolveMediaUrl(QString{reference}), address);
    EXPECT_EQ(resolveMediaUrl(QString{"  "}), std::nullopt);
    EXPECT_EQ(resolveMediaUrl(std::nullopt), std::nullopt);
    // The variable holds for the whole process, so it must not reach later tests.
    qunsetenv("TOLVI_API_BASE_URL");
}
