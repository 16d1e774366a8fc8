#include "modules/pptreader/text.h"

#include <QUrl>

namespace ppt {

static QString address(const QString &target)
{
    return QString::fromLatin1(QUrl(target).toEncoded());
}

void writeAction(Part &part, const Action &action)
{
    enum Kind { RunProgram = 2, Jump = 3, Hyperlink = 4 };
    enum Target { ToSlide = 7, ToPresentation = 9, ToFile = 10 };
    static constexpr const char *jumps[] = { "", "nextslide", "previousslide", "firstslide", "lastslide",
        "lastslideviewed", "endshow" };
    Cursor c = action.info.find(RtInteractiveInfoAtom).cursor();
    c.skip(4);
    const Link link = part.deck.link(c.u32());
    const int kind = c.u8();
    c.skip(1);
    const int jump = c.u8();
    c.skip(1);
    const int target = c.u8();

    QString id, verb;
    if (kind == Jump && jump > 0 && jump < int(std::size(jumps))) {
        verb = QLatin1String("ppaction://hlinkshowjump?jump=") + QLatin1String(jumps[jump]);
    } else if (kind == Hyperlink && target < 4) {
        verb = QLatin1String("ppaction://hlinkshowjump?jump=") + QLatin1String(jumps[target + 1]);
    } else if (kind == Hyperlink && target == ToSlide) {
        // "256,1,Title": the id of the slide comes first.
        const QString slide = part.all.slides.value(link.place.section(QLatin1Char(','), 0, 0).toUInt());
        if (slide.isEmpty())
            return;
        id = part.relate("slide", slide);
        verb = QStringLiteral("ppaction://hlinksldjump");
    } else if ((kind == Hyperlink || kind == RunProgram) && !link.target.isEmpty()) {
        id = part.relate("hyperlink", address(link.target), true);
        if (kind == RunProgram)
            verb = QStringLiteral("ppaction://program");
        else if (target == ToPresentation)
            verb = QStringLiteral("ppaction://hlinkpres?slideindex=1&slidetitle=");
        else if (target == ToFile)
            verb = QStringLiteral("ppaction://hlinkfile");
    } else {
        return;
    }
    part.w.empty(action.onHover ? "a:hlinkMouseOver" : "a:hlinkClick").attribute("r:id", id);
    if (!verb.isEmpty())
        part.w.attribute("action", verb);
}

}
