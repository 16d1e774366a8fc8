#include "vyn/ui/online/beautify/diagram_help_bar.h"

#include "core/app/command/commands.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/units/diagram_filter.h"

#include <QDomDocument>
#include <QFile>

IBeautifyDiagramFilter *activeDiagramFilter()
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *drawing = view ? view->GetShownShapeTreeControl() : nullptr;
    return drawing ? getVirtualDiagramFilter(drawing) : nullptr;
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
    // Parts of other kinds have tools of their own once they are selected.
    static const QSet<QString> alwaysAtHand { QStringLiteral("normal"), QStringLiteral("stripeEnum"), QStringLiteral("timeline"), QStringLiteral("smartTable") };
    IBeautifyDiagramFilter *filter = activeDiagramFilter();
    if (filter && !alwaysAtHand.contains(m_type) && filter->selectionInUnit())
        return true;
    return !m_content || !filter || isBusy() || beautify::firstModelType(filter->unitShapes()) != m_type;
}

void KxDiagramQuickHelpBarContainer::updateHelpBar()
{
    IBeautifyDiagramFilter *filter = activeDiagramFilter();
    // An add-on works on the unit, perhaps in a dialog of its own: its tools stay as they are.
    if (filter && filter->keepActive())
        return;
    if (needHidding(nullptr))
        return hideContainer();
    const beautify::ShapeList shapes = filter->unitShapes();
    drawing::ShapeVisual *visual = getShapeVisual(beautify::topmostShape(shapes.front()));
    if (!visual)
        return hideContainer();
    const QRectF frame = visual->calcTransFromCurrent2Layer().inverted().mapRect(filter->frameRect(shapes));
    const QRect place = mapToGlobalOnLayer(visual, frame.toAlignedRect()), port = getViewPortRect();
    const KAbstractListCommand *tools = m_content->command();
    for (int i = 0; i < tools->count(); ++i) {
        tools->subCommand(i)->setProperty("diagramID", filter->unitName());
        tools->subCommand(i)->setProperty("modelType", m_type);
    }
    m_content->setShapeRect(place);
    m_content->updateSubCommands();
    const QRect bar = adjustBarRect(getBarRect(place), 0, place, port);
    if (m_content->isEmpty() || !isBarRectSuitable(bar, place, port, port))
        return hideContainer();
    move(parentWidget()->mapFromGlobal(bar.topLeft()));
    show();
    raise();
}

void KxDiagramQuickHelpBarContainer::tellTools(const char *slot)
{
    const KAbstractListCommand *tools = m_content ? m_content->command() : nullptr;
    for (int i = 0; tools && i < tools->count(); ++i) {
        if (tools->subCommand(i)->metaObject()->indexOfMethod((QByteArray(slot) + "()").constData()) >= 0)
            QMetaObject::invokeMethod(tools->subCommand(i), slot);
    }
}

void KxDiagramQuickHelpBarContainer::showEvent(QShowEvent *event)
{
    tellTools("onShowQhContainer");
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tessal_beautify_display"),
        { { "element_type", "page" }, { "RIR", "tessal_beautify.smartart_edit.0.0[page]" }, { "component", "vyn" }, { "version", ZDcInfoCDetail::getVersion() } });
    KxQuickHelpBarContainer::showEvent(event);
}

void KxDiagramQuickHelpBarContainer::hideEvent(QHideEvent *event)
{
    tellTools("onHideQhContainer");
    KxQuickHelpBarContainer::hideEvent(event);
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
