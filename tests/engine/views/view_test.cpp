#include <gmock/gmock.h>

#include <QAbstractButton>

#include "engine/views/box.h"
#include "engine/views/layout.h"
#include "engine/views/stage.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"

using testing::ElementsAre;

namespace {

int counterBuilds = 0;

struct Counter {
    QString name;
    class State;
};
class Counter::State : public ViewState<Counter> {
    View build(Context&) override {
        ++counterBuilds;
        return Tap{.onTap = [this] { ++count_, rebuild(); }, .child = Text{view().name + QString::number(count_)}};
    }
    int count_ = 0;
};

// All texts shown, in reading order.
QStringList textsOf(const Part& part) {
    QStringList texts;
    for (const Part* child : part.children()) {
        if (!child->spokenText().isEmpty()) texts << child->spokenText();
        texts << textsOf(*child);
    }
    return texts;
}

QAbstractButton* button(Stage& stage, int index) { return stage.findChildren<QAbstractButton*>().at(index); }

}  // namespace

TEST(Views, AChangeBuildsItsPartOnlyAndKeyedPartsKeepTheirState) {
    Stage stage;
    stage.resize(400, 300);
    const auto showInOrder = [&](std::vector<quint64> ids) {
        Column column;
        for (const quint64 id : ids) column.children.push_back(keyed(id, Counter{QChar(u'a' + char16_t(id))}));
        stage.show(column);
        stage.frame();
    };
    showInOrder({0, 1, 2});
    counterBuilds = 0;
    button(stage, 1)->click();
    stage.frame();
    EXPECT_EQ(counterBuilds, 1);
    EXPECT_EQ(textsOf(stage.root()), (QStringList{"a0", "b1", "c0"}));

    showInOrder({2, 1});
    EXPECT_EQ(textsOf(stage.root()), (QStringList{"c0", "b1"}));
}
