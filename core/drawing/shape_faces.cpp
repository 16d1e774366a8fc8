// The interfaces of a shape: thin answers from its record.
#include "core/base/answer.h"
#include "core/base/share.h"
#include "core/base/units.h"
#include "core/drawing/adjust_handle.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/text_face.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/paint/rect_helpers.h"
#include "core/store/raw_parts.h"

namespace drawing {

namespace {

// Null when the shape has no layer yet or the layer has no global data.
IKDataLayer *storeOf(const AbstractShape *shape)
{
    AbstractLayer *layer = shape->getLayer();
    AbstractGlobalData *data = layer ? layer->getGlobalData() : nullptr;
    return data ? data->getDataLayer() : nullptr;
}

/// What a copy can't share, since each shape changes its own.
void copyOwnObjects(const AbstractShape *source, AbstractShape *copy)
{
    AbstractLayer *layer = source->getLayer();
    zbase::tv_stdptr<IKTags> tags;
    // GetTags() is not const because it can create a bag. With create = 0 it changes nothing and
    // fails for a shape without tags, so the copy gets no empty bag; that makes the cast harmless
    // here.
    if (const_cast<AbstractShape *>(source)->GetTags(tags.put(), 0) == S_OK) {
        zbase::tv_stdptr<IKTags> own;
        _Dg_CreateTags(layer ? layer->getGlobalData() : nullptr, own.put());
        // If no bag could be made, the loop is skipped and setTags() below gets null, so the copy
        // doesn't go on using the source's bag.
        for (int i = 0; own && i < tags->count(); ++i)
            own->setValue(tags->nameAt(i), tags->valueAt(i));
        copy->setTags(own.get());
    }
    if (IKExObjAtom *media = source->media()) {
        zbase::tv_stdptr<IKExObjAtom> own;
        copyMedia(storeOf(source), media, own.put());
        copy->setMedia(own.get());
    }
    if (source->isControlShape()) {
        // Files know contents by their source.
        zav::RawParts parts;
        // Parts of a control get a new byte source with the same bytes and name, so that the
        // copy's control doesn't count as the same content as the original's. Parts whose name
        // ends in "/image", and those of other owners, keep their source.
        for (zav::RawParts::Part part : source->rawParts().parts()) {
            if (part.owner.startsWith(QLatin1String("control#")) && part.bytes && !part.name.endsWith(QLatin1String("/image")))
                part.bytes = zbase::byteSource(part.bytes->read(), part.bytes->name());
            parts.append(part);
        }
        copy->setRawParts(parts);
    }
    if (IKControlObject *control = source->control()) {
        zbase::tv_stdptr<IKControlObject> own;
        control->Clone(own.put());
        copy->setControl(own.get());
        // The clone has to know the shape that it now sits in, not the one it was copied from.
        if (own)
            own->SetHost(copy);
    }
}

}

HRESULT AbstractShape::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    // Each face is a separate base with its own address, hence the casts. IUnknown gets the same
    // pointer as IKShape, since COM tells objects apart by comparing their IUnknown.
    if (id == iidOf<IUnknown>() || id == iidOf<IKShape>())
        *out = static_cast<IKShape *>(this);
    else if (id == iidOf<IKPropertyBagOwner>())
        *out = static_cast<IKPropertyBagOwner *>(this);
    else if (id == iidOf<IKHostShape>())
        *out = static_cast<IKHostShape *>(this);
    else if (id == iidOf<IKShapeInfo>())
        *out = static_cast<IKShapeInfo *>(this);
    else if (id == iidOf<IKScript>())
        *out = static_cast<IKScript *>(this);
    else if (id == iidOf<IKChildSpace>())
        *out = static_cast<IKChildSpace *>(this);
    else if (id == iidOf<IKAdjustHandleSource>())
        return createAdjustHandleSource(this, out);
    else if (!queryFace(id, out))
        return E_NOINTERFACE;
    // Counts the reference for the faces above and for those that queryFace() fills in. The adjust
    // handle source returns earlier and doesn't pass here.
    incRef();
    return S_OK;
}

// A recorded old number wins over what the shape looks like now. Without one, the first test that
// fits decides, so the order matters: a text box with a picture answers OldPicture, not
// OldTextBox. The geometry comes last, and a negative result of oldShapeType() is reported as 0.
HRESULT AbstractShape::GetShapeType(LONG *out)
{
    if (!out)
        return E_INVALIDARG;
    if (data().oldType >= 0)
        *out = data().oldType;
    else if (isGroupShape())
        *out = OldGroup;
    else if (hasTable())
        *out = OldTable;
    else if (getGraphicData())
        *out = OldHostControl;
    else if (hasPictureProp() || control() || hasMedia())
        *out = OldPicture;
    else if (isTextBox())
        *out = OldTextBox;
    else
        *out = std::max(0, oldShapeType(geometryType()));
    return S_OK;
}

// Negative numbers are refused because a negative oldType means that none is recorded. The number
// is stored first and from then on answers GetShapeType(); the text box flag and the geometry are
// brought in line with it.
HRESULT AbstractShape::SetShapeType(LONG type)
{
    if (type < 0)
        return E_INVALIDARG;
    edit(ChangeHint::Everything).oldType = type;
    if (type == OldTextBox)
        setTextBox(true);
    const PresetShapeType preset = presetOfOldType(type);
    // A freeform keeps the points that it has.
    if (preset != ShapeCustom && preset != geometryType())
        setPresetGeometry(preset);
    return S_OK;
}

HRESULT AbstractShape::GetShapeID(LONG *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = LONG(m_id);
    return S_OK;
}

HRESULT AbstractShape::GetTextFrame(IKTextFrame **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = textFace();
    return *out ? S_OK : E_FAIL;
}

bool AbstractShape::isMath() const
{
    const IKTextFrame *face = textFace();
    return face && face->IsEquation();
}

IKDrawingCanvas *AbstractShape::GetCanvas()
{
    return shapeTree();
}

// The group if there is one, otherwise the canvas. The tree is itself a shape, so it is compared
// with this to keep it from becoming its own parent. The pointer carries no reference for the
// caller, unlike that of GetParentShape().
IUnknown *AbstractShape::GetParent()
{
    if (GroupShape *group = parentGroup())
        return static_cast<IKShape *>(group);
    ShapeTree *tree = shapeTree();
    return tree && tree != this ? static_cast<IKDrawingCanvas *>(tree) : nullptr;
}

HRESULT AbstractShape::SetParent(IUnknown *)
{
    // Its place in the tree says whose child a shape is.
    return E_NOTIMPL;
}

HRESULT AbstractShape::GetParentShape(IKShape **out)
{
    if (!out)
        return E_INVALIDARG;
    GroupShape *group = parentGroup();
    *out = group;
    if (!group)
        return E_FAIL;
    group->incRef();
    return S_OK;
}

HRESULT AbstractShape::Clone(IKShape **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const ObjectRef<AbstractShape> copy = ObjectRef<AbstractShape>::adopt(cloneShape());
    if (!copy)
        return E_FAIL;
    // The copy arrives with one reference, which the ObjectRef takes over and drops at the end.
    // This second one is the caller's: the count goes from 1 to 2 and back to 1.
    copy->incRef();
    *out = copy.get();
    return S_OK;
}

// Copies the shape and all that hangs below it, by recursion, into a shape that is in no tree.
// Null for a shape outside a tree, since the tree makes the new shape, and for the tree itself.
AbstractShape *AbstractShape::cloneShape() const
{
    ShapeTree *tree = shapeTree();
    if (!tree || tree == this)
        return nullptr;
    AbstractShape *copy = tree->makeDetachedShape(isGroupShape());
    if (!copy)
        return nullptr;
    // Whoever takes the copy in gives it a new id if this one is taken, and connectors among the copies follow.
    copy->m_id = m_id;
    // The order counts: the record is copied first, with its pointers to tags, media and control,
    // and copyOwnObjects() then puts separate ones in their place. The other way round, the record
    // would overwrite them.
    copy->copyDataFrom(*this);
    copyOwnObjects(this, copy);
    for (AbstractModel *child : children()) {
        AbstractModel *content = nullptr;
        if (const auto *shape = dynamic_cast<const AbstractShape *>(child))
            content = shape->cloneShape();
        else if (auto *other = dynamic_cast<IShapeContent *>(child))
            content = other->cloneContent(copy);
        // A child that can't be copied, or is neither a shape nor IShapeContent, is left out; the
        // rest of the copy still succeeds.
        if (content)
            adopt(copy, content);
    }
    return copy;
}

HRESULT AbstractShape::SetName(const WCHAR *name)
{
    setNameValue(name ? QString::fromUtf16(name) : QString());
    return S_OK;
}

// Hands out the shape's own bag with a reference, not a copy, so what the caller writes into it
// changes the shape's tags. With create = 0 a missing bag is a failure and out is null; otherwise
// a new one is made and stored.
HRESULT AbstractShape::GetTags(IKTags **out, int create)
{
    if (!out)
        return E_INVALIDARG;
    *out = data().rare.get().tags.get();
    if (*out) {
        (*out)->AddRef();
        return S_OK;
    }
    if (!create)
        return E_FAIL;
    AbstractLayer *layer = getLayer();
    const HRESULT hr = _Dg_CreateTags(layer ? layer->getGlobalData() : nullptr, out);
    // The record takes its own reference; the one that came from _Dg_CreateTags() goes to the
    // caller.
    if (SUCCEEDED(hr))
        setTags(*out);
    return hr;
}

void AbstractShape::setTags(IKTags *tags)
{
    // Going through edit() reports the change with the Name hint. Null takes the tags away.
    edit(ChangeHint::Name).rare.edit().tags = tags;
}

HRESULT AbstractShape::AdviseClientData(IUnknown *data)
{
    // Set directly on the shape and not through edit(), so no change hint goes out. Whatever was
    // held before is replaced.
    m_clientData = data;
    return S_OK;
}

IUnknown *AbstractShape::GetClientData()
{
    return m_clientData.get();
}

HRESULT AbstractShape::AdviseClientAnchor(IKClientAnchor *anchor)
{
    m_clientAnchor = anchor;
    return S_OK;
}

IKClientAnchor *AbstractShape::GetClientAnchor()
{
    return m_clientAnchor.get();
}

HRESULT AbstractShape::GetControl(IKControlObject **out)
{
    return zbase::share(control(), out);
}

// Code and value are ignored: whatever the object reports, its data is refreshed as a whole.
HRESULT AbstractShape::Notify(int, ZVALUE)
{
    refreshOLEData();
    return S_OK;
}

HRESULT AbstractShape::IsGroupShape(BOOL *out)
{
    return answer(out, isGroupShape());
}

HRESULT AbstractShape::IsChild(BOOL *out)
{
    return answer(out, isChildShape());
}

HRESULT AbstractShape::IsFlipH(BOOL *out)
{
    return answer(out, horizontalFlipped());
}

HRESULT AbstractShape::IsFlipV(BOOL *out)
{
    return answer(out, verticalFlipped());
}

HRESULT AbstractShape::IsConnector(BOOL *out)
{
    return answer(out, isConnector());
}

HRESULT AbstractShape::IsOleShape(BOOL *out)
{
    return answer(out, isOleObjectShape());
}

HRESULT AbstractShape::IsBackGroupShape(BOOL *out)
{
    return answer(out, isBackground());
}

HRESULT AbstractShape::IsHaveMaster(int *out)
{
    // Answers whether the shape is a placeholder; no master is looked up.
    return answer(out, isPlaceholder());
}

HRESULT AbstractShape::SetFlipH(BOOL flipped)
{
    setHorizontalFlipped(flipped);
    return S_OK;
}

HRESULT AbstractShape::SetFlipV(BOOL flipped)
{
    setVerticalFlipped(flipped);
    return S_OK;
}

HRESULT AbstractShape::SetConnector(BOOL connector)
{
    setConnector(connector);
    return S_OK;
}

// The client anchor decides if there is one, since it knows the kind of page. Otherwise twips
// become EMU: with 1440 twips and 914400 EMU to the inch, left = 1440 and right = 2880 give an
// offset and a width of 914400. For a group too this sets its place, not its child space.
HRESULT AbstractShape::SetAnchorData(int left, int top, int right, int bottom)
{
    const RECT anchor { left, top, right, bottom };
    if (IKClientAnchor *client = GetClientAnchor())
        return client->SetAnchor(this, anchor, IKClientAnchor::All);
    setOffset(QPointF(left, top) * EmuPerTwip);
    setExtents(QSizeF(anchor.width(), anchor.height()) * EmuPerTwip);
    return S_OK;
}

HRESULT AbstractShape::GetAnchorData(int *left, int *top, int *right, int *bottom)
{
    if (!left || !top || !right || !bottom)
        return E_INVALIDARG;
    RECT anchor;
    const auto *group = dynamic_cast<const GroupShape *>(this);
    IKClientAnchor *client = GetClientAnchor();
    // A group answers with its child space, which isn't a place on the page, so its client anchor
    // isn't asked. For other shapes a missing or failing anchor is no error: offset and extents
    // step in.
    if (group || !client || FAILED(client->GetAnchor(this, &anchor))) {
        const QPointF offset = group ? group->childOffset() : this->offset();
        const QSizeF extents = group ? group->childExtents() : this->extents();
        anchor = QRectF2RECT(QRectF(offset / EmuPerTwip, extents / EmuPerTwip));
    }
    *left = anchor.left;
    *top = anchor.top;
    *right = anchor.right;
    *bottom = anchor.bottom;
    return S_OK;
}

HRESULT AbstractShape::TestDiagram(int)
{
    return hasDiagram() ? S_OK : E_FAIL;
}

}
