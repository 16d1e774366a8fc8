/*
 * Lays a live web page over its picture in a show once the gate has let the address through. A
 * click comes in through windowCoreNotify() and open(), then askAndShow() asks and builds the
 * page; a new slide, the end of the show, a moved window or a key ends it in close(). m_asked
 * numbers the questions, so an answer that comes too late opens nothing.
 */
#include "vyn/shell/show/show_web_page.h"

#include "core/app/view/web_view.h"
#include "core/base/notify_records.h"
#include "core/drawing/shape.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/gate/gate.h"
#include "vyn/shell/show/show_links.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>

KxVynWebPageWebView::KxVynWebPageWebView(QWidget *view, IKWindow *show)
    : QObject(view)
    , KxWindowCoreNotify(show, this)
    , m_view(view)
{
    view->installEventFilter(this);
    // The window is watched as well, since the view gets no event of its own when the window moves
    // or changes its state.
    view->window()->installEventFilter(this);
}

void KxVynWebPageWebView::open(const ClickedWebPage &page)
{
    // When the click is done.
    QTimer::singleShot(0, this, [this, page] { askAndShow(page); });
}

void KxVynWebPageWebView::askAndShow(const ClickedWebPage &page)
{
    close();
    // The show may go on or end while people think about it.
    const QPointer<QObject> alive(this);
    const int asked = ++m_asked;
    const Asker asker = Asker::of(documentOf(page.shape.get()));
    // Other events may run while the question is open: a change of slide calls close(), which
    // raises m_asked, and the comparison below fails.
    const Pass address = Gate::ask(asker, Wish::OpenAddress, page.address.toString(QUrl::FullyEncoded), windowOfSpeaker(m_view));
    if (!address || !alive || asked != m_asked)
        return;
    KxWebViewContainer *browser = KxWebViewContainer::create(m_view);
    if (!browser)
        return;
    // Queued, because onKey() takes the page away, which must not happen while its browser is
    // still sending the signal.
    connect(browser, &KxWebViewContainer::keyPressed, this, &KxVynWebPageWebView::onKey, Qt::QueuedConnection);
    const double ratio = m_view->devicePixelRatioF();
    // Device pixels become Qt's: at a ratio of 1.5 a width of 300 becomes 200.
    const QRect place = QRectF(page.place.topLeft() / ratio, page.place.size() / ratio).toRect();
    m_page = std::make_unique<LiveWebPage>(browser, place, address, page.shape.get());
}

void KxVynWebPageWebView::close()
{
    ++m_asked;
    if (!m_page)
        return;
    // The picture has to be kept while the page still exists.
    m_page->keepPicture();
    m_page.reset();
    m_view->setFocus();
}

void KxVynWebPageWebView::onKey(int key)
{
    // Clickers send the last two.
    const bool goesOn = key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    if (!goesOn && key != Qt::Key_Escape)
        return;
    close();
    for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease }) {
        if (goesOn)
            QCoreApplication::postEvent(m_view, new QKeyEvent(type, key, Qt::NoModifier));
    }
}

bool KxVynWebPageWebView::eventFilter(QObject *, QEvent *event)
{
    // Its picture is elsewhere then.
    if (m_page && (event->type() == QEvent::Move || event->type() == QEvent::Resize || event->type() == QEvent::WindowStateChange))
        close();
    return false;
}

bool KxVynWebPageWebView::destroyNotify(zavNotify *)
{
    close();
    return true;
}

bool KxVynWebPageWebView::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    if (notify->code == NotifyShowWebPage)
        open(static_cast<zavNotfiyArg1<ClickedWebPage> *>(notify)->a1);
    else if (notify->code == NotifyShowSlide || notify->code == NotifyShowFinished)
        close();
    return true;
}
