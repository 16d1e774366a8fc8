#pragma once
#include "core/drawing/shape_tree.h"
#include "core/edit/alike_texts.h"
#include "core/edit/drawing_session.h"
#include "core/edit/shape_handles.h"
#include "core/edit/shape_op.h"
#include "core/layer/layer_control.h"
#include "core/text/text_target.h"

#include <QPointF>

#include <memory>

class KDgTxCmds;
struct IKMsgHandler;

namespace oldapi {
struct ZavShapes;
}

namespace drawing {

class AbstractShape;
class ShapeMode;
class ShapeTreeSelection;
class ShapeVisual;

/// Work on one shape over several drags.
enum class ShapeModeKind { None, Crop, Points, Rotate };

/// Remembers the copies that were made last, so that copies of these go as far again. One for each document window.
class KEquidistancePasteHelper {
public:
    /// Of shapes whose common box begins there; twips of the drawing.
    void remember(const QList<AbstractShape *> &copies, const QPointF &from);
    bool areLast(const QList<AbstractShape *> &shapes) const;
    QPointF lastFrom() const { return m_from; }
    void leave() { m_copies.clear(); }

private:
    const void *m_parent = nullptr; ///< only compared
    QList<unsigned> m_copies;
    QPointF m_from;
};

class ShapeTreeControl;

/// Content of a shape that people draw on as on a page, such as a chart. Found by dynamic_cast of its control.
class IDrawnOn {
public:
    virtual ShapeTreeControl *drawingOnIt() = 0;

protected:
    ~IDrawnOn() = default;
};

/// The control of a drawing: selecting, moving and changing shapes, in one pane.
class ShapeTreeControl : public DefaultLayerControl, public ISelectedTexts {
public:
    ShapeTreeControl(ShapeTree *tree, AbstractContext *context);
    ~ShapeTreeControl() override;

    ShapeTree *getShapeTree() const { return m_tree; }
    /// What is selected in the window of this pane; made on demand.
    ShapeTreeSelection *shapeSelection();
    /// Selected shapes, bottom first; members of a group when they are selected inside it.
    QList<AbstractShape *> selectedShapes();
    ShapeVisual *visualOf(AbstractShape *shape);
    /// All text of the selected shapes, and of all that groups and tables hold.
    TextTarget selectedTexts(bool forChange) override;
    bool hasSelectedTexts() override;
    /// Where a form belongs that is drawn from that point on: here, or on the selected chart that lies there.
    ShapeTreeControl *drawingAt(const QPointF &point);

    virtual IKSelection *getSelectionService();
    virtual ShapeTreeApiFactory *getApiFactory();
    /// The automation collection of the drawing's shapes, out with a reference.
    virtual HRESULT getCurrentShapes(oldapi::ZavShapes **out) { return E_NOTIMPL; } ///< for add-ons
    virtual HRESULT getWorkSpace(double x, double y, IKOpWorkSpace **out) { return E_NOTIMPL; }
    /// Made on first request; no reference.
    virtual IKDrawingSession *getDrawingSession();
    virtual IKShapeOp *getShapeOp();
    IKShapeFormatBrush *getShapeFormatBrush() override;
    /// The handler that a host installs before all others; null without one.
    virtual IKMsgHandler *getHostFilter() { return nullptr; } ///< for add-ons

    /// Starts work on the one selected shape that goes on until the user goes elsewhere; None ends it. False when the
    /// shape can't be worked on so.
    bool setShapeMode(ShapeModeKind kind);
    ShapeModeKind shapeMode() const;
    void endShapeMode(ShapeMode *mode);
    bool isPicCropState() override { return shapeMode() == ShapeModeKind::Crop; }

    /// Frames and handles of what is selected; the painter stands in the drawing's twips.
    virtual void renderForSelectionState(zpt::PainterExt *painter);
    /// What a press would grab of them.
    virtual ZavHitTest hitTestForSelectionState(const QPointF &point);
    /// Repaints the shape's frame and handles.
    void invalidateHandles(AbstractShape *shape);

    virtual void notifyRemovedShapes() { }
    virtual void notifyModifyShapes(const QList<AbstractShape *> &shapes) { }

    virtual KEquidistancePasteHelper *getEquidistancePasteHelper() { return nullptr; }
    void leavePasteEquidistance();
    /// For kinds of drawings whose effects have commands of their own.
    virtual void registerEffectsCmds() { } ///< for add-ons
    HRESULT cancelSelection();

    HRESULT hitTest(double x, double y, ULONG flags, ZavHitTest *out) override;
    HRESULT translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out) override;
    AbstractVisualFactory *getVisualFactory() override;
    void onSelectionChange(AbstractModel *model) override;
    QRectF calcUilDirtyRect() override;
    /// Text goes into the text of the shape under the pointer.
    /// What carries the selected shapes to other windows; null: they stay.
    virtual std::unique_ptr<QMimeData> copySelected();
    bool canDropText(const QMimeData *data) override;
    HRESULT onDropText(const QPointF &point, const QMimeData *data) override;

    /// Scale of the pane, 1 = 100 %. Handles are sized by it.
    double zoom();

protected:
    /// The commands for the text of whole shapes; programs make them.
    std::unique_ptr<KDgTxCmds> m_textCommands;

private:
    struct ShownHandles {
        ShapeHandles handles;
        ShapeHandles::Style style;
    };
    QList<ShownHandles> shownHandles();

    ShapeTree *m_tree;
    AlikeTexts m_alikeTexts;
    QVector<QRectF> m_handleAreas; ///< when changes were last collected
    QRectF m_paintedHandles; ///< painted elsewhere since then
    zbase::tv_stdptr<IKDrawingSession> m_session;
    zbase::tv_stdptr<IKShapeOp> m_shapeOp;
    zbase::tv_stdptr<IKShapeFormatBrush> m_brush;
    std::shared_ptr<IKSelection> m_selectionService;
    zbase::tv_stdptr<ShapeMode> m_mode;
};

}
