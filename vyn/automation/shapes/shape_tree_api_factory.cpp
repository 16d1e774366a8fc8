/*
 * Answers the drawing core's requests for automation objects with the program's own ones. The
 * methods turn core interfaces into what the makers elsewhere expect, by shapeOf for a shape,
 * formatTargetOf for a range and TextFrames for text frames, and then delegate. Most formats are
 * simply asked of the range object, so both ways lead to the same getter. Where the maker's
 * interface is richer than the caller's, plain converts the pointer. registerShapeObjects has to
 * run before a tree can get its factory from here.
 */
#include "vyn/automation/shapes/shape_tree_api_factory.h"

#include "core/api/shape_range.h"
#include "core/drawing/group_shape.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/diagrams/diagram_nodes.h"
#include "vyn/automation/registration.h"
#include "vyn/automation/shapes/formats/gradient_stops.h"
#include "vyn/automation/shapes/formats/picture_effects.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/formats/shape_nodes.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_extend.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/shape_resolvers.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"
#include "vyn/model/shapes/shape_tree.h"

using namespace drawing;
using namespace oldapi;

/// The program's own objects have richer interfaces than the factory's callers ask for.
template <class Face, class Plain, class Make>
static HRESULT plain(Plain **out, Make &&make)
{
    // Make fills a Face pointer, which is then assigned to the caller's Plain pointer. Casting
    // Face ** to Plain ** instead would skip the adjustment that a base class pointer may need.
    Face *object = nullptr;
    // Without an out-pointer make isn't called, so no object is created that nobody could release.
    const HRESULT hr = out ? make(&object) : E_INVALIDARG;
    // Assigned on failure too: unless make stored something, the caller reads null and not an old
    // value.
    if (out)
        *out = object;
    return hr;
}

// ---- Shapes ----

HRESULT VynShapeTreeApiFactory::CreateShape(IKCoreObject *parent, IKShape *shape, ZavShape **out)
{
    // The lambda runs inside plain, before this method returns; the captured arguments need to
    // live no longer than the call.
    return plain<vynoldapi::Shape>(
        out, [=](vynoldapi::Shape **made) { return createZavShape(parent, shapeOf(shape), made); });
}

HRESULT VynShapeTreeApiFactory::CreateShapeRange(
    IKCoreObject *parent, IKShapeRange *range, IKDrawingCanvas *, ZavShapeRange **out)
{
    return plain<vynoldapi::ShapeRange>(
        out, [=](vynoldapi::ShapeRange **made) { return createShapeRangeObject(parent, range, made); });
}

HRESULT VynShapeTreeApiFactory::CreateShapes(IKCoreObject *parent, IKDrawingCanvas *, ZavShapes **out)
{
    // The page comes from m_tree, not from the canvas argument, which is ignored.
    return plain<vynoldapi::Shapes>(out, [=](vynoldapi::Shapes **made) { return createShapes(parent, m_tree, made); });
}

HRESULT VynShapeTreeApiFactory::CreateGroupShapes(IKShape *group, IKCoreObject *parent, ZavGroupShapes **out)
{
    return plain<vynoldapi::GroupShapes>(out, [=](vynoldapi::GroupShapes **made) {
        // A shape that is no group, or a null one, fails the cast and ends in E_FAIL with *out set
        // to null.
        auto *shape = dynamic_cast<GroupShape *>(shapeOf(group));
        return shape ? createGroupShapes(parent, shape, made) : E_FAIL;
    });
}

HRESULT VynShapeTreeApiFactory::CreateFreeformBuilder(ZavShapes *shapes, ZavFreeformBuilder **out)
{
    // The builder comes from the collection itself, started with automatic editing at the point 0,
    // 0.
    return shapes ? shapes->_BuildFreeform(zavEditingAuto, 0, 0, out) : E_INVALIDARG;
}

HRESULT VynShapeTreeApiFactory::CreateShapeNodes(IKCoreObject *parent, IKShape *shape, ZavShapeNodes **out)
{
    // No plain here: the maker already takes the interface that the caller asks for.
    return createShapeNodes(parent, shapeOf(shape), out);
}

HRESULT VynShapeTreeApiFactory::CreateDiagram(IKCoreObject *parent, IKShape *shape, IKCoreObject **out)
{
    // The caller wants a bare IKCoreObject, so the diagram's interface is named as Face and
    // converted upwards. The two methods below do the same.
    return plain<_ZavDiagram>(out, [=](_ZavDiagram **made) { return createDiagram(parent, shapeOf(shape), made); });
}

HRESULT VynShapeTreeApiFactory::CreateDiagramNode(IKCoreObject *parent, IKShape *shape, IKCoreObject **out)
{
    return plain<_ZavDiagramNode>(out, [=](_ZavDiagramNode **made) { return createDiagramNode(parent, shapeOf(shape), made); });
}

HRESULT VynShapeTreeApiFactory::CreateDiagramNodeChildren(IKCoreObject *parent, IKShape *shape, IKCoreObject **out)
{
    // The children can only be had from a node, so one is made for this call and released on
    // return. If that fails, its error is passed on and *out becomes null.
    zbase::tv_stdptr<_ZavDiagramNode> node;
    const HRESULT hr = createDiagramNode(parent, shapeOf(shape), node.put());
    return plain<_ZavDiagramNodeChildren>(
        out, [&](_ZavDiagramNodeChildren **made) { return SUCCEEDED(hr) ? node->get__Children(made) : hr; });
}

HRESULT VynShapeTreeApiFactory::CreateShapeEx(IKCoreObject *, IKShape *shape, IKCoreObject *parent, IKCoreObject **out)
{
    if (!out)
        return E_INVALIDARG;
    // Stays null when there is no shape or no object could be made for it; the extension is
    // created all the same. The first argument, an already existing shape object, isn't used.
    zbase::tv_stdptr<ZavShape> object;
    if (shape)
        CreateShape(parent, shape, object.put());
    auto *extension = zbase::KComObject<KVynShapeExtend>::create();
    // The shape's object is created with the same parent as the extension.
    extension->init(parent, object.get());
    *out = extension;
    return S_OK;
}

// ---- Formats ----

#define FORMAT(Name, get)                                                                                              \
    HRESULT VynShapeTreeApiFactory::Create##Name(ZavShapeRange *range, Zav##Name **out)                                \
    {                                                                                                                  \
        return range ? range->get(out) : E_INVALIDARG;                                                                 \
    }
// The first name gives both the method and the interface, the second the getter, as the two
// differ: FORMAT(LineFormat, get_Line) defines CreateLineFormat, which returns
// range->get_Line(out) for a ZavLineFormat. A null range gives E_INVALIDARG; out is left for the
// getter to judge.
FORMAT(Adjustments, get_Adjustments)
FORMAT(CalloutFormat, get_Callout)
FORMAT(ConnectorFormat, get_ConnectorFormat)
FORMAT(LineFormat, get_Line)
FORMAT(PictureFormat, get_PictureFormat)
FORMAT(ShadowFormat, get_Shadow)
FORMAT(TextEffectFormat, get_TextEffect)
FORMAT(ThreeDFormat, get_ThreeD)
FORMAT(ReflectionFormat, get_Reflection)
FORMAT(SoftEdgeFormat, get_SoftEdge)
FORMAT(GlowFormat, get_Glow)

HRESULT VynShapeTreeApiFactory::CreateFillFormat(IKCoreObject *, ZavShapeRange *range, ZavFillFormat **out)
{
    // Written out because its signature has a parent, which the macro's methods lack. The parent
    // is ignored.
    return range ? range->get_Fill(out) : E_INVALIDARG;
}

HRESULT VynShapeTreeApiFactory::CreateColorFormat(IKCoreObject *parent, ZavShapeRange *range, uint32_t,
    ApiColorKind kind, int stop, const WCHAR *name, ZavColorFormat **out)
{
    // The color maker needs the core range behind the automation object. A range object that
    // doesn't offer IKShapeRange is refused with E_INVALIDARG.
    const auto shapes = zbase::queryInterface<IKShapeRange>(range);
    // Mind the order: stop comes last here, after out. The property id isn't passed on, so kind,
    // name and stop alone pick the color.
    return shapes ? createColorFormat(parent, formatTargetOf(shapes.get()), kind, name, out, stop) : E_INVALIDARG;
}

HRESULT VynShapeTreeApiFactory::CreateGradientStops(
    IKCoreObject *parent, IKShapeRange *range, int stopsType, ZavGradientStops **out)
{
    // The maker knows just two kinds of stops, so every stopsType other than 0 means the same.
    return createGradientStops(parent, formatTargetOf(range), stopsType != 0, out);
}

HRESULT VynShapeTreeApiFactory::CreateGradientStop(
    IKCoreObject *parent, IKShapeRange *range, int stopsType, int index, ZavGradientStop **out)
{
    return createGradientStop(parent, formatTargetOf(range), stopsType != 0, index, out);
}

HRESULT VynShapeTreeApiFactory::CreatePictureEffects(IKCoreObject *parent, IKShapeRange *range, ZavPictureEffects **out)
{
    return createPictureEffects(parent, formatTargetOf(range), out);
}

HRESULT VynShapeTreeApiFactory::CreatePictureEffect(IKCoreObject *parent, IKShapeRange *range, int effect, ZavPictureEffect **out)
{
    // The effect number goes on unchanged; its range isn't checked here, nor in the two methods
    // below.
    return createPictureEffect(parent, formatTargetOf(range), effect, out);
}

HRESULT VynShapeTreeApiFactory::CreatePicEffectParameters(IKCoreObject *parent, IKShapeRange *range, int effect, IKCoreObject **out)
{
    return plain<ZavPicEffectParameters>(
        out, [=](ZavPicEffectParameters **made) { return createPicEffectParameters(parent, formatTargetOf(range), effect, made); });
}

HRESULT VynShapeTreeApiFactory::CreatePicEffectParameter(
    IKCoreObject *parent, IKShapeRange *range, int effect, int parameter, IKCoreObject **out)
{
    return plain<ZavPicEffectParameter>(
        out, [=](ZavPicEffectParameter **made) { return createPicEffectParameter(parent, formatTargetOf(range), effect, parameter, made); });
}

HRESULT VynShapeTreeApiFactory::CreateCrop(IKCoreObject *parent, IKShapeRange *range, ZavCrop **out)
{
    // Crop has no maker of its own; the general format template builds it from the class.
    return createFormat<KVynCrop>(parent, formatTargetOf(range), out);
}

HRESULT VynShapeTreeApiFactory::CreateTextFrame(
    IKCoreObject *parent, IKTextFrame **frames, int count, ZavTextFrame **out)
{
    // The array and its count are wrapped into one TextFrames value, which stands for all frames
    // together.
    return plain<vynoldapi::TextFrame>(
        out, [=](vynoldapi::TextFrame **made) { return createWTextFrame(parent, TextFrames(frames, count), made); });
}

HRESULT VynShapeTreeApiFactory::CreateTextFrame2(
    IKCoreObject *parent, IKTextFrame **frames, int count, ZavTextFrame2 **out)
{
    return createWTextFrame2(parent, TextFrames(frames, count), out);
}

// ---- Contents ----

HRESULT VynShapeTreeApiFactory::CreateChart(IKCoreObject *parent, IKShape *shape, ZavChart **out)
{
    // Both pointers are checked first, so shapeOf never sees a null shape here. With E_INVALIDARG,
    // *out is left as it was.
    return out && shape ? createChart(parent, shapeOf(shape), out) : E_INVALIDARG;
}

HRESULT VynShapeTreeApiFactory::CreateOleFormat(IKCoreObject *parent, IKShape *shape, ZavOLEFormat **out)
{
    return out && shape ? createOleFormat(parent, shapeOf(shape), out) : E_INVALIDARG;
}

// ---- How formats are found ----

KFillFormat_Imp *VynShapeTreeApiFactory::GetFillFormatImp()
{
    // The core asks here when it resolves a format; it gets the shared object, which doesn't
    // belong to the factory or the caller.
    return slideFills();
}

KLineFormat_Imp *VynShapeTreeApiFactory::GetLineFormatImp()
{
    return slideLines();
}

KShapeEffectListComfunctions *VynShapeTreeApiFactory::GetShapeEffectListComfunctions()
{
    return slideEffects();
}

KThreeDFormatImpComfunctions *VynShapeTreeApiFactory::GetThreeDFormatImpComfunctions()
{
    return slideThreeD();
}

// Installs the maker for the class VynShapeTree, not for one tree. The lambda captures nothing and
// gets the tree as its argument, so one registration serves them all.
void registerShapeObjects()
{
    // The new factory passes to whoever called the maker, with a pointer back to that tree.
    VynShapeTree::setApiFactoryMaker(
        [](VynShapeTree *tree) -> ShapeTreeApiFactory * { return new VynShapeTreeApiFactory(tree); });
}
