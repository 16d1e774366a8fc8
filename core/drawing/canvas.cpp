/*
 * Implements the canvas on top of a shape tree: it makes and places shapes, hands out the root,
 * the data manager and ranges, and keeps the list of listeners. Objects given out carry a
 * reference for the caller. CreateShape makes a shape by type, and AddShape then puts it at its
 * index and place, whether or not it is in the tree already.
 */
#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"

#include <algorithm>

namespace drawing {

HRESULT AbstractCanvas::init(IKDrawingDataMgr *data)
{
    m_data = data;
    return data ? S_OK : E_FAIL;
}

HRESULT AbstractCanvas::SetParent(IUnknown *parent)
{
    m_parent = parent;
    return S_OK;
}

HRESULT AbstractCanvas::CreateShape(LONG type, IKShape **out, LONG, LONG, LONG position)
{
    if (!out || type < 0)
        return E_INVALIDARG;
    ShapeTree *tree = canvasTree();
    AbstractShape *shape
        = type == OldGroup ? tree->_createGroupShape(position) : tree->_createIndividualShape(type, position);
    *out = shape;
    if (!shape)
        return E_FAIL;
    // Groups get no shape type. For others the VML bit is taken off first and kept as a flag
    // instead.
    if (type != OldGroup)
        shape->SetShapeType(type & ~VmlShapeBase);
    if (type & VmlShapeBase)
        shape->setVmlFlag(true);
    shape->incRef();
    return S_OK;
}

HRESULT AbstractCanvas::AddShape(IKShape *shape, const RECT &place, LONG position)
{
    AbstractShape *core = shapeOf(shape);
    ShapeTree *tree = canvasTree();
    // The tree can't become its own child.
    if (!core || core == tree)
        return E_INVALIDARG;
    // A shape that is already a child counts itself: among five children the last index is 4 for
    // it, but 5 for a newcomer.
    const int last = tree->getChildCount() - (core->getParent() == tree);
    // A negative position means the end, and one too large is cut to it.
    const int index = position < 0 ? last : std::min<int>(position, last);
    if (core->getParent() == tree)
        core->move(index);
    else
        tree->insertChild(index, core);
    // A shape with a client anchor is placed by that alone. Others store the rectangle themselves,
    // converted from twips to EMU.
    if (IKClientAnchor *anchor = core->GetClientAnchor())
        return anchor->SetAnchor(core, place, IKClientAnchor::All);
    core->setOffset(QPointF(place.left, place.top) * EmuPerTwip);
    core->setExtents(QSizeF(place.width(), place.height()) * EmuPerTwip);
    return S_OK;
}

HRESULT AbstractCanvas::GetRootShape(IKShapeContainer **out)
{
    if (!out)
        return E_INVALIDARG;
    ShapeTree *tree = canvasTree();
    tree->incRef();
    *out = tree;
    return S_OK;
}

HRESULT AbstractCanvas::GetDrawingDataMgr(IKDrawingDataMgr **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::tv_stdptr<IKDrawingDataMgr>(drawingDataMgr()).detach();
    return *out ? S_OK : E_FAIL;
}

HRESULT AbstractCanvas::CreateShapeRange(IKShapeRange **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<ShapeRange>::create();
    return S_OK;
}

HRESULT AbstractCanvas::Register(IKDataChangeNotify *listener)
{
    if (!listener)
        return E_INVALIDARG;
    // Each listener is listed once, however often it registers, so one Unregister is enough.
    if (std::find(m_listeners.begin(), m_listeners.end(), listener) == m_listeners.end())
        m_listeners.push_back(listener);
    return S_OK;
}

HRESULT AbstractCanvas::Unregister(IKDataChangeNotify *listener)
{
    m_listeners.erase(std::remove(m_listeners.begin(), m_listeners.end(), listener), m_listeners.end());
    return S_OK;
}

}
