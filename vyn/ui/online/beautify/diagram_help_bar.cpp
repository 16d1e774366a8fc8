#include "vyn/ui/online/beautify/diagram_help_bar.h"

#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/units/diagram_filter.h"

#include <QApplication>
#include <QDomDocument>
#include <QFile>

IBeautifyDiagramFilter *activeDiagramFilter()
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *drawing = view ? view->GetShownShapeTreeControl() : nullptr;
    return drawing ? diagramFilterOf(drawing) : nullptr;
}

KxDiagramQuickHelpBarContainer::KxDiagramQuickHelpBarContainer(KCommand *command, QWidget *window)
    : KxQuickHelpBarContainer(window)
    , m_type(command->property("type").toString())
{
    setType(DiagramBar);
    if (auto *tools = qobject_cast<KAbstractListCommand *>(command))
        setContentWidget(new KQuickHelpBarWidget(tools, this));
    beautify::registeredModelTypes().insert(m_type);
}

bool KxDiagramQuickHelpBarContainer::needHidding(IKShapeRange *)
{
    IBeautifyDiagramFilter *filter = activeDiagramFilter();
    return !m_content || !filter || QApplication::mouseButtons() != Qt::NoButton || QApplication::activeModalWidget()
        || beautify::firstModelType(filter->unitShapes()) != m_type;
}

void KxDiagramQuickHelpBarContainer::updateHelpBar()
{
    if (needHidding(nullptr))
        return hideContainer();
    IBeautifyDiagramFilter *filter = activeDiagramFilter();
    const beautify::ShapeList shapes = filter->unitShapes();
    drawing::ShapeVisual *visual = getShapeVisual(beautify::topmostShape(shapes.front()));
    if (!visual)
        return hideContainer();
    const QRectF frame = visual->calcTransFromCurrent2Layer().inverted().mapRect(filter->frameRect(shapes));
    const QRect place = mapToGlobalOnLayer(visual, frame.toAlignedRect()), port = getViewPortRect();
    m_content->setShapeRect(place);
    m_content->updateSubCommands();
    const QRect bar = adjustBarRect(getBarRect(place), 0, place, port);
    if (m_content->isEmpty() || !isBarRectSuitable(bar, place, port, port))
        return hideContainer();
    move(parentWidget()->mapFromGlobal(bar.topLeft()));
    show();
    raise();
}

void createDiagramBars(KxMainWindow *window)
{
    const QString folder = zpluginconfig::getPluginPath(QStringLiteral("zaivyn"));
    QFile file(folder + QLatin1String("/mui/zuip/QuickHelpBar.zuip"));
    QDomDocument description;
    if (folder.isEmpty() || !window->commands() || !file.open(QFile::ReadOnly) || !description.setContent(&file))
        return;
    for (QDomElement bar = description.documentElement().firstChildElement(); !bar.isNull(); bar = bar.nextSiblingElement()) {
        KCommand *command = window->commands()->parseCommand(bar, KCommandParserContext(window->commands()));
        if (command && !command->property("type").toString().isEmpty())
            new KxDiagramQuickHelpBarContainer(command, window);
    }
}
