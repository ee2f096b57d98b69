/*
 * Opens a sheet where the seller previews the picture, may add a price and edits the caption, then
 * shares both. On opening, the caption is written and the first photo is taken from the cache or
 * requested; receive() marks the sheet as ready, which allows sharing. Each build hands back the
 * Context of the picture, and sharePicture() renders the file from it, so the preview and the file
 * come from one view. The caption travels by the clipboard, and the sheet closes once sharing
 * succeeds.
 */
#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>
#include <QRegularExpression>

#include "app/core/media_url.h"
#include "app/core/openers.h"
#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/kit/brand_marks.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/network/services/listing_facts.h"
#include "engine/views/picture_source.h"

// A listing as a picture with a text of its own, for the networks where its seller reaches clients. It has neither a
// link nor the price for other shops.

namespace {

// Both sizes have the ratio 0.8, so the preview shows the whole picture without bands or
// distortion. Change them together.
constexpr QSizeF pictureSize{360, 450}, previewSize{220, 275};
// The file is thus 1080 by 1350 pixels.
constexpr double sharpness = 3;  // the file has this many pixels for each unit of the picture

struct ListingPicture {
    QImage photo;  // empty when the listing has no photo
    std::function<void(const Context& part)> onBuilt;

    View build(Context& context) const {
        onBuilt(context);
        const auto paint = [photo = photo](QPainter& painter, const QRectF& bounds) {
            // Takes the largest centred part of the photo that has the shape of the picture. For
            // 360 by 450, a photo of 1600 by 1200 gives a part of 960 by 1200, from x = 320 to x =
            // 1280, and the sides are cut.
            QRectF part{{0, 0}, bounds.size().scaled(photo.size(), Qt::KeepAspectRatio)};
            part.moveCenter(QRectF{photo.rect()}.center());
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(bounds, photo, part);
        };
        // Without a photo nothing is painted, and the white fill of the box shows with the mark on
        // it. cacheKey() differs from one image content to another, so it stands for the photo
        // among the inputs.
        const View covering = photo.isNull() ? View{} : Painted{.paint = paint, .inputs = {photo.cacheKey()}};
        const View mark = Box{.padding = gap8,
                              .fill = faded(Qt::white, 0.85),
                              .radius = 12,
                              .child = BrandMark{32, brandGreen, brandWhite}};
        return Box{.width = pictureSize.width(),
                   .height = pictureSize.height(),
                   .fill = brandWhite,
                   .child = Stack{{covering, Pinned{.left = gap12, .top = gap12, .child = mark}}}};
    }
};

// Puts one fact on each line, with an empty string for what isn't known. A price that is absent or
// 0 reads "Prix sur demande".
QString captionFor(const PublicationModel& listing, std::optional<qint64> price) {
    // For the hashtag. Form D splits an accented letter into the letter and its accent, and this
    // then removes accents, spaces and signs: "Médina Télécom" becomes "MedinaTelecom".
    static const QRegularExpression unfit{"[^A-Za-z0-9]"};
    const QString condition = conditionOf(listing), text = listing.contenu.value_or(QString{}).trimmed();
    // The shop's own town comes before the one townOf() finds.
    const QString shopTown = listing.boutique ? listing.boutique->ville.value_or(QString{}) : "";
    const QString town = shopTown.isEmpty() ? townOf(listing) : shopTown;
    const QString phone = listing.auteur ? listing.auteur->telephone.value_or(QString{}) : "";
    const bool hasSeller = listing.boutique || listing.auteur;
    const QString seller = hasSeller ? sellerOf(listing).name : QString{"Tolvi"};
    return joinKnown(
        {listing.titre, condition.isEmpty() ? "" : "État : " + condition,
         price.value_or(0) > 0 ? "Prix : " + formatMoney(double(*price)) : QString{"Prix sur demande"}, text,
         "Disponible chez " + joinKnown({seller, town}), phone.isEmpty() ? "" : "WhatsApp " + formatPhone(phone),
         "#" + seller.normalized(QString::NormalizationForm_D).remove(unfit) + " #telephone #Dakar"},
        "\n");
}

// QImage::save opens the buffer by itself. Its result isn't read: a failure, such as a null image,
// shows as an empty buffer and becomes an exception for sharePicture() to catch.
QByteArray pngOf(const QImage& picture) {
    QBuffer file;
    picture.save(&file, "PNG");
    if (file.data().isEmpty()) throw std::runtime_error{"there is no picture"};
    return file.data();
}

struct PictureSheet {
    PublicationModel listing;
    class State;
};

class PictureSheet::State final : public ViewState<PictureSheet> {
    void opened() override {
        writeCaption();
        fetchPhoto();
    }
    // Only the first photo is used. value(0) gives an empty path for an empty list, where [0]
    // would read out of range.
    std::optional<QString> photoAddress() const { return resolveMediaUrl(photosOf(view().listing).value(0)); }

    // With no address or a cached photo, receive() is called at once; otherwise the sheet waits,
    // not ready, and the callback rebuilds it when the photo comes.
    void fetchPhoto() {
        const auto address = photoAddress();
        if (!address) return receive({});
        isReady_ = false;
        // Asks for the pixels of the file, not those of the smaller preview.
        const PictureUse use{*address, (pictureSize * sharpness).toSize()};
        const auto& source = context().read(pictureSourceProvider);
        const QImage known = source->cached(use);
        if (!known.isNull()) return receive(known);
        // The subscription is kept in a member because the callback uses this state.
        photoComes_ = source->request(use, [this](const QImage& photo) {
            receive(photo);
            rebuild();
        });
    }
    // A null photo also makes the sheet ready, so a listing without photos can be shared.
    void receive(const QImage& photo) {
        photo_ = photo;
        isReady_ = true;
    }

    // Writes the caption anew, unless the user has changed it.
    void writeCaption() {
        // At first both are empty, so the caption gets written. Later, a price change rewrites it
        // only while it still matches the last one written here.
        if (caption_.text() != written_) return;
        written_ = captionFor(view().listing, price_.number());
        caption_.setText(written_);
    }

    Task<void> sharePicture() {
        const QString name = QString{"tolvi_annonce_%1.png"}.arg(view().listing.id);
        try {
            // An address without a photo means that the fetch failed. This attempt then ends with
            // an error instead of sharing a picture without its photo; with no address, sharing
            // goes on.
            if (photo_.isNull() && photoAddress()) {
                fetchPhoto();  // for the next attempt
                throw std::runtime_error{"the photo couldn't be fetched"};
            }
            // The view is rendered here, on the loop, and only the PNG encoding goes elsewhere: a
            // QImage can be used on another thread, and the closure has its own.
            const QImage picture = pictureOf(picture_, sharpness).toImage();
            const QByteArray file = co_await offLoop<QByteArray>([picture] { return pngOf(picture); });
            // Copied after the encoding, so a picture that can't be made leaves the clipboard
            // alone, and before sharing, so the caption is there to paste in the program that
            // opens.
            QGuiApplication::clipboard()->setText(caption_.trimmed());
            const bool isShownThere = co_await shareFile(name, file);
            showToast(context(), {"Légende copiée : collez-la dans la publication.",
                                  isShownThere ? QString{} : name + " est dans vos téléchargements."});
        } catch (const std::exception& failure) {
            // The cause goes to the log only; the user gets the one sentence below, whatever
            // failed.
            qDebug().noquote() << "Partage de la carte impossible :" << failure.what();
            throw ApiException{"L’image n’a pas pu être préparée."};
        }
    }

    Task<void> share() {
        // The sheet may have been closed while sharing was under way, so isShown() is asked before
        // closing it.
        if (co_await form_.save([this] { return sharePicture(); }) && isShown()) closeOverlay(context());
    }

    View build(Context&) override {
        // Set again at each build, so sharePicture() renders the picture as it was last built.
        const View picture = ListingPicture{photo_, [this](const Context& part) { picture_ = part; }};
        const View preview =
            Box{.width = previewSize.width(), .height = previewSize.height(), .child = Fitted{picture}};
        return FormSheet{.title = "Publier sur mes réseaux",
                         .subtitle =
                             "Une image pour WhatsApp, Instagram, TikTok ou Snapchat. Sans lien : votre prix revendeur "
                             "reste entre nous.",
                         .fields = {Row{.along = Along::Center, .children = {preview}},
                                    AmountInputField{.label = "Prix affiché (facultatif)",
                                                     .control = price_,
                                                     .hint = "Vide : « Prix sur demande »",
                                                     .onChanged = [this](const QString&) { writeCaption(); }},
                                    LabelledTextField{.label = "Légende",
                                                      .control = caption_,
                                                      .help = "Copiée au partage : collez-la dans la description.",
                                                      .lines = 4}},
                         .form = &form_,
                         .saveLabel = isReady_ && !form_.isSaving() ? "Partager l’image" : "Préparation…",
                         .onSave = actionIf(isReady_, [this] { start(share()); })};
    }

    Context picture_;
    QImage photo_;
    Subscription photoComes_;
    bool isReady_ = false;  // true once the photo is there, or it is known that there is none
    // The last caption written by the sheet, against which writeCaption() detects the user's
    // changes.
    QString written_;
    // Must stay declared before price_ and caption_, which are built from it: members are
    // initialised in the order of declaration.
    FormState form_{[this] { rebuild(); }};
    const FormNumber price_{form_, "prix"};
    const FormText caption_{form_, "legende"};
};

}  // namespace

Task<void> openListingPicture(Context from, PublicationModel listing) {
    co_await showAdaptiveSheet<Nothing>(from, PictureSheet{std::move(listing)}, {.dialogWidth = 480});
}
