/*
 * Registers two samples, one drawing each entry of the icon resource folder above its name, the
 * other a row of spinners in growing sizes.
 */
#include <QDir>

#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/text.h"
#include "tests/support/look_sample.h"

namespace {

const Sample icons{"icons", [] {
                       Grid drawings{.tileWidth = 140, .gap = 8, .rowGap = 16};
                       // The folder is listed when the sample is opened, so a new icon needs no
                       // change here. chopped(4) removes a dot and a three-letter extension:
                       // "plus.svg" would give "plus", the form of name Icon is given elsewhere.
                       for (const QString& file : QDir{":/icons"}.entryList())
                           drawings.children.push_back(
                               Column{.gap = 4,
                                      .across = Across::Center,
                                      .children = {Icon{file.chopped(4), 24}, Text{file.chopped(4), {.size = 12}}}});
                       return View{Scroll{.child = drawings}};
                   }};

const Sample progress{"progress", [] {
                          Row rings{.gap = 16};
                          for (const double size : {14, 16, 18, 20, 32, 40}) rings.children.push_back(Spinner{size});
                          return View{rings};
                      }};

}  // namespace
