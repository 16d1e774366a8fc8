/*
 * Runs a live web page in a browser widget laid over the shape that holds it. toggleWebPageOnSlide
 * asks the Gate for leave to open the address and passes the resulting Pass to a LiveWebPage,
 * which loads the page and owns the browser. PageOnSlide ties that page to the edited slide: on
 * idle events it moves the browser to its shape or ends it. Questions to people can outlast the
 * view, the shape or the browser, so these are held by guarded references and checked again after
 * each question.
 */
#include "vyn/ui/media/live_page.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/runtime/web_proxy.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/gate/gate.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/media/slide_media_bar.h"
#include "vyn/ui/views/document_view.h"

using drawing::AbstractShape;

/// Than people saw by its name.
static bool isNearer(const QUrl &address)
{
    const QString host = WebProxy::plainHost(address.host());
    return WebProxy::instance() && WebProxy::instance()->nearness(host) > WebProxy::namedNearness(host);
}

/// A public name may lead to their router, where an address alone changes things.
static void askForNear(KxWebViewContainer *browser, const Asker &asker, const QString &address)
{
    const QPointer<KxWebViewContainer> alive(browser);
    const Pass pass = Gate::ask(asker, Wish::LoadFromNear, address, browser->getWebView()->window());
    // The browser may have been destroyed while the question was open, even if the answer was yes.
    if (!pass || !alive)
        return;
    // Once this is kept, the next LiveWebPage for the address finds mayBeNear true and loads at
    // once with the wider permit.
    if (Gate::isAllowed(asker, Wish::OpenAddress, address)) // who wants no more questions about it means this one, too
        Gate::allow(asker, Wish::LoadFromNear, address);
    browser->loadURL(QUrl(address), NetworkPermit::forPasses({ pass }));
}

LiveWebPage::LiveWebPage(KxWebViewContainer *browser, const QRect &place, const Pass &address, AbstractShape *shape)
    : m_browser(browser)
    , m_page(std::make_unique<KVynWebExtension>(shape))
{
    QWidget *widget = browser->getWebView();
    widget->setGeometry(place);
    const Asker asker = Asker::of(documentOf(shape));
    const QString target = address.target();
    const bool mayBeNear = Gate::isAllowed(asker, Wish::LoadFromNear, target);
    // Nothing for where its links lead.
    const NetworkPermit permit = mayBeNear ? NetworkPermit::forPasses({ address }) : NetworkPermit::forTheWeb({ address });
    browser->setMethods(permit, m_page->methods());
    // Queued, so that a question from Gate::open does not run inside the browser's own signal.
    // With widget as context the connection ends when the widget does.
    QObject::connect(browser, &KxWebViewContainer::leftWeb, widget, [widget, asker](const QUrl &outside) {
        const QString address = outside.toString(QUrl::FullyEncoded);
        if (!Gate::targetOf(asker, address).isLocalFile()) // "c:/plan.pptx" means a file only in documents
            Gate::open(asker, address, widget->window());
    }, Qt::QueuedConnection);
    QObject::connect(browser, &KxWebViewContainer::loadFinished, widget, [browser, widget, asker, target](bool isShown) {
        // A page that loaded needs no question, nor does a failure whose host is no nearer than
        // its name says.
        if (isShown || !isNearer(QUrl(target)))
            return;
        QObject::disconnect(browser, &KxWebViewContainer::loadFinished, widget, nullptr); // its server may not run
        askForNear(browser, asker, target);
    }, Qt::QueuedConnection);
    browser->distrust();
    browser->loadURL(QUrl(target), permit);
    widget->show();
    widget->raise();
    widget->setFocus();
}

// The guarded pointer is null if the view has already taken the browser with it, and deleting null
// does nothing.
LiveWebPage::~LiveWebPage() { delete m_browser; }

void LiveWebPage::keepPicture()
{
    if (m_browser && (!m_browser->address().host().isEmpty() || m_browser->address().isLocalFile())) // else something took its place
        m_page->setSnapshotImage(m_browser->getWebView()->grab().toImage());
}

namespace {

/// Keeps the page where its shape is.
class PageOnSlide : public QObject {
public:
    PageOnSlide(KxVynView *view, AbstractShape *shape, std::unique_ptr<LiveWebPage> page)
        : QObject(view)
        , m_view(view)
        , m_shape(shape)
        , m_page(std::move(page))
    {
        // Queued, because end() deletes the browser that sends this signal.
        connect(m_page->browser(), &KxWebViewContainer::keyPressed, this, [this](int key) {
            if (key == Qt::Key_Escape)
                end();
        }, Qt::QueuedConnection);
        KApplication::idleService()->add(this, false);
    }
    void end()
    {
        // The picture must be taken while the browser still exists, so this comes before reset().
        // The object itself lives until the event loop deletes it; until then the empty m_page
        // makes isOf() false and idle events do nothing.
        if (m_page)
            m_page->keepPicture();
        m_page.reset();
        m_view->setFocus();
        deleteLater();
    }
    bool isOf(const AbstractShape *shape) const { return m_page && m_shape.get() == shape; }

protected:
    bool event(QEvent *event) override
    {
        if (int(event->type()) != IdleRefreshEvent)
            return QObject::event(event);
        if (m_page)
            follow();
        return true;
    }

private:
    void follow()
    {
        AbstractShape *shape = m_shape.get();
        zbase::tv_stdptr<IUnknown> shown;
        if (auto *pane = dynamic_cast<IKVynView *>(m_view->coreView()))
            pane->GetShownSlide(shown.put());
        // Ends when the shape is gone, has been taken out of its document, or lies on a slide
        // other than the one shown. A view that shows no slide leaves shown null, which ends it
        // too.
        if (!shape || !documentOf(shape) || dynamic_cast<ISlideBase *>(shown.get()) != getSlideBase(shape))
            return end();
        m_page->browser()->getWebView()->setGeometry(placeInView(m_view, shape));
    }

    KxVynView *const m_view;
    const ObjectRef<AbstractShape> m_shape;
    std::unique_ptr<LiveWebPage> m_page;
};

}

bool toggleWebPageOnSlide(AbstractShape *shape)
{
    // A single page is open at a time in the whole program; opening another one ends it first.
    static QPointer<PageOnSlide> open;
    const QUrl address = shape && shape->hasMedia() ? webPageOf(shape->media()) : QUrl();
    KxMainWindow *window = KxApplication::currentMainWindow();
    const QPointer<KxVynView> view = window ? qobject_cast<KxVynView *>(window->currentView()) : nullptr;
    if (address.isEmpty() || !view)
        return false;
    // Must be read before end(), after which isOf() is false and the page would be opened again
    // instead of closed.
    const bool wasOpen = open && open->isOf(shape);
    if (open)
        open->end();
    if (wasOpen)
        return true;
    const QPointer<KxWebViewContainer> browser = KxWebViewContainer::create(view);
    if (!browser)
        return false;
    // The shape and the window may go while people think about it.
    const ObjectRef<AbstractShape> asked(shape);
    const Pass pass = Gate::ask(Asker::of(documentOf(shape)), Wish::OpenAddress, address.toString(QUrl::FullyEncoded), view->window());
    // The browser goes with its view, so checking it covers both. After a refusal the browser is
    // deleted unused, and the result is still true because the shape was a page.
    if (pass && browser && documentOf(asked.get()))
        open = new PageOnSlide(view, shape, std::make_unique<LiveWebPage>(browser, placeInView(view, shape), pass, shape));
    else
        delete browser;
    return true;
}
