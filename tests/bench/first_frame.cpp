/*
 * Times a program from its start to its first painted pixel, by asking the X server again and
 * again for one point of the screen. The point must be black before the start, so the wait for the
 * last window to go comes first.
 */
#include "tests/bench/first_frame.h"

#include <xcb/xcb.h>

#include <memory>
#include <QElapsedTimer>
#include <QProcess>

namespace {

// Replies from xcb are allocated with malloc and belong to the caller, hence free.
template <class Reply>
using Received = std::unique_ptr<Reply, decltype(&free)>;

// One point in the middle of the screen: black until a window has been painted there.
bool isPainted(xcb_connection_t* display, const xcb_screen_t& screen) {
    const auto request = xcb_get_image(display, XCB_IMAGE_FORMAT_Z_PIXMAP, screen.root, 640, 360, 1, 1, ~0u);
    const Received<xcb_get_image_reply_t> image{xcb_get_image_reply(display, request, nullptr), &free};
    if (!image) return false;
    const uint8_t* pixel = xcb_get_image_data(image.get());
    // Any colour but black counts; the fourth byte holds none and is left out.
    return pixel[0] || pixel[1] || pixel[2];
}

}  // namespace

double millisecondsToFirstFrame(const QString& program) {
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> display{xcb_connect(nullptr, nullptr),
                                                                               &xcb_disconnect};
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(display.get())).data;
    while (isPainted(display.get(), screen)) continue;  // the last window is still going

    QElapsedTimer timer;
    timer.start();
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, QStringList{});
    while (!isPainted(display.get(), screen) && timer.elapsed() < 20'000) continue;
    // Read before the program is ended. If nothing was painted, this is about 20,000 ms.
    const double milliseconds = timer.nsecsElapsed() / 1e6;
    process.kill();
    process.waitForFinished();
    return milliseconds;
}
