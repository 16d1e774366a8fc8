#include "vyn/automation/shapes/actions/link_rules.h"

#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>

QString completeHyperlinkAddress(const QString &typed)
{
    const bool isHost = typed.startsWith(QLatin1String("www.")) && (typed.endsWith(QLatin1String(".com")) || typed.endsWith(QLatin1String(".cn")));
    return isHost ? QLatin1String("http://") + typed : typed;
}

LinkKind classifyHyperlinkAddress(const QString &address)
{
    for (const char *scheme : { "http:", "https:", "ftp:", "mailto:" }) {
        if (address.startsWith(QLatin1String(scheme), Qt::CaseInsensitive))
            return ToWeb;
    }
    for (const char *extension : { ".ppt", ".pptx", ".vyd" }) {
        if (address.endsWith(QLatin1String(extension), Qt::CaseInsensitive))
            return ToPresentation;
    }
    return ToFile;
}

QString placeOfSlide(IPresentation *presentation, int index)
{
    ISlide *slide = presentation->slides()->item(index);
    int id = 0;
    if (!slide || FAILED(slide->getSlideId(&id)))
        return {};
    int number = 1;
    presentation->pageSetup()->getFirstSlideNumber(&number);
    number += index;
    const QString title = getSlideTitleText(slide);
    return QStringLiteral("%1,%2,%3")
        .arg(id & int(SlideNumberMask))
        .arg(number)
        .arg(title.isEmpty() ? QCoreApplication::translate("vyn_vynuil", "Slide %1").arg(number) : title);
}

JumpTarget classifyJumpTarget(IPresentation *presentation, const QString &place)
{
    static const QLatin1String relative("-1,-1,");
    const QString word = place.startsWith(relative) ? place.mid(relative.size()) : place;
    constexpr std::pair<const char *, ShowAction> jumps[] = { { "FIRST", FirstSlide }, { "LAST", LastSlide },
        { "PREV", PreviousSlide }, { "NEXT", NextSlide } };
    for (const auto &[name, action] : jumps) {
        if (word == QLatin1String(name))
            return { action, relative + word };
    }
    // The number in the middle may be out of date; the id never is.
    const int id = place.count(QLatin1Char(',')) >= 2 ? place.section(QLatin1Char(','), 0, 0).toInt() : 0;
    const int number = place.toInt();
    int count = 0;
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        int own = 0;
        slide->getSlideId(&own);
        own &= int(SlideNumberMask);
        if (id ? own == id : number ? i + 1 == number : getSlideTitleText(slide) == place.simplified())
            return { OpenLink, id ? place : placeOfSlide(presentation, i), i ? ToSlide : ToFirstSlide };
    }
    return {};
}
