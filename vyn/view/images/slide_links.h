#pragma once
#include "core/base/ptr.h"

#include <QRectF>
#include <QString>
#include <QTransform>

#include <functional>
#include <vector>

class AbstractContext;
class AbstractVisual;
namespace drawing {
class ShapeVisual;
}
struct IKActionSettingsImpl;
struct IPresentation;
struct ISlide;
struct ISlideBase;

/// Words or a shape of a slide that lead somewhere.
struct SlideLink {
    QRectF rect; ///< twips of the slide
    QString address; ///< empty for places in the presentation
    QString place; ///< such as "257,3,Title" or "-1,-1,NEXT"
    unsigned textOf = 0; ///< the shape that has these words
};

/// Words of a slide that do something when they are clicked, or when the mouse comes.
struct SlideTextActions {
    QRectF rect; ///< twips of the slide
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    unsigned shape = 0; ///< in which they stand
    int paragraph = -1; ///< of its text; -1 in tables
};

/// From a text to its page, turned in space with the shape that has it.
QTransform turnedTextToPage(const AbstractVisual *text, const drawing::ShapeVisual *shape, const AbstractVisual *page);
/// Makes the visuals of texts with actions in that view, and only those. Placeholders of masters and layouts have none: slides
/// don't show them.
std::vector<SlideTextActions> slideTextActions(ISlideBase *slide, AbstractContext *view);
/// Those whose click leads somewhere, and shapes that do; words lie over their shape. None that lie beside the slide; long
/// notes go on below their page.
std::vector<SlideLink> slideLinks(ISlideBase *slide, AbstractContext *view);
/// Words that lead there have the colour of followed links from now on, until the document closes.
void markFollowed(ISlideBase *slide, const QString &address, const QString &place);
bool isNotHidden(ISlide *slide);
/// The slide, from 0, that a place means; -1 for none. current: from which it is followed. The first, last, next and previous
/// slide are those that are there.
int slideOfLink(IPresentation *presentation, int current, const QString &place, const std::function<bool(ISlide *)> &isThere = isNotHidden);
