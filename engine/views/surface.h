#pragma once

#include <QPainter>
#include <QPointer>

#include "engine/views/part.h"

// A widget that knows its level among its neighbours: the one made or raised last stands highest.
class Stacked {
public:
    Stacked();
    virtual ~Stacked() = default;
    static void raiseInOrder(const std::vector<QWidget*>& widgets);  // the first lowest

private:
    quint64 level_;
};

// A widget on which a part's children stand.
class PartWidget : public Stacked {
public:
    explicit PartWidget(Part& part) : part_{part} {}
    Part& part() const { return part_; }

private:
    Part& part_;
};

// Paints the part's children: base class for tappable parts, scrolled content and layers.
template <class Widget>
class Surface : public Widget, public PartWidget {
public:
    Surface(Part& part, QWidget* parent) : Widget{parent}, PartWidget{part} {}

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter{this};
        painter.setRenderHint(QPainter::Antialiasing);
        paintContent(painter, event->rect());
    }
    void paintContent(QPainter& painter, const QRectF& exposed) const {
        for (const Part* child : part().children()) child->paintTree(painter, exposed);
    }
};

// A part that owns a widget, which goes with it.
template <class Described, class Widget = Surface<QWidget>>
class WidgetPart : public WrappingPart<Described> {
public:
    ~WidgetPart() override { delete widget_; }
    Widget* widget() const override { return widget_; }

protected:
    virtual Widget* makeWidget(QWidget* parent) { return new Widget{*this, parent}; }
    void attached() override {
        widget_ = makeWidget(this->host());
        this->setChildHost(widget_);
    }

private:
    QPointer<Widget> widget_;  // goes earlier when a widget above it goes
};
