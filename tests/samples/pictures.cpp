/*
 * Paints a photo, saves it and shows it in several frames as the sample "pictures". The photo is
 * made anew when the sample's view is built, and its path then goes to four pictures that differ
 * in size, corner radius and fit. A fifth picture has another address and brings a placeholder,
 * two initials on a see-through grey.
 */
#include <QDir>
#include <QPainter>

#include "engine/views/layout.h"
#include "engine/views/picture.h"
#include "engine/views/text.h"
#include "tests/support/look_sample.h"

namespace {

// A photo to show, made here: a sky, a hill and a sun.
QString landscape() {
    const QString path = QDir::temp().filePath("tolvi-landscape.jpg");
    QImage photo{1600, 1000, QImage::Format_RGB32};
    QPainter painter{&photo};
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient sky{0, 0, 0, 1000};
    sky.setStops({{0, "#2f6fb0"}, {1, "#f6d7a8"}});
    painter.fillRect(photo.rect(), sky);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor{"#ffe9a0"});
    painter.drawEllipse(QPoint{1100, 420}, 110, 110);
    painter.setBrush(QColor{"#2e6b4a"});
    // The centre lies 400 pixels below the bottom edge, so only the top of the ellipse shows, from
    // y = 1400 - 700 = 700 downwards.
    painter.drawEllipse(QPoint{700, 1400}, 1500, 700);
    painter.end();
    photo.save(path);
    return path;
}

const Sample pictures{
    "pictures", [] {
        const auto framed = [](double width, double height, const Picture& picture) {
            return Box{.width = width, .height = height, .child = picture};
        };
        const QString photo = landscape();
        const View initials = Box{.fill = QColor{"#44888888"}, .child = Aligned{.child = Text{"AD"}}};
        // A radius of 20 on a side of 40 rounds the first picture to a circle. The fourth is given
        // a width but no height.
        return View{Row{.gap = 16,
                        .across = Across::Start,
                        .children = {
                            framed(40, 40, {.address = photo, .radius = 20}),
                            framed(200, 200, {.address = photo, .radius = {24, 0, 24, 0}}),
                            framed(200, 200, {.address = photo, .fit = Fit::Contain, .radius = 12}),
                            Box{.width = 240, .child = Column{.children = {Picture{.address = photo}}}},
                            framed(100, 100, {.address = "/nothing/here.jpg", .placeholder = initials}),
                        }}};
    }};

}  // namespace
