/*
 * Declares the interface that makes the automation objects for shapes, so that the code asking for
 * them needs to know neither their classes nor who implements them. A call names what the new
 * object belongs to or stands for, returns an HRESULT and puts the object into its out argument.
 * Many calls build on an earlier one: the format objects take the automation range that
 * CreateShapeRange gives. The getters near the end work otherwise, as they return plain pointers
 * to formatting helpers and report no error.
 */
#pragma once
#include "core/base/types.h"

// Only pointers to these types occur below, so declaring them is enough. A file that calls into
// them or converts one to another has to include their definitions.
struct IKCoreObject;
struct IKDrawingCanvas;
struct IKShape;
struct IKShapeRange;
struct IKTextFrame;
class KFillFormat_Imp;
class KLineFormat_Imp;
class KShapeEffectListComfunctions;
class KThreeDFormatImpComfunctions;

namespace oldapi {
// These have to stay inside oldapi. The same name declared in another namespace is a different
// type, and an override that used it would no longer match.
struct ZavAdjustments;
struct ZavCalloutFormat;
struct ZavChart;
struct ZavColorFormat;
struct ZavConnectorFormat;
struct ZavCrop;
struct ZavFillFormat;
struct ZavFreeformBuilder;
struct ZavGlowFormat;
struct ZavGradientStop;
struct ZavGradientStops;
struct ZavGroupShapes;
struct ZavLineFormat;
struct ZavOLEFormat;
struct ZavPictureEffect;
struct ZavPictureEffects;
struct ZavPictureFormat;
struct ZavReflectionFormat;
struct ZavShadowFormat;
struct ZavShape;
struct ZavShapeNodes;
struct ZavShapeRange;
struct ZavShapes;
struct ZavSoftEdgeFormat;
struct ZavTextEffectFormat;
struct ZavTextFrame;
struct ZavTextFrame2;
struct ZavThreeDFormat;
}

namespace drawing {

namespace smartart {
class Point;
}

/// Which of a shape's colours an automation colour stands for.
enum ApiColorKind : int {
    // The values follow from the order, from ColorOfFill as 0 to ColorOfHighlight as 11. A new
    // kind put in the middle renumbers those behind it, so add it at the end.
    ColorOfFill, ColorOfFillBack, ColorOfLine, ColorOfLineBack, ColorOfFillStop, ColorOfLineStop, ColorOfShadow,
    ColorOfGlow, ColorOfExtrusion, ColorOfContour, ColorOfUnderline, ColorOfHighlight
};

/// Makes the automation objects of the shapes of one tree. The program and the charts implement it.
/// New objects come out through the last argument, with one reference.
class ShapeTreeApiFactory {
public:
    // Lets an implementation be destroyed through a pointer to this class. There is no reference
    // count here, so whoever owns the factory decides how long it lives.
    virtual ~ShapeTreeApiFactory() = default;

    // Take the result into a pointer that adopts the reference. One that adds its own would keep
    // the object alive for good.
    virtual HRESULT CreateShape(IKCoreObject *parent, IKShape *shape, oldapi::ZavShape **out) = 0;
    // The canvas is passed beside the range, because AbstractCanvas::CreateShapeRange makes a
    // range without telling it of one.
    virtual HRESULT CreateShapeRange(
        IKCoreObject *parent, IKShapeRange *range, IKDrawingCanvas *canvas, oldapi::ZavShapeRange **out) = 0;
    virtual HRESULT CreateShapes(IKCoreObject *parent, IKDrawingCanvas *canvas, oldapi::ZavShapes **out) = 0;
    // Takes the automation range, not the core one, so CreateShapeRange has to come first. The
    // calls for gradient stops, picture effects and crop take the core IKShapeRange instead.
    virtual HRESULT CreateAdjustments(oldapi::ZavShapeRange *range, oldapi::ZavAdjustments **out) = 0;
    virtual HRESULT CreateCalloutFormat(oldapi::ZavShapeRange *range, oldapi::ZavCalloutFormat **out) = 0;
    /// stop: index of a gradient stop, else -1
    virtual HRESULT CreateColorFormat(IKCoreObject *parent, oldapi::ZavShapeRange *range, uint32_t propertyId,
        ApiColorKind kind, int stop, const WCHAR *name, oldapi::ZavColorFormat **out) = 0;
    virtual HRESULT CreateConnectorFormat(oldapi::ZavShapeRange *range, oldapi::ZavConnectorFormat **out) = 0;
    virtual HRESULT CreateLineFormat(oldapi::ZavShapeRange *range, oldapi::ZavLineFormat **out) = 0;
    virtual HRESULT CreateFillFormat(
        IKCoreObject *parent, oldapi::ZavShapeRange *range, oldapi::ZavFillFormat **out) = 0;
    virtual HRESULT CreatePictureFormat(oldapi::ZavShapeRange *range, oldapi::ZavPictureFormat **out) = 0;
    virtual HRESULT CreateShapeNodes(IKCoreObject *parent, IKShape *shape, oldapi::ZavShapeNodes **out) = 0;
    virtual HRESULT CreateShadowFormat(oldapi::ZavShapeRange *range, oldapi::ZavShadowFormat **out) = 0;
    virtual HRESULT CreateTextEffectFormat(oldapi::ZavShapeRange *range, oldapi::ZavTextEffectFormat **out) = 0;
    virtual HRESULT CreateThreeDFormat(oldapi::ZavShapeRange *range, oldapi::ZavThreeDFormat **out) = 0;
    // frames points to the first of count pointers, so one object can stand for several frames.
    // The two arguments have to agree.
    virtual HRESULT CreateTextFrame(
        IKCoreObject *parent, IKTextFrame **frames, int count, oldapi::ZavTextFrame **out) = 0;
    virtual HRESULT CreateTextFrame2(
        IKCoreObject *parent, IKTextFrame **frames, int count, oldapi::ZavTextFrame2 **out) = 0;
    virtual HRESULT CreateFreeformBuilder(oldapi::ZavShapes *shapes, oldapi::ZavFreeformBuilder **out) = 0;
    virtual HRESULT CreateOLEControl(IKDrawingCanvas *canvas, const WCHAR *className, const RECT &place,
        oldapi::ZavShape **out) = 0;
    // Here the shape comes before the parent, as in CreateCanvasShapes. CreateShape and
    // CreateOleFormat have them the other way round.
    virtual HRESULT CreateGroupShapes(IKShape *group, IKCoreObject *parent, oldapi::ZavGroupShapes **out) = 0;
    virtual HRESULT CreateOleFormat(IKCoreObject *parent, IKShape *shape, oldapi::ZavOLEFormat **out) = 0;
    // This and the two calls below give out a plain IKCoreObject, so a caller that needs a more
    // specific interface has to query for it.
    virtual HRESULT CreateDiagram(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) = 0;
    virtual HRESULT CreateDiagramNode(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) = 0;
    virtual HRESULT CreateDiagramNodeChildren(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) = 0;
    virtual HRESULT CreateReflectionFormat(oldapi::ZavShapeRange *range, oldapi::ZavReflectionFormat **out) = 0;
    virtual HRESULT CreateSoftEdgeFormat(oldapi::ZavShapeRange *range, oldapi::ZavSoftEdgeFormat **out) = 0;
    virtual HRESULT CreateGlowFormat(oldapi::ZavShapeRange *range, oldapi::ZavGlowFormat **out) = 0;
    /// stopsType: 0 the fill's, 1 the line's
    virtual HRESULT CreateGradientStops(
        IKCoreObject *parent, IKShapeRange *range, int stopsType, oldapi::ZavGradientStops **out) = 0;
    // stopsType and index are both plain ints, so the compiler accepts them swapped: 1, 0 asks for
    // a stop of the line, but 0, 1 for one of the fill.
    virtual HRESULT CreateGradientStop(
        IKCoreObject *parent, IKShapeRange *range, int stopsType, int index, oldapi::ZavGradientStop **out) = 0;
    virtual HRESULT CreatePictureEffects(
        IKCoreObject *parent, IKShapeRange *range, oldapi::ZavPictureEffects **out) = 0;
    virtual HRESULT CreatePictureEffect(
        IKCoreObject *parent, IKShapeRange *range, int effect, oldapi::ZavPictureEffect **out) = 0;
    virtual HRESULT CreatePicEffectParameters(
        IKCoreObject *parent, IKShapeRange *range, int effect, IKCoreObject **out) = 0;
    // effect selects the picture effect and parameter one value within it. Both are ints as well,
    // so mind their order.
    virtual HRESULT CreatePicEffectParameter(
        IKCoreObject *parent, IKShapeRange *range, int effect, int parameter, IKCoreObject **out) = 0;
    virtual HRESULT CreateCrop(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavCrop **out) = 0;
    virtual HRESULT CreateCanvasShapes(IKShape *shape, IKCoreObject *parent, IKCoreObject **out) = 0;
    virtual HRESULT CreateChart(IKCoreObject *parent, IKShape *shape, oldapi::ZavChart **out) = 0;

    // How shapes of this tree are formatted: placeholders fall back to what they follow.
    virtual KFillFormat_Imp *GetFillFormatImp() = 0;
    // No out argument here, so the rule of one reference for the caller does not apply to these
    // pointers.
    virtual KLineFormat_Imp *GetLineFormatImp() = 0;
    virtual KShapeEffectListComfunctions *GetShapeEffectListComfunctions() = 0;
    virtual KThreeDFormatImpComfunctions *GetThreeDFormatImpComfunctions() = 0;

    // Has a body, unlike the other calls, so an implementation may leave it out and still be
    // complete.
    virtual HRESULT CreateSATextFrame2( // for add-ons
        IKCoreObject *, IKTextFrame **, int, smartart::Point *, oldapi::ZavTextFrame2 **)
    {
        // out stays untouched here. Callers have to check the result, or set their pointer to null
        // beforehand, before they read it.
        return E_NOTIMPL;
    }
    // shapeObject and parent have the same type and stand on either side of the shape, so swapping
    // them still compiles.
    virtual HRESULT CreateShapeEx(IKCoreObject *shapeObject, IKShape *shape, IKCoreObject *parent, IKCoreObject **out)
        = 0;
};

}
