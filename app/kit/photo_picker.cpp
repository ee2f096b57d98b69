/*
 * Turns image files into small JPEG parts for a form, shows them beside the photos that the
 * service has, and sends them. A tap starts pick(), which awaits the file dialog and then
 * readPhotos(), where the decoding runs off the loop; the result goes into a copy of the form's
 * PickedPhotos and back through reportChange(). One index runs over both lists, kept first, then
 * added. The form holds the photos, the picker's state just knows whether picking is under way.
 * uploadAdded() later moves parts from added to kept as their paths arrive.
 */
#include "app/kit/photo_picker.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QPainter>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/photos.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr int quality = 80;
constexpr double thumbnailSize = 72;

// Turned as it was taken, and no wider than needed: most of a camera's pixels are never decoded.
QImage readPhoto(QIODevice& source, int width) {
    QImageReader reader{&source};
    reader.setAutoTransform(true);
    // The reader gives the stored size and scales before it turns, so for a quarter turn the
    // stored height is the width that will be seen. A 4000 x 3000 photo on its side, wanted 1200
    // wide, has a shown width of 3000; the factor 0.4 makes it 1600 x 1200, which is then turned
    // to 1200 x 1600. An unknown size is -1, so nothing is scaled.
    const bool isOnItsSide = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const QSize size = reader.size();
    const int shownWidth = isOnItsSide ? size.height() : size.width();
    if (shownWidth > width) reader.setScaledSize(size * (double(width) / shownWidth));
    return reader.read();
}

// JPEG has no transparency, so see-through parts need a colour of their own before saving. A null
// image has no alpha channel and passes unchanged, to be caught by the caller.
QImage onWhite(const QImage& photo) {
    if (!photo.hasAlphaChannel()) return photo;
    QImage opaque{photo.size(), QImage::Format_RGB32};
    opaque.fill(Qt::white);
    QPainter{&opaque}.drawImage(0, 0, photo);
    return opaque;
}

// Gives nothing when the file can't be opened, decoded or written as JPEG; the caller counts these
// cases alike as unreadable. It touches no view, as it runs off the loop.
std::optional<FormPart> photoForUpload(const QString& path, int greatestWidth) {
    QFile file{path};
    if (!file.open(QFile::ReadOnly)) return std::nullopt;
    const QImage photo = onWhite(readPhoto(file, greatestWidth));
    QBuffer written;
    if (photo.isNull() || !photo.save(&written, "JPEG", quality)) return std::nullopt;
    // The bytes are JPEG whatever the source was, so the ending changes with them: "plage.ete.png"
    // becomes "plage.ete.jpg", cut at the last dot.
    return FormPart{.key = "photo",
                    .fileName = QFileInfo{path}.completeBaseName() + ".jpg",
                    .bytes = written.data(),
                    .contentType = "image/jpeg"};
}

void tellUnreadable(const Context& from, const QStringList& names) {
    if (names.isEmpty()) return;
    if (names.size() == 1)
        showToast(from, {.title = "« " + names[0] + " » n’est pas une photo lisible.", .isFailure = true});
    else
        showToast(from, {.title = QString{"%1 fichiers ne sont pas des photos lisibles."}.arg(names.size()),
                         .description = names.join(", "),
                         .isFailure = true});
}

void tellLeftOut(const Context& from, size_t count) {
    if (count == 0) return;
    const QString which = count == 1 ? "la dernière n’a pas été ajoutée."
                                     : QString{"les %1 dernières n’ont pas été ajoutées."}.arg(count);
    showToast(from, {.title = "Trop de photos : " + which, .isFailure = true});
}

// Needs an index past the kept photos: with 2 kept, index 3 is added[1].
const QByteArray& addedPhoto(const PickedPhotos& photos, int index) {
    return photos.added[index - photos.kept.size()].bytes;
}

View thumbnail(const PickedPhotos& photos, int index) {
    if (index < photos.kept.size()) return serviceThumbnail(photos.kept[index]);
    return PickedPhoto{addedPhoto(photos, index), thumbnailSize, thumbnailSize};
}

// The key must follow the photo, since an index shifts when an earlier one is removed. An added
// photo has no path yet, so the address of its bytes stands for it: copies of a QByteArray share
// their buffer, and the same file picked twice has two.
View keptWithPhoto(const PickedPhotos& photos, int index, View view) {
    if (index < photos.kept.size()) return keyed(photos.kept[index], std::move(view));
    return keyed(quint64(addedPhoto(photos, index).constData()), std::move(view));
}

// --- picking

Task<std::vector<FormPart>> choosePhotos(Context from, int most, int greatestWidth) {
    // A dialog that fails gives an empty array, from which readPhotos() makes an empty result
    // without a second message.
    Json paths = co_await choosePhotoFiles(from, most > 1);
    co_return co_await readPhotos(from, std::move(paths), most, greatestWidth);
}

// Gives the picker a state without showing it in the header.
struct ShownPicker {
    PhotoPicker picker;
    class State;
};

class ShownPicker::State final : public ViewState<ShownPicker> {
    const PickedPhotos& photos() const { return *view().picker.photos; }
    int most() const { return view().picker.most; }

    View build(Context& context) override {
        const View content = most() == 1 ? onePhoto() : manyPhotos(themeOf(context));
        const PhotoPicker& picker = view().picker;
        return FieldWithError{.label = picker.label, .field = content, .help = picker.help, .entry = picker.photos};
    }

    AppButton button(const QString& label, ButtonLook look, std::function<void()> action) {
        // No action while picking, so that a second dialog can't be started on top of the first.
        return {.label = label, .look = look, .size = ButtonSize::Small, .onTap = actionIf(!isPicking_, action)};
    }

    View onePhoto() {
        if (photos().isEmpty()) {
            AppButton add = button("Ajouter une photo", ButtonLook::Outline, [this] { start(pick()); });
            add.icon = "camera";
            add.isBusy = isPicking_;
            return Row{.children = {add}};
        }
        // Index 0 is the kept photo if there is one, otherwise the added one. "Changer" runs the
        // same pick() as adding, which replaces when `most` is 1.
        return Row{
            .gap = gap8,
            .children = {thumbnail(photos(), 0), button("Changer", ButtonLook::Outline, [this] { start(pick()); }),
                         button("Retirer", ButtonLook::Ghost, [this] { remove(0); })}};
    }

    View manyPhotos(const Theme& theme) {
        std::vector<View> tiles;
        for (int i = 0; i < photos().count(); ++i)
            tiles.push_back(keptWithPhoto(
                photos(), i,
                RemovablePhoto{.photo = Spoken{.label = QString{"Photo %1 sur %2"}.arg(i + 1).arg(photos().count()),
                                               .child = thumbnail(photos(), i)},
                               .label = QString{"Retirer la photo %1"}.arg(i + 1),
                               .onRemove = [this, i] { remove(i); }}));
        // The tile goes once the limit is reached, so there is room for at least one photo when
        // pick() starts from it.
        if (photos().count() < most()) tiles.push_back(keyed("ajouter", addTile(theme)));  // which keeps the focus
        return Wrap{.gap = gap12, .rowGap = gap12, .children = std::move(tiles)};
    }

    View addTile(const Theme& theme) {
        const View mark = isPicking_ ? View{Spinner{}} : Icon{"image-plus", 24, theme.mutedText};
        return Tap{.onTap = actionIf(!isPicking_, [this] { start(pick()); }),
                   .spokenLabel = "Ajouter une photo",
                   .tooltip = "Ajouter une photo",
                   .radius = 8,
                   .child = Box{.width = thumbnailSize,
                                .height = thumbnailSize,
                                .border = {theme.border},
                                .radius = 8,
                                .child = Aligned{.child = mark}}};
    }

    // Works on a copy, as the form's value is changed as a whole. Past the kept photos the index
    // is counted from the start of the added ones.
    void remove(int index) {
        PickedPhotos left = photos();
        if (index < left.kept.size())
            left.kept.removeAt(index);
        else
            left.added.erase(left.added.begin() + (index - left.kept.size()));
        reportChange(std::move(left));
    }

    Task<void> pick() {
        // Held until the coroutine ends, so the mark covers the dialog and the decoding, and early
        // returns too.
        const auto busy = markMeanwhile(isPicking_);
        // A single photo is replaced, so its place counts as free; most() - count() would give 0
        // there and nothing could be picked.
        const int room = most() == 1 ? 1 : most() - photos().count();
        const std::vector<FormPart> picked = co_await choosePhotos(context(), room, view().picker.greatestWidth);
        // Nothing picked leaves the old photos as they are. The form may also have been closed
        // during the wait.
        if (picked.empty() || !isShown()) co_return;
        // Read after the wait, not before: a photo removed meanwhile must not come back. A single
        // photo starts from an empty value, which drops the old one whether kept or added.
        PickedPhotos changed = most() == 1 ? PickedPhotos{} : photos();
        changed.added.insert(changed.added.end(), picked.begin(), picked.end());
        reportChange(std::move(changed));
    }

    void reportChange(PickedPhotos changed) {
        noteEntry(context());
        view().picker.photos.choose(std::move(changed));
    }

    bool isPicking_ = false;
};

}  // namespace

View RemovablePhoto::build(Context&) const {
    const View cross = IconOnlyButton{.icon = "x",
                                      .label = label,
                                      .look = ButtonLook::Secondary,
                                      .size = ButtonSize::Small,
                                      .isRound = true,
                                      .onTap = onRemove};
    // The negative offsets push the cross past the corner, so that it covers less of the photo.
    return Stack{{photo, Pinned{.top = -gap8, .right = -gap8, .child = cross}}};
}

// Same size and corners as a PickedPhoto tile, so both kinds line up in one row.
View serviceThumbnail(const QString& path) {
    return NetworkPhoto{
        .path = path, .width = thumbnailSize, .height = thumbnailSize, .radius = 8, .emptyIcon = "camera"};
}

View PhotoPicker::build(Context&) const { return ShownPicker{*this}; }

Task<QStringList> uploadAdded(FormChoice<PickedPhotos> photos, std::function<Task<QString>(FormPart photo)> upload) {
    // One upload at a time, and the form is updated before the next begins. If the second of three
    // throws, one path is in kept and two parts are left in added, so another call sends just
    // those two. The order of the photos stays the same, as the front part goes to the end of
    // kept.
    while (!photos->added.empty()) {
        const QString path = co_await upload(photos->added.front());
        PickedPhotos rest = *photos;
        rest.kept += path;
        rest.added.erase(rest.added.begin());
        photos.set(std::move(rest));
    }
    co_return photos->kept;
}

// A platform failure is told here and becomes an empty array, so callers can go on as if nothing
// was chosen. Other exceptions pass through.
Task<Json> chooseFiles(Context from, Json question) {
    try {
        co_return co_await askPlatform(filesChannel, "open", question);
    } catch (const ChannelFailure&) {
        showToast(from, {.title = "Les fichiers de cet ordinateur ne peuvent pas être ouverts.", .isFailure = true});
    }
    co_return Json::array();
}

Task<Json> choosePhotoFiles(Context from, bool isSeveral) {
    // The filter goes by file endings; whether a file really is a photo is found out in
    // readPhotos() by decoding it.
    const Json photoFiles = {{"name", "Photos"}, {"extensions", {"jpg", "jpeg", "png", "webp", "bmp", "gif"}}};
    return chooseFiles(from, {{"kind", "photos"},
                              {"title", isSeveral ? "Choisir des photos" : "Choisir une photo"},
                              {"filters", Json::array({photoFiles})},
                              {"several", isSeveral}});
}

Task<std::vector<FormPart>> readPhotos(Context from, Json paths, int most, int greatestWidth) {
    std::vector<FormPart> photos;
    QStringList unreadable;
    size_t next = 0;
    // Unreadable files take no place. With 5 paths, `most` 3 and the second unreadable, the first,
    // third and fourth are taken, `next` stops at 4 and one is told as left out.
    for (; next < paths.size() && int(photos.size()) < most; ++next) {
        const QString path = jsonText(paths[next]);
        // Captures copies, because it runs off the loop. Each file is awaited before the next,
        // which keeps the order and avoids several large decodes at once.
        const std::function<std::optional<FormPart>()> read = [=] { return photoForUpload(path, greatestWidth); };
        if (auto photo = co_await offLoop(read))
            photos.push_back(*std::move(photo));
        else
            unreadable += QFileInfo{path}.fileName();
    }
    tellUnreadable(from, unreadable);
    tellLeftOut(from, paths.size() - next);
    co_return photos;
}

Task<std::optional<FormPart>> choosePhoto(Context from, int greatestWidth) {
    std::vector<FormPart> photos = co_await choosePhotos(from, 1, greatestWidth);
    co_return photos.empty() ? std::nullopt : std::optional{std::move(photos.front())};
}

// Holds the decoded image, so that building and painting don't decode again. It is renewed when
// the bytes differ, not at each update.
class PickedPhoto::State final : public ViewState<PickedPhoto> {
    void opened() override { start(decode(view().bytes)); }
    void updated(const PickedPhoto& previous) override {
        if (view().bytes != previous.bytes) start(decode(view().bytes));
    }

    // Takes the bytes by value: they must outlive the wait and are compared afterwards with those
    // then shown.
    Task<void> decode(QByteArray bytes) {
        constexpr double usualWidth = 400;
        // Three pixels for each unit of width keep it sharp on dense screens: a 72 wide thumbnail
        // is decoded at 216. Width 0 means all the room there is, which isn't known here, so 400
        // is assumed and gives 1200.
        const int enoughForAnyScreen = 3 * int(view().width > 0 ? view().width : usualWidth);
        const std::function<QImage()> read = [bytes, enoughForAnyScreen] {
            QBuffer buffer;
            buffer.setData(bytes);
            buffer.open(QBuffer::ReadOnly);
            return readPhoto(buffer, enoughForAnyScreen);
        };
        const QImage photo = co_await offLoop(read);
        if (bytes != view().bytes) co_return;  // another one was picked meanwhile
        photo_ = photo;
        rebuild();
    }

    View build(Context& context) override {
        const auto& [bytes, width, height, radius] = view();
        const auto paint = [photo = photo_, radius = radius](QPainter& painter, const QRectF& bounds) {
            if (photo.isNull()) return;
            // The largest part of the photo with the shape of the bounds, taken from its middle.
            // For 72 x 72 and a photo of 216 x 162 it is 162 x 162, from x = 27 to 189, so nothing
            // is distorted.
            QRectF part{{0, 0}, bounds.size().scaled(photo.size(), Qt::KeepAspectRatio)};
            part.moveCenter(QRectF{photo.rect()}.center());
            painter.setClipPath(radius.path(bounds));
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(bounds, photo, part);
        };
        // The muted fill is what shows until the photo is decoded, or if it can't be. The cache
        // key changes with the image and so tells the painting that it is out of date.
        return Box{.fill = themeOf(context).muted,
                   .radius = radius,
                   .child = Painted{{width, height}, paint, {photo_.cacheKey()}}};
    }

    QImage photo_;
};
OpenedPart PickedPhoto::open() { return openState<PickedPhoto>(); }
