#pragma once
#include <QRectF>
#include <QString>

#include <vector>

class AbstractContext;
struct ISlideBase;

/// Words of a slide that lead somewhere.
struct SlideTextLink {
    QRectF rect; ///< twips of the slide
    QString address; ///< empty for places in the presentation
    QString place; ///< such as "257,3,Title" or "-1,-1,NEXT"
};

/// Makes the visuals of texts with links in that view, and only those.
std::vector<SlideTextLink> slideTextLinks(ISlideBase *slide, AbstractContext *view);
/// The slide, from 0, that a place means; -1 for none.
int slideOfLink(const QString &place, int current, int count);
