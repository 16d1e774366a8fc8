/*
 * Decides when context tabs belong on the ribbon and when they come to the front. The shape and
 * text tabs answer isCoreVisible() from the selection of the active view, which both get from
 * _getShapeRange(). A request to come forward is kept in a flag until takeVisibleRaise() collects
 * it.
 */
#include "core/app/command/tab_command.h"

#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/view.h"

KRbTabCommand::KRbTabCommand(QObject *host, QObject *parent)
    : KListCommand(host, parent)
{
}

KContextCategoryCommand::KContextCategoryCommand(QObject *host, QObject *parent)
    : KRbTabCommand(host, parent)
{
    setVisible(false);
}

KxContextCategory::KxContextCategory(QObject *host, QObject *parent)
    : KContextCategoryCommand(host, parent)
{
}

void KxContextCategory::setVisibleRaise(bool on)
{
    // A visible tab announces a new request at once. A hidden one just keeps the flag for when it
    // appears.
    if (!std::exchange(m_raise, on) && on && isVisible())
        Q_EMIT changed();
}

void KxContextCategory::raiseFor(const void *object)
{
    // For the calls A, A, null, A the tab is raised by the first and the last: the repeat is
    // ignored, and null withdraws the request and forgets A.
    if (std::exchange(m_raisedFor, object) != object)
        setVisibleRaise(object);
}

IKView *KxContextCategory::_getCoreView(QObject *host)
{
    const KxMainWindow *window = KxApplication::findRelativeMainWindowX(host);
    return window ? window->getActiveCoreView() : nullptr;
}

KxShapeToolContext::KxShapeToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Shape"));
}

KxTextToolContext::KxTextToolContext(QObject *host, QObject *parent)
    : KxShapeToolContext(host, parent)
{
    setContextName(QStringLiteral("Text"));
}

bool KxContextCategory::_getShapeRange(QObject *host, IKShapeRange **range)
{
    IKApplication *application = KxApplication::coreApplication();
    IKShapeRange *selected = application ? selectedShapes(application->activeView()) : nullptr;
    // The caller gets a reference of its own. On false, *range is null and there is nothing to
    // release.
    if (selected)
        selected->AddRef();
    *range = selected;
    return selected;
}

bool KxShapeToolContext::isCoreVisible()
{
    IKShapeRange *range = nullptr;
    if (!_getShapeRange(host(), &range))
        return false;
    // Starts at 0, so the tab stays hidden if the call fails without setting it.
    LONG count = 0;
    range->GetShapeCount(&count);
    range->Release();
    return count > 0;
}

bool KxTextToolContext::isCoreVisible()
{
    // Something selected holds text.
    IKShapeRange *range = nullptr;
    if (!_getShapeRange(host(), &range))
        return false;
    QList<drawing::AbstractShape *> shapes;
    _gatherShapes(range, GatherAsSelected, shapes);
    range->Release();
    return holdText(shapes);
}
