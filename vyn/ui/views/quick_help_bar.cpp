/*
 * Shows tools for a selected table or chart and decides when they must stay away. The kind is read
 * once from the command at construction; needHidding then checks the base class, the selection and
 * a running show before it looks at the shape.
 */
#include "vyn/ui/views/quick_help_bar.h"

#include "core/app/command/command.h"
#include "core/drawing/shape.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/commands/dispatch/selection.h"

KxVynQuickHelpBarContainer::KxVynQuickHelpBarContainer(KCommand *bar, QWidget *window)
    : KxQuickHelpBarContainer(window)
    , m_forCharts(bar->property("objects").toString() == QLatin1String("chart"))
{
    setObjectName(QStringLiteral("KxVynQuickHelpBarContainer"));
    setType(getType(bar));
    // A command that is no list leaves the container without content.
    if (auto *tools = qobject_cast<KAbstractListCommand *>(bar))
        setContentWidget(new KQuickHelpBarWidget(tools, this));
}

bool KxVynQuickHelpBarContainer::needHidding(IKShapeRange *range)
{
    if (KxQuickHelpBarContainer::needHidding(range) || !selection::mayChange())
        return true;
    const KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const drawing::AbstractShape *shape = selection::singleShape();
    // Nobody edits beside a running show.
    const bool isShown = presentation && presentation->showWindows() && presentation->showWindows()->GetCount();
    // The test for a missing shape must come before its kind is asked for.
    return isShown || !shape || !(m_forCharts ? shape->hasChart() : shape->hasTable());
}
