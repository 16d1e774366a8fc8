#include "modules/pptreader/text.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/document/macros.h"

#include <QRegularExpression>

namespace ppt {

/// Links name a show in one way or another.
static int namedShow(const Deck &deck, const Link &link)
{
    // The four names are tried in this order until one is known, and -1 is left if none is. The
    // last is all that follows the second comma, so "0,0,Tour, short" gives "Tour, short" with its
    // own comma.
    int number = -1;
    for (const QString &name : { link.place, link.target, link.shown, link.place.section(QLatin1Char(','), 2) })
        number = number < 0 ? deck.namedShow(name) : number;
    return number;
}

/// "256,1,Title" begins with the slide's id. Others write "#Slide 2", in the language of whoever saved.
static QString linkedSlide(const Part &part, const Link &link, bool namesSlide)
{
    if (namesSlide)
        return part.all.slides.value(link.place.section(QLatin1Char(','), 0, 0).toUInt());
    static const QRegularExpression numbered(QStringLiteral("^#\\w+ (\\d+)$"), QRegularExpression::UseUnicodePropertiesOption);
    // Without a match the captured text is empty and gives 0, which the range below refuses.
    // "#Slide 2" gives 2 and so slidePart(1), as parts are counted from 0.
    const int number = numbered.match(link.target).captured(1).toInt();
    return number > 0 && number <= part.all.slides.size() ? slidePart(size_t(number - 1)) : QString();
}

void writeAction(Part &part, const Action &action)
{
    enum Kind { RunMacro = 1, RunProgram = 2, Jump = 3, Hyperlink = 4, ObjectVerb = 5, PlayMedium = 6, NamedShow = 7 };
    enum Flag { Highlights = 1, StopsSound = 2, ReturnsFromShow = 4 };
    enum Target { ToShow = 6, ToSlide = 7, ToPresentation = 9, ToFile = 10 };
    static constexpr const char *jumps[] = { "", "nextslide", "previousslide", "firstslide", "lastslide",
        "lastslideviewed", "endshow" };
    // The cursor moves on with every read, so these fields must be read in just this order, also
    // where a value is used much later.
    Cursor c = action.info.find(RtInteractiveInfoAtom).cursor();
    QString soundName;
    const QString sound = part.relateSound(c.u32(), &soundName);
    const Link link = part.deck.hyperlinkById(c.u32());
    const int kind = c.u8();
    const int objectVerb = c.u8(), jump = c.u8(), flags = c.u8(), target = c.u8();
    QString mark;
    for (int i = 0; i < 3; ++i)
        mark += QLatin1Char(char(c.u8()));
    // The mark has three bytes. Shorter ones are filled up with zeros, which go here.
    mark.remove(QChar());
    constexpr int MacroName = 2;
    const QString run = action.info.find(RtString, MacroName).string();

    const QString slide = kind == Hyperlink ? linkedSlide(part, link, target == ToSlide) : QString();
    QString id, verb;
    if (kind == Jump && jump > 0 && jump < int(std::size(jumps))) {
        verb = QLatin1String("ppaction://hlinkshowjump?jump=") + QLatin1String(jumps[jump]);
    } else if (kind == Hyperlink && target < 4) {
        // These targets count from 0, while the list has an empty entry in front: 0 is "nextslide"
        // and 3 is "lastslide".
        verb = QLatin1String("ppaction://hlinkshowjump?jump=") + QLatin1String(jumps[target + 1]);
    } else if (kind == Hyperlink && (target == ToSlide || !slide.isEmpty())) {
        // A slide that isn't there ends the action before anything is written, its sound included.
        if (slide.isEmpty())
            return;
        id = part.relate("slide", slide);
        verb = QStringLiteral("ppaction://hlinksldjump");
    } else if (const int show = kind == NamedShow || (kind == Hyperlink && target == ToShow) ? namedShow(part.deck, link) : -1; show >= 0) {
        // A show that isn't found leaves -1, so the chain goes on with the cases below.
        verb = QStringLiteral("ppaction://customshow?id=%1&return=%2").arg(show).arg(flags & ReturnsFromShow ? "true" : "false");
    } else if (kind == RunMacro && !run.isEmpty()) {
        verb = actionOfMacro(run);
    } else if (kind == RunProgram && !(run + link.target).isEmpty()) {
        id = part.relate("hyperlink", addressOf(run.isEmpty() ? link.target : run), true);
        verb = QStringLiteral("ppaction://program");
    } else if (kind == ObjectVerb) {
        verb = QStringLiteral("ppaction://ole?verb=%1").arg(objectVerb);
    } else if (kind == PlayMedium) {
        verb = QStringLiteral("ppaction://media");
    } else if (kind == Hyperlink && !link.target.isEmpty()) {
        // The place becomes the part after "#", unless the address has one already.
        const bool hasPlace = !link.place.isEmpty() && target != ToPresentation && !link.target.contains(QLatin1Char('#'));
        id = part.relate("hyperlink", addressOf(link.target) + (hasPlace ? QLatin1Char('#') + link.place : QString()), true);
        // "256,3,Title": its id, its number and its title.
        if (target == ToPresentation)
            verb = QStringLiteral("ppaction://hlinkpres?slideindex=%1&slidetitle=%2")
                       .arg(qMax(1, link.place.section(QLatin1Char(','), 1, 1).toInt())).arg(link.place.section(QLatin1Char(','), 2));
        else if (target == ToFile)
            verb = QStringLiteral("ppaction://hlinkfile");
    } else if (!sound.isEmpty() || flags & (Highlights | StopsSound)) {
        // Nothing to go to, but a sound or a switch still needs an element to stand on.
        verb = QStringLiteral("ppaction://noaction");
    } else {
        return;
    }
    const char *const hover = action.ofShape ? "a:hlinkHover" : "a:hlinkMouseOver";
    // The id stays empty for actions that need no relation. All attributes must come before the
    // sound and the extension, which are children.
    part.w.start(action.onHover ? hover : "a:hlinkClick").attribute("r:id", id);
    if (!verb.isEmpty())
        part.w.attribute("action", verb);
    if (isGuestMark(mark))
        part.w.attribute("tgtFrame", mark);
    if (!link.tip.isEmpty())
        part.w.attribute("tooltip", link.tip);
    if (flags & Highlights)
        part.w.attribute("highlightClick", true);
    if (flags & StopsSound)
        part.w.attribute("endSnd", true);
    if (!sound.isEmpty())
        part.w.empty("a:snd").attribute("r:embed", sound).attribute("name", soundName);
    if (!action.ofShape && part.deck.isFromLibreOffice()) {
        part.w.start("a:extLst").start("a:ext").attribute("uri", pptxrw::kLinkColorExtension);
        part.w.empty("ahyp:hlinkClr").attribute("xmlns:ahyp", pptxrw::kLinkColorSpace).attribute("val", "tx");
        part.w.end();
        part.w.end();
    }
    part.w.end();
}

}
