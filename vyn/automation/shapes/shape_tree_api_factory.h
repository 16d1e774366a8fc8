/*
 * Declares the factory through which the drawing core gets automation objects for the shapes of
 * one page, without knowing the program's own classes. Results come back through the last
 * parameter and an HRESULT. Apart from the tree pointer it keeps no state, so the methods can be
 * called in any order. Besides objects it supplies the four resolvers that find inherited formats.
 */
#pragma once
#include "core/drawing/api_factory.h"

// A forward declaration is enough, as this header only stores the pointer.
class VynShapeTree;

/// Makes the automation objects of one page's shapes. The tree owns it.
class VynShapeTreeApiFactory : public drawing::ShapeTreeApiFactory {
public:
    // Only stores the tree and calls nothing on it, so it may run while the tree is still being
    // set up.
    explicit VynShapeTreeApiFactory(VynShapeTree *tree)
        : m_tree(tree)
    {
    }

    HRESULT CreateShape(IKCoreObject *parent, IKShape *shape, oldapi::ZavShape **out) override;
    // The canvas plays no part: the range alone decides which shapes are meant.
    HRESULT CreateShapeRange(
        IKCoreObject *parent, IKShapeRange *range, IKDrawingCanvas *canvas, oldapi::ZavShapeRange **out) override;
    HRESULT CreateShapes(IKCoreObject *parent, IKDrawingCanvas *canvas, oldapi::ZavShapes **out) override;
    // Takes the group before the parent, unlike its neighbours. Both are interface pointers, so
    // check the order when calling.
    HRESULT CreateGroupShapes(IKShape *group, IKCoreObject *parent, oldapi::ZavGroupShapes **out) override;
    // Needs the collection's automation object, as from CreateShapes; null gives E_INVALIDARG.
    HRESULT CreateFreeformBuilder(oldapi::ZavShapes *shapes, oldapi::ZavFreeformBuilder **out) override;

    // The formats of a range, as it hands them out itself.
    HRESULT CreateAdjustments(oldapi::ZavShapeRange *range, oldapi::ZavAdjustments **out) override;
    HRESULT CreateCalloutFormat(oldapi::ZavShapeRange *range, oldapi::ZavCalloutFormat **out) override;
    HRESULT CreateConnectorFormat(oldapi::ZavShapeRange *range, oldapi::ZavConnectorFormat **out) override;
    HRESULT CreateLineFormat(oldapi::ZavShapeRange *range, oldapi::ZavLineFormat **out) override;
    // The only one of these formats that is given a parent, which it doesn't use.
    HRESULT CreateFillFormat(
        IKCoreObject *parent, oldapi::ZavShapeRange *range, oldapi::ZavFillFormat **out) override;
    HRESULT CreatePictureFormat(oldapi::ZavShapeRange *range, oldapi::ZavPictureFormat **out) override;
    HRESULT CreateShadowFormat(oldapi::ZavShapeRange *range, oldapi::ZavShadowFormat **out) override;
    HRESULT CreateTextEffectFormat(oldapi::ZavShapeRange *range, oldapi::ZavTextEffectFormat **out) override;
    HRESULT CreateThreeDFormat(oldapi::ZavShapeRange *range, oldapi::ZavThreeDFormat **out) override;
    HRESULT CreateReflectionFormat(oldapi::ZavShapeRange *range, oldapi::ZavReflectionFormat **out) override;
    HRESULT CreateSoftEdgeFormat(oldapi::ZavShapeRange *range, oldapi::ZavSoftEdgeFormat **out) override;
    HRESULT CreateGlowFormat(oldapi::ZavShapeRange *range, oldapi::ZavGlowFormat **out) override;

    // Parts of formats.
    HRESULT CreateColorFormat(IKCoreObject *parent, oldapi::ZavShapeRange *range, uint32_t propertyId,
        drawing::ApiColorKind kind, int stop, const WCHAR *name, oldapi::ZavColorFormat **out) override;
    // stopsType counts only as zero or not zero; CreateGradientStop reads it the same way, so pass
    // both the same value for the same stops.
    HRESULT CreateGradientStops(
        IKCoreObject *parent, IKShapeRange *range, int stopsType, oldapi::ZavGradientStops **out) override;
    HRESULT CreateGradientStop(
        IKCoreObject *parent, IKShapeRange *range, int stopsType, int index, oldapi::ZavGradientStop **out) override;
    HRESULT CreatePictureEffects(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavPictureEffects **out) override;
    HRESULT CreatePictureEffect(IKCoreObject *parent, IKShapeRange *range, int effect, oldapi::ZavPictureEffect **out) override;
    HRESULT CreatePicEffectParameters(IKCoreObject *parent, IKShapeRange *range, int effect, IKCoreObject **out) override;
    // Effect and parameter are both plain numbers, effect first; swapping them compiles without a
    // warning.
    HRESULT CreatePicEffectParameter(
        IKCoreObject *parent, IKShapeRange *range, int effect, int parameter, IKCoreObject **out) override;
    HRESULT CreateCrop(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavCrop **out) override;
    // The frames come as an array of count pointers. CreateTextFrame2 takes the same input and
    // differs in the interface it returns.
    HRESULT CreateTextFrame(
        IKCoreObject *parent, IKTextFrame **frames, int count, oldapi::ZavTextFrame **out) override;
    HRESULT CreateTextFrame2(
        IKCoreObject *parent, IKTextFrame **frames, int count, oldapi::ZavTextFrame2 **out) override;

    // What other rooms build.
    HRESULT CreateChart(IKCoreObject *parent, IKShape *shape, oldapi::ZavChart **out) override;
    // As with CreateChart, a null shape or out gives E_INVALIDARG.
    HRESULT CreateOleFormat(IKCoreObject *parent, IKShape *shape, oldapi::ZavOLEFormat **out) override;

    HRESULT CreateShapeNodes(IKCoreObject *parent, IKShape *shape, oldapi::ZavShapeNodes **out) override;
    // Here the second core object is the parent; the first is ignored. A null shape is allowed and
    // gives an extension without a shape object.
    HRESULT CreateShapeEx(IKCoreObject *shapeObject, IKShape *shape, IKCoreObject *parent, IKCoreObject **out) override;

    HRESULT CreateDiagram(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) override;
    HRESULT CreateDiagramNode(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) override;
    // Returns the children of the shape's diagram node, for which a node object is made on the
    // way.
    HRESULT CreateDiagramNodeChildren(IKCoreObject *parent, IKShape *shape, IKCoreObject **out) override;

    // Nobody needs these here: canvases are groups.
    HRESULT CreateOLEControl(IKDrawingCanvas *, const WCHAR *, const RECT &, oldapi::ZavShape **) override
    {
        // The out-parameter isn't touched, here or in CreateCanvasShapes, so callers must go by
        // the HRESULT.
        return E_NOTIMPL;
    }
    HRESULT CreateCanvasShapes(IKShape *, IKCoreObject *, IKCoreObject **) override { return E_NOTIMPL; }

    // These four return objects that live as long as the program and are shared by the factories
    // of all pages. Callers must not delete them or keep anything in them for one page.
    KFillFormat_Imp *GetFillFormatImp() override;
    KLineFormat_Imp *GetLineFormatImp() override;
    KShapeEffectListComfunctions *GetShapeEffectListComfunctions() override;
    KThreeDFormatImpComfunctions *GetThreeDFormatImpComfunctions() override;

private:
    // Not owned: the tree owns the factory, so deleting it here would destroy the owner. Only
    // CreateShapes uses it.
    VynShapeTree *m_tree;
};
