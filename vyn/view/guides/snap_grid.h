#pragma once
#include "core/base/com_object.h"
#include "core/layer/snap.h"

class VynAbstractDocumentControl;

/// Where the grid of a slide lies: points every `spacing` from the middle of the slide. Twips.
struct GridInfo {
    QRectF slide;
    double spacing = 0;

    /// The nearest of grid, middle and edges, along one axis of that length.
    static double snap(double value, double length, double spacing);
};

/// Snaps what is dragged in one pane.
class VynSnapGrid : public IZavSnapGrid {
    Z_MAP_BEGIN(VynSnapGrid)
    Z_ITEM(IZavSnapGrid)
    Z_MAP_END
public:
    /// The control owns the grid.
    explicit VynSnapGrid(VynAbstractDocumentControl *control)
        : m_control(control)
    {
    }
    virtual ~VynSnapGrid() = default;

    HRESULT IsSnapToGrid(int *on) override;
    HRESULT GetDocumentFlag(int *flag) override;
    HRESULT GetSpacing(double *twips) override;
    /// A point that would stay where it was last goes on to the next line.
    HRESULT SnapPointToGrid(POINT *point, const POINT *last) override;
    HRESULT SnapRectToGrid(QRect *rect) override;
    HRESULT GetGuideLines(int index, IZavGuideLines **out) override;
    HRESULT SetPane(IUnknown *) override { return S_OK; }

private:
    /// E_UNEXPECTED in panes that edit no slides, and without a grid.
    HRESULT getGridInfo(GridInfo *info) const;

    VynAbstractDocumentControl *m_control;
};
