#pragma once
#include "core/base/types.h"
#include "vyn/model/slides/slide_scale.h"

#include <functional>

struct INotesPage;
struct IPresentation;
struct ISlideBase;

// Twips; empty without a presentation.
QSizeF slideSize(IPresentation *presentation);
/// How many dots of each inch good screens show. Those of labels are shown as large as others.
double dotsOnScreens(IPresentation *presentation);
QSizeF notesSize(IPresentation *presentation);
bool isOfSlides(ISlideBase *page); ///< a slide, layout or master, no notes or handouts
QSizeF pageSize(ISlideBase *page);
QSizeF paperSize(IPresentation *presentation); ///< on which notes, handouts and outlines are printed
/// Gives all slides another size, with everything that lies on them, on masters, layouts and in notes. Asks now and then
/// whether it goes on; S_FALSE when it doesn't, and nothing stays of it in the caller's step.
HRESULT resizeSlides(IPresentation *presentation, const QSizeF &size, ScaleSlideMode mode, MasterShapes masters = MasterShapes::Stretched,
    const std::function<bool()> &goesOn = {});
/// For scripts, which set the width and then the height: several sizes in a row are one change, or contents would shrink with each.
HRESULT resizeSlidesFurther(IPresentation *presentation, const QSizeF &size);
/// Gives notes pages and handouts another size, with what lies on them.
HRESULT resizeNotes(IPresentation *presentation, const QSizeF &size);
/// Notes that came in with a slide were made for paper and slides of those sizes.
void fitNotes(INotesPage *notes, const QSizeF &paper, const QSizeF &slide);
/// Turns the notes pages when the paper lies the other way.
bool resizePaper(IPresentation *presentation, const QSizeF &size);
