/*
 * Draws a photo in a rounded box with initials as its placeholder, or the initials alone when the
 * photo has no usable address. The name is spoken in place of the letters. MiniAvatar is the same
 * view with fixed values.
 */
#include "app/kit/avatars.h"

#include "app/core/media_url.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/picture.h"

View InitialsAvatar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // A single letter is set larger: at size 40 it gets 18, while two get 14.4.
    const TextStyle style{.size = letters == 1 ? 0.45 * size : 0.36 * size,
                          .weight = letters == 1 ? 700 : 600,
                          .color = ink.isValid() ? ink : theme.mutedText,
                          .maxLines = 1,
                          .lineHeight = 1};
    // Half the side makes a circle; a radius of 0 is a value too, and gives square corners.
    const double corner = radius.value_or(size / 2);
    const View initials = Aligned{.child = Text{letters == 1 ? firstLetter(name) : nameInitials(name), style}};
    const auto address = resolveMediaUrl(photo);
    return Spoken{
        .label = name,
        .hidesChildText = true,
        .child =
            Box{.width = size,
                .height = size,
                .fill = fill.isValid() ? fill : theme.muted,
                .radius = corner,
                .clips = true,
                .child = address ? Picture{.address = *address, .radius = corner, .placeholder = initials} : initials}};
}

View MiniAvatar::build(Context&) const {
    // Fixed colours, the same in light and dark themes.
    const QColor mint{0xD7, 0xED, 0xE4}, darkGreen{0x00, 0x45, 0x2C};
    return InitialsAvatar{.name = name, .photo = photo, .size = 16, .letters = 1, .fill = mint, .ink = darkGreen};
}
