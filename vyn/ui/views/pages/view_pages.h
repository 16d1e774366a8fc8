#pragma once
#include "core/base/notify_sink.h"

#include <QStackedWidget>

class KxVynViewPage;
struct IKVynViewPage;
struct IKVynViewPages;

/// The pages of a document window, one on top. Keeps in step with the core: whoever changes the page, the other
/// follows.
class KxVynViewPages : public QStackedWidget, public KCollectionCoreNotify {
    Q_OBJECT
public:
    KxVynViewPages(QWidget *parent, IKVynViewPages *pages);

    IKVynViewPages *corePages() const { return m_pages; }
    /// By ViewPage::Index; null while the window has not needed it.
    KxVynViewPage *findViewPageByKind(int viewType) const;
    KxVynViewPage *currentPage() const;
    /// -1 without pages.
    int currentViewType() const;

Q_SIGNALS:
    /// The core has a new page: whoever owns this makes the widget for it.
    void pageAdded(IKVynViewPage *page);

protected:
    bool addItemNotify(zavNotify *notify) override;
    bool activeItemNotify(zavNotify *notify) override;
    bool deactiveItemNotify(zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    KxVynViewPage *pageOf(const zavNotify *notify) const;
    void onCurrentChanged();

    IKVynViewPages *m_pages;
};
