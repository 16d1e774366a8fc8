#pragma once
// Frameless windows that open beside something and close by themselves.
#include <QElapsedTimer>
#include <QMargins>
#include <QPointer>
#include <QWidget>

#include <functional>

class KCommand;

/// Closes by a click outside, which then does what it is for there, Escape, a switch to another program, and ClosePopupEvent
/// from its content.
class KPopupWidget : public QWidget {
    Q_OBJECT
public:
    enum SizeGrip { NoGrip = 0, GripBottomRight = 8 };
    enum PopupStyle : uint32_t { WithBorder = 0x1 };

    explicit KPopupWidget(QWidget *parent = nullptr, Qt::WindowFlags flags = Qt::Popup);
    ~KPopupWidget() override;

    QWidget *contentWidget() const { return m_content; }
    /// Owned from now on.
    virtual void setContentWidget(QWidget *content);
    void setPopupStyle(uint32_t style) { m_style = style; }
    virtual void enableDrawShadow(bool on) { m_shadow = on; }
    /// What opened it, where a click only closes it: the parent, as long as nobody says otherwise. May be null.
    void setButton(const QWidget *button) { m_button = button; }

    /// Opens below the anchor, above it when there is no room, and always on the screen.
    void showAt(const QRect &anchor);
    void forceClose();
    /// What the content wants, with margins.
    QSize getPreferSize() const;

    static QRect getWidgetGlobalRect(const QWidget *widget);
    static QRect getAvailScreenRect(const QPoint &position);
    /// Moves a rectangle of this size beside the anchor so that the screen shows all of it.
    static QPoint placeBeside(const QRect &anchor, const QSize &size);

Q_SIGNALS:
    void aboutToShow();
    void aboutToHide();
    void aboutToDestory();
    void destroying();
    void updateContentWidgetSize();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    virtual QMargins contentMargins() const;

private:
    void leaveOthers() const;

    QPointer<QWidget> m_content;
    uint32_t m_style = WithBorder;
    int m_grip = NoGrip;
    bool m_shadow = true;
    QPointer<const QWidget> m_button;
};

/// With the border and colours of the theme.
class KPopupWidgetEx : public KPopupWidget {
    Q_OBJECT
public:
    enum KPopupWidgetType { PlainPopup = 0, CardPopup = 3, ArrowPopup = 4, ShadowedArrowPopup = 5 };

    explicit KPopupWidgetEx(QWidget *parent = nullptr, int type = PlainPopup, Qt::WindowFlags flags = Qt::Popup, bool = false);
    virtual void showPopup(const QRect &anchor, const QPoint &position);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_surface;
    int m_type;
};

/// Points at the rectangle that it belongs to.
class KArrowPopupWidget : public KPopupWidgetEx {
    Q_OBJECT
public:
    explicit KArrowPopupWidget(QWidget *parent = nullptr, int type = ArrowPopup, Qt::WindowFlags flags = Qt::Popup);
    QRect anchorRect() const { return m_anchor; }
    void showPopup(const QRect &anchor, const QPoint &position) override;

protected:
    QMargins contentMargins() const override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect m_anchor;
    bool m_right = true; ///< the pop-up lies to the right of its anchor
};

class KPopupCefWidget : public KPopupWidgetEx {
    Q_OBJECT
public:
    using KPopupWidgetEx::KPopupWidgetEx;
};
using KCefPopupWidgetExTr = KPopupCefWidget;

/// The soft edge around a frameless window.
class KLiteShadowBorder : public QWidget {
    Q_OBJECT
public:
    KLiteShadowBorder(QWidget *parent, QWidget *host, bool ownWindow, int size, const QString &name);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void follow();
    QPointer<QWidget> m_host;
    int m_size;
};

/// Opens the drop-down of a command beside a widget: a menu, a gallery or any other extended widget.
void openCommandPopup(KCommand *command, QWidget *anchor, const std::function<void()> &closed);
