#pragma once
#include "core/base/ptr.h"
#include "core/drawing/angle.h"
#include "core/drawing/preset_shape_type.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/model.h"

#include <QPointF>
#include <QSizeF>
#include <QString>

#include <memory>

struct IKBlipAtom;
struct IKExObjAtom;

namespace drawing {

namespace ink {
class Ink;
}

class AbstractTextFrameProperty;
class Geometry2D;
class GroupShape;
class KShapePropDataImpl;
class ShapeIdPool;
class ShapeStyle;
class ShapeTree;
class ShapeVisual;
class Svg;
class Transform2D;
struct ShapeData;

enum ShapeLock : unsigned {
    LockGroup = 1, LockSelect = 2, LockRotate = 4, LockAspect = 8, LockMove = 0x10, LockResize = 0x20,
    LockEditPoints = 0x40, LockAdjustHandles = 0x80, LockArrowheads = 0x100, LockChangeType = 0x200
};

/// Index in the file format's list; 1 = automatic.
enum BlackWhiteMode : int {
    BlackWhiteColor, BlackWhiteAuto, BlackWhiteGray, BlackWhiteLightGray, BlackWhiteInverseGray, BlackWhiteGrayWhite,
    BlackWhiteBlackGray, BlackWhiteBlackWhite, BlackWhiteBlack, BlackWhiteWhite, BlackWhiteHidden
};

enum MediaType : int {
    MediaNone = 0, MediaWaveFile = 2, MediaSoundFile = 3, MediaVideoFile = 4, MediaQuickTime = 5, MediaSoundCd = 6
};

/// Where a connector docks.
struct ConnectionInfo {
    unsigned shapeId = 0;
    int site = 0; ///< from 0

    friend bool operator==(const ConnectionInfo &a, const ConnectionInfo &b)
    {
        return a.shapeId == b.shapeId && a.site == b.site;
    }
};

/// A shape of a drawing. It stores what files and people say about it; what it looks like in the end also depends on
/// its style, the theme and the placeholder it follows, and is found out by the fetchers of its visual.
///
/// All data lie in one shared record. Every setter records the change for undo, then writes. A mutable...() answers a
/// reference into the record: write through it at once and drop it. Only notifyModelChanged tells the views; a change
/// that nobody announces is announced when the transaction ends.
///
/// What a shape contains (text, table, chart, diagram) is its child model.
class AbstractShape : public AbstractAtomModel,
                      public IKShape,
                      public IKHostShape,
                      public IKShapeInfo,
                      public IKScript,
                      public IKChildSpace,
                      public ITextBoxReadWriteHelper {
public:
    static std::atomic<int> s_class_type_counter;

    AbstractShape();
    ~AbstractShape() override;

    // --- Look. Null values say nothing.

    Fill fill() const;
    Fill fillProp() const;
    bool hasFillProp() const;
    /// A shape without a fill starts from the given one.
    Fill &mutableFill(const Fill &initial);
    Fill &mutableFill();
    void setFill(const Fill &fill);
    void removeFill();
    /// Shows the slide's background instead of a fill.
    bool hasBackgroundFillUsed() const;
    bool isBackgroundFillUsed() const;
    void setBackgroundFillUsed(bool used);

    Outline outline() const;
    Outline outlineProp() const;
    bool hasOutlineProp() const;
    Outline &mutableOutline();
    void setOutline(const Outline &outline);
    void removeOutline();
    /// The line that comes back when it is switched on again.
    bool hasHiddenOutline() const;
    Outline hiddenOutline() const;
    void setHiddenOutline(const Outline &outline);

    EffectList effects() const;
    EffectList effectsProp() const;
    bool hasEffectsProp() const;
    void setEffects(const EffectList &effects);
    void removeEffects();

    Scene3D scene3D() const;
    bool hasScene3D() const;
    void setScene3D(const Scene3D &scene);
    void removeScene3D();
    Shape3D shape3D() const;
    bool hasShape3D() const;
    void setShape3D(const Shape3D &shape);
    void removeShape3D();

    bool hasStyle() const;
    ShapeStyle style() const;
    void setStyle(const ShapeStyle &style);
    void removeStyle();

    /// A picture fill that stands before the shape's own fill.
    bool hasPictureProp() const;
    Fill picture() const;
    Fill pictureProp() const;
    Fill &mutablePicture();
    void setPicture(const Fill &picture);
    IKBlipAtom *picID() const;
    bool isPicture() const;
    bool isLinkedPicture() const;
    bool hasSvg() const;
    Svg svg() const;
    Svg &mutableSvg();
    /// Sizes in per cent refer to the picture's own size.
    bool preferRelativeResize() const;
    void setPreferRelativeRisize(bool relative);

    // --- Form and place

    bool hasGeometry2D() const;
    Geometry2D geometry2D() const;
    virtual Geometry2D &mutableGeometry();
    void setGeometry2D(const Geometry2D &geometry);
    void removeGeometry2D();
    void setPresetGeometry(PresetShapeType type);
    /// ShapeRect without a geometry.
    PresetShapeType geometryType() const;
    bool isCloseCustomPath() const;

    /// Never null; valid until the shape changes.
    const Transform2D *transform2D() const;
    bool hasTransform2D() const;
    void setTransform2D(const Transform2D &transform);
    void removeTransform2D();
    /// EMU in the parent's space.
    QPointF offset() const;
    QSizeF extents() const;
    bool hasOffset() const;
    bool hasExtents() const;
    virtual void setOffset(const QPointF &offset);
    virtual void setExtents(const QSizeF &extents);
    Angle rotation() const;
    bool hasRotation() const;
    virtual void setRotation(Angle rotation);
    /// Without what an override of setRotation adds.
    void setRotationProp(Angle rotation);
    bool horizontalFlipped() const;
    bool verticalFlipped() const;
    virtual void setHorizontalFlipped(bool flipped);
    virtual void setVerticalFlipped(bool flipped);

    // --- Names. Null texts are not set.

    /// What people see: the given name, else one made of the kind of shape.
    QString getName() const;
    QString nameValue() const;
    bool hasCustomName() const;
    QString getOriginalName() const;
    QString getEnglishName() const;
    QString getTranslatedName() const;
    virtual QString getInnerEnglishName() const;
    virtual QString getInnerTranslateName() const;
    /// " 3": what tells shapes of one kind apart.
    static QString getInnerNameSuffix(int n);
    virtual QString getChartNameToSave(int n) const;
    bool hasTitle() const;
    QString title() const;
    void setTitle(const QString &title);
    QString description() const;
    void setDescription(const QString &description);
    void setNameValue(const QString &name);

    // --- Identity

    /// Unique within the tree; 0 before the shape was in one. Kept when the shape is taken out.
    unsigned id() const { return m_id; }
    /// False when another shape of the tree has it: then the old id stays.
    bool setId(unsigned id);

    // --- Flags

    bool isHidden() const;
    void setHidden(bool hidden);
    bool hasUserDrawn() const;
    bool isUserDrawn() const;
    void setUserDrawn(bool drawn);
    bool isVml() const;
    void setVmlFlag(bool vml);
    bool isTextBox() const;
    void setTextBox(bool textBox);
    bool testLock(ShapeLock lock) const;
    void setLock(ShapeLock lock, bool on);
    BlackWhiteMode blackWhiteMode() const;
    void setBlackWhiteMode(BlackWhiteMode mode);

    // --- Connector

    bool isConnector() const;
    void setConnector(bool connector);
    bool hasStartConnection() const;
    bool hasEndConnection() const;
    ConnectionInfo startConnection() const;
    ConnectionInfo endConnection() const;
    void setStartConnection(const ConnectionInfo &connection);
    void setEndConnection(const ConnectionInfo &connection);
    void removeStartConnection();
    void removeEndConnection();

    // --- Text

    bool hasTextFrame() const;
    AbstractTextFrame *textFrame() override;
    const AbstractTextFrame *textFrame() const { return const_cast<AbstractShape *>(this)->textFrame(); }
    /// The frame was made to show a hint and nobody typed yet: no file keeps it.
    virtual bool hasOnlyPrompt() const { return false; }
    /// The text frame, made when there is none. Null when the shape can't have text.
    AbstractTextFrame *makeTextFrame();
    /// A fresh frame for this shape, with one reference for the caller.
    virtual AbstractModel *createTextFrame();
    /// The text engine, which lies above, says here how frames are made.
    using TextFrameMaker = AbstractModel *(*)(AbstractShape *shape);
    static void setTextFrameMaker(TextFrameMaker maker);
    AbstractTextFrameProperty *textFrameProperty() const;
    AbstractTextFrameProperty *makeTextFrameProperty();

    // --- Contents

    bool hasTable() const;
    bool hasChart() const;
    bool hasSmartArt() const;
    /// An old diagram, whose nodes are shapes.
    virtual bool hasDiagram() const { return false; }
    /// A table, chart or diagram.
    bool hasGraphicData() const { return getGraphicData(); }
    AbstractModel *getGraphicData() const;
    virtual bool isWebExtensionHostShape() const;
    bool isWebExtensionOsrHostShape() const;
    /// The whole text is one equation.
    bool isMath() const;

    bool hasMedia() const;
    IKExObjAtom *media() const;
    void setMedia(IKExObjAtom *media);
    void removeMedia();
    bool hasMediaType() const;
    MediaType mediaType() const;
    void setMediaType(MediaType type);

    bool hasInk() const;
    bool isInk() const { return hasInk(); }
    ink::Ink ink() const;
    ink::Ink &mutableInk();

    /// The embedded object, no reference.
    IKControlObject *control() const;
    void setControl(IKControlObject *control);
    bool isOleObjectShape() const;
    /// A frame around contents that only its file knows; such a frame has no place for text.
    bool isForeignFrame() const;
    bool isControlShape() const;
    bool isOleControlShape() const { return isControlShape(); }
    /// The object was drawn anew.
    void refreshOLEData();

    // Kinds that only other documents hold: add-ons make them.
    virtual bool isSlicerShape() const { return false; }
    virtual bool isTableSlicerShape() const { return false; }
    virtual bool IsCommentShape() const { return false; }
    virtual bool isChartElement() const { return false; }
    virtual bool isJdeControl() const { return false; }
    virtual bool isDocBarcode() const { return false; }
    virtual bool isMBFlagShape() const { return false; }
    virtual bool hasLockedCanvas() const { return false; }
    virtual bool isCanvas() const { return false; }
    virtual bool isCanvasInnerShape() const;

    // --- Place in the drawing

    virtual bool isGroupShape() const { return false; }
    /// Inside a group.
    bool isChildShape() const;
    virtual bool isBackground() const { return false; }
    /// Null at the top and outside of trees.
    GroupShape *parentGroup() const;
    ShapeTree *shapeTree() const;
    /// Its visual in the active view, made on first call; null when detached.
    ShapeVisual *getActiveShapeVisual();

    // --- What may be done with it

    virtual bool canEdit() const;
    /// 0 when the points may be edited, 2 when not.
    virtual int canEditPoint() const;
    int canEditPoint(PresetShapeType type) const;
    virtual bool canRotate() const;
    virtual bool canSetDefaultProp() const;
    virtual bool isPlaceholder() const { return false; }
    virtual bool needSetJoinType() const { return true; } ///< for add-ons

    /// People chose another picture for it, or are about to write other words. isAll: nothing of the old ones is left.
    virtual void onContentChanged(bool isAll) { }

    // --- Theme

    IThemeAgent *themeAgent() const;
    SchemeColorInterpreter colorScheme() const;
    /// Drops what was derived from the theme.
    virtual void OnThemeChange();

    /// Takes the properties that an importer gathered over into the model.
    void refreshPropToModel(KShapePropDataImpl &source, bool withText, int flags);

    // --- The record

    ZavAtomPtr &getAtom(int index) override;
    /// How many records getAtom knows: copies take them all.
    virtual int atomCount() const { return 1; }
    /// Look, form, names and flags of another shape; not its id, place in the tree or contents.
    void copyDataFrom(const AbstractShape &other);
    /// A copy with its contents that is in no tree yet; one reference for the caller. Null when this shape is in
    /// no tree itself.
    virtual AbstractShape *cloneShape() const;
    void setTags(IKTags *tags);
    const ShapeData &data() const;
    const zav::RawParts &rawParts() const;
    void setRawParts(const zav::RawParts &parts);

    // --- Interfaces. All share the model's count.

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return uint32_t(incRef()); }
    uint32_t Release() override { return uint32_t(decRef()); }

    AbstractShape *coreShape() override { return this; }
    HRESULT GetPropertyBag(zav::KPropertyBag **out) override;
    HRESULT SetPropertyBag(zav::KPropertyBag *bag) override;
    HRESULT GetProperty(uint32_t id, ZVALUE *out) override;
    HRESULT SetProperty(uint32_t id, ZVALUE value) override;
    HRESULT GetShapeType(LONG *out) override;
    HRESULT SetShapeType(LONG type) override;
    HRESULT GetShapeID(LONG *out) override;
    IKShapeInfo *GetShapeInfo() override { return this; }
    HRESULT GetTextFrame(IKTextFrame **out) override;
    IKDrawingCanvas *GetCanvas() override;
    IUnknown *GetParent() override;
    HRESULT SetParent(IUnknown *parent) override;
    HRESULT GetParentShape(IKShape **out) override;
    HRESULT Clone(IKShape **out) override;
    HRESULT SetName(const WCHAR *name) override;
    HRESULT GetTags(IKTags **out, int create) override;
    HRESULT AdviseClientData(IUnknown *data) override;
    IUnknown *GetClientData() override;
    HRESULT AdviseClientAnchor(IKClientAnchor *anchor) override;
    IKClientAnchor *GetClientAnchor() override;

    HRESULT GetControl(IKControlObject **out) override;
    HRESULT Notify(int code, ZVALUE value) override;

    HRESULT IsGroupShape(BOOL *out) override;
    HRESULT IsChild(BOOL *out) override;
    HRESULT IsFlipH(BOOL *out) override;
    HRESULT IsFlipV(BOOL *out) override;
    HRESULT IsConnector(BOOL *out) override;
    HRESULT IsOleShape(BOOL *out) override;
    HRESULT IsBackGroupShape(BOOL *out) override;
    HRESULT IsHaveMaster(int *out) override;
    HRESULT SetFlipH(BOOL flipped) override;
    HRESULT SetFlipV(BOOL flipped) override;
    HRESULT SetConnector(BOOL connector) override;

    HRESULT SetAnchorData(int left, int top, int right, int bottom) override;
    HRESULT GetAnchorData(int *left, int *top, int *right, int *bottom) override;
    HRESULT TestDiagram(int reserved) override;

protected:
    /// The record for writing, after the change was recorded for undo.
    ShapeData &edit(unsigned hint);
    void setFlag(int flag, bool on, unsigned hint);
    /// Answers the interfaces that a derived class adds.
    virtual bool queryFace(const GUID &, void **) { return false; }

private:
    friend class DefaultShapeIDAllocate;
    friend class ShapeTree;

    AbstractModel *contentOfLayerType(int layerType) const;
    IKTextFrame *textFace() const;

    ZavAtomPtr m_data;
    unsigned m_id = 0;
    std::shared_ptr<ShapeIdPool> m_idPool; ///< where the id is reserved
    zbase::tv_stdptr<IUnknown> m_clientData;
    zbase::tv_stdptr<IKClientAnchor> m_clientAnchor;
};

}
