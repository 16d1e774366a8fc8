/*
 * Gives each show that the core opens the widgets that fit its kind. addWindowNotify() tells apart
 * previews in a pane, shows inside a document window and shows that fill a display. Those in a
 * document window have no window to handle clicks, so ReadingLinks listens in its place.
 * ReadingLinks and the full-screen window are kept nowhere here: each deletes itself when its show
 * tells of its end.
 */
#include "vyn/shell/show/show_windows.h"

#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/shell/show/desk.h"
#include "vyn/shell/show/show_count_down.h"
#include "vyn/shell/show/show_links.h"
#include "vyn/shell/show/show_web_page.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/ui/media/show_media_bar.h"
#include "vyn/ui/show/count_down.h"
#include "vyn/ui/show/preview_window.h"
#include "vyn/ui/views/document_view.h"

namespace {

/// Opens what is clicked in a show of a document window. Goes with the show.
class ReadingLinks : public QObject, public KxWindowCoreNotify {
public:
    explicit ReadingLinks(IKSlideShowWindow *show)
        : KxWindowCoreNotify(show, this)
        , m_show(show)
    {
    }

protected:
    bool windowCoreNotify(IKWindow *, zavNotify *notify) override
    {
        KxMainWindow *main = KxApplication::currentMainWindow();
        // The page object hears the show itself once it exists, so only the first click is passed
        // on here; a second open() would ask twice. If the view takes the object along, m_page is
        // null and the next click makes a new one.
        if (notify->code == NotifyShowWebPage && !m_page && main && main->currentView()) {
            m_page = new KxVynWebPageWebView(main->currentView(), m_show);
            m_page->open(static_cast<zavNotfiyArg1<ClickedWebPage> *>(notify)->a1);
        }
        if (IKDocument *document = notify->code == NotifyShowLink ? m_show->GetPresentation() : nullptr) {
            const auto *link = static_cast<zavNotfiyArg1<ClickedLink> *>(notify);
            followShowLink(main, link->a1, Asker::of(document));
        }
        return true;
    }
    bool destroyNotify(zavNotify *notify) override
    {
        if (notify->sender == m_show) {
            // Closing keeps the page's picture and gives the focus back to the view, which
            // deleting alone wouldn't do.
            if (m_page)
                m_page->close();
            delete m_page;
            deleteLater();
        }
        return true;
    }

private:
    IKSlideShowWindow *m_show;
    QPointer<KxVynWebPageWebView> m_page;
};

/// Null while nobody sees the pane.
KxVynView *viewOf(const IKView *pane)
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    const KxSubWindow *document = window ? window->currentDocumentWindow() : nullptr;
    for (KxVynView *view : document ? document->findChildren<KxVynView *>() : QList<KxVynView *>()) {
        if (view->coreView() == pane && view->isVisible())
            return view;
    }
    return nullptr;
}

}

bool KxSlideShowWindowsCoreNotify::addWindowNotify(IKWindow *window, zavNotify *)
{
    auto *show = dynamic_cast<IKSlideShowWindow *>(window);
    if (!show)
        return true;
    // Null for a show of another class. Such a show skips both special cases below and gets a
    // full-screen window.
    auto *own = dynamic_cast<KVSlideShowWindow *>(window);
    if (own && own->previewPane()) {
        if (KxVynView *pane = viewOf(own->previewPane()))
            new KxVynShowWindowPreview(own, pane);
        // A preview ends here even if nobody sees its pane: it gets neither a media bar nor a
        // countdown.
        return true;
    }
    new KxVynPlayerMediaBar(show);
    if (own && !own->hasOwnWidget()) {
        new ReadingLinks(show);
        // The view is looked up at each call, as people may change to another document while the
        // show runs.
        new ShowCountDown(show, []() -> QWidget * {
            KxMainWindow *main = KxApplication::currentMainWindow();
            return main ? main->currentView() : nullptr;
        });
        return true;
    }
    auto *screen = new KxVynShowWindowFullScreen(show);
    new ShowCountDown(show, [screen] { return screen; });
    screen->showOnDisplay();
    // ShowCountDown has to exist before its bar is switched on.
    if (CountDownSettings::read().inEveryShow)
        show->GetCountDownToolBar()->SetVisible(1);
    new ShowDesk(show, screen);
    return true;
}
