/*
 * Records what a user does in the views and rulers as an XML script. Mouse and key events come
 * through an event filter on the application, commands and the layers' mouse messages through two
 * listeners; each becomes an element under the root. One press arrives twice: the filter first
 * writes the element and keeps it in m_mouse, then the layer that gets the press adds its address
 * to it. While a script is being replayed nothing is added, and the file is written when recording
 * stops.
 */
#include "vyn/testsupport/recorder/view_recorder.h"

#include "core/app/view/view.h"
#include "core/base/new_file.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/recorded_value.h"
#include "vyn/testsupport/recorder/layer_address.h"
#include "vyn/ui/views/ruler/ruler.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>
#include <QDropEvent>
#include <QInputMethodEvent>
#include <QMouseEvent>

static QString _posToDes(double x, double y)
{
    return QStringLiteral("%1,%2").arg(x).arg(y);
}

KxVynDgRecordOp &KxVynDgRecordOp::instance()
{
    static KxVynDgRecordOp recorder;
    return recorder;
}

void KxVynDgRecordOp::listen(bool on)
{
    // The three sources are switched together; one left on would go on writing into a script that
    // is finished.
    if (on)
        qApp->installEventFilter(this);
    else
        qApp->removeEventFilter(this);
    setInputRecorder(on ? this : nullptr);
    listenToCommands(this, on);
}

bool KxVynDgRecordOp::start(const QString &file, QString *problem)
{
    // Tries whether the file can be written before any work goes into the recording. If one is
    // running already, the new file isn't touched and the running script stays as it is.
    const HRESULT hr = isRecording() ? S_OK : NewFile(file).begin();
    if (isRecording() || FAILED(hr)) {
        *problem = isRecording() ? tr("Something is being recorded already.") : writeFailureText(file, hr);
        return false;
    }
    m_file = file;
    m_script = QDomDocument();
    m_script.appendChild(m_script.createElement(QStringLiteral("input")));
    listen(true);
    return true;
}

bool KxVynDgRecordOp::stop(QString *problem)
{
    if (!isRecording())
        return false;
    // Listening ends first, so that "inputend" is the last element.
    listen(false);
    append("inputend");
    // The name is taken out before writing, so the recorder has let go of the file even if writing
    // fails. Here, other than in start(), problem may be null.
    const QString file = std::exchange(m_file, QString());
    const HRESULT hr = writeWholeFile(file, m_script.toByteArray(1));
    if (FAILED(hr) && problem)
        *problem = writeFailureText(file, hr);
    return SUCCEEDED(hr);
}

QDomElement KxVynDgRecordOp::append(const char *name)
{
    QDomElement element = m_script.createElement(QLatin1String(name));
    element.setAttribute(QStringLiteral("type"), QStringLiteral("dgul"));
    // The element is a handle to a node that is in the script from now on: attributes set by the
    // callers afterwards still get into the file.
    m_script.documentElement().appendChild(element);
    return element;
}

bool KxVynDgRecordOp::eventFilter(QObject *target, QEvent *event)
{
    // The filter sits on the application and sees the events of all its objects; those that are
    // for neither a view nor a ruler drop out here. During a replay both are null, or the script
    // would record itself.
    auto *view = m_isReplaying ? nullptr : qobject_cast<KxView *>(target);
    auto *ruler = m_isReplaying ? nullptr : qobject_cast<KxVynRuler *>(target);
    if (!ruler && (!view || !view->coreView()))
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
        if (!static_cast<QMouseEvent *>(event)->buttons())
            break; // looking around changes nothing
        Q_FALLTHROUGH();
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        if (ruler)
            recordRuler(ruler, *static_cast<QMouseEvent *>(event));
        else
            _onMouseInput(view, *static_cast<QMouseEvent *>(event));
        break;
    case QEvent::DragMove:
    case QEvent::Drop: {
        // A drag of the desktop keeps the pointer to itself.
        const auto *drag = static_cast<QDropEvent *>(event);
        const bool isDrop = event->type() == QEvent::Drop;
        // Drags that come from another program have no source and are left out. Ours is written as
        // the mouse events it hides: a drop as the release of the left button with none held, a
        // move as a move with the buttons still down.
        if (view && drag->source())
            _onMouseInput(view, { isDrop ? QEvent::MouseButtonRelease : QEvent::MouseMove, drag->posF(), isDrop ? Qt::LeftButton : Qt::NoButton,
                                  isDrop ? Qt::NoButton : drag->mouseButtons(), drag->keyboardModifiers() });
        break;
    }
    case QEvent::KeyPress: {
        const auto *key = static_cast<QKeyEvent *>(event);
        QDomElement element = append("key");
        element.setAttribute(QStringLiteral("code"), key->key());
        element.setAttribute(QStringLiteral("mmodifiers"), int(key->modifiers()));
        // Control characters are no text of a file like this.
        if (!key->text().isEmpty() && key->text().at(0).isPrint())
            element.setAttribute(QStringLiteral("text"), key->text());
        break;
    }
    case QEvent::InputMethod: {
        // Only text that the input method has committed counts, not what is still being composed;
        // it has no key code.
        const QString text = static_cast<QInputMethodEvent *>(event)->commitString();
        if (!text.isEmpty())
            append("key").setAttribute(QStringLiteral("text"), text);
        break;
    }
    default:
        break;
    }
    // Not one event is held back: the view or ruler gets it as if nobody were listening.
    return false;
}

bool KxVynDgRecordOp::isThirdClick() const
{
    // The timer is invalid until the first double click; after that a press counts as the third
    // within the system's double-click time.
    return m_sinceDoubleClick.isValid() && !m_sinceDoubleClick.hasExpired(QApplication::doubleClickInterval());
}

QDomElement KxVynDgRecordOp::appendMouse(const QMouseEvent &event, const QString &view, const char *zoomName, IKViewportService *port)
{
    QDomElement element = append("me");
    element.setAttribute(QStringLiteral("mtype"), int(event.type()));
    element.setAttribute(QStringLiteral("mbutton"), int(event.button()));
    element.setAttribute(QStringLiteral("mbuttons"), int(event.buttons()));
    element.setAttribute(QStringLiteral("mmodifiers"), int(event.modifiers()));
    // Qt reports the third press as an ordinary one, so it is marked here for the replay. The
    // clock starts anew with each double click.
    if (event.type() == QEvent::MouseButtonPress && isThirdClick())
        element.setAttribute(QStringLiteral("third"), 1);
    else if (event.type() == QEvent::MouseButtonDblClick)
        m_sinceDoubleClick.start();
    QDomElement place = m_script.createElement(QStringLiteral("view"));
    float zoom = 0;
    place.setAttribute(QStringLiteral("viewName"), view);
    // Without a viewport, or if it can't tell its zoom, the attribute is simply left out.
    if (port && SUCCEEDED(port->GetZoom(&zoom)))
        place.setAttribute(QLatin1String(zoomName), QString::number(double(zoom)));
    element.appendChild(place);
    return element;
}

void KxVynDgRecordOp::_onMouseInput(KxView *view, const QMouseEvent &event)
{
    IKView *core = view->coreView();
    IKViewportService *port = core->GetViewportService();
    QDomElement element = appendMouse(event, view->objectName(), "viewZoom", port);
    // Converts in place: from here on point is in logical units, which the hit test and the
    // slide's rectangle below need.
    POINT point { event.pos().x(), event.pos().y() };
    if (port && SUCCEEDED(port->DPtoLP(&point, 1)))
        element.setAttribute(QStringLiteral("mpos"), _posToDes(point.x, point.y));
    else // a show fills whatever window it has
        element.setAttribute(QStringLiteral("mposf"), _posToDes(event.pos().x() / double(view->width()), event.pos().y() / double(view->height())));

    // Lists of slides lay themselves out anew in another window: there it counts where on or beside which slide it was.
    auto *pane = dynamic_cast<KVPane *>(core);
    ZavHitTest hit;
    PaneHit place;
    QRectF slide;
    // Each test guards the next: only a list of slides is asked, only a hit on a slide has a
    // record to read, and section headers and the parts numbered after them are left out.
    // thumbnailRect() refuses empty rectangles, so the divisions below have a divisor.
    if (pane && pane->agent()->IsItemPane() && SUCCEEDED(pane->HitTest(point.x, point.y, &hit)) && hit.kind == HitSlide && hit.object
        && SUCCEEDED(static_cast<IVynHitTestInfo *>(hit.object)->GetHitRecord(&place)) && place.part < PaneHit::SectionHeader
        && thumbnailRect(pane, place.target, &slide)) {
        element.setAttribute(QStringLiteral("hitCode"), place.part);
        element.setAttribute(QStringLiteral("slideIndex"), place.target);
        // A share of the slide's size: with the slide at x 200 and 1000 wide, 450 gives 0.25 and
        // 1300, beside it, gives 1.1.
        element.setAttribute(QStringLiteral("slidePart"), _posToDes((point.x - slide.x()) / slide.width(), (point.y - slide.y()) / slide.height()));
    }
    // The filter runs before the view gets the event, so the element is ready when
    // recordLayerMouse() is called for it.
    m_mouse = element;
}

void KxVynDgRecordOp::recordRuler(KxVynRuler *ruler, const QMouseEvent &event)
{
    auto *pane = dynamic_cast<KVPane *>(static_cast<KxView *>(ruler->view())->coreView());
    // A ruler has no logical units of its own; the pane it belongs to converts the point. Without
    // such a pane nothing is recorded.
    POINT point { event.pos().x(), event.pos().y() };
    if (!pane || FAILED(pane->DPtoLP(&point, 1)))
        return;
    // Twips of the page along the ruler, pixels across it.
    const QPointF onPage = QPointF(point.x, point.y) - pane->pageRect().topLeft();
    QDomElement element = appendMouse(event, ruler->objectName(), "hostViewZoom", pane->GetViewportService());
    element.setAttribute(QStringLiteral("tabKind"), KxVynRuler::newTabKind());
    // A horizontal ruler has x on the page and y in its own pixels, a vertical one the other way
    // round.
    element.setAttribute(QStringLiteral("mpos"), ruler->isHorizontal() ? _posToDes(onPage.x(), event.pos().y()) : _posToDes(event.pos().x(), onPage.y()));
}

void KxVynDgRecordOp::recordLayerMouse(ZAV_MouseEvent kind, double x, double y, AbstractLayerControl *control)
{
    // One press is several messages; the first tells where it went.
    const int type = m_mouse.attribute(QStringLiteral("mtype")).toInt();
    const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    // Where a slide of a list was hit, that already says the place, and a layer's address would
    // only compete with it.
    if (m_isReplaying || !isPress || m_mouse.hasAttribute(QStringLiteral("slideIndex")))
        return;
    m_mouse.setAttribute(QStringLiteral("muil"), QString::number(kind, 16));
    m_mouse.setAttribute(QStringLiteral("muilpos"), _posToDes(x, y));
    _recordUilLayer(control, { x, y }, m_mouse);
    // Lets go of the handle only; the element stays in the script. Later messages of the same
    // press then find no "mtype", read 0 and are turned away above.
    m_mouse.clear();
}

void KxVynDgRecordOp::commandBegins(const CommandCall &call)
{
    // Commands are written by name, not by id; an id without an entry has no name to write and is
    // skipped.
    const CommandInfo *command = commandInfo(call.id);
    if (m_isReplaying || !command)
        return;
    QDomElement element = append("command");
    element.setAttribute(QStringLiteral("name"), QLatin1String(command->name));
    const QVariant value = recordedValue(call);
    // A string goes into "text", another value into "value", so the replay can tell a text "12"
    // from the number 12. A command without a value has just its name.
    if (value.isValid())
        element.setAttribute(value.type() == QVariant::String ? QStringLiteral("text") : QStringLiteral("value"), value.toString());
}
