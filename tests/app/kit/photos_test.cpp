/*
 * Checks which pictures a row of photos and avatars asks for: those with a path, looked up under
 * /storage/, and none for an empty or absent one. The fetch notes each address and then fails, so
 * the test also shows that an avatar without its picture still says its name.
 */
#include "app/kit/photos.h"

#include <gmock/gmock.h>

#include "app/kit/avatars.h"
#include "engine/views/layout.h"
#include "tests/support/test_app.h"

TEST(Photos, AreAskedForAtTheServiceAndOnlyWhenThereIsOne) {
    static QStringList asked;
    asked.clear();
    const QTemporaryDir folder;
    Providers providers;
    const PictureSource::Fetch refuse = [](QUrl address) -> Task<QByteArray> {
        asked << address.path();
        throw std::runtime_error{"none"};
        // Not reached, but it makes the lambda a coroutine.
        co_return {};
    };
    providers.set(pictureSourceProvider, std::make_shared<PictureSource>(refuse, folder.path()));
    TestApp app{Row{.children = {NetworkPhoto{.path = "", .width = 80, .height = 80},
                                 NetworkPhoto{.path = "annonces/7.jpg", .width = 80, .height = 80},
                                 InitialsAvatar{"Awa Diop"}, InitialsAvatar{"Moussa Sow", "profils/3.jpg"}}},
                providers};
    EXPECT_TRUE(app.waitUntil([] { return asked.size() == 2; }));
    EXPECT_THAT(asked, testing::UnorderedElementsAre("/storage/annonces/7.jpg", "/storage/profils/3.jpg"));
    EXPECT_TRUE(app.shows("Moussa Sow"));
}
