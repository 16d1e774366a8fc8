#pragma once
#include <QElapsedTimer>
#include <QObject>

class QDrag;

/// Copies or moves what people drag, until somebody has taken it or nobody wants it.
Qt::DropAction dragOut(QDrag *drag);

/// Under Wayland a drag goes on until the other program has taken what was dropped there, which may be busy. Any release here would end it,
/// and the toolkit would crash as soon as that program answers. So clicks are ignored while this lives; who clicks again after some seconds gives the drop up.
class ClicksDuringDrop : public QObject {
public:
    ClicksDuringDrop();
    bool eventFilter(QObject *, QEvent *event) override;

private:
    QElapsedTimer m_sinceFirst;
    Qt::MouseButtons m_pressed;
};
