/*
 * Checks that icon names used in the sources have a drawing among the resources, and that an icon
 * is painted in the surrounding text colour at the painter's own density. The first test reads the
 * source tree, the second paints a Stage into an image.
 */
#include "engine/views/icon.h"

#include <gmock/gmock.h>

#include <QDirIterator>
#include <QRegularExpression>

#include "engine/views/layout.h"
#include "engine/views/stage.h"
#include "engine/views/text.h"

TEST(Icon, EveryNameInTheSourcesIsADrawing) {
    // Icon{"search"}, and members and arguments that are called an icon: .icon = "search", leadingIcon = "search"
    const QRegularExpression mention{R"re((?:\bIcon\{|[iI]con = )"([^"]*)")re"};
    // Three folders up from this test, at the path the compiler was given, so the sources must
    // still lie there.
    const QDir root = QFileInfo{__FILE__}.dir().filePath("../../..");
    for (const char* folder : {"engine", "app", "tests"}) {
        for (QDirIterator files{root.filePath(folder), {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories};
             files.hasNext();) {
            QFile file{files.next()};
            // Skips itself, since the samples in its own comment match the pattern too.
            if (file.fileName().endsWith("icon_test.cpp") || !file.open(QIODevice::ReadOnly)) continue;
            const QString text = file.readAll();
            for (auto mentions = mention.globalMatch(text); mentions.hasNext();) {
                const QString name = mentions.next().captured(1);
                EXPECT_TRUE(QFile::exists(":/icons/" + name + ".svg")) << qPrintable(file.fileName() + ": " + name);
            }
        }
    }
    // Holds the resources to account even when the loop above has found no mention.
    EXPECT_TRUE(QFile::exists(":/icons/search.svg"));
}

TEST(Icon, IsDrawnForThePixelsItCoversInTheColourOfItsText) {
    Stage stage;
    stage.resize(60, 60);
    stage.show(Provide<TextDefaults>{{.color = Qt::red}, Aligned{0, 0, Icon{"minus", 24}}});
    stage.frame();
    // A scaled painter, as for a finer screen: the line stays two logical pixels thick, with sharp edges.
    QImage picture{120, 120, QImage::Format_ARGB32_Premultiplied};
    picture.fill(Qt::white);
    picture.setDevicePixelRatio(2);
    stage.render(&picture);
    const auto at = [&](int x, int y) { return picture.pixelColor(x, y); };
    // The picture counts device pixels: 24 logical pixels are 48, the line's middle is at row 24,
    // and its two logical pixels fill rows 22 to 25.
    EXPECT_EQ(at(24, 23), QColor{Qt::red});
    EXPECT_EQ(at(24, 25), QColor{Qt::red});
    EXPECT_EQ(at(24, 20), at(2, 2));
    EXPECT_EQ(at(24, 27), at(2, 2));
}
