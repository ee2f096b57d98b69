#include "engine/views/scroll.h"

#include <cmath>
#include <QMouseEvent>
#include <QWheelEvent>

#include "engine/views/layer.h"
#include "engine/views/stage.h"
#include "engine/views/surface.h"
#include "engine/views/tab_stops.h"

namespace {

constexpr double barThickness = 8, shortestBar = 32, wheelStep = 60;

class ScrollBar final : public QWidget {
public:
    ScrollBar(ScrollPart& scroll, QWidget* parent) : QWidget{parent}, scroll_{scroll} {
        setCursor(Qt::ArrowCursor);
        setAttribute(Qt::WA_Hover);
    }
    QColor color;

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter{this};
        painter.setRenderHint(QPainter::Antialiasing);
        QColor shown = color;
        if (underMouse() || isDragged_) shown.setAlpha(std::min(255, shown.alpha() * 2));
        paintBox(painter, QRectF{rect()}.adjusted(2, 2, -2, -2), shown, {}, barThickness);
    }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { isDragged_ = false, update(); }

private:
    ScrollPart& scroll_;
    QPointF grabbedAt_;
    double grabbedOffset_ = 0;
    bool isDragged_ = false;
};

class CutLine final : public QWidget {
public:
    explicit CutLine(QWidget* parent) : QWidget{parent} { setAttribute(Qt::WA_TransparentForMouseEvents); }
    QBrush fill;

protected:
    void paintEvent(QPaintEvent*) override { QPainter{this}.fillRect(rect(), fill); }
};

// Clips what is scrolled.
class Viewport final : public QWidget, public Stacked {
public:
    Viewport(Part& part, QWidget* parent) : QWidget{parent}, part{part} {}
    Part& part;

protected:
    void wheelEvent(QWheelEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
};

const Part* dialogAround(const Part& part) {
    const Part* dialog = &part;
    while (dialog && !dialog->blocksKeysBelow()) dialog = dialog->parent();
    return dialog;
}

}  // namespace

class ScrollPart final : public WidgetPart<Scroll, Viewport> {
public:
    ~ScrollPart() override {
        if (view().control && *view().control->part_ == this) *view().control->part_ = nullptr;
    }

    double offset() const { return offset_; }
    double end() const { return std::max(0.0, contentLength() - windowLength()); }
    double windowLength() const { return along(size()); }
    bool isVertical() const { return view().direction == Qt::Vertical; }
    double along(QSizeF size) const { return isVertical() ? size.height() : size.width(); }

    void scrollTo(double offset) {
        glide_.stop();
        awaited_ = 0;
        moveTo(offset);
    }
    // Goes on when what is revealed stands in a block that is still growing.
    void reveal(const QRectF& area) {
        const double offset = offsetToShow(area);
        scrollTo(offset);
        awaited_ = offset;
    }

    void glideTo(double offset, Millis time) {
        const double from = offset_, start = uptime(), span = double(time.count());
        glide_ = every(8ms, [=, this] {
            const double t = std::min(1.0, (uptime() - start) / span);
            moveTo(from + (std::clamp(offset, 0.0, end()) - from) * (1 - std::pow(1 - t, 3)));
            if (t >= 1) glide_.stop();
        });
    }

    // The nearest offset that brings an area of the content into sight, with the label above a field and the note
    // below.
    double offsetToShow(const QRectF& area) {
        const double margin = 28, from = (isVertical() ? area.top() : area.left()) - margin;
        const double to = (isVertical() ? area.bottom() : area.right()) + margin;
        const double window = windowLength() - (isVertical() ? inherited<CoveredBelow>().height : 0);
        if (from < offset_) return from;
        if (to > offset_ + window) return std::min(from, to - window);
        return offset_;
    }
    double offsetOf(const Part& part) const {  // within the content, from its top
        return part.host()->mapTo(content_, QPointF{part.boundsOnHost().topLeft()}).y();
    }
    const QWidget* content() const { return content_; }
    bool startsAtEnd() const { return view().startsAtEnd; }
    // The content above the window takes so much more room now; the rows in sight stay where they are.
    void grownAbove(double length) { offset_ += length, knownEnd_ += length; }
    void viewportChanged() override {}  // what is scrolled around it moves all of this

    // A row that has the focus doesn't keep it out of sight.
    bool takesKey(QKeyCombination key) override {
        if (!isVertical() || key.keyboardModifiers() != Qt::NoModifier) return false;
        const double step = stepOf(key.key());
        const bool isArrow = key.key() == Qt::Key_Down || key.key() == Qt::Key_Up;
        if (isArrow && leadsOnInDialog()) return false;
        const QWidget* row = isArrow ? nullptr : focusedRow();
        if (step == 0 || (end() == 0 && !row)) return false;
        const QRectF area = row ? areaInWindow(*row) : QRectF{};
        const double wanted = offset_ + step;
        scrollTo(wanted);
        if (row) focusRowAt(area.translated(0, wanted - offset_));
        return true;
    }

    // In a dialog the arrows lead from one button to the next, whether or not it has to be scrolled for that.
    bool leadsOnInDialog() const {
        const QWidget* now = stage().focusWidget();
        const bool isButton = now && !now->testAttribute(Qt::WA_InputMethodEnabled);
        return isButton && dialogAround(*this) && std::ranges::count(tabStopsWithin(*this), now) > 0;
    }

    void placeCuts() {
        placeCut(firstCut_, isVertical() ? Qt::TopEdge : Qt::LeftEdge, offset_ > 0);
        placeCut(lastCut_, isVertical() ? Qt::BottomEdge : Qt::RightEdge, offset_ < end() - 1);
    }
    static QBrush fadeTo(Qt::Edge edge, const Border& cut) {
        QColor clear = cut.color;
        clear.setAlpha(0);
        QLinearGradient fade{0, 0, cut.width, 0};
        fade.setColorAt(0, edge == Qt::LeftEdge ? cut.color : clear);
        fade.setColorAt(1, edge == Qt::LeftEdge ? clear : cut.color);
        return fade;
    }
    void placeCut(QPointer<CutLine>& line, Qt::Edge edge, bool goesOn) {
        const Border& cut = view().cut;
        const bool isCut = goesOn && cut.edges & edge && cut.color.isValid();
        if (!line && !isCut) return;
        if (!line) line = new CutLine{widget()};
        QRectF area{{}, size()};
        if (edge == Qt::TopEdge) area.setBottom(cut.width);
        if (edge == Qt::LeftEdge) area.setRight(cut.width);
        if (edge == Qt::BottomEdge) area.setTop(area.bottom() - cut.width);
        if (edge == Qt::RightEdge) area.setLeft(area.right() - cut.width);
        line->fill = isVertical() ? QBrush{cut.color} : fadeTo(edge, cut);
        line->setGeometry(area.toRect());
        line->setVisible(isCut);
        line->raise();
        line->update();
    }

    // A strip's bar would lie on what the strip shows, so it waits for the pointer.
    void placeBar() {
        const double window = windowLength(), content = contentLength();
        const bool isNeeded = content > window + 1;
        bar_->setVisible(isNeeded && (isVertical() || widget()->underMouse()));
        if (!isNeeded) return;
        const double length = std::max(shortestBar, window * window / content);
        const double at = end() > 0 ? (window - length) * offset_ / end() : 0;
        bar_->setGeometry(isVertical() ? QRectF{size().width() - barThickness, at, barThickness, length}.toRect()
                                       : QRectF{at, size().height() - barThickness, length, barThickness}.toRect());
        bar_->raise();
    }

private:
    double stepOf(int key) const {
        const double page = windowLength() - wheelStep, all = contentLength();
        switch (key) {
            case Qt::Key_PageDown: return page;
            case Qt::Key_PageUp: return -page;
            case Qt::Key_Down: return wheelStep;
            case Qt::Key_Up: return -wheelStep;
            case Qt::Key_Home: return -all;
            case Qt::Key_End: return all;
            default: return 0;
        }
    }

    QRectF areaInWindow(const QWidget& part) const { return {part.mapTo(widget(), QPointF{}), part.size()}; }
    QRectF areaInContent(const QWidget& part) const { return {part.mapTo(content_, QPointF{}), part.size()}; }
    // The field that somebody types in stays where it is, whatever comes above it.
    QWidget* typedWithin() const {
        QWidget* const now = stage().focusWidget();
        const bool isField = now && now->testAttribute(Qt::WA_InputMethodEnabled) && content_->isAncestorOf(now);
        return isField && now->isVisible() && widget()->rect().intersects(areaInWindow(*now).toRect()) ? now : nullptr;
    }
    bool isInRows(const QWidget& control) const {
        const Part* part = partShowing(control);
        while (part != this && !part->shows(typeid(LazyColumn)) && !part->shows(typeid(ArrowRows)))
            part = part->parent();
        return part != this;
    }
    const QWidget* focusedRow() const {
        const QWidget* now = stage().focusWidget();
        return now && content_->isAncestorOf(now) && isInRows(*now) ? now : nullptr;
    }
    // The rows there may have to be built first.
    void focusRowAt(const QRectF& area) {
        stage().afterFrame([this, area, context = context()] {
            if (!context.isShown()) return;
            const auto distance = [&](const QWidget* control) {
                const QRectF at = areaInWindow(*control);
                return std::abs(at.top() - area.top()) + std::abs(at.left() - area.left()) +
                       std::abs(at.right() - area.right());
            };
            std::vector<QWidget*> controls = tabStopsWithin(*this);
            std::erase_if(controls, [this](const QWidget* each) {
                return !isInRows(*each) || !areaInWindow(*each).intersects(widget()->rect());
            });
            if (controls.empty()) return;
            (*std::ranges::min_element(controls, {}, distance))->setFocus(Qt::TabFocusReason);
        });
    }

    void attached() override {
        WidgetPart::attached();
        content_ = new Surface<QWidget>{*this, widget()};
        bar_ = new ScrollBar{*this, widget()};
        setChildHost(content_);
    }
    void shown(const Scroll* previous) override {
        if (previous && previous->control && *previous->control->part_ == this) *previous->control->part_ = nullptr;
        if (view().control) *view().control->part_ = this;
        bar_->color = inherited<ScrollBarLook>().color;
        if (previous && previous->cut.color != view().cut.color) placeCuts();
        show(view().child);
    }
    void inheritedChanged() override { bar_->color = inherited<ScrollBarLook>().color, bar_->update(); }

    QSizeF arrange(const Constraints& constraints) override {
        if (!child()) return {};
        typedIn_ = isVertical() ? typedWithin() : nullptr;
        if (typedIn_) typedAt_ = areaInContent(*typedIn_).top();
        const QSizeF content =
            child()->fit(isVertical() ? Constraints{constraints.minWidth, constraints.maxWidth, 0, unbounded}
                                      : Constraints{0, unbounded, constraints.minHeight, constraints.maxHeight});
        return {std::min(content.width(), constraints.maxWidth), std::min(content.height(), constraints.maxHeight)};
    }

    // Its children stand on the content, which stands in the viewport at the offset.
    void layoutApplied() override {
        const bool wasAtEnd = offset_ >= knownEnd_ - 1;
        content_->resize(QSizeF{child() ? child()->size() : QSizeF{}}.toSize().expandedTo(widget()->size()));
        if (content_->isHidden()) content_->show();
        const bool followsEnd = view().startsAtEnd && wasAtEnd;
        knownEnd_ = end();
        const QWidget* const typedIn = std::exchange(typedIn_, nullptr);
        const bool isTypedOn = typedIn && typedIn == stage().focusWidget();
        const double moved = isTypedOn ? areaInContent(*typedIn).top() - typedAt_ : 0;
        moveTo(followsEnd ? knownEnd_ : std::max(offset_ + moved, awaited_));
        Part::viewportChanged();  // the window may be longer, or what stood above gone
    }

    double contentLength() const { return child() ? along(child()->size()) : 0; }

    void moveTo(double offset) {
        const double before = std::exchange(offset_, std::clamp(offset, 0.0, end()));
        if (offset_ >= awaited_) awaited_ = 0;
        const int shift = -qRound(offset_);
        content_->move(isVertical() ? QPoint{0, shift} : QPoint{shift, 0});
        placeCuts();
        placeBar();
        if (before != offset_) {
            callSafely(view().onScroll, offset_);
            Part::viewportChanged();
        }
        const bool isLengthNew = std::exchange(knownLength_, contentLength()) != contentLength();
        if (before != offset_ || isLengthNew) callNearEnd();
    }

    void callNearEnd() {
        constexpr double nearEnd = 600;
        if (!view().onNearEnd || end() - offset_ >= nearEnd) return;
        stage().afterFrame([context = context()] {
            if (context.isShown()) callSafely(static_cast<ScrollPart*>(context.part())->view().onNearEnd);
        });
    }

    QPointer<Surface<QWidget>> content_;
    QPointer<ScrollBar> bar_;
    QPointer<CutLine> firstCut_, lastCut_;
    QPointer<QWidget> typedIn_;  // before a layout
    double typedAt_ = 0;
    Timer glide_;
    double offset_ = 0, awaited_ = 0, knownEnd_ = 0, knownLength_ = -1;
};

namespace {

void ScrollBar::mousePressEvent(QMouseEvent* event) {
    grabbedAt_ = event->globalPosition();
    grabbedOffset_ = scroll_.offset();
    isDragged_ = true;
}

void ScrollBar::mouseMoveEvent(QMouseEvent* event) {
    if (!isDragged_) return;
    const QPointF moved = event->globalPosition() - grabbedAt_;
    const double length = scroll_.isVertical() ? height() : width();
    const double track = std::max(1.0, scroll_.windowLength() - length);
    scroll_.scrollTo(grabbedOffset_ + (scroll_.isVertical() ? moved.y() : moved.x()) / track * scroll_.end());
}

void Viewport::enterEvent(QEnterEvent*) { static_cast<ScrollPart&>(part).placeBar(); }

void Viewport::leaveEvent(QEvent*) { static_cast<ScrollPart&>(part).placeBar(); }

void Viewport::wheelEvent(QWheelEvent* event) {
    auto& scroll = static_cast<ScrollPart&>(part);
    const QPointF pixels = event->pixelDelta(), steps = QPointF{event->angleDelta()} / 120 * wheelStep;
    const QPointF move = pixels.isNull() ? steps : pixels;
    const double wanted = scroll.isVertical() ? move.y() : move.y() + move.x();
    const double before = scroll.offset();
    if (wanted != 0) scroll.scrollTo(before - wanted);
    event->setAccepted(scroll.offset() != before);  // at its end, what lies around it scrolls
}

ScrollPart* scrollAround(const Part& part) {
    for (Part* above = part.parent(); above; above = above->parent())
        if (auto* scroll = dynamic_cast<ScrollPart*>(above)) return scroll;
    return nullptr;
}

// In a dialog where nothing has the focus yet, Down leads to its first row, even where the dialog could scroll.
bool areNextInDialog(const Part& rows, const QWidget* now) {
    const Part* dialog = dialogAround(rows);
    const auto isRows = [](const Part& part) { return part.shows(typeid(ArrowRows)); };
    return dialog && std::ranges::count(tabStopsWithin(*dialog), now) == 0 && rows.stage().findInFront(isRows) == &rows;
}

// Moves the focus to the same control in the next row.
bool goToNextRow(const Part& rows, QKeyCombination key) {
    const Stage& stage = rows.stage();
    const bool isDown = key == QKeyCombination{Qt::Key_Down}, isUp = key == QKeyCombination{Qt::Key_Up};
    const QWidget* now = stage.focusWidget();
    if (!isDown && !isUp) return false;
    if (const auto stops = tabStopsWithin(rows); isDown && !stops.empty() && areNextInDialog(rows, now))
        return stops.front()->setFocus(Qt::TabFocusReason), true;
    QWidget* next = now && rows.holds(*now) ? nextByArrow(tabStopsWithin(rows), *now, key.key()) : nullptr;
    if (next) next->setFocus(Qt::TabFocusReason);
    return next != nullptr;
}

}  // namespace

class ArrowRowsPart final : public WrappingPart<ArrowRows> {
    bool takesKey(QKeyCombination key) override { return goToNextRow(*this, key); }
};
OpenedPart ArrowRows::open() { return std::make_unique<ArrowRowsPart>(); }

class LazyColumnPart final : public PartOf<LazyColumn> {
public:
    void viewportChanged() override {
        const auto [first, end] = rangeInSight(0);
        if (first < first_ || end > end_) layoutChanged();  // some aren't built
        Part::viewportChanged();
    }

    bool takesKey(QKeyCombination key) override { return goToNextRow(*this, key); }

private:
    void shown(const LazyColumn* previous) override {
        if (previous && previous->gap != view().gap) layoutChanged();
        const int before = int(heights_.size());
        keepGone();
        if (previous) followRows(count() - before);
        showAnew();
        if (previous && before != count()) layoutChanged();
    }
    void showAnew() {
        heights_.resize(count(), unknown);
        widest_ = 0;
        rows_.clear();
        showRange(std::min(first_, count()), std::min(end_, count()));
    }

    int count() const { return view().count + int(gone_.size()); }
    int goneBefore(int index) const { return int(std::distance(gone_.begin(), gone_.lower_bound(index))); }

    View rowAt(int index) const {
        if (const auto gone = gone_.find(index); gone != gone_.end()) return gone->second;
        return presentRow(index - goneBefore(index));
    }
    View presentRow(int index) const {
        View row;
        attempt([&] { row = view().row(index); });
        return row.isKeyed() ? row : keyed(index, row);
    }

    // --- rows that have gone

    // One at a time goes from between the others. Where more is different, it is another list.
    void keepGone() {
        const int asked = inherited<RowsAsked>().number;
        const bool isSameList = std::exchange(asked_, asked) == asked && asked > 0;
        const auto known = std::exchange(gone_, {});
        if (!isSameList || view().count == 0 || !view().row(0).isKeyed() || !isPointedAt()) return;
        auto gone = known;
        int next = first_ - int(std::distance(known.begin(), known.lower_bound(first_)));
        for (int i = first_; i < first_ + int(rows_.size()); ++i) {
            if (known.contains(i)) continue;
            const View& row = rows_[i - first_];
            const int now = indexOf(row, next);
            if (now > next || (now < 0 && gone.size() > known.size())) return;
            if (now == next)
                ++next;
            else
                gone.emplace(i, keyed(QString{"gone %1"}.arg(++lastGone_),
                                      Layer{.opacity = 0.4, .takesInput = false, .child = row}));
        }
        gone_ = std::move(gone);
        if (!gone_.empty()) pointing_ = every(200ms, [this] { letGo(); });
    }
    int indexOf(const View& row, int from) const {  // -1 if it isn't among the next ones
        const int end = std::min(view().count, from + int(rows_.size()));
        while (from < end && !presentRow(from).isSameKind(row)) ++from;
        return from < end ? from : -1;
    }
    void letGo() {
        if (isPointedAt()) return;
        pointing_.stop();
        for (const auto& [index, row] : gone_ | std::views::reverse) heights_.erase(heights_.begin() + index);
        gone_.clear();
        showAnew();
        layoutChanged();
    }
    bool isPointedAt() const { return boundsInWindow().contains(stage().mapFromGlobal(QCursor::pos())); }

    // Of the rows that were added, some may stand before those shown.
    void followRows(int added) {
        const auto known = std::ranges::find_if(rows_, [](const View& row) { return bool(row); });
        if (known == rows_.end()) return;
        const int from = first_ + int(known - rows_.begin());
        int before = 0;
        while (before < added && !rowAt(from + before).isSameKind(*known)) ++before;
        if (before <= 0 || !rowAt(from + before).isSameKind(*known)) return;
        heights_.insert(heights_.begin(), before, unknown);
        first_ += before, end_ += before;
        ScrollPart* scroll = scrollAround(*this);
        if (scroll && (scroll->startsAtEnd() || areaInSight().top() > 0)) scroll->grownAbove(topOf(before));
    }

    // Rows that were there before are shown as they are.
    void showRange(int first, int end) {
        std::vector<View> rows;
        rows.reserve(end - first);
        for (int i = first; i < end; ++i) {
            const bool isKnown = i >= first_ && i - first_ < int(rows_.size());
            rows.push_back(isKnown ? rows_[i - first_] : rowAt(i));
        }
        first_ = first, end_ = end;
        rows_ = std::move(rows);
        show(rows_);
    }

    QSizeF arrange(const Constraints& constraints) override {
        const bool isBounded = constraints.maxWidth != unbounded;
        if (!isBounded && hasWidth_) {  // how wide would it like to be? That needs no other rows
            for (Part* row : children()) widest_ = std::max(widest_, row->measure({}).width());
            return {widest_, length()};
        }
        hasWidth_ = isBounded;
        // Measuring rows above the first one in sight must not move it.
        const auto [firstInSight, endInSight] = rangeInSight(0);
        const int still = firstInSight < first_ && first_ < endInSight ? first_ : firstInSight;
        double top = topOf(still);
        // Measured rows may turn out shorter than expected, so that more of them are in sight.
        for (int round = 0; round < 4; ++round) {
            const auto [first, end] = rangeInSight(ahead);
            const bool isOther = first != first_ || end != end_;
            if (!isOther && round > 0) break;
            if (isOther) whileArranging([&, first = first, end = end] { showRange(first, end); });
            for (int i = first_; i < end_; ++i) {
                Part* row = childAt(i - first_);
                heights_[i] = row ? row->fit({constraints.minWidth, constraints.maxWidth, 0, unbounded}).height() : 0;
            }
            const double before = std::exchange(top, topOf(still));
            if (ScrollPart* scroll = scrollAround(*this)) scroll->grownAbove(top - before);
        }
        top = topOf(first_);
        for (int i = first_; i < end_; top += step(i++, 0)) {
            Part* row = childAt(i - first_);
            if (!row) continue;
            row->moveTo({0, top});
            widest_ = std::max(widest_, row->size().width());
        }
        return {isBounded ? constraints.maxWidth : widest_, length()};
    }

    double usualHeight() const {
        double sum = 0;
        int known = 0;
        for (const double height : heights_)
            if (height > 0) sum += height, ++known;
        return known ? std::round(sum / known) : view().usualHeight;
    }
    // From the top of a row to that of the next: nothing where it shows nothing.
    double step(int index, double usual) const {
        const double height = heights_[index] == unknown ? usual : heights_[index];
        return height > 0 ? height + view().gap : 0;
    }
    double topOf(int index) const {
        const double usual = usualHeight();
        double top = 0;
        for (int i = 0; i < index; ++i) top += step(i, usual);
        return top;
    }

    double length() const { return std::max(0.0, topOf(count()) - view().gap); }

    // Indexes of the rows within the nearest scrolled window, and `margin` pixels around it.
    std::pair<int, int> rangeInSight(double margin) {
        const QRectF sight = areaInSight().adjusted(0, -margin, 0, margin);
        const double usual = usualHeight();
        int first = 0;
        double top = 0;
        while (first < count() && top + step(first, usual) <= sight.top()) top += step(first++, usual);
        int end = first;
        while (end < count() && top < sight.bottom()) top += step(end++, usual);
        return {first, end};
    }

    QRectF areaInSight() const {
        const ScrollPart* scroll = scrollAround(*this);
        if (!scroll) return {0, 0, 1, double(stage().height())};
        const double window = scroll->windowLength() > 0 ? scroll->windowLength() : stage().height();
        return {0, scroll->offset() - scroll->offsetOf(*this), 1, window};
    }

    static constexpr double unknown = -1;  // not measured yet
    static constexpr double ahead = 240;   // built beyond the edges, so that a small step builds nothing
    std::vector<double> heights_;
    std::vector<View> rows_;    // those built, from `first_`
    std::map<int, View> gone_;  // by where they stand
    Timer pointing_;
    int asked_ = 0, lastGone_ = 0;
    int first_ = 0, end_ = 0;
    double widest_ = 0;  // of those built so far
    bool hasWidth_ = false;
};

class StickyHeaderPart final : public PartOf<StickyHeader> {
public:
    void viewportChanged() override {
        Part::viewportChanged();
        placeHead();
    }
    Part& head() const { return *children().front(); }

private:
    void placeHead() {
        const ScrollPart* scroll = scrollAround(*this);
        const double hidden = scroll ? scroll->offset() - scroll->offsetOf(*this) : 0;
        const double top = std::clamp(hidden, 0.0, size().height() - head().size().height());
        head().moveTo({0, top});
        head().applyLayout(boundsOnHost().topLeft() + head().position());
        QWidget& layer = *head().widget();
        const bool isTopmost = layer.parentWidget()->children().last() == &layer;
        if (top > 0 && !isTopmost) layer.raise();  // above the rows that were built since
    }

    // A layer of its own, so that the body passes below it.
    void shown(const StickyHeader*) override { show(std::array{View{Layer{.child = view().head}}, view().body}); }

    QSizeF arrange(const Constraints& constraints) override {
        const QSizeF headSize = head().fit({constraints.maxWidth, constraints.maxWidth, 0, unbounded});
        double height = headSize.height();
        if (children().size() > 1) {
            height += children().back()->fit({constraints.minWidth, constraints.maxWidth, 0, unbounded}).height();
            children().back()->moveTo({0, headSize.height()});
        }
        return {constraints.maxWidth, std::max(height, constraints.minHeight)};
    }
    void layoutApplied() override { placeHead(); }
};

// The area of a part in the scrolled content, together with the heads that would lie over it at the top.
static QRectF areaWithin(const ScrollPart& scroll, const Part& part) {
    QRectF area{part.host()->mapTo(scroll.content(), part.boundsOnHost().topLeft()), part.size()};
    for (const Part* within = &part; within && within != &scroll; within = within->parent())
        if (const auto* headed = dynamic_cast<const StickyHeaderPart*>(within->parent());
            headed && within != &headed->head())
            area.setTop(area.top() - headed->head().size().height());
    return area;
}

double ScrollControl::offset() const { return *part_ ? (*part_)->offset() : 0; }
double ScrollControl::end() const { return *part_ ? (*part_)->end() : 0; }
void ScrollControl::jumpTo(double offset) const {
    if (*part_) (*part_)->scrollTo(offset);
}
void ScrollControl::glideTo(double offset, Millis time) const {
    if (*part_) (*part_)->glideTo(offset, time);
}
std::optional<QRectF> ScrollControl::areaOf(const Context& part) const {
    if (!*part_ || !part.isShown() || !(*part_)->content()->isAncestorOf(part.part()->host())) return {};
    return areaWithin(**part_, *part.part());
}
void ScrollControl::jumpTo(const Context& part) const {
    if (const auto area = areaOf(part)) jumpTo((*part_)->offsetToShow(*area));
}
void ScrollControl::glideToTop(const Context& part) const {
    if (const auto area = areaOf(part)) glideTo((*part_)->isVertical() ? area->top() : area->left());
}

void reveal(const Part& part) {
    for (ScrollPart* scroll = scrollAround(part); scroll; scroll = scrollAround(*scroll))
        scroll->reveal(areaWithin(*scroll, part));
}

OpenedPart Scroll::open() { return std::make_unique<ScrollPart>(); }
OpenedPart LazyColumn::open() { return std::make_unique<LazyColumnPart>(); }
OpenedPart StickyHeader::open() { return std::make_unique<StickyHeaderPart>(); }
