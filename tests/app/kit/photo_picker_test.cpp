/*
 * Puts the photo picker in a small form that stores each change and rebuilds, then checks how many
 * photos get in, what becomes of their pixels and where the focus goes. The file chooser is
 * replaced by a channel handler that answers with the paths in `chosen`, so a test fills that list
 * before the tap that asks for files. The last test pages through the gallery viewer, opened from
 * the context of a page.
 */
#include <gmock/gmock.h>

#include <QImage>
#include <QTemporaryDir>

#include "app/kit/photo_picker.h"
#include "app/kit/photo_viewer.h"
#include "engine/channels/channel_names.h"
#include "engine/views/box.h"
#include "tests/app/kit/kit_app.h"

using namespace testing;

namespace {

// The photos live outside the form, so a test can read them while the app runs. They must outlive
// the app.
struct PhotosForm {
    class State;
    int most;
    PickedPhotos* photos;
};
class PhotosForm::State final : public ViewState<PhotosForm> {
    View build(Context&) override {
        const auto keep = [this](const PickedPhotos& photos) {
            *view().photos = photos;
            // Comes after the photos are stored, since build reads them again through the pointer.
            rebuild();
        };
        return PhotoPicker{.photos = {*view().photos, keep}, .most = view().most};
    }
};

struct PhotoFiles {
    // `chosen` is read at each request, so a test can change it between taps. The handler points
    // to this object, hence the destructor that puts an empty one in its place.
    PhotoFiles() {
        answerChannel(filesChannel,
                      [this](const QString&, const Json&, const Reply& reply) { reply.success(Json(chosen)); });
    }
    ~PhotoFiles() { answerChannel(filesChannel, {}); }

    // The image is fully transparent, to show what the picker puts behind it. Qt takes the file
    // format from the ending of the name.
    QString photo(const QString& name, QSize size) {
        QImage image{size, QImage::Format_ARGB32};
        image.fill(Qt::transparent);
        image.save(folder.filePath(name));
        return folder.filePath(name);
    }

    const QTemporaryDir folder;
    QStringList chosen;
};

}  // namespace

TEST(PhotoPicker, TakesAsManyPhotosAsThereIsRoomForAndMakesThemSmaller) {
    PhotoFiles files;
    PickedPhotos photos{.kept = {"/a.jpg", "/b.jpg", "/c.jpg", "/d.jpg"}};
    TestApp app{inWindow(PhotosForm{6, &photos})};
    // `chosen` is still empty, as when the chooser is closed without a choice.
    app.tap("Ajouter une photo");
    EXPECT_TRUE(app.waitUntil([&] { return app.isEnabled("Ajouter une photo"); })) << "nothing was chosen";
    EXPECT_EQ(photos.count(), 4);

    files.chosen = {files.photo("first.png", {30, 20})};
    app.tabTo("Ajouter une photo");
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return photos.count() == 5 && app.focusIsOn("Ajouter une photo"); }));
    // Back to four, which leaves room for two of the three files below.
    app.tap("Retirer la photo 5");

    files.chosen = {files.photo("large.png", {2400, 1600}), files.photo("small.png", {300, 200}),
                    files.photo("one-too-many.png", {30, 20})};
    app.tap("Ajouter une photo");
    EXPECT_TRUE(app.hides("Ajouter une photo"));
    EXPECT_TRUE(app.shows("Trop de photos : la dernière n’a pas été ajoutée."));
    ASSERT_EQ(photos.added.size(), 2u);
    // A PNG goes in and a JPEG comes out, renamed to match. 2400 x 1600 is halved to 1200 x 800,
    // while 300 x 200 is left as it is.
    EXPECT_EQ(photos.added[0].fileName, "large.jpg");
    const QImage large = QImage::fromData(photos.added[0].bytes), small = QImage::fromData(photos.added[1].bytes);
    EXPECT_EQ(large.size(), QSize(1200, 800));
    EXPECT_EQ(small.size(), QSize(300, 200));
    EXPECT_GT(qGray(small.pixel(9, 9)), 250) << "what was transparent is white";
    app.tap("Retirer la photo 1");
    EXPECT_EQ(photos.kept, (QStringList{"/b.jpg", "/c.jpg", "/d.jpg"}));
}

TEST(PhotoPicker, SaysWhatIsNoPhotoAndKeepsWhatWasThere) {
    PhotoFiles files;
    PickedPhotos photos{.kept = {"/a.jpg"}};
    TestApp app{inWindow(PhotosForm{1, &photos})};
    // The name says photo and the content doesn't: the picker has to go by the content.
    QFile text{files.folder.filePath("facture.jpg")};
    ASSERT_TRUE(text.open(QFile::WriteOnly) && text.write("no photo") > 0);
    text.close();
    files.chosen = {text.fileName()};
    app.tap("Changer");
    EXPECT_TRUE(app.shows("« facture.jpg » n’est pas une photo lisible."));
    EXPECT_EQ(photos.kept, QStringList{"/a.jpg"});
    // With room for just one, a readable photo replaces the kept one instead of being added to it.
    files.chosen = {files.photo("vitre.png", {30, 20})};
    app.tap("Changer");
    EXPECT_TRUE(app.waitUntil([&] { return photos.kept.isEmpty() && photos.added.size() == 1; }));
}

TEST(PhotoViewer, ShowsOnePhotoAfterTheOtherAcrossTheWindow) {
    // Lends the test a context from inside the window, from which the viewer can be opened.
    struct Page {
        Context* own;
        View build(Context& context) const {
            *own = context;
            return Box{};
        }
    };
    Context page;
    TestApp app{inWindow(Page{&page})};
    app.waitUntil([&] { return page.isShown(); });
    start(showGalleryViewer(page, {}));
    EXPECT_TRUE(app.hides("Fermer la photo"));

    // The 1 counts from zero, so the viewer opens on the second photo.
    start(showGalleryViewer(page, {"/a.jpg", "/b.jpg"}, 1));
    EXPECT_TRUE(app.shows("2 / 2"));
    // The second Left finds no earlier photo and stays at 1 instead of going round to 2.
    app.press("Left, Left");
    EXPECT_TRUE(app.shows("1 / 2"));
    app.press("Escape");
    EXPECT_TRUE(app.hides("1 / 2"));
}
