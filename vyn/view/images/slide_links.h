#pragma once
#include "core/base/ptr.h"
#include "vyn/model/records/action_settings.h"

#include <QRectF>
#include <QString>

#include <vector>

class AbstractContext;
struct ISlideBase;

/// Words of a slide that lead somewhere, or do something in a show.
struct SlideTextLink {
    QRectF rect; ///< twips of the slide
    QString address; ///< empty for places in the presentation
    QString place; ///< such as "257,3,Title" or "-1,-1,NEXT"
    zbase::tv_stdptr<IKActionSettingsImpl> actions {}; ///< all that they do
};

/// Makes the visuals of texts with links in that view, and only those.
std::vector<SlideTextLink> slideTextLinks(ISlideBase *slide, AbstractContext *view);
/// Words that lead there have the colour of followed links from now on, until the document closes.
void markFollowed(ISlideBase *slide, const QString &address, const QString &place);
/// The slide, from 0, that a place means; -1 for none.
int slideOfLink(const QString &place, int current, int count);
