// The members of a collection of shapes that all programs share, by way of this program's own.
#include "core/base/variant.h"
#include "vyn/automation/shapes/collection/shapes.h"

using namespace oldapi;

/// add: HRESULT (Shape **)
template <class Face, class Plain, class Add> static HRESULT plain(Plain **result, Add &&add)
{
    // Starts as null, so the caller's pointer ends up null when add fails without filling it.
    Face *object = nullptr;
    // A null result goes on as a null out, which leaves the answer to the called member. The local
    // pointer is needed because a Plain ** does not convert to a Face **, while a single Face *
    // converts to its base.
    const HRESULT hr = add(result ? &object : nullptr);
    if (result)
        *result = object;
    // No reference is added or released here: what add put into object passes to the caller as it
    // is.
    return hr;
}

// Works just in methods whose out parameter is named result, and call has to name out as its own.
// Capturing by reference holds because plain runs the lambda before it returns.
#define PLAIN(call) plain<Shape>(result, [&](Shape **out) { return call; })

// The number travels in a temporary variant that lives until Item has returned.
HRESULT KVynShapes::_Item(int32_t index, ZavShape **result)
{
    return PLAIN(Item(KVariant(index), out));
}

// PLAIN is fixed to Shape, so a range has to name its interface itself.
HRESULT KVynShapes::_Range(VARIANT index, ZavShapeRange **result)
{
    return plain<vynoldapi::ShapeRange>(result, [&](vynoldapi::ShapeRange **out) { return Range(index, out); });
}

HRESULT KVynShapes::_AddShape(
    ZavAutoShapeType type, float left, float top, float width, float height, ZavShape **result)
{
    return PLAIN(AddShape(type, left, top, width, height, out));
}

// The four numbers are two end points, not a corner and a size: 10, 10, 50, 30 ends at (50, 30),
// not at (60, 40).
HRESULT KVynShapes::_AddLine(float beginX, float beginY, float endX, float endY, ZavShape **result)
{
    return PLAIN(AddLine(beginX, beginY, endX, endY, out));
}

HRESULT KVynShapes::_AddConnector(
    ZavConnectorType type, float beginX, float beginY, float endX, float endY, ZavShape **result)
{
    return PLAIN(AddConnector(type, beginX, beginY, endX, endY, out));
}

HRESULT KVynShapes::_AddTextbox(
    ZavTextOrientation orientation, float left, float top, float width, float height, ZavShape **result)
{
    return PLAIN(AddTextbox(orientation, left, top, width, height, out));
}

HRESULT KVynShapes::_AddLabel(
    ZavTextOrientation orientation, float left, float top, float width, float height, ZavShape **result)
{
    return PLAIN(AddLabel(orientation, left, top, width, height, out));
}

HRESULT KVynShapes::_AddCallout(int32_t type, float left, float top, float width, float height, ZavShape **result)
{
    return PLAIN(AddCallout(type, left, top, width, height, out));
}

HRESULT KVynShapes::_AddPolyline(VARIANT points, ZavShape **result)
{
    return PLAIN(AddPolyline(points, out));
}

HRESULT KVynShapes::_AddCurve(VARIANT points, ZavShape **result)
{
    return PLAIN(AddCurve(points, out));
}

// Both members hand out the same builder interface, so there is nothing to convert and a null
// result reaches BuildFreeform unchanged.
HRESULT KVynShapes::_BuildFreeform(ZavEditingType editingType, float x, float y, ZavFreeformBuilder **result)
{
    return BuildFreeform(editingType, x, y, result);
}

HRESULT KVynShapes::_AddTextEffect(ZavPresetTextEffect effect, BSTR text, BSTR fontName, float fontSize, TriState bold,
    TriState italic, float left, float top, ZavShape **result)
{
    return PLAIN(AddTextEffect(effect, text, fontName, fontSize, bold, italic, left, top, out));
}

HRESULT KVynShapes::_AddPicture(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top,
    float width, float height, ZavShape **result)
{
    return PLAIN(AddPicture(fileName, linkToFile, saveWithDocument, left, top, width, height, out));
}

HRESULT KVynShapes::_AddOLEObject(float left, float top, float width, float height, BSTR className, BSTR fileName,
    TriState displayAsIcon, BSTR iconFileName, int32_t iconIndex, BSTR iconLabel, TriState link, ZavShape **result)
{
    return PLAIN(AddOLEObject(
        left, top, width, height, className, fileName, displayAsIcon, iconFileName, iconIndex, iconLabel, link, out));
}

HRESULT KVynShapes::_AddChart(int32_t type, float left, float top, float width, float height, ZavShape **result)
{
    return PLAIN(AddChart(type, left, top, width, height, out));
}

HRESULT KVynShapes::_AddChart2(
    int32_t style, int32_t type, float left, float top, float width, float height, BOOL newLayout, ZavShape **result)
{
    return PLAIN(AddChart2(style, type, left, top, width, height, newLayout, out));
}

// ---- Others ----

HRESULT KVynShapes::AddChart(int32_t type, float left, float top, float width, float height, Shape **result)
{
    // AddChart2 does the work for both; with no style or layout parameter here, -1 and 0 stand in.
    // _AddChart arrives here too, so a change to AddChart2 reaches all of them.
    constexpr int UsualStyle = -1;
    return AddChart2(UsualStyle, type, left, top, width, height, 0, result);
}
