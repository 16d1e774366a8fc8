#pragma once
#include "core/base/ptr.h"
#include "core/layer/input.h"
#include "vyn/model/records/comments.h"

#include <QPoint>
#include <QRect>
#include <QVector>

class VynAbstractDocumentControl;
namespace zpt {
class PainterExt;
}

/// Shows what comments say; made by the window.
struct ICommentPopup {
    virtual void preview(IComment *comment) = 0;
    virtual void show(IComment *comment) = 0;
    virtual void edit(IComment *comment) = 0;
    virtual void contextMenu(IComment *comment, const QPoint &point) = 0;
    virtual void hide() = 0;

protected:
    ~ICommentPopup() = default;
};

/// The comments of a slide as small bubbles over it, which can be opened and moved. Points are device pixels.
class KCommentHandler {
public:
    explicit KCommentHandler(VynAbstractDocumentControl *control)
        : m_control(control)
    {
    }

    /// Not owned; null: nothing opens.
    void setPopup(ICommentPopup *popup) { m_popup = popup; }
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPoint &point);
    void onTimer(int id);
    void paint(zpt::PainterExt *painter);

private:
    using Comment = zbase::tv_stdptr<IComment>;
    struct Marker {
        Comment comment;
        QString label;
        QRect rect;
    };
    /// In the order of painting.
    QVector<Marker> markers() const;
    Comment at(const QPoint &point) const;
    void select(const Comment &comment);
    void hover(const Comment &comment);
    HRESULT drag(const QPoint &point);
    HRESULT drop();
    void repaint() const;
    void drawMarker(zpt::PainterExt *painter, const Marker &marker) const;

    VynAbstractDocumentControl *m_control;
    ICommentPopup *m_popup = nullptr;
    Comment m_selected, m_hovered, m_pressed;
    QPoint m_pressPoint, m_moved; ///< where the button went down; how far the marker was dragged
    bool m_dragging = false;
    int m_hoverTimer = -1;
};
