#pragma once
// What all kinds of slides have in common, as everybody sees it.
// Out-parameters come with a reference, pointers returned directly do not.
#include "core/base/unknown.h"
#include "vyn/model/shapes/placeholder.h"
#include "vyn/model/slides/slide_id.h"

#include <vector>

class DKHeaderFooter;
class SlideLayer; // vyn/model/slides/slide_layer.h
class VynBackground; // vyn/model/shapes/individual_shape.h
class VynIndividualShape; // vyn/model/shapes/individual_shape.h
class VynShapeTree; // vyn/model/shapes/shape_tree.h
struct IColorSchemeData; // vyn/model/design/color_scheme_data.h
struct IHeaderFooter; // vyn/model/records/header_footer.h
struct IKClientAnchor;
struct IKDrawingCanvas;
struct IKPresClientData; // vyn/model/shapes/client_data.h
struct IKShape;
struct IKTextStyles; // core/text/text_styles.h
struct IMasterBase;
struct IPresentation;
struct ITheme; // core/drawing/theme.h
struct ITimingRoot; // vyn/model/animation/timing_root.h

namespace zav {
class KDTDAtom;
}
namespace drawing {
class AbstractShape;
class IThemeAgent;
class SchemeColorMapping;
class ThemeBaseStyles; // core/drawing/theme.h
class ThemeColorScheme;
}

/// A slide, notes page, master or layout. Changes of its structure answer E_ACCESSDENIED while the document may not be
/// changed.
struct ISlideBase : IUnknown {
    virtual HRESULT getSlideId(int *out) = 0;
    /// Keeps the category. Only while the document is being built (see IPresentation::beginUpdateScope), else S_FALSE.
    virtual HRESULT setSlideNumber(int number) = 0;
    virtual IKDrawingCanvas *getDrawingCanvas() = 0;
    virtual HRESULT queryDrawingCanvas(IKDrawingCanvas **out) = 0;
    virtual VynShapeTree *getShapeTree() = 0;

    /// The slide's own; null when it shows the one of its layout or master. create 1 makes it.
    virtual VynBackground *getBackground(int create) = 0;
    /// The one that shows.
    virtual VynBackground *getEffectiveBackground() = 0;
    virtual HRESULT removeBackground() = 0;
    /// S_FALSE when there is one already.
    virtual HRESULT ensureBackground() = 0;

    /// Among its kind; layouts and masters count together.
    virtual HRESULT getIndex(int *out) = 0;

    virtual HRESULT getColorSchemeData(IColorSchemeData **out) = 0;
    virtual HRESULT setColorSchemeData(IColorSchemeData *data) = 0;
    virtual const drawing::SchemeColorMapping *getSchemeColorMapping() = 0;
    /// Takes the mapping over; null removes it.
    virtual HRESULT setSchemeColorMapping(drawing::SchemeColorMapping *mapping) = 0;
    virtual const drawing::SchemeColorMapping *getEffectiveSchemeColorMapping() = 0;
    virtual const drawing::ThemeBaseStyles *getThemeOverride() = 0;
    /// Takes the styles over.
    virtual HRESULT setThemeOverride(drawing::ThemeBaseStyles *styles) = 0;
    /// Takes both over.
    virtual HRESULT setColorOverrides(drawing::ThemeColorScheme *scheme, drawing::SchemeColorMapping *mapping) = 0;
    virtual drawing::IThemeAgent *getThemeAgent() = 0;

    virtual HRESULT setFollowMasterBackground(BOOL follow) = 0;
    virtual BOOL getFollowMasterBackground() = 0;
    /// The shapes of what the slide follows show behind its own.
    virtual HRESULT setDisplayMasterShapes(int value) = 0;
    virtual int displayMasterShapes() = 0;
    /// Takes the slide out of the document.
    virtual HRESULT remove() = 0;

    virtual HRESULT addShapeWithAnchor(int kind, int placeholderType, int placeholderSize, const RECT *anchor,
        IKShape **out, int param1, BOOL keepFormat, int param2)
        = 0;
    virtual HRESULT addShape(int kind, int placeholderType, int placeholderSize, const RECT *anchor, IKShape **out,
        int param1, BOOL keepFormat, int param2)
        = 0;
    /// Master, layout, notes master or handout master.
    virtual bool isMasterKind() = 0;

    /// The slide's animation; E_NOINTERFACE when it has none.
    virtual HRESULT getTimingRoot(ITimingRoot **out) = 0;

    virtual HRESULT getHeadersFooters(IHeaderFooter **out) = 0;
    /// What is saved of the slide; its raw parts keep what a file holds and no model knows.
    virtual zav::KDTDAtom *getRecord() = 0;
    /// Of masters and layouts only.
    virtual HRESULT getHeaderFooterRecord(DKHeaderFooter **out, bool create) = 0;
    virtual HRESULT getDeleted(int *out) = 0;
    virtual HRESULT setName(const WCHAR *name) = 0;
    /// The slide's own characters; E_FAIL without a name.
    virtual HRESULT getName(const WCHAR **out) = 0;
    virtual int getCategory() = 0;
    virtual IUnknown *getCanvasHost() = 0;

    /// A slide follows its layout, a layout its master, a notes page the notes master.
    virtual IMasterBase *getFollowedSlide() = 0;
    virtual HRESULT getFollowedMasterBase(IMasterBase **out) = 0;
    /// Only layouts can.
    virtual bool canFollowMasterBackground() = 0;

    virtual HRESULT createClientData(IKShape *shape, IKPresClientData **out) = 0;
    virtual HRESULT createClientAnchor(IKShape *shape, IKClientAnchor **out) = 0;
    virtual HRESULT queryPresentationObject(IUnknown **out) = 0;
    /// The text styles in force: of the master that the slide follows in the end.
    virtual IKTextStyles *getMasterDataLink() = 0;
    virtual IPresentation *getPresentation() = 0;
    virtual SlideLayer *getSlideLayer() = 0;
    virtual void getPlaceholderShapes(std::vector<VynIndividualShape *> &out, PlaceholderType type) = 0;
    /// Adds a placeholder that the kind of slide offers and this one lacks. Borrowed; null when there is nothing to add.
    virtual VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) = 0;
};
Z_IID(ISlideBase, "87ECADDA-7564-4AFB-8D1F-072F65B1B12C")

/// What slides follow: slide master, layout, handout master, notes master.
struct IMasterBase : ISlideBase {
    /// 1 when a normal slide follows it directly.
    virtual int isUsed() = 0;
    virtual int isSlideMaster() = 0;
    /// The placeholder that answers to `wanted`; borrowed. A layout goes on to its master when searchMaster is set.
    virtual drawing::AbstractShape *findMatchPlaceholder(const Placeholder *wanted, bool searchMaster) = 0;
    virtual HRESULT getTheme(ITheme **out) = 0;
    virtual HRESULT setTheme(ITheme *theme) = 0;
};
Z_IID(IMasterBase, "7A7A0D67-A973-4843-A2C3-1F99234E3D7C")
