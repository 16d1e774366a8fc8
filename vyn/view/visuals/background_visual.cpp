/*
 * Paints the ground beneath a slide's shapes and finds the focus of a gradient that runs towards
 * the title. The size is asked from the visual above at each call, so no copy has to be kept in
 * step with the slide. Two calls around the painting put the environment's theme into the context
 * and take it out again; without the second, later users of that context would still get the
 * foreign theme.
 */
#include "vyn/view/visuals/background_visual.h"

#include "core/drawing/background_shape.h"
#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/layer/paint_event.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/shape_visual.h"

void beginThemeOverride(AbstractContext *context, const VisualPaintEvent *event)
{
    drawing::IThemeAgent *theme = event ? event->getDrawEnvParam().themeOverride : nullptr;
    if (auto *slide = theme ? dynamic_cast<SlideContext *>(context) : nullptr)
        slide->setTheme(theme);
}

void endThemeOverride(AbstractContext *context, const VisualPaintEvent *event)
{
    // Without an override the start has set nothing, so a theme that is in the context stays.
    // Otherwise the end sets null, not an earlier theme: overrides do not nest.
    if (!event || !event->getDrawEnvParam().themeOverride)
        return;
    if (auto *slide = dynamic_cast<SlideContext *>(context))
        slide->setTheme(nullptr);
}

bool SlideBackgroundVisual::isShadeToTileFill() const
{
    // The cast is unchecked, so the core shape must be a BackgroundShape.
    return static_cast<const drawing::BackgroundShape *>(coreShape())->isShadeToTitle();
}

QRectF SlideBackgroundVisual::rect() const
{
    const AbstractVisual *slide = getSupVisual();
    return slide ? slide->rect() : QRectF();
}

void SlideBackgroundVisual::onPaintBegin(VisualPaintEvent *event)
{
    beginThemeOverride(getContext(), event);
}

void SlideBackgroundVisual::onPaintEnd(VisualPaintEvent *event)
{
    endThemeOverride(getContext(), event);
}

void SlideBackgroundVisual::paintEvent(VisualPaintEvent *event)
{
    if (!event->getDrawEnvParam().background)
        return;
    // A radius of 0, from a view without editing or from the metrics, means square corners and
    // painting without a clip.
    const int radius = VynSlideControl::isEditedIn(getContext()->getLayoutType()) ? getDocVisualSlideMetrics(SlideRadius) : 0;
    if (!radius) {
        ShapeVisual::paintEvent(event);
        return;
    }
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    // The clip is given in the coordinates of the transform set above, so that has to come first.
    const SlideClipGuard clip(event->painter(), rect(), radius);
    ShapeVisual::paintEvent(event);
}

drawing::RelativeRectangle SlideBackgroundVisual::getGradiantfillFocusRectangle(
    const drawing::GradientFillFetcher *gradient) const
{
    if (!isShadeToTileFill())
        return gradient->focusRectangle();
    // While it lies beneath a slide, the context answers that slide.
    const auto *context = dynamic_cast<const SlideContext *>(getContext());
    ISlideBase *slide = context ? context->getSlide() : nullptr;
    const VynShapeTree *tree = slide ? slide->getShapeTree() : nullptr;
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        drawing::AbstractShape *shape = tree->childAt(i);
        const AbstractVisual *visual = isTitleOrSlideImagePlaceholder(shape) ? shape->getVisual(getContext()) : nullptr;
        if (!visual)
            continue;
        const QRectF whole = rect(), title = visual->transform().mapRect(visual->boundingRectSelf());
        // An empty slide would mean a division by zero below; the default focus is used instead.
        if (whole.isEmpty())
            break;
        // Distances of the title from the left, top, right and bottom edges, as shares of the
        // slide. On a slide of 960 by 540 at the origin, a title from (96, 54) to (864, 162) gives
        // 0.1, 0.1, 0.1 and 0.7.
        return { (title.left() - whole.left()) / whole.width(), (title.top() - whole.top()) / whole.height(),
            (whole.right() - title.right()) / whole.width(), (whole.bottom() - title.bottom()) / whole.height() };
    }
    return DefaultRenderModel::getGradiantfillFocusRectangle(gradient);
}

ZavHitTest SlideBackgroundVisual::hitTestSelf(const QPointF &, bool)
{
    return { 2, HitBackground, nullptr, getLayerControl() };
}
