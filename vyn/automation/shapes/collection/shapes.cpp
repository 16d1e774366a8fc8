/*
 * Gives scripts the shapes of one page: finds, counts and selects the children of a shape tree and
 * adds new ones. Adding usually means checking arguments and reading files first, then passing a
 * maker function to add, which runs it inside apiCall with a fresh factory and wraps the new shape
 * for the caller. A maker answers null when it fails. Places are in points except in
 * AddOLEControl; negative values mostly stand for ones left out, which placeFor, placeOfForm and
 * moveWhereAsked fill in by different rules. All members work on m_tree, and a missing document()
 * makes them fail.
 */
#include "vyn/automation/shapes/collection/shapes.h"

#include "core/api/chart.h"
#include "core/base/class_table.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/file_description.h"
#include "core/drawing/fill.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/web_page_medium.h"
#include "core/layer/layer_types.h"
#include "core/layer/selection.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/word_art.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/automation/charts/chart_shapes.h"
#include "vyn/automation/charts/new_chart.h"
#include "vyn/automation/diagrams/smart_art.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/collection/freeform_builder.h"
#include "vyn/automation/shapes/collection/text_box_placement.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_lookup.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/objects/control_object.h"
#include "vyn/io/objects/object_sign.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QPainterPath>

#include <map>

using namespace drawing;
using namespace oldapi;

void KVynShapes::init(IKCoreObject *parent, VynShapeTree *tree)
{
    // The tree is set before _Create. A null parent is allowed and leaves the object without an
    // application.
    m_tree = tree;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT createShapes(IKCoreObject *parent, VynShapeTree *tree, vynoldapi::Shapes **out)
{
    if (!out || !tree)
        return E_INVALIDARG;
    KVynShapes *object = nullptr;
    // The tree of shapes drawn inside a chart gets its own subclass. Both kinds go through the
    // same init below.
    if (tree->getLayerType() == LayerType::ChartUserShapeTree)
        object = zbase::KComObject<VynChartShapes>::create();
    else
        object = zbase::KComObject<KVynShapes>::create();
    object->init(parent, tree);
    *out = object;
    return S_OK;
}

// ---- Finding ----

IKDocument *KVynShapes::document() const
{
    // Doubles as the test whether the tree can still be used: members ask it before they touch
    // m_tree and answer E_FAIL without a document.
    return documentOf(m_tree.get());
}

ShapeList KVynShapes::shapes() const
{
    ShapeList all;
    // In the order of the tree, which is also the order Item counts in. Without a document the
    // list is empty, so callers can loop over it unchecked.
    for (int i = 0; document() && i < m_tree->childCount(); ++i)
        all.append(m_tree->childAt(i));
    return all;
}

HRESULT KVynShapes::get_Count(int32_t *result)
{
    // A null result is reported as E_INVALIDARG even when the document is missing too. Other
    // getters here keep the same order.
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    *result = m_tree->childCount();
    return S_OK;
}

HRESULT KVynShapes::Item(VARIANT index, Shape **result)
{
    // Loops ask for one after the other.
    const VariantArg argument(index);
    // Numbers go straight to the child without building the list of all shapes, which only names
    // need. Counting starts at 1: with 3 children, 3 gives childAt(2), while 0 and 4 end in
    // E_INVALIDARG. A missing document gives 0 as well, so m_tree isn't touched then.
    const int number = argument.isNumber() && document() ? argument.toLong() : 0;
    AbstractShape *shape = number > 0 && number <= m_tree->childCount() ? m_tree->childAt(number - 1)
        : argument.isNumber()                                           ? nullptr
                                                                        : findShape(shapes(), index);
    return result && shape ? createZavShape(GetParent(), shape, result) : E_INVALIDARG;
}

std::optional<ItemState> KVynShapes::itemState()
{
    AbstractSelection *selection = document() ? activeSelectionOf(m_tree.get()) : nullptr;
    ItemState state;
    for (AbstractShape *shape : shapes()) {
        // The key is appended after this, so keys.size() is still the index of the shape at hand:
        // 2 for the third one.
        if (selection && selection->isSelected(shape))
            state.selected.append(state.keys.size());
        state.keys.append(shape);
    }
    // With several shapes selected none of them counts as the active one, and active keeps its
    // default.
    if (state.selected.size() == 1)
        state.active = state.selected.first();
    return state;
}

HRESULT KVynShapes::Range(VARIANT index, vynoldapi::ShapeRange **result)
{
    ShapeList found;
    // The checks run from left to right: result, then document, then the index. The range is made
    // only when findShapes succeeded.
    const HRESULT hr = !result ? E_INVALIDARG : document() ? findShapes(shapes(), index, &found) : E_FAIL;
    return FAILED(hr) ? hr : createShapeRangeObject(GetParent(), rangeOf(found).get(), result);
}

HRESULT KVynShapes::SelectAll()
{
    if (!document())
        return E_FAIL;
    auto seen = shapes();
    // Hidden shapes are left out. A page with nothing but hidden shapes is therefore treated like
    // an empty one below.
    seen.erase(std::remove_if(seen.begin(), seen.end(), [](const AbstractShape *shape) { return shape->isHidden(); }),
        seen.end());
    AbstractSelection *selection = seen.isEmpty() ? activeSelectionOf(m_tree.get()) : nullptr;
    if (selection) // an empty page has nothing selected afterwards
        return selection->clearSelection(), S_OK;
    // Reached with an empty list only when there is no active selection to clear. Otherwise
    // selectShapes gets the visible shapes.
    return seen.isEmpty() ? ViewNotActive : selectShapes(seen, true);
}

AbstractShape *KVynShapes::title() const
{
    for (AbstractShape *shape : shapes()) {
        const VynIndividualShape *placeholder = asPlaceholder(shape);
        const PlaceholderType type = placeholder ? placeholder->placeholderType() : PlaceholderObject;
        if (isTitleType(type))
            return shape;
    }
    return nullptr;
}

HRESULT KVynShapes::get_HasTitle(TriState *result)
{
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    *result = title() ? zavTrue : zavFalse;
    return S_OK;
}

HRESULT KVynShapes::get_Title(Shape **result)
{
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    *result = nullptr;
    AbstractShape *shape = title();
    // A page without a title is no error: the result stays null and S_FALSE still passes
    // SUCCEEDED. Callers must test the pointer, not just the code.
    return shape ? createZavShape(GetParent(), shape, result) : S_FALSE;
}

HRESULT KVynShapes::get_Placeholders(vynoldapi::Placeholders **result)
{
    return document() ? createPlaceholders(GetParent(), m_tree.get(), result) : E_FAIL;
}

// ---- Adding ----

QRectF KVynShapes::placeFor(const QRectF &wanted, const QSizeF &natural) const
{
    // Negative sides are missing ones; 0 is a real size. With a natural size of 200 x 100, a
    // wanted height of 50 and no width give 200 * 50 / 100 = 100 wide. A natural side of 0 can't
    // be divided by, so the other natural side is taken as it is.
    const QSizeF page = pageSizeOf(m_tree.get());
    QSizeF size = wanted.size();
    if (size.width() < 0 && size.height() < 0)
        size = natural;
    // One side alone keeps the proportions.
    else if (size.width() < 0)
        size.setWidth(natural.height() > 0 ? natural.width() * size.height() / natural.height() : natural.width());
    else if (size.height() < 0)
        size.setHeight(natural.width() > 0 ? natural.height() * size.width() / natural.width() : natural.height());
    QRectF place(wanted.topLeft(), size);
    // Centred only when both coordinates are negative: 200 x 100 on a page of 960 x 540 lands at
    // 380, 220. A single negative coordinate is taken literally.
    if (wanted.x() < 0 && wanted.y() < 0)
        place.moveCenter({ page.width() / 2, page.height() / 2 });
    return place;
}

QRectF KVynShapes::placeOfForm(const QRectF &wanted, const QSizeF &natural) const
{
    // Takes the size from placeFor but centres only if all four values are -1. Anything else keeps
    // its corner, so a shape asked for at -10, -20 really goes there, partly off the page, where
    // placeFor alone would centre it.
    QRectF place = placeFor(wanted, natural);
    if (wanted != QRectF(-1, -1, -1, -1))
        place.moveTopLeft(wanted.topLeft());
    return place;
}

/// Sides of -1 stay as they are.
static void moveWhereAsked(AbstractShape *shape, float left, float top, float width, float height)
{
    // Width and height count as missing from 0 downwards, left and top only at exactly -1. If all
    // four are missing the shape isn't touched at all.
    if (left == -1 && top == -1 && width <= 0 && height <= 0)
        return;
    const QRectF old = pageRectOf(shape);
    // Each missing value comes from the present rectangle. A shape at 10, 20 of 300 x 200 that is
    // asked for left 50 alone ends at 50, 20 with its size unchanged.
    setPageRect(shape,
        { left == -1 ? old.x() : left, top == -1 ? old.y() : top, width > 0 ? width : old.width(), height > 0 ? height : old.height() });
}

static constexpr NamedText kNewDiagram { "Insert Smartart Graphic" };

template <class Make, class... Arguments>
HRESULT KVynShapes::add(const char *method, Shape **result, Make &&make, const Arguments &...arguments)
{
    // The way by which nearly all new shapes reach the page. make gets a factory and must return a
    // shape that is already in the tree and placed, or null. The remaining arguments are those of
    // the script's call and are passed on to apiCall.
    static const NamedText textBox { "Add Text Box" };
    // Chosen by the method's name, compared as text: a renamed method loses its step text without
    // any error. AddLabel shares its code with AddTextbox but has another name, so it gets the
    // empty text like the rest.
    const NamedText *step = !qstrcmp(method, "AddTextbox") ? &textBox : !qstrcmp(method, "AddSmartArt") ? &kNewDiagram : nullptr;
    return apiCall(
        this, document(), { "KShapes", method, step ? step->text() : QString() },
        [&] {
            // Lives for this one call. Makers that take their shape from elsewhere, such as those
            // of AddPlaceholder and InsertShape, ignore it.
            const std::unique_ptr<KDynamicShapeFactory> factory(m_tree->createDynamicShapeFactory());
            AbstractShape *shape = make(*factory);
            if (!shape)
                return E_FAIL;
            const int page = getSlideBase(m_tree.get())->getSlideLayer()->getLayerType();
            // False on slides and notes pages, true on every other kind of page.
            shape->setUserDrawn(page != LayerType::Slide && page != LayerType::NotesPage);
            // The caller may leave out the result. The shape is added all the same, only no API
            // object is made for it.
            return result ? createZavShape(GetParent(), shape, result) : S_OK;
        },
        arguments...);
}

/// Points that a page can have anywhere near it.
static bool isFinite(std::initializer_list<float> values)
{
    // NaN fails too, since comparing it with anything is false, and infinity is beyond the limit.
    // Hence the one comparison covers all bad numbers.
    return std::all_of(values.begin(), values.end(), [](float value) { return std::abs(value) <= FurthestPlace; });
}

HRESULT KVynShapes::AddShape(ZavAutoShapeType type, float left, float top, float width, float height, Shape **result)
{
    constexpr QSizeF usual(72, 72);
    int form = 0;
    // The type is converted before add is called, so an unknown one ends here and nothing is
    // created.
    if (!isFinite({ left, top, width, height }) || FAILED(convertToDmlShapeType(type, &form)))
        return E_INVALIDARG;
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = factory.createShapeFrom(form, true);
        // The usual size is square: a width of 144 alone gives a height of 144 as well. With all
        // four values at -1 the shape is 72 x 72 in the middle of the page.
        if (shape)
            setPageRect(shape, placeOfForm({ left, top, width, height }, usual));
        // If the defaults of action buttons can't be set, the maker answers null and add turns
        // that into E_FAIL.
        return shape && SUCCEEDED(applyActionButtonDefaults(shape)) ? shape : nullptr;
    };
    return add("AddShape", result, make, type, left, top, width, height);
}

HRESULT KVynShapes::addLine(const char *method, int form, const QPointF &begin, const QPointF &end, Shape **result)
{
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *line = factory.createLine(form, true);
        if (!line)
            return line;
        // The rectangle must have positive sides and so loses the direction of the line, which the
        // two flips keep. From 100, 50 to 20, 90 it is 80 x 40 at 20, 50, flipped horizontally but
        // not vertically.
        setPageRect(line, QRectF(begin, end).normalized());
        line->setHorizontalFlipped(begin.x() > end.x());
        line->setVerticalFlipped(begin.y() > end.y());
        return line;
    };
    return add(method, result, make, float(begin.x()), float(begin.y()), float(end.x()), float(end.y()));
}

HRESULT KVynShapes::AddLine(float beginX, float beginY, float endX, float endY, Shape **result)
{
    return isFinite({ beginX, beginY, endX, endY })
        ? addLine("AddLine", ShapeLine, { beginX, beginY }, { endX, endY }, result)
        : E_INVALIDARG;
}

HRESULT KVynShapes::AddConnector(
    ZavConnectorType type, float beginX, float beginY, float endX, float endY, Shape **result)
{
    // In the order of the connector types, which start at 1. The range is checked first, because
    // forms[type - 1] is read only if isKnown holds.
    constexpr PresetShapeType forms[] = { ShapeStraightConnector1, ShapeBentConnector3, ShapeCurvedConnector3 };
    const bool isKnown = type >= zavConnectorStraight && type <= zavConnectorCurve;
    return isKnown && isFinite({ beginX, beginY, endX, endY })
        ? addLine("AddConnector", forms[type - 1], { beginX, beginY }, { endX, endY }, result)
        : E_INVALIDARG;
}

HRESULT KVynShapes::AddCallout(int32_t type, float left, float top, float width, float height, Shape **result)
{
    constexpr int forms[] = { 109, 109, 111, 112 }; // both first ones have a line of one piece
    // Types 1 to 4 pick from the table: 3 gives 111. AddShape then converts that number like one
    // from a script and checks the place.
    return type < 1 || type > int(std::size(forms))
        ? E_INVALIDARG
        : AddShape(ZavAutoShapeType(forms[type - 1]), left, top, width, height, result);
}

HRESULT KVynShapes::AddTitle(Shape **result)
{
    constexpr int Title = 1, CenteredTitle = 3;
    // A page has one title at most, so a second one is refused before anything is added.
    if (m_tree->getSlide() && GetPlaceholderShape(m_tree->getSlide(), PlaceholderTitle))
        return E_FAIL;
    // Four times -1 means that moveWhereAsked leaves the placeholder where addPlaceholder put it.
    // The centred kind is tried only after the ordinary one failed, and its answer is then the
    // final one.
    const HRESULT hr = AddPlaceholder(Title, -1, -1, -1, -1, result);
    return SUCCEEDED(hr) ? hr : AddPlaceholder(CenteredTitle, -1, -1, -1, -1, result);
}

HRESULT KVynShapes::AddTextbox(
    ZavTextOrientation orientation, float left, float top, float width, float height, Shape **result)
{
    // Differs from AddLabel in the wrapping: here lines break at the width of the box, there they
    // run on.
    return addTextBox("AddTextbox", orientation, TextWrapEnum::Square, { left, top, width, height }, result);
}

HRESULT KVynShapes::AddLabel(
    ZavTextOrientation orientation, float left, float top, float width, float height, Shape **result)
{
    return addTextBox("AddLabel", orientation, TextWrapEnum::None, { left, top, width, height }, result);
}

HRESULT KVynShapes::addTextBox(
    const char *method, ZavTextOrientation orientation, TextWrapEnum wrap, const QRectF &place, Shape **result)
{
    constexpr QSizeF usual(72, 28);
    const auto left = float(place.x()), top = float(place.y()), width = float(place.width()), height = float(place.height());
    // Only orientations below the horizontal one are refused here. Too high ones reach
    // SetOrientation, whose failure makes the maker answer null.
    if (!isFinite({ left, top, width, height }) || orientation < zavTextOrientationHorizontal)
        return E_INVALIDARG;
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *box = factory.createTextBox(ShapeRect, true, orientation != zavTextOrientationHorizontal);
        AbstractTextFrame *text = box ? box->textFrame() : nullptr;
        // The cast is needed because all returns of a lambda without a declared type must agree,
        // and a bare nullptr has a type of its own.
        if (!text || FAILED(text->SetOrientation(orientation)))
            return static_cast<AbstractShape *>(nullptr);
        text->setTextWrap(wrap);
        text->setAutoFit(TextAutoFit::ShapeToText);
        // With the usual 72 x 28, a width of 144 alone gives a height of 28 * 144 / 72 = 56.
        setPageRect(box, placeOfForm(place, usual));
        return box;
    };
    return add(method, result, make, orientation, left, top, width, height);
}

HRESULT KVynShapes::addOutline(const char *method, const QPainterPath &path, Shape **result)
{
    // A path of one element is just a start without any line. This also catches empty lists of
    // points and freeforms without further nodes.
    if (path.elementCount() < 2)
        return E_INVALIDARG;
    // The outline counts as closed when its last point equals its first exactly. That decides what
    // kind of shape is created as well as whether the path is closed below.
    const bool isClosed = QPointF(path.elementAt(0)) == path.currentPosition();
    return add(method, result, [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = factory.createCustomGeometryShape(isClosed, true);
        if (!shape)
            return shape;
        // The geometry is kept in twips, the place on the page in points. So a line of 36 points
        // is 720 long in the outline, while setPageRect further down uses the unscaled path.
        QPainterPath outline = QTransform::fromScale(TwipsPerPoint, TwipsPerPoint).map(path);
        if (isClosed)
            outline.closeSubpath();
        Geometry2D form;
        form.setPath(outline);
        shape->setGeometry2D(form);
        setPageRect(shape, path.boundingRect());
        return shape;
    });
}

HRESULT KVynShapes::AddPolyline(VARIANT points, Shape **result)
{
    QPolygonF line;
    for (const KVariant &point : elementsOf(points)) {
        // Each element is one point. A single number gets 0 for its second coordinate, and of
        // three numbers the first and last count: 10, 5, 30 becomes the point 10, 30.
        const QList<double> values = numbersIn(point);
        if (values.isEmpty())
            return E_FAIL;
        // Of points in space the height.
        line.append({ values.first(), values.size() > 1 ? values.last() : 0 });
    }
    QPainterPath path;
    path.addPolygon(line);
    return addOutline("AddPolyline", path, result);
}

HRESULT KVynShapes::AddCurve(VARIANT points, Shape **result)
{
    constexpr int PerPiece = 6;
    const QList<double> values = numbersIn(points);
    // Two numbers for the start and six for each piece, which are two control points and an end.
    // So 8, 14 or 20 numbers are right, that is 4, 7 or 10 points, while 2 or 10 numbers are
    // refused.
    if (values.size() < 2 + PerPiece || (values.size() - 2) % PerPiece)
        return E_INVALIDARG;
    QPainterPath path({ values[0], values[1] });
    for (int i = 2; i < values.size(); i += PerPiece)
        path.cubicTo(values[i], values[i + 1], values[i + 2], values[i + 3], values[i + 4], values[i + 5]);
    return addOutline("AddCurve", path, result);
}

HRESULT KVynShapes::BuildFreeform(ZavEditingType editingType, float x, float y, ZavFreeformBuilder **result)
{
    if (!result || !isFinite({ x, y }))
        return E_INVALIDARG;
    auto *builder = zbase::KComObject<KAPIFreeFormBuilder>::create();
    // The builder gets this collection as its parent, since its _ConvertToShape comes back to
    // addOutline here. Until then the page doesn't change.
    builder->init(this, { x, y }, editingType);
    *result = builder;
    return S_OK;
}

HRESULT KVynShapes::AddTextEffect(ZavPresetTextEffect effect, BSTR text, BSTR fontName, float fontSize, TriState bold,
    TriState italic, float left, float top, Shape **result)
{
    const auto builder = zbase::adoptPtr(zbase::KComObject<KTextEffectBuild>::create());
    // The text is built before add is called, so bad arguments are answered with the builder's own
    // error and without a new shape. Its size can be asked for only after this.
    const HRESULT hr = isFinite({ left, top })
        ? builder->InitTextEffectBuild(effect, text, fontName, fontSize, bold != zavFalse, italic != zavFalse)
        : E_INVALIDARG;
    if (FAILED(hr))
        return hr;
    const QSizeF size(builder->GetTextEffectShapeWidth(), builder->GetTextEffectShapeHeight());
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = factory.createTextBox(ShapeRect, true, false);
        // The builder measures in twips, so the size is divided to get points. Scripts give no
        // size here, and the two -1 let the measured one through.
        if (shape)
            setPageRect(shape, placeOfForm({ left, top, -1, -1 }, size / TwipsPerPoint));
        if (!shape || FAILED(builder->SetTextEffectProp(shape)))
            return static_cast<AbstractShape *>(nullptr);
        // It was created as a text box to have a text frame, but isn't to count as one afterwards.
        shape->setTextBox(false);
        return shape;
    };
    return add("AddTextEffect", result, make, effect, text, fontName, fontSize, bold, italic, left, top);
}

// ---- Tables ----

HRESULT KVynShapes::AddTable(
    int32_t rows, int32_t columns, float left, float top, float width, float height, Shape **result)
{
    if (!canHoldTable(rows, columns) || !isFinite({ left, top, width, height }))
        return E_INVALIDARG;
    // All or nothing: if left or top is -1 or a side is negative, CreateObjTable gets no place and
    // the other values are dropped too. Left 50 with top -1 has no effect. Sides of 0 still count
    // as given.
    const bool isPlaced = left != -1 && top != -1 && width >= 0 && height >= 0;
    const QRectF place(left, top, width, height);
    return add(
        "AddTable", result,
        [&](KDynamicShapeFactory &factory) { return CreateObjTable(factory, rows, columns, isPlaced ? &place : nullptr); },
        rows, columns, left, top, width, height);
}

// ---- Charts ----

HRESULT KVynShapes::AddChart2(int32_t style, int32_t type, float left, float top, float width, float height, BOOL newLayout, Shape **result)
{
    // -1 asks for the usual kind, clustered columns. Numbers that chartTypeFromApi doesn't know
    // come out as 0 and are refused below.
    const chart::ChartType kind = type == -1 ? chart::ColumnClustered : chart::chartTypeFromApi(type);
    if (!kind || !isFinite({ left, top, width, height }))
        return E_INVALIDARG;
    const bool isPlaced = left != -1 && top != -1 && width >= 0 && height >= 0;
    const QRectF place(left, top, width, height);
    constexpr int Classic = 48; // later ones are what new charts look like anyway
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *frame = makeChart(factory, kind, isPlaced ? &place : nullptr);
        zbase::tv_stdptr<ZavChart> chart;
        // The style is applied while the maker still runs, so it belongs to the same call as the
        // new chart. Styles outside 1 to 48 are passed over without an error.
        if (style >= 1 && style <= Classic && SUCCEEDED(createChart(this, frame, chart.put())))
            chart->put_ChartStyle(KVariant(style));
        return frame;
    };
    const HRESULT hr = add("AddChart2", result, make, style, type, left, top, width, height, newLayout);
    // Selecting happens after add has finished, and its answer is ignored: a chart on a page that
    // isn't shown is still a success.
    if (SUCCEEDED(hr) && result)
        (*result)->Select(KVariant(true)); // where its slide is shown
    return hr;
}

// ---- Diagrams ----

HRESULT KVynShapes::AddSmartArt(VARIANT layout, float left, float top, float width, float height, Shape **result)
{
    const bool isMissing = VariantArg(layout).isMissing();
    // A layout left out is fine and leads to an empty id for makeDiagram. One that is given but
    // not found is an error.
    const smartart::CatalogueEntry *entry = isMissing ? nullptr : diagramLookOf(smartart::layouts(), layout);
    if ((!entry && !isMissing) || !isFinite({ left, top, width, height }))
        return E_INVALIDARG;
    const bool isPlaced = left != -1 && top != -1 && width > 0 && height > 0;
    const QRectF place(left, top, width, height);
    return add(
        "AddSmartArt", result,
        [&](KDynamicShapeFactory &) {
            // Unlike with tables, a place that is only partly given isn't lost. The diagram is
            // made without one and then moved: left 100 with the rest at -1 shifts it sideways and
            // keeps its size.
            GroupShape *diagram = makeDiagram(m_tree.get(), entry ? entry->id : QString(), isPlaced ? &place : nullptr);
            if (diagram && !isPlaced)
                moveWhereAsked(diagram, left, top, width, height);
            return diagram;
        },
        left, top, width, height);
}

// ---- Pictures ----

AbstractShape *KVynShapes::placePicture(
    KDynamicShapeFactory &factory, const Fill &picture, const QRectF &place, bool toPlaceholder)
{
    // Shared by pictures, media, controls and embedded objects, which all show a picture as their
    // face. The cast relies on createNormalShape giving this class for a tree of this program.
    auto *shape = static_cast<VynIndividualShape *>(factory.createNormalShape(ShapeRect, false));
    if (!shape)
        return nullptr;
    shape->setPicture(picture);
    shape->setLock(LockAspect, true);
    // The natural size is fitted to the page first and then used by placeFor, which keeps the
    // proportions when one side is missing. Two negative coordinates centre the picture, even if
    // its size is given.
    setPageRect(shape, placeFor(place, adjustShapeSizeToPage(naturalSizeOf(picture), pageSizeOf(m_tree.get()))));
    // Comes last, so the picture already has its fill and place when an empty placeholder is
    // looked for.
    if (toPlaceholder)
        fillEmptyPlaceholder(shape, PlaceholderPicture);
    return shape;
}

HRESULT KVynShapes::AddPicture(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top,
    float width, float height, Shape **result)
{
    const QString path = resolveDocumentRelativePath(document(), bstrToQString(fileName));
    Fill picture;
    if (!document() || !isFinite({ left, top, width, height }))
        return document() ? E_INVALIDARG : E_FAIL;
    // Without a link the picture is stored whatever saveWithDocument says, since it would
    // otherwise be nowhere.
    const PictureFile way = linkToFile == zavFalse ? PictureFile::Stored
        : saveWithDocument == zavFalse             ? PictureFile::Linked
                                                   : PictureFile::StoredAndLinked;
    // Reading happens outside add: a file that can't be read gives its own error code instead of
    // the E_FAIL of a null maker, and the page stays as it was.
    HRESULT hr = readPicture(m_tree.get(), path, way, &picture);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    if (SUCCEEDED(hr))
        hr = m_tree->GetDrawingDataMgr(data.put());
    if (FAILED(hr))
        return hr;
    // The whole path is used as the description only for linked pictures whose place the link
    // folder doesn't tell. All others get the file name without its last ending: "trip.day1" for
    // trip.day1.png.
    const bool tellsPath = way != PictureFile::Stored && !drawing::linkFolderOf(data->pictureStore()).tellsPlace(path);
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = placePicture(factory, picture, { left, top, width, height }, false);
        if (shape)
            describeByFile(shape, tellsPath ? path : QFileInfo(path).completeBaseName());
        return shape;
    };
    return add("AddPicture", result, make, fileName, linkToFile, saveWithDocument, left, top, width, height);
}

HRESULT KVynShapes::AddMediaObject(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top,
    float width, float height, Shape **result)
{
    const QString path = resolveDocumentRelativePath(document(), bstrToQString(fileName));
    const bool isLinked = linkToFile != zavFalse, isStored = saveWithDocument != zavFalse;
    // A medium that is neither linked nor stored would have no source, so that pair is refused.
    if (!document() || !isFinite({ left, top, width, height }) || !(isLinked || isStored))
        return document() ? E_INVALIDARG : E_FAIL;
    NewMedium medium;
    // Linked only when it isn't to be stored as well: with both flags set the medium is read as a
    // stored one.
    const HRESULT hr = readMedium(m_tree.get(), path, isLinked && !isStored, &medium);
    if (FAILED(hr))
        return hr;
    const auto make = [&](KDynamicShapeFactory &factory) {
        // No placeholder yet: which one fits depends on the kind of medium and is settled below,
        // once the media data is set.
        AbstractShape *shape = placePicture(factory, medium.face, { left, top, width, height }, false);
        if (!shape)
            return shape;
        shape->setMedia(medium.atom.get());
        shape->setMediaType(medium.isVideo ? MediaVideoFile : MediaSoundFile);
        const QUrl page = webPageOf(medium.atom.get());
        shape->setNameValue(medium.name);
        describeByFile(shape, page.isEmpty() ? medium.name : page.toDisplayString());
        // A click in the show plays it, in other programs too.
        if (const auto click = ShapeAction(shape, IKActionSettingsImpl::MouseClick).record(true))
            click->SetAction(PlayMedium);
        // The sign of a sound is small: it goes only where somebody wants it.
        if (medium.isVideo)
            fillEmptyPlaceholder(static_cast<VynIndividualShape *>(shape), PlaceholderMedia);
        else
            fillSelectedPlaceholder(shape);
        // Runs after the placeholders were dealt with, so it works on the shape in its final
        // state.
        offsetInsertedShapes(m_tree.get(), { shape });
        return shape;
    };
    return add("AddMediaObject", result, make, fileName, linkToFile, saveWithDocument, left, top, width, height);
}

HRESULT KVynShapes::AddMediaObjectLinked(BSTR fileName, float left, float top, float width, float height, Shape **result)
{
    return AddMediaObject(fileName, zavTrue, zavFalse, left, top, width, height, result);
}

HRESULT KVynShapes::AddBackgroundSound(const WCHAR *fileName, ZavShape **out)
{
    constexpr float Corner = 7.5; // points
    const QString path = QString::fromUtf16(fileName);
    // The ending is compared in lower case, so the list must hold lower-case endings without the
    // dot.
    if (!out || !m_tree.get() || !mediumEndings(false).contains(QFileInfo(path).suffix().toLower()))
        return E_FAIL;
    Shape *sound = nullptr;
    // AddMediaObject makes an apiCall of its own. This outer one holds adding, moving and turning
    // into background music together.
    const HRESULT hr = apiCall(this, document(), { "KShapes", "AddBackgroundSound" }, [&] {
        const HRESULT added = AddMediaObject(zbase::tv_bstr(path).get(), zavFalse, zavTrue, Corner, -1, -1, -1, &sound);
        if (FAILED(added))
            return added;
        AbstractShape *shape = getCoreShapeOfApiShape(sound);
        const QRectF place = pageRectOf(shape);
        // The height is known only now that the sound exists. On a page 540 high a sign of 40 goes
        // to 540 - 40 - 7.5 = 492.5, in the lower left corner.
        setPageRect(shape, { { Corner, pageSizeOf(m_tree.get()).height() - place.height() - Corner }, place.size() });
        return makeBackgroundMusic(shape);
    });
    // Takes over the reference whether or not the call succeeded, so a sound that was added before
    // a later step failed is still released. The caller's pointer is written only on success.
    const auto holder = zbase::adoptPtr(sound);
    if (SUCCEEDED(hr))
        *out = zbase::tv_stdptr<Shape>(holder).detach();
    return hr;
}

/// Of other controls nothing is known but their class.
static bool isButtonClass(const QString &name)
{
    const auto *kind = zbase::KClassTable::instance().findProgId(name);
    return kind && kind->plainProgId == QLatin1String("Forms.CommandButton");
}

HRESULT KVynShapes::AddOLEControl(BSTR className, float left, float top, float width, float height, Shape **result)
{
    constexpr QSizeF usual(9607, 800);
    // The only member that is given twips. A missing size becomes 9607 x 800 twips, which is
    // 480.35 x 40 points. A left and top of -1 turn into -0.05 and are still negative, so placeFor
    // centres the button.
    const QRectF place(QPointF(left, top) / TwipsPerPoint, QSizeF(width > 0 ? width : usual.width(), height > 0 ? height : usual.height()) / TwipsPerPoint);
    if (!className || !result || !isFinite({ float(place.left()), float(place.top()), float(place.width()), float(place.height()) }))
        return E_INVALIDARG;
    if (!isButtonClass(bstrToQString(className)))
        return REGDB_E_CLASSNOTREG;
    QSet<QString> taken;
    for (const AbstractShape *shape : shapes())
        taken.insert(shape->nameValue());
    QString name;
    // Finds the lowest free number: with CommandButton1 and CommandButton3 on the page the new one
    // is CommandButton2. The empty name gets the loop started.
    for (int number = 1; name.isEmpty() || taken.contains(name); ++number)
        name = QStringLiteral("CommandButton%1").arg(number);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> shown;
    HRESULT hr = m_tree->GetDrawingDataMgr(data.put());
    // The face is painted at the final size and before add, so a failure here leaves the page
    // unchanged.
    if (SUCCEEDED(hr))
        hr = data->pictureStore()->createFromImage(BlipPng, paintButton(name, place.size()), shown.put());
    if (FAILED(hr))
        return hr;
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = placePicture(factory, pictureFill(data.get(), shown.get()), place, false);
        if (shape) {
            // placePicture locked the proportions as for any picture. A button may be stretched
            // freely.
            shape->setLock(LockAspect, false);
            makeButton(shape, name, shown->source()->read());
        }
        return shape;
    };
    return add("AddOLEControl", result, make, className, left, top, width, height);
}

HRESULT KVynShapes::AddOLEObject(float left, float top, float width, float height, BSTR className, BSTR fileName,
    TriState displayAsIcon, BSTR iconFileName, int32_t iconIndex, BSTR iconLabel, TriState link, Shape **result)
{
    const QString path = resolveDocumentRelativePath(document(), bstrToQString(fileName));
    const QFileInfo file(path);
    if (!document() || !isFinite({ left, top, width, height }))
        return document() ? E_INVALIDARG : E_FAIL;
    // The order of the cases matters. Without file and class the object comes from the clipboard,
    // a button class becomes a control, a class alone becomes a blank file that is then embedded,
    // and what remains is a file to embed or link.
    if (!SysStringLen(fileName) && !SysStringLen(className)) {
        const auto paste = [&](KDynamicShapeFactory &) -> AbstractShape * {
            zbase::tv_stdptr<vynoldapi::ShapeRange> pasted;
            zbase::tv_stdptr<Shape> object;
            if (FAILED(PasteSpecial(PasteObject, displayAsIcon, iconFileName, iconIndex, iconLabel, link, pasted.put()))
                || FAILED(pasted->Item(KVariant(1), object.put())))
                return nullptr;
            // Pasting has already given the object a place, so only the values the script gave are
            // changed.
            moveWhereAsked(getCoreShapeOfApiShape(object.get()), left, top, width, height);
            return getCoreShapeOfApiShape(object.get());
        };
        return add("AddOLEObject", result, paste, left, top, width, height);
    }
    if (isButtonClass(bstrToQString(className)))
        return AddOLEControl(className, left * TwipsPerPoint, top * TwipsPerPoint, width * TwipsPerPoint, height * TwipsPerPoint, result);
    if (!SysStringLen(fileName)) {
        // Empty objects of its own kinds can be made here; other programs don't offer any.
        const TemporaryFolder folder;
        const auto *kind = zbase::KClassTable::instance().findProgId(bstrToQString(className));
        const QString made = folder.filePath(NamedText("Presentation").text() + (kind ? kind->extensions.section(QLatin1Char(' '), 0, 0) : QString()));
        if (!isPaintedHere(made) || !writeBlankPresentation(made))
            return REGDB_E_CLASSNOTREG;
        return AddOLEObject(left, top, width, height, nullptr, zbase::tv_bstr(made).get(), displayAsIcon, iconFileName, iconIndex, iconLabel, zavFalse, result);
    }
    constexpr qint64 Largest = 1 << 30; // the wrapping counts in 32 bits
    const bool isLinked = link != zavFalse;
    if (!isLinked && file.size() > Largest)
        return E_OUTOFMEMORY;
    const zbase::ByteSourcePtr bytes = file.isFile() ? zbase::fileSource(path) : nullptr;
    if (!bytes)
        return file.exists() ? STG_E_ACCESSDENIED : STG_E_FILENOTFOUND;
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> sign;
    HRESULT hr = m_tree->GetDrawingDataMgr(data.put());
    QImage picture;
    const bool asIcon = displayAsIcon != zavFalse || FAILED(pictureOfFile(path, nullptr, &picture));
    const QString label = SysStringLen(iconLabel) ? bstrToQString(iconLabel) : file.fileName();
    if (asIcon)
        picture = signOfFile(path, label, bstrToQString(iconFileName), iconIndex);
    if (SUCCEEDED(hr))
        hr = picture.isNull() ? E_INVALIDARG : data->pictureStore()->createFromImage(BlipPng, picture, sign.put());
    if (FAILED(hr))
        return hr;
    const EmbeddedFile object { isLinked ? drawing::linkFolderOf(data->pictureStore()).nameForOwn(file.absoluteFilePath()) : file.fileName(), isLinked ? QByteArray() : bytes->read(), isLinked };
    const auto make = [&](KDynamicShapeFactory &factory) {
        AbstractShape *shape = placePicture(factory, pictureFill(data.get(), sign.get()), { left, top, width, height }, false);
        if (shape) {
            shape->setNameValue(QStringLiteral("Object %1").arg(shape->id() - 1));
            describeByFile(shape, file.fileName());
            KVynOleCoreObject::embed(shape, object, asIcon, label);
            if (isLinked) {
                Gate::allow(Asker::of(document()), Wish::ReadFile, file.absoluteFilePath());
                links::follow(shape);
            } else {
                Gate::allowEmbedded(Asker::of(document()), path, object.bytes);
            }
            // A click in the show opens it.
            if (const auto click = ShapeAction(shape, IKActionSettingsImpl::MouseClick).record(true))
                click->SetAction(RunVerb);
        }
        return shape;
    };
    return add("AddOLEObject", result, make, left, top, width, height, className, fileName, displayAsIcon, iconFileName, iconIndex,
        iconLabel, link);
}

HRESULT KVynShapes::InsertPicture(IKBlipAtom *picture, const QRectF &place, bool toPlaceholder, ZavShape **out)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    if (!picture || !document() || FAILED(m_tree->GetDrawingDataMgr(data.put())))
        return picture ? E_FAIL : E_INVALIDARG;
    const Fill fill = pictureFill(data.get(), picture);
    if (fill.isNull())
        return E_INVALIDARG;
    Shape *shape = nullptr;
    const HRESULT hr = add("AddPictureFromImage", out ? &shape : nullptr,
        [&](KDynamicShapeFactory &factory) { return placePicture(factory, fill, place, toPlaceholder); });
    if (out)
        *out = shape;
    return hr;
}

HRESULT KVynShapes::CompressPictures(double dpi, bool deleteCropped)
{
    if (!document())
        return E_FAIL;
    const auto format = zbase::adoptPtr(zbase::KComObject<KVynPictureFormat>::create());
    format->init(this, formatTargetOf(rangeOf(shapes()).get()));
    return format->Compress(dpi, deleteCropped);
}

// ---- Placeholders and text boxes ----

HRESULT KVynShapes::AddPlaceholder(int32_t type, float left, float top, float width, float height, Shape **result)
{
    constexpr int VerticalTitle = 5, VerticalBody = 6, VerticalObject = 17;
    if (type < 0 || !isFinite({ left, top, width, height }))
        return E_INVALIDARG;
    const bool vertical = type == VerticalTitle || type == VerticalBody || type == VerticalObject;
    const auto make = [&](KDynamicShapeFactory &) {
        VynIndividualShape *shape = m_tree->getSlide()->addPlaceholder(VyPlaceholder2Placeholder(type), vertical);
        if (shape)
            moveWhereAsked(shape, left, top, width, height);
        return shape;
    };
    return add("AddPlaceholder", result, make, type, left, top, width, height);
}

HRESULT KVynShapes::InsertDefaultTextBox(bool isTheme, int index, ZavShape **out)
{
    TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
    AbstractShape *wanted = isTheme ? boxes.getThemeTextBox(index) : boxes.getUserTextBox(index);
    if (!wanted || !document())
        return wanted ? E_FAIL : E_INVALIDARG;
    Shape *object = nullptr;
    const HRESULT hr = add("InsertDefaultTextBox", out ? &object : nullptr, [&](KDynamicShapeFactory &) {
        AbstractShape *box = TextBoxDataMgr::copyTo(m_tree.get(), wanted);
        if (box) {
            fitLetters(box, m_tree->getSlide()->getPresentation());
            const QRectF place = placeOfTypedTextBox(m_tree->getSlide(), box, box->transform2D() ? box->transform2D()->rect() : QRectF());
            box->setOffset(place.topLeft());
            box->setExtents(place.size());
        }
        return box;
    });
    if (out)
        *out = object;
    return hr;
}

HRESULT KVynShapes::InsertShape(AbstractShape *shape, const QRectF &place, ZavShape **out)
{
    if (!shape || shape->getParent())
        return E_INVALIDARG;
    Shape *object = nullptr;
    const HRESULT hr = add("InsertShape", out ? &object : nullptr, [&](KDynamicShapeFactory &) {
        const QSizeF natural = shape->extents() / EmuPerPoint;
        m_tree->insertChild(m_tree->getChildCount(), shape);
        setPageRect(shape, placeFor(place, natural));
        return shape;
    });
    if (out)
        *out = object;
    return hr;
}

// ---- The clipboard ----

HRESULT KVynShapes::paste(const char *method, const PasteWish &wish, vynoldapi::ShapeRange **result)
{
    ShapeList added;
    const HRESULT hr = apiCall(this, document(), { "KShapes", method }, [&] {
        const HRESULT pasted = pasteOntoPage(vynMimeData::getClipboardMimeData(m_tree->getSlide()->getPresentation()), m_tree.get(), wish, &added);
        offsetInsertedShapes(m_tree.get(), added);
        return pasted;
    });
    return FAILED(hr) || !result ? hr : createShapeRangeObject(GetParent(), rangeOf(added).get(), result);
}

HRESULT KVynShapes::Paste(vynoldapi::ShapeRange **result)
{
    return paste("Paste", {}, result);
}

HRESULT KVynShapes::PasteSpecial(
    int32_t dataType, TriState displayAsIcon, BSTR iconFile, int32_t iconIndex, BSTR iconLabel, TriState link, vynoldapi::ShapeRange **result)
{
    PasteWish wish { PasteDataType(dataType) };
    wish.object = { link != zavFalse, displayAsIcon != zavFalse, bstrToQString(iconFile), iconIndex, bstrToQString(iconLabel) };
    return paste("PasteSpecial", wish, result);
}

HRESULT KVynShapes::_AddCanvas(float, float, float, float, ZavShape **)
{
    return E_NOTIMPL;
}

static HRESULT addWebExtension(
    KVynShapes *shapes, BSTR url, int kind, const QRectF &place, const std::map<QString, QJsonValue> &properties, vynoldapi::Shape **result)
{
    const QUrl address = QUrl::fromUserInput(bstrToQString(url));
    const HRESULT hr = shapes->AddMediaObject(zbase::tv_bstr(linkToWebPage(address)).get(), zavTrue, zavFalse, float(place.x()), float(place.y()),
        float(place.width()), float(place.height()), result);
    if (SUCCEEDED(hr))
        KVynWebExtension(getCoreShapeOfApiShape(*result)).init(kind);
    for (const auto &[name, value] : properties) {
        if (SUCCEEDED(hr) && !value.isNull())
            KVynWebExtension(getCoreShapeOfApiShape(*result)).SetProperty(name, value);
    }
    return hr;
}

static QJsonValue textIn(BSTR text) { return SysStringLen(text) ? QJsonValue(bstrToQString(text)) : QJsonValue(); }

static QRectF inTheMiddle(const QSizeF &page, const QSizeF &size)
{
    return { QPointF(page.width() - size.width(), page.height() - size.height()) / 2, size };
}

HRESULT KVynShapes::_AddWebExtension(BSTR key, BSTR url, int32_t kind, ZavShape **result)
{
    constexpr double Share = 0.7;
    if (!result || !m_tree.get())
        return result ? E_FAIL : E_INVALIDARG;
    const QSizeF page = pageSizeOf(m_tree.get());
    zbase::tv_stdptr<Shape> shape;
    const HRESULT hr = apiCall(this, document(), { "KShapes", "_AddWebExtension", NamedText("Insert WebExtension").text() }, [&] {
        return addWebExtension(this, url, kind, inTheMiddle(page, page * Share), { { QStringLiteral("key"), textIn(key) } }, shape.put());
    });
    if (SUCCEEDED(hr))
        *result = shape.detach();
    return hr;
}

HRESULT KVynShapes::AddWebExtensionShape(
    BSTR url, int32_t first, int32_t second, int32_t third, BSTR key, float left, float top, float width, float height, Shape **result)
{
    constexpr QSizeF Usual(500, 375); // points
    if (!result || !m_tree.get())
        return result ? E_FAIL : E_INVALIDARG;
    const bool hasPlace = left != -1 && top != -1 && width >= 0 && height >= 0;
    const QRectF place = hasPlace ? QRectF(left, top, width, height) : inTheMiddle(pageSizeOf(m_tree.get()), Usual);
    const QJsonValue values = first || second || third ? QJsonValue(QJsonArray { first, second, third }) : QJsonValue();
    return apiCall(this, document(), { "KShapes", "AddWebExtensionShape", NamedText("Insert WebExtension").text() },
        [&] { return addWebExtension(this, url, KVynWebExtension::WithWorkbook, place, { { QStringLiteral("key"), textIn(key) }, { QStringLiteral("values"), values } }, result); });
}
