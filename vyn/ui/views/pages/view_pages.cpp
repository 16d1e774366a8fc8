/*
 * Keeps a stack of page widgets and the core's collection of pages on the same page. When another
 * widget comes to the top, its core page is activated; messages from the core go the other way, to
 * the widget whose core page sent them. Widgets are found by comparing pointers or view types, and
 * a listener to pageAdded has to supply them.
 */
#include "vyn/ui/views/pages/view_pages.h"

#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/pages/view_page.h"

KxVynViewPages::KxVynViewPages(QWidget *parent, IKVynViewPages *pages)
    : QStackedWidget(parent)
    , KCollectionCoreNotify(pages, this)
    , m_pages(pages)
{
    connect(this, &QStackedWidget::currentChanged, this, &KxVynViewPages::onCurrentChanged);
}

KxVynViewPage *KxVynViewPages::findViewPageByKind(int viewType) const
{
    for (int i = 0; i < count(); ++i) {
        auto *page = qobject_cast<KxVynViewPage *>(widget(i));
        if (page && page->viewType() == viewType)
            return page;
    }
    return nullptr;
}

KxVynViewPage *KxVynViewPages::currentPage() const
{
    return qobject_cast<KxVynViewPage *>(currentWidget());
}

int KxVynViewPages::currentViewType() const
{
    const KxVynViewPage *page = currentPage();
    return page ? page->viewType() : -1;
}

void KxVynViewPages::onCurrentChanged()
{
    const KxVynViewPage *page = currentPage();
    // When the core is on this page already, nothing is sent, so a change that began there does
    // not go back to it.
    if (!page || !m_pages || m_pages->GetCurrentPage() == page->corePage())
        return;
    page->corePage()->objectNode()->_Active();
}

KxVynViewPage *KxVynViewPages::pageOf(const zavNotify *notify) const
{
    for (int i = 0; i < count(); ++i) {
        auto *page = qobject_cast<KxVynViewPage *>(widget(i));
        if (page && page->corePage() == notify->sender)
            return page;
    }
    return nullptr;
}

bool KxVynViewPages::addItemNotify(zavNotify *notify)
{
    Q_EMIT pageAdded(static_cast<IKVynViewPage *>(notify->sender));
    return true;
}

bool KxVynViewPages::activeItemNotify(zavNotify *notify)
{
    KxVynViewPage *page = pageOf(notify);
    // A core page that has no widget here raises no objection.
    return !page || page->onCorePageActivated();
}

bool KxVynViewPages::deactiveItemNotify(zavNotify *notify)
{
    KxVynViewPage *page = pageOf(notify);
    return !page || page->onCorePageDeactivated();
}

bool KxVynViewPages::destroyNotify(zavNotify *notify)
{
    // Only the end of the collection itself clears the pointer, which onCurrentChanged tests
    // before use.
    if (notify->sender == m_pages)
        m_pages = nullptr;
    return true;
}
