#pragma once
#include "core/base/notify_sink.h"

#include <QPoint>
#include <QPointer>
#include <QTimer>
#include <QWidget>

class QAbstractButton;
class KAbstractListCommand;
class KQuickHelpShadowButton;
class KToolButton;
class KxVynView;

/// Buttons in the corner of the thumbnail under the pointer, which work on that slide. After slides were pasted, a button
/// beside them offers the other format.
class KxVynSlideSmartWidget : public QWidget, public KxDocumentCoreNotify {
    Q_OBJECT
    Q_PROPERTY(qlonglong smartBeautify READ extraButton WRITE setExtraButton)
public:
    /// Over the view of thumbnails, which shows the document already.
    explicit KxVynSlideSmartWidget(KxVynView *view);
    /// The address of an add-on's widget, which belongs to these buttons then; the one before is deleted.
    void setExtraButton(qlonglong widget);
    qlonglong extraButton() const;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    /// One beside the buttons means the slide. The view would wait for its release.
    void mousePressEvent(QMouseEvent *) override { selectHovered(); }
    bool docCoreNotify(IKDocument *document, zavNotify *notify) override;

private:
    void buildButtons();
    /// Those that make sense for the slide. False when the thumbnail has no room for any.
    bool fitButtons(int room);
    bool isPopupOpen() const;
    void hover(const QPoint &point);
    void selectHovered();
    bool dragSlide(QAbstractButton *button, QEvent *event);
    QPoint cornerOf(const QRect &thumbnail) const;
    void followThumbnails();
    /// In pixels of the view; null while the thumbnail isn't seen.
    QRect thumbnailRect(int index) const;

    void showPasteButton(bool inSourceFormat);
    /// Of dragged slides, which the button's menu couldn't paste anew.
    void tellHowToKeepDesign();
    void updatePastePosition();
    void changePaste();
    void _clearPastRange();

    KxVynView *m_view;
    QPointer<KAbstractListCommand> m_offers; ///< by these buttons
    QVector<KQuickHelpShadowButton *> m_buttons;
    QPointer<QWidget> m_extra;
    int m_hovered = -1; ///< index of the slide
    QTimer m_rest; ///< until the pointer has rested: a quick click means the slide, not what comes up below it
    QPoint m_press; ///< where a button went down, on the screen
    bool m_isDragging = false; ///< the slide, by a button that lies on it
    QPointer<KToolButton> m_paste;
    int m_pasted = -1;
    uint32_t m_pasteStep = 0; ///< of the undo history, as long as nothing came after it
};
