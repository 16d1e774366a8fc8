#pragma once
#include "core/app/window/sub_window.h"
#include "vyn/shell/window/window_notices.h"

#include <memory>

class KxVynThumbnailViewPage;
class KxVynViewPage;
class KxVynViewPages;
class QHBoxLayout;
struct IKThumbnailWindow;
struct IKVynViewPage;
struct IKVynWindow;

/// A document window as people see it: one page for each way to look at the document, and at most one pane of an add-on
/// beside them.
class KxVynSubWindow : public KxSubWindow {
    Q_OBJECT
public:
    KxVynSubWindow(QWidget *parent, IKWindow *window);
    ~KxVynSubWindow() override;

    KxVynViewPages *viewPages() const { return m_pages; }
    /// Null only while the window is made.
    KxVynViewPage *currentPage() const;
    KxView *currentPageView() const override;
    bool showsPage(int viewType) const;

    QSize sizeHint() const override { return { 600, 300 }; }
    int lastViewType() const override { return m_lastViewType; }
    bool queryStateFlag() const override { return false; }
    QIcon smallIcon() const override;
    QIcon largeIcon() const override { return smallIcon(); }
    void refreshCurrentPage() override;
    QVector<QWidget *> focusStops() const override;
    KxPluginPane *createPluginPane(const QMetaObject &paneClass) override;
    void closeExclusivePluginPane() override;
    KxPluginPane *pluginPane() const override { return m_pluginPane; }
    QList<KxPluginPane *> pluginPanes() const override;
    void leavePrintPreview() override;
    /// Its buttons run commands of that main window; null: of none.
    void useCommands(const KxMainWindow *window);

    /// The document's name, and in which state it is.
    void refreshTitle() override;
    /// Asks the core to close the window, which takes this widget away: false.
    bool queryClose() override;

Q_SIGNALS:
    void notifyViewTypeChanged(int viewType);

protected:
    /// Tab moves on inside of the document. What hides there with the keys gives them back.
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    // Scripts place the window.
    bool resizeNotify(zavNotify *notify) override;
    bool positionNotify(zavNotify *notify) override;
    bool winStateNotify(zavNotify *notify) override;

private:
    class KxVynThumbnailCoreNotify;
    class DocumentNotify;

    void createViewPage(IKVynViewPage *core);
    void followPage();
    void onPageChanged();
    /// Normal and master page keep their thumbnails equally wide.
    void onThumbnailSizeChanged(double ratio, bool ofMasterPage);
    void onThumbnailNotify(int code);
    KxVynThumbnailViewPage *thumbnailPage(int viewType) const;
    IKVynWindow *vynWindow() const;

    std::unique_ptr<KxVynThumbnailCoreNotify> m_thumbnailNotify;
    std::unique_ptr<DocumentNotify> m_documentNotify;
    QPointer<const KxMainWindow> m_commands;
    KxVynViewPages *m_pages;
    QHBoxLayout *m_layout;
    KxPluginPane *m_pluginPane = nullptr;
    WindowNotices m_notices { this };
    int m_lastViewType = 0;
};
