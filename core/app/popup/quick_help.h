#pragma once
// Small bars of buttons beside what is selected.
#include "core/app/popup/popup.h"
#include "core/app/ribbon/tool_button.h"
#include "core/base/ptr.h"

#include <QTimer>

class KAbstractListCommand;
struct IKShapeRange;
namespace drawing {
class AbstractShape;
class ShapeVisual;
}

class KQuickHelpButton : public KToolButton {
    Q_OBJECT
public:
    explicit KQuickHelpButton(QWidget *parent = nullptr);

protected:
    virtual void drawIcon(QPainter *painter, const QRect &rect, const QIcon &icon, QIcon::Mode mode);
    void paintEvent(QPaintEvent *event) override;
};

/// A button in a frame of its own.
class KQuickHelpShadowButtonBase : public QWidget {
    Q_OBJECT
public:
    explicit KQuickHelpShadowButtonBase(QWidget *parent = nullptr);
    KToolButton *innerButton() const { return m_button; }
    KCommand *command() const { return m_button ? m_button->command() : nullptr; }
    /// Always an icon of this size, whatever the command says.
    void setExplicitIconMode(const QSize &iconSize);

protected:
    void setInnerButton(KToolButton *button);
    QPointer<KToolButton> m_button;
};

/// Opens a pop-up with an arrow that shows what the command has to offer.
class KQuickHelpShadowButton : public KQuickHelpShadowButtonBase {
    Q_OBJECT
public:
    explicit KQuickHelpShadowButton(QWidget *parent = nullptr);
    ~KQuickHelpShadowButton() override;

    virtual void setDefaultCommand(KCommand *command);
    virtual bool popupedWidgetVisible() const;
    /// The command is a switch and has nothing to open.
    virtual bool isToggler() const;
    virtual bool isToggledUp() const;
    virtual void toggle();
    virtual void hidePopup();
    virtual KToolButton *createButton(QWidget *parent);
    virtual KArrowPopupWidget *createPopupWidget();
    virtual KArrowPopupWidget *ensurePopupWidget();
    /// Where the pointer may go without closing the pop-up.
    virtual QRect calcUnTouchRect(const QRect &popup) const;
    virtual void showPopup();
    virtual void showPopup(const QRect &anchor);
    virtual QPoint getPopupWidgetTopLeft(const QRect &anchor, const QRect &screen);
    virtual QMargins popupMargins() const;
    /// How far the pop-up begins above the button.
    virtual int arrowOffset() const { return 0; }

public Q_SLOTS:
    virtual void onLButtonClicked();
    virtual void syncCommandChanged();
    virtual void onPopupHide();
    virtual void onDestoryPopupWidget();

protected:
    QPointer<KArrowPopupWidget> m_popup;
};

/// The buttons of a list command, one below the other.
class KQuickHelpBarWidget : public QWidget {
    Q_OBJECT
public:
    explicit KQuickHelpBarWidget(KAbstractListCommand *list, QWidget *parent = nullptr);
    KAbstractListCommand *command() const { return m_list; }
    /// Of the selection, on the screen; null for none.
    void setShapeRect(const QRect &rect) { m_shape = rect; }
    /// Refreshes the commands and shows the buttons of those that apply.
    void updateSubCommands();
    bool isEmpty() const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPointer<KAbstractListCommand> m_list;
    QVector<KQuickHelpShadowButton *> m_buttons;
    QRect m_shape;
};

/// Keeps the bar at the right of the selection, at its left when there is no room, always inside the view.
class KxQuickHelpBarContainer : public QWidget {
    Q_OBJECT
public:
    enum Type { PlainBar = 0, DiagramBar = 1 };

    explicit KxQuickHelpBarContainer(QWidget *window);

    static int getType(KCommand *command);
    void setType(int type) { m_type = type; }
    KQuickHelpBarWidget *contentWidget() const { return m_content; }
    void setContentWidget(KQuickHelpBarWidget *content);

    /// True when the bar would be in the way or has nothing to say.
    virtual bool needHidding(IKShapeRange *range);
    /// People work in another window, the pointer draws or drags, or a dialog or the file menu covers the document.
    bool isBusy() const;
    virtual void updateHelpBar();
    virtual bool isDiagramShape(IKShapeRange *) { return false; }
    void hideContainer();

    // Rectangles on the screen.
    QRect getViewPortRect() const;
    QRect getBarRect(const QRect &shape) const;
    QRect adjustBarRect(const QRect &bar, double rotation, const QRect &shape, const QRect &viewPort) const;
    bool isBarRectSuitable(const QRect &bar, const QRect &shape, const QRect &viewPort, const QRect &workSpace) const;
    QRect getWorkSpaceRect(IKShapeRange *range) const;
    drawing::ShapeVisual *getShapeVisual(drawing::AbstractShape *shape) const;
    static double getShapeRotate(IKShapeRange *range);
    QRect mapToGlobalOnLayer(drawing::ShapeVisual *visual, const QRect &rect) const;

protected:
    bool event(QEvent *event) override;
    /// The selection of the active view; borrowed, or null.
    IKShapeRange *shapeRange() const;
    QPointer<KQuickHelpBarWidget> m_content;
    QTimer m_delay;

private:
    QWidget *viewWidget() const;
    int m_type = PlainBar;
};
