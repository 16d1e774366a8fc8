/*
 * Gives scripts the placeholders of a page and their kinds, and keeps the rules by which people
 * empty and fill them. Deleting a filled placeholder on a slide brings back an empty copy from its
 * layout. New contents go the other way: a search picks an empty place that takes them, then
 * moveInto makes the contents the placeholder and removes the old one. Both directions keep the
 * position in the drawing order, so indexes are read before anything is removed.
 */
#include "vyn/automation/shapes/placeholders/placeholders.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/layer_types.h"
#include "core/layer/selection.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/units/unit_tags.h"

#include <QImage>

#include <algorithm>

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

// ---- The collection ----

void KVynPlaceholders::init(IKCoreObject *parent, std::vector<ObjectRef<AbstractShape>> shapes)
{
    // The list is fixed from here on. Placeholders added to the page later don't show up in it,
    // and deleted ones still count.
    m_shapes = std::move(shapes);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynPlaceholders::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(m_shapes.size());
    return S_OK;
}

// Scripts count from 1: of three shapes, 1 to 3 are accepted, and 3 reads the element at 2.
HRESULT KVynPlaceholders::Item(int32_t index, vynoldapi::Shape **result)
{
    if (!result || index < 1 || index > int(m_shapes.size()))
        return E_INVALIDARG;
    return createZavShape(GetParent(), m_shapes[index - 1].get(), result);
}

// Looks only at direct children of the page, in drawing order, and doesn't enter groups. A diagram
// that stands in a place counts as well, though it is no placeholder itself. The page must not be
// null.
HRESULT createPlaceholders(IKCoreObject *parent, GroupShape *page, vynoldapi::Placeholders **out)
{
    if (!out)
        return E_INVALIDARG;
    std::vector<ObjectRef<AbstractShape>> shapes;
    for (int i = 0; i < page->childCount(); ++i) {
        if (page->childAt(i)->isPlaceholder() || placeOfDiagram(page->childAt(i)))
            shapes.emplace_back(page->childAt(i));
    }
    auto *object = zbase::KComObject<KVynPlaceholders>::create();
    object->init(parent, std::move(shapes));
    *out = object;
    return S_OK;
}

// ---- One placeholder ----

void KVynPlaceholderFormat::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

/// Null when it was deleted or is none.
static const VynIndividualShape *living(const AbstractShape *shape)
{
    return documentOf(shape) ? asPlaceholder(shape) : nullptr;
}

// Diagrams are asked first, as living would find no placeholder in them. A null result skips that
// question and ends in E_INVALIDARG; a shape that is deleted or no placeholder gives E_FAIL.
HRESULT KVynPlaceholderFormat::get_Type(int32_t *result)
{
    if (const auto place = result && documentOf(m_shape.get()) ? placeOfDiagram(m_shape.get()) : std::nullopt) {
        *result = Placeholder2VyPlaceholder(place->type());
        return S_OK;
    }
    const VynIndividualShape *shape = living(m_shape.get());
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    // The client data has the first word on the type, and the model's type is converted only
    // without it. Either answer may be replaced below for a place without a type of its own.
    const auto data = zbase::queryInterface<IKPresClientData>(m_shape->GetClientData());
    *result = data ? data->getPlaceholderType() : Placeholder2VyPlaceholder(shape->placeholderType());
    // A picture, table or chart in a place for anything: macros take the text of the body.
    if (!shape->placeholder()->hasType() && (shape->hasTable() || !canAddText(shape)))
        *result = Placeholder2VyPlaceholder(PlaceholderObject);
    // The number is already written when this fails, so callers have to go by the return value.
    return *result == IKPresClientData::NoPlaceholder ? E_FAIL : S_OK;
}

/// By the type of the model; vertical ones have numbers of their own where it says so.
static constexpr struct {
    // Rows are found by using the placeholder type as index, so they must stay in the order of
    // that enumeration, and a new type needs its row at the same position. Both numbers are equal
    // where vertical text makes no difference; the first row gives 1 across and 5 for vertical.
    int type, vertical;
    // What a filled place of this type is said to hold; places for anything are asked for their
    // real contents instead.
    ZavShapeType contains;
} kKinds[] = { { 1, 5, zavAutoShape }, { 2, 6, zavAutoShape }, { 3, 3, zavAutoShape }, { 4, 4, zavAutoShape },
    { 16, 16, zavAutoShape }, { 13, 13, zavAutoShape }, { 15, 15, zavAutoShape }, { 14, 14, zavAutoShape },
    { 7, 17, zavAutoShape }, { 8, 8, zavChart }, { 12, 12, zavTable }, { 9, 9, zavPicture }, { 9, 9, zavSmartArt },
    { 10, 10, zavMedia }, { 9, 9, zavDiagram }, { 18, 18, zavPicture } };

// Differs from get_Type in that the number comes from the table alone. A picture place holding a
// diagram is 11, and that goes before the question of direction.
HRESULT KVynPlaceholderFormat::get_TypeEx(int32_t *result)
{
    constexpr int PictureWithDiagram = 11;
    if (const auto place = result && documentOf(m_shape.get()) ? placeOfDiagram(m_shape.get()) : std::nullopt) {
        *result = kKinds[place->type()].type;
        return S_OK;
    }
    const VynIndividualShape *shape = living(m_shape.get());
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    const Placeholder &placeholder = shape->placeholderValue();
    const auto &kind = kKinds[placeholder.type()];
    *result = placeholder.type() == PlaceholderPicture && shape->hasSmartArt() ? PictureWithDiagram
        : placeholder.direction() == DirectionVertical                         ? kind.vertical
                                                                               : kind.type;
    return S_OK;
}

// An empty place always counts as an AutoShape, whatever it is meant for. In a place for anything
// the first match wins, so a shape that answers both to media and to picture is reported as media.
HRESULT KVynPlaceholderFormat::get_ContainedType(ZavShapeType *result)
{
    if (result && documentOf(m_shape.get()) && placeOfDiagram(m_shape.get())) {
        *result = zavSmartArt;
        return S_OK;
    }
    const VynIndividualShape *shape = living(m_shape.get());
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    const PlaceholderType type = shape->placeholderType();
    if (!hasContent(m_shape.get()))
        *result = zavAutoShape;
    else if (type == PlaceholderObject)
        *result = shape->hasMedia()      ? zavMedia
            : shape->hasChart()          ? zavChart
            : shape->hasTable()          ? zavTable
            : shape->hasPictureProp()    ? zavPicture
            : shape->hasSmartArt()       ? zavSmartArt
            : shape->isOleObjectShape()  ? zavEmbeddedOleObject
                                         : zavAutoShape;
    else
        *result = type == PlaceholderPicture && shape->hasSmartArt() ? zavSmartArt : kKinds[type].contains;
    return S_OK;
}

// The shape isn't checked here; for one that is no placeholder, the getters fail later.
HRESULT createPlaceholderFormat(IKCoreObject *parent, AbstractShape *shape, vynoldapi::PlaceholderFormat **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVynPlaceholderFormat>::create();
    object->init(parent, shape);
    *out = object;
    return S_OK;
}

// A group is never empty, even without contents. With presetCounts, text that still equals the
// preset counts as nothing, whatever its case: "click here" matches a preset "Click Here".
bool isShapeEmpty(AbstractShape *shape, bool presetCounts)
{
    if (shape->isGroupShape())
        return false;
    if (!hasContent(shape))
        return true;
    beautify::ShapeTags tags(shape);
    const QString preset = presetCounts ? beautify::WmTags(&tags).presetText() : QString();
    return !preset.isEmpty() && shapeText(shape).compare(preset, Qt::CaseInsensitive) == 0;
}

// The first deletion of a filled placeholder leaves an empty one, and deleting that removes it for
// good, as an empty shape gets no source. Header and footer types, shapes in groups and anything
// on layouts or masters go at once.
HRESULT deleteByUser(AbstractShape *shape, bool isCut)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    ISlideBase *slide = placeholder ? placeholder->getSlideBase() : nullptr;
    VynIndividualShape *source = nullptr;
    if (slide && slide->getSlideLayer()->getLayerType() == LayerType::Slide && !shape->isChildShape()
        && !isHeaderFooterType(placeholder->placeholderType()) && !isShapeEmpty(shape, true))
        source = placeholder->follow();
    // Where copies lie beside it, its place isn't free.
    const PlaceholderShapes all = source ? slidePlaceholders(slide) : PlaceholderShapes();
    // Another placeholder following the same source of the layout already stands for it, so a
    // fresh copy would be one too many.
    if (std::any_of(all.begin(), all.end(), [&](const VynIndividualShape *other) { return other != placeholder && other->follow() == source; }))
        source = nullptr;
    // The position in this list is the index the copy shall get. For a shape at index 2 it holds
    // null, null and the source.
    PlaceholderShapes fresh(size_t(shape->getIndex()) + 1);
    fresh.back() = source;
    ISlideBase *page = getSlideBase(shape);
    // Page, index and covered area are all read before deleteShape, after which the shape no
    // longer belongs to a page.
    const QRectF place = coveredBy(*shape);
    const HRESULT hr = deleteShape(shape);
    if (SUCCEEDED(hr) && source)
        insertPlaceholderCopies(slide, fresh);
    if (SUCCEEDED(hr) && !isCut && page && page->getCategory() == CategorySlide) // it comes back, below the same words perhaps
        giveColorsBack(page, place);
    return hr;
}

// Goes through the shapes one by one, and stops at the first failure with the earlier ones already
// gone. Empty placeholders that came back are selected together at the end.
HRESULT deleteByUser(const ShapeList &shapes, bool isCut)
{
    ShapeList fresh;
    for (AbstractShape *shape : shapes) {
        ShapeTree *tree = shape->shapeTree();
        // A shape may have left the tree with an earlier one of the list, such as its group.
        if (!tree)
            return E_FAIL; // gone already
        // Both are needed from before the deletion to tell whether something came back.
        const int index = shape->getIndex(), count = tree->childCount();
        // Cutting a picture, table, chart or media leaves the returned place unselected; with a
        // place selected, fillSelectedPlaceholder would put the next such object there.
        const bool isSelected = !shape->isChildShape() && !(isCut && placeholderTypeFor(shape));
        const HRESULT hr = deleteByUser(shape, isCut);
        if (FAILED(hr))
            return hr;
        // The same count means that one shape went and one came. With five children and index 2,
        // five afterwards means the new one is at 2; four means nothing returned.
        if (isSelected && tree->childCount() == count)
            fresh.append(tree->childAt(index));
    }
    if (!fresh.isEmpty())
        selectShapes(fresh, true);
    return S_OK;
}

static bool isOnSlide(ShapeTree *tree)
{
    ISlideBase *slide = getSlideBase(tree);
    return slide && slide->getSlideLayer()->getLayerType() == LayerType::Slide;
}

/// Old layouts have a text where new ones take any contents. Words below a title or beside a picture are no such place.
static bool isMainText(const VynIndividualShape *placeholder)
{
    // On a page of 960 by 540 the body must be wider than 480 and higher than 180, so one of two
    // columns side by side doesn't qualify.
    const QSizeF page = pageSizeOf(placeholder), size = pageRectOf(placeholder).size();
    return placeholder->placeholderType() == PlaceholderBody && size.width() > page.width() / 2 && size.height() > page.height() / 3;
}

/// An empty one for such contents, or for any.
static bool takes(VynIndividualShape *placeholder, PlaceholderType type)
{
    // It must still lie in a tree, directly on the page and without contents. Then its own type, a
    // place for anything or a large body text will do.
    return placeholder && placeholder->shapeTree() && !placeholder->isChildShape() && !hasContent(placeholder)
        && (placeholder->placeholderType() == type || placeholder->placeholderType() == PlaceholderObject || isMainText(placeholder));
}

// Null unless exactly one shape is selected on a slide and that shape is a suitable empty place.
// With several selected it would be unclear which one is meant.
VynIndividualShape *selectedPlaceholderFor(ShapeTree *tree, PlaceholderType type)
{
    AbstractSelection *selection = isOnSlide(tree) ? activeSelectionOf(tree) : nullptr;
    VynIndividualShape *selected = selection && selection->getSelectModelCount() == 1
        ? asPlaceholder(dynamic_cast<AbstractShape *>(selection->getSelectModel(0)))
        : nullptr;
    return takes(selected, type) ? selected : nullptr;
}

// A selected place goes first, then the first one of the very type, then the first for anything,
// and a body text only when nothing else is left. The contents themselves are never their own
// target.
VynIndividualShape *emptyPlaceholderFor(ShapeTree *tree, PlaceholderType type, const AbstractShape *content)
{
    VynIndividualShape *target = selectedPlaceholderFor(tree, type);
    if (target && target != content)
        return target;
    target = nullptr;
    for (VynIndividualShape *placeholder : isOnSlide(tree) ? slidePlaceholders(getSlideBase(tree)) : std::vector<VynIndividualShape *>()) {
        if (placeholder == content || !takes(placeholder, type))
            continue;
        if (placeholder->placeholderType() == type)
            return placeholder;
        // A body text is kept only until another suitable place turns up. For a body followed by
        // two places for anything, the first of those two wins.
        if (!target || target->placeholderType() == PlaceholderBody)
            target = placeholder;
    }
    return target;
}

/// A round place makes a round picture. What people changed about the place itself goes over, its layout gives the rest.
static void takeLook(VynIndividualShape *picture, const VynIndividualShape *place)
{
    // This is the form in effect, including what the layout gives, while the next question is only
    // about a form set on the place itself.
    const Geometry2D form = place->geometryFetcher();
    if (place->hasGeometry2D())
        picture->setGeometry2D(form);
    else if ((!form.isNull() && form.type() != ShapeRect) || picture->geometry2D().type() == ShapeRect)
        picture->removeGeometry2D(); // where the place gets another form later, so does the picture
    // A picture without a transform of its own follows the place already. Otherwise only rotation
    // and flips are taken over, not position or size.
    const Transform2D *transform = picture->hasTransform2D() ? place->transform2DFetcher() : nullptr;
    if (transform) {
        picture->setRotation(transform->rotation());
        picture->setHorizontalFlipped(transform->horizontalFlipped());
        picture->setVerticalFlipped(transform->verticalFlipped());
    }
    // From here on only what the place sets itself is copied. The rest needs no copy, since
    // moveInto has tied the picture to the layout before.
    if (place->hasFillProp())
        picture->setFill(place->fillProp());
    if (place->hasOutlineProp())
        picture->setOutline(place->outlineProp());
    if (place->hasEffectsProp())
        picture->setEffects(place->effectsProp());
    if (place->hasScene3D())
        picture->setScene3D(place->scene3D());
    if (place->hasShape3D())
        picture->setShape3D(place->shape3D());
}

// Contents take over the role, the look and the animations while the old placeholder is still in
// the tree, and only then is it removed. Returns false without a change when there is no target or
// the contents are the target already.
static bool moveInto(VynIndividualShape *target, VynIndividualShape *content)
{
    ShapeTree *tree = content->shapeTree();
    if (!target || target == content)
        return false;
    applyPlaceholderToShape(content, target);
    // A table or picture in a body place would otherwise still be called text. A value with
    // nothing but the index keeps the tie to the layout.
    if (target->placeholderType() == PlaceholderBody && target->placeholderValue().hasIndex()) {
        Placeholder any; // no text any more, but still at the same place of the layout
        any.setIndex(target->placeholderValue().index());
        content->setPlaceholderValue(any);
    }
    if (content->isPicture())
        takeLook(content, target);
    if (ISlideBase *page = getSlideBase(target))
        handOverEffects(page, target, content);
    // Read before the removal. The index of the contents is asked for afterwards, as it may have
    // shifted: with the place at 1 and the contents at 4, they are at 3 by then and move to 1.
    const int index = target->getIndex();
    tree->removeChild(target);
    tree->moveChild(content->getIndex(), index);
    return true;
}

/// "Apply AutoLayout to new objects" in the options.
static bool areLaidOut()
{
    // The four settings act as one switch: a single one that is on is enough. Without an
    // application or settings the answer is yes.
    constexpr Setting::Id kinds[] = { Setting::PictureAutoLayout, Setting::TableAutoLayout, Setting::MediaClipAutoLayout, Setting::ChartAutoLayout };
    IKSettings *settings = KVApplication::getInstance() ? KVApplication::getInstance()->settings() : nullptr;
    return !settings || std::any_of(std::begin(kinds), std::end(kinds), [=](Setting::Id id) { return settings->number(id); });
}

// With the option on, any suitable empty place on the slide may be filled; with it off, only the
// selected one. False means that the contents stay where and what they are.
bool fillEmptyPlaceholder(VynIndividualShape *content, PlaceholderType type)
{
    // Who has chosen a place wants it filled, whatever happens to other objects.
    ShapeTree *tree = content->shapeTree();
    return moveInto(areLaidOut() ? emptyPlaceholderFor(tree, type, content) : selectedPlaceholderFor(tree, type), content);
}

/// Old files and other programs have their charts as objects.
static bool isSpreadsheetChartOleShape(AbstractShape *shape)
{
    // The wrapper is built only after isObject has agreed.
    return KVynOleCoreObject::isObject(shape) && KVynOleCoreObject(shape).progId() == QLatin1String("Excel.Chart.8");
}

// The first match decides, so a shape that is both media and a picture gets a media place. Nothing
// comes back for contents without a place of their own, such as plain text.
std::optional<PlaceholderType> placeholderTypeFor(AbstractShape *content)
{
    for (const auto &[is, type] : { std::pair(content->hasTable(), PlaceholderTable),
             { content->hasChart() || isSpreadsheetChartOleShape(content), PlaceholderChart }, { content->hasMedia(), PlaceholderMedia }, { content->isPicture(), PlaceholderPicture } }) {
        if (is)
            return type;
    }
    return {};
}

// Fills only the place that is selected and doesn't ask for the layout option. False for a null
// shape, for one that already is a placeholder and for contents without a matching type.
bool fillSelectedPlaceholder(AbstractShape *shape)
{
    auto *content = dynamic_cast<VynIndividualShape *>(shape);
    const auto type = content && !content->isPlaceholder() ? placeholderTypeFor(content) : std::nullopt;
    return type && moveInto(selectedPlaceholderFor(content->shapeTree(), *type), content);
}
