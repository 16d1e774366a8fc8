/*
 * Catches mouse, keyboard, paint and selection events of a drawing layer to keep at most one unit
 * of shapes active and to draw a frame around it. The name, kind and shapes of that unit are the
 * shared state, and an empty name stands for no unit. Being active and being selected are two
 * steps: a click on one of the shapes shows the frame, a click on the frame selects the unit, and
 * Delete then takes all of its shapes. During a drag the rectangles from before it are kept beside
 * the live frame.
 */
#pragma once
#include "core/edit/uil_base.h"
#include "core/layer/msg_handler.h"
#include "core/layer/object.h"
#include "vyn/api/interfaces/diagram_filter.h"
#include "vyn/interaction/units/frame_geometry.h"
#include "vyn/model/units/diagram_units.h"

/// Shows a frame around shapes that were designed as one, by which they move, change their size and vanish together.
/// A click on any of them brings it up; it still goes on to the shape itself.
class KVynVirtualDiagramFilter : public KMsgHandler<IKMsgHandler>, public KUilBase, public IRubberDrawer, public IBeautifyDiagramFilter {
public:
    explicit KVynVirtualDiagramFilter(AbstractLayerControl *shapes);

    HRESULT QueryInterface(const GUID &id, void **out) override;
    // AddRef and Release stay pure, so this class can't be created itself: an instance has to be
    // of a derived class that counts its references.
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    void exitDiagram() override;
    void refreshDiagram() override;
    std::vector<drawing::AbstractShape *> unitShapes() override;
    QString unitName() const override { return m_unit; }
    bool selectUnit(const QString &name) override;
    // Shows the unit of that name without touching the selection and returns false when there is
    // none, while selectUnit also leaves the unit selected.
    bool trackUnit(const QString &name) override;
    QRectF frameRect(const std::vector<drawing::AbstractShape *> &shapes) override;
    bool unitSelected() const override { return m_unitSelected; }
    bool selectionInUnit() override;
    void setKeepActive(bool keep) override { m_keepActive = keep; }
    bool keepActive() const override { return m_keepActive; }

    bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    void OnSelectionChange() override;
    void OnModelRemoved(AbstractModel *model) override;
    void OnLeaveUIL() override;
    void calcUilDirtyRect(QRectF *out) override;
    HRESULT draw(zpt::PainterExt *painter) override;

private:
    static constexpr int None = -1;
    struct Piece {
        ObjectRef<drawing::AbstractShape> shape;
        QRectF rect; ///< before the drag
    };

    drawing::AbstractShape *shapeAt(const QPointF &point);
    bool press(drawing::AbstractShape *shape);
    void activate(const beautify::DiagramRecord &unit, beautify::UnitKind kind);
    void holdUnit();
    bool isHandleAllowed(int handle) const;
    int grabAt(const QPointF &point);
    void paintFrame(zpt::PainterExt *painter, const QRectF &frame);
    void drawEditAreaIndications(zpt::PainterExt *painter);
    void beginResizeState();
    void drag(const QPointF &point);
    void onDragEnd();
    void deleteUnit();
    QRectF calcUnitRect(const beautify::ShapeList &shapes);
    double margin() const;
    QRectF shown();
    void repaint();
    void notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Kind kind, const QString &unit);
    // Looks up the collector by the kind of the active unit and dereferences it, so m_kind must
    // have an entry in the table.
    const beautify::VirtualDiagramCollector &collector() const { return *beautify::diagramCollectors()[m_kind]; }

    QString m_unit; ///< its name; empty: none is active
    std::vector<ObjectRef<drawing::AbstractShape>> m_shapes;
    beautify::UnitKind m_kind = beautify::GeneralUnit;
    QRectF m_frame, m_painted;
    bool m_unitSelected = false, m_keepActive = false;

    int m_grab = None;
    bool m_dragging = false;
    QPointF m_from;
    std::vector<Piece> m_pieces;
    QRectF m_bounds, m_content, m_liveFrame;
};

IKMsgHandler *createVirtualDiagramFilter(AbstractLayerControl *shapes);
/// Of the slide that a drawing belongs to; null where none are edited.
IBeautifyDiagramFilter *getVirtualDiagramFilter(AbstractLayerControl *shapes);
