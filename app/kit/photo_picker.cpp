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
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

constexpr int greatestWidth = 1200, quality = 80;
constexpr double thumbnailSize = 72;

// Turned as it was taken, and no wider than needed: most of a camera's pixels are never decoded.
QImage readPhoto(QIODevice& source, int width) {
    QImageReader reader{&source};
    reader.setAutoTransform(true);
    const bool isOnItsSide = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const QSize size = reader.size();
    const int shownWidth = isOnItsSide ? size.height() : size.width();
    if (shownWidth > width) reader.setScaledSize(size * (double(width) / shownWidth));
    return reader.read();
}

QImage onWhite(const QImage& photo) {
    if (!photo.hasAlphaChannel()) return photo;
    QImage opaque{photo.size(), QImage::Format_RGB32};
    opaque.fill(Qt::white);
    QPainter{&opaque}.drawImage(0, 0, photo);
    return opaque;
}

// --- what was picked, before the service has it

struct AddedPhoto {
    QByteArray bytes;
    class State;
};

class AddedPhoto::State final : public ViewState<AddedPhoto> {
    void opened() override { start(decode(view().bytes)); }

    Task<void> decode(QByteArray bytes) {
        constexpr int enoughForAnyScreen = 3 * int(thumbnailSize);
        const std::function<QImage()> read = [bytes] {
            QBuffer buffer;
            buffer.setData(bytes);
            buffer.open(QBuffer::ReadOnly);
            return readPhoto(buffer, enoughForAnyScreen);
        };
        photo_ = co_await offLoop(read);
        rebuild();
    }

    View build(Context& context) override {
        const auto paint = [photo = photo_](QPainter& painter, const QRectF& bounds) {
            if (photo.isNull()) return;
            QRectF part{{0, 0}, bounds.size().scaled(photo.size(), Qt::KeepAspectRatio)};
            part.moveCenter(QRectF{photo.rect()}.center());
            QPainterPath edge;
            edge.addRoundedRect(bounds, 8, 8);
            painter.setClipPath(edge);
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(bounds, photo, part);
        };
        return Box{.fill = themeOf(context).muted,
                   .radius = 8,
                   .child = Painted{{thumbnailSize, thumbnailSize}, paint, {photo_.cacheKey()}}};
    }

    QImage photo_;
};

View thumbnail(const PickedPhotos& photos, int index) {
    if (index >= photos.kept.size()) {
        const FormPart& added = photos.added[index - photos.kept.size()];
        return keyed(quint64(added.bytes.constData()), AddedPhoto{added.bytes});
    }
    return NetworkPhoto{.path = photos.kept[index],
                        .width = thumbnailSize,
                        .height = thumbnailSize,
                        .radius = 8,
                        .emptyIcon = "camera"};
}

// --- picking

struct ShownPicker {
    PhotoPicker picker;
    class State;
};

class ShownPicker::State final : public ViewState<ShownPicker> {
    const PickedPhotos& photos() const { return view().picker.photos; }
    int most() const { return view().picker.most; }

    View build(Context& context) override {
        const View content = most() == 1 ? onePhoto() : manyPhotos(themeOf(context));
        return FieldWithError{.label = view().picker.label, .field = content, .error = view().picker.error};
    }

    AppButton button(const QString& label, ButtonLook look, std::function<void()> action) {
        return {.label = label, .look = look, .size = ButtonSize::Small, .onTap = actionIf(!isPicking_, action)};
    }

    View onePhoto() {
        if (photos().isEmpty()) {
            AppButton add = button("Ajouter une photo", ButtonLook::Outline, [this] { start(pick()); });
            add.icon = "camera";
            add.isBusy = isPicking_;
            return Row{.children = {add}};
        }
        return Row{
            .gap = gap8,
            .children = {thumbnail(photos(), 0), button("Changer", ButtonLook::Outline, [this] { start(pick()); }),
                         button("Retirer", ButtonLook::Ghost, [this] { remove(0); })}};
    }

    View manyPhotos(const Theme& theme) {
        std::vector<View> tiles;
        for (int i = 0; i < photos().count(); ++i) {
            const View cross = IconOnlyButton{.icon = "x",
                                              .label = "Retirer la photo",
                                              .look = ButtonLook::Secondary,
                                              .size = ButtonSize::Small,
                                              .isRound = true,
                                              .onTap = [this, i] { remove(i); }};
            tiles.push_back(Layers{{thumbnail(photos(), i), Pinned{.top = -gap8, .right = -gap8, .child = cross}}});
        }
        if (photos().count() < most()) tiles.push_back(addTile(theme));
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
                                .child = Placed{.child = mark}}};
    }

    void remove(int index) {
        PickedPhotos left = photos();
        if (index < left.kept.size())
            left.kept.removeAt(index);
        else
            left.added.erase(left.added.begin() + (index - left.kept.size()));
        tell(std::move(left));
    }

    Task<void> pick() {
        isPicking_ = true;
        rebuild();
        const std::vector<FormPart> picked = co_await choosePhotos();
        isPicking_ = false;
        rebuild();
        if (picked.empty() || !isShown()) co_return;
        PickedPhotos changed = most() == 1 ? PickedPhotos{} : photos();
        for (const FormPart& photo : picked)
            if (changed.count() < most()) changed.added.push_back(photo);
        tell(std::move(changed));
    }

    Task<std::vector<FormPart>> choosePhotos() {
        const bool isSeveral = most() > 1;
        const Json photoFiles = {{"name", "Photos"}, {"extensions", {"jpg", "jpeg", "png", "webp", "bmp", "gif"}}};
        const Json question = {{"title", isSeveral ? "Choisir des photos" : "Choisir une photo"},
                               {"filters", Json::array({photoFiles})},
                               {"several", isSeveral}};
        std::vector<FormPart> photos;
        QString failure;
        try {
            for (const Json& path : co_await ask(filesChannel, "open", question)) {
                if (int(photos.size()) == most()) break;
                const std::function<std::optional<FormPart>()> read = [path = path.get<QString>()] {
                    return photoForUpload(path);
                };
                if (auto photo = co_await offLoop(read))
                    photos.push_back(*std::move(photo));
                else
                    failure = "« " + QFileInfo{path.get<QString>()}.fileName() + " » n'est pas une photo lisible.";
            }
        } catch (const ChannelFailure&) {
            failure = "Les fichiers de cet ordinateur ne peuvent pas être ouverts.";
        }
        if (!failure.isEmpty() && isShown()) showToast(context(), {.title = failure, .isFailure = true});
        co_return photos;
    }

    void tell(PickedPhotos changed) {
        noteEntry(context());
        callSafely(view().picker.onChanged, std::move(changed));
    }

    bool isPicking_ = false;
};

}  // namespace

View PhotoPicker::build(Context&) const { return ShownPicker{*this}; }

std::optional<FormPart> photoForUpload(const QString& path) {
    QFile file{path};
    if (!file.open(QFile::ReadOnly)) return std::nullopt;
    const QImage photo = onWhite(readPhoto(file, greatestWidth));
    QBuffer written;
    if (photo.isNull() || !photo.save(&written, "JPEG", quality)) return std::nullopt;
    return FormPart{.key = "photo",
                    .fileName = QFileInfo{path}.completeBaseName() + ".jpg",
                    .bytes = written.data(),
                    .contentType = "image/jpeg"};
}
