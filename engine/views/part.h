#pragma once

#include <limits>
#include <QAccessible>
#include <QPointF>
#include <QRectF>
#include <QWidget>
#include <span>

#include "engine/views/view.h"

// The live side of a description, for those who extend the engine. A part lays itself out within Constraints, paints on
// the nearest widget above it, and may own a widget itself.

class Stage;

inline constexpr double unbounded = std::numeric_limits<double>::infinity();

// The smallest and the largest size that a part may take.
struct Constraints {
    double minWidth = 0, maxWidth = unbounded, minHeight = 0, maxHeight = unbounded;

    static Constraints exactly(QSizeF size) { return {size.width(), size.width(), size.height(), size.height()}; }
    Constraints loose() const { return {0, maxWidth, 0, maxHeight}; }
    Constraints inset(double horizontal, double vertical) const;
    QSizeF clamp(QSizeF size) const;
    bool isTight() const { return minWidth == maxWidth && minHeight == maxHeight; }
    bool operator==(const Constraints&) const = default;
};

// How a row or column may size a child.
struct Flex {
    enum class Kind { Rigid, Shrinks, Fills } kind = Kind::Rigid;
    double share = 1;  // Fills: its part of what is left
    int priority = 0;  // Shrinks: lower ones give way first
};

struct SpokenAction {
    QString name;
    std::function<void()> run;
};

class Part {
public:
    Part() = default;
    Part(const Part&) = delete;
    virtual ~Part();

    Part* parent() const { return parent_; }
    const std::vector<Part*>& children() const { return present_; }
    Stage& stage() const { return *stage_; }
    QWidget* host() const { return host_; }  // the widget it paints on

    // --- layout
    QSizeF measure(const Constraints& constraints);  // the size it would take
    QSizeF fit(const Constraints& constraints);      // takes it
    void moveTo(QPointF position) { position_ = position; }
    QSizeF size() const { return size_; }
    QPointF position() const { return position_; }  // within the parent
    virtual std::optional<double> baseline() const;
    virtual Flex flex() const { return {}; }
    void layoutChanged();  // its size or its children's positions may be others now

    // --- look
    void lookChanged();
    void paintTree(QPainter& painter, const QRectF& exposed) const;
    virtual bool paintsItself() const { return false; }
    virtual double paintMargin() const { return 0; }  // how far it paints beyond its bounds
    QRectF boundsOnHost() const { return QRectF{positionOnHost_, size_}; }
    QRectF boundsInWindow() const;

    bool shows(const std::type_info& description) const;

    virtual QWidget* widget() const { return nullptr; }  // its own, if it has one
    bool holds(const QWidget& widget) const;             // it or a part within it shows that widget

    // --- input
    virtual bool intercepts(QWidget& /*receiver*/, QEvent&) { return false; }  // an event for a widget within
    virtual bool takesKey(QKeyCombination) { return false; }                   // one that no nearer part took
    virtual bool blocksKeysBelow() const { return false; }                     // parts under this one hear none

    virtual void viewportChanged();  // the scrolled area around it shows another part of its content

    // --- what it says: read by spoken.h
    virtual QString spokenText() const { return {}; }  // of itself, without its children
    virtual bool hidesChildText() const { return false; }
    virtual QAccessible::Role spokenRole() const { return QAccessible::NoRole; }
    virtual QAccessible::State spokenState() const { return {}; }
    virtual std::vector<SpokenAction> spokenActions() const { return {}; }  // beside the one of a tap

    void applyLayout(QPointF at);  // moves widgets and painted areas to where the layout has them
    Context& context();
    void buildLater();                                      // before the next frame
    const void* providedValue(const std::type_info& type);  // the nearest above; this part is told when it changes
    View withValuesSeenBelow(const Part& above, View child) const;  // provided between that part and this one
    template <class T>
    const T& inherited();

protected:
    // --- for the kinds of parts
    virtual void attached() {}                                  // has a parent, not yet its description
    virtual void takeBlueprint(const Blueprint* previous) = 0;  // `blueprint()` is new
    virtual QSizeF arrange(const Constraints& constraints) = 0;
    virtual void paint(QPainter&, const QRectF& /*bounds*/) const {}
    virtual void paintChildren(QPainter& painter, const QRectF& exposed) const;
    virtual bool showsWidget() const { return true; }
    virtual bool sleeps() const { return false; }     // its parts are built only once it wakes
    virtual QPointF moveWidget(const QRect& bounds);  // and says where on it the children begin
    virtual void layoutApplied() {}                   // its widget and children have been moved
    virtual void buildAgain() {}
    virtual void inheritedChanged();  // a value it used from above is another one
    virtual const void* provides(const std::type_info&) const { return nullptr; }
    virtual View provideAgain(View child) const { return child; }  // with the value this part hands down

    const Blueprint* blueprint() const { return shown_.blueprint_.get(); }
    std::shared_ptr<const Blueprint> keptBlueprint() const { return shown_.blueprint_; }
    void show(std::span<const View> children);
    void show(const View& child) { show(std::span{&child, 1}); }
    void showBuilt(const std::function<View(Context&)>& build);
    void whileArranging(const std::function<void()>& showChildren);  // for children that change during a layout
    Part* child() const { return present_.empty() ? nullptr : present_.front(); }
    Part* childAt(size_t index) const { return slots_[index].get(); }  // none where the description was nothing
    void setInheritanceScope() { scope_ = this; }
    void tellInheritedChange(const std::type_info& type);
    void wakeParts();
    void letSleep();  // its parts watch no values any more, so that nothing loads for them
    void closeContext();
    void closeChildren();
    void openAsRoot(Stage& stage);
    bool isLayoutDue() const { return layoutDue_; }
    void setChildHost(QWidget* widget) { childHost_ = widget; }

private:
    friend Stage;
    friend Context;
    struct Trial {
        Constraints constraints;
        QSizeF size;
    };

    static std::unique_ptr<Part> open(const View& view, Part& parent);
    static std::unique_ptr<Part> takeLasting(std::vector<std::unique_ptr<Part>>& parts, const View& view);
    void moveInto(Part& parent);  // with everything within, and the focus
    void update(const View& view);
    void erase() const;
    void updatePainted(bool isLookNew);
    bool isAsleep() const;
    bool usesInherited(const std::type_info& type) const;
    QSizeF arrangeIn(const Constraints& constraints);

    Part* parent_ = nullptr;
    Stage* stage_ = nullptr;
    QWidget* host_ = nullptr;       // painted on
    QWidget* childHost_ = nullptr;  // its children are painted on
    Part* scope_ = nullptr;         // nearest that hands values down
    View shown_;
    std::vector<std::unique_ptr<Part>> slots_;  // one a described child; none where the description was nothing
    std::vector<Part*> present_;
    std::vector<const std::type_info*> inheritedTypes_;
    Context context_;

    QPointF position_, positionOnHost_;
    QSizeF size_;
    QRectF painted_;
    Constraints arrangedIn_;
    std::vector<Trial> measured_;
    int depth_ = 0;
    bool layoutDue_ = true, applyDue_ = true, paintDue_ = true, buildDue_ = false;
};

// Takes the size of its only child.
class Wrapper : public Part {
public:
    std::optional<double> baseline() const override;
    Flex flex() const override;

protected:
    QSizeF arrange(const Constraints& constraints) override;
};

// A part that shows descriptions of one kind.
template <class Described, class Base = Part>
class PartOf : public Base {
protected:
    const Described& view() const;
    virtual void shown(const Described* previous) = 0;  // `view()` is new; none before the first

private:
    void takeBlueprint(const Blueprint* previous) final;
};

#include "engine/views/part_impl.h"
