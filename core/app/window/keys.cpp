#include "core/app/window/keys.h"

#include "core/app/application/idle.h"
#include "core/app/command/command.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/view/view.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/view.h"
#include "core/runtime/typing.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QDockWidget>
#include <QInputMethod>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QPlainTextEdit>
#include <QPointer>
#include <QScopedValueRollback>
#include <QScrollArea>

void returnKeys(KxMainWindow *window)
{
    // A frame that comes up on the way, as from a minimised window, asks the same again: it gets them anyway.
    static bool isReturning = false;
    if (isReturning)
        return;
    const QScopedValueRollback<bool> returning(isReturning, true);
    IKView *pane = window->getActiveCoreView();
    const auto control = zbase::queryInterface<IShellBaseCtrl>(pane ? pane->GetPrimaryHost() : nullptr);
    QWidget *view = control ? control->widget() : nullptr;
    const KSubWindow *document = window->currentSubWindow();
    auto *shown = qobject_cast<KxView *>(window->currentView());
    // One of a document that is about to come up can take them. For a pane that is shut the page's own one takes over.
    const bool isShut = view && document && !view->isVisibleTo(document);
    if (isShut && shown && shown->coreView()) // a frame outlives its document for a moment
        shown->coreView()->ActivatePane();
    if (!view || !document || isShut)
        view = window->currentView();
    // Nobody sees what they would do in a document that is rolled up.
    if (auto *frame = document ? qobject_cast<QMdiSubWindow *>(document->parentWidget()) : nullptr; frame && (frame->isMinimized() || frame->isShaded()))
        view = frame;
    if (view)
        view->setFocus(Qt::OtherFocusReason);
    else if (QWidget *focus = window->focusWidget())
        focus->clearFocus();
}

void returnKeys(const QWidget *field)
{
    auto *window = qobject_cast<KxMainWindow *>(field->window());
    if (window && (field == window->headerBar() || window->headerBar()->isAncestorOf(field)))
        returnKeys(window);
}

static bool isTypedInto(const QWidget *field)
{
    if (const auto *text = qobject_cast<const QPlainTextEdit *>(field))
        return text->document()->isModified();
    const auto *line = qobject_cast<const QLineEdit *>(field);
    // Boxes hold the line and its keys.
    if (!line)
        line = field->findChild<QLineEdit *>(QString(), Qt::FindDirectChildrenOnly);
    return line && line->isModified();
}

static void endField()
{
    const QPointer<QWidget> field(QApplication::focusWidget());
    auto *window = qobject_cast<KxMainWindow *>(field ? field->window() : nullptr);
    if (!window || qobject_cast<KxView *>(field) || isPressedIn(field) || isPressedIn(QApplication::activePopupWidget()))
        return;
    QGuiApplication::inputMethod()->commit();
    if (!field)
        return;
    if (!isTypedInto(field)) {
        // Buttons there take no keys: what is typed after a press on one is for the document.
        if (isPressedIn(window->headerBar()))
            returnKeys(field);
        return;
    }
    field->clearFocus();
    // The value's command would come only after the next press has chosen something else.
    QCoreApplication::sendPostedEvents(nullptr, RunCommandEvent);
    if (!field)
        return;
    if (window->headerBar()->isAncestorOf(field))
        returnKeys(window);
    else if (field->isVisible())
        field->setFocus(Qt::OtherFocusReason);
}

/// The one that has the keys, in whatever window.
static const TypingPlace s_field(endField);

bool leavesToDocument(const QWidget *field, QKeyEvent *key)
{
    const bool isField = qobject_cast<const QLineEdit *>(field) || qobject_cast<const QAbstractSpinBox *>(field) || qobject_cast<const QPlainTextEdit *>(field);
    return isField && qobject_cast<KxMainWindow *>(field->window()) && (key->matches(QKeySequence::Undo) || key->matches(QKeySequence::Redo))
        && !isTypedInto(field);
}

static bool takesTab(const QWidget *widget)
{
    return widget->isVisible() && widget->isEnabled() && !widget->focusProxy() && (widget->focusPolicy() & Qt::TabFocus);
}

static void giveKeysTo(QWidget *taker, Qt::FocusReason reason)
{
    taker->setFocus(reason);
    // Below the mouse nothing moves by itself.
    for (QWidget *above = isWorkingByKeys() ? taker->parentWidget() : nullptr; above; above = above->parentWidget()) {
        if (auto *area = qobject_cast<QScrollArea *>(above))
            area->ensureWidgetVisible(taker);
    }
}

bool giveKeys(QWidget *area)
{
    QWidget *taker = area;
    if (area->focusPolicy() == Qt::NoFocus) {
        for (taker = area->nextInFocusChain(); taker != area && !(area->isAncestorOf(taker) && takesTab(taker));)
            taker = taker->nextInFocusChain();
    }
    if (taker->focusPolicy() == Qt::NoFocus)
        return false;
    giveKeysTo(taker, Qt::ShortcutFocusReason);
    return true;
}

static bool s_workingByKeys = false;

bool isWorkingByKeys()
{
    return s_workingByKeys;
}

void noteWorkingByKeys(bool keys)
{
    s_workingByKeys = keys;
}

bool hasUsableKeys(const KxMainWindow *window)
{
    const QWidget *now = window->focusWidget();
    return now && now->isVisible() && now->isEnabled();
}

static QWidget *areaOf(const KxMainWindow *window, const QWidget *widget)
{
    // Whoever uses the mouse there goes on in the document.
    if (window->headerBar()->isAncestorOf(widget))
        return isWorkingByKeys() ? window->headerBar()->subTabBar() : nullptr;
    if (window->statusBar()->isAncestorOf(widget))
        return window->statusBar();
    QWidget *pane = widget->isVisible() ? widget->parentWidget() : nullptr;
    while (pane && !qobject_cast<QDockWidget *>(pane->parentWidget()))
        pane = pane->parentWidget();
    return pane;
}

/// A button that has done all it can leaves the keys in its area: on the slide the next press would change what is selected there.
static bool keepKeysInArea(const KxMainWindow *window)
{
    const QWidget *former = window->focusWidget();
    QWidget *area = former ? areaOf(window, former) : nullptr;
    return area && area->isVisible() && area->isEnabled() && giveKeys(area);
}

template <class Condition> static bool passTo(QWidget *now, bool next, Condition isMeant)
{
    const auto step = [next](QWidget *from) { return next ? from->nextInFocusChain() : from->previousInFocusChain(); };
    for (QWidget *widget = step(now); widget != now; widget = step(widget)) {
        if (!takesTab(widget) || !isMeant(widget))
            continue;
        giveKeysTo(widget, next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}

bool passKeysInside(QWidget *area, bool next)
{
    const QWidget *window = area->window();
    return window->focusWidget() && passTo(window->focusWidget(), next, [area](const QWidget *widget) { return widget != area && area->isAncestorOf(widget); });
}

bool passKeys(KxMainWindow *window, bool next)
{
    if (!hasUsableKeys(window)) {
        if (keepKeysInArea(window))
            return true;
        returnKeys(window);
        return true;
    }
    const QWidget *documents = window->getMdiArea();
    return passTo(window->focusWidget(), next, [=](const QWidget *widget) { return widget->window() == window && !(documents && documents->isAncestorOf(widget)); });
}
