/*
 * Implements the shapes of slides, layouts and masters, which as placeholders take what they don't
 * state from the page above. follow() finds the matching placeholder one level up, and the
 * fetchers climb through it recursively, for fills, lines and effects with the theme in between.
 * Setters of place and form copy the inherited state down before they change it. The placeholder's
 * value is a record of its own, changed through edit() so that it is logged. Text frames that
 * merely show a prompt are made on demand and marked as not real.
 */
#include "vyn/model/shapes/individual_shape.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/ink.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"
#include "core/layer/document.h"
#include "core/markup/published_markup.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/placeholder_names.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/master_text.h"

using drawing::AbstractShape;
using drawing::EffectList;
using drawing::EffectListFeather;
using drawing::Fill;
using drawing::FillFetcher;
using drawing::Outline;
using drawing::OutlineFetcher;
using drawing::SchemeColorInterpreter;

std::atomic<int> VynIndividualShape::s_class_type_counter { 0 };
std::atomic<int> VynGroupShape::s_class_type_counter { 0 };

constexpr int PlaceholderRecord = 1; ///< the shape's own record is 0

// What the placeholder's value holds matters only if both shapes are placeholders. The cast is
// unchecked, so the other record has to be of the same kind.
bool VynIndividualShapeData::isEqual(const ZavAtomData *other) const
{
    const auto *data = static_cast<const VynIndividualShapeData *>(other);
    return data && isPlaceholder == data->isPlaceholder && (!isPlaceholder || placeholder == data->placeholder);
}

VynIndividualShape::VynIndividualShape()
    : m_shapeData(new VynIndividualShapeData)
{
    ++s_class_type_counter;
}

VynIndividualShape::~VynIndividualShape()
{
    --s_class_type_counter;
}

int VynIndividualShape::getModelType() const
{
    return ModelType::IndividualShape;
}

ZavAtomPtr &VynIndividualShape::getAtom(int index)
{
    // Hands out the pointer itself and not just the record, which is why the tree's list of known
    // placeholders can't be relied on afterwards.
    if (index != PlaceholderRecord)
        return AbstractShape::getAtom(index);
    if (auto *tree = dynamic_cast<VynShapeTree *>(shapeTree())) // whoever asks may exchange it, as undo does
        tree->knownPlaceholders().reset();
    return m_shapeData;
}

// Logs while the record still has its old values, so it has to be called before the change. Write
// to the reference at once and don't keep it, as getAtom() lets others exchange the record.
VynIndividualShapeData &VynIndividualShape::edit(unsigned hint)
{
    logPropertyChange(PlaceholderRecord, m_shapeData.get(), hint);
    return *m_shapeData.as<VynIndividualShapeData>();
}

// --- The placeholder

const Placeholder &VynIndividualShape::placeholderValue() const
{
    // Shared by shapes that are no placeholders, so that a reference can be returned for them,
    // too.
    static const Placeholder none;
    return data().isPlaceholder ? data().placeholder : none;
}

void VynIndividualShape::setPlaceholderValue(const Placeholder &value)
{
    VynIndividualShapeData &data = edit(ChangeHint::Everything);
    data.isPlaceholder = true;
    data.placeholder = value;
}

// Turns an ordinary shape into a placeholder: setting just a size or an index is enough. Callers
// that don't want this have to ask first, as DKPresClientData does with asPlaceholder().
Placeholder &VynIndividualShape::editPlaceholder(unsigned hint)
{
    VynIndividualShapeData &data = edit(hint);
    data.isPlaceholder = true;
    return data.placeholder;
}

void VynIndividualShape::setPlaceholderType(PlaceholderType type)
{
    editPlaceholder(ChangeHint::Everything).setType(type);
}

void VynIndividualShape::setPlaceholderSize(PlaceholderSizeType size)
{
    editPlaceholder(ChangeHint::Everything).setSize(size);
}

void VynIndividualShape::setPlaceHolderIndex(uint32_t index)
{
    editPlaceholder(ChangeHint::Everything).setIndex(index);
}

void VynIndividualShape::setPlaceholderCustomPrompt(bool custom)
{
    // A narrower hint than with type, size and index, since nothing but the words is concerned.
    editPlaceholder(ChangeHint::Text).setHasCustomPrompt(custom);
}

// Leaves no trace in the log for a shape that is no placeholder. The value is reset along with the
// flag, or a later setPlaceholderType() would bring the old index and size back.
void VynIndividualShape::removePlaceholderValue()
{
    if (!data().isPlaceholder)
        return;
    VynIndividualShapeData &data = edit(ChangeHint::Everything);
    data.isPlaceholder = false;
    data.placeholder = Placeholder();
}

// --- What it follows

ISlideBase *VynIndividualShape::getSlideBase() const
{
    return ::getSlideBase(this);
}

// One level up, to the page that this one follows. Null for an ordinary shape, for one without a
// page and when nothing above matches, so callers have to check. The search runs anew at each
// call.
VynIndividualShape *VynIndividualShape::follow() const
{
    ISlideBase *slide = isPlaceholder() ? getSlideBase() : nullptr;
    IMasterBase *above = slide ? slide->getFollowedSlide() : nullptr;
    return above ? asPlaceholder(above->findMatchPlaceholder(placeholder(), true)) : nullptr;
}

// When no level has a geometry, the result is an empty one and no error; mutableGeometry()
// therefore tests it before use.
drawing::Geometry2D VynIndividualShape::geometryFetcher() const
{
    if (geometry2D().hasGeometry2DData())
        return geometry2D();
    const VynIndividualShape *followed = follow();
    return followed ? followed->geometryFetcher() : geometry2D();
}

// The result belongs to whichever shape states the place, perhaps one on a master. Copy it before
// changing anything, and don't keep it beyond changes to that shape.
const drawing::Transform2D *VynIndividualShape::transform2DFetcher() const
{
    if (hasTransform2D())
        return transform2D();
    const VynIndividualShape *followed = follow();
    return followed ? followed->transform2DFetcher() : nullptr;
}

namespace {

/// The value at an index of the theme, null without theme or index.
template <class Value>
Value themeValue(const VynIndividualShape *shape, std::optional<unsigned> index, Value (drawing::IThemeAgent::*lookUp)(int))
{
    // Tests whether there is an index, not its value: index 0 is looked up as well.
    drawing::IThemeAgent *theme = index ? shape->themeAgent() : nullptr;
    return theme ? (theme->*lookUp)(static_cast<int>(*index)) : Value();
}

}

FillFetcher VynIndividualShape::fillFetcher() const
{
    // A null fill states nothing and inherits, while FillNone is a decision for no fill and ends
    // the search. A fill that is stated gets support from fills of its own type only, so a
    // gradient isn't completed with parts of a picture.
    const Fill own = fill();
    if (isOleObjectShape() && (own.isNull() || own.type() == drawing::FillNone))
        return FillFetcher(drawing::FillNone); // objects never inherit
    if (own.isNull())
        return fillReferenceFetcher();
    if (own.type() == drawing::FillNone)
        return FillFetcher(drawing::FillNone);
    return isOleObjectShape() ? FillFetcher(colorScheme(), own) //
                              : FillFetcher(colorScheme(), own, fillReferenceFetcher(own.type()));
}

FillFetcher VynIndividualShape::fillReferenceFetcher() const
{
    const VynIndividualShape *followed = follow();
    const std::optional<unsigned> index = style().fillIndex();
    // Without an index the followed shape decides alone, and at the top of the chain there is no
    // fill. With one, the theme's fill goes first, with the style's colour as its placeholder
    // colour, and the followed shape adds what that leaves open.
    if (!index)
        return followed ? followed->fillFetcher() : FillFetcher(drawing::FillNone);
    const Fill themeFill = themeValue(this, index, &drawing::IThemeAgent::fillAt);
    return FillFetcher(colorScheme().withPhColor(style().fillRefColor()), themeFill,
        followed ? followed->fillFetcher(themeFill.type()) : FillFetcher(themeFill.type()));
}

/// One kind of fill only: what a fill of that kind leaves open comes from others of its kind.
FillFetcher VynIndividualShape::fillFetcher(drawing::FillType type) const
{
    const Fill own = fill();
    if (type == drawing::FillNone)
        return FillFetcher(type);
    // A fill of another type is passed over instead of ending the search. When a gradient looks
    // for support, a solid fill halfway up doesn't hide the gradient above it.
    if (own.isNull() || own.type() != type)
        return fillReferenceFetcher(type);
    return FillFetcher(colorScheme(), own, fillReferenceFetcher(type));
}

FillFetcher VynIndividualShape::fillReferenceFetcher(drawing::FillType type) const
{
    if (type == drawing::FillNone)
        return FillFetcher(type);
    const VynIndividualShape *followed = follow();
    const FillFetcher above = followed ? followed->fillFetcher(type) : FillFetcher(type);
    const Fill themeFill = themeValue(this, style().fillIndex(), &drawing::IThemeAgent::fillAt);
    if (themeFill.isNull() || themeFill.type() != type)
        return above;
    return FillFetcher(colorScheme().withPhColor(style().fillRefColor()), themeFill, above);
}

OutlineFetcher VynIndividualShape::outlineFetcher() const
{
    const Outline own = outline();
    // Lines aren't sorted by type as fills are. Each source backs the one before: the shape's own
    // line, then the theme's, then that of the followed shape.
    return own.isNull() ? outlineReferenceFetcher() : OutlineFetcher(colorScheme(), own, outlineReferenceFetcher());
}

OutlineFetcher VynIndividualShape::outlineReferenceFetcher() const
{
    const VynIndividualShape *followed = follow();
    const OutlineFetcher above = followed ? followed->outlineFetcher() : OutlineFetcher();
    const Outline themeLine = themeValue(this, style().lineIndex(), &drawing::IThemeAgent::lineAt);
    return themeLine.isNull() ? above
                              : OutlineFetcher(colorScheme().withPhColor(style().lineRefColor()), themeLine, above);
}

// Effects aren't merged: the first source that applies supplies the whole list, in the order of
// own effects, style index and followed shape.
EffectListFeather VynIndividualShape::effectsFetcher() const
{
    if (hasEffectsProp())
        return EffectListFeather(effects(), colorScheme());
    if (style().effectsIndex()) {
        return EffectListFeather(themeValue(this, style().effectsIndex(), &drawing::IThemeAgent::effectAt),
            colorScheme().withPhColor(style().effectsRefColor()));
    }
    const VynIndividualShape *followed = follow();
    return followed ? followed->effectsFetcher() : EffectListFeather();
}

// Gives the bare list without a colour scheme, so colours of the theme are still to be resolved.
// The end of the chain is defaultEffect(), not a null list.
EffectList VynIndividualShape::effectsDataWithFollow() const
{
    if (hasEffectsProp())
        return effects();
    const EffectList themeEffects = themeValue(this, style().effectsIndex(), &drawing::IThemeAgent::effectAt);
    if (!themeEffects.isNull())
        return themeEffects;
    const VynIndividualShape *followed = follow();
    return followed ? followed->effectsDataWithFollow() : EffectList::defaultEffect();
}

drawing::Scene3D VynIndividualShape::Scene3DFetcher() const
{
    if (hasScene3D())
        return scene3D();
    // Looked up by the index for effects, as an effect style of a theme holds effects, scene and
    // 3D form together. Shape3DFetcher() does the same.
    const drawing::Scene3D themeScene = themeValue(this, style().effectsIndex(), &drawing::IThemeAgent::scene3dAt);
    if (!themeScene.isNull())
        return themeScene;
    const VynIndividualShape *followed = follow();
    return followed ? followed->Scene3DFetcher() : drawing::Scene3D();
}

drawing::Shape3D VynIndividualShape::Shape3DFetcher() const
{
    if (hasShape3D())
        return shape3D();
    const drawing::Shape3D themeShape = themeValue(this, style().effectsIndex(), &drawing::IThemeAgent::shape3dAt);
    if (!themeShape.isNull())
        return themeShape;
    const VynIndividualShape *followed = follow();
    return followed ? followed->Shape3DFetcher() : drawing::Shape3D();
}

// --- Changes of place and form begin with what is inherited

void VynIndividualShape::synTransform2dData()
{
    // Has to run before a single part of the place is set, or the other parts would be lost. A
    // placeholder that inherits 100 by 50 at (10, 10) and moves to (20, 10) then stores 100 by 50
    // at (20, 10). Once it has a place of its own, nothing is copied.
    if (!isPlaceholder() || hasTransform2D())
        return;
    const VynIndividualShape *followed = follow();
    if (const drawing::Transform2D *inherited = followed ? followed->transform2DFetcher() : nullptr)
        setTransform2D(*inherited);
}

/// The picture's place is that of the placeholder. Earlier versions and other programs write it down once more.
static bool isPlacedBy(const VynIndividualShape *picture, const drawing::Transform2D &place)
{
    const drawing::Transform2D &own = *picture->transform2D();
    return !picture->hasTransform2D()
        || (own.rect() == place.rect() && own.rotation().value() == place.rotation().value()
            && own.horizontalFlipped() == place.horizontalFlipped() && own.verticalFlipped() == place.verticalFlipped());
}

static void collectPictures(const VynIndividualShape *placeholder, const drawing::Transform2D &place, std::vector<VynIndividualShape *> &found)
{
    // Goes down only through masters and layouts without a place of their own. One that states its
    // place ends the search there, since what follows it doesn't move with this placeholder. Media
    // and objects are left out, though they may be shown as pictures.
    for (VynIndividualShape *follower : placeholderFollowers(placeholder)) {
        const bool isMedium = follower->hasMedia() || follower->isOleObjectShape();
        if (follower->isPicture() && !isMedium && isPlacedBy(follower, place))
            found.push_back(follower);
        else if (follower->getSlideBase()->isMasterKind() && !follower->hasTransform2D())
            collectPictures(follower, place, found);
    }
}

/// Pictures on slides that go along when this placeholder of a master or layout is moved.
static std::vector<VynIndividualShape *> picturesIn(const VynIndividualShape *placeholder)
{
    std::vector<VynIndividualShape *> found;
    ISlideBase *page = placeholder->isPlaceholder() ? placeholder->getSlideBase() : nullptr;
    // Works on the placeholder's own place, so the setters call synTransform2dData() first: an
    // inherited place has become its own by then.
    if (page && page->isMasterKind() && placeholder->hasTransform2D())
        collectPictures(placeholder, *placeholder->transform2D(), found);
    return found;
}

void VynIndividualShape::setOffset(const QPointF &offset)
{
    synTransform2dData();
    // Before the base class takes the new offset, because pictures are recognised by having the
    // old place. Without a transform of their own they inherit the new one.
    if (offset != this->offset()) {
        for (VynIndividualShape *picture : picturesIn(this))
            picture->removeTransform2D();
    }
    AbstractShape::setOffset(offset);
}

void VynIndividualShape::setExtents(const QSizeF &extents)
{
    synTransform2dData();
    // Pictures and their crops are gathered while the old size still holds; afterwards the places
    // would no longer match. Both lists run in parallel, so crops[i] belongs to pictures[i].
    const std::vector<VynIndividualShape *> pictures = extents != this->extents() ? picturesIn(this) : std::vector<VynIndividualShape *>();
    const std::vector<drawing::PictureCrop> crops(pictures.begin(), pictures.end());
    AbstractShape::setExtents(extents);
    for (size_t i = 0; i < pictures.size(); ++i) {
        pictures[i]->removeTransform2D();
        drawing::PictureCrop crop = crops[i];
        // After removeTransform2D(), so that the frame is the new inherited one and the crop is
        // adapted to it.
        crop.takeFrame(placeOf(*pictures[i]));
        crop.store(pictures[i]);
    }
}

void VynIndividualShape::setRotation(drawing::Angle rotation)
{
    synTransform2dData();
    AbstractShape::setRotation(rotation);
}

void VynIndividualShape::setHorizontalFlipped(bool flipped)
{
    synTransform2dData();
    AbstractShape::setHorizontalFlipped(flipped);
}

void VynIndividualShape::setVerticalFlipped(bool flipped)
{
    synTransform2dData();
    AbstractShape::setVerticalFlipped(flipped);
}

drawing::Geometry2D &VynIndividualShape::mutableGeometry()
{
    // Callers change the result in place. Without this copy they would start from an empty
    // geometry, and the inherited form would be lost with the first change.
    if (isPlaceholder() && !geometry2D().hasGeometry2DData()) {
        const drawing::Geometry2D inherited = geometryFetcher();
        if (inherited.hasGeometry2DData())
            setGeometry2D(inherited);
    }
    return AbstractShape::mutableGeometry();
}

// --- Text

drawing::AbstractTextFrame *VynIndividualShape::textFrame()
{
    if (drawing::AbstractTextFrame *own = AbstractShape::textFrame())
        return own;
    if (!m_invalidTextFrame) {
        // Such a frame is made only for shapes that show a prompt and have neither content nor
        // ink. Others have no text frame, which callers have to expect.
        if (!isFakeTextFrameSp(this) || hasContent(this) || isInk())
            return nullptr;
        AbstractModel *prompt = createTextFrame();
        if (!prompt)
            return nullptr;
        // Marks the frame as one made for the prompt. GetTextFrame() refuses to hand it out, and
        // hasOnlyPrompt() goes by this mark.
        m_invalidTextFrame = true;
        adopt(this, prompt);
    }
    for (AbstractModel *child : children()) {
        if (child->getModelType() == ModelType::TextFrame)
            return dynamic_cast<drawing::AbstractTextFrame *>(child);
    }
    return nullptr;
}

/// Other programs would go on showing that, whatever people write or put into the shape.
static void endNewerContent(drawing::AbstractShape *shape)
{
    zav::RawParts left;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        // Drops extension parts that cover the shape's content and keeps the rest in their order.
        if (!part.name.startsWith(QLatin1String("ext")) || !dml::coversContent(part.bytes->read()))
            left.append(part);
    }
    // Written back only if a part was dropped, so other shapes aren't touched.
    if (left != shape->rawParts())
        shape->setRawParts(left);
}

void VynIndividualShape::onContentChanged(bool isAll)
{
    endNewerContent(this);
    constexpr double Button = 0.05; // of the page
    ISlideBase *page = getSlideBase();
    const QSizeF size = page ? slideSize(page->getPresentation()) * EmuPerTwip : QSizeF(), own = extents();
    // Up to a twentieth of the page's area makes a button: on a page of 1000 by 500 that is 25000,
    // so 200 by 100 is one and 300 by 100 isn't. Placeholders aren't buttons at any size.
    const bool isButton = !isPlaceholder() && own.width() * own.height() <= Button * size.width() * size.height();
    // Includes the groups around the shape, as actions may be attached to them instead. Without a
    // page nothing is done.
    for (AbstractShape *shape = this; page && shape; shape = shape->parentGroup()) {
        if (const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData()))
            endGuestActions(page->getPresentation(), data.get(), isAll, isButton);
    }
}

bool VynIndividualShape::hasOnlyPrompt() const
{
    // Words typed into the prompt's frame end this, even while the mark is still set.
    const drawing::AbstractTextFrame *frame = m_invalidTextFrame ? AbstractShape::textFrame() : nullptr;
    return frame && !frame->hasText();
}

/// Notes pages show their slide there. Nobody would see words in it.
static bool isSlideImage(const VynIndividualShape *shape)
{
    return shape->isPlaceholder() && shape->placeholderType() == PlaceholderSlideImage;
}

AbstractModel *VynIndividualShape::createTextFrame()
{
    // Null is a regular answer here, and textFrame() passes it on.
    if (isSlideImage(this))
        return nullptr;
    return isPlaceholder() ? new VynPlaceholderTextFrame : new VynTextFrame;
}

AbstractModel *VynLayoutIndividualShape::createTextFrame()
{
    return isPlaceholder() ? new VynLayoutTextFrame : VynIndividualShape::createTextFrame();
}

AbstractModel *VynMasterIndividualShape::createTextFrame()
{
    // The slide image is left to the base method, which makes no frame for it.
    return isPlaceholder() && !isSlideImage(this) ? new VynMasterTextFrame : VynIndividualShape::createTextFrame();
}

HRESULT VynIndividualShape::GetTextFrame(IKTextFrame **out)
{
    // Decides first whether there is a real one.
    if (!textFrame() || m_invalidTextFrame)
        return E_FAIL;
    return AbstractShape::GetTextFrame(out);
}

// --- What may be done with it

HRESULT VynIndividualShape::IsHaveMaster(int *out)
{
    *out = isPlaceholder();
    return S_OK;
}

bool VynIndividualShape::isProtected() const
{
    // Counts as not protected when layer, document or protection service is missing.
    const VynDocumentLayer *layer = getDocumentLayer(this);
    IKDocument *document = layer ? layer->getDocument() : nullptr;
    const auto protection = document ? document->service<IKDocumentProtection>() : nullptr;
    return protection && protection->IsProtected();
}

static int mediaKindOf(const AbstractShape *shape)
{
    const IKExObjAtom *media = shape->hasMedia() ? shape->media() : nullptr;
    return media ? media->mediaKind() : MediaUnknown;
}

bool VynIndividualShape::isVideoShape() const
{
    return mediaKindOf(this) == MediaVideo;
}

bool VynIndividualShape::isSoundShape() const
{
    return mediaKindOf(this) == MediaSound;
}

bool VynIndividualShape::canRotate() const
{
    // Of media, only videos can be turned; sounds and media of unknown kind can't.
    return !hasGraphicData() && !hasSmartArt() && !isControlShape() && !isWebExtensionHostShape() && (!hasMedia() || isVideoShape()) && !isCanvas()
        && !isSlideImage(this) && !hasDiagram() && !testLock(drawing::LockRotate);
}

int VynIndividualShape::canEditPoint() const
{
    if (!canEdit())
        return 2;
    // Judged by the inherited geometry, as a placeholder that states none has the form of the one
    // it follows.
    return canEditPoint(geometryFetcher().type());
}

bool VynIndividualShape::canSetDefaultProp() const
{
    return !isPlaceholder() && AbstractShape::canSetDefaultProp();
}

// --- Names

QString VynIndividualShape::getInnerEnglishName() const
{
    return isPlaceholder() ? placeholderEnglishName(placeholderType()) : AbstractShape::getInnerEnglishName();
}

QString VynIndividualShape::getInnerTranslateName() const
{
    return isPlaceholder() ? placeholderTranslatedName(placeholderType()) : AbstractShape::getInnerTranslateName();
}

QString VynIndividualShape::getChartNameToSave(int n) const
{
    return isPlaceholder() ? placeholderTranslatedName(placeholderType()) + getInnerNameSuffix(n)
                           : AbstractShape::getChartNameToSave(n);
}

// --- The other kinds

int VynBackground::getModelType() const
{
    return ModelType::Background;
}

IKDrawingCanvas *VynBackground::GetCanvas()
{
    // The canvas is the tree of shapes on the background's page, and null without a page.
    ISlideBase *slide = getSlideBase(this);
    return slide ? slide->getShapeTree() : nullptr;
}

int VynGroupShape::getModelType() const
{
    return ModelType::GroupShape;
}

void removeEmptyPlaceholders(ISlideBase *slide)
{
    VynShapeTree *tree = slide->getShapeTree();
    // Runs backwards, because removing a shape moves the later ones up and a forward loop would
    // skip the next. Without a tree it starts at -1 and ends at once.
    for (int i = tree ? tree->childCount() - 1 : -1; i >= 0; --i) {
        VynIndividualShape *shape = asPlaceholder(tree->childAt(i));
        // Placeholders for headers and footers stay, even when they are empty.
        if (shape && !hasContent(shape) && !isHeaderFooterType(shape->placeholderType()))
            tree->RemoveShape(shape);
    }
}
