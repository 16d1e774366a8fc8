// Messages to the window as a whole.
#include "core/base/notify_records.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/panes/pane.h"

namespace {

/// To every pane of the page that the window shows.
constexpr ULONG TellPage = 0x30D;

}

HRESULT KVDocumentWindow::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    const zbase::tv_stdptr<KVDocumentWindow> alive(this);
    IKVynViewPage *page = GetActiveViewPage();
    switch (code) {
    case TellPage:
        for (uint32_t i = 0; page && i < page->GetViews()->GetCount(); ++i)
            static_cast<KVPane *>(static_cast<IKVynView *>(page->GetViews()->GetItem(i)))->OnEvent(code, a, b);
        break;
    case ViewIdle: {
        // The page's main view hears of it by itself, but the caret may stand in the notes.
        if (KVPane *active = page && !Front::get().isGlance() && KVApplication::getInstance()->activeWindow() == this ? activePane() : nullptr)
            active->OnEvent(code, a, b);
        break;
    }
    case SidePaneShown:
        // Each pane comes back with the window, too, and is then as it was left.
        if (std::exchange(m_sidePane, int(a)) == int(a))
            break;
        if (KVPane *outline = findPaneByKind(OutlineView))
            outline->ShowPane(a == ViewType::Outline);
        if (a == ViewType::Thumbnails)
            showThumbnails();
        break;
    }
    return HRESULT(a);
}

/// The thumbnails come back in the place of the outline, and show what was selected there.
void KVDocumentWindow::showThumbnails()
{
    KVPane *thumbnails = findPaneByKind(ThumbnailsView);
    const std::vector<ISlide *> slides = m_selection->GetSelectedSlides();
    if (!thumbnails || !thumbnails->agent() || slides.empty())
        return;
    thumbnails->ShowPane(1);
    int id = 0;
    slides.front()->getSlideId(&id);
    zbase::tv_stdptr<IThumbnailTool> tool;
    if (SUCCEEDED(thumbnails->agent()->QueryService(iidOf<IThumbnailTool>(), tool.putVoid())) && tool)
        tool->ScrollToSlide(documentLayer()->getSlideIndex(id));
}

void KVDocumentWindow::refreshViewState()
{
    int32_t type = ViewType::None;
    get_ViewType(&type);
    zavNotfiyArg1<int> notify(NotifyViewType, static_cast<vynoldapi::DocumentWindow *>(this), type);
    FireCoreNotify(&notify);
}
