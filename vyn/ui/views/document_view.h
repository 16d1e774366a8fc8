#pragma once
#include "core/app/application/finger.h"
#include "core/app/view/ime.h"
#include "core/app/view/view.h"
#include "core/text/text_stream_face.h"

#include <QPointer>

class KCommentHandler;
class KxCommentWidget;
class KxSubWindow;

/// Shows one pane of a document window. Adds to the plain view widget what presentations need: steps of the wheel,
/// zooming with two fingers, and rest while a show runs in another window.
class KxVynView : public KxView, public IImeParent, public FingerGround {
    Q_OBJECT
public:
    KxVynView(QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name = {});
    ~KxVynView() override;

    /// Hears when this view has another size.
    void setSubWindow(KxSubWindow *window) { m_subWindow = window; }
    /// A ViewKind; 0 for views that are no panes.
    int paneKind() const;

    /// Of its pane; null without one, or where comments aren't shown.
    KCommentHandler *comments() const;

    Use fingerUse() const override;
    void scrollBy(const QPointF &way) override;

    void viewActivated() override;
    bool onViewTouchGesture(KxGesture *gesture) override;
    bool supportGesture() const override { return true; }
    ZxIme *zxime() override { return &m_ime; }
    const ZxIme *zxime() const override { return &m_ime; }

    KxCaret *Caret() override { return caret(); }
    QWidget *Widget() override { return this; }

protected:
    bool event(QEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    bool viewGetViewZoomPointNotify(IKView *view, zavNotify *notify) override;

private:
    bool isRefusedDuringShow(const QEvent &event) const;
    void tellSidePane();
    void offerFormats(const QPoint &position);
    void zoomAt(const QPoint &point, int percent);

    ZxIme m_ime;
    KxSubWindow *m_subWindow = nullptr;
    QPointer<KxCommentWidget> m_comments;
    const void *m_textBefore = nullptr; ///< what was edited when the button went down; only compared
    TxBeanGCPRange m_rangeBefore;
    QPoint m_wheel; ///< what is left of turns that make no whole step yet
    float m_pinchStart = 100;
    QPoint m_zoomPoint;
    bool m_zooming = false; ///< the zoom point counts
};
