/*
 * Serves both Shape and ShapeRange from one template, with IsRange telling the two apart where one
 * shape and several must answer differently. The object keeps a range, not shapes: init stores it,
 * and shapes() reads the living ones from it again when they are needed, so deleted shapes drop
 * out by themselves. Plain values are read with common, text or someShape, objects that belong to
 * one shape are made through ofSingle, and changes run through changeEach or changeAll under the
 * name of the call. The macros write out members that differ in little but their names.
 */
#include "vyn/automation/shapes/shape_face.h"

#include "core/api/effect_formats.h"
#include "core/api/shape_formats.h"
#include "core/base/variant.h"
#include "core/drawing/connector.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/picked_effects.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/automation/diagrams/diagram_nodes.h"
#include "vyn/automation/presentation/tags.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/formats/effect_formats.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/formats/form_formats.h"
#include "vyn/automation/shapes/formats/line_format.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/formats/shape_nodes.h"
#include "vyn/automation/shapes/formats/three_d_format.h"
#include "vyn/automation/shapes/media/media_formats.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/text/text_effect_format.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/slides/slide_lookup.h"

using namespace drawing;
using namespace oldapi;

/// Copies of several shapes lie beside the old ones.
constexpr double CopyOffset = 5;

// ---- Which shapes ----

template <class I>
void KShapeFace<I>::init(IKCoreObject *parent, IKShapeRange *range)
{
    m_range = zbase::tv_stdptr<IKShapeRange>(range);
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

template <class I>
QList<AbstractShape *> KShapeFace<I>::shapes() const
{
    // The list is built anew on each call and not kept, because shapes can be deleted between two
    // calls while the range still counts them.
    QList<AbstractShape *> living;
    LONG count = 0;
    if (m_range)
        m_range->GetShapeCount(&count);
    for (LONG i = 0; i < count; ++i) {
        zbase::tv_stdptr<IKShape> shape;
        m_range->GetShapeByIndex(i, shape.put());
        // A shape without a document counts as deleted and is left out. Positions in this list may
        // therefore differ from those in the range: if the second of three is gone, the third
        // stands at index 1 here.
        if (documentOf(shapeOf(shape.get())))
            living.append(shapeOf(shape.get()));
    }
    return living;
}

template <class I>
IKDocument *KShapeFace<I>::document() const
{
    // The first living shape speaks for all of them. Null means that no living shape is left, and
    // many members use it as just that test.
    const ShapeList all = shapes();
    return all.isEmpty() ? nullptr : documentOf(all.first());
}

template <class I>
AbstractShape *KShapeFace<I>::single() const
{
    // The count is that of the range, deleted shapes included. A range of two with one deleted
    // therefore has no single shape, although shapes() returns one; a range of one whose shape is
    // deleted gives null as well.
    LONG count = 0;
    if (m_range)
        m_range->GetShapeCount(&count);
    const ShapeList all = count == 1 ? shapes() : ShapeList();
    return all.isEmpty() ? nullptr : all.first();
}

template <class I>
HRESULT KShapeFace<I>::queryRange(void **out)
{
    // As usual with QueryInterface, the caller gets a reference of its own and has to release it.
    return m_range ? m_range->QueryInterface(iidOf<IKShapeRange>(), out) : E_NOINTERFACE;
}

/// Members that the office interface declares with a plainer type hand out the same object.
template <class Face, class Object, class Self>
static HRESULT plainer(Self *self, HRESULT (Self::*get)(Face **), Object **result)
{
    // Starting from null means that a getter which fails without writing leaves null in the
    // result. The assignment below is a plain pointer conversion, so it adds no reference: the one
    // that the getter handed out passes to the caller.
    Face *object = nullptr;
    const HRESULT hr = result ? (self->*get)(&object) : E_INVALIDARG;
    if (result)
        *result = object;
    return hr;
}

#define MEMBER(Result) template <class I> Result KShapeFace<I>
// Adds an overload of get_Name for the plainer type. Naming Face in the call of plainer picks the
// other overload, the one that does the work, so that one must exist as well.
#define PLAINER(Name, Face, Object)                                                                                    \
    MEMBER(HRESULT)::get_##Name(Object **result)                                                                       \
    {                                                                                                                  \
        return plainer<Face>(this, &KShapeFace<I>::get_##Name, result);                                                \
    }

// ---- Place and form ----

#define SIDE(Name)                                                                                                     \
    MEMBER(HRESULT)::get_##Name(float *result)                                                                         \
    {                                                                                                                  \
        return common(result, [](const AbstractShape *shape) { return sideOf(shape, ShapeSide::Name); });              \
    }                                                                                                                  \
    MEMBER(HRESULT)::put_##Name(float value)                                                                           \
    {                                                                                                                  \
        const auto set = [=](AbstractShape *shape) {                                                                   \
            /* Among others a table stays as large as its cells. */                                                    \
            const bool isSize = ShapeSide::Name == ShapeSide::Width || ShapeSide::Name == ShapeSide::Height;           \
            return IsRange && isSize && shape->hasTable() ? S_FALSE : setSide(shape, ShapeSide::Name, value);          \
        };                                                                                                             \
        return changeEach("put_" #Name, set, value);                                                                   \
    }
// Each line makes a getter and a setter. In a range, setting Width or Height passes over tables
// with S_FALSE, while Left and Top still move them. A single table goes to setSide for all four,
// and the caller gets its answer.
SIDE(Left)
SIDE(Top)
SIDE(Width)
SIDE(Height)

static HRESULT moveBy(AbstractShape *shape, ShapeSide side, float increment)
{
    // The old value is read from each shape in turn, so several shapes keep their distances: with
    // an increment of -4, shapes at 10 and 30 go to 6 and 26. Setting Left directly would put both
    // at the same place.
    return setSide(shape, side, sideOf(shape, side) + increment);
}

MEMBER(HRESULT)::IncrementLeft(float increment)
{
    return changeEach(
        "IncrementLeft", [=](AbstractShape *shape) { return moveBy(shape, ShapeSide::Left, increment); }, increment);
}

MEMBER(HRESULT)::IncrementTop(float increment)
{
    return changeEach(
        "IncrementTop", [=](AbstractShape *shape) { return moveBy(shape, ShapeSide::Top, increment); }, increment);
}

MEMBER(HRESULT)::get_Rotation(float *result)
{
    return common(result, rotationOf);
}

MEMBER(HRESULT)::put_Rotation(float value)
{
    return changeEach("put_Rotation", [=](AbstractShape *shape) { return setRotation(shape, value); }, value);
}

MEMBER(HRESULT)::IncrementRotation(float increment)
{
    // The sum is handed on as it is, without being brought into one turn here: a shape at 350 with
    // an increment of 20 asks setRotation for 370.
    return changeEach(
        "IncrementRotation",
        [=](AbstractShape *shape) { return setRotation(shape, rotationOf(shape) + increment); }, increment);
}

/// What a range takes along; a single shape says why it can't.
static bool canScale(const AbstractShape *shape, bool ofOriginal)
{
    // Tables are never taken along. Scaling from the present size suits all other shapes, but
    // scaling from the original size needs a picture or an SVG.
    return !shape->hasTable() && (!ofOriginal || hasPicture(shape) || shape->hasSvg());
}

MEMBER(HRESULT)::ScaleWidth(float factor, ZavTriState ofOriginal, ZavScaleFrom from)
{
    // Whatever differs from zavFalse counts as scaling from the original size, the mixed state
    // included. In a range, an unfit shape gives S_FALSE, so it is passed over instead of failing.
    return changeEach(
        "ScaleWidth",
        [=](AbstractShape *shape) {
            return IsRange && !canScale(shape, ofOriginal != zavFalse) ? S_FALSE : scaleSide(shape, ShapeSide::Width, factor, ofOriginal != zavFalse, from);
        },
        factor, ofOriginal, from);
}

MEMBER(HRESULT)::ScaleHeight(float factor, ZavTriState ofOriginal, ZavScaleFrom from)
{
    // The same rules as for ScaleWidth, applied to the height; a change to one belongs in the
    // other too.
    return changeEach(
        "ScaleHeight",
        [=](AbstractShape *shape) {
            return IsRange && !canScale(shape, ofOriginal != zavFalse) ? S_FALSE : scaleSide(shape, ShapeSide::Height, factor, ofOriginal != zavFalse, from);
        },
        factor, ofOriginal, from);
}

MEMBER(HRESULT)::get_LockAspectRatio(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->testLock(LockAspect)); });
}

MEMBER(HRESULT)::put_LockAspectRatio(ZavTriState value)
{
    if (value == zavTriStateMixed)
        return IsRange ? S_FALSE : E_INVALIDARG; // what a range answered may be given back
    return changeEach(
        "put_LockAspectRatio",
        [=](AbstractShape *shape) {
            // The wanted state is worked out from the present one for each shape. setLock is
            // called when the two differ; otherwise S_FALSE reports that nothing had to be done.
            const bool now = shape->testLock(LockAspect), wanted = wantedState(value, now);
            if (wanted != now)
                shape->setLock(LockAspect, wanted);
            return wanted != now ? S_OK : S_FALSE;
        },
        value);
}

MEMBER(HRESULT)::get_AutoShapeType(ZavAutoShapeType *result)
{
    return common(result, autoShapeTypeOf);
}

MEMBER(HRESULT)::put_AutoShapeType(ZavAutoShapeType value)
{
    // isSingle is settled once, before the first shape changes, and counts living shapes, so it
    // also holds for a range with one of them.
    const auto change = [=, isSingle = shapes().size() == 1](AbstractShape *shape) {
        const HRESULT hr = applyShapeTypeToShape(shape, value);
        // The defaults of action buttons follow a type that was really applied, thus S_OK and not
        // S_FALSE. If they fail, the call ends in E_FAIL although the new type is already set.
        return hr == S_OK && isSingle && FAILED(applyActionButtonDefaults(shape)) ? E_FAIL : hr;
    };
    return changeEach("put_AutoShapeType", change, value);
}

MEMBER(HRESULT)::get_HorizontalFlip(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->horizontalFlipped()); });
}

MEMBER(HRESULT)::get_VerticalFlip(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->verticalFlipped()); });
}

MEMBER(HRESULT)::Flip(ZavFlipCmd command)
{
    return changeEach("Flip", [=](AbstractShape *shape) { return flipShape(shape, command); }, command);
}

MEMBER(HRESULT)::get_ZOrderPosition(int32_t *result)
{
    return common(result, zOrderOf);
}

MEMBER(HRESULT)::ZOrder(ZavZOrderCmd command)
{
    // The shapes are reordered as one list, since moving them one after another could change their
    // order among themselves.
    return changeAll("ZOrder", [=](const ShapeList &all) { return reorderShapes(all, command); }, command);
}

// ---- Names and kind ----

template <class I>
template <class T>
HRESULT KShapeFace<I>::text(BSTR *result, T &&get) const
{
    const ShapeList all = shapes();
    // A missing result is an invalid argument, and having no living shape is a failure. In both
    // cases nothing is written.
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = nullptr;
    // Texts that differ in case alone count as equal, and the spelling of the first shape is
    // returned: "Logo" and "LOGO" give "Logo". With "Logo" and "Photo" the call fails and the
    // result stays null.
    const QString first = get(all.first());
    for (const AbstractShape *shape : all) {
        if (first.compare(get(shape), Qt::CaseInsensitive) != 0)
            return E_FAIL;
    }
    *result = bstrFrom(first);
    return S_OK;
}

MEMBER(HRESULT)::get_Name(BSTR *result)
{
    LONG count = 0;
    m_range->GetShapeCount(&count);
    // A name is asked of exactly one shape, counted in the range and not among the living. Two
    // shapes are refused even if their names are equal; one deleted shape passes this test and
    // then fails in text().
    return count == 1 ? text(result, [](const AbstractShape *shape) { return shape->getOriginalName(); }) : E_INVALIDARG;
}

MEMBER(HRESULT)::put_Name(BSTR value)
{
    LONG count = 0;
    m_range->GetShapeCount(&count);
    // Several shapes are refused before the change begins, so one name is never given to more than
    // one shape here. What SetName answers goes back through changeEach.
    if (!value || count != 1)
        return E_INVALIDARG;
    return changeEach("put_Name", [=](AbstractShape *shape) { return shape->SetName(value); }, value);
}

// Unlike a name, these texts may be set on several shapes at once. The value is converted once,
// ahead of the shapes, and the setter refers to that local copy, so it must not outlive the
// member. The comma makes each shape answer S_OK, as the setters' own results aren't used.
#define TEXT(Name, getter, setter)                                                                                     \
    MEMBER(HRESULT)::get_##Name(BSTR *result)                                                                          \
    {                                                                                                                  \
        return text(result, [](const AbstractShape *shape) { return shape->getter(); });                               \
    }                                                                                                                  \
    MEMBER(HRESULT)::put_##Name(BSTR value)                                                                            \
    {                                                                                                                  \
        if (!value)                                                                                                    \
            return E_INVALIDARG;                                                                                       \
        const QString text = bstrToQString(value);                                                                     \
        const auto set = [&](AbstractShape *shape) { return shape->setter(text), S_OK; };                              \
        return changeEach("put_" #Name, set, value);                                                                   \
    }
// Reading from several shapes succeeds if their texts agree but for case. AlternativeText is what
// the core keeps as the description.
TEXT(Title, title, setTitle)
TEXT(AlternativeText, description, setDescription)

MEMBER(HRESULT)::get_Visible(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(!shape->isHidden()); });
}

MEMBER(HRESULT)::put_Visible(ZavTriState value)
{
    return changeEach(
        "put_Visible",
        [=](AbstractShape *shape) { return setVisible(shape, wantedState(value, !shape->isHidden())); }, value);
}

MEMBER(HRESULT)::get_BlackWhiteMode(int32_t *result)
{
    return common(result, [](const AbstractShape *shape) { return shape->blackWhiteMode(); });
}

MEMBER(HRESULT)::put_BlackWhiteMode(int32_t value)
{
    // Both ends of the range are allowed. Other values are refused before a shape is touched, so
    // no shape is changed halfway through a list.
    if (value < BlackWhiteColor || value > BlackWhiteHidden)
        return E_INVALIDARG;
    return changeEach(
        "put_BlackWhiteMode",
        [=](AbstractShape *shape) {
            // Shapes with graphic data and control shapes keep their mode. S_FALSE lets the others
            // in a range still be changed.
            if (shape->hasGraphicData() || shape->isControlShape())
                return S_FALSE;
            shape->setBlackWhiteMode(BlackWhiteMode(value));
            return S_OK;
        },
        value);
}

MEMBER(HRESULT)::get_Id(int32_t *result)
{
    // An id belongs to one shape, so several shapes give E_FAIL even in a range.
    const AbstractShape *shape = single();
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    *result = int32_t(shape->id());
    return S_OK;
}

/// What a placeholder holds counts only for sounds, films and embedded objects.
static ZavShapeType typeInPresentation(const AbstractShape *shape)
{
    // A diagram with a place of its own counts as a placeholder, even if the shape isn't marked as
    // one. An empty title gives zavPlaceholder, and so does a placeholder with a picture; one that
    // holds a film gives the type that shapeTypeOf finds.
    const bool isPlaceholder = shape->isPlaceholder() || placeOfDiagram(shape);
    const bool counts = !isPlaceholder || shape->hasMedia() || shape->isOleObjectShape();
    return counts ? shapeTypeOf(shape) : zavPlaceholder;
}

MEMBER(HRESULT)::get_Type(ZavShapeType *result)
{
    return common(result, typeInPresentation);
}

MEMBER(HRESULT)::get_MediaType(int32_t *result)
{
    const AbstractShape *shape = single();
    // A shape without media fails here, so callers can't take a type from it by mistake.
    if (!result || !shape || !(shape->hasMedia() || shape->hasMediaType()))
        return E_FAIL;
    *result = mediaTypeOf(shape);
    return S_OK;
}

MEMBER(HRESULT)::get_HasTextFrame(ZavTriState *result)
{
    // Scripts ask before they take the frame. Tables have one for each cell and none of their own.
    return common(result, [](const AbstractShape *shape) { return triState(!shape->hasTable() && canAddText(shape)); });
}

/// One among several is enough.
template <class I>
template <class Test>
HRESULT KShapeFace<I>::someShape(ZavTriState *result, Test &&test) const
{
    // One match makes the answer true: of a table and two boxes, HasTable is true for the range.
    // No match gives false, but an empty list gives E_FAIL, as there was nothing to ask.
    const ShapeList all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = triState(std::any_of(all.begin(), all.end(), test));
    return S_OK;
}

MEMBER(HRESULT)::get_HasTable(ZavTriState *result)
{
    return someShape(result, [](const AbstractShape *shape) { return shape->hasTable(); });
}

MEMBER(HRESULT)::get_HasChart(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->hasChart()); });
}

MEMBER(HRESULT)::get_HasDiagram(ZavTriState *result)
{
    return someShape(result, [](const AbstractShape *shape) { return shape->hasSmartArt(); });
}

MEMBER(HRESULT)::get_HasDiagramNode(ZavTriState *result)
{
    return someShape(result, [](AbstractShape *shape) {
        // The group around a diagram is found for its parts and for the group itself. Only the
        // parts are nodes, hence the second test.
        const GroupShape *group = smartart::diagramAround(shape);
        return group && group != shape;
    });
}

// ---- Formats ----

/// What is changed through the object can be written down as a change of this property.
template <class Face> static HRESULT fetched(IKCoreObject *owner, const WCHAR *property, HRESULT hr, Face **result)
{
    // Objects that weren't made aren't reported. The result code passes through unchanged, so a
    // getter can return this call directly.
    if (SUCCEEDED(hr) && result && *result)
        tellItemFetched(*result, owner, property);
    return hr;
}

// The object is made for the whole range, not for one shape. If no shape is living, the member
// fails before anything is made. The empty u"" joins with the name to form a wide string, so Fill
// is reported as u"Fill".
#define FORMAT(Name, Face, Object)                                                                                     \
    MEMBER(HRESULT)::get_##Name(Face **result)                                                                         \
    {                                                                                                                  \
        const HRESULT hr = document() ? createFormat<Object>(this, formatTargetOf(range()), result) : E_FAIL;          \
        return fetched(this, u"" #Name, hr, result);                                                                   \
    }
// Fill, Line and Shadow are also declared with a plainer type and so need the second overload
// below; the other four have one type.
FORMAT(Fill, vynoldapi::FillFormat, KVynFillFormat)
FORMAT(Line, vynoldapi::LineFormat, KVynLineFormat)
FORMAT(Shadow, vynoldapi::ShadowFormat, KVynShadowFormat)
FORMAT(Glow, ZavGlowFormat, KVynGlowFormat)
FORMAT(SoftEdge, ZavSoftEdgeFormat, KVynSoftEdgeFormat)
FORMAT(Reflection, ZavReflectionFormat, KVynReflectionFormat)
FORMAT(ThreeD, ZavThreeDFormat, KVynThreeDFormat)
PLAINER(Fill, vynoldapi::FillFormat, ZavFillFormat)
PLAINER(Line, vynoldapi::LineFormat, ZavLineFormat)
PLAINER(Shadow, vynoldapi::ShadowFormat, ZavShadowFormat)

/// Some shape, also inside groups.
template <class Test>
static bool any(const ShapeList &shapes, Test &&test)
{
    // Groups are opened and their leaves tested, so a group with one picture inside passes
    // although the group itself has none.
    ShapeList leaves;
    _gatherShapes(rangeOf(shapes).get(), GatherLeaves, leaves);
    return std::any_of(leaves.begin(), leaves.end(), test);
}

MEMBER(HRESULT)::get_PictureFormat(ZavPictureFormat **result)
{
    // One picture is enough, but the format is still made for the whole range, with the other
    // shapes in it.
    const HRESULT hr = any(shapes(), hasPicture) ? createFormat<KVynPictureFormat>(this, formatTargetOf(range()), result) : E_FAIL;
    return fetched(this, u"PictureFormat", hr, result);
}

MEMBER(HRESULT)::get_TextEffect(ZavTextEffectFormat **result)
{
    // Titles, freeforms and groups have words, too, but these are no decoration.
    const ZavShapeType type = !IsRange && single() ? typeInPresentation(single()) : zavAutoShape;
    // The type is checked for a single Shape object only. A range stands in as zavAutoShape and
    // passes, as does an object whose shape is gone; createTextEffectFormat then has the last
    // word.
    const bool isDecorative = type == zavAutoShape || type == zavTextEffect || type == zavTextBox;
    return fetched(this, u"TextEffect", isDecorative ? createTextEffectFormat(this, range(), result) : E_FAIL, result);
}

MEMBER(HRESULT)::get_Callout(ZavCalloutFormat **)
{
    return E_NOTIMPL; // Callouts are shaped by their adjust values.
}

MEMBER(HRESULT)::get_Adjustments(ZavAdjustments **result)
{
    return ofSingle(
        result, [&](AbstractShape *shape, ZavAdjustments **out) { return createAdjustments(this, shape, out); });
}

MEMBER(HRESULT)::get_Nodes(ZavShapeNodes **result)
{
    return ofSingle(result, [&](AbstractShape *shape, ZavShapeNodes **out) {
        // Zero from canEditPoint means that the points may be edited. Other values are reasons
        // against it and are all answered with E_ACCESSDENIED.
        return shape->canEditPoint() == 0 ? createShapeNodes(this, shape, out) : E_ACCESSDENIED;
    });
}

MEMBER(HRESULT)::get_TextFrame(vynoldapi::TextFrame **result)
{
    AbstractShape *shape = single();
    // A single table has no frame of its own, so its text is reached by another way. This also
    // holds for a range of just one table; in a longer range, tables go into the list with the
    // rest.
    return shape && shape->hasTable() ? createTableText(this, shape, result) : createWTextFrame(this, TextFrames(shapes()), result);
}

MEMBER(HRESULT)::get_TextFrame2(ZavTextFrame2 **result)
{
    return createWTextFrame2(this, TextFrames(shapes()), result);
}
PLAINER(TextFrame, vynoldapi::TextFrame, ZavTextFrame)

MEMBER(HRESULT)::PickUp()
{
    const ShapeList all = shapes();
    // Several shapes may be given, but the format is taken from the first living one. Nothing in
    // the document changes, so this doesn't go through changeAll.
    return all.isEmpty() ? E_FAIL : pickUpFormat(this->GetApplication(), all.first());
}

MEMBER(HRESULT)::Apply()
{
    return changeAll("Apply", [&](const ShapeList &all) { return applyFormat(this->GetApplication(), all); });
}

MEMBER(HRESULT)::SetShapesDefaultProperties()
{
    // There is one set of defaults, so the first shape provides it and the others are ignored.
    return changeAll("SetShapesDefaultProperties", [](const ShapeList &all) { return makeDefault(all.first()); });
}

MEMBER(HRESULT)::PickupAnimation()
{
    return pickAnimations(single()) ? S_OK : E_FAIL;
}

MEMBER(HRESULT)::ApplyAnimation()
{
    return changeEach("ApplyAnimation", givePickedAnimations);
}

// ---- Connectors ----

MEMBER(HRESULT)::get_Connector(ZavTriState *result)
{
    return common(result, [](const AbstractShape *shape) { return triState(shape->isConnector()); });
}

MEMBER(HRESULT)::get_ConnectorFormat(ZavConnectorFormat **result)
{
    if (!result)
        return E_INVALIDARG;
    ShapeList connectors; // what lies among them is passed over
    for (AbstractShape *shape : shapes()) {
        if (shape->isConnector())
            connectors.append(shape);
    }
    // The format gets a new range with nothing but the connectors in it, so changes made through
    // it can't reach the other shapes. Two connectors and a box give a format for two; a box alone
    // gives E_INVALIDARG.
    const HRESULT hr = connectors.isEmpty() ? E_INVALIDARG : createConnectorFormat(this, rangeOf(connectors).get(), result);
    return fetched(this, u"ConnectorFormat", hr, result);
}

MEMBER(HRESULT)::get_ConnectionSiteCount(int32_t *result)
{
    return common(result, connectionSiteCountOf);
}

MEMBER(HRESULT)::RerouteConnections()
{
    return changeEach("RerouteConnections", rerouteConnections);
}

// ---- Groups ----

MEMBER(HRESULT)::get_GroupItems(vynoldapi::GroupShapes **result)
{
    return ofSingle(result, [&](AbstractShape *shape, vynoldapi::GroupShapes **out) {
        // Groups are tried first, then tables, whose cells are handed out as if they were grouped
        // shapes. The cast of missing graphic data gives null, so a plain shape ends in E_FAIL.
        auto *group = dynamic_cast<GroupShape *>(shape);
        auto *table = group ? nullptr : dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
        return group ? createGroupShapes(this, group, out)
            : table  ? createTableObject<KTableGroupShapes>(out, this, table)
                     : E_FAIL;
    });
}
PLAINER(GroupItems, vynoldapi::GroupShapes, ZavGroupShapes)

/// The group that holds all shapes; null when there is none.
static GroupShape *commonGroup(const ShapeList &shapes)
{
    // Only the direct parent counts. Two shapes in G give G, but one in G and one in a group
    // nested inside G give null, as do a grouped and a loose shape. If all are loose or the list
    // is empty, the group is null from the start.
    GroupShape *group = shapes.isEmpty() ? nullptr : shapes.first()->parentGroup();
    const bool isCommon = std::all_of(
        shapes.begin(), shapes.end(), [=](const AbstractShape *shape) { return shape->parentGroup() == group; });
    return isCommon ? group : nullptr;
}

MEMBER(HRESULT)::get_Child(ZavTriState *result)
{
    // Shapes in different groups, or only partly grouped, answer false and not mixed: the question
    // is whether one group holds them all.
    const ShapeList all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = triState(commonGroup(all));
    return S_OK;
}

MEMBER(HRESULT)::get_ParentGroup(ZavShape **result)
{
    GroupShape *group = commonGroup(shapes());
    vynoldapi::Shape *object = nullptr;
    // Scripts ask one shape whether it is in a group without catching errors.
    const HRESULT none = IsRange || !document() ? E_FAIL : S_FALSE;
    // S_FALSE counts as success, so a caller has to test the pointer as well. It is null whenever
    // no group was found, because the object starts as null and is written on each path that has a
    // result.
    const HRESULT hr = !result ? E_INVALIDARG : group ? createZavShape(this->GetParent(), group, &object) : none;
    if (result)
        *result = object;
    return hr;
}

MEMBER(HRESULT)::get_CanvasItems(IKCoreObject **)
{
    return E_FAIL; // Slides have no canvases.
}

// ---- Contents, actions and what else a presentation keeps with shapes ----

#define SINGLE(Name, Face, make)                                                                                       \
    MEMBER(HRESULT)::get_##Name(Face **result)                                                                         \
    {                                                                                                                  \
        return ofSingle(result, [&](AbstractShape *shape, Face **out) { return make(this, shape, out); });             \
    }
// Each member hands its one shape to the given function, which must take the owner, the shape and
// the result in this order.
SINGLE(PlaceholderFormat, vynoldapi::PlaceholderFormat, createPlaceholderFormat)
SINGLE(ActionSettings, vynoldapi::ActionSettings, createActionSettings)
SINGLE(LinkFormat, vynoldapi::LinkFormat, createLinkFormat)
SINGLE(MediaFormat, vynoldapi::MediaFormat, createMediaFormat)

MEMBER(HRESULT)::get_Tags(vynoldapi::Tags **result)
{
    return ofSingle(result, [&](AbstractShape *shape, vynoldapi::Tags **out) {
        // The inner function copies the pointer to the shape instead of referring to it, since the
        // tags object may call it after this member has returned. The create flag is passed
        // through, so reading can do without making tags.
        return createTags(
            this, shape, [=](IKTags **tags, bool create) { return shape->GetTags(tags, create); }, out);
    });
}

MEMBER(HRESULT)::get_AnimationSettings(vynoldapi::AnimationSettings **result)
{
    // Animation settings are made for the whole range, so several shapes are allowed here, unlike
    // for the objects made through ofSingle.
    return !result ? E_INVALIDARG : document() ? createAnimationSettings(this, range(), result) : E_FAIL;
}

MEMBER(HRESULT)::get_Table(vynoldapi::Table **result)
{
    return ofSingle(result, [&](AbstractShape *shape, vynoldapi::Table **out) {
        return shape->hasTable() ? createVynTable(this, shape, out) : E_FAIL;
    });
}

/// The first one among several shapes.
MEMBER(HRESULT)::get_Chart(ZavChart **result)
{
    const ShapeList all = shapes();
    const auto chart =
        std::find_if(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->hasChart(); });
    return !result ? E_INVALIDARG : chart == all.end() ? E_FAIL : createChart(this, *chart, result);
}

MEMBER(HRESULT)::get_Diagram(_ZavDiagram **result)
{
    return ofSingle(result, [&](AbstractShape *shape, _ZavDiagram **out) { return createDiagram(this, shape, out); });
}

MEMBER(HRESULT)::get_DiagramNode(_ZavDiagramNode **result)
{
    return ofSingle(result, [&](AbstractShape *shape, _ZavDiagramNode **out) { return createDiagramNode(this, shape, out); });
}

// ---- The shapes as wholes ----

MEMBER(HRESULT)::Select(VARIANT replace)
{
    const ShapeList all = shapes();
    // One hidden shape is enough to refuse the whole selection, so it is never made in part. The
    // same goes for a shape whose page isn't shown, which gives ViewNotActive. If replace is left
    // out, it counts as true and the old selection is given up.
    if (all.isEmpty() || std::any_of(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->isHidden(); }))
        return E_FAIL;
    return std::all_of(all.begin(), all.end(), isPageShown) ? selectShapes(all, VariantArg(replace).toBool(true)) : ViewNotActive;
}

MEMBER(HRESULT)::Delete()
{
    // Deleting an empty range is no error, so scripts may delete what a search found without
    // counting first. A single Shape whose shape is gone doesn't take this way out.
    if (IsRange && shapes().isEmpty())
        return S_OK;
    const HRESULT hr = changeEach("Delete", deleteShape);
    // The range is reset after the deletion, since changeEach needs it to find the shapes, and
    // only on success, so that a failed call leaves it as it was.
    if (IsRange && SUCCEEDED(hr))
        m_range->Reset();
    return hr;
}

MEMBER(HRESULT)::CoopDelete()
{
    return Delete();
}

/// Copied connectors lead to what was copied with them, or to nothing.
static void connectCopies(const ShapeCopies &pairs, ShapeTree *tree)
{
    const auto copyOf = [&](unsigned id) {
        // An id may be that of the old shape or already that of the copy, depending on what the
        // copied connector holds. Both lead to the copy; 0 stands for a shape that wasn't copied.
        const auto found = std::find_if(pairs.begin(), pairs.end(), [=](const auto &pair) { return pair.first == id || pair.second == id; });
        return found == pairs.end() ? 0 : found->second;
    };
    for (const auto &pair : pairs) {
        AbstractShape *copy = tree->find(pair.second);
        if (copy && copy->hasStartConnection()) {
            const ConnectionInfo end = copy->startConnection();
            // With the pairs 7 to 12 and 3 to 11, copy 12 of a connector that started at shape 3
            // now starts at 11, at the same site. If shape 3 wasn't copied, the connection is
            // removed, or the copy would hang on the old shape.
            copyOf(end.shapeId) ? copy->setStartConnection({ copyOf(end.shapeId), end.site }) : copy->removeStartConnection();
        }
        if (copy && copy->hasEndConnection()) {
            const ConnectionInfo end = copy->endConnection();
            copyOf(end.shapeId) ? copy->setEndConnection({ copyOf(end.shapeId), end.site }) : copy->removeEndConnection();
        }
    }
}

MEMBER(HRESULT)::Duplicate(vynoldapi::ShapeRange **result)
{
    ShapeList copies;
    const HRESULT hr = changeAll("Duplicate", [&](const ShapeList &all) {
        ShapeCopies pairs;
        for (AbstractShape *shape : all) {
            // A single shape is copied without an offset, several with one. A shape that can't be
            // copied is passed over, and the call fails only if no copy was made at all.
            if (AbstractShape *copy = duplicateShape(shape, IsRange ? CopyOffset : 0)) {
                copies.append(copy);
                noteCopies(shape, copy, &pairs);
            }
        }
        // The connections wait until all copies exist, because a connector may come in the list
        // before the shape it leads to.
        if (!copies.isEmpty())
            connectCopies(pairs, copies.first()->shapeTree());
        numberCopies(copies);
        // Those of shapes on charts would be taken for others by their numbers.
        const auto *tree = copies.isEmpty() ? nullptr : dynamic_cast<VynShapeTree *>(copies.first()->shapeTree());
        ISlideBase *page = tree ? tree->getSlide() : nullptr;
        // The old animations are carried over by the same pairs of ids. A page without timing has
        // none to copy, so this step is skipped.
        if (page && timingBytes(page))
            animateCopies(KEzuOperation(page), pairs, page, true);
        return copies.isEmpty() ? E_FAIL : S_OK;
    });
    // A caller may leave out the result; the copies are made all the same. The new range gets the
    // parent of this object, so it stands beside this object and not below it.
    return FAILED(hr) || !result ? hr : createShapeRangeObject(this->GetParent(), rangeOf(copies).get(), result);
}

MEMBER(HRESULT)::Copy()
{
    return document() ? copyToClipboard(rangeOf(shapes()).get()) : E_FAIL; // without those that were deleted
}

MEMBER(HRESULT)::Cut()
{
    // The shapes are gathered once at the start, so that what is deleted later is the list held
    // here and not a new reading of the range.
    const ShapeList all = shapes();
    // Listeners are asked before the clipboard or the document changes, so a refusal leaves both
    // as they were.
    const ClipboardNotice notice(zbase::queryInterface<IKCoreObject>(document()).get(), zavDocCopyNotify::Cut);
    if (!notice.isAllowed())
        return E_ACCESSDENIED;
    const HRESULT hr = apiCall(this, document(), { ApiName, "Cut", NamedText("Cut").text() }, [&] {
        const HRESULT copying = Copy();
        // Nothing is deleted unless copying worked, or the shapes would be lost. Copy also fails
        // when no shape is living, which is why a single Shape can rely on the first entry here.
        return FAILED(copying) ? copying : IsRange ? deleteByUser(all, true) : deleteShape(all.first());
    });
    if (IsRange && SUCCEEDED(hr))
        m_range->Reset();
    return hr;
}

// The members are defined in this file and not in the header, so other code can link only to the
// instances named here. A third interface would need its own line.
template class KShapeFace<vynoldapi::Shape>;
template class KShapeFace<vynoldapi::ShapeRange>;
