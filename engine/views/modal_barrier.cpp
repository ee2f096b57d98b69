#include "engine/views/modal_barrier.h"

#include <QApplication>
#include <QKeyEvent>

#include "engine/views/stage.h"
#include "engine/views/surface.h"
#include "engine/views/tab_stops.h"

class PositionedPart final : public WrappingPart<Positioned> {
    void shown(const Positioned*) override {
        layoutChanged();
        show(view().child);
    }

    QSizeF arrange(const Constraints& constraints) override {
        // As large as the window where there is no end.
        const QSizeF size{std::min<double>(constraints.maxWidth, stage().width()),
                          std::min<double>(constraints.maxHeight, stage().height())};
        if (!child()) return size;
        if (const auto* beside = std::get_if<Beside>(&view().position)) {
            standBeside(*beside, size);
            return size;
        }
        const double height = size.height() * view().heightShare;
        switch (std::get<Stand>(view().position)) {
            case Stand::Center:
                child()->fit({0, size.width(), 0, height});
                child()->moveTo(middle(size - child()->size()));
                break;
            case Stand::Bottom:
                child()->fit({size.width(), size.width(), 0, height});
                child()->moveTo({0, size.height() - child()->size().height()});
                break;
            case Stand::Full:
                child()->fit(Constraints::exactly(size));
                child()->moveTo({0, 0});
                break;
        }
        return size;
    }
    static QPointF middle(QSizeF left) { return {std::floor(left.width() / 2), std::floor(left.height() / 2)}; }

    void standBeside(const Beside& beside, QSizeF size) {
        button_ = buttonNow(beside);
        const double margin = 8, bottom = size.height() - margin;
        const double above = button_.top() - beside.gap - margin, below = bottom - button_.bottom() - beside.gap;
        QPointF corner = beside.corner, own = beside.own;
        const bool isBelow = corner.y() > own.y(), isAbove = corner.y() < own.y();
        QSizeF content = child()->fit({0, size.width() - 2 * margin, 0, bottom - margin});
        if (isBelow || isAbove) {
            const double here = isBelow ? below : above, there = isBelow ? above : below;
            if (content.height() > here && there > here) {
                corner.setY(1 - corner.y());
                own.setY(1 - own.y());
            }
            content = child()->fit({0, size.width() - 2 * margin, 0, std::max({here, there, 0.0})});
        }
        const auto along = [&](double from, double length, double corner, double own, double ownLength, double end) {
            const double position = from + corner * length - own * ownLength + (corner - own) * beside.gap;
            return std::round(std::max(margin, std::min(position, end - ownLength)));
        };
        child()->moveTo(
            {along(button_.left(), button_.width(), corner.x(), own.x(), content.width(), size.width() - margin),
             along(button_.top(), button_.height(), corner.y(), own.y(), content.height(), bottom)});
    }
    QRectF buttonNow(const Beside& beside) const {
        return beside.button.isShown() ? beside.button.bounds().translated(-boundsInWindow().topLeft()) : button_;
    }
    void layoutApplied() override {
        const auto* beside = std::get_if<Beside>(&view().position);
        if (beside && buttonNow(*beside) != button_) layoutChanged();  // the first layout didn't know its own position
    }

    QRectF button_;
};

OpenedPart Positioned::open() { return std::make_unique<PositionedPart>(); }

namespace {

class ModalBarrierWidget final : public Surface<QWidget> {
public:
    ModalBarrierWidget(Part& part, QWidget* parent) : Surface{part, parent} {
        before_ = part.stage().placeOf(part.stage().focusOwner());
        focusWatch_ = connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            if (now) keepFocus(*now);
        });
    }
    ~ModalBarrierWidget() override { disconnect(focusWatch_); }

    ModalBarrier view;
    QRectF content;

    // Moves the focus between the entries. A text field in between keeps it.
    bool moveByArrow(QKeyCombination key) {
        const bool isFresh = view.movesByArrows && hasFocus();  // nothing in the menu has the focus yet
        const bool isOn = key == QKeyCombination{Qt::Key_Down} || key == QKeyCombination{Qt::Key_Right} ||
                          (isFresh && key == QKeyCombination{Qt::Key_Home});
        const bool isBack = key == QKeyCombination{Qt::Key_Up} || key == QKeyCombination{Qt::Key_Left} ||
                            (isFresh && key == QKeyCombination{Qt::Key_End});
        const QWidget* now = window()->focusWidget();
        if ((!isOn && !isBack) || (now && now->testAttribute(Qt::WA_InputMethodEnabled))) return false;
        return focusNextPrevChild(isOn);
    }

    void returnFocus() {
        disconnect(focusWatch_);
        const QWidget* now = window()->focusWidget();
        if (now && now != this && !isAncestorOf(now) && !now->isAncestorOf(this)) return;
        part().stage().returnFocus(before_);
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        if (view.fill.alpha() > 0) QPainter{this}.fillRect(event->rect(), view.fill);
        Surface::paintEvent(event);
    }
    void mousePressEvent(QMouseEvent* event) override {
        setFocus(Qt::MouseFocusReason);  // a click beside a field takes the focus from it, but keeps it here
        if (!content.contains(event->position())) callSafely(view.onClose, CloseBy::ClickOutside);
    }
    void wheelEvent(QWheelEvent* event) override { event->accept(); }
    void keyPressEvent(QKeyEvent* event) override {
        if (!view.movesByArrows || !moveByArrow(event->keyCombination())) event->ignore();
    }

private:
    // A part below may ask for the focus, and gets it when this has closed.
    void keepFocus(QWidget& now) {
        const QWidget* neighbour = &now;
        while (neighbour && neighbour->parentWidget() != parentWidget()) neighbour = neighbour->parentWidget();
        const QObjectList& stack = parentWidget()->children();
        if (!neighbour || stack.indexOf(neighbour) >= stack.indexOf(this)) return;
        before_ = part().stage().placeOf(&now);
        (focusWidget() ? focusWidget() : this)->setFocus(Qt::PopupFocusReason);
    }

    FocusPlace before_;
    QMetaObject::Connection focusWatch_;
};

}  // namespace

class ModalBarrierPart final : public WidgetPart<ModalBarrier, ModalBarrierWidget> {
public:
    bool takesKey(QKeyCombination key) override {
        if (key != QKeyCombination{Qt::Key_Escape}) return widget()->moveByArrow(key);
        callSafely(view().onClose, CloseBy::Escape);
        return true;
    }
    bool blocksKeysBelow() const override { return !blueprint() || !view().isLeaving; }  // readers ask as it opens

private:
    void attached() override {
        WidgetPart::attached();
        widget()->setGeometry(widget()->parentWidget()->rect());
        widget()->show();
        widget()->setFocus(Qt::PopupFocusReason);
        if (stage().isUsedByKeys())
            stage().afterFrame([context = context()] {
                if (context.isShown()) static_cast<ModalBarrierPart*>(context.part())->enterChoices();
            });
    }

    // Whoever opens choices by a key goes on with the first of them. Fields and the buttons of a question take the
    // focus themselves, if they want it.
    void enterChoices() {
        const auto stops = tabStopsWithin(*this);
        const bool isTaken = std::ranges::count(stops, stage().focusWidget()) > 0;
        const bool hasField = std::ranges::any_of(
            stops, [](const QWidget* stop) { return stop->testAttribute(Qt::WA_InputMethodEnabled); });
        const Part* rows = stage().findInFront([](const Part& part) { return part.shows(typeid(ArrowRows)); });
        const auto choices = rows ? tabStopsWithin(*rows) : std::vector<QWidget*>{};
        if (!isTaken && !hasField && !choices.empty()) choices.front()->setFocus(Qt::TabFocusReason);
    }

    void shown(const ModalBarrier* previous) override {
        if (widget()->view.fill != view().fill) widget()->update();
        widget()->view = view();
        widget()->setAttribute(Qt::WA_TransparentForMouseEvents, view().isLeaving);
        if (view().isLeaving && !(previous && previous->isLeaving)) widget()->returnFocus();
        show(view().child);
    }

    void layoutApplied() override {
        const Part* content = child()->children().empty() ? nullptr : child()->children().front();
        widget()->content = content ? QRectF{content->position(), content->size()} : QRectF{};
    }
};

OpenedPart ModalBarrier::open() { return std::make_unique<ModalBarrierPart>(); }
