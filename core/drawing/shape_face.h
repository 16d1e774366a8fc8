#pragma once
// Shapes as interfaces: what scripts, animation and file formats of all ages use.
// Out-parameters come with a reference, pointers returned directly do not.
#include "core/base/unknown.h"
#include "core/store/property_bag.h"

#include <QSizeF>

struct IKControlObject;
struct IKDataChangeNotify;
struct IKDrawingCanvas;
struct IKDrawingDataMgr;
struct IKShapeInfo;
struct IKTags;
struct IKTextFrame;
class AbstractModel;

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
}

/// Between a shape's place in the drawing and the rectangle that describes it outside: twips, of the page.
/// The program makes one for each kind of page.
struct IKClientAnchor : IUnknown {
    enum Flags : int { Move = 1, Size = 2, SizeToo = 4, All = 7 };

    virtual HRESULT GetAnchor(drawing::AbstractShape *shape, RECT *out) = 0;
    virtual HRESULT SetAnchor(drawing::AbstractShape *shape, const RECT &anchor, int flags) = 0;
    virtual HRESULT GetAnchorSize(drawing::AbstractShape *shape, int *width, int *height) = 0;
    virtual HRESULT SetAnchorSize(drawing::AbstractShape *shape, int width, int height, int flags) = 0;
};
Z_IID(IKClientAnchor, "60218C4A-6F62-4B8A-961A-E939DE249DB8")

/// One shape.
struct IKShape : IKPropertyBagOwner {
    /// The shape behind the interface.
    virtual drawing::AbstractShape *coreShape() = 0;

    /// An unset property fails and leaves out alone.
    virtual HRESULT GetProperty(uint32_t id, ZVALUE *out) = 0;
    virtual HRESULT SetProperty(uint32_t id, ZVALUE value) = 0;
    /// Shares the bag.
    virtual HRESULT SetPropertyBag(zav::KPropertyBag *bag) = 0;
    /// The number that old files use: 20 line, 75 picture, 201 frame of a table, chart or control, 202 text box …
    virtual HRESULT GetShapeType(LONG *out) = 0;
    virtual HRESULT SetShapeType(LONG type) = 0;
    virtual HRESULT GetShapeID(LONG *out) = 0;
    virtual IKShapeInfo *GetShapeInfo() = 0;
    virtual HRESULT GetTextFrame(IKTextFrame **out) = 0;
    virtual IKDrawingCanvas *GetCanvas() = 0;
    virtual IUnknown *GetParent() = 0;
    virtual HRESULT SetParent(IUnknown *parent) = 0;
    /// The group around the shape; fails at the top.
    virtual HRESULT GetParentShape(IKShape **out) = 0;
    /// A copy that is in no tree yet.
    virtual HRESULT Clone(IKShape **out) = 0;
    virtual HRESULT SetName(const WCHAR *name) = 0;
    virtual HRESULT GetTags(IKTags **out, int create) = 0;
    /// What the program keeps with each shape: action settings, links, placeholder. The shape holds a reference.
    virtual HRESULT AdviseClientData(IUnknown *data) = 0;
    virtual IUnknown *GetClientData() = 0;
    virtual HRESULT AdviseClientAnchor(IKClientAnchor *anchor) = 0;
    virtual IKClientAnchor *GetClientAnchor() = 0;
};
Z_IID(IKShape, "73A363FB-84D7-48B7-B41B-7CC68B164BF8")

struct IKShapeInfo : IUnknown {
    virtual HRESULT IsGroupShape(BOOL *out) = 0;
    /// Inside a group.
    virtual HRESULT IsChild(BOOL *out) = 0;
    virtual HRESULT IsFlipH(BOOL *out) = 0;
    virtual HRESULT IsFlipV(BOOL *out) = 0;
    virtual HRESULT IsConnector(BOOL *out) = 0;
    virtual HRESULT IsOleShape(BOOL *out) = 0;
    /// The background of its page.
    virtual HRESULT IsBackGroupShape(BOOL *out) = 0;
    virtual HRESULT IsHaveMaster(int *out) = 0;
    virtual HRESULT SetFlipH(BOOL flipped) = 0;
    virtual HRESULT SetFlipV(BOOL flipped) = 0;
    virtual HRESULT SetConnector(BOOL connector) = 0;
};
Z_IID(IKShapeInfo, "599CDE2F-4D6D-4A53-A9CF-E86470F18E6E")

struct IKHostShape : IUnknown {
    /// Fails when nothing is embedded.
    virtual HRESULT GetControl(IKControlObject **out) = 0;
    /// The embedded object tells that it looks different now.
    virtual HRESULT Notify(int code, ZVALUE value) = 0;
};
Z_IID(IKHostShape, "BF157D23-2822-4C81-8FAC-6FEF88E03FA1")

/// Marks shapes that may carry a script.
struct IKScript : IUnknown { };
Z_NAMED_IID(IKScript)

/// The child space of a shape, in twips.
struct IKChildSpace : IUnknown {
    /// Moves and sizes the shape.
    virtual HRESULT SetAnchorData(int left, int top, int right, int bottom) = 0;
    /// A group's child space; the place of any other shape.
    virtual HRESULT GetAnchorData(int *left, int *top, int *right, int *bottom) = 0;
    /// Fails unless the group is an old diagram.
    virtual HRESULT TestDiagram(int reserved) = 0;
};
Z_IID(IKChildSpace, "3656B8D1-0DE0-4743-952C-3492CC264049")

/// Shapes that lie in something: a group, a tree. Positions from 0, bottom first.
struct IKShapeContainer : IUnknown {
    virtual HRESULT GetShapeCount(LONG *out) = 0;
    virtual HRESULT GetShapeByIndex(LONG index, IKShape **out) = 0;
    virtual HRESULT AddShape(IKShape *shape) = 0;
    virtual HRESULT RemoveShape(IKShape *shape) = 0;
    /// 1 = an old diagram. Fails for plain groups and leaves out alone.
    virtual HRESULT GetDgmType(int *out) = 0;
    /// Changes of the shapes inside are not recorded for undo meanwhile.
    virtual HRESULT Lock() = 0;
    virtual HRESULT UnLock() = 0;
};
Z_IID(IKShapeContainer, "5334ED18-243F-43D2-9EFF-4E798D6AF111")

/// Some shapes in an order. Groups answer it with their children.
struct IKShapeRange : IUnknown {
    /// "The shapes differ" of GetCommonProperty.
    static constexpr ZVALUE Mixed = ZVALUE(int32_t(0x80000001));

    virtual HRESULT GetShapeCount(LONG *out) = 0;
    virtual HRESULT GetShapeByIndex(LONG index, IKShape **out) = 0;
    virtual HRESULT GetShapeByID(LONG id, IKShape **out) = 0;
    /// Position -1 is the end.
    virtual HRESULT AddShape(IKShape *shape, LONG position, LONG reserved) = 0;
    virtual HRESULT Reset() = 0;
    /// Fails when no shape has the property.
    virtual HRESULT GetCommonProperty(uint32_t id, ZVALUE *out) = 0;
    virtual HRESULT SetCommonProperty(uint32_t id, ZVALUE value) = 0;
};
Z_IID(IKShapeRange, "38156503-79C0-444C-BD1C-C8D9FA34769C")

/// Marks groups.
struct IKGroupOp : IUnknown { };
Z_NAMED_IID(IKGroupOp)

/// The selected shapes of one window, live: what is added or taken out is selected or deselected at once.
struct IKShapeSelection : IKShapeRange {
    virtual HRESULT RemoveShape(IKShape *shape) = 0;
    /// Shows the selection anew, after its shapes changed.
    virtual HRESULT Update() = 0;
};
Z_NAMED_IID(IKShapeSelection)

/// The drawing of one page.
struct IKDrawingCanvas : IUnknown {
    /// A new shape of an old type number, in the tree. Position -1 is the top.
    virtual HRESULT CreateShape(LONG type, IKShape **out, LONG reserved, LONG option, LONG position) = 0;
    /// Puts in a shape that is in no tree, or moves one that is in this tree, then gives it the place (twips).
    virtual HRESULT AddShape(IKShape *shape, const RECT &place, LONG position) = 0;
    virtual HRESULT GetRootShape(IKShapeContainer **out) = 0;
    virtual HRESULT GetDrawingDataMgr(IKDrawingDataMgr **out) = 0;
    /// A new, empty range.
    virtual HRESULT CreateShapeRange(IKShapeRange **out) = 0;
    /// Adds or removes a listener, which is not counted.
    virtual HRESULT Register(IKDataChangeNotify *listener) = 0;
    virtual HRESULT Unregister(IKDataChangeNotify *listener) = 0;
};
Z_NAMED_IID(IKDrawingCanvas)

namespace drawing {

/// How file formats reach a shape's text.
class ITextBoxReadWriteHelper {
public:
    /// Null without text.
    virtual AbstractTextFrame *textFrame() = 0;

protected:
    ~ITextBoxReadWriteHelper() = default;
};

/// What hangs below a shape and can be copied with it: text, table, chart, diagram. Found by dynamic_cast.
class IShapeContent {
public:
    /// A copy in no tree yet, with one reference for the caller; null when it can't be copied. The host is where it
    /// goes.
    virtual AbstractModel *cloneContent(AbstractShape *host) = 0;
    /// Those of several texts inside, such as the cells of a table, which are formatted with the shape.
    virtual std::vector<AbstractTextFrame *> innerTexts() { return {}; }
    /// Words that somebody wrote and that are found by no other way, such as the titles of a chart.
    virtual std::vector<AbstractTextFrame *> wordTexts() { return {}; }
    /// Its frame was given another size. EMU.
    virtual void followFrame(const QSizeF &size) { }
    /// Deletes the part of it that is selected, within the caller's step. False when none is: then the shape is meant.
    virtual bool removeSelected() { return false; }

protected:
    ~IShapeContent() = default;
};

/// Null for null.
inline AbstractShape *shapeOf(IKShape *shape)
{
    return shape ? shape->coreShape() : nullptr;
}

}
