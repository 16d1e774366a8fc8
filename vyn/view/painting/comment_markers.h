#pragma once
#include "core/base/ptr.h"
#include "core/layer/input.h"
#include "vyn/model/records/comments.h"

#include <QPoint>
#include <QRect>
#include <QString>
#include <QVector>

class VynAbstractDocumentControl;
class SlideVisual;
struct IKDocument;
struct ISlide;
namespace zpt {
class PainterExt;
}

/// Shows what comments say; made by the window. The marker is in device pixels of the pane.
struct IKVynCommentService {
    enum Question { ContinueFromEnd, ContinueFromBeginning };

    virtual void preview(IComment *comment, const QRect &marker) = 0;
    virtual void show(IComment *comment, const QRect &marker) = 0;
    virtual void edit(IComment *comment, const QRect &marker) = 0;
    virtual void hide() = 0;
    virtual bool confirm(Question question) = 0;

protected:
    ~IKVynCommentService() = default;
};

/// The comments of the shown slide as small bubbles over it, which can be opened, moved and changed. Points are device
/// pixels.
class KCommentHandler {
public:
    explicit KCommentHandler(VynAbstractDocumentControl *control)
        : m_control(control)
    {
    }

    /// Not owned; null: nothing opens.
    void setPopup(IKVynCommentService *popup) { m_popup = popup; }
    IKVynCommentService *popup() const { return m_popup; }
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPoint &point);
    void onTimer(int id);
    /// The pointer is no longer over the pane.
    void onLeave() { hover({}); }
    void paint(zpt::PainterExt *painter);

    ISlide *slide() const; ///< null while the pane shows none
    /// Null when it was deleted, or another slide is shown.
    IComment *selected() const;
    void select(IComment *comment);
    void repaint() const;
    /// Selects it, and brings it into view.
    void goTo(IComment *comment);
    void open(IComment *comment); ///< to read
    void edit(IComment *comment);
    /// Its card was closed without a word. Takes the comment back when it was made for that, unless the click that closed
    /// the card does it.
    void leaveEmpty(IComment *comment);
    /// The same at once, before something else happens.
    void dropEmpty();

    /// As text, with author and date.
    static QString fullText(IComment *comment);
    /// Comments are a part of what some documents keep to themselves: E_ACCESSDENIED.
    static HRESULT copy(IKDocument *document, const QString &text);
    bool mayCopy() const;
    HRESULT copy(IComment *comment) const;

    // Each is one step, but what is written without a pause for anything else joins the step before.
    /// Of the user, at that place of the slide or the next free one; empty.
    HRESULT add(QPoint place, IComment **out);
    /// Who changes the words is the author from then on.
    HRESULT setText(IComment *comment, const QString &text);
    HRESULT remove(IComment *comment);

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
    QRect commentMarkerRect(IComment *comment) const;
    const SlideVisual *slideVisual() const;
    zbase::tv_stdptr<IComments> comments() const;
    uint32_t newestStep() const;
    void hover(const Comment &comment);
    HRESULT moveDraggedComment(const QPoint &point);
    HRESULT drop();
    void drawCommentMarker(zpt::PainterExt *painter, const Marker &marker) const;

    VynAbstractDocumentControl *m_control;
    IKVynCommentService *m_popup = nullptr;
    Comment m_selected, m_hovered, m_pressed;
    Comment m_new; ///< as long as nothing else was done
    uint32_t m_step = 0; ///< serial of the step that the words join
    bool m_stepMadeIt = false; ///< that step made the comment, too
    Comment m_empty;
    int m_emptyTimer = -1;
    QPoint m_pressPoint, m_moved; ///< where the button went down; how far the marker was dragged
    bool m_dragging = false;
    int m_hoverTimer = -1;
};
