// A chart as scripts see it, with its areas and its data table.
#include "core/base/files.h"
#include "core/base/units.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_template.h"
#include "core/chart/extensions.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/command_ids.h"
#include "core/markup/package.h"
#include "core/paint/painter_ext.h"
#include "core/paint/vector_file.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/automation/charts/chart_object.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/charts/old_chart_types.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImage>
#include <QPainter>

using namespace chart;
using namespace oldapi;

namespace {

// A shape's place in this list is the number that get_BarShape gives and put_BarShape takes, so
// "box" is 0 and "coneToMax" is 5. Another order would change what the numbers in scripts mean.
const QLatin1String kShapes[] = { QLatin1String("box"), QLatin1String("pyramid"), QLatin1String("pyramidToMax"), QLatin1String("cylinder"),
    QLatin1String("cone"), QLatin1String("coneToMax") };
constexpr ChartWord kBlanks[] = { { "gap", 1 }, { "zero", 2 }, { "span", 3 } };

// The background of the chart as a script object. It has no shape of its own to remove or copy, so
// RemoveChart and Copy look for the shape among its parents, and its four sides are read from and
// written to the chart's frame.
class KVynChartArea : public KChartPart<vynoldapi::ChartArea> {
    CHART_INTERFACES(KVynChartArea, ChartArea)
    HRESULT Delete(VARIANT *) override { return E_ACCESSDENIED; }
    // Climbs from parent to parent until one answers as a Shape, then runs the call on that one
    // and stops. The result is optional and tells whether the call succeeded. When no parent is a
    // Shape it stays untouched and E_ACCESSDENIED comes back.
    template <class Call> HRESULT withFrame(VARIANT *result, Call &&call)
    {
        for (IKCoreObject *parent = GetParent(); parent; parent = parent->GetParent()) {
            if (const auto shape = zbase::queryInterface<vynoldapi::Shape>(parent)) {
                const HRESULT hr = call(*shape);
                if (result)
                    giveVariant(result, SUCCEEDED(hr));
                return hr;
            }
        }
        return E_ACCESSDENIED;
    }
    // Takes the whole shape off the slide, while Delete above refuses, because the area can't go
    // and leave the chart behind.
    HRESULT RemoveChart(VARIANT *result) override { return withFrame(result, [](vynoldapi::Shape &shape) { return shape.Delete(); }); }
    HRESULT Copy(VARIANT *result) override { return withFrame(result, [](vynoldapi::Shape &shape) { return shape.Copy(); }); }
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result); }
    CHART_SHADOW
    // Its place is that of the frame on the slide.
#define FRAME(Name, side)                                                                                              \
    HRESULT get_##Name(double *result) override                                                                        \
    {                                                                                                                  \
        return read(result, [this](const Node &) { return double(sideOf(chart()->frame(), ShapeSide::side)); });       \
    }                                                                                                                  \
    HRESULT put_##Name(double value) override                                                                          \
    {                                                                                                                  \
        return change(#Name, value, [&](Node &, Node &) { return setSide(chart()->frame(), ShapeSide::side, float(value)); }); \
    }
    FRAME(Left, Left)
    FRAME(Top, Top)
    FRAME(Width, Width)
    FRAME(Height, Height)
#undef FRAME
    HRESULT get_RoundedCorners(VARIANT_BOOL *result) override { return readFlag(result, "c:roundedCorners", false); }
    HRESULT put_RoundedCorners(VARIANT_BOOL value) override { return writeFlag("RoundedCorners", "c:roundedCorners", value == VARIANT_TRUE); }
};

// Two boxes matter here: the inner one, which the chart stores, and the outer one, which also
// takes in the axis labels. The Inner members, Width and Height work on the inner box, Left and
// Top on the outer one. Every change of a side goes through place, so the limits are the same for
// them.
class KVynPlotArea : public KChartPart<vynoldapi::PlotArea> {
    CHART_INTERFACES(KVynPlotArea, PlotArea)
    /// With the labels of its axes.
    QRectF outside() const
    {
        // Starts with the stored box and widens it by the box of every text that belongs to an
        // axis. The scene is laid out in twips and places are in points, hence the factor on the
        // way in and the divisions on the way out. Without axis texts the result is the stored
        // box.
        QRectF all = placeOfPart(chart(), part());
        for (const SceneText &text : chart()->scene(placeOfPart(chart(), {}).size() * TwipsPerPoint)->texts) {
            if (text.of.part == Part::Axis)
                all |= QRectF(text.box.topLeft() / TwipsPerPoint, text.box.size() / TwipsPerPoint);
        }
        return all;
    }
    /// change: (QRectF &), without the labels.
    template <class Change> HRESULT place(const char *method, double value, Change &&change)
    {
        // Infinity and NaN are turned away before anything is touched, since the comparisons
        // further down can't bring a NaN back into range.
        return !std::isfinite(value) ? E_INVALIDARG : this->change(method, value, [&](Node &plot, Node &) {
            constexpr double Gap = 1.5; // between the labels and the edge of the chart
            const QRectF before = placeOfPart(chart(), part()), all = outside();
            // How far the labels stick out on each side now. The room for the inner box is the
            // chart less these margins and the gap. With labels from 20 and the box from 40, the
            // left margin is 20 and the room begins at 20 + 1.5 = 21.5, so an InnerLeft of 5 ends
            // up as 21.5.
            const QMarginsF labels(before.left() - all.left(), before.top() - all.top(), all.right() - before.right(), all.bottom() - before.bottom());
            const QRectF room = QRectF(QPointF(), placeOfPart(chart(), {}).size()).marginsRemoved(labels + Gap);
            QRectF inner = before;
            change(inner);
            // An unchanged size means the box was moved, so it's pushed back into the room as it
            // is; if it's too big for the room, the left and top edges win. Otherwise its corner
            // stays and the size is cut at the far edges, never below zero: from 40 in a room that
            // ends at 390, a width of 500 becomes 350.
            if (inner.size() == before.size())
                inner.moveTo(std::max(room.left(), std::min(inner.left(), room.right() - inner.width())),
                    std::max(room.top(), std::min(inner.top(), room.bottom() - inner.height())));
            else
                inner.setSize(inner.size().boundedTo({ room.right() - inner.left(), room.bottom() - inner.top() }).expandedTo({ 0, 0 }));
            return movePart(plot, chart(), part(), inner);
        });
    }
// The getters name KChartPart on purpose. get_Left and get_Top are overridden further down to
// count the labels, and a plain call would reach those and give the outer box.
#define SIDE(Name, setter)                                                                                             \
    HRESULT get_Inner##Name(double *result) override { return KChartPart::get_##Name(result); }                        \
    HRESULT put_Inner##Name(double value) override                                                                     \
    {                                                                                                                  \
        return place("Inner" #Name, value, [=](QRectF &inner) { inner.setter(value); });                               \
    }
    SIDE(Left, moveLeft)
    SIDE(Top, moveTop)
    SIDE(Width, setWidth)
    SIDE(Height, setHeight)
#undef SIDE
    // Sizes are those without labels, but the labels count for where it begins.
    HRESULT put_Width(double value) override { return put_InnerWidth(value); }
    HRESULT put_Height(double value) override { return put_InnerHeight(value); }
    // Scripts see the edge of the labels here, not that of the inner box, which is what
    // get_InnerLeft gives.
    HRESULT get_Left(double *result) override { return read(result, [this](const Node &) { return outside().left(); }); }
    HRESULT get_Top(double *result) override { return read(result, [this](const Node &) { return outside().top(); }); }
    HRESULT put_Left(double value) override
    {
        // The wish is for the outer edge, but the inner box is what gets stored, so it moves by
        // the difference. With the outer edge at 20, the inner one at 40 and a value of 30, it
        // moves by 10 to 50. The labels are taken to keep their width.
        return place("Left", value, [&](QRectF &inner) { inner.translate(value - outside().left(), 0); });
    }
    HRESULT put_Top(double value) override
    {
        return place("Top", value, [&](QRectF &inner) { inner.translate(0, value - outside().top()); });
    }
    HRESULT get_Position(int32_t *result) override
    {
        // A manual layout in the file is the sign of a place chosen by hand; without one the chart
        // arranges the plot area itself.
        return read(result, [](const Node &plot) { return plot.find("c:layout/c:manualLayout") ? int32_t(PlacedByHand) : int32_t(PlacedByItself); });
    }
    HRESULT put_Position(int32_t value) override
    {
        // Any value other than PlacedByHand counts as PlacedByItself, so odd numbers aren't
        // refused but lead back to the automatic place.
        return change("Position", value, [&](Node &plot, Node &) { return placePart(plot, chart(), part(), value == PlacedByHand ? value : int(PlacedByItself)); });
    }
};

class KVynDataTable : public KChartPart<vynoldapi::DataTable> {
    CHART_INTERFACES(KVynDataTable, DataTable)
    CHART_FLAG(ShowLegendKey, "c:showKeys", false)
    CHART_FLAG(HasBorderHorizontal, "c:showHorzBorder", false)
    CHART_FLAG(HasBorderVertical, "c:showVertBorder", false)
    CHART_FLAG(HasBorderOutline, "c:showOutline", false)
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result); }
};

// Leads scripts to the cells behind the chart. get_ChartData makes it with the chart as parent,
// and Activate counts on that when it climbs two steps to reach the shape.
class KVynChartData : public KWholeChartObject<vynoldapi::ChartData> {
    Z_MAP_BEGIN(KVynChartData)
    Z_ITEM(vynoldapi::ChartData)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    const char *apiName() const override { return "ChartData"; }
    /// Scripts call this before they touch the workbook, which is there without a window too.
    HRESULT Activate() override
    {
        constexpr ULONG EditData = CmdEditDataSource;
        if (!element())
            return E_ACCESSDENIED;
        // Each of these steps may end in null, when no presentation or no window is open. That
        // isn't an error here: the workbook can be used all the same, so Activate goes on and
        // returns S_OK.
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        KVDocumentWindows *windows = presentation ? presentation->documentWindows() : nullptr;
        auto *window = windows ? static_cast<KVDocumentWindow *>(windows->activeWindow()) : nullptr;
        // The parent is the chart, and the chart's parent is the shape that holds it.
        const auto shape = GetParent() ? zbase::queryInterface<vynoldapi::Shape>(GetParent()->GetParent()) : nullptr;
        // The command gets nothing but its number, so the shape has to be selected first to be the
        // one it works on. If the selection fails the command isn't run, as it could meet another
        // object.
        if (window && shape && SUCCEEDED(shape->Select(KVariant(true))))
            window->runCommand(EditData);
        return S_OK;
    }
    HRESULT ActivateDataWindow() override { return Activate(); }
    HRESULT get_IsLinked(VARIANT_BOOL *result) override
    {
        // What counts is whether the chart knows the name of a linked file, not whether that file
        // can be found.
        return read(result, [this](const Node &) { return chart()->linkedFile().isEmpty() ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT get_Workbook(vynoldapi::ChartWorkbook **result) override { return chart() ? createChartWorkbook(this, chart(), result) : E_ACCESSDENIED; }
};

/// "Sheet1!A1:B4", or the cells themselves.
Range cellsNamed(const VARIANT &source)
{
    // Both kinds of object can be read through punkVal, since IDispatch derives from IUnknown and
    // the two pointers share their place in the VARIANT. An object that holds no cells is treated
    // like any other value, as text to be parsed.
    const bool isObject = source.vt == VT_UNKNOWN || source.vt == VT_DISPATCH;
    const auto cells = isObject ? zbase::queryInterface<vynoldapi::ChartCells>(source.punkVal) : nullptr;
    zbase::tv_bstr address;
    if (cells)
        cells->get_Address(address.put());
    return Range::parse(cells ? address.toQString() : KVariant(source).toQString());
}

/// The workbook answers for an unknown sheet with its first one, which would be other data than somebody asked for.
bool areThere(const Range &cells, const Workbook &book)
{
    // "sheet1" finds "Sheet1". A range that names no sheet passes too, because the callers send it
    // through withSheet before they use it. An empty range doesn't pass, so unreadable addresses
    // end here.
    return !cells.isEmpty() && (cells.sheet.isEmpty() || book.sheetNames().contains(cells.sheet, Qt::CaseInsensitive));
}

// The chart itself. Its part is the chart area, whose element is the root of the chart's tree, so
// the paths here begin at "c:chart" or at children of the root. Getters mostly go through read,
// changes through change or apiCall. Objects that it hands out get it as their parent, while its
// own parent is expected to be the shape on the slide.
class KVynChart : public KChartPart<vynoldapi::Chart> {
    CHART_INTERFACES(KVynChart, Chart)
    BOOL IsObjectValid() override { return chart() != nullptr; }
    HRESULT get_ChartData(vynoldapi::ChartData **result) override
    {
        return chart() ? createChartObject<KVynChartData>(result, static_cast<IKCoreObject *>(this), chart(), part()) : E_ACCESSDENIED;
    }
    HRESULT CopyPicture(int32_t, int32_t, int32_t) override
    {
        // The three arguments about look and format have no effect; the shape is copied as Copy
        // would do it. Unlike withFrame this asks just the direct parent, which for a chart is the
        // shape.
        const auto shape = zbase::queryInterface<vynoldapi::Shape>(GetParent());
        return shape ? shape->Copy() : E_ACCESSDENIED;
    }
    HRESULT SaveChartTemplate(BSTR fileName) override
    {
        return element() ? saveTemplate(*chart(), templatePath(bstrToQString(fileName))) : E_ACCESSDENIED;
    }
    // Makes the object for a part, provided that the part has an element at present. It uses
    // chart() without a test, so callers have to check element() first, as the three getters of
    // areas do.
    template <class Object, class I> HRESULT give(Part which, I **result)
    {
        return elementOf(chart()->shown(), { which }) ? createChartObject<Object>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { which }) : E_ACCESSDENIED;
    }

    /// With the shape that holds it.
    HRESULT Delete(VARIANT *result) override
    {
        const auto shape = element() && GetParent() ? zbase::queryInterface<vynoldapi::Shape>(GetParent()) : nullptr;
        if (result)
            giveVariant(result, true);
        return shape ? shape->Delete() : E_ACCESSDENIED;
    }
    HRESULT get_HasTitle(VARIANT_BOOL *result) override { return read(result, [](const Node &root) { return root.find("c:chart/c:title") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasTitle(VARIANT_BOOL value) override
    {
        return change("HasTitle", value, [&](Node &, Node &root) {
            // Acts just when the wish differs from what is there. Turning the title on a second
            // time therefore keeps its text, and turning off a missing one does nothing. The null
            // string stands for no title.
            if (bool(root.find("c:chart/c:title")) != bool(value))
                setTitle(*root.make("c:chart"), value ? QString(QLatin1String("")) : QString());
            return S_OK;
        });
    }
    HRESULT get_ChartTitle(ZavChartTitle **result) override
    {
        return element() && element()->find("c:chart/c:title") ? VynChartShapeTreeApiFactory::CreateChartTitle(this, chart(), result) : E_ACCESSDENIED;
    }
    CHART_NUMBER(int32_t, DepthPercent, "c:chart/c:view3D/c:depthPercent", 100, 20, 2000)
    CHART_NUMBER(int32_t, Elevation, "c:chart/c:view3D/c:rotX", 15, -90, 90)
    /// Of the groups that have it.
    HRESULT readOfGroups(int32_t *result, const char *name, const std::function<int32_t(const Node &)> &value) const
    {
        // The first group that may have this setting speaks for the whole chart, with the fallback
        // that the caller's function builds in. A chart without such a group gives 0, not an
        // error.
        return read(result, [&](const Node &root) {
            for (const Node *group : groupsOf(root)) {
                if (allows(root, *group, name))
                    return value(*group);
            }
            return 0;
        });
    }
    HRESULT writeInGroups(const char *method, const char *name, const QString &value)
    {
        // Writes to every group that may have the setting, so that afterwards it doesn't matter
        // which one readOfGroups comes upon first. If there is none the call fails, since the
        // value would have no place to go.
        return change(method, [&](Node &, Node &root) {
            bool isDone = false;
            for (Node *group : groupsOf(root)) {
                if (allows(root, *group, name))
                    group->set(name, value), isDone = true;
            }
            return isDone ? S_OK : E_FAIL;
        });
    }
    HRESULT get_GapDepth(int32_t *result) override
    {
        return readOfGroups(result, "c:gapDepth", [](const Node &group) { return int32_t(group.number("c:gapDepth", 150)); });
    }
    HRESULT put_GapDepth(int32_t value) override
    {
        // Both ends are allowed: 0 and 500 pass, 501 is refused before the chart is touched.
        return value < 0 || value > 500 ? E_INVALIDARG : writeInGroups("GapDepth", "c:gapDepth", QString::number(value));
    }
    CHART_NUMBER(int32_t, HeightPercent, "c:chart/c:view3D/c:hPercent", 100, 5, 500)
    CHART_NUMBER(int32_t, Perspective, "c:chart/c:view3D/c:perspective", 30, 0, 240)
    CHART_NUMBER(int32_t, Rotation, "c:chart/c:view3D/c:rotY", 20, 0, 360)
    HRESULT get_RightAngleAxes(VARIANT *result) override { return element() ? giveVariant(result, element()->flag("c:chart/c:view3D/c:rAngAx")) : E_ACCESSDENIED; }
    HRESULT put_RightAngleAxes(VARIANT value) override { return writeFlag("RightAngleAxes", "c:chart/c:view3D/c:rAngAx", VariantArg(value).toBool()); }
    CHART_WORD(ZavDisplayBlanksAs, DisplayBlanksAs, "c:chart/c:dispBlanksAs", kBlanks, "zero")
    HRESULT ChartGroups(VARIANT index, IKCoreObject **result) override { return element() ? chartGroups(this, chart(), index, result) : E_ACCESSDENIED; }
    HRESULT SeriesCollection(VARIANT index, IKCoreObject **result) override { return element() ? chartSeries(this, chart(), index, -1, result) : E_ACCESSDENIED; }
    HRESULT FullSeriesCollection(VARIANT index, IKCoreObject **result) override { return element() ? allChartSeries(this, chart(), index, result) : E_ACCESSDENIED; }
    HRESULT get_SubType(int32_t *result) override
    {
        // Read into a local first, so that the caller's variable changes only on success. 0 means
        // that the type has no old number, which is reported as E_ACCESSDENIED, just like a chart
        // that can't be read.
        int32_t found = 0;
        const HRESULT hr = read(&found, [](const Node &root) { return int32_t(oldSubTypeOf(typeOf(root))); });
        if (!result || FAILED(hr) || !found)
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        *result = found;
        return S_OK;
    }
    HRESULT put_SubType(int32_t value) override
    {
        // An old subtype means something only together with the present type, so both go into the
        // search. What comes out is turned into a present-day number and set by put_ChartType.
        const ChartType type = element() ? withOldSubType(typeOf(*element()), value) : NoChartType;
        return type ? put_ChartType(ZavChartType(kindOf(type).api)) : element() ? E_INVALIDARG : E_ACCESSDENIED;
    }
    HRESULT get_Type(int32_t *result) override { return read(result, [](const Node &root) { return int32_t(oldTypeOf(typeOf(root))); }); }
    HRESULT put_Type(int32_t value) override
    {
        const int type = chartTypeOfOldType(value);
        return type ? put_ChartType(ZavChartType(type)) : E_INVALIDARG;
    }
    HRESULT get_ChartType(ZavChartType *result) override { return read(result, [](const Node &root) { return ZavChartType(kindOf(typeOf(root)).api); }); }
    // put_Type and put_SubType end up here as well, so its checks hold for all three. 113 to 116
    // are refused along with the numbers that chartTypeFromApi doesn't know.
    HRESULT put_ChartType(ZavChartType value) override
    {
        // Combined kinds have too many shapes for a number each.
        const ChartType type = value >= 113 && value <= 116 ? NoChartType : chartTypeFromApi(value);
        return !type ? E_INVALIDARG : change("ChartType", value, [&](Node &, Node &root) { return changeType(root, type), S_OK; });
    }
    HRESULT ApplyDataLabels(int32_t type, VARIANT key, VARIANT text, VARIANT lines, VARIANT name, VARIANT category, VARIANT value, VARIANT percent, VARIANT size, VARIANT separator) override
    {
        zbase::tv_stdptr<IKCoreObject> all;
        HRESULT hr = SeriesCollection(KVariant::missing(), all.put());
        // This pointer is borrowed from "all", which has to live as long as the collection is in
        // use.
        auto *series = SUCCEEDED(hr) ? dynamic_cast<ZavSeriesCollection *>(all.get()) : nullptr;
        int32_t count = 0;
        if (!series || FAILED(hr = series->get_Count(&count)))
            return FAILED(hr) ? hr : E_FAIL;
        // One apiCall stands around the whole loop, so that scripts' single call stays a single
        // step here too, however many series there are.
        return apiCall(this, documentOf(chart()), { apiName(), "ApplyDataLabels" }, [&] {
            // Collections count from 1, so three series are 1, 2 and 3. One that can't be fetched
            // is left out, and the others still get their labels.
            for (int i = 1; i <= count; ++i) {
                zbase::tv_stdptr<ZavSeries> one;
                if (SUCCEEDED(series->Item(KVariant(int32_t(i)), one.put())))
                    one->ApplyDataLabels(type, key, text, lines, name, category, value, percent, size, separator, nullptr);
            }
            return S_OK;
        });
    }
    HRESULT get_HasDataTable(VARIANT_BOOL *result) override
    {
        return read(result, [](const Node &root) { return root.find("c:chart/c:plotArea/c:dTable") ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT put_HasDataTable(VARIANT_BOOL value) override { return change("HasDataTable", value, [&](Node &, Node &root) { return setDataTableShown(root, value, true), S_OK; }); }
    HRESULT SetSourceData(VARIANT source, VARIANT plotBy) override
    {
        const Range range = cellsNamed(source);
        const auto book = chart() ? chart()->workbook() : nullptr;
        // The data of a pivot chart belong to its pivot table, so another source is refused
        // whatever the range looks like.
        if (element() && isPivot(*element()))
            return E_ACCESSDENIED;
        // Without a direction the longer side becomes the categories. A1:E3 has five columns and
        // three rows, which gives 1, a series for each row. A1:B4 gives 2, a series for each
        // column, and so does a square range.
        const int by = VariantArg(plotBy).toLong(range.columns() > range.rows() ? 1 : 2);
        // A missing chart is reported as E_ACCESSDENIED; a chart without a workbook, a range that
        // isn't there or a direction other than 1 and 2 as E_INVALIDARG.
        if (!book || !areThere(range, *book) || by < 1 || by > 2)
            return chart() ? E_INVALIDARG : E_ACCESSDENIED;
        return change("SetSourceData", [&](Node &, Node &root) { return setSource(root, *book, withSheet(range, root, book.get()), by == 2), S_OK; });
    }
    HRESULT get_PlotBy(int32_t *result) override
    {
        return read(result, [](const Node &root) {
            // Only the direction is wanted, not the range that sourceRange returns. It begins as
            // true, so a chart whose source leaves it alone answers 2, by columns.
            bool inColumns = true;
            sourceRange(root, &inColumns);
            return inColumns ? 2 : 1;
        });
    }
    HRESULT put_PlotBy(int32_t value) override
    {
        int32_t now = 0;
        const auto book = chart() ? chart()->workbook() : nullptr;
        const HRESULT hr = get_PlotBy(&now);
        if (FAILED(hr) || value < 1 || value > 2 || !book)
            return FAILED(hr) ? hr : E_INVALIDARG;
        // switchRowsAndColumns turns the data over whichever way they lie, so it may run only when
        // the direction really differs. Calling it for the present value would give the opposite
        // of what was asked.
        return now == value ? S_OK : change("PlotBy", value, [&](Node &, Node &root) { return switchRowsAndColumns(root, *book) ? S_OK : E_FAIL; });
    }
    HRESULT get_HasLegend(VARIANT_BOOL *result) override { return read(result, [](const Node &root) { return root.find("c:chart/c:legend") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasLegend(VARIANT_BOOL value) override
    {
        return change("HasLegend", value, [&](Node &, Node &root) {
            // A legend that is there already stays as it is, with its place and its format. A new
            // one goes to the right, and 0 takes it away.
            if (!value || !root.find("c:chart/c:legend"))
                setLegend(root, value ? 'r' : 0);
            return S_OK;
        });
    }
    HRESULT get_Legend(ZavLegend **result) override { return element() && element()->find("c:chart/c:legend") ? VynChartShapeTreeApiFactory::CreateLegend(this, chart(), result) : E_ACCESSDENIED; }
    HRESULT Axes(VARIANT type, int32_t group, IKCoreObject **result) override { return element() ? chartAxes(this, chart(), type, group, result) : E_ACCESSDENIED; }
    HRESULT get_HasAxis(VARIANT type, VARIANT group, VARIANT *result) override
    {
        // Numbers are expected for both, and text is refused rather than read as some number.
        // Whatever is missing counts as 1, the first kind or the first group.
        if (VariantArg(type).isText() || VariantArg(group).isText())
            return E_INVALIDARG;
        if (!element())
            return E_ACCESSDENIED;
        const Node *axis = axisOf(*element(), AxisKind(VariantArg(type).toLong(1)), VariantArg(group).toLong(1) == 2);
        // A hidden axis often stays in the file and is marked with c:delete, so finding its
        // element isn't enough to call it shown.
        return giveVariant(result, axis && !axis->flag("c:delete"));
    }
    // Scripts may leave out the group, and then the new value arrives in its place. HasAxis(1) =
    // True comes as type 1, group True and no value, so group is read as the value and the first
    // group is meant. HasAxis(1, 2) = True fills all three.
    HRESULT put_HasAxis(VARIANT type, VARIANT group, VARIANT value) override
    {
        const bool isFirst = isMissingVariant(value); // who names no group means the first
        return change("HasAxis", [&](Node &, Node &root) {
            const auto kind = AxisKind(VariantArg(type).toLong(1));
            const bool isSecond = !isFirst && VariantArg(group).toLong(1) == 2;
            // An axis that the chart doesn't have can't be shown or hidden, so the call fails
            // instead of making one.
            return axisOf(root, kind, isSecond) ? (setAxisShown(root, kind, isSecond, VariantArg(isFirst ? group : value).toBool()), S_OK) : E_FAIL;
        });
    }
    HRESULT get_PlotArea(ZavPlotArea **result) override { return element() ? give<KVynPlotArea>(Part::PlotArea, result) : E_ACCESSDENIED; }
    HRESULT get_ChartArea(ZavChartArea **result) override { return element() ? give<KVynChartArea>(Part::ChartArea, result) : E_ACCESSDENIED; }
    HRESULT get_DataTable(ZavDataTable **result) override { return element() ? give<KVynDataTable>(Part::DataTable, result) : E_ACCESSDENIED; }
    CHART_FLAG(PlotVisibleOnly, "c:chart/c:plotVisOnly", true)
    /// As high as the page allows, unless people say how high it is against its width.
    HRESULT get_AutoScaling(VARIANT_BOOL *result) override
    {
        return read(result, [](const Node &root) { return root.find("c:chart/c:view3D/c:hPercent") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_AutoScaling(VARIANT_BOOL value) override
    {
        return change("AutoScaling", value, [&](Node &, Node &root) {
            Node *view = root.find("c:chart/c:view3D");
            // On means without a height of its own, so the element goes. Off needs a number in the
            // file: the one that is there, or else 100. A chart without a 3-D view accepts on,
            // which it is anyway, and refuses off.
            if (view && value)
                view->remove("c:hPercent");
            else if (view)
                view->set("c:hPercent", view->number("c:hPercent", 100));
            return view || value ? S_OK : E_FAIL; // flat charts have no height of their own
        });
    }
    CHART_FLAG(ShowDataLabelsOverMaximum, "c:chart/c:showDLblsOverMax", true)
    HRESULT get_BarShape(int32_t *result) override
    {
        return readOfGroups(result, "c:shape", [](const Node &group) {
            const auto shape = std::find(std::begin(kShapes), std::end(kShapes), group.value("c:shape", QStringLiteral("box")));
            // A group without the element counts as "box". For an unknown word the search ends
            // behind the list at 6, and 6 % 6 makes that 0, so it is a box too and never a number
            // outside the list.
            return int32_t(shape - std::begin(kShapes)) % int32_t(std::size(kShapes));
        });
    }
    HRESULT put_BarShape(int32_t value) override
    {
        return value < 0 || size_t(value) >= std::size(kShapes) ? E_INVALIDARG : writeInGroups("BarShape", "c:shape", kShapes[value]);
    }
    HRESULT SetBackgroundPicture(BSTR fileName) override
    {
        const QString path = bstrToQString(fileName);
        drawing::AbstractShape *frame = chart() ? chart()->frame() : nullptr;
        drawing::BlipAtomPtr picture;
        // The picture is loaded before the change begins, so a file that can't be read leaves the
        // chart as it was.
        if (!frame || FAILED(frame->shapeTree()->drawingDataMgr()->pictureStore()->createFromFile(1, path, picture.put())))
            return frame ? E_FAIL : E_ACCESSDENIED;
        return apiCall(this, documentOf(chart()), { apiName(), "SetBackgroundPicture" }, [&] {
            drawing::Fill fill(drawing::FillPicture);
            fill.setBlip(drawing::Blip(picture.get()));
            fill.setStretched(true);
            chart()->setFill({ Part::ChartArea }, fill);
            return S_OK;
        });
    }
    /// A picture, which lies on the chart from then on.
    HRESULT Paste(VARIANT type) override
    {
        constexpr int Everything = -4104, Others[] = { -4163, -4144, -4123, -4122, 6, 7, 8, 11, 12, 13, 14 };
        const int wanted = VariantArg(type).isMissing() ? Everything : VariantArg(type).toLong();
        // The numbers in Others are known kinds that aren't supported, and anything else is a
        // mistake by the caller. So 8 gives E_NOTIMPL and 9 gives E_INVALIDARG. Just the missing
        // type and Everything go on to paste.
        if (wanted != Everything)
            return std::find(std::begin(Others), std::end(Others), wanted) == std::end(Others) ? E_INVALIDARG : E_NOTIMPL;
        auto *drawn = element() ? static_cast<VynShapeTree *>(chart()->ensureUserShapeTree()) : nullptr;
        return !drawn ? E_ACCESSDENIED : apiCall(this, documentOf(chart()), { apiName(), "Paste" }, [&] {
            QList<drawing::AbstractShape *> added;
            // One kind at a time, and the first that works ends the search. The clipboard often
            // holds the same picture in several formats, and asking on would put it on the chart
            // more than once.
            for (const PasteDataType kind : { PasteJpeg, PastePng, PasteBitmap }) {
                if (SUCCEEDED(pasteOntoPage(vynMimeData::getClipboardMimeData(getDocumentLayer(chart())->getPresentation()), drawn, { kind }, &added)))
                    return S_OK;
            }
            return E_ACCESSDENIED;
        });
    }
    /// A picture file of any kind that its name, or else the filter, asks for; as fine as a screen.
    HRESULT Export(BSTR fileName, VARIANT filter, VARIANT, VARIANT_BOOL *result) override
    {
        if (!element() || !mayDo(documentOf(chart()), RightExport))
            return E_ACCESSDENIED;
        drawing::AbstractShape *frame = chart()->frame();
        auto *tree = dynamic_cast<VynShapeTree *>(frame->shapeTree());
        auto *document = dynamic_cast<VynDocumentLayer *>(frame->getRoot());
        if (!tree || !document)
            return E_ACCESSDENIED;
        // An unknown format leaves the choice to the name.
        const QString path = bstrToQString(fileName), wanted = KVariant(filter).toQString().toLower();
        // A filter that is given but yields no text makes the export fail in the end, and no file
        // is written. Leaving it out is fine, because then the name decides.
        const bool canTell = VariantArg(filter).isMissing() || !wanted.isEmpty();
        // A filter that can be written wins over the ending of the name. With an unknown filter
        // "xyz" and the name "Sales.PNG" the format becomes "png".
        const QString format = canWritePicture(wanted) ? wanted : QFileInfo(path).suffix().toLower();
        const FileForOthers forOthers(documentOf(chart()));
        QByteArray file;
        // All drawing happens inside this call, while the visuals exist. Each way out that fails
        // leaves "file" empty, be it a missing visual or a format that can't be written, and the
        // emptiness is what the check after it looks for.
        SlideImgGenerator(document).withVisual(tree->getSlide(), { 0, 0, 1, 1 }, [&](AbstractVisual *page) {
            AbstractVisual *visual = frame->getVisual(page->getContext());
            if (!visual)
                return;
            const QRectF bounds = visual->boundingRectSelf();
            // A chart without width or height still gets one pixel, because a QImage with a side
            // of 0 is null and can't be painted on.
            const QSize size = (bounds.size() / TwipsPerPixel).toSize().expandedTo({ 1, 1 });
            // Shared by both ways out, so that vector files and pixel images show the same
            // drawing.
            const auto paint = [&](QPaintDevice *device) {
                zpt::PainterExt painter(device);
                painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
                painter->scale(1 / TwipsPerPixel, 1 / TwipsPerPixel);
                // After the scaling, so this offset counts in the units of the drawing. It brings
                // the top left corner of the bounds to 0, 0; before the scaling the same numbers
                // would be taken as pixels.
                painter->translate(-bounds.topLeft());
                const KDrawingEnvParam environment;
                visual->renderSelf(&painter, &environment);
                // Painting has to be finished before the image is encoded or the vector file is
                // completed.
                painter.end();
            };
            if (zpt::isVectorFormat(format.toLatin1())) {
                file = zpt::vectorFile(format.toLatin1(), size, paint);
                return;
            }
            QImage image(size, QImage::Format_ARGB32_Premultiplied);
            // The memory of a new QImage isn't initialised. Without this, places that the chart
            // doesn't cover would show leftovers instead of being transparent.
            image.fill(Qt::transparent);
            paint(&image);
            QBuffer device(&file);
            // An encoder may have written some bytes before it failed. They are thrown away so
            // that no broken picture reaches the disk.
            if (!device.open(QIODevice::WriteOnly) || !writePicture(image, &device, format))
                file.clear();
        });
        const bool done = canTell && !file.isEmpty() && SUCCEEDED(writeWholeFile(path, file));
        if (result)
            *result = done ? VARIANT_TRUE : VARIANT_FALSE;
        return done ? S_OK : E_FAIL;
    }
    HRESULT SetDefaultChart(VARIANT) override { return E_NOTIMPL; }
    HRESULT ApplyChartTemplate(BSTR fileName) override
    {
        if (!element())
            return E_ACCESSDENIED;
        return apiCall(this, documentOf(chart()), { apiName(), "ApplyChartTemplate" }, [&] { return applyTemplate(*chart(), templatePath(bstrToQString(fileName))); });
    }
    HRESULT get_ChartStyle(VARIANT *result) override { return element() ? giveVariant(result, int32_t(element()->number("c:style", 2))) : E_ACCESSDENIED; }
    /// 1 to 48: by the theme's colours and styles, without formats of single elements; from 201 one of the ready looks.
    HRESULT put_ChartStyle(VARIANT value) override
    {
        constexpr int Classic = 48, FirstModern = 201, LastModern = 352;
        const int style = VariantArg(value).toLong();
        // Two ranges are allowed, 1 to 48 and 201 to 352. The numbers between them, such as 100,
        // belong to neither.
        if (style < 1 || (style > Classic && style < FirstModern) || style > LastModern)
            return E_INVALIDARG;
        return change("ChartStyle", value, [&](Node &, Node &root) {
            if (style > Classic) {
                // The ready looks are counted from 1, so 201 gives the first. There may be fewer
                // of them than numbers, and then they start over: 201 + StyleCount is the first
                // look again.
                applyStyle(root, (style - FirstModern) % StyleCount + 1);
                return S_OK;
            }
            // The formats of single elements would cover the new style, so they go first. The
            // alternate content goes as well, since it can state the style a second time and would
            // then contradict c:style.
            clearLooks(root);
            root.remove("mc:AlternateContent");
            root.set("c:style", style);
            return S_OK;
        });
    }
    HRESULT ClearToMatchStyle() override { return change("ClearToMatchStyle", [](Node &, Node &root) { return clearLooks(root), S_OK; }); }
    HRESULT ApplyLayout(int32_t layout, VARIANT) override
    {
        constexpr int Last = 11;
        return layout < 0 || layout > Last ? E_INVALIDARG : change("ApplyLayout", [&](Node &, Node &root) { return applyLayout(root, layout), S_OK; });
    }
    /// The chart itself when nothing in it is selected.
    HRESULT get_SelectedElement(IKCoreObject **result) override
    {
        const PartRef selected = element() ? chart()->selectedElement() : PartRef();
        if (!result || !element())
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        // A selected chart area is treated like no selection, as both mean the chart as a whole,
        // and CreateElement isn't asked for it.
        if (selected.part != Part::None && selected.part != Part::ChartArea)
            return VynChartShapeTreeApiFactory::CreateElement(this, chart(), selected, result);
        // The caller gets a reference of its own and will release it.
        AddRef();
        *result = this;
        return S_OK;
    }
    /// Takes over what the cells say.
    HRESULT Refresh() override
    {
        const auto book = element() ? chart()->workbook() : nullptr;
        // A chart without a workbook has nothing to take over. It keeps its values, and that
        // counts as success.
        return !book ? S_OK : change("Refresh", [&](Node &, Node &root) { return refreshValues(root, *book), S_OK; });
    }
    HRESULT _ApplyDataLabels(int32_t type, VARIANT key, VARIANT text, VARIANT lines) override
    {
        const KVariant none {};
        return ApplyDataLabels(type, key, text, lines, none, none, none, none, none, none);
    }
    /// Data, kind, legend and titles at once. What isn't given stays.
    HRESULT ChartWizard(VARIANT source, VARIANT gallery, VARIANT format, VARIANT plotBy, VARIANT categories, VARIANT names, VARIANT legend, VARIANT title,
        VARIANT categoryTitle, VARIANT valueTitle, VARIANT) override
    {
        const auto book = element() ? chart()->workbook() : nullptr;
        if (!book)
            return E_ACCESSDENIED;
        // Without plotBy the present direction stays, or 2 if it can't be read. A plotBy that
        // isn't a number becomes 0 and is refused by the check below, before anything has changed.
        int32_t by = 2;
        get_PlotBy(&by);
        if (!isMissingVariant(plotBy))
            by = VariantArg(plotBy).isNumber() ? VariantArg(plotBy).toLong() : 0;
        const Range range = cellsNamed(source);
        if (by < 1 || by > 2 || (!isMissingVariant(source) && !areThere(range, *book)))
            return E_INVALIDARG;
        const bool isAutomatic = isMissingVariant(categories) && isMissingVariant(names);
        // The two change places: the counts begin with the names of the series, the arguments with
        // the categories. With neither given, setSource gets the default counts and has to find
        // the labels itself.
        const LabelCounts counts = isAutomatic ? LabelCounts() : LabelCounts { VariantArg(names).toLong(), VariantArg(categories).toLong() };
        return change("ChartWizard", [&](Node &, Node &root) {
            // Data and kind come before the titles, because the axes are looked up at the end and
            // have to be those that the chart has by then.
            if (!range.isEmpty())
                setSource(root, *book, withSheet(range, root, book.get()), by == 2, counts);
            if (VariantArg(gallery).isNumber())
                changeToGallery(root, VariantArg(gallery).toLong(), VariantArg(format).isNumber() ? VariantArg(format).toLong() : 1);
            // The mask drops the flag for values by reference, so both forms of a boolean count.
            // Anything else, a missing argument or the number 1, leaves the legend alone.
            if ((legend.vt & VT_TYPEMASK) == VT_BOOL)
                setLegend(root, VariantArg(legend).toBool() ? 'r' : 0);
            const auto head = [](Node *owner, const VARIANT &text) {
                // A chart without such an axis, like a pie, has no owner for the title, which is
                // then skipped. An argument that isn't text leaves the old title.
                if (owner && VariantArg(text).isText())
                    setTitle(*owner, KVariant(text).toQString());
            };
            head(root.make("c:chart"), title);
            head(axisOf(root, CategoryAxis), categoryTitle);
            head(axisOf(root, ValueAxis), valueTitle);
            return S_OK;
        });
    }
    HRESULT SetElement(int32_t which) override { return change("SetElement", [&](Node &, Node &root) { return applyElement(root, which, chart()->selectedElement()); }); }
    HRESULT get_Shapes(IKCoreObject **result) override
    {
        auto *drawn = element() ? static_cast<VynShapeTree *>(chart()->ensureUserShapeTree()) : nullptr;
        // createShapes wants a pointer of this type, so the result goes through a local and
        // reaches the caller on success only. These are the shapes drawn on the chart, not those
        // of the slide.
        vynoldapi::Shapes *shapes = nullptr;
        const HRESULT hr = !result ? E_INVALIDARG : drawn ? createShapes(this, drawn, &shapes) : E_ACCESSDENIED;
        if (SUCCEEDED(hr))
            *result = shapes;
        return hr;
    }
    HRESULT DeleteHiddenContent() override { return element() ? S_OK : E_ACCESSDENIED; }
    HRESULT get_ChartColor(VARIANT *result) override { return element() ? giveVariant(result, int32_t(chart()->colorStyle())) : E_ACCESSDENIED; }
    /// From 10 on the sets that people choose from; the first ones are older names for the colourful ones among them.
    HRESULT put_ChartColor(VARIANT value) override
    {
        constexpr int First = 10, Last = 26, Colorful = 4;
        // 10 to 26 become palettes 1 to 17. Lower numbers go round the first four: 4 gives 4, 5
        // gives 1 and 9 gives 1 again. Text that is no number turns into 0, which the next check
        // refuses.
        const int number = KVariant(value).toQString().toInt(), palette = number >= First ? number - First + 1 : (number - 1) % Colorful + 1;
        if (number < 1 || number > Last || !element())
            return element() ? E_INVALIDARG : E_ACCESSDENIED;
        return apiCall(this, documentOf(chart()), { apiName(), "ChartColor" }, [&] {
            // The number is kept as it was given, besides the palette that it stands for, because
            // get_ChartColor reads it from here and several numbers share a palette.
            chart()->setColorStyle(number);
            return chart()->setPalette(palette);
        });
    }
    // Nobody makes charts of pivot tables here, but they come from elsewhere.
    HRESULT IsPivotChart(VARIANT_BOOL *result) override { return read(result, [](const Node &root) { return isPivot(root) ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT get_HasPivotFields(VARIANT_BOOL *result) override { return read(result, [](const Node &) { return VARIANT_FALSE; }); }
    HRESULT put_HasPivotFields(VARIANT_BOOL) override { return E_ACCESSDENIED; }
    HRESULT get_ShowAllFieldButtons(VARIANT_BOOL *result) override { return read(result, [](const Node &root) { return showsButtons(root, "c14:dropZonesVisible"); }); }
    HRESULT put_ShowAllFieldButtons(VARIANT_BOOL value) override { return showButtons("ShowAllFieldButtons", "c14:dropZonesVisible", value); }
// For a chart that doesn't come from a pivot table, these getters refuse, while
// get_ShowAllFieldButtons answers with false. The setters all go through showButtons, which
// refuses such charts too.
#define FIELD_BUTTONS(Name, zone)                                                                                      \
    HRESULT get_##Name(VARIANT_BOOL *result) override                                                                  \
    {                                                                                                                  \
        return element() && !isPivot(*element()) ? E_ACCESSDENIED : read(result, [](const Node &root) { return showsButtons(root, zone); }); \
    }                                                                                                                  \
    HRESULT put_##Name(VARIANT_BOOL value) override { return showButtons(#Name, zone, value); }
    FIELD_BUTTONS(ShowReportFilterFieldButtons, "c14:dropZoneFilter")
    FIELD_BUTTONS(ShowLegendFieldButtons, "c14:dropZoneSeries")
    FIELD_BUTTONS(ShowAxisFieldButtons, "c14:dropZoneCategories")
    FIELD_BUTTONS(ShowValueFieldButtons, "c14:dropZoneData")
#undef FIELD_BUTTONS
    HRESULT get_CategoryLabelLevel(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_CategoryLabelLevel(int32_t) override { return E_NOTIMPL; }
    HRESULT get_SeriesNameLevel(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_SeriesNameLevel(int32_t) override { return E_NOTIMPL; }
    HRESULT get_WallsAndGridlines2D(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_WallsAndGridlines2D(int32_t) override { return E_NOTIMPL; }
    HRESULT get_ParentShape(IKCoreObject **result) override
    {
        IKCoreObject *shape = GetParent();
        if (!result || !shape)
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        shape->AddRef();
        *result = shape;
        return S_OK;
    }
    HRESULT ClearToMatchColorStyle() override
    {
        return !element() ? E_ACCESSDENIED : apiCall(this, documentOf(chart()), { apiName(), "ClearToMatchColorStyle" }, [&] { return chart()->setPalette(1); });
    }

private:
    static bool isPivot(const Node &root) { return root.find("c:pivotSource"); }
    static VARIANT_BOOL showsButtons(const Node &root, const char *zone)
    {
        // Without the extension or its options no button is reported as shown.
        const Node *extension = isPivot(root) ? extensionOf(root, kPivotExtension) : nullptr, *options = extension ? extension->find("c14:pivotOptions") : nullptr;
        return options && options->flag(zone) ? VARIANT_TRUE : VARIANT_FALSE;
    }
    HRESULT showButtons(const char *method, const char *zone, VARIANT_BOOL value)
    {
        if (!element() || !isPivot(*element()))
            return E_ACCESSDENIED;
        return change(method, value, [&](Node &, Node &root) {
            Node *options = extensionOf(root, kPivotExtension, true)->make("c14:pivotOptions");
            // All of them, as files want them in this order.
            std::vector<std::pair<const char *, bool>> zones;
            // Reads the present state of every zone before the clearing below wipes it out. strcmp
            // gives 0 for the zone in question, which takes the new value, and the others keep
            // theirs.
            for (const char *each : { "c14:dropZoneFilter", "c14:dropZoneCategories", "c14:dropZoneData", "c14:dropZoneSeries", "c14:dropZonesVisible" })
                zones.emplace_back(each, strcmp(each, zone) ? options->flag(each) : value != 0);
            options->clear();
            for (const auto &[name, isOn] : zones)
                options->add(name)->setAttribute("val", isOn ? "1" : "0");
            return S_OK;
        });
    }
    static void clearLooks(Node &root)
    {
        // Points without a line between them are a type of chart, not a look.
        std::vector<Node *> points;
        // Remembers the series of these two kinds whose line is switched off, since the walk below
        // removes that along with the colours. Without it, a scatter chart of bare points would
        // come back with lines.
        for (const char *type : { "c:scatterChart", "c:stockChart" }) {
            for (const Node *group : root.make("c:chart/c:plotArea")->all(type)) {
                for (Node *series : group->all("c:ser")) {
                    if (series->find("c:spPr/a:ln/a:noFill"))
                        points.push_back(series);
                }
            }
        }
        root.remove("c:spPr");
        // A list of open nodes takes the place of recursion. The format is removed before the
        // children are listed, so no pointer to a removed node gets in. The root's own format is
        // dealt with above, since the walk begins at c:chart. Formats of text aren't touched.
        std::vector<Node *> open { root.make("c:chart") };
        while (!open.empty()) {
            Node *node = open.back();
            open.pop_back();
            node->remove("c:spPr");
            for (const auto &child : node->children())
                open.push_back(child.get());
        }
        // The pointers are still good, because the walk removed formats inside the series but not
        // the series themselves. Just the missing line comes back, not its former width or colour.
        for (Node *series : points)
            series->make("c:spPr/a:ln/a:noFill");
    }
};

}

// The parent should be the shape as scripts see it, because Delete, CopyPicture and ParentShape of
// the chart turn to it. A shape that holds no chart gives E_FAIL.
HRESULT createChart(IKCoreObject *parent, drawing::AbstractShape *shape, ZavChart **out)
{
    KCTChartLayer *chart = chartOf(shape);
    return chart ? createChartObject<KVynChart>(out, parent, chart, PartRef { Part::ChartArea }) : E_FAIL;
}

// Makes the objects for plot area and data table. S_FALSE says that the part is somebody else's,
// which lets CreateElement ask the next one.
HRESULT VynChartShapeTreeApiFactory::createArea(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::PlotArea: return createChartObject<KVynPlotArea>(out, parent, chart, part);
    case Part::DataTable: return createChartObject<KVynDataTable>(out, parent, chart, part);
    default: return S_FALSE;
    }
}

HRESULT VynChartShapeTreeApiFactory::CreateElement(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    if (!out)
        return E_INVALIDARG;
    for (const auto make : { createArea, createTitle, createAxis, createOfSeries }) {
        const HRESULT hr = make(parent, chart, part, out);
        // S_FALSE counts as a success in COM, so SUCCEEDED would stop at the first function that
        // merely passes, with nothing in out. Any other answer is final, errors included. If all
        // four pass, the part has no object and the call fails.
        if (hr != S_FALSE)
            return hr;
    }
    return E_FAIL;
}
