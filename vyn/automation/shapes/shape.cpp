/*
 * Lets scripts and the program work with one shape. The object holds a range with just this shape,
 * so what KShapeFace does for ranges works here too, and single() gives the shape back or null
 * when there is none to act on. Most changes go through changeEach, changeAll or apiCall, while
 * questions read the shape or its visual directly. Callers measure in points, layers in twips and
 * shapes in EMU, so methods about places convert on the way. The makers at the end wrap shapes for
 * scripts and find the shape behind an object again.
 */
#include "vyn/automation/shapes/shape.h"

#include "core/base/class_table.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/file_description.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/rubber.h"
#include "core/drawing/shape_id.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/svg_to_shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/root_model.h"
#include "core/paint/variant_image.h"
#include "core/runtime/log.h"
#include "core/store/trans_command.h"
#include "core/store/transaction_tool.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/diagrams/smart_art.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/filters/outside_program.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTimer>

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

void KVynShape::init(IKCoreObject *parent, AbstractShape *shape)
{
    // The temporary pointer from rangeOf lets go of the range at the end of this statement, so the
    // base has to hold its own reference by then.
    KShapeFace::init(parent, rangeOf({ shape }).get());
}

HRESULT KVynShape::queryCore(void **out)
{
    // The core shape is another object than this one, so the query goes on to the shape's own
    // QueryInterface.
    AbstractShape *shape = single();
    return shape ? shape->QueryInterface(iidOf<IKShape>(), out) : E_NOINTERFACE;
}

// ---- What only single shapes do ----

HRESULT KVynShape::Duplicate(ZavShape **result)
{
    vynoldapi::ShapeRange *copies = nullptr;
    // Picks the overload for ranges, which does the copying. The holder then owns the range and
    // releases it on each way out.
    const HRESULT hr = Duplicate(&copies);
    const tv_stdptr<vynoldapi::ShapeRange> holder = zbase::adoptPtr(copies);
    // A null result isn't an error: the copy has been made, only nobody wants its object.
    if (FAILED(hr) || !result)
        return hr;
    vynoldapi::Shape *copy = nullptr;
    // Only one shape was duplicated, so its copy is item 1, counted from 1.
    const HRESULT found = holder->Item(KVariant(1), &copy);
    *result = copy;
    return found;
}

HRESULT KVynShape::Ungroup(ZavShapeRange **result)
{
    ShapeList members;
    const HRESULT hr = changeAll("Ungroup", [&](const ShapeList &all) {
        members = ungroupShapes(all);
        return members.isEmpty() ? E_FAIL : S_OK;
    });
    // Here, too, a null result is allowed and the group is dissolved all the same.
    // KVynShapeRange::Ungroup differs: it insists on a result and also selects the members.
    if (FAILED(hr) || !result)
        return hr;
    vynoldapi::ShapeRange *range = nullptr;
    const HRESULT made = createShapeRangeObject(GetParent(), rangeOf(members).get(), &range);
    *result = range;
    return made;
}

/// Ids are no part of what a shape's record keeps for undoing. The other one stays reserved: no new shape takes it meanwhile.
class IdChange final : public AbstractCommand {
public:
    static constexpr int Kind = KeepRepeats | 0x79;

    // Made after the shape has taken its new id, so former is the one to keep waiting for undo.
    IdChange(AbstractShape *shape, unsigned former)
        : m_shape(shape)
        , m_ids(shape->shapeTree()->getIDAllocate()->pool())
        , m_other(former)
    {
        m_ids->insert(m_other);
    }
    // Once the command is gone, nothing can bring the waiting id back, and it is free for new
    // shapes.
    ~IdChange() override { m_ids->remove(m_other); }
    // Redo and undo are the same swap, because m_other holds whichever id the shape doesn't have
    // at the moment.
    void redo() override { exchange(); }
    void undo() override { exchange(); }

private:
    // With the shape at 9 and 4 waiting, 4 is released, the shape takes it, and 9 is reserved in
    // its place. The release has to come before setId, which can refuse an id, and the new
    // reservation after it, when m_other has its new value.
    void exchange()
    {
        const unsigned now = m_shape->id();
        m_ids->remove(m_other);
        m_shape->setId(std::exchange(m_other, now));
        m_ids->insert(m_other);
    }
    const ObjectRef<AbstractShape> m_shape;
    // Shared ownership, so the destructor can still reach the pool if the tree went away before
    // the command.
    const std::shared_ptr<ShapeIdPool> m_ids;
    // The id that the shape does not have right now.
    unsigned m_other;
};

HRESULT KVynShape::put_Id(int32_t value)
{
    // Ids are unsigned. A negative number would turn into a huge one in the cast below, so it is
    // refused here together with 0.
    if (value <= 0)
        return E_INVALIDARG;
    const auto change = [=](AbstractShape *shape) {
        const unsigned former = shape->id();
        if (!shape->setId(unsigned(value)))
            return E_INVALIDARG;
        AbstractRootModel *root = shape->shapeTree() ? shape->shapeTree()->getRootModel() : nullptr;
        // Without a real change there is nothing to undo, and without a transaction tool there is
        // nowhere to record it. The new id stays in both cases.
        if (former == shape->id() || !root || !root->transactionTool())
            return S_OK;
        // The setId above has already done the work; the command only carries the former id for
        // the way back.
        const auto step = zbase::adoptPtr<IKTransCommand>(zbase::KComObject<KCommandAdapter>::create(new IdChange(shape, former), int(IdChange::Kind)));
        root->transactionTool()->appendCommand(step.get(), 0);
        return S_OK;
    };
    return changeEach("put_Id", change, value);
}

HRESULT KVynShape::get_HasSmartArt(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->hasSmartArt()); });
}

HRESULT KVynShape::get_SmartArt(IKCoreObject **result)
{
    // A shape without a diagram fails instead of giving an empty object.
    return ofSingle(result, [&](AbstractShape *shape, IKCoreObject **out) {
        return shape->hasSmartArt() ? createSmartArt(this, shape, out) : E_FAIL;
    });
}

HRESULT KVynShape::ConvertTextToSmartArt(VARIANT layout)
{
    // The layout is looked up once, before any change begins, so an unknown one leaves the shapes
    // alone and gives E_ACCESSDENIED.
    const smartart::CatalogueEntry *entry = diagramLookOf(smartart::layouts(), layout);
    if (!entry)
        return E_ACCESSDENIED;
    return changeEach("ConvertTextToSmartArt",
        [&](AbstractShape *shape) { return textToDiagram(shape, entry->id) ? S_OK : E_FAIL; });
}

HRESULT KVynShape::ConvertSvgToShape(ZavShapeRange **result)
{
    AbstractShape *picture = single();
    if (!result || !picture)
        return result ? E_FAIL : E_INVALIDARG;
    const SvgToShapeConverter converter(picture);
    // Tested before apiCall, so that a picture that can't be converted doesn't begin a change.
    if (!converter.convertCheck())
        return E_FAIL;
    AbstractShape *made = nullptr;
    const HRESULT hr = apiCall(this, documentOf(picture), { "KShape", "ConvertSvgToShape" }, [&] {
        // Conversion and removal of the picture belong to one call. The picture is deleted only
        // once the new shape exists, so a failed conversion doesn't lose it.
        made = converter.convert();
        return made ? Delete() : E_FAIL;
    });
    vynoldapi::ShapeRange *range = nullptr;
    const HRESULT answer = FAILED(hr) ? hr : createShapeRangeObject(GetParent(), rangeOf({ made }).get(), &range);
    *result = range;
    return answer;
}

HRESULT KVynShape::get_OLEFormat(ZavOLEFormat **result)
{
    return ofSingle(result, [&](AbstractShape *shape, ZavOLEFormat **out) {
        return shape->isOleObjectShape() || shape->isControlShape() ? createOleFormat(this, shape, out) : E_FAIL;
    });
}

HRESULT KVynShape::get_EnglishName(BSTR *result)
{
    // A name that somebody gave the shape is answered as it is; only a built-in name has an
    // English form.
    const AbstractShape *shape = single();
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(shape->hasCustomName() ? shape->getOriginalName() : shape->getEnglishName());
    return S_OK;
}

HRESULT KVynShape::get_OcrText(BSTR *result)
{
    const AbstractShape *shape = single();
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    // E_NOTIMPL says that the shape is no picture. Other failures below use different codes, so
    // callers can tell them apart.
    if (!shape->isPicture())
        return E_NOTIMPL;
    constexpr double Fine = 2; // programs that read pictures want 300 pixels to an inch
    // Lives until the end of the method, since the outside program reads the picture from this
    // folder.
    const TemporaryFolder folder;
    const QString picture = folder.filePath(QStringLiteral("picture.png"));
    QByteArray text;
    // From here on hr carries the first failure along: without a folder nothing is exported, and
    // without an exported picture no program is started.
    HRESULT hr = folder.isValid() ? exportShapesToImageFile(shapes(), picture, Fine) : STG_E_WRITEFAULT;
    if (SUCCEEDED(hr))
        hr = runOutsideProgram(QStringLiteral("Support/TextReaderCommand"), { { QLatin1String("{file}"), picture } }, nullptr, &text);
    if (SUCCEEDED(hr))
        *result = bstrFrom(QString::fromUtf8(text).trimmed());
    else if (hr == E_NOTIMPL)
        zrt::reportProblem(QCoreApplication::translate("KVynShape", "Text in pictures is read by the program “tesseract”, which is not installed."));
    // E_NOTIMPL from the outside program means that it isn't installed. This has been reported
    // above and becomes E_FAIL, so it can't be mistaken for the answer about shapes that are no
    // pictures.
    return hr == E_NOTIMPL ? E_FAIL : hr;
}

HRESULT KVynShape::get_HasWebExtension(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->isWebExtensionHostShape() || isWebPage(shape)); });
}

HRESULT KVynShape::get_WebExtension(IKCoreObject **result)
{
    // A shape without a web extension is no failure: the answer is S_OK and no object is made.
    // get_SmartArt and get_OLEFormat fail in that case.
    return ofSingle(result, [&](AbstractShape *shape, IKCoreObject **out) {
        return shape->isWebExtensionHostShape() || isWebPage(shape) ? createWebExtension(this, shape, out) : S_OK;
    });
}

HRESULT KVynShape::ExportImage(BSTR fileName)
{
    return exportShapesToImageFile(shapes(), bstrToQString(fileName), 1);
}

HRESULT KVynShape::Export(BSTR fileName, int32_t filter, int32_t scaleWidth, int32_t scaleHeight, int32_t)
{
    return exportPictureFile(shapes(), bstrToQString(fileName), filter, scaleWidth, scaleHeight);
}

// ---- What the program asks: the shape behind ----

HRESULT KVynShape::GetCoreInterface(const GUID &id, void **out)
{
    AbstractShape *shape = single();
    if (!out || !shape)
        return out ? E_FAIL : E_INVALIDARG;
    // A shape doesn't offer the document as one of its interfaces, so this id is answered
    // separately, with a reference added for the caller. Everything else is up to the shape.
    if (id != iidOf<IKDocument>())
        return shape->QueryInterface(id, out);
    IKDocument *document = documentOf(shape);
    document->AddRef();
    *out = document;
    return S_OK;
}

HRESULT KVynShape::GetShapeRange(ZavShapeRange **out)
{
    vynoldapi::ShapeRange *object = nullptr;
    // Hands on the range that this object already holds instead of building a new one.
    const HRESULT hr = out ? createShapeRangeObject(GetParent(), range(), &object) : E_INVALIDARG;
    if (out)
        *out = object;
    return hr;
}

HRESULT KVynShape::GetChildRange(ZavShapeRange **out)
{
    if (!out)
        return E_INVALIDARG;
    ShapeList children;
    // Only the direct children: a group inside the group appears as one shape. For a shape that
    // isn't a group the cast gives null, the loop doesn't run, and the answer is an empty range
    // with no error.
    const auto *group = dynamic_cast<GroupShape *>(single());
    for (int i = 0; group && i < group->childCount(); ++i)
        children.append(group->childAt(i));
    vynoldapi::ShapeRange *object = nullptr;
    const HRESULT hr = createShapeRangeObject(GetParent(), rangeOf(children).get(), &object);
    *out = object;
    return hr;
}

// ---- Place ----

QRectF KVynShape::GetRect()
{
    const AbstractShape *shape = single();
    return shape ? pageRectOf(shape) : QRectF();
}

HRESULT KVynShape::SetRect(const QRectF &rect)
{
    return changeEach("SetRect", [&](AbstractShape *shape) { return setPageRect(shape, rect); });
}

// An anchor answers in twips, the shape itself in EMU, and both become points: 20 twips and 12700
// EMU are each one point. The shape's own offset and extents serve only if there is no anchor or
// it can't tell.
QRectF KVynShape::GetAnchorRect()
{
    AbstractShape *shape = single();
    IKClientAnchor *anchor = shape ? shape->GetClientAnchor() : nullptr;
    RECT place {};
    if (anchor && SUCCEEDED(anchor->GetAnchor(shape, &place)))
        return { place.left / TwipsPerPoint, place.top / TwipsPerPoint, place.width() / TwipsPerPoint, place.height() / TwipsPerPoint };
    return shape ? QRectF(shape->offset() / EmuPerPoint, shape->extents() / EmuPerPoint) : QRectF();
}

HRESULT KVynShape::SetAnchorRect(const QRectF &rect)
{
    AbstractShape *shape = single();
    // Rounds to whole twips, since the anchor takes integers. The far edges below are position
    // plus size, because right() and bottom() of a QRect lie one less: 10 points at x = 5 run from
    // 100 to 300, where right() would say 299.
    const QRect place = QRectF(rect.topLeft() * TwipsPerPoint, rect.size() * TwipsPerPoint).toRect();
    return shape ? shape->SetAnchorData(place.x(), place.y(), place.x() + place.width(), place.y() + place.height()) : E_FAIL;
}

HRESULT KVynShape::SetSizeProperties(const QSize &size)
{
    AbstractShape *shape = single();
    // The loop counts upwards from PropSpaceLeft, so the four property ids have to follow one
    // another in the order of this array. The first two are set to 0 and the last two take the
    // size.
    const int space[] = { 0, 0, size.width(), size.height() };
    for (int i = 0; shape && i < 4; ++i)
        shape->SetProperty(uint32_t(PropSpaceLeft + i), ZVALUE(space[i]));
    return shape ? S_OK : E_FAIL;
}

QTransform KVynShape::GetLayerTransform()
{
    const AbstractShape *shape = single();
    if (!shape)
        return {};
    // Qt applies the factors from left to right: points to EMU, then the shape's way to the page,
    // then back to points. The scales don't simply cancel out, since the shift in the middle is in
    // EMU: x = 1 becomes 12700, a shift of 25400 makes it 38100, and the result is 3 points.
    return QTransform::fromScale(EmuPerPoint, EmuPerPoint) * ownToPage(*shape)
        * QTransform::fromScale(1 / EmuPerPoint, 1 / EmuPerPoint);
}

/// area: QRectF (ShapeVisual *), in twips.
template <class Area>
static HRESULT uniteWith(AbstractShape *shape, QRectF *rect, Area &&area)
{
    ShapeTreeControl *drawing = shape ? drawingOf(shape) : nullptr;
    ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
    if (!rect || !visual)
        return rect ? E_FAIL : E_INVALIDARG;
    // The caller's rectangle grows and isn't replaced, so one rectangle can collect the areas of
    // several shapes.
    const QRectF painted = area(visual);
    *rect |= QRectF(painted.topLeft() / TwipsPerPoint, painted.size() / TwipsPerPoint);
    return S_OK;
}

QRectF rotateRectByQuadrant(const QRectF &rect, double degrees)
{
    // Brings the angle into 0 to below 180, also for negative ones, since fmod keeps the sign: -60
    // becomes 120. Half a turn makes no difference to a rectangle's outline, so 200 counts as 20.
    const double turn = std::fmod(std::fmod(degrees, 180) + 180, 180);
    // From 45 up to but not including 135 degrees the shape lies rather on its side, and width and
    // height change places.
    if (turn < 45 || turn >= 135)
        return rect;
    // Turns about the centre: a rectangle of 40 by 20 at (0, 0) has its centre at (10 + 10, 10)
    // and becomes 20 by 40 at (10, -10).
    QRectF turned(QPointF(), rect.size().transposed());
    turned.moveCenter(rect.center());
    return turned;
}

QRectF KVynShape::GetRotatedRect()
{
    const AbstractShape *shape = single();
    return shape ? rotateRectByQuadrant(pageRectOf(shape), rotationOf(shape)) : QRectF();
}

HRESULT KVynShape::HitTest(const QPointF &point, IZavShapeEx **out)
{
    // This shape only leads to the drawing. The answer can be any shape on it that lies under the
    // point.
    ShapeTreeControl *drawing = single() ? drawingOf(single()) : nullptr;
    if (!out || !drawing)
        return out ? E_FAIL : E_INVALIDARG;
    const QList<AbstractVisual *> visuals = drawing->getVisual()->getHittestSubVisuals();
    // Backwards, so that of several overlapping visuals the last in the list wins.
    for (auto visual = visuals.rbegin(); visual != visuals.rend(); ++visual) {
        // The point comes in points, but visuals work in twips and test in their own coordinates,
        // so it is converted first and then mapped into each of them.
        const QPointF inside = (*visual)->mapFromParent(point * TwipsPerPoint);
        const auto *shape = dynamic_cast<ShapeVisual *>(*visual);
        if (!shape || (*visual)->hitTest(inside.x(), inside.y()).isEmpty())
            continue;
        tv_stdptr<vynoldapi::Shape> object;
        const HRESULT hr = createZavShape(GetParent(), shape->coreShape(), object.put());
        // QueryInterface adds a reference for the caller, so the local holder may release its own.
        return FAILED(hr) ? hr : object->QueryInterface(iidOf<IZavShapeEx>(), reinterpret_cast<void **>(out));
    }
    return E_FAIL;
}

HRESULT KVynShape::AddDirtyRect(QRectF *rect)
{
    return uniteWith(single(), rect, [](ShapeVisual *visual) { return visual->boundaryInLayer(); });
}

HRESULT KVynShape::AddDirtyRectWithHandles(double zoom, QRectF *rect)
{
    const HRESULT hr = AddDirtyRect(rect);
    // The first call has already added the shape's own area. The handles come on top, and how much
    // room they take depends on the zoom.
    return FAILED(hr) ? hr : uniteWith(single(), rect, [=](ShapeVisual *visual) { return calcClippingAreaForHandles(zoom, visual); });
}

QVector<ConnectionSite> KVynShape::GetConnectionSites()
{
    const AbstractShape *shape = single();
    return shape ? formOf(shape).connectionSites(placeOf(*shape).size(), 1 / EmuPerPoint)
                 : QVector<ConnectionSite>();
}

HRESULT KVynShape::UpdateConnections()
{
    AbstractShape *shape = single();
    return shape ? KConnectHelper2::UpdateAllConnections(shape) : E_FAIL;
}

// ---- Capabilities ----

bool isFeatureAllowed(AbstractShape *shape, ShapeFeature feature)
{
    // For a group, one member that allows the feature is enough, at any depth. An empty group
    // allows nothing, not even Any.
    if (const auto *group = dynamic_cast<GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i) {
            if (isFeatureAllowed(group->childAt(i), feature))
                return true;
        }
        return false;
    }
    // Settled before the test for graphic data, because charts and tables do allow Any, though not
    // Form. After that test they would get false for both.
    if (feature == ShapeFeature::Form || feature == ShapeFeature::Any)
        return feature == ShapeFeature::Any || !(shape->hasChart() || shape->hasTable());
    if (shape->hasGraphicData() || shape->isControlShape())
        return false;
    switch (feature) {
    case ShapeFeature::Fill:
    case ShapeFeature::GradientFill:
        return Shape_Imp::_isGeoFillOK(shape);
    case ShapeFeature::Shadow:
        return Shape_Imp::_isGeoShadowOK(shape);
    case ShapeFeature::LineEnds: {
        const int form = shape->geometryType();
        // Compares the numbers of the geometry types, so this depends on the enumeration's order:
        // whatever is inserted between ShapeArc and ShapeAccentBorderCallout3 counts as open, too.
        // A custom form counts only while its path isn't closed, and ink and SVG are always left
        // out.
        const bool isOpen = form == ShapeLine || (form >= ShapeArc && form <= ShapeAccentBorderCallout3) || form == ShapeCloudCallout;
        return !shape->hasInk() && !shape->hasSvg() && (isOpen || (form == ShapeCustom && !shape->isCloseCustomPath()));
    }
    case ShapeFeature::ThreeD:
        // Depth needs a surface to show on, so either the fill or the line has to be something
        // other than none.
        return Shape_Imp::_isGeo3DOK(shape)
            && (Imp_Helper::GetFillFormatImp(shape)->_getFill(shape).type() != FillNone
                || Imp_Helper::GetLineFormatImp(shape)->_getLine(shape).fill().type() != FillNone);
    case ShapeFeature::TextEffect:
        return canAddText(shape);
    case ShapeFeature::Flip:
        return canFlip(shape);
    default:
        return false;
    }
    return false;
}

bool KVynShape::IsFeatureAllowed(ShapeFeature feature)
{
    AbstractShape *shape = single();
    return shape && isFeatureAllowed(shape, feature);
}

static int singleStrokeStateDeep(const AbstractShape *shape)
{
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i) {
        // The first member whose state isn't 1 decides for the whole group: states 1, 0, -1 give
        // 0. If all have 1, or there are no members, the group gets 1. Charts and tables have -1.
        const int state = singleStrokeStateDeep(group->childAt(i));
        if (state != 1)
            return state;
    }
    return group ? 1 : shape->hasChart() || shape->hasTable() ? -1 : needsSingleStroke(shape);
}

int KVynShape::GetSingleStrokeState()
{
    const AbstractShape *shape = single();
    return shape ? singleStrokeStateDeep(shape) : -1;
}

bool KVynShape::IsOleControlKind()
{
    const AbstractShape *shape = single();
    return shape && shape->isControlShape();
}

bool KVynShape::CanAddText()
{
    const AbstractShape *shape = single();
    return shape && canAddText(shape);
}

bool KVynShape::CanRotate()
{
    const AbstractShape *shape = single();
    return shape && shape->canRotate();
}

bool KVynShape::IsMathShape()
{
    const AbstractShape *shape = single();
    return shape && shape->isMath();
}

bool KVynShape::CanSetAsDefault()
{
    const AbstractShape *shape = single();
    return shape && canBeDefault(shape);
}

// Looks at the leaves, so a trait is also found deep inside a group, where the group itself
// wouldn't show it.
template <class Test>
static bool anyMember(IKShapeRange *range, Test &&test)
{
    QList<AbstractShape *> leaves;
    _gatherShapes(range, GatherLeaves, leaves);
    return std::any_of(leaves.begin(), leaves.end(), test);
}

bool KVynShape::ContainsInk()
{
    return single() && anyMember(range(), [](const AbstractShape *shape) { return shape->hasInk(); });
}

bool KVynShape::ContainsSvg()
{
    return single() && anyMember(range(), [](const AbstractShape *shape) { return shape->hasSvg(); });
}

bool KVynShape::IsPresentationOleObject()
{
    static const QStringList files { "ppt", "pptx", "pptm", "sld", "sldx", "sldm", "vyd" };
    static constexpr const char *Classes[] = { "{64818D10-4F9B-11CF-86EA-00AA00B929E8}", "{CF4F55F4-8F87-4D47-80BB-5808164BB3F8}",
        "{DC020317-E6E2-4A62-B9FA-B3EFE16626F4}", "{44720444-94BF-4940-926D-4F38FECF2A48}", "{44720444-94BF-4940-926D-4F38FECF2A47}" };
    AbstractShape *shape = single();
    if (!shape || !KVynOleCoreObject::isObject(shape))
        return false;
    const KVynOleCoreObject object(shape);
    const QString program = object.progId();
    // Without a program id, only the file name can tell. suffix() is the part after the last dot,
    // so talk.v2.pptx gives pptx.
    if (program.isEmpty())
        return files.contains(QFileInfo(object.fileName()).suffix());
    CLSID own, known;
    // Different program ids can stand for the same class, so the class ids are compared. A program
    // id that can't be resolved to a class answers false.
    return SUCCEEDED(CLSIDFromProgID(wstr(program), &own)) && std::any_of(std::begin(Classes), std::end(Classes), [&](const char *id) {
        return SUCCEEDED(CLSIDFromString(wstr(QString(QLatin1String(id))), &known)) && own == known;
    });
}

bool KVynShape::IsSlideImage()
{
    const VynIndividualShape *placeholder = asPlaceholder(single());
    // A shape that isn't a placeholder gives null here and therefore false.
    return placeholder && placeholder->placeholderType() == PlaceholderSlideImage;
}

bool KVynShape::CanMerge()
{
    const AbstractShape *shape = single();
    return shape && !shape->isGroupShape() && !shape->isChildShape() && !shape->hasGraphicData()
        && !shape->isOleObjectShape() && !shape->isControlShape() && !shape->isBackground() && !shape->isConnector();
}

bool KVynShape::IsMedia()
{
    const AbstractShape *shape = single();
    return shape && shape->hasMedia();
}

HRESULT KVynShape::ApplyActionButtonDefaults()
{
    // Only S_OK leads to the command below, not S_FALSE. The timer lets it run after control has
    // returned to the event loop, and its lambda captures nothing, so this object may be gone by
    // then.
    const HRESULT hr = document() ? applyActionButtonDefaults(coreShape()) : E_FAIL;
    // Who draws a button wants to say what it does, once it is finished and selected.
    if (hr == S_OK)
        QTimer::singleShot(0, [] { runCommand(CommandCall::here(CmdActionSetting)); });
    return hr;
}

HRESULT KVynShape::FillPlaceholder()
{
    auto *shape = dynamic_cast<VynIndividualShape *>(single());
    // Compression is requested in any case, whether or not a placeholder is found afterwards.
    if (shape)
        requestShapeCompression({ shape });
    // S_FALSE says that nothing was filled. As it passes SUCCEEDED, callers have to compare with
    // S_OK.
    return shape && fillEmptyPlaceholder(shape, PlaceholderPicture) ? S_OK : S_FALSE;
}

HRESULT KVynShape::DeleteByUser()
{
    AbstractShape *shape = single();
    return shape ? deleteByUser(shape) : E_FAIL;
}

HRESULT KVynShape::GetTableFill(vynoldapi::FillFormat **fill)
{
    tv_stdptr<vynoldapi::Table> table;
    tv_stdptr<vynoldapi::CellRange> cells;
    tv_stdptr<vynoldapi::Rows> rows;
    tv_stdptr<vynoldapi::Columns> columns;
    int32_t rowCount = 0, columnCount = 0;
    // Goes through the same objects that scripts use: the counts of rows and columns give the
    // range of cells, and the fill is that of this range. Each step needs the one before, so the
    // first failure ends it.
    if (FAILED(get_Table(table.put())) || FAILED(table->get_Rows(rows.put())) || FAILED(table->get_Columns(columns.put())))
        return E_FAIL;
    rows->get_Count(&rowCount);
    columns->get_Count(&columnCount);
    const HRESULT hr = table->GetCellRange(0, rowCount, 0, columnCount, cells.put());
    return SUCCEEDED(hr) ? cells->get_Fill(fill) : hr;
}

HRESULT KVynShape::Paint(zpt::PainterExt *painter)
{
    AbstractShape *shape = single();
    ShapeTreeControl *drawing = shape ? drawingOf(shape) : nullptr;
    ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
    if (!painter || !visual)
        return painter ? E_FAIL : E_INVALIDARG;
    paintVisual(visual, painter);
    return S_OK;
}

// ---- Text ----

bool KVynShape::HasTextService()
{
    const AbstractShape *shape = single();
    // Answers two cases at once: false without a shape, true for a table.
    if (!shape || shape->hasTable())
        return shape;
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    // A shape that is no placeholder is treated like a body placeholder, so the test of kinds
    // below doesn't rule it out.
    const int kind = placeholder ? placeholder->placeholderType() : int(PlaceholderBody);
    // Placeholders of these kinds wait for contents other than text.
    const bool waits = kind == PlaceholderPicture || kind == PlaceholderChart || kind == PlaceholderTable || kind == PlaceholderDiagram
        || kind == PlaceholderMedia || kind == PlaceholderClipArt;
    return !waits && !shape->isGroupShape() && !shape->hasGraphicData() && !shape->isPicture() && !shape->hasMedia()
        && !shape->isOleObjectShape() && !shape->isControlShape() && canAddText(shape);
}

bool KVynShape::IsViewEditing()
{
    AbstractLayerControl *control = single() ? drawingOf(single()) : nullptr;
    // Follows the active controls inwards until one has no active control inside. Only if that
    // innermost one edits a text frame and has a selection does the shape count as being edited.
    while (AbstractLayerControl *inner = control ? control->getActiveSubLayerCtrl() : nullptr)
        control = inner;
    const auto *text = dynamic_cast<TextFrameControl *>(control);
    return text && text->getTextSelection(false);
}

bool KVynShape::CanEnterText()
{
    return CanAddText() && HasTextService() && !IsViewEditing();
}

HRESULT KVynShape::RefreshAutoFit(bool force, bool setWordWrap)
{
    enum { ShapeFollowsText = 1 };
    AbstractShape *shape = single();
    AbstractTextFrame *text = shape ? shape->textFrame() : nullptr;
    // Without a text frame there is nothing to fit, which is no failure; only a missing shape is.
    if (!text)
        return shape ? S_OK : E_FAIL;
    int autoSize = 0;
    text->GetAutoSize(&autoSize);
    const bool follows = autoSize == ShapeFollowsText;
    // Wrapping comes before fitting, since the height of the text depends on where its lines
    // break.
    if (setWordWrap && follows)
        text->SetWrapText(1);
    // force fits the text even where the shape's size doesn't follow it.
    AbstractTextframeVisual *visual = force || follows ? text->textVisual() : nullptr;
    if (visual)
        visual->autoFit(0);
    return S_OK;
}

HRESULT KVynShape::EnterTextEdit(bool select)
{
    AbstractShape *shape = single();
    ShapeTreeControl *drawing = shape ? drawingOf(shape) : nullptr;
    if (!drawing || !canAddText(shape))
        return E_FAIL;
    // Only a missing frame is made, so entering a shape that already has one doesn't change the
    // document.
    if (!shape->textFrame())
        changeEach("EnterTextEdit", [](AbstractShape *one) { return one->makeTextFrame() ? S_OK : E_FAIL; });
    // Fetched after the frame was made, because there can be no visual for a text frame that
    // doesn't exist yet.
    ShapeVisual *visual = drawing->visualOf(shape);
    AbstractTextframeVisual *text = visual ? visual->textFrameVisual() : nullptr;
    if (!text)
        return E_FAIL;
    text->enterTextEditState();
    // Looked up after the edit state was entered. If there is no such control, the text is still
    // being edited and only the selection is left out.
    auto *control = dynamic_cast<TextFrameControl *>(shape->textFrame()->getLayerControl(text->getContext()));
    IKTextRange *edited = control ? control->getTextRange() : nullptr;
    tv_stdptr<IKTextRange> whole;
    if (select && edited && SUCCEEDED(shape->textFrame()->GetTextRange(whole.put()))) {
        int end = 0;
        // GetPos returns the start and writes the end to its argument. Setting both, the start
        // with 0 and the end with 1, stretches the edited range over the whole text.
        const int start = whole->GetPos(&end);
        edited->SetPos(start, 0);
        edited->SetPos(end, 1);
    }
    return S_OK;
}

HRESULT KVynShape::SetText(const WCHAR *text)
{
    return changeEach("SetText", [=](AbstractShape *shape) {
        tv_stdptr<IKTextRange> range;
        // The order matters: the frame is made only where text is allowed, and the stream is asked
        // of the frame that then exists.
        if (!canAddText(shape) || !shape->makeTextFrame() || !shape->textFrame()->ensureTextStream())
            return E_FAIL;
        const HRESULT hr = shape->textFrame()->GetTextRange(range.put());
        // The length comes from wcslen, so text must not be null and has to end with a zero.
        return FAILED(hr) ? hr : range->InsertText(text, int(wcslen(text)), nullptr);
    });
}

HRESULT KVynShape::SetTextBox(bool textBox)
{
    // The comma expression discards what the setter returns and reports S_OK.
    return changeEach("SetTextBox", [=](AbstractShape *shape) { return shape->setTextBox(textBox), S_OK; });
}

// ---- Pictures ----

QSizeF KVynShape::GetOriginalSize()
{
    const AbstractShape *shape = single();
    return shape ? originalSizeOf(shape) : QSizeF();
}

bool KVynShape::CanChangePicture()
{
    const AbstractShape *shape = single();
    return shape && hasPicture(shape) && !shape->isOleObjectShape();
}

HRESULT KVynShape::ChangePicture(const WCHAR *fileName)
{
    auto *page = single() ? dynamic_cast<VynShapeTree *>(single()->shapeTree()) : nullptr;
    Fill picture;
    const QString path = toQString(fileName);
    // A linked picture is replaced by a linked one, while others get the new file stored in the
    // document.
    const bool isLinked = hasPicture(single()) && drawing::staysLinked(pictureOf(single()).blip().blipAtom());
    // The file is read before any change starts, so an unreadable one leaves the shape as it was.
    const HRESULT hr = page ? readPicture(page, path, isLinked ? PictureFile::Linked : PictureFile::Stored, &picture) : E_FAIL;
    if (FAILED(hr))
        return hr;
    return changeEach("ChangePicture", [&](AbstractShape *shape) {
        // The description is taken from the file name without its last suffix: photo.old.png gives
        // photo.old.
        describeByFile(shape, QFileInfo(path).completeBaseName());
        return changePicture(shape, picture);
    });
}

HRESULT KVynShape::ChangePictureFromData(IKBlipAtom *picture)
{
    tv_stdptr<IKDrawingDataMgr> data;
    IKDrawingCanvas *canvas = single() ? single()->GetCanvas() : nullptr;
    // The data manager of the shape's canvas is needed to make a fill of the picture. A null
    // picture gives E_INVALIDARG, a missing canvas or manager E_FAIL.
    if (!picture || !canvas || FAILED(canvas->GetDrawingDataMgr(data.put())))
        return picture ? E_FAIL : E_INVALIDARG;
    const Fill fill = pictureFill(data.get(), picture);
    return changeEach("ChangePicture", [&](AbstractShape *shape) { return changePicture(shape, fill); });
}

HRESULT KVynShape::SetPictureFileName(const WCHAR *fileName)
{
    const AbstractShape *shape = single();
    // The cast is needed because the fill gives only read access to its picture, while the name is
    // set on that same object.
    IKBlipAtom *picture = shape && shape->isPicture() ? const_cast<IKBlipAtom *>(pictureOf(shape).blip().blipAtom()) : nullptr;
    // Only linked pictures get the new name. For others nothing happens, and the answer is S_OK
    // nevertheless.
    if (isLinkedBlip(picture))
        picture->setFileName(toQString(fileName));
    return S_OK;
}

bool KVynShape::IsStillPicture()
{
    const AbstractShape *shape = single();
    const IKBlipAtom *picture = shape && shape->isPicture() ? pictureOf(shape).blip().blipAtom() : nullptr;
    // A GIF with several frames moves and isn't still; one with a single frame is. Other types
    // aren't asked for their frames.
    return picture && !(picture->type() == BlipGif && picture->image().frameCount() > 1);
}

HRESULT KVynShape::CompressPicture(double dpi, bool deleteCropped)
{
    if (!single())
        return E_FAIL;
    // A format object made for this one call. adoptPtr takes over its first reference, so it is
    // released at the end.
    const auto format = zbase::adoptPtr(zbase::KComObject<KVynPictureFormat>::create());
    format->init(this, formatTargetOf(range()));
    return format->Compress(dpi, deleteCropped);
}

bool KVynShape::CanReducePictureResolution(double dpi)
{
    // Members of groups count, too: one picture that can be reduced is enough.
    return single() && anyMember(range(), [=](AbstractShape *shape) { return _CanPicDecreResolution(shape, dpi); });
}

bool KVynShape::get_RelativeReSize()
{
    const AbstractShape *shape = single();
    return shape && shape->preferRelativeResize();
}

HRESULT KVynShape::put_RelativeReSize(bool relative)
{
    return changeEach("put_RelativeReSize",
        [=](AbstractShape *shape) { return shape->setPreferRelativeRisize(relative), S_OK; });
}

// ---- Makers ----

tv_stdptr<IKShapeRange> rangeOf(const QList<AbstractShape *> &shapes)
{
    // adoptPtr takes over the reference from create(); a plain pointer would add a second one that
    // nobody releases. An empty list gives an empty range, not null.
    auto range = zbase::adoptPtr<IKShapeRange>(zbase::KComObject<ShapeRange>::create());
    for (AbstractShape *shape : shapes)
        range->AddShape(shape, -1, 0);
    return range;
}

HRESULT createZavShape(IKCoreObject *parent, AbstractShape *shape, vynoldapi::Shape **out)
{
    if (!out || !shape)
        return E_INVALIDARG;
    // The reference from create() goes to the caller, who has to release the object.
    auto *object = zbase::KComObject<KVynShape>::create();
    object->init(parent, shape);
    *out = object;
    return S_OK;
}

AbstractShape *getCoreShapeOfApiShape(IUnknown *object)
{
    // Objects that don't offer IZavShapeEx give null. The answer carries no reference of its own,
    // so a caller who wants to keep the shape must hold it.
    const auto shape = zbase::queryInterface<IZavShapeEx>(object);
    return shape ? shape->coreShape() : nullptr;
}
