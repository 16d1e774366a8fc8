/*
 * Carries out the chart commands: inserting a chart, changing its type or data, adding to or
 * formatting the selected element, and reacting to double clicks and typing on a chart. Handlers
 * first ask canChange() or a check built on it, then edit the active chart's node tree inside a
 * named change. active() is asked anew at each step, since a command or a dialog can change which
 * chart that is. The dialogs themselves come from outside through setWindows and are kept in
 * s_windows.
 */
#include "vyn/commands/charts/charts.h"

#include "core/app/dialog/message_box.h"
#include "core/base/com_object.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_template.h"
#include "core/chart/chart_view.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/document.h"
#include "core/layer/input.h"
#include "core/layer/msg_handler.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/charts/chart_series.h"
#include "vyn/automation/charts/new_chart.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/change_in.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QApplication>
#include <QFileInfo>
#include <QTimer>
#include <QUrl>

using namespace chart;

namespace {

// Any of these may be unset: the type then falls back to ColumnClustered, the template name to an
// empty path that stops the saving, and charts::editData() returns false.
charts::Windows s_windows;

const NamedText kChangeType { "Change Chart Type" };

/// choose: HRESULT (const charts::Choice &). Asks again when a template is no good.
template <class Use> HRESULT withChoice(ChartType now, const charts::Outcome &outcome, Use &&use)
{
    for (;;) {
        const charts::Choice choice = s_windows.askForType ? s_windows.askForType(now, outcome) : charts::Choice { ColumnClustered, {} };
        // An empty choice is S_FALSE, which counts as success and so ends the loop, as does a
        // failure without a template. Only a refused template file brings the message and another
        // round.
        const HRESULT hr = choice.isNone() ? S_FALSE : use(choice);
        if (SUCCEEDED(hr) || choice.templateFile.isEmpty())
            return hr;
        static const NamedText refused {
            "This template can't be applied.It's either damaged or won't work for the selected chart.Please try recreating it." };
        zMessageBox(nullptr, refused.text(), QString(), BoxInformation);
    }
}

/// The examples are there to be typed over.
HRESULT typeOver(HRESULT inserted)
{
    // S_FALSE is a success too but has inserted nothing, so only S_OK opens the data.
    if (inserted == S_OK)
        charts::editData();
    return inserted;
}

class KCommand_InsertChart final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // There is no chart yet, so there is neither a current type nor an outcome to show.
    HRESULT run(const CommandCall &) override { return typeOver(withChoice(NoChartType, {}, charts::insert)); }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

/// A selected series alone becomes a line among columns.
HRESULT changeTypeOf(KCTChartLayer *chart)
{
    // A marker stands for its series here. Any other part gives -1, for no series.
    const PartRef part = charts::element();
    const int index = part.part == Part::Series || part.part == Part::Marker ? part.series : -1;
    const Node *series = findSeries(chart->shown(), index);
    const ChartType now = series ? typeOfGroup(*groupOf(chart->shown(), series)) : typeOf(chart->shown());
    // Looks the series up again in the root it is given, because that may be a copy, to which the
    // node found in shown() doesn't belong. A Combination, or a root without that series, is
    // changed as a whole. A single series keeps to the first or second axes, wherever it was.
    const auto change = [index](Node &root, ChartType type) {
        const Node *own = familyOf(type) == Combination ? nullptr : findSeries(root, index);
        if (own)
            changeSeriesType(root, index, type, isOnSecondAxes(root, groupOf(root, own)));
        else
            changeType(root, type);
        return S_OK;
    };
    // Works on a clone, so that a type or template can be tried out while the chart itself stays
    // as it is.
    const auto outcome = [&](ChartType type, const Node *looks) {
        std::unique_ptr<Node> root = chart->shown().clone();
        looks ? applyTemplate(*root, *looks) : void(change(*root, type));
        return root;
    };
    return withChoice(now, outcome, [&](const charts::Choice &choice) {
        // The change begins only after the choice is made, so the dialog isn't waiting in the
        // middle of an undo step.
        return selection::change(kChangeType, [&] {
            return choice.templateFile.isEmpty() ? chart->edit([&](Node &root) { return change(root, choice.type); })
                                                 : applyTemplate(*chart, choice.templateFile);
        });
    });
}

class ChartCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Has to come first: active() is dereferenced below without a test, and isUsable() is true
        // only with an active chart.
        if (!isUsable(call.id))
            return E_FAIL;
        KCTChartLayer *chart = charts::active()->chart();
        if (call.id == CmdChangeChartType)
            return changeTypeOf(chart);
        if (call.id == CmdSwitchRowCol) {
            charts::changeData(chart, "Switch Row/Column", [](Node &root, Workbook &book) { switchRowsAndColumns(root, book); });
            return S_OK;
        }
        if (call.id == CmdSaveAsChartTemplate) {
            const QString path = s_windows.askForTemplateName ? s_windows.askForTemplateName() : QString();
            return path.isEmpty() ? S_FALSE : saveTemplate(*chart, path);
        }
        // The ids that weren't picked out above open the data.
        return charts::editData() ? S_OK : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(isUsable(call.id)); }
    /// A linked workbook can't be turned: one of the chart's own would take its place.
    static bool isUsable(ULONG id) { return charts::canChange() && (id != CmdSwitchRowCol || charts::withCells()); }
};

/// What the menu of a selected element offers.
struct ElementCommand {
    ULONG id;
    std::vector<Part> parts; ///< that it is shown for; none: any
    NamedText name; ///< of the undo step
    void (*apply)(Node &root, const PartRef &selected); ///< null: the format pane opens
    const char *made = nullptr; ///< what the series gets: not all kinds of charts have it
};

void addLines(Node &root, const PartRef &selected, const char *name)
{
    // Without such an axis in the chart nothing is added.
    if (Node *axis = findAxis(root, selected.axis))
        setGridlinesShown(*axis, name, true);
}

const std::vector<ElementCommand> &elementCommands()
{
    // CmdFormatChartElement has to stay last, since find() falls back to the last entry.
    static const std::vector<ElementCommand> commands = {
        { CmdChartDelete, {}, "Delete", [](Node &root, const PartRef &selected) { removeElement(root, selected); } },
        { CmdDeleteSeries, { Part::Series }, "Delete Series",
            [](Node &root, const PartRef &selected) { removeElement(root, { Part::Series, selected.series }); } },
        { CmdAddDataLabel, { Part::Series }, "Add Data Labels",
            [](Node &root, const PartRef &selected) { applyElement(root, 201, selected); }, "c:dLbls" },
        { CmdAddTrendline, { Part::Series }, "Add Trendline",
            [](Node &root, const PartRef &selected) { addTrendline(root, selected.series, "linear"); }, "c:trendline" },
        { CmdAddMajorGridLine, { Part::Axis }, "Add Major Gridlines",
            [](Node &root, const PartRef &selected) { addLines(root, selected, "c:majorGridlines"); } },
        { CmdAddMinorGridLine, { Part::Axis }, "Add Minor Gridlines",
            [](Node &root, const PartRef &selected) { addLines(root, selected, "c:minorGridlines"); } },
        { CmdFormatSeries, { Part::Series }, {}, nullptr },
        { CmdFormatAxis, { Part::Axis }, {}, nullptr },
        { CmdFormatDataLabel, { Part::Labels }, {}, nullptr },
        { CmdFormatTrendline, { Part::Trendline }, {}, nullptr },
        { CmdFormatMajorGridLine, { Part::Gridlines }, {}, nullptr },
        { CmdFormatMinorGridLine, { Part::MinorGridlines }, {}, nullptr },
        { CmdFormatChartElement, {}, {}, nullptr },
    };
    return commands;
}

void showFormats()
{
    constexpr ULONG FormatObject = CmdFormatObject;
    if (KVDocumentWindow *window = getActiveDocumentWindow())
        window->runCommand(FormatObject);
}

class ElementHandler final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const ElementCommand &command = find(call.id);
        if (!fits(command))
            return E_FAIL;
        // fits() has just made sure of an active chart; without one charts::change would do
        // nothing, and S_OK would be returned all the same.
        if (command.apply)
            charts::change(command.name, [&](Node &root) { command.apply(root, charts::element()); });
        else
            showFormats();
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // A command that doesn't fit is hidden as well as disabled, so the menu lists only what
        // suits the element.
        item.setEnabled(fits(find(call.id)));
        item.setVisible(fits(find(call.id)));
    }
    static const ElementCommand &find(ULONG id)
    {
        const auto &all = elementCommands();
        // The search ends before the last entry, so an id that isn't found yields that entry and
        // the result can be dereferenced even then.
        return *std::find_if(all.begin(), all.end() - 1, [id](const ElementCommand &command) { return command.id == id; });
    }
    static bool fits(const ElementCommand &command)
    {
        if (!charts::canChange())
            return false;
        const PartRef selected = charts::element();
        // Without made, or when no series is found, there is no group to ask, and the part alone
        // decides.
        const Node *series = command.made ? findSeries(*charts::shown(), selected.series) : nullptr;
        if (series && !allowsInSeries(groupOf(*charts::shown(), series)->name(), command.made))
            return false;
        // An empty list admits any part, but something has to be selected.
        return selected.part != Part::None && (command.parts.empty() || std::find(command.parts.begin(), command.parts.end(), selected.part) != command.parts.end());
    }
};

void open()
{
    // A dialog would keep the release from the pane, which went on dragging afterwards.
    if (QGuiApplication::mouseButtons() != Qt::NoButton) {
        // Tries again every 20 ms until the buttons are up.
        QTimer::singleShot(20, qApp, open);
        return;
    }
    // Asked anew, because this runs from a timer and the chart may no longer be active by then.
    // When editText() takes the element, the format pane stays out of it.
    if (!charts::canChange() || charts::active()->editText(charts::element()))
        return;
    showFormats();
}

class ChartOpener : public KFilterUil {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        ZavHitTest hit;
        if (event != MouseDoubleClick || !charts::active())
            return NotHandled;
        m_layerControl->hitTest(x, y, 0, &hit);
        // The kind is tested before the cast, because hit.object is taken for a shape only then.
        // Double clicks on anything but the active chart's frame are left to others.
        if (hit.kind != HitShape || drawing::shapeOf(static_cast<IKShape *>(hit.object)) != charts::active()->chart()->frame())
            return NotHandled;
        // The pane is done with its event before a dialog covers it.
        QTimer::singleShot(0, qApp, open);
        return S_OK;
    }
    /// Typing replaces the selected title or label, as in a shape.
    HRESULT OnWideChar(ULONG character) override
    {
        constexpr ULONG Delete = 0x7F;
        // editText() stands last because it begins the editing, which a character refused by an
        // earlier test must not do. Control characters such as backspace (8) lie below the space
        // and are left alone, like Delete.
        if (character < ' ' || character == Delete || selection::editedText() || !charts::canChange()
            || charts::element().part == Part::None || !charts::active()->editText(charts::element()))
            return NotHandled;
        // The character that began the editing is passed on, so that it isn't lost.
        return m_layerControl->onWideChar(character);
    }
};

}

IKMsgHandler *createChartOpener(AbstractLayerControl *shapes)
{
    auto *opener = zbase::KComObject<ChartOpener>::create();
    // Both handlers of the opener use the layer control, so it has to be set before the opener is
    // handed out.
    opener->setLayerControl(shapes);
    return opener;
}

KCTChartLayerControl *charts::active()
{
    IKVynView *view = selection::view();
    // Null without a view as well as without an active chart in it, so callers need only one test.
    return view ? activeChart(view->GetDocumentControl()) : nullptr;
}

bool charts::canChange()
{
    return active() && selection::mayChange();
}

KCTChartLayer *charts::withCells()
{
    KCTChartLayer *chart = canChange() ? active()->chart() : nullptr;
    // A linked chart counts only if it holds a workbook too. One with neither link nor workbook
    // also counts, since changeData can make a workbook from its nodes.
    return chart && (chart->hasWorkbook() || chart->linkedFile().isEmpty()) ? chart : nullptr;
}

PartRef charts::element()
{
    KCTChartLayerControl *control = active();
    // The empty PartRef lets callers look at the part without testing for a chart first.
    return control ? control->selectedElement() : PartRef();
}

const Node *charts::shown()
{
    KCTChartLayerControl *control = active();
    // Points into the chart and is no copy, so it is for reading at once, not for keeping across
    // an edit.
    return control ? &control->chart()->shown() : nullptr;
}

void charts::change(const NamedText &name, const Edit &edit)
{
    // edit returns nothing, so the comma supplies the S_OK that the chart's edit() wants; an Edit
    // therefore can't report a failure.
    if (active())
        selection::change(name, [&] { return active()->chart()->edit([&](Node &root) { return edit(root), S_OK; }); });
}

void charts::recolor(const NamedText &name, int palette, const Edit &edit)
{
    if (!active())
        return;
    selection::change(name, [&] {
        KCTChartLayer *chart = active()->chart();
        // Palette and edit share one undo step. The edit is left out when the palette fails or
        // when none was given.
        const HRESULT hr = chart->setPalette(palette);
        return FAILED(hr) || !edit ? hr : chart->edit([&](Node &root) { return edit(root), S_OK; });
    });
}

IKTextTransactionTool *charts::historyOf(const KCTChartLayer *chart)
{
    IKDocument *document = documentOf(chart);
    return document ? document->GetTextTransactionTool() : nullptr;
}

void charts::changeData(KCTChartLayer *chart, const NamedText &name, const DataEdit &edit)
{
    // The known workbook is shared and const, so the edit gets a copy. A chart without one has it
    // made from its nodes, which is why the copy is filled inside edit(), where root is at hand.
    const std::shared_ptr<const Workbook> known = chart->workbook();
    changeIn(chart, name, [&] {
        Workbook book;
        const HRESULT hr = chart->edit([&](Node &root) {
            book = known ? *known : makeWorkbook(root);
            return edit(root, book), S_OK;
        });
        // The chart takes the new workbook only once its nodes are changed, so a failed edit
        // doesn't replace the old one.
        if (SUCCEEDED(hr))
            chart->setWorkbook(book);
        return hr;
    });
}

HRESULT charts::insert(const Choice &choice)
{
    const auto slide = selection::page();
    if (!slide)
        return S_FALSE;
    drawing::AbstractShape *frame = nullptr;
    const HRESULT hr = selection::change("Insert Chart", [&] {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        // A type of 0 becomes ColumnClustered, so that a template has a chart to be applied to.
        frame = makeChart(*factory, choice.type ? choice.type : ColumnClustered);
        // A template that fails makes the whole insertion E_FAIL, which is what lets withChoice
        // ask again.
        return frame && (choice.templateFile.isEmpty() || SUCCEEDED(applyTemplate(*chartOf(frame), choice.templateFile))) ? S_OK : E_FAIL;
    });
    if (FAILED(hr))
        return hr;
    makeRoomFor(frame);
    // typeOver goes on with the active chart, so the new frame is selected before this returns.
    if (drawing::ShapeTreeControl *shapes = drawingForNewObjects())
        shapes->shapeSelection()->selectModel(frame, ReplaceSelection);
    return S_OK;
}

HRESULT charts::applyChartType(ChartType type)
{
    // With no chart to change, the type is used for a new one. An existing chart changes as a
    // whole here, even while a single series is selected, unlike in changeTypeOf.
    if (!canChange())
        return typeOver(insert({ type, {} }));
    change(kChangeType, [type](Node &root) { changeType(root, type); });
    return S_OK;
}

void charts::setWindows(const Windows &windows)
{
    // Empty members are passed over, so callers can each bring only their own window; one that is
    // set can't be cleared this way.
    if (windows.askForType)
        s_windows.askForType = windows.askForType;
    if (windows.askForTemplateName)
        s_windows.askForTemplateName = windows.askForTemplateName;
    if (windows.editData)
        s_windows.editData = windows.editData;
}

bool charts::editData()
{
    if (!canChange() || !s_windows.editData)
        return false;
    // A workbook of its own is changed where it lies; the chart follows when its link is updated.
    if (!withCells()) {
        static const NamedText missing { "The linked file is not available." },
            locked { "To Insert a Chart,you must first close any open dialog boxes or cancel editing mode in Qiv Spreadsheets." };
        const QString linked = links::fileOf(KVApplication::getInstance()->activePresentation(), active()->chart()->linkedFile()), path = links::pathOfFile(linked);
        const QFileInfo file(linked);
        // Where pathOfFile() gives something other than the name itself, the disk isn't consulted
        // and the link is opened directly. A plain file has to exist and be writable first.
        if (linked != path || (file.isFile() && file.isWritable()))
            return Gate::open(Asker::of(KVApplication::getInstance()->activePresentation()), path) == Gate::Opened;
        static const NamedText offer { "Edit the numbers that the presentation holds instead? The link to the file ends then." }, step { "Break EditLinks Source" };
        // A file that exists but can't be written gets only the warning and keeps its link. A
        // missing one leads to the offer to end the link.
        if (file.isFile())
            return zMessageBox(nullptr, locked.text(), QString(), BoxWarning), false;
        if (zMessageBox(nullptr, missing.text() + QLatin1Char('\n') + offer.text(), QString(), BoxYesNo | BoxWarning) != AnswerYes)
            return false;
        const HRESULT hr = selection::change(step, [] { return links::breakLink(Asker::of(KVApplication::getInstance()->activePresentation()), active()->chart()->frame()); });
        // Asked again after the link is broken, since the window below needs a chart that is still
        // active.
        if (FAILED(hr) || !active())
            return false;
    }
    s_windows.editData(withCells());
    return true;
}

static KCommand_InsertChart insert({ "Chart", "InsertChart", "OnlineChart" });
static ChartCommand other({ "EditChartDataSource", "ChooseChartDataSource", "SelectData", "ChangeChartType", "EditDataSource", "SwitchRowCol", "SaveAsChartTemplate" });
// The list is a static inside elementCommands(), so this call builds it if nothing has asked for
// it before.
static ElementHandler elements(elementCommands());
