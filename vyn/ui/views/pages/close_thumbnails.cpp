/*
 * Keeps a button's text and icon in step with the column of a thumbnail page, and folds or unfolds
 * that column when triggered. The page's size signal and the trigger itself both lead to update(),
 * which reads the state afresh from the page.
 */
#include "vyn/ui/views/pages/close_thumbnails.h"

#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/pages/thumbnail_page.h"

KCloseThumbnailCommand::KCloseThumbnailCommand(KxVynThumbnailViewPage *page)
    : KTriggerCommand(page, page)
    , m_page(page)
{
    connect(page, &KxVynThumbnailViewPage::thumbnailSizeChanged, this, &KCloseThumbnailCommand::update);
    setText(tr("Close"));
    setIconName(QStringLiteral("ClosePane"));
}

void KCloseThumbnailCommand::update()
{
    const bool narrow = m_page->isCollapsed();
    setText(narrow ? tr("Unfold") : tr("Close"));
    // The arrow points to where the edge will go.
    const bool isBehind = m_page->thumbnailSide() == IKThumbnailWindow::AfterSlide;
    // With the column before the slide, narrow gives UnfoldPane and wide gives ClosePane; behind
    // the slide the two swap, so narrow gives ClosePane.
    setIconName(narrow != isBehind ? QStringLiteral("UnfoldPane") : QStringLiteral("ClosePane"));
}

void KCloseThumbnailCommand::onTriggered()
{
    m_page->isCollapsed() ? m_page->unfoldColumn() : m_page->collapseThumbnailRegion();
    update();
}
