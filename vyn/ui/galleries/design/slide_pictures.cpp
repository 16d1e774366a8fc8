/*
 * Paints the small pictures that galleries show of layouts and designs. layoutPicture and
 * designSample both paint a page through a filter that holds back some of its shapes, then add by
 * hand what should stand there instead: prompts as on a new slide, or letters and colour squares.
 * The first works on the active presentation and checks that the layout is still in it. The second
 * takes the presentation from the layout, which therefore has to exist.
 */
#include "vyn/ui/galleries/design/slide_pictures.h"

#include "core/base/units.h"
#include "core/drawing/contrast.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/draw_env.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "core/text/fonts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/textview/placeholder_visual.h"
#include "vyn/view/images/design_cache.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QPainter>

#include <algorithm>

QSize pictureSize(int width)
{
    const QSizeF page = getSlideSizeF(selection::presentation());
    // On a page of 960 by 540, a width of 160 gives a height of 90. The limits keep a page without
    // width from dividing by zero and a very flat picture from losing its last row.
    return { width, qMax(1, qRound(width * page.height() / qMax(1.0, page.width()))) };
}

QImage layoutPicture(ISlideBase *layout, const QSize &pixels)
{
    // A list may be painted once more after its pages went.
    IPresentation *presentation = selection::presentation();
    const std::vector<ISlideBase *> pages = presentation ? allPages(presentation) : std::vector<ISlideBase *>();
    // The pointer may be stale, so it is only compared with the pages there are and not followed
    // before it is found among them.
    if (std::find(pages.begin(), pages.end(), layout) == pages.end())
        return {};
    KDrawingEnvParam environment;
    // Placeholders are left out of the first pass, because the loop below draws their words the
    // way a new slide shows them. Everything else is painted whole.
    environment.share = [](const AbstractVisual *visual) {
        const auto *shape = dynamic_cast<const VynIndividualShape *>(visual->getModel());
        return shape && shape->isPlaceholder() ? PaintShare::Nothing : PaintShare::Whole;
    };
    const auto painter = slidePainter(layout, pixels);
    SlideImgGenerator generator(presentation->documentLayer(), ImageView);
    generator.withVisual(layout, { QPointF(), getSlideSizeF(presentation) }, [&](AbstractVisual *page) {
        page->paint(painter.get(), environment);
        const drawing::GroupShape *shapes = layout->getShapeTree();
        for (int i = 0; i < shapes->childCount(); ++i) {
            auto *place = dynamic_cast<VynIndividualShape *>(shapes->childAt(i));
            // Places for header and footer types get no words, and neither does a shape without a
            // text frame that is a placeholder's.
            auto *visual = place && place->isPlaceholder() && !isHeaderFooterType(place->placeholderType())
                ? dynamic_cast<drawing::ShapeVisual *>(place->getVisual(generator.context())) : nullptr;
            if (auto *words = visual ? dynamic_cast<PlaceholderVisual *>(visual->textFrameVisual()) : nullptr)
                words->drawAsOnNewSlide(painter.get());
        }
    });
    painter->end();
    return painter->image();
}

QImage designSample(ISlideBase *layout, const QSize &pixels)
{
    KDrawingEnvParam environment;
    environment.share = [](const AbstractVisual *visual) {
        const auto *shape = dynamic_cast<const VynIndividualShape *>(visual->getModel());
        // Prompts are too small to be read, and lines between them would run through the letters.
        constexpr double Thin = 8 * EmuPerPoint;
        // A horizontal line has a height of 0 and goes; a vertical one is as high as it is long
        // and stays if it reaches 8 points.
        return shape && (shape->isPlaceholder() || shape->extents().height() < Thin) ? PaintShare::Nothing : PaintShare::Whole;
    };
    const auto page = slidePainter(layout, pixels);
    SlideImgGenerator(layout->getPresentation()->documentLayer(), ImageView)
        .paint(page.get(), layout, { QPointF(), getSlideSizeF(layout->getPresentation()) }, environment);
    page->end();
    QImage picture = page->image();
    drawing::IThemeAgent *theme = layout->getThemeAgent();
    // Without fonts to show, the ground and ornaments alone are the sample.
    if (!theme || !theme->fontScheme())
        return picture;

    const drawing::SchemeColorInterpreter scheme = theme->colorInterpreter();
    const double width = pixels.width(), height = pixels.height();
    const QPointF letters(width * 0.09, height * 0.5);
    // Looks at the ground behind the letters, not at their corner: in a sample of 64 by 64 the
    // text starts at (5.76, 32), and the pixel read is (12, 26).
    const QColor under = picture.pixelColor((letters + QPointF(width * 0.1, -height * 0.1)).toPoint());
    QColor ink = drawing::Color(drawing::Color::Text2).toRgb(scheme);
    // Text2 is kept if it can be read on that ground. Otherwise Text1 is tried, and Background1 is
    // the last resort, taken without a further check.
    for (const auto other : { drawing::Color::Text1, drawing::Color::Background1 }) {
        if (drawing::contrast(ink, under) < drawing::ReadableContrast)
            ink = drawing::Color(other).toRgb(scheme);
    }
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // A font that isn't installed is replaced by its substitute, so that the letters still
    // resemble the design.
    const QString name = theme->fontScheme()->majorFont().latinFont().typeface, family = TxFonts::installedFamily(name);
    QFont font(family.isEmpty() ? TxFonts::substitute(name) : family);
    font.setPixelSize(qMax(1, qRound(height * 0.42)));
    painter.setFont(font);
    painter.setPen(ink);
    painter.drawText(letters, QStringLiteral("Aa"));
    const double side = width * 0.07;
    // Counts on the six accents following each other in the enumeration. The row ends at 0.09 + 5
    // × 0.0805 + 0.07 = 0.5625 of the width, so the right part of the ornaments stays free.
    for (int i = 0; i < 6; ++i)
        painter.fillRect(QRectF(letters.x() + i * side * 1.15, height * 0.64, side, side), drawing::Color(drawing::Color::SchemeColor(drawing::Color::Accent1 + i)).toRgb(scheme));
    return picture;
}

KDesignsCache &templatePictures()
{
    // Made at the first call and then shared by all callers.
    static KDesignsCache pictures;
    return pictures;
}
