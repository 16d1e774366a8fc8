/*
 * Paints the parts of notes and handout pages that differ from ordinary slides. In the notes pane
 * the shape tree offers just the notes text as its child, and the geometry updates pass the tree's
 * rectangle down to it. On whole notes pages the placeholder for a slide paints that slide, scaled
 * into its own frame, before the ordinary shape painting draws over it. Its overrides ask
 * isSlideImage first and fall back to the plain shape when the answer is no. The handout
 * background paints itself and then dashed frames, placed by the layout code for printed sheets.
 */
#include "vyn/view/visuals/notes_page_visuals.h"

#include "core/layer/paint_event.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/print_sheets.h"

// ---------------------------------------------------------------------------------------------------------- notes pane

QList<AbstractVisual *> VynNotespageShapeTreeVisual::getSubVisuals() const
{
    // A page that isn't a notes page, a failed lookup and a page without a notes text all give an
    // empty list, so the tree then has no children.
    zbase::tv_stdptr<IKShape> text;
    auto *notes = dynamic_cast<INotesPage *>(getSlideBase(getModel()));
    if (!notes || FAILED(notes->getNotesTextShape(text.put())) || !text)
        return {};
    return { text->coreShape()->getVisual(getContext()) };
}

void VynNotespageShapeTreeVisual::updateChildGeometry(AbstractVisual *child)
{
    // Null means all children; otherwise just the given one is resized.
    for (AbstractVisual *visual : child ? QList<AbstractVisual *> { child } : getSubVisuals())
        visual->setGeometry(rect());
}

void VynNotespageShapeVisual::updateChildGeometry(AbstractVisual *child)
{
    for (AbstractVisual *visual : child ? QList<AbstractVisual *> { child } : getSubVisuals())
        visual->setGeometry(rect());
}

// --------------------------------------------------------------------------------------------------------- slide image

VynSlideImagePlaceHolderVisual::VynSlideImagePlaceHolderVisual(ISlideBase *page, AbstractContext *context)
    : VynIndividualShapeVisual(page, context)
{
}

// Defined here because the header only declares SlideImgGenerator, and the unique_ptr needs the
// full type to delete it.
VynSlideImagePlaceHolderVisual::~VynSlideImagePlaceHolderVisual() = default;

bool VynSlideImagePlaceHolderVisual::isSlideImage() const
{
    const Placeholder *placeholder = vynShape()->placeholder();
    return placeholder && placeholder->type() == PlaceholderSlideImage;
}

QList<AbstractVisual *> VynSlideImagePlaceHolderVisual::getSubVisuals() const
{
    return isSlideImage() ? QList<AbstractVisual *>() : VynIndividualShapeVisual::getSubVisuals();
}

drawing::FillFetcher VynSlideImagePlaceHolderVisual::fill() const
{
    return isSlideImage() ? drawing::FillFetcher() : VynIndividualShapeVisual::fill();
}

bool VynSlideImagePlaceHolderVisual::needHitTestGeomerty(const QPointF &point) const
{
    // The picture isn't known to the fill, which is empty for a slide image, so the geometry must
    // be tested for hits regardless.
    return isSlideImage() || VynIndividualShapeVisual::needHitTestGeomerty(point);
}

ISlideBase *VynSlideImagePlaceHolderVisual::slide() const
{
    if (auto *notes = dynamic_cast<INotesPage *>(page()))
        return notes->slide();
    // A notes master belongs to no single slide, so it shows the first one; other pages give null.
    return dynamic_cast<INotesMaster *>(page()) ? page()->getPresentation()->slides()->item(0) : nullptr;
}

void VynSlideImagePlaceHolderVisual::paintEvent(VisualPaintEvent *event)
{
    // Null also when the shape itself must not be painted; then only the base call at the end
    // runs, which checks needPaint again.
    ISlideBase *shown = isSlideImage() && needPaint(event->getDrawEnvParam()) ? slide() : nullptr;
    zpt::PainterExt *painter = event->painter();
    if (shown) {
        const zpt::GraphicsStorer state(painter->painter());
        // From here on the units are those of the shape; the storer undoes transform, clip and
        // scale before the outline is painted.
        painter->setTransform(event->transStack().top());
        // Just the first path clips. A shape without paths leaves the clip as it was.
        for (const drawing::PainterPathItem &outline : getPaths().mid(0, 1))
            painter->setClipPath(outline.path, Qt::IntersectClip);
        const QSizeF size = getSlideSizeF(page()->getPresentation());
        // Each axis has its own factor: a slide of 12000 by 9000 in a frame of 6000 by 4500 gets
        // 0.5 twice, but a frame of other proportions stretches it.
        painter->scale(rect().width() / size.width(), rect().height() / size.height());
        if (!m_generator)
            m_generator = std::make_unique<SlideImgGenerator>(page()->getPresentation()->documentLayer());
        (*painter)->fillRect(QRectF(QPointF(), size), Qt::white); // as it is shown without a ground of its own, whatever lies behind it here
        m_generator->paint(painter, shown, { QPointF(), size }, event->getDrawEnvParam());
        RestTextFilter(page()); // its own number may come next
    }
    // The outline, above the picture.
    VynIndividualShapeVisual::paintEvent(event);
}

// ------------------------------------------------------------------------------------------------------------ handouts

void VynHandoutMasterBackGroundShapeVisual::paintEvent(VisualPaintEvent *event)
{
    SlideBackgroundVisual::paintEvent(event);
    const auto *background = dynamic_cast<const HandoutMasterBackgroundShape *>(coreShape());
    if (!background)
        return;
    // Indexed by the layout: 5 gives 6 slides and 6 gives 9. Layouts outside 1 to 6 give 0 and end
    // in the single large frame below.
    constexpr int SlidesPerPage[] = { 0, 1, 2, 3, 4, 6, 9 };
    const int layout = background->slideFrameLayout();
    HandoutSheet sheet;
    sheet.paper = rect().size();
    sheet.slide = getSlideSizeF(getSlideBase(background)->getPresentation());
    sheet.slidesPerPage = layout >= 1 && layout <= 6 ? SlidesPerPage[layout] : 0;
    sheet.landscape = sheet.paper.width() > sheet.paper.height();
    std::vector<QRectF> frames = layoutHandoutPage(sheet);
    // The qMin makes this only ever shorten the list; growing it would add empty rectangles.
    frames.resize(qMin(frames.size(), size_t(sheet.slidesPerPage)));
    if (frames.empty()) {
        // A margin of 14% on each side leaves 72%: on paper 10000 wide the frame runs from 1400 to
        // 8600.
        const QSizeF half = sheet.paper * 0.14;
        frames.push_back(rect().adjusted(half.width(), half.height(), -half.width(), -half.height()));
    }
    QPen pen = zpt::PainterFactory::hairLinePen(getDocVisualSlideColors(HandoutFrameColor, Qt::gray));
    // Dashes are measured in pen widths; other caps would lengthen them and close the gap of 1.
    pen.setCapStyle(Qt::FlatCap);
    pen.setDashPattern({ 3, 1 });
    const zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    for (const QRectF &frame : frames) {
        QPainterPath path;
        path.addRect(frame);
        event->painter()->strokePath(path, pen, true);
    }
}
