/*
 * Shows a listing's photos in a pager, with the badges, the sold-out veil, the arrows and the dots
 * laid over it. Each build works out photos_ afresh and brings index_ back into range; the other
 * methods rely on both, so that must come first. The pager and the arrows report to turnTo(),
 * which stores the index and rebuilds, and a tap opens the viewer at the same photo.
 */
#include "app/network/listings/listing_gallery.h"

#include "app/core/media_url.h"
#include "app/kit/badges.h"
#include "app/kit/buttons.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/photos.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"
#include "engine/views/layer.h"
#include "engine/views/pager.h"

class ListingGallery::State final : public ViewState<ListingGallery> {
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const PublicationModel& listing = view().listing;
        photos_ = photosOf(listing);
        // addresses() dereferences the resolved address without a check, so paths that don't
        // resolve must go here. It also keeps the pager, the dots and the viewer counting the same
        // photos.
        photos_.removeIf([](const QString& path) { return !resolveMediaUrl(path); });
        // The list can shrink between builds: index 4 becomes 2 when 3 photos remain. With no
        // photo, count() - 1 is -1, and std::clamp needs an upper bound that isn't below the lower
        // one, hence the max.
        index_ = std::clamp(index_, 0, std::max(count() - 1, 0));
        const View none = NetworkPhoto{.path = coverOf(listing), .radius = theme.cardRadius, .emptyIcon = "smartphone"};
        const View condition = conditionBadge(listing);
        const auto whole = [](View child) -> View {
            return Pinned{.left = 0, .top = 0, .right = 0, .bottom = 0, .child = std::move(child)};
        };
        return Proportioned{
            .child =
                Layers{{count() == 0 ? none : pager(),
                        isSoldOut(listing) ? whole(above(SoldOutVeil{theme.cardRadius})) : View{},
                        Pinned{.left = gap16, .top = gap12, .right = 64, .child = above(listingBadges(listing))},
                        condition ? View{Pinned{.left = gap16, .bottom = gap12, .child = above(condition)}} : View{},
                        count() > 1 ? turning(-1, theme) : View{}, count() > 1 ? turning(+1, theme) : View{},
                        count() > 1 ? dots() : View{}}}};
    }

    // What stands above the photo lets clicks through to it.
    static View above(View child) { return Layer{.takesInput = false, .child = std::move(child)}; }

    View pager() {
        return Pager{.index = index_,
                     .count = count(),
                     .page = [this](int index) { return photo(index); },
                     .onIndex = [this](int index) { turnTo(index); }};
    }

    // index starts at 0 and the spoken label at 1: index 0 of 5 is read as "Photo 1 sur 5".
    View photo(int index) {
        const QString name = QString{"Photo %1 sur %2. Toucher pour agrandir"}.arg(index + 1).arg(count());
        const double radius = themeOf(context()).cardRadius;
        return Tap{.onTap = [this, index] { start(showGalleryViewer(context(), addresses(), index)); },
                   .spokenLabel = name,
                   .radius = radius,
                   .child = NetworkPhoto{.path = photos_[index], .radius = radius, .emptyIcon = "smartphone"}};
    }

    // by is -1 or +1. At either end the button stays in place but gets no action: at index 0 of 3,
    // the left one would lead to -1.
    View turning(int by, const Theme& theme) {
        const View button = IconOnlyButton{
            .icon = by < 0 ? "chevron-left" : "chevron-right",
            .label = by < 0 ? "Photo précédente" : "Photo suivante",
            .look = ButtonLook::Secondary,
            .size = ButtonSize::Small,
            .isRound = true,
            .onTap = actionIf(index_ + by >= 0 && index_ + by < count(), [this, by] { turnTo(index_ + by); })};
        // This layer doesn't go through above(), which would let clicks pass the button and reach
        // the photo.
        const View middle = Placed{.x = by < 0 ? 0.0 : 1.0, .child = Layer{.child = button}};
        const double side = IconOnlyButton::side(ButtonSize::Small, theme);
        // Typed as an optional because the conditionals below need a common type with
        // std::nullopt, which a plain number doesn't have.
        const std::optional<double> edge = gap8;
        return Pinned{.left = by < 0 ? edge : std::nullopt,
                      .top = 0,
                      .right = by < 0 ? std::nullopt : edge,
                      .bottom = 0,
                      .child = Box{.width = side, .child = middle}};
    }

    View dots() {
        const PageDots place{.count = count(),
                             .current = index_,
                             .spokenText = QString{"Photo %1 sur %2"}.arg(index_ + 1).arg(count()),
                             .isOnPhoto = true};
        return Pinned{
            .left = 0, .right = 0, .bottom = gap12, .child = above(Row{.along = Along::Center, .children = {place}})};
    }

    // Keeps the order and length of photos_, so an index in the pager is valid in the viewer.
    QStringList addresses() const {
        QStringList addresses;
        for (const QString& path : photos_) addresses += *resolveMediaUrl(path);
        return addresses;
    }

    int count() const { return int(photos_.size()); }
    void turnTo(int index) {
        // Not checked here: the build that follows clamps it.
        index_ = index;
        rebuild();
    }

    QStringList photos_;
    int index_ = 0;
};

OpenedPart ListingGallery::open() { return openState<ListingGallery>(); }
