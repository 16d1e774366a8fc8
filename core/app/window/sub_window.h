#pragma once
// Document windows: a frame inside the main window, a tab for each, and the views inside.
#include "core/app/window/window_base.h"
#include "core/base/notify_sink.h"

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPointer>
#include <QTabBar>

class KxMainWindow;
class KxPluginPane;
class KxView;
class KCommand;

/// The views of a frame; owns nothing.
class KxViews {
public:
    void addView(KxView *view);
    const QVector<KxView *> &views() const { return m_views; }

private:
    QVector<KxView *> m_views;
};

class KSubWindow : public QWidget {
    Q_OBJECT
public:
    explicit KSubWindow(QWidget *parent);
    /// A picture for lists of windows.
    virtual QPixmap getPreviewImg();
    virtual QIcon smallIcon() const { return QIcon(); }
    virtual QIcon largeIcon() const { return QIcon(); }
    virtual QIcon securityIcon() const { return QIcon(); }
    virtual bool queryWindowFlag() const { return false; }
    virtual bool queryStateFlag() const { return false; }
    /// False keeps the window open.
    virtual bool queryClose() { return true; }
    virtual void refreshTitle() { }
    virtual void refreshCurrentPage() { }
    /// Its parts that take keys, in the order of F6.
    virtual QVector<QWidget *> focusStops() const { return { const_cast<KSubWindow *>(this) }; }
    virtual void windowDeactivated() { }
};

class KxSubWindow : public KSubWindow, public KxWindowBase, public KxWindowCoreNotify, public KxViewsCoreNotify {
    Q_OBJECT
public:
    KxSubWindow(QWidget *parent, IKWindow *window);
    ~KxSubWindow() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    IKWindow *coreWindow() const { return m_window; }
    /// The slide or page that people see, wherever they write.
    virtual KxView *currentPageView() const { return nullptr; }
    KxViews *views() { return &m_views; }
    KxMainWindow *mainWindow() const;

    void activate();
    bool getActivated() const;
    void registerFilterCmds(KxPluginPane *) { }

    virtual int lastViewType() const { return 0; }
    virtual KxPluginPane *createPluginPane(const QMetaObject &) { return nullptr; }
    virtual void closeExclusivePluginPane() { }
    virtual KxPluginPane *pluginPane() const { return nullptr; }
    virtual QList<KxPluginPane *> pluginPanes() const { return {}; }
    virtual void leavePrintPreview() { }

protected:
    bool destroyNotify(zavNotify *notify) override;

private:
    IKWindow *m_window;
    KxViews m_views;
};

/// A pane of an add-on beside the views.
class KxPluginPane : public QWidget {
    Q_OBJECT
public:
    explicit KxPluginPane(KxSubWindow *window)
        : QWidget(window)
    {
    }
    /// Asked before another pane takes the place.
    virtual bool queryClose(int reason) { return true; }
};

class KMdiSubWindow : public QMdiSubWindow {
    Q_OBJECT
public:
    explicit KMdiSubWindow(QWidget *parent = nullptr, Qt::WindowFlags flags = {});
    virtual void beforeMdiRearrange(bool) { }

protected:
    void closeEvent(QCloseEvent *event) override;
};

class KMdiArea;

/// One tab for each document window. Follows the area by itself.
class KDocTabbarEx : public QTabBar {
    Q_OBJECT
public:
    explicit KDocTabbarEx(KMdiArea *area);
    /// -1 when the window has no tab.
    int findSubWindow(QMdiSubWindow *window) const;
    QMdiSubWindow *subWindowAt(int index) const;
    void addSubWindow(QMdiSubWindow *window);
    void removeSubWindow(QObject *window);

Q_SIGNALS:
    /// People dragged its tab away from the others and let it go there.
    void dropped(QMdiSubWindow *window, const QPoint &global);

protected:
    bool event(QEvent *event) override;
    QSize tabSizeHint(int index) const override;
    QSize minimumTabSizeHint(int index) const override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    QRect closeRect(int index) const;
    /// Far enough from the tabs to mean another place.
    bool isAway(const QPoint &position) const;
    KMdiArea *m_area;
    QVector<QPointer<QMdiSubWindow>> m_windows;
    int m_overClose = -1, m_pressedClose = -1;
    QPointer<QMdiSubWindow> m_dragged;
};

class KMdiArea : public QMdiArea {
    Q_OBJECT
public:
    explicit KMdiArea(QWidget *parent);
    ~KMdiArea() override;
    virtual void init();

    virtual QMdiSubWindow *addSubWindow(QWidget *widget, Qt::WindowFlags flags = {});
    QMdiSubWindow *currentSubWindow() const { return QMdiArea::currentSubWindow(); }
    /// Also while the main window is minimised: the toolkit would bring back the one that was in front.
    void bringToFront(QMdiSubWindow *window);
    KDocTabbarEx *tabBarEx() const { return m_tabs; }
    void setDocTabbarVisible(bool visible);
    /// The "new" button at the end of the tabs.
    void setNewButton(KCommand *command);
    void vertTileSubWindows(bool sideBySide);
    void cascadeSubWindows(bool);
    void resizeMdiArea();

Q_SIGNALS:
    /// After any activation, addition or removal.
    void statusChanged(KMdiArea *area);
    void curSubWindowChange();

protected:
    /// Wraps the widget in a frame and adds it.
    virtual QMdiSubWindow *addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags);
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void placeTabs();
    void fillWithCurrent();
    void fitArrangement();
    QWidget *m_bar;
    KDocTabbarEx *m_tabs;
    QPointer<QWidget> m_new;
    bool m_tabsVisible = true;
    bool m_arranged = false; ///< several windows can be seen, as the user wants it
    QSize m_arrangedIn; ///< the room that they share
    QPointer<QMdiSubWindow> m_next; ///< comes to the front with the main window
};
