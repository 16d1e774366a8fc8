#pragma once
#include <QPolygonF>
#include <QString>

#include <vector>

class SlideImgGenerator;
struct ISlide;
struct ISlideBase;

/// What a click on some place of a slide does.
struct SlideAction {
    enum Kind { Nothing = 0, NextSlide, PreviousSlide, FirstSlide, LastSlide, LastSlideViewed, EndShow, OpenLink,
        NamedShow = 10 };
    QPolygonF place; ///< twips of the slide
    int kind = Nothing;
    QString address {}; ///< of a link: file, web or mail
    QString slide {}; ///< where a link leads in the presentation, such as "257,3,Title"
    QString show {};
    bool returns = false; ///< from the named show
};

/// The uppermost first. Also those of master and layout, as far as the slide shows them.
std::vector<SlideAction> slideActions(ISlide *slide, SlideImgGenerator *generator);
/// Null when the link leads nowhere in this presentation.
ISlide *slideOfAction(ISlide *from, const QString &place);
