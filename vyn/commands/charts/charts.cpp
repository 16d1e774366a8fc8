#include "vyn/commands/charts/charts.h"

#include "core/base/com_object.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/msg_handler.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/automation/charts/new_chart.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QGuiApplication>
#include <QTimer>

using namespace chart;

namespace {

charts::Windows s_windows;

class InsertCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const ChartType type = s_windows.askForType ? s_windows.askForType(NoChartType) : ColumnClustered;
        const HRESULT hr = type ? charts::insert(type) : HRESULT(S_FALSE);
        // The examples are there to be typed over.
        if (hr == S_OK && s_windows.editData && charts::canChange())
            s_windows.editData(charts::active()->chart());
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        IKVynView *view = selection::view();
        item->setEnabled(selection::slide() && !isActiveDocumentReadOnly() && view->GetKind() != SorterView);
        return S_OK;
    }
};

class ChartCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        if (!charts::canChange())
            return E_FAIL;
        KCTChartLayer *chart = charts::active()->chart();
        if (id == CmdChangeChartType) {
            const ChartType type = s_windows.askForType ? s_windows.askForType(typeOf(chart->shown())) : NoChartType;
            static const NamedText name { "zav_chart", "Change Chart Type", "ChartChangeType" };
            if (type)
                charts::change(name, [type](Node &root) { changeType(root, type); });
            return type ? S_OK : S_FALSE;
        }
        if (id == CmdSwitchRowCol) {
            static const NamedText name { "zav_chart", "Switch Row/Column", "ChartSwitchRowCol" };
            charts::changeData(chart, name, [](Node &root, Workbook &book) { switchRowsAndColumns(root, book); });
            return S_OK;
        }
        return charts::editData() ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(charts::canChange());
        return S_OK;
    }
};

void open()
{
    // A dialog would keep the release from the pane, which went on dragging afterwards.
    if (QGuiApplication::mouseButtons() != Qt::NoButton) {
        QTimer::singleShot(20, qApp, open);
        return;
    }
    if (!charts::canChange() || charts::active()->editText(charts::element()))
        return;
    constexpr ULONG FormatObject = 41104;
    if (KVDocumentWindow *window = activeDocumentWindow())
        window->runCommand(FormatObject);
}

class ChartOpener : public KFilterUil {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        ZavHitTest hit;
        if (event != MouseDoubleClick || !charts::active())
            return NotHandled;
        m_layerControl->hitTest(x, y, 0, &hit);
        if (hit.kind != HitShape || drawing::shapeOf(static_cast<IKShape *>(hit.object)) != charts::active()->chart()->frame())
            return NotHandled;
        // The pane is done with its event before a dialog covers it.
        QTimer::singleShot(0, qApp, open);
        return S_OK;
    }
};

}

IKMsgHandler *createChartOpener(AbstractLayerControl *shapes)
{
    auto *opener = zbase::KComObject<ChartOpener>::create();
    opener->setLayerControl(shapes);
    return opener;
}

KCTChartLayerControl *charts::active()
{
    IKVynView *view = selection::view();
    return view ? activeChart(view->GetDocumentControl()) : nullptr;
}

bool charts::canChange()
{
    return active() && !isActiveDocumentReadOnly();
}

PartRef charts::element()
{
    KCTChartLayerControl *control = active();
    return control ? control->selectedElement() : PartRef();
}

const Node *charts::shown()
{
    KCTChartLayerControl *control = active();
    return control ? &control->chart()->shown() : nullptr;
}

void charts::change(const NamedText &name, const Edit &edit)
{
    if (!canChange())
        return;
    KTransToolGuard step(selection::transactionTool(), name);
    step.done = SUCCEEDED(active()->chart()->edit([&](Node &root) { return edit(root), S_OK; }));
}

void charts::changeData(KCTChartLayer *chart, const NamedText &name, const DataEdit &edit)
{
    if (isActiveDocumentReadOnly())
        return;
    const std::shared_ptr<const Workbook> known = chart->workbook();
    Workbook book;
    KTransToolGuard step(selection::transactionTool(), name);
    const HRESULT hr = chart->edit([&](Node &root) {
        book = known ? *known : makeWorkbook(root);
        return edit(root, book), S_OK;
    });
    if (SUCCEEDED(hr))
        chart->setWorkbook(book);
    step.done = SUCCEEDED(hr);
}

HRESULT charts::insert(ChartType type)
{
    const auto slide = selection::page();
    if (!slide)
        return S_FALSE;
    static const NamedText name { "vyn_vynuil", "Insert Chart", "VyINSERTCHART" };
    drawing::AbstractShape *frame = nullptr;
    {
        KTransToolGuard step(selection::transactionTool(), name);
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        frame = makeChart(*factory, type);
        step.done = frame != nullptr;
    }
    drawing::ShapeTreeControl *shapes = frame ? drawingForNewObjects() : nullptr;
    if (shapes)
        shapes->shapeSelection()->selectModel(frame, ReplaceSelection);
    return frame ? S_OK : E_FAIL;
}

void charts::setWindows(const Windows &windows)
{
    if (windows.askForType)
        s_windows.askForType = windows.askForType;
    if (windows.editData)
        s_windows.editData = windows.editData;
}

bool charts::editData()
{
    if (!canChange() || !s_windows.editData)
        return false;
    s_windows.editData(active()->chart());
    return true;
}

CommandRows chartCommands()
{
    static InsertCommand insert;
    static ChartCommand other;
    constexpr auto Document = CommandRow::Document;
    CommandRows rows;
    for (const ULONG id : { CmdChart, CmdInsertChart, CmdOnlineChart })
        rows.push_back({ Document, id, { StateEnabled }, &insert });
    for (const ULONG id : { CmdEditChartDataSource, CmdChooseChartDataSource, CmdSelectData, CmdChangeChartType, CmdEditDataSource, CmdSwitchRowCol })
        rows.push_back({ Document, id, { StateEnabled }, &other });
    return rows;
}
