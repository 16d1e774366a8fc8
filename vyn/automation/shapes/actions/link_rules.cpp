/*
 * Reads the texts of links: an address is completed and given a kind, a jump is turned into an
 * action with the place to store. Addresses have to be completed before they are classified, since
 * the added scheme makes them web links. Jumps to slides depend on the current order and titles of
 * the presentation.
 */
#include "vyn/automation/shapes/actions/link_rules.h"

#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"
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

JumpTarget classifyJumpTarget(IPresentation *presentation, const QString &place)
{
    // The prefix may be missing: "NEXT" and "-1,-1,NEXT" both give the place "-1,-1,NEXT".
    static const QLatin1String relative("-1,-1,");
    const QString word = place.startsWith(relative) ? place.mid(relative.size()) : place;
    constexpr std::pair<const char *, ShowAction> jumps[] = { { "FIRST", FirstSlide }, { "LAST", LastSlide },
        { "PREV", PreviousSlide }, { "NEXT", NextSlide } };
    for (const auto &[name, action] : jumps) {
        if (word == QLatin1String(name))
            return { action, relative + word };
    }
    // A told slide number wins over a position, and a position over a title. With nothing told,
    // "3" finds the slide at index 2, and a title such as "2024" can't be found by its words.
    const int told = numberOfPlace(place), position = place.toInt();
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        if (told ? numberOf(slide) == told : position ? i + 1 == position : getSlideTitleText(slide) == place.simplified())
            return { OpenLink, told ? place : placeOfSlide(presentation, i), i ? ToSlide : ToFirstSlide };
    }
    return {};
}
