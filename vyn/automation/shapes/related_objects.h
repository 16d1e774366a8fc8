/*
 * Declares the functions that build the objects for a shape's contents, such as its table, chart
 * or link. They share one pattern: the parent comes first, then the shape, and the new object goes
 * to the out pointer. The types are only announced, which suffices for pointers and spares
 * includers the interface headers.
 */
#pragma once
// What shapes hand out but other rooms build.
#include "core/base/types.h"

struct IKCoreObject;
struct IKShapeRange;
namespace drawing {
class AbstractShape;
}
namespace oldapi {
struct ZavChart;
struct ZavOLEFormat;
}
namespace vynoldapi {
struct AnimationSettings;
struct LinkFormat;
struct Table;
struct TextFrame;
}

HRESULT createVynTable(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::Table **out);
/// Of all its cells.
HRESULT createTableText(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::TextFrame **out);
HRESULT createChart(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::ZavChart **out);
HRESULT createSmartArt(IKCoreObject *parent, drawing::AbstractShape *shape, IKCoreObject **out);
HRESULT createLinkFormat(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::LinkFormat **out);
HRESULT createWebExtension(IKCoreObject *parent, drawing::AbstractShape *shape, IKCoreObject **out);
HRESULT createOleFormat(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::ZavOLEFormat **out);
// Takes a range instead of one shape, so the settings can apply to several shapes together.
HRESULT createAnimationSettings(IKCoreObject *parent, IKShapeRange *shapes, vynoldapi::AnimationSettings **out);
