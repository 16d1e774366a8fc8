/*
 * Answers which slide a link leads to and how that place is written for people. slideOfPlace turns
 * the jump of a LinkValue into a slide, by way of slideOfAction or the first slide of a custom
 * show. slideCaption builds the caption of a slide from the string of placeOfSlide. The two
 * address functions get the link folder from the presentation's drawing data through placesOf, and
 * hand the address back unchanged when there is no folder.
 */
#include "vyn/ui/dialogs/insert/places.h"

#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/slide_actions.h"

#include <QFileInfo>

using zbase::tv_stdptr;

// The string from placeOfSlide is cut at its commas: field 1 is the number, and all from field 2
// on is the title, so commas in titles survive. "257,3,Plans, part 2" gives "3. Plans, part 2", or
// "(3)Plans, part 2" when hidden.
QString slideCaption(IPresentation *presentation, int index, const char *gap)
{
    ISlide *slide = presentation->slides()->item(index);
    const QString place = placeOfSlide(presentation, index), number = place.section(',', 1, 1), title = place.section(',', 2);
    return slide && slide->isHidden() ? '(' + number + ')' + title : number + '.' + QLatin1String(gap) + title;
}

ISlide *slideOfPlace(IPresentation *presentation, const LinkValue &value)
{
    // Next and previous count from the selected slide, or from the first one when no slide is
    // selected.
    ISlide *from = dynamic_cast<ISlide *>(selection::slide().get());
    if (!from)
        from = presentation->slides()->item(0);
    // An address means a target outside the slides, so no slide answers to it.
    if (!from || !value.address.isEmpty())
        return nullptr;
    switch (value.jump) {
    case LinkValue::ToAddress: return slideOfAction(from, value.place);
    case LinkValue::ToFirstSlide: return slideOfAction(from, QStringLiteral("-1,-1,FIRST"));
    case LinkValue::ToLastSlide: return slideOfAction(from, QStringLiteral("-1,-1,LAST"));
    case LinkValue::ToNextSlide: return slideOfAction(from, QStringLiteral("-1,-1,NEXT"));
    case LinkValue::ToPreviousSlide: return slideOfAction(from, QStringLiteral("-1,-1,PREV"));
    default: break;
    }
    tv_stdptr<INamedSlideShow> show;
    tv_stdptr<ISlide> first;
    int id = 0;
    // Each step needs the one before it. If the show isn't found or has no first slide, the result
    // stays null.
    const auto shows = value.jump == LinkValue::ToShow ? customShowsOf(presentation) : nullptr;
    if (shows && SUCCEEDED(shows->FindByName(wstr(value.show), show.put())) && show && SUCCEEDED(show->GetSlideId(0, &id)))
        presentation->slides()->getById(id, first.put());
    return first.get(); // the presentation keeps it
}

static const drawing::LinkFolder *placesOf(IPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

QString shownAddress(IPresentation *presentation, const QString &address)
{
    const drawing::LinkFolder *places = isDrawnName(address) ? placesOf(presentation) : nullptr;
    return places ? meaningOfClick(address, *places) : address;
}

QString wordsForAddress(IPresentation *presentation, const QString &address)
{
    const drawing::LinkFolder *places = leadsOut(address) ? nullptr : placesOf(presentation);
    // "/home/plans/budget.xlsx" becomes "budget.xlsx" when the folder says that the address tells
    // a place.
    return places && places->tellsPlace(address) ? QFileInfo(address).fileName() : address;
}
