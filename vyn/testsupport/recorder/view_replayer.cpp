// Recorded input, given to the window as if it came from the display.
#include "core/app/application/application.h"
#include "core/app/view/view.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/testsupport/recorder/layer_address.h"
#include "vyn/testsupport/recorder/view_recorder.h"
#include "vyn/ui/views/ruler/ruler.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>
#include <QTimer>
#include <QWindow>

#include <cmath>

// Of the display's side, so that the state of buttons and keys is right for all who ask. Meant for tests.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global, Qt::MouseButtons state,
    Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString &text = QString(), bool repeats = false, ushort count = 1);

namespace {

/// The view itself, or the one that a ruler belongs to.
KxView *viewOf(QWidget *widget)
{
    // Null for any other widget, which findTarget() uses to pass over widgets that merely have the
    // right name.
    auto *ruler = qobject_cast<KxVynRuler *>(widget);
    return qobject_cast<KxView *>(ruler ? ruler->view() : widget);
}

/// A view or ruler.
QWidget *findTarget(const QString &name)
{
    const KVDocumentWindow *window = CommandCall::here(0).window.get();
    QWidget *found = nullptr;
    for (QWidget *widget : QApplication::allWidgets()) {
        if (!widget->isVisible() || widget->objectName() != name || !viewOf(widget))
            continue;
        // The window in front has the first say; shows have windows of their own.
        const auto *pane = dynamic_cast<KVPane *>(viewOf(widget)->coreView());
        // The first visible match is kept as a fallback, for a show in its own window, say. A
        // later match in the front window replaces it.
        if (!found || (pane && pane->window() == window))
            found = widget;
    }
    return found;
}

// Reads "x,y". A part that is missing or no number counts as 0, so "12.5" gives (12.5, 0).
QPointF numbers(const QString &text)
{
    return { text.section(QLatin1Char(','), 0, 0).toDouble(), text.section(QLatin1Char(','), 1, 1).toDouble() };
}

void closePopups()
{
    // Popups can lie on top of each other, as submenus do. Closing one makes the next the active
    // one.
    while (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
}

QString fault(const char *step)
{
    return QLatin1String(step) + QLatin1String(" failed!");
}

}

QString KxVynDgRecordOp::replay(const QString &path)
{
    QFile file(path);
    QDomDocument script;
    QString problem;
    // When opening fails, the parser hasn't run and the problem is still empty, so the file's own
    // error is answered.
    if (!file.open(QFile::ReadOnly) || !script.setContent(&file, &problem))
        return problem.isEmpty() ? file.errorString() : problem;
    m_isReplaying = true;
    // In milliseconds: the wait before the first element, the pause between two, and how long one
    // element may go on failing before the replay gives up.
    constexpr int Settling = 200, Between = 5, Patience = 2000;
    QEventLoop loop;
    QTimer timer;
    QDomElement next = script.documentElement().firstChildElement();
    int count = 0;
    QElapsedTimer stuck;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        // Drags, menus and dialogs run loops of their own inside of an event. A timer started anew goes on in there.
        timer.start(Between);
        const QDomElement element = next;
        if (element.isNull() || element.tagName() == QLatin1String("inputend")) {
            // The loop of an open menu lies inside of ours, and loop.exec() couldn't return before
            // it ends.
            closePopups();
            return loop.quit();
        }
        // Moved on before the element is played. Playing it may run a loop in which this timer
        // fires again, and that inner call has to find the following element, not the same one.
        next = element.nextSiblingElement();
        const int number = ++count;
        const QString fault = replayElement(element);
        // Success stops the watch, so each element has the full patience for itself.
        if (fault.isEmpty())
            return stuck.invalidate();
        // Taken back for another try at the next tick. If element 12 fails, the count returns to
        // 11 and the next try is number 12 again.
        next = element;
        --count;
        // Windows come, go and take the keys a little later than they are told to.
        if (!stuck.isValid())
            stuck.start();
        // The first failure starts the watch and is forgiven. Tries go on every 5 milliseconds or
        // so until 2000 have passed.
        if (stuck.elapsed() < Patience)
            return;
        problem = QStringLiteral("element %1: %2").arg(number).arg(fault);
        // With no element left, the next tick takes the branch for the end and leaves the loop
        // from there.
        next.clear();
        if (QWidget *dialog = QApplication::activeModalWidget())
            dialog->close(); // its loop lies inside of ours
    });
    // Windows lay themselves out a little later than they are shown.
    QTimer::singleShot(Settling, &loop, [&timer] { timer.start(Between); });
    loop.exec();
    timer.stop();
    // What the last element left in the queue is still handled as part of the replay, before the
    // flag falls.
    QCoreApplication::processEvents();
    m_isReplaying = false;
    return problem;
}

QString KxVynDgRecordOp::replayElement(const QDomElement &element)
{
    // Input for the window can't get past a modal dialog. This counts as a fault, so a dialog that
    // closes in time merely delays the element.
    if (const QWidget *dialog = QApplication::activeModalWidget())
        return tr("a dialog waits: %1").arg(dialog->windowTitle());
    // Elements with other names count as done, without a fault.
    return element.tagName() == QLatin1String("me") ? _replayMouse(element)
        : element.tagName() == QLatin1String("key") ? replayKey(element)
        : element.tagName() == QLatin1String("command") ? replayCommand(element)
                                                         : QString();
}

// Just the direction along the ruler is a place in the document; across it, the recorded pixels
// are taken as they are. On a horizontal ruler "1440,7" means 1440 twips right of the slide's left
// edge, and 7 pixels down. Nothing is scrolled here.
static QString findPointOnRuler(const KxVynRuler &ruler, KVPane *pane, const QDomElement &element, QPoint *point)
{
    const QPointF recorded = numbers(element.attribute(QStringLiteral("mpos"))), inPane = pane->pageRect().topLeft() + recorded;
    POINT along { int(std::lround(inPane.x())), int(std::lround(inPane.y())) };
    if (FAILED(pane->LPtoDP(&along, 1)))
        return fault("_LPtoDP");
    *point = ruler.isHorizontal() ? QPoint(int(along.x), int(recorded.y())) : QPoint(int(recorded.x()), int(along.y));
    return {};
}

/// In pixels of the view, after it was scrolled there.
QString KxVynDgRecordOp::findPoint(KxView *view, const QDomElement &element, QPoint *point)
{
    auto *pane = dynamic_cast<KVPane *>(view->coreView());
    // Without a place in the document the position is a share of the view's size: "0.5,0.25" in a
    // view of 800 by 600 pixels is (400, 150).
    if (!element.hasAttribute(QStringLiteral("mpos")) || !pane) {
        const QPointF part = numbers(element.attribute(QStringLiteral("mposf")));
        *point = { int(part.x() * view->width()), int(part.y() * view->height()) };
        return {};
    }
    const int type = element.attribute(QStringLiteral("mtype")).toInt();
    // Releases and plain moves count as dragging here, too: whatever follows a press is placed
    // relative to it.
    const bool isDragging = type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick;
    const QPointF recorded = numbers(element.attribute(QStringLiteral("mpos")));
    QPointF place = recorded;
    if (element.hasAttribute(QStringLiteral("slideIndex"))) {
        QRectF slide;
        if (!thumbnailRect(pane, element.attribute(QStringLiteral("slideIndex")).toInt(), &slide))
            return fault("getLPFromSorterIndex");
        // The place inside of the thumbnail is a share of its size, so it holds for thumbnails of
        // any size. Without one, the middle is taken.
        const QPointF part = numbers(element.attribute(QStringLiteral("slidePart"), QStringLiteral("0.5,0.5")));
        place = slide.topLeft() + QPointF(part.x() * slide.width(), part.y() * slide.height());
    } else if (isDragging) {
        // The distance from the press counts, not the recorded place. Pressed at 1000 then and at
        // 1300 now, a move recorded at 1500 goes to 1800.
        place = m_pressed + recorded - m_pressedThen; // what is dragged may take its layer along
    } else if (element.hasAttribute(QStringLiteral("muilpos"))) {
        bool isMissing = false;
        AbstractLayerControl *control = _findLayerControl(pane, element, &isMissing);
        // A missing layer is a fault and is tried again, as it may still appear. No control
        // without that flag leaves the recorded place in force.
        if (isMissing)
            return fault("_LPtoDP");
        if (control)
            place = control->mapPt2DestLayer(pane->documentControl(), pointIn(control, element));
    }
    // Kept in pairs, the place found now and the one recorded, for the moves and the release that
    // follow.
    if (!isDragging) {
        m_pressed = place;
        m_pressedThen = recorded;
    }
    QRect seen;
    const QPoint wanted = place.toPoint();
    pane->GetViewRect(&seen);
    // Scrolling under a pressed button would be a drag, except in lists of slides: they scroll by themselves then.
    if ((!isDragging || element.hasAttribute(QStringLiteral("slideIndex"))) && !seen.contains(wanted)) {
        constexpr int Around = 200; // twips
        // Asks for some room around the point, so that it doesn't end up right at the edge: for x
        // = 5000 that is 4800 to 5200.
        pane->agent()->ScrollToRect(QRect(wanted, QSize(1, 1)).adjusted(-Around, -Around, Around, Around));
        pane->GetViewRect(&seen);
        // The pane can't be scrolled to each place, or not yet. A click outside of what is seen
        // would hit something else, so this is a fault.
        if (!seen.contains(wanted))
            return fault("setViewPort");
    }
    // Done after the scrolling, because the pixel of a place depends on it.
    POINT device { wanted.x(), wanted.y() };
    if (FAILED(pane->LPtoDP(&device, 1)))
        return fault("_LPtoDP");
    *point = { int(device.x), int(device.y) };
    return {};
}

QString KxVynDgRecordOp::_replayMouse(const QDomElement &element)
{
    const QDomElement place = element.firstChildElement(QStringLiteral("view"));
    QWidget *target = findTarget(place.attribute(QStringLiteral("viewName")));
    if (!target)
        return tr("there is no view “%1”").arg(place.attribute(QStringLiteral("viewName")));
    const auto type = QEvent::Type(element.attribute(QStringLiteral("mtype")).toInt());
    // A press soon after a double click would pass for the third click of a row. Unless the
    // recording had one there, the fault makes replay() come back until enough real time has gone
    // by.
    if (type == QEvent::MouseButtonPress && isThirdClick() && !element.hasAttribute(QStringLiteral("third")))
        return fault("waiting"); // until it can't be taken for one
    KxView *view = viewOf(target);
    auto *pane = dynamic_cast<KVPane *>(view->coreView());
    // The host's zoom goes before the view's own. With neither attribute this is 0, and the zoom
    // stays as it is.
    const float zoom = place.attribute(QStringLiteral("hostViewZoom"), place.attribute(QStringLiteral("viewZoom"))).toFloat();
    float now = 0;
    // Before the point is looked for, because pixels depend on the zoom. Just for a single press:
    // a change in the middle of a drag or a double click would move things under the pointer.
    if (pane && zoom > 0 && type == QEvent::MouseButtonPress && SUCCEEDED(pane->GetZoom(&now)) && !qFuzzyCompare(now, zoom))
        pane->SetZoom(zoom);
    QPoint point;
    const auto *ruler = qobject_cast<KxVynRuler *>(target);
    const QString problem = ruler && pane ? findPointOnRuler(*ruler, pane, element, &point) : findPoint(view, element, &point);
    if (!problem.isEmpty())
        return problem;
    // Chosen in the corner, in a menu that nobody records.
    if (ruler && element.hasAttribute(QStringLiteral("tabKind")))
        KxVynRuler::setNewTabKind(element.attribute(QStringLiteral("tabKind")).toInt());
    // The system tells double clicks by the time between presses.
    constexpr int Apart = 1000, Together = 10;
    // Qt makes the double click itself out of two quick presses, so the second one is sent as a
    // press. A press at 1000 is followed by its release at 1010, the second press at 1020 and the
    // release at 1030; the next single press comes a full second later.
    const bool isSecond = type == QEvent::MouseButtonDblClick;
    // This watch runs in real time, unlike m_time, which is merely pretended.
    if (isSecond)
        m_sinceDoubleClick.start();
    if (type == QEvent::MouseButtonPress)
        view->activateWindow(); // as desktops do
    m_time += type == QEvent::MouseButtonPress ? Apart : Together;
    // The event goes to the native window, so the point in the view or ruler has to be told in the
    // window's coordinates and the screen's.
    qt_handleMouseEvent(view->window()->windowHandle(), target->mapTo(view->window(), point), target->mapToGlobal(point),
        Qt::MouseButtons(element.attribute(QStringLiteral("mbuttons")).toInt()), Qt::MouseButton(element.attribute(QStringLiteral("mbutton")).toInt()),
        isSecond ? QEvent::MouseButtonPress : type, Qt::KeyboardModifiers(element.attribute(QStringLiteral("mmodifiers")).toInt()), m_time);
    return {};
}

QString KxVynDgRecordOp::replayKey(const QDomElement &element)
{
    // Keys carry no place of their own: they go to the window that holds the focus. If none does,
    // the fault leaves time for a window to become active.
    QWidget *focus = QApplication::focusWidget();
    QWindow *window = focus ? focus->window()->windowHandle() : nullptr;
    if (!window)
        return tr("nobody listens to keys");
    const int code = element.attribute(QStringLiteral("code")).toInt();
    const auto modifiers = Qt::KeyboardModifiers(element.attribute(QStringLiteral("mmodifiers")).toInt());
    const QString text = element.attribute(QStringLiteral("text"));
    // One recorded key stands for both the press and the release.
    for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease })
        qt_handleKeyEvent(window, type, code, modifiers, text);
    return {};
}

QString KxVynDgRecordOp::replayCommand(const QDomElement &element)
{
    closePopups(); // they stay while their command runs from here
    const QString name = element.attribute(QStringLiteral("name"));
    for (const CommandInfo &command : allCommands()) {
        if (name != QLatin1String(command.name))
            continue;
        // Text goes before a number. With neither attribute the value is invalid, and the command
        // gets a null pointer instead of an empty value.
        const QVariant value = element.hasAttribute(QStringLiteral("text")) ? QVariant(element.attribute(QStringLiteral("text")))
            : element.hasAttribute(QStringLiteral("value"))                 ? QVariant(element.attribute(QStringLiteral("value")).toInt())
                                                                            : QVariant();
        CommandValue sent(value);
        const HRESULT hr = runCommand(CommandCall::here(command.id, value.isValid() ? &sent : nullptr));
        // A command that is refused is a fault like the others, so replay() runs it again until it
        // succeeds or the patience ends.
        return SUCCEEDED(hr) ? QString() : tr("“%1” can't run here and now").arg(name);
    }
    return tr("there is no command “%1”").arg(name);
}
