/*
 * Pulls points and rectangles to a grid that spreads from the middle of the slide. getGridInfo
 * reads the size of the displayed slide and the spacing anew for each request, so nothing has to
 * be refreshed when they change. The rounding is done for each axis by itself, and a rectangle is
 * snapped by way of its corner.
 */
#include "vyn/view/guides/snap_grid.h"

#include "core/layer/input.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <cmath>

// The spacing must not be 0. With a length of 1000 and a spacing of 300, 690 goes to 800, the
// first line after the middle at 500. 920 goes to the edge at 1000, which is nearer than 800.
double GridInfo::snap(double value, double length, double spacing)
{
    const double middle = length / 2;
    // In this order, so that of two lines at the same distance the more important one wins.
    const double targets[] = { middle, middle + std::round((value - middle) / spacing) * spacing, 0, length };
    double best = targets[0];
    for (const double target : targets) {
        // Strictly nearer, or the order of the targets would not decide between equals.
        if (std::fabs(value - target) < std::fabs(value - best))
            best = target;
    }
    return best;
}

HRESULT VynSnapGrid::getGridInfo(GridInfo *info) const
{
    const auto *visual = dynamic_cast<const VynDocumentVisual *>(m_control->getVisual());
    const SlideVisual *slide = visual ? visual->getDisplayedSlideVisual() : nullptr;
    IPresentation *presentation = m_control->document()->getPresentation();
    const int view = m_control->viewKind();
    float spacing = 0;
    if (!slide || !presentation || (view != SlideView && view != MasterView))
        return E_UNEXPECTED;
    const HRESULT result = presentation->getGridDistance(&spacing);
    // A spacing of 0 would divide by zero in GridInfo::snap, so it counts as a failure, and info
    // stays as it was.
    if (FAILED(result) || spacing <= 0)
        return FAILED(result) ? result : E_UNEXPECTED;
    *info = { slide->rect(), spacing };
    return S_OK;
}

HRESULT VynSnapGrid::IsSnapToGrid(int *on)
{
    *on = m_control->document()->getPresentation()->getDataFlag(DKPresentationData::SnapsToGrid);
    return S_OK;
}

HRESULT VynSnapGrid::GetDocumentFlag(int *flag)
{
    *flag = 0;
    return S_OK;
}

HRESULT VynSnapGrid::GetSpacing(double *twips)
{
    GridInfo info;
    const HRESULT result = getGridInfo(&info);
    // On failure the caller's value is left alone.
    if (SUCCEEDED(result))
        *twips = info.spacing;
    return result;
}

HRESULT VynSnapGrid::SnapPointToGrid(POINT *point, const POINT *last)
{
    GridInfo info;
    const HRESULT result = getGridInfo(&info);
    if (FAILED(result))
        return result;
    const auto snap = [&](int value, double length, const int *former) {
        const double snapped = GridInfo::snap(value, length, info.spacing);
        // Compared after rounding, because the former position is in whole twips.
        if (!former || *former != std::lround(snapped))
            return int(std::lround(snapped));
        // One spacing further in the direction of the move, then snapped again. With lines at 500,
        // 800 and 1100 and a former place of 800, 810 becomes 1110 and ends at 1100, while 790
        // becomes 490 and ends at 500.
        const double on = value + (value < snapped ? -info.spacing : info.spacing);
        return int(std::lround(GridInfo::snap(on, length, info.spacing)));
    };
    *point = { snap(point->x, info.slide.width(), last ? &last->x : nullptr),
        snap(point->y, info.slide.height(), last ? &last->y : nullptr) };
    return S_OK;
}

HRESULT VynSnapGrid::SnapRectToGrid(QRect *rect)
{
    // Only the top left corner is snapped; moveTo keeps the size, so the other sides may lie off
    // the grid.
    POINT corner { rect->x(), rect->y() };
    const HRESULT result = SnapPointToGrid(&corner, nullptr);
    if (SUCCEEDED(result))
        rect->moveTo(corner.x, corner.y);
    return result;
}

// The index plays no part: the guide lines belong to the presentation. As usual with
// QueryInterface, the caller has to release what it gets.
HRESULT VynSnapGrid::GetGuideLines(int, IZavGuideLines **out)
{
    IPresentation *presentation = m_control->document()->getPresentation();
    return presentation
        ? KVynGuideLines::of(presentation)->QueryInterface(iidOf<IZavGuideLines>(), reinterpret_cast<void **>(out))
        : E_NOTIMPL;
}
