/*
 * Builds a link's text for a slide from its id without the category, its position counted from 1
 * and its title, or a translated "Slide 3" at index 2 if that is empty.
 */
#include "vyn/model/slides/slide_address.h"

#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>

QString addressOfSlide(IPresentation *presentation, int index)
{
    ISlide *slide = presentation->slides()->item(index);
    int id = 0;
    if (!slide || FAILED(slide->getSlideId(&id)))
        return {};
    QString title = slideTitleText(slide).simplified();
    if (title.isEmpty())
        title = QCoreApplication::translate("KHyperlinkWidget", "Slide %1").arg(index + 1);
    // The title goes in last, so that a "%1" inside it is not taken for a place marker.
    return QStringLiteral("%1,%2,%3").arg(id & int(SlideNumberMask)).arg(index + 1).arg(title);
}
