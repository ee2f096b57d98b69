/*
 * Shows photos over the whole window, with paging and zooming. PhotoViewer holds the current
 * index, and each page is a ZoomablePhoto with a scale and shift of its own. A page reports when
 * it becomes zoomed or stops being so; the viewer then locks or frees the pager, so that a drag
 * moves either the enlarged photo or the pages. Swipes and arrow keys both end in turnTo(), which
 * keeps the index in range and frees the pager.
 */
#include "app/kit/photo_viewer.h"

#include "app/kit/theme.h"
#include "engine/views/drag.h"
#include "engine/views/overlay.h"
#include "engine/views/pager.h"
#include "engine/views/picture.h"

namespace {

// leastZoom lies just above 1, so that a rest left by repeated zoom factors, such as 1.005,
// doesn't count as zoomed and keep the pager locked.
constexpr double doubleTapScale = 2.5, greatestScale = 5, leastZoom = 1.01;

struct ZoomablePhoto {
    QString address;
    std::function<void(bool isZoomed)> onZoomed;
    class State;
};

class ZoomablePhoto::State final : public ViewState<ZoomablePhoto> {
    QSizeF size() { return context().bounds().size(); }
    bool isZoomed() const { return scale_ > leastZoom; }

    View build(Context&) override {
        // Decoded for the double tap's scale: in a 1600 x 900 window decodeSize is 4000. Between
        // 2.5 and 5 the same pixels are just enlarged.
        const View photo = Picture{.address = view().address,
                                   .fit = Fit::Contain,
                                   .decodeSize = doubleTapScale * std::max(size().width(), size().height()),
                                   .placeholder = Aligned{.child = Spinner{32, Qt::gray}},
                                   .failure = Aligned{.child = Icon{"image-off", 48, Qt::gray}}};
        // An unzoomed photo refuses the drag, which leaves it to the pager. Offsets count from the
        // start of the drag, so they are added to the shift held then, not to the current one. The
        // layer scales from its top left corner; zoomAround() and the limits in zoomTo() rely on
        // that origin.
        return Drag{.mayStart = [this](QPointF) { return isZoomed(); },
                    .onStart = [this] { heldAt_ = shift_; },
                    .onMove = [this](QPointF offset) { zoomTo(scale_, heldAt_ + offset); },
                    .onDoubleTap = [this](QPointF at) { zoomAround(at, isZoomed() ? 1 : doubleTapScale); },
                    .onZoom = [this](QPointF at, double factor) { zoomAround(at, scale_ * factor); },
                    .child = Layer{.scale = scale_, .origin = {0, 0}, .shift = shift_, .child = photo}};
    }

    // The point of the photo that is under `at` stays there.
    void zoomAround(QPointF at, double scale) {
        // Limited before the shift is worked out, so that at the greatest scale a further step has
        // the ratio 1 and the photo doesn't slide.
        const double wanted = std::clamp(scale, 1.0, greatestScale);
        // From scale 1 and no shift, 2.5 at (400, 300) gives the shift (-600, -450): the point at
        // 400 lands on -600 + 2.5 * 400 = 400 again.
        zoomTo(wanted, at - (at - shift_) * (wanted / scale_));
    }

    void zoomTo(double scale, QPointF shift) {
        const bool wasZoomed = isZoomed();
        scale_ = scale;
        // Keeps the photo's area over the whole view: 1600 wide at 2.5, the shift may go from
        // -2400 to 0, and at scale 1 it is 0. The scale must not be below 1, or the limits would
        // be the wrong way round.
        shift_ = {std::clamp(shift.x(), size().width() * (1 - scale), 0.0),
                  std::clamp(shift.y(), size().height() * (1 - scale), 0.0)};
        // Told just when the threshold is crossed, not at each move, since the viewer rebuilds on
        // it. isZoomed() reads the new scale, so this comes after it is set.
        if (isZoomed() != wasZoomed) callSafely(view().onZoomed, isZoomed());
        rebuild();
    }

    double scale_ = 1;
    QPointF shift_, heldAt_;
};

struct PhotoViewer {
    QStringList addresses;
    int first = 0;
    class State;
};

class PhotoViewer::State final : public ViewState<PhotoViewer> {
    // Needs at least one address, as a clamp from 0 to -1 is undefined; showGalleryViewer()
    // returns early for an empty list.
    void opened() override { index_ = std::clamp(view().first, 0, count() - 1); }
    int count() const { return int(view().addresses.size()); }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const Pager photos{.index = index_,
                           .count = count(),
                           .page =
                               [this](int index) {
                                   return ZoomablePhoto{view().addresses[index], [this](bool isZoomed) {
                                                            isZoomed_ = isZoomed;
                                                            rebuild();
                                                        }};
                               },
                           .onIndex = [this](int index) { turnTo(index); },
                           .isLocked = isZoomed_};
        const View all = Box{.fill = faded(theme.foreground, 0.96),
                             .child = Stack{{photos, Pinned{.top = gap8, .right = gap8, .child = closeButton(theme)},
                                             count() > 1 ? counter(theme) : View{}}}};
        const QString told = QString{"Photo %1 sur %2, plein écran"}.arg(index_ + 1).arg(count());
        // The arrow keys work on an enlarged photo too, since the lock concerns the pager. At
        // either end they stay on the same photo instead of going round.
        return Shortcuts{
            {{Qt::Key_Left, [this] { turnTo(index_ - 1); }}, {Qt::Key_Right, [this] { turnTo(index_ + 1); }}},
            Spoken{.label = told, .child = all}};
    }

    View closeButton(const Theme& theme) {
        const View cross = Box{.width = 48,
                               .height = 48,
                               .fill = faded(theme.background, 0.14),
                               .radius = 24,
                               .child = Aligned{.child = Icon{"x", 22, theme.background}}};
        return Layer{.child = Tap{.onTap = [this] { closeOverlay(context()); },
                                  .spokenLabel = "Fermer la photo",
                                  .tooltip = "Fermer la photo",
                                  .radius = 24,
                                  .child = cross}};
    }

    View counter(const Theme& theme) const {
        const View position = Text{QString{"%1 / %2"}.arg(index_ + 1).arg(count()),
                                   {.weight = 600, .color = theme.background, .equalFigures = true}};
        const View pill =
            Box{.padding = {gap12, 6}, .fill = faded(theme.background, 0.14), .radius = 16, .child = position};
        // The row spans the whole width to centre the pill, so it must take no input, or it would
        // keep drags and taps from the photo beneath.
        return Pinned{.left = 0,
                      .right = 0,
                      .bottom = gap16,
                      .child = Layer{.takesInput = false, .child = Row{.along = Along::Center, .children = {pill}}}};
    }

    void turnTo(int index) {
        index_ = std::clamp(index, 0, count() - 1);
        // A fresh page begins at scale 1 and reports nothing until it is zoomed, so the lock of
        // the page before has to be undone here.
        isZoomed_ = false;
        rebuild();
    }

    int index_ = 0;
    bool isZoomed_ = false;
};

}  // namespace

Task<void> showGalleryViewer(Context from, QStringList addresses, int first) {
    if (addresses.isEmpty()) co_return;
    // The addresses reach Picture as they are, without the resolveMediaUrl() that NetworkPhoto
    // applies. The barrier is transparent because the viewer paints its own dark ground.
    co_await showOverlay<Nothing>(from, {.content = PhotoViewer{std::move(addresses), first},
                                         .position = Stand::Full,
                                         .barrier = Qt::transparent,
                                         .transition = {180ms, 220ms, Transition::fade.look}});
}
