#pragma once
#include "core/app/window/window_base.h"

#include <QPointer>

class KxMainWindow;
class KxSubWindow;
class KxViews;
class KxVynPane;
class KxVynReadingView;
class KxVynSlidePane;
class KxVynView;
class KxVynViewPages;
struct IKVynViewPage;

/// One way to look at the document of a window, as a widget. Its panes show the views of the core's page.
class KxVynViewPage : public QWidget, public KxBaseCtrlBase<IShellBaseCtrl> {
    Q_OBJECT
public:
    KxVynViewPage(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);

    /// A ViewPage::Index.
    int viewType() const { return m_viewType; }
    /// Gone when the core has closed the window, which the page outlives for a moment.
    IKVynViewPage *corePage() const { return m_core; }
    KxSubWindow *subWindow() const { return m_window; }

    virtual void goNextSlide() { }
    virtual void goPreviousSlide() { }
    /// The one that takes the keys when the page comes up.
    virtual KxVynView *mainView() const = 0;
    /// Its panes that take keys, in the order of F6.
    virtual QVector<QWidget *> focusStops() const;
    /// The buttons beside the panes run commands of that main window. Windows move to others; null: to none.
    virtual void useCommands(const KxMainWindow *window);
    /// The look of the program changed.
    virtual void refreshAppearance() { }
    /// The core shows this page now, or another one. True: others may hear it too.
    virtual bool onCorePageActivated();
    virtual bool onCorePageDeactivated() { return true; }
    /// Brings the page to the front of its window.
    void activatePage();

protected:
    /// The view of the core for a kind of pane; null when the program has none.
    struct IKVynView *coreView(int paneKind) const;
    void addSlidePane(KxVynSlidePane *pane);
    void repaintViews();

    KxViews *const m_views;

private:
    KxSubWindow *m_window;
    KxVynViewPages *m_pages;
    IKVynViewPage *m_core;
    const int m_viewType;
};

/// A slide pane alone: notes page, notes master, handout master.
class KxVynSinglePage : public KxVynViewPage {
    Q_OBJECT
public:
    KxVynSinglePage(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views, int paneKind,
        const QString &name);
    KxVynView *mainView() const override;

private:
    KxVynSlidePane *m_pane;
};

/// All slides, or the pages of a print.
class KxVynListPage : public KxVynViewPage {
    Q_OBJECT
public:
    KxVynListPage(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views, int paneKind,
        const QString &name, unsigned options);
    KxVynView *mainView() const override;
    void goNextSlide() override;
    void goPreviousSlide() override;

private:
    void turn(int direction);
    KxVynPane *m_pane;
};

/// The pages as they will be printed, under a bar of their own: the ribbon is away.
class KxVynVpPrintPreview : public KxVynListPage {
    Q_OBJECT
public:
    KxVynVpPrintPreview(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);
    void useCommands(const KxMainWindow *window) override;

private:
    QPointer<QWidget> m_bar;
};

/// A show inside the document window.
class KxVynVpReading : public KxVynViewPage {
    Q_OBJECT
public:
    KxVynVpReading(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);
    KxVynView *mainView() const override;
    bool onCorePageActivated() override;
    bool onCorePageDeactivated() override;

protected:
    void wheelEvent(QWheelEvent *event) override;

private:
    KxVynReadingView *m_view;
};
