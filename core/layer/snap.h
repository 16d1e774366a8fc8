#pragma once
// Snapping: the program knows grid, guides and neighbours; the drawing tools ask. All lengths in twips.
#include "core/base/unknown.h"

#include <QRectF>

#include <functional>
#include <set>

class AbstractLayerControl;
struct IKView;

namespace zpt {
class PainterExt;
}

struct IZavGuideLines : IUnknown {
    static constexpr int None = 0xFFFF;
    /// From 250 / zoom.
    virtual HRESULT SetSnapTolerance(int twips) = 0;
    virtual HRESULT BeginSnap(IKView *view, const QRect *slide) = 0;
    /// Delta is what must be added to lie on the guides. Answers the guides that hold: horizontal << 16 | vertical.
    virtual uint32_t SnapPoint(const POINT &point, POINT *delta) = 0;
    virtual uint32_t SnapRect(const QRect &rect, POINT *delta) = 0;
    virtual HRESULT EndSnap(int) = 0;
};
Z_NAMED_IID(IZavGuideLines)

struct IZavSnapGrid : IUnknown {
    virtual HRESULT IsSnapToGrid(int *on) = 0;
    virtual HRESULT GetDocumentFlag(int *flag) = 0;
    /// Fails where there is no grid.
    virtual HRESULT GetSpacing(double *twips) = 0;
    virtual HRESULT SnapPointToGrid(POINT *point, const POINT *last) = 0;
    virtual HRESULT SnapRectToGrid(QRect *rect) = 0;
    /// Out with a reference.
    virtual HRESULT GetGuideLines(int index, IZavGuideLines **out) = 0;
    virtual HRESULT SetPane(IUnknown *pane) = 0;
};
Z_NAMED_IID(IZavSnapGrid)

/// Aligns what is dragged with its neighbours. Null when switched off.
class ISmartGuidesService {
public:
    enum SnapResult : uint32_t { SnappedY = 1, SnappedX = 0x10000 };

    virtual ~ISmartGuidesService() = default;
    virtual void beginDrag(AbstractLayerControl *control, const std::set<int> *ids, bool keep) = 0;
    virtual uint32_t snapRect(QRectF &rect, int flags, zpt::PainterExt *painter) = 0;
    virtual void endDrag() = 0;
    /// rectFor tells the new box for any place of the dragged handle, as keys and fixed proportions want it.
    virtual uint32_t snapResizeWith(
        QPointF &point, const std::function<QRectF(const QPointF &)> &rectFor, zpt::PainterExt *painter) = 0;
    virtual void paint(zpt::PainterExt *painter) = 0;
    virtual bool isAvailable() const = 0;
};

class KDefaultSmartGuidesService : public ISmartGuidesService {
public:
    void beginDrag(AbstractLayerControl *, const std::set<int> *, bool) override { }
    uint32_t snapRect(QRectF &, int, zpt::PainterExt *) override { return 0; }
    void endDrag() override { }
    uint32_t snapResizeWith(QPointF &, const std::function<QRectF(const QPointF &)> &, zpt::PainterExt *) override
    {
        return 0;
    }
    void paint(zpt::PainterExt *) override { }
    bool isAvailable() const override { return false; }
};
