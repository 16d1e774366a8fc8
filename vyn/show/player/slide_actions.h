#pragma once
#include "vyn/animation/timing/sounds.h"
#include "vyn/model/records/action_settings.h"

#include <QPolygonF>
#include <QString>

#include <functional>
#include <vector>

class SlideImgGenerator;
namespace drawing {
class AbstractShape;
}
struct ISlide;
struct ISlideBase;

/// What happens at some place of a slide when somebody clicks there, or moves the mouse over it.
struct SlideAction {
    enum Event { OnClick = 1, OnHover = 2 };
    QPolygonF place; ///< twips of the slide
    int kind = NoAction; ///< a ShowAction
    QString address {}; ///< of a link or program: file, web or mail; or a macro's name
    QString slide {}; ///< where a link leads in the presentation, such as "257,3,Title"
    QString show {};
    bool returns = false; ///< from the named show
    Event event = OnClick;
    KEzuSoundEffect sound {};
    QString tip {};
    unsigned shape = 0; ///< its id; 0 for words
    unsigned textOf = 0; ///< of words: the shape in which they stand
    int paragraph = -1; ///< of words
    int pagesAbove = 0; ///< 0: it lies on the slide, 1: on its layout, 2: on the master
};

/// What a show hands on when somebody clicked there.
struct ClickedLink {
    QString address;
    bool mayBeGuessed = false; ///< by others, who know no place of people's files, but usual names
    std::function<void()> opened {}; ///< called unless people decide against it or it fails
};

/// The uppermost first. Also those of master and layout, as far as the slide shows them.
std::vector<SlideAction> slideActions(ISlide *slide, SlideImgGenerator *generator);
/// The uppermost shape of the slide at that point that can be seen and takes clicks; 0 for none.
/// point: in twips, as it lies on each shape, which may have moved. above: looks only for what lies over that action.
unsigned shapeAt(ISlide *slide, const std::function<QPointF(unsigned)> &point, const std::function<bool(unsigned)> &isShown, const std::function<bool(unsigned)> &begins,
    const SlideAction *above = nullptr);
/// Also one in a group; null when it is gone.
drawing::AbstractShape *shapeOfSlide(ISlideBase *slide, unsigned id);
/// Of the slide, or of what it shows of its layout and master. number: as time lines have it.
drawing::AbstractShape *mediumOfSlide(ISlideBase *slide, unsigned number);
/// The same for a moving picture, or a clock that shows seconds.
drawing::AbstractShape *movingPictureOfSlide(ISlideBase *slide, unsigned number);
/// Null when the link leads nowhere in this presentation.
ISlide *slideOfAction(ISlide *from, const QString &place);
