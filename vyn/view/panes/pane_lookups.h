#pragma once
// Small questions that panes and visuals ask: which slide to show, how large it is, what the grid looks like.
#include "core/base/ptr.h"

#include <QRectF>

class AbstractContext;
class SlideVisual;
class VynDocumentSelection;
struct IMasterBase;
struct IPresentation;
struct ISlide;
namespace zpt {
class PainterExt;
}

/// Twips; the usual size for a document that does not say.
QSizeF getSlideSizeF(IPresentation *presentation);
QSizeF getNotesPageSize(IPresentation *presentation);

/// What is selected in the window of that view.
VynDocumentSelection *documentSelection(IPresentation *presentation, const AbstractContext *view);
/// The slide that the window shows, else the first selected one, else the first of the document. Borrowed, like all
/// here.
ISlide *getViewSlide(IPresentation *presentation, const AbstractContext *view);
/// The same for masters and layouts.
IMasterBase *getViewMaster(IPresentation *presentation, const AbstractContext *view);

/// All that a slide paints, beyond its edges too: what the pane scrolls over. In the slide's twips.
QRectF calcSlideContentBounds(SlideVisual *slide);

/// Where the points of the grid lie: from the centre of the slide, thinned out at small zooms.
struct GridSteps {
    double step = 0; ///< device pixels between two points
    int major = 1; ///< every so many points a full line
    bool large = false; ///< points of four pixels

    static GridSteps of(double spacingTwips, double pixelsOfTwip);
};
/// The painter stands in twips.
void drawGuides(zpt::PainterExt *painter, IPresentation *presentation, const QRectF &slide);
void drawGrid(zpt::PainterExt *painter, const QRectF &slide, double spacing);
