#include "engine/views/layout.h"

#include <cmath>
#include <QPaintEvent>

#include "engine/views/surface.h"

namespace {

quint64 highest = 0;  // level of any widget

double bounded(double length, double otherwise) { return length == unbounded ? otherwise : length; }

// One reading of the two directions, so that rows and columns share their arithmetic.
struct Axis {
    bool isRow;

    double along(QSizeF size) const { return isRow ? size.width() : size.height(); }
    double across(QSizeF size) const { return isRow ? size.height() : size.width(); }
    double maxAlong(const Constraints& constraints) const {
        return isRow ? constraints.maxWidth : constraints.maxHeight;
    }
    double minAlong(const Constraints& constraints) const {
        return isRow ? constraints.minWidth : constraints.minHeight;
    }
    double maxAcross(const Constraints& constraints) const {
        return isRow ? constraints.maxHeight : constraints.maxWidth;
    }
    double minAcross(const Constraints& constraints) const {
        return isRow ? constraints.minHeight : constraints.minWidth;
    }
    QSizeF size(double along, double across) const { return isRow ? QSizeF{along, across} : QSizeF{across, along}; }
    QPointF point(double along, double across) const { return isRow ? QPointF{along, across} : QPointF{across, along}; }
    Constraints constraints(double minAlong, double maxAlong, double minAcross, double maxAcross) const {
        return isRow ? Constraints{minAlong, maxAlong, minAcross, maxAcross}
                     : Constraints{minAcross, maxAcross, minAlong, maxAlong};
    }
};

template <class Described>
class FlexPart : public PartOf<Described> {
public:
    std::optional<double> baseline() const override {
        for (const Part* child : this->children())
            if (const auto inner = child->baseline()) return child->position().y() + *inner;
        return std::nullopt;
    }

protected:
    void shown(const Described* previous) override {
        const Described& now = this->view();
        if (previous && (previous->gap != now.gap || previous->along != now.along || previous->across != now.across))
            this->layoutChanged();
        this->show(now.children);
    }

    QSizeF arrange(const Constraints& constraints) override {
        const auto& children = this->children();
        if (children.empty()) return {};
        const double gaps = this->view().gap * double(children.size() - 1);
        std::vector<Constraints> constraintsOfAll =
            shareOut(constraints, std::max(0.0, axis.maxAlong(constraints) - gaps));
        if (this->view().across == Across::Stretch) stretch(constraints, constraintsOfAll);

        double widest = 0, used = gaps;
        for (size_t i = 0; i < children.size(); ++i) {
            const QSizeF size = children[i]->fit(constraintsOfAll[i]);
            widest = std::max(widest, axis.across(size));
            used += axis.along(size);
        }
        return align(constraints, used, widest);
    }

private:
    static constexpr Axis axis{std::is_same_v<Described, Row>};

    // Rigid children take what they want, then those that shrink, then those that fill what is left.
    std::vector<Constraints> shareOut(const Constraints& constraints, double available) {
        const auto& children = this->children();
        const double maxAcross = axis.maxAcross(constraints);
        std::vector<Constraints> constraintsOfAll(children.size());
        std::vector<size_t> shrinking;
        double left = available, shares = 0;
        for (size_t i = 0; i < children.size(); ++i) {
            const Flex flex = children[i]->flex();
            if (flex.kind == Flex::Kind::Shrinks) shrinking.push_back(i);
            if (flex.kind == Flex::Kind::Fills) shares += flex.share;
            if (flex.kind != Flex::Kind::Rigid) continue;
            constraintsOfAll[i] = axis.constraints(0, left, 0, maxAcross);
            left = std::max(0.0, left - axis.along(children[i]->measure(constraintsOfAll[i])));
        }
        shareAmongShrinking(shrinking, left, maxAcross, constraintsOfAll);
        for (size_t i = 0; i < children.size(); ++i) {
            const Flex flex = children[i]->flex();
            if (flex.kind != Flex::Kind::Fills) continue;
            const double length = left == unbounded ? unbounded : left * flex.share / shares;
            constraintsOfAll[i] = axis.constraints(length == unbounded ? 0 : length, length, 0, maxAcross);
        }
        return constraintsOfAll;
    }

    // The highest priority takes what it wants; equals that can't all have it get an equal share at the most.
    void shareAmongShrinking(std::vector<size_t>& order, double& left, double maxAcross,
                             std::vector<Constraints>& constraintsOfAll) {
        const auto& children = this->children();
        std::vector<double> wanted(children.size());
        for (const size_t i : order)
            wanted[i] = std::ceil(axis.along(children[i]->measure(axis.constraints(0, unbounded, 0, maxAcross))));
        const auto priority = [&](size_t i) { return children[i]->flex().priority; };
        std::ranges::sort(order, [&](size_t a, size_t b) {
            return std::pair{-priority(a), wanted[a]} < std::pair{-priority(b), wanted[b]};
        });
        for (auto next = order.begin(), end = next; next != order.end(); ++next) {
            if (next == end)
                end = std::find_if(next, order.end(), [&](size_t i) { return priority(i) != priority(*next); });
            const double length = std::min(wanted[*next], left / double(end - next));
            constraintsOfAll[*next] = axis.constraints(0, length, 0, maxAcross);
            left -= length;
        }
    }

    // All children the same size in the other direction: what the constraints dictate, or the largest of them.
    void stretch(const Constraints& constraints, std::vector<Constraints>& constraintsOfAll) {
        double common = axis.maxAcross(constraints);
        const bool isDictated = axis.minAcross(constraints) == common || (!axis.isRow && common != unbounded);
        if (!isDictated) {
            common = axis.minAcross(constraints);
            for (size_t i = 0; i < constraintsOfAll.size(); ++i)
                common = std::max(common, axis.across(this->children()[i]->measure(constraintsOfAll[i])));
        }
        for (Constraints& own : constraintsOfAll)
            own = axis.constraints(axis.minAlong(own), axis.maxAlong(own), common, common);
    }

    QSizeF align(const Constraints& constraints, double used, double widest) {
        const auto& children = this->children();
        const Described& view = this->view();
        const bool takesAll = view.along != Along::Start && axis.maxAlong(constraints) != unbounded;
        const double length = std::max(takesAll ? axis.maxAlong(constraints) : used, axis.minAlong(constraints));
        const double free = std::max(0.0, length - used);
        double across = std::max(widest, axis.minAcross(constraints));

        double at = view.along == Along::End ? free : view.along == Along::Center ? free / 2 : 0;
        double gap = view.gap;
        if (view.along == Along::Spread && children.size() > 1) gap += free / double(children.size() - 1);

        double deepest = 0;
        if (view.across == Across::Baseline)
            for (const Part* child : children) deepest = std::max(deepest, child->baseline().value_or(0));
        for (Part* child : children) {
            const double slack = across - axis.across(child->size());
            double aside = 0;
            if (view.across == Across::Center) aside = slack / 2;
            if (view.across == Across::End) aside = slack;
            if (view.across == Across::Baseline) aside = deepest - child->baseline().value_or(0);
            child->moveTo(axis.point(at, aside));
            at += axis.along(child->size()) + gap;
        }
        if (view.across == Across::Baseline)
            for (const Part* child : children)
                across = std::max(across, child->position().y() + child->size().height());
        return axis.size(length, across);
    }
};

}  // namespace

class ExpandedPart final : public WrappingPart<Expanded> {
public:
    Flex flex() const override { return {Flex::Kind::Fills, view().share, 0}; }

private:
    void shown(const Expanded* previous) override { showLaidOutBy(previous, &Expanded::share); }
};

class ShrinkingPart final : public WrappingPart<Shrinking> {
public:
    Flex flex() const override { return {Flex::Kind::Shrinks, 1, view().priority}; }

private:
    void shown(const Shrinking* previous) override { showLaidOutBy(previous, &Shrinking::priority); }
};

class WrapPart final : public PartOf<Wrap> {
    void shown(const Wrap* previous) override {
        if (previous) layoutChanged();
        show(view().children);
    }

    QSizeF arrange(const Constraints& constraints) override {
        double top = 0, widest = 0;
        for (size_t first = 0; first < children().size();) {
            size_t end = first;
            double used = 0, height = 0;
            for (; end < children().size(); ++end) {
                const QSizeF size = children()[end]->fit({0, constraints.maxWidth, 0, unbounded});
                const double wider = used + (end > first ? view().gap : 0) + size.width();
                if (end > first && wider > constraints.maxWidth) break;
                used = wider;
                height = std::max(height, size.height());
            }
            placeLine(first, end, top, height, bounded(constraints.maxWidth, used) - used);
            widest = std::max(widest, used);
            top += height + view().rowGap;
            first = end;
        }
        const bool takesAll = view().along != Along::Start && constraints.maxWidth != unbounded;
        return {takesAll ? constraints.maxWidth : widest, std::max(0.0, top - view().rowGap)};
    }

    void placeLine(size_t first, size_t end, double top, double height, double free) {
        double x = view().along == Along::End ? free : view().along == Along::Center ? free / 2 : 0;
        for (size_t i = first; i < end; ++i) {
            Part* child = children()[i];
            const double slack = height - child->size().height();
            const double down = view().across == Across::Center ? slack / 2 : view().across == Across::End ? slack : 0;
            child->moveTo({x, top + down});
            x += child->size().width() + view().gap;
        }
    }
};

class GridPart final : public PartOf<Grid> {
    void shown(const Grid* previous) override {
        if (previous) layoutChanged();
        show(view().children);
    }

    QSizeF arrange(const Constraints& constraints) override {
        const double width = bounded(constraints.maxWidth, view().tileWidth * double(children().size()));
        const size_t columns = std::max(1, columnsIn(width));
        const double tile = std::max(0.0, (width - view().gap * double(columns - 1)) / double(columns));
        double top = 0;
        for (size_t first = 0; first < children().size(); first += columns) {
            const size_t end = std::min(first + columns, children().size());
            double height = 0;
            for (size_t i = first; i < end; ++i)
                height = std::max(height, children()[i]->measure({tile, tile, 0, unbounded}).height());
            for (size_t i = first; i < end; ++i) {
                children()[i]->fit({tile, tile, height, height});
                children()[i]->moveTo({double(i - first) * (tile + view().gap), top});
            }
            top += height + view().rowGap;
        }
        return {width, std::max(0.0, top - view().rowGap)};
    }

    int columnsIn(double width) const {
        if (view().tileWidth <= 0) return view().columns;
        const int fitting = int((width + view().gap) / (view().tileWidth + view().gap));
        return view().columns > 0 ? std::min(fitting, view().columns) : fitting;
    }
};

class PinnedPart final : public WrappingPart<Pinned> {
public:
    const Pinned& edges() const { return view(); }

private:
    void shown(const Pinned* previous) override {
        showLaidOutBy(previous, &Pinned::left, &Pinned::top, &Pinned::right, &Pinned::bottom);
    }
};

Stacked::Stacked() : level_{++highest} {}

void Stacked::raiseInOrder(const std::vector<QWidget*>& widgets) {
    quint64 below = 0;
    for (QWidget* widget : widgets) {
        quint64& level = dynamic_cast<Stacked&>(*widget).level_;
        if (level < below) widget->raise(), level = ++highest;
        below = level;
    }
}

// Painted parts lie on the host, below all its widgets. To stand above those of earlier layers it needs one, too.
class Pane final : public QWidget, public Stacked {
public:
    Pane(QWidget* host, std::function<void(QPainter&, const QRectF& exposed)> paint)
        : QWidget{host}, paint_{std::move(paint)} {
        setAttribute(Qt::WA_TransparentForMouseEvents);
    }

private:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter{this};
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(-pos());
        paint_(painter, event->rect().translated(pos()));
    }
    std::function<void(QPainter&, const QRectF& exposed)> paint_;
};

class StackPart final : public PartOf<Stack> {
public:
    ~StackPart() override {
        for (const auto& pane : panes_) delete pane.data();
    }

private:
    void shown(const Stack*) override { show(view().children); }

    QSizeF arrange(const Constraints& constraints) override {
        QSizeF size{constraints.minWidth, constraints.minHeight};
        for (Part* child : children())
            if (!dynamic_cast<PinnedPart*>(child)) size = size.expandedTo(child->fit(constraints));
        for (Part* child : children()) {
            if (const auto* pinned = dynamic_cast<PinnedPart*>(child)) placePinned(*child, pinned->edges(), size);
        }
        return size;
    }

    static void placePinned(Part& child, const Pinned& edges, QSizeF size) {
        Constraints constraints{0, size.width(), 0, size.height()};
        if (edges.left && edges.right)
            constraints.minWidth = constraints.maxWidth = size.width() - *edges.left - *edges.right;
        if (edges.top && edges.bottom)
            constraints.minHeight = constraints.maxHeight = size.height() - *edges.top - *edges.bottom;
        const QSizeF own = child.fit(constraints);
        child.moveTo({edges.left    ? *edges.left
                      : edges.right ? size.width() - own.width() - *edges.right
                                    : 0,
                      edges.top      ? *edges.top
                      : edges.bottom ? size.height() - own.height() - *edges.bottom
                                     : 0});
    }

    // Later layers stand above the widgets of earlier ones.
    void layoutApplied() override {
        for (size_t i = children().size(); i < panes_.size(); ++i) delete panes_[i].data();
        panes_.resize(children().size());
        std::vector<QWidget*> wanted;
        for (size_t i = 0; i < children().size(); ++i) {
            placePane(i, wanted.empty() ? QRectF{} : paintedBy(*children()[i]));
            if (panes_[i]) wanted.push_back(panes_[i]);
            collectWidgets(*children()[i], wanted);
        }
        Stacked::raiseInOrder(wanted);
    }
    static void collectWidgets(const Part& part, std::vector<QWidget*>& found) {
        if (part.widget()) return found.push_back(part.widget());
        for (const Part* child : part.children()) collectWidgets(*child, found);
    }
    static QRectF paintedBy(const Part& part) {
        if (part.widget()) return {};
        const double margin = part.paintMargin();
        QRectF area = part.paintsItself() ? part.boundsOnHost().adjusted(-margin, -margin, margin, margin) : QRectF{};
        for (const Part* child : part.children()) area |= paintedBy(*child);
        return area;
    }
    void placePane(size_t index, const QRectF& area) {
        QPointer<Pane>& pane = panes_[index];
        if (area.isEmpty() || (pane && pane->parentWidget() != host())) delete pane.data();
        if (area.isEmpty()) return;
        if (!pane)
            pane = new Pane{host(), [this, index](QPainter& painter, const QRectF& exposed) {
                                if (index < children().size()) children()[index]->paintTree(painter, exposed);
                            }};
        pane->setGeometry(area.toAlignedRect());
        pane->show();
    }
    void paintChildren(QPainter& painter, const QRectF& exposed) const override {
        for (size_t i = 0; i < children().size(); ++i)
            if (i >= panes_.size() || !panes_[i]) children()[i]->paintTree(painter, exposed);
    }

    std::vector<QPointer<Pane>> panes_;  // one a layer; none where it isn't needed
};

class AlignedPart final : public WrappingPart<Aligned> {
    void shown(const Aligned* previous) override { showLaidOutBy(previous, &Aligned::x, &Aligned::y); }

    QSizeF arrange(const Constraints& constraints) override {
        const QSizeF own = child() ? child()->fit(constraints.loose()) : QSizeF{};
        const QSizeF size = constraints.clamp(
            {bounded(constraints.maxWidth, own.width()), bounded(constraints.maxHeight, own.height())});
        if (child())
            child()->moveTo({(size.width() - own.width()) * view().x, (size.height() - own.height()) * view().y});
        return size;
    }
};

class AspectRatioPart final : public WrappingPart<AspectRatio> {
    void shown(const AspectRatio* previous) override { showLaidOutBy(previous, &AspectRatio::ratio); }

    QSizeF arrange(const Constraints& constraints) override {
        const double ratio = view().ratio;
        double width = bounded(constraints.maxWidth, bounded(constraints.maxHeight, 0) * ratio);
        if (width / ratio > constraints.maxHeight) width = constraints.maxHeight * ratio;
        const QSizeF size = constraints.clamp({width, width / ratio});
        if (child()) child()->fit(Constraints::exactly(size));
        return size;
    }
};

class MeasuredPart final : public WrappingPart<Measured> {
    void shown(const Measured*) override { buildAgain(); }
    void buildAgain() override {
        builtFor_.reset();
        layoutChanged();
    }

    QSizeF arrange(const Constraints& constraints) override {
        const QSizeF most{constraints.maxWidth, constraints.maxHeight};
        if (builtFor_ != most) {
            builtFor_ = most;
            whileArranging([&] { showBuilt([&](Context& context) { return view().build(context, most); }); });
        }
        return WrappingPart::arrange(constraints);
    }

    std::optional<QSizeF> builtFor_;
};

class KeptPart final : public WidgetPart<Kept> {
    bool showsWidget() const override { return !view().isHidden; }
    bool sleeps() const override { return view().isAsleep; }
    void shown(const Kept* previous) override {
        if (previous && previous->isHidden != view().isHidden) layoutChanged();
        if (previous && previous->isAsleep != view().isAsleep) {
            wakeParts();
            if (view().isAsleep) letSleep();
        }
        if (!view().isHidden) show(view().child);
    }
    QSizeF arrange(const Constraints& constraints) override {
        return view().isHidden || !child() ? QSizeF{} : child()->fit(constraints);
    }
};

OpenedPart Row::open() { return std::make_unique<FlexPart<Row>>(); }
OpenedPart Column::open() { return std::make_unique<FlexPart<Column>>(); }
OpenedPart Expanded::open() { return std::make_unique<ExpandedPart>(); }
OpenedPart Shrinking::open() { return std::make_unique<ShrinkingPart>(); }
OpenedPart Wrap::open() { return std::make_unique<WrapPart>(); }
OpenedPart Grid::open() { return std::make_unique<GridPart>(); }
OpenedPart Pinned::open() { return std::make_unique<PinnedPart>(); }
OpenedPart Stack::open() { return std::make_unique<StackPart>(); }
OpenedPart Aligned::open() { return std::make_unique<AlignedPart>(); }
OpenedPart AspectRatio::open() { return std::make_unique<AspectRatioPart>(); }
OpenedPart Measured::open() { return std::make_unique<MeasuredPart>(); }
OpenedPart Kept::open() { return std::make_unique<KeptPart>(); }
