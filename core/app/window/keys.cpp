#include "core/app/window/keys.h"

#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/view.h"

void returnKeys(KxMainWindow *window)
{
    IKView *pane = window->getActiveCoreView();
    const auto control = zbase::queryInterface<IShellBaseCtrl>(pane ? pane->GetPrimaryHost() : nullptr);
    QWidget *view = control ? control->widget() : nullptr;
    // A pane that is shut can't take them; one of a document that is about to come up can.
    const KSubWindow *document = window->currentSubWindow();
    view = view && document && view->isVisibleTo(document) ? view : window->currentView();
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

static bool takesTab(const QWidget *widget)
{
    return widget->isVisible() && widget->isEnabled() && !widget->focusProxy() && (widget->focusPolicy() & Qt::TabFocus);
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
    taker->setFocus(Qt::ShortcutFocusReason);
    return true;
}

bool hasUsableKeys(const KxMainWindow *window)
{
    const QWidget *now = window->focusWidget();
    return now && now->isVisible() && now->isEnabled();
}

bool passKeys(KxMainWindow *window, bool next)
{
    if (!hasUsableKeys(window)) {
        returnKeys(window);
        return true;
    }
    QWidget *now = window->focusWidget();
    const auto step = [next](QWidget *from) { return next ? from->nextInFocusChain() : from->previousInFocusChain(); };
    for (QWidget *widget = step(now); widget != now; widget = step(widget)) {
        if (widget->window() != window || !takesTab(widget) || (window->getMdiArea() && window->getMdiArea()->isAncestorOf(widget)))
            continue;
        widget->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}
