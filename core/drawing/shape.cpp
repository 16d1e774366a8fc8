/*
 * Keeps the properties of a shape in one shared record and routes changes to it through edit(),
 * which warns the visuals, logs the old record and hands out one to write to. Setters choose the
 * change hint that tells the rest of the program what to renew. Text, tables, charts and diagrams
 * are not in the record but are child models, found by searching the children. Place, turn and
 * flips may come from an inherited anchor, while ids and connector caches belong to the shape
 * tree, which is found by climbing the parents.
 */
#include "core/drawing/shape.h"

#include "core/drawing/add_in.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/known_shapes.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/svg.h"
#include "core/drawing/text_face.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/layer_types.h"
#include "core/layer/visual.h"

namespace drawing {

// Number of living shapes. Atomic, so the count stays right when several threads create and
// destroy shapes.
std::atomic<int> AbstractShape::s_class_type_counter { 0 };

AbstractShape::AbstractShape()
{
    // One record serves all new shapes: the first write gives each its own.
    static const ZavAtomPtr fresh(new ShapeData);
    // Shares the record instead of copying it, so a new shape costs no allocation for its
    // properties.
    m_data = fresh;
    ++s_class_type_counter;
}

AbstractShape::~AbstractShape()
{
    // Gives the id back for other shapes. The pool is null while the id is not registered there.
    if (m_idPool)
        m_idPool->remove(m_id);
    --s_class_type_counter;
}

// The reference is good until the next edit, which may put another record in place.
const ShapeData &AbstractShape::data() const
{
    return *m_data.as<ShapeData>();
}

// The index is ignored because there is a single record at this level. copyDataFrom goes through
// the records by index.
ZavAtomPtr &AbstractShape::getAtom(int)
{
    return m_data;
}

ShapeData &AbstractShape::edit(unsigned hint)
{
    // What was painted lies where the shape is now. Tables and charts tell it themselves, when all of them fits together.
    const bool isNew = hint & ~pendingHints() & ~unsigned(ChangeHint::Name);
    // Must run before the record changes, while the shape still answers with its old place. Hints
    // that are already pending warn nobody again: with Fill pending, another Fill edit skips the
    // loop, but Fill with Outline runs it. The Name hint alone does not warn either, so it suits
    // changes that leave the picture as it is.
    for (size_t i = 0; isNew && i < visuals().size() && !hasGraphicData(); ++i) {
        if (!visuals()[i].visual->isGeometryDirty())
            visuals()[i].visual->beforeChangeModel(this, hint);
    }
    // Gets the record as it was, so it has to come before the caller's write.
    logPropertyChange(0, m_data.get(), hint);
    return *m_data.as<ShapeData>();
}

// A flag has three states: unset, off and on. Switching off an unset flag is therefore a real
// change and is stored, while repeating a stated value logs nothing.
void AbstractShape::setFlag(int flag, bool on, unsigned hint)
{
    const auto f = ShapeData::Flag(flag);
    if (!data().isSet(f) || data().isOn(f) != on)
        edit(hint).set(f, on);
}

// The values that a shape holds whole: null when it says nothing.
#define VALUE(Type, name, Name, member, hint)                                                                          \
    Type AbstractShape::name() const { return data().member; }                                                         \
    void AbstractShape::set##Name(const Type &value) { edit(hint).member = value; }                                    \
    void AbstractShape::remove##Name()                                                                                 \
    {                                                                                                                  \
        if (!data().member.isNull())                                                                                   \
            edit(hint).member = {};                                                                                    \
    }
// The setters store and log even an equal value; the removers do nothing when the value is already
// null.
VALUE(Fill, fill, Fill, fill, ChangeHint::Fill)
VALUE(Outline, outline, Outline, outline, ChangeHint::Outline)
VALUE(EffectList, effects, Effects, effects, ChangeHint::Effects)
VALUE(Scene3D, scene3D, Scene3D, scene3D, ChangeHint::ThreeD)
VALUE(Shape3D, shape3D, Shape3D, shape3D, ChangeHint::ThreeD)
VALUE(ShapeStyle, style, Style, style, ChangeHint::Everything)
#undef VALUE

Fill &AbstractShape::mutableFill() { return edit(ChangeHint::Fill).fill; }
// Asking for a mutable reference already counts as a change, whether or not something is written.
// Use the plain getter for reading.
Outline &AbstractShape::mutableOutline() { return edit(ChangeHint::Outline).outline; }

Fill AbstractShape::picture() const { return data().picture; }
// The picture is kept apart from the fill but reports the same hint.
Fill &AbstractShape::mutablePicture() { return edit(ChangeHint::Fill).picture; }
void AbstractShape::setPicture(const Fill &picture) { edit(ChangeHint::Fill).picture = picture; }

Fill AbstractShape::fillProp() const
{
    return fill();
}

bool AbstractShape::hasFillProp() const
{
    return !data().fill.isNull();
}

// The initial value is used when the shape has no fill of its own; an existing fill is returned
// untouched. The edit is logged in both cases.
Fill &AbstractShape::mutableFill(const Fill &initial)
{
    Fill &fill = mutableFill();
    if (fill.isNull())
        fill = initial;
    return fill;
}

bool AbstractShape::hasBackgroundFillUsed() const
{
    return data().isSet(ShapeData::BackgroundFill);
}

bool AbstractShape::isBackgroundFillUsed() const
{
    return data().isOn(ShapeData::BackgroundFill);
}

void AbstractShape::setBackgroundFillUsed(bool used)
{
    setFlag(ShapeData::BackgroundFill, used, ChangeHint::Fill);
}

Outline AbstractShape::outlineProp() const
{
    return outline();
}

bool AbstractShape::hasOutlineProp() const
{
    return !data().outline.isNull();
}

bool AbstractShape::hasHiddenOutline() const
{
    return !hiddenOutline().isNull();
}

Outline AbstractShape::hiddenOutline() const
{
    return data().rare.get().hiddenOutline;
}

void AbstractShape::setHiddenOutline(const Outline &outline)
{
    // A null outline on a shape that has none is dropped, which avoids an edit that would store
    // nothing.
    if (!outline.isNull() || hasHiddenOutline())
        edit(ChangeHint::Name).rare.edit().hiddenOutline = outline;
}

EffectList AbstractShape::effectsProp() const
{
    return effects();
}

bool AbstractShape::hasEffectsProp() const
{
    return !data().effects.isNull();
}

bool AbstractShape::hasScene3D() const
{
    return !data().scene3D.isNull();
}

bool AbstractShape::hasShape3D() const
{
    return !data().shape3D.isNull();
}

bool AbstractShape::hasStyle() const
{
    return !data().style.isNull();
}

bool AbstractShape::hasPictureProp() const
{
    return !data().picture.isNull();
}

Fill AbstractShape::pictureProp() const
{
    return picture();
}

IKBlipAtom *AbstractShape::picID() const
{
    return data().picture.blip().blipAtom();
}

// A shape with a control can hold a picture as well, but does not count as a picture.
bool AbstractShape::isPicture() const
{
    return hasPictureProp() && !control();
}

bool AbstractShape::isLinkedPicture() const
{
    return isPicture() && isLinkedBlip(picID());
}

bool AbstractShape::hasSvg() const
{
    return hasPictureProp() && svg().isValid();
}

Svg AbstractShape::svg() const
{
    return data().picture.blip().blipSvg();
}

Svg &AbstractShape::mutableSvg()
{
    // Goes through mutablePicture, so the change is logged as one of the fill.
    return mutablePicture().mutableBlip().mutableSvg();
}

bool AbstractShape::preferRelativeResize() const
{
    return data().isOn(ShapeData::RelativeResize);
}

void AbstractShape::setPreferRelativeRisize(bool relative)
{
    setFlag(ShapeData::RelativeResize, relative, ChangeHint::Name);
}

bool AbstractShape::hasGeometry2D() const
{
    return data().geometry.hasGeometry2DData();
}

Geometry2D AbstractShape::geometry2D() const
{
    return data().geometry;
}

Geometry2D &AbstractShape::mutableGeometry()
{
    return edit(ChangeHint::Geometry).geometry;
}

void AbstractShape::setGeometry2D(const Geometry2D &geometry)
{
    edit(ChangeHint::Geometry).geometry = geometry;
}

void AbstractShape::removeGeometry2D()
{
    if (hasGeometry2D())
        setGeometry2D({});
}

void AbstractShape::setPresetGeometry(PresetShapeType type)
{
    setGeometry2D(Geometry2D(type));
}

PresetShapeType AbstractShape::geometryType() const
{
    return data().geometry.type();
}

// True as soon as one path ends with Close; a Close in the middle of a path does not count. For a
// preset geometry the cast gives null, the loop does not run and the answer is false.
bool AbstractShape::isCloseCustomPath() const
{
    const auto *custom = dynamic_cast<const CustomGeometry2D *>(data().geometry.constData());
    for (int i = 0; custom && i < custom->pathCount(); ++i) {
        const auto &commands = custom->getPath(i)->commands();
        if (!commands.empty() && commands.back() == Path2D::Close)
            return true;
    }
    return false;
}

// Not null even for a shape without a place; ask hasTransform2D for that. The pointer leads into
// the record and must not be kept across an edit.
const Transform2D *AbstractShape::transform2D() const
{
    return &data().transform;
}

// A rotation or flip alone does not make a place.
bool AbstractShape::hasTransform2D() const
{
    return data().transform.hasOffset() || data().transform.hasExtents();
}

void AbstractShape::setTransform2D(const Transform2D &transform)
{
    const Transform2D &old = data().transform;
    if (old == transform)
        return;
    // The hints are gathered before edit, because old refers into the record that edit may
    // replace. Turning a shape without flipping it gives Anchor and Rotation.
    unsigned hint = ChangeHint::Anchor;
    if (old.rotation() != transform.rotation())
        hint |= ChangeHint::Rotation;
    if (old.horizontalFlipped() != transform.horizontalFlipped()
        || old.verticalFlipped() != transform.verticalFlipped())
        hint |= ChangeHint::Flip;
    edit(hint).transform = transform;
}

void AbstractShape::removeTransform2D()
{
    setTransform2D({});
}

/// A shape without a place of its own lies, and is turned and flipped, as what it inherits from.
static const Transform2D &shownPlace(const AbstractShape &shape)
{
    // The anchor is asked when the shape has neither offset nor extents. Inheritance is all or
    // nothing: one offset of its own, and extents, rotation and flips are read from the shape as
    // well. Without an anchor, or when the anchor knows no inherited place, the shape's own
    // transform is the answer.
    IKClientAnchor *client = shape.hasTransform2D() ? nullptr : const_cast<AbstractShape &>(shape).GetClientAnchor();
    const auto *above = dynamic_cast<const IInheritedPlace *>(client);
    const Transform2D *inherited = above ? above->inheritedPlace(shape) : nullptr;
    return inherited ? *inherited : *shape.transform2D();
}

QPointF AbstractShape::offset() const
{
    return shownPlace(*this).offset();
}

QSizeF AbstractShape::extents() const
{
    return shownPlace(*this).extents();
}

bool AbstractShape::hasOffset() const
{
    return data().transform.hasOffset();
}

bool AbstractShape::hasExtents() const
{
    return data().transform.hasExtents();
}

void AbstractShape::setOffset(const QPointF &offset)
{
    // The first test matters because offset() may be inherited. Setting (100, 100) where that is
    // already the inherited offset must still store it as the shape's own.
    if (!hasOffset() || this->offset() != offset)
        edit(ChangeHint::Anchor).transform.setOffset(offset);
}

void AbstractShape::setExtents(const QSizeF &extents)
{
    if (hasExtents() && this->extents() == extents)
        return;
    edit(ChangeHint::Anchor).transform.setExtents(extents);
    // The content is told after the new extents are stored, so it finds the frame at its final
    // size. Without graphic data the cast gives null and nothing follows.
    if (auto *content = dynamic_cast<IShapeContent *>(getGraphicData()))
        content->followFrame(extents);
}

Angle AbstractShape::rotation() const
{
    return shownPlace(*this).rotation();
}

bool AbstractShape::hasRotation() const
{
    return data().transform.hasRotation();
}

void AbstractShape::setRotation(Angle rotation)
{
    setRotationProp(rotation);
}

void AbstractShape::setRotationProp(Angle rotation)
{
    if (!hasRotation() || this->rotation() != rotation)
        edit(ChangeHint::Anchor | ChangeHint::Rotation).transform.setRotation(rotation);
}

bool AbstractShape::horizontalFlipped() const
{
    return shownPlace(*this).horizontalFlipped();
}

bool AbstractShape::verticalFlipped() const
{
    return shownPlace(*this).verticalFlipped();
}

void AbstractShape::setHorizontalFlipped(bool flipped)
{
    if (horizontalFlipped() != flipped)
        edit(ChangeHint::Anchor | ChangeHint::Flip).transform.setHorizontalFlipped(flipped);
}

void AbstractShape::setVerticalFlipped(bool flipped)
{
    if (verticalFlipped() != flipped)
        edit(ChangeHint::Anchor | ChangeHint::Flip).transform.setVerticalFlipped(flipped);
}

bool AbstractShape::setId(unsigned id)
{
    ShapeTree *tree = shapeTree();
    // The same id is finished when it is registered or there is no tree to register it with. A
    // shape that came into a tree without registration goes on and gets its entry.
    if (id == m_id && (m_idPool || !tree))
        return true;
    AbstractShapeIDAllocate *ids = tree && tree != this ? tree->getIDAllocate() : nullptr;
    // The new id is claimed before the old one is released. If it is taken, the shape keeps its
    // old id and registration. Id 0 is never claimed.
    if (ids && id && !ids->insertID(this, id))
        return false;
    // The old id may lie in the pool of another tree that the shape came from, and then has to be
    // released there.
    if (ids && m_idPool == ids->pool())
        ids->removeID(m_id, isVml());
    else if (m_idPool)
        m_idPool->remove(m_id);
    m_id = id;
    // Ids of old markup are registered for the whole document, elsewhere.
    m_idPool = ids && id && !isVml() ? ids->pool() : nullptr;
    return true;
}

// Flags of which the shape says nothing, true or false.
#define FLAG(isName, setName, Flag, hint)                                                                              \
    bool AbstractShape::isName() const { return data().isOn(ShapeData::Flag); }                                        \
    void AbstractShape::setName(bool on) { setFlag(ShapeData::Flag, on, hint); }
// These getters answer false for an unset flag as well as for one that is off; isSet tells them
// apart, as in hasUserDrawn.
FLAG(isHidden, setHidden, Hidden, ChangeHint::Visibility)
FLAG(isUserDrawn, setUserDrawn, UserDrawn, ChangeHint::Name)
FLAG(isVml, setVmlFlag, Vml, ChangeHint::Name)
FLAG(isTextBox, setTextBox, TextBox, ChangeHint::Everything)
#undef FLAG

bool AbstractShape::hasUserDrawn() const
{
    return data().isSet(ShapeData::UserDrawn);
}

bool AbstractShape::testLock(ShapeLock lock) const
{
    return data().locks & lock;
}

void AbstractShape::setLock(ShapeLock lock, bool on)
{
    // The lock should be a single bit: testLock is true if any bit matches, and the XOR turns over
    // all bits it is given. It is right here because the state is known to differ.
    if (testLock(lock) != on)
        edit(ChangeHint::Name).locks ^= lock;
}

BlackWhiteMode AbstractShape::blackWhiteMode() const
{
    return data().blackWhiteMode;
}

void AbstractShape::setBlackWhiteMode(BlackWhiteMode mode)
{
    // The mode changes the colours of both fill and line, hence two hints.
    if (blackWhiteMode() != mode)
        edit(ChangeHint::Fill | ChangeHint::Outline).blackWhiteMode = mode;
}

bool AbstractShape::isConnector() const
{
    return data().isOn(ShapeData::Connector);
}

void AbstractShape::setConnector(bool connector)
{
    setFlag(ShapeData::Connector, connector, ChangeHint::Name);
    // Both caches depend on which shapes are connectors, so they are dropped even when the flag
    // stays the same.
    if (ShapeTree *tree = shapeTree()) {
        tree->forgetConnectors();
        KnownShapes::of(*tree).forgetDocked();
    }
}

#define CONNECTION(Name, member, Flag)                                                                                 \
    bool AbstractShape::has##Name##Connection() const { return data().isOn(ShapeData::Flag); }                         \
    ConnectionInfo AbstractShape::member##Connection() const { return data().member; }                                 \
    void AbstractShape::set##Name##Connection(const ConnectionInfo &connection)                                        \
    {                                                                                                                  \
        const bool isOtherShape = !has##Name##Connection() || data().member.shapeId != connection.shapeId;             \
        ShapeData &record = edit(ChangeHint::Geometry);                                                                \
        record.member = connection;                                                                                    \
        record.set(ShapeData::Flag, true);                                                                             \
        if (ShapeTree *tree = isOtherShape ? shapeTree() : nullptr)                                                    \
            KnownShapes::of(*tree).forgetDocked();                                                                     \
    }                                                                                                                  \
    void AbstractShape::remove##Name##Connection()                                                                     \
    {                                                                                                                  \
        if (!has##Name##Connection())                                                                                  \
            return;                                                                                                    \
        ShapeData &record = edit(ChangeHint::Geometry);                                                                \
        record.member = {};                                                                                            \
        record.unset(ShapeData::Flag);                                                                                 \
        if (ShapeTree *tree = shapeTree())                                                                             \
            KnownShapes::of(*tree).forgetDocked();                                                                     \
    }
// The comparison with the old connection comes before edit, as the record is overwritten
// afterwards. The docked cache is dropped when an end gets its first connection or goes to another
// shape id; a new connection to the same shape keeps it. Removing an existing connection always
// drops it.
CONNECTION(Start, start, StartConnected)
CONNECTION(End, end, EndConnected)
#undef CONNECTION

static AbstractShape::TextFrameMaker s_textFrameMaker = nullptr;

void AbstractShape::setTextFrameMaker(TextFrameMaker maker)
{
    // One maker serves all shapes. Until it is set, createTextFrame returns null and makeTextFrame
    // cannot add a text.
    s_textFrameMaker = maker;
}

AbstractModel *AbstractShape::createTextFrame()
{
    return s_textFrameMaker ? s_textFrameMaker(this) : nullptr;
}

IKTextFrame *AbstractShape::textFace() const
{
    // The first child of type TextFrame decides; if it does not implement IKTextFrame, the result
    // is null and later children are not tried.
    for (AbstractModel *child : children()) {
        if (child->getModelType() == ModelType::TextFrame)
            return dynamic_cast<IKTextFrame *>(child);
    }
    return nullptr;
}

bool AbstractShape::hasTextFrame() const
{
    return textFace();
}

AbstractTextFrame *AbstractShape::textFrame()
{
    IKTextFrame *face = textFace();
    return face ? face->textFrameObject() : nullptr;
}

AbstractTextFrame *AbstractShape::makeTextFrame()
{
    // Graphic data excludes a new text frame, so the result can be null here and in
    // makeTextFrameProperty. The new frame becomes a child, which is how textFrame() finds it
    // afterwards.
    if (!hasTextFrame() && !hasGraphicData()) {
        if (AbstractModel *frame = createTextFrame())
            adopt(this, frame);
    }
    return textFrame();
}

AbstractTextFrameProperty *AbstractShape::textFrameProperty() const
{
    IKTextFrame *face = textFace();
    return face ? face->textFrameProperty() : nullptr;
}

AbstractTextFrameProperty *AbstractShape::makeTextFrameProperty()
{
    makeTextFrame();
    return textFrameProperty();
}

AbstractModel *AbstractShape::contentOfLayerType(int layerType) const
{
    for (AbstractModel *child : children()) {
        // Children without a layer of their own, such as plain members of a group, are passed
        // over.
        if (child->ownLayer() && child->ownLayer()->getLayerType() == layerType)
            return child;
    }
    return nullptr;
}

bool AbstractShape::hasTable() const
{
    return contentOfLayerType(LayerType::Table);
}

bool AbstractShape::hasChart() const
{
    return contentOfLayerType(LayerType::Chart);
}

bool AbstractShape::hasSmartArt() const
{
    if (!isGroupShape())
        return contentOfLayerType(LayerType::SmartArt);
    // A group that stands for a diagram keeps the diagram's data.
    const auto &parts = rawParts().parts();
    return std::any_of(parts.begin(), parts.end(),
        [](const zav::RawParts::Part &part) { return part.name.endsWith(QLatin1String("/diagramData")); });
}

AbstractModel *AbstractShape::getGraphicData() const
{
    // The order decides if several kinds are present: a table is returned before a chart.
    for (int type : { LayerType::Table, LayerType::Chart, LayerType::SmartArt, LayerType::WebExtension,
             LayerType::WebExtensionOsr }) {
        if (AbstractModel *content = contentOfLayerType(type))
            return content;
    }
    return nullptr;
}

bool AbstractShape::isWebExtensionHostShape() const
{
    return addInOf(this);
}

bool AbstractShape::isWebExtensionOsrHostShape() const
{
    return contentOfLayerType(LayerType::WebExtensionOsr);
}

bool AbstractShape::hasMedia() const
{
    return media();
}

IKExObjAtom *AbstractShape::media() const
{
    return data().rare.get().media.get();
}

void AbstractShape::setMedia(IKExObjAtom *media)
{
    if (media != this->media())
        edit(ChangeHint::Media).rare.edit().media = media;
}

void AbstractShape::removeMedia()
{
    // Object and type are cleared separately, so a shape that has just one of them ends up without
    // either.
    setMedia(nullptr);
    if (hasMediaType())
        edit(ChangeHint::Media).rare.edit().mediaType = MediaNone;
}

bool AbstractShape::hasMediaType() const
{
    return mediaType() != MediaNone;
}

MediaType AbstractShape::mediaType() const
{
    return data().rare.get().mediaType;
}

void AbstractShape::setMediaType(MediaType type)
{
    if (mediaType() != type)
        edit(ChangeHint::Media).rare.edit().mediaType = type;
}

bool AbstractShape::hasInk() const
{
    return !data().rare.get().ink.isNull();
}

ink::Ink AbstractShape::ink() const
{
    return data().rare.get().ink;
}

ink::Ink &AbstractShape::mutableInk()
{
    // New strokes change both the form and the line, so both hints are given.
    return edit(ChangeHint::Geometry | ChangeHint::Outline).rare.edit().ink;
}

IKControlObject *AbstractShape::control() const
{
    return data().rare.get().control.get();
}

void AbstractShape::setControl(IKControlObject *control)
{
    // Everything is renewed because the control also decides whether the shape counts as picture,
    // embedded object or control.
    if (control != this->control())
        edit(ChangeHint::Everything).rare.edit().control = control;
}

// The old type that separates the two kinds of shapes with a control: with it isControlShape is
// true, with any other value isOleObjectShape.
constexpr int HostControlType = 201;

bool AbstractShape::isOleObjectShape() const
{
    if (control())
        return data().oldType != HostControlType;
    // Files of other programs lie in the frame as they came.
    const std::vector<zav::RawParts::Part> &parts = rawParts().parts();
    return std::any_of(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) {
        return part.owner == QLatin1String("graphicData") && part.name.endsWith(QLatin1String("/presentationml/2006/ole"));
    });
}

bool AbstractShape::isForeignFrame() const
{
    // Embedded objects come first, since one with a control needs no raw part. Otherwise the frame
    // is foreign if it kept graphicData parts but no content known to getGraphicData was made.
    if (isOleObjectShape())
        return true;
    const std::vector<zav::RawParts::Part> &parts = rawParts().parts();
    return !isGroupShape() && !hasGraphicData()
        && std::any_of(parts.begin(), parts.end(),
            [](const zav::RawParts::Part &part) { return part.owner == QLatin1String("graphicData"); });
}

bool AbstractShape::isControlShape() const
{
    if (control())
        return data().oldType == HostControlType;
    const std::vector<zav::RawParts::Part> &parts = rawParts().parts();
    return std::any_of(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) { return part.owner == QLatin1String("control"); });
}

void AbstractShape::refreshOLEData()
{
    // The record stays the same, so observers are notified without an edit and nothing is logged.
    if (control())
        notifyModelChanged(ChangeHint::Fill);
}

bool AbstractShape::isCanvasInnerShape() const
{
    const GroupShape *group = parentGroup();
    // Climbs through nested groups: a shape in a group in a canvas counts, and the climb ends
    // where there is no parent group.
    return group && (group->isCanvas() || group->isCanvasInnerShape());
}

bool AbstractShape::isChildShape() const
{
    return parentGroup();
}

GroupShape *AbstractShape::parentGroup() const
{
    auto *group = dynamic_cast<GroupShape *>(getParent());
    // A group with its own layer is the top of that layer, not a group in the user's sense, so
    // shapes directly in it are no child shapes.
    return group && !group->ownLayer() ? group : nullptr;
}

ShapeTree *AbstractShape::shapeTree() const
{
    const AbstractModel *top = this;
    // Starts with the shape itself and stops at the first model that owns a layer. The result is
    // null for a shape outside any layer, or when that model is no ShapeTree.
    while (top && !top->ownLayer())
        top = top->getParent();
    return dynamic_cast<ShapeTree *>(const_cast<AbstractModel *>(top));
}

bool AbstractShape::canEdit() const
{
    return !isProtected();
}

int AbstractShape::canEditPoint() const
{
    // 0 means that points can be edited and 2 that they cannot. A shape without geometry is passed
    // as type -1, which the other overload refuses.
    return canEdit() ? canEditPoint(hasGeometry2D() ? geometryType() : PresetShapeType(-1)) : 2;
}

int AbstractShape::canEditPoint(PresetShapeType type) const
{
    // The range test relies on the connector types being numbered without gaps from straight to
    // curved.
    const bool isLine = type == ShapeLine || (type >= ShapeStraightConnector1 && type <= ShapeCurvedConnector5);
    const bool isForm = type >= 0 && !isLine && (type < PresetShapeCount || type == ShapeCustom);
    return isForm && !isConnector() && !isPicture() && !control() && !hasGraphicData() && !hasInk() && !hasMedia()
            && !testLock(LockEditPoints)
        ? 0
        : 2;
}

bool AbstractShape::canRotate() const
{
    return !hasGraphicData() && !isControlShape() && !hasDiagram() && !testLock(LockRotate);
}

bool AbstractShape::canSetDefaultProp() const
{
    return !hasGraphicData() && !isPicture() && !control() && !hasInk() && !hasMedia();
}

IThemeAgent *AbstractShape::themeAgent() const
{
    // Each step can be missing, so callers must expect null for a shape that is in no layer.
    AbstractLayer *layer = getLayer();
    AbstractGlobalData *data = layer ? layer->getGlobalData() : nullptr;
    return data ? data->getThemeAgent() : nullptr;
}

SchemeColorInterpreter AbstractShape::colorScheme() const
{
    IThemeAgent *agent = themeAgent();
    return agent ? agent->colorInterpreter() : SchemeColorInterpreter();
}

void AbstractShape::OnThemeChange()
{
    // Comes before the notification, so that whoever answers it finds the geometry already marked.
    markAllVisualGeometryDirty();
    notifyModelChanged(ChangeHint::Theme);
    // Its rows are as high as their texts, also while nobody sees them.
    if (hasGraphicData() && getGraphicData()->getModelType() == ModelType::Table)
        getGraphicData()->notifyModelChanged(ChangeHint::Theme);
}

void AbstractShape::copyDataFrom(const AbstractShape &other)
{
    // Stops at the smaller number of records when the two shapes are of different classes.
    for (int i = 0; i < atomCount() && i < other.atomCount(); ++i) {
        logPropertyChange(i, getAtom(i).get(), ChangeHint::Everything);
        // Both shapes share the record from here on until one of them is edited. The old record is
        // logged first, as this assignment lets go of it.
        getAtom(i) = const_cast<AbstractShape &>(other).getAtom(i);
    }
}

const zav::RawParts &AbstractShape::rawParts() const
{
    return data().rawParts();
}

void AbstractShape::setRawParts(const zav::RawParts &parts)
{
    // Raw parts are carried along and not painted, so the Name hint is enough.
    edit(ChangeHint::Name).setRawParts(parts);
}

}
