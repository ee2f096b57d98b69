#pragma once

#include <QObject>

class QWindow;

// Lets the user resize a window without a frame by its edges and corners. It watches the window's own events, so the
// application's view may fill it to the last pixel.
class WindowEdges : public QObject {
public:
    explicit WindowEdges(QWindow* window);
    ~WindowEdges() override;

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    Qt::Edges edgesAt(QPointF place) const;
    void pointTo(Qt::Edges edges);

    QWindow* window_;
    Qt::Edges pointed_;
};
