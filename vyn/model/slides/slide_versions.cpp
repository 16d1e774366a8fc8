/*
 * Keeps links and custom shows pointing at the right slides when slides are deleted, copied
 * between presentations or replaced by newer versions. A link to a slide that isn't here waits:
 * its text holds a reserved number and a mark, by which the slide is recognized when it comes.
 * placeHere and deleteSlide write such texts, and takeAwaitedNumber finds the number for a coming
 * slide. noteNewerVersions remembers which copy replaces which older slide, and deleteSlide later
 * sends links and shows there. The reserved numbers and the versions are kept in static tables by
 * the presentation's identity, not in the document.
 */
#include "vyn/model/slides/slide_versions.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/text/words.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"

#include <QCryptographicHash>
#include <QHash>
#include <QSet>
#include <QUrl>

#include <algorithm>
#include <functional>

using drawing::AbstractShape;
using zbase::tv_stdptr;

// A place without a leading number gives 0, which callers take as no slide: "256,3,Title" gives
// 256.
static int numberIn(const QString &place) { return place.leftRef(place.indexOf(QLatin1Char(','))).toInt(); } // of all links, again and again

// "900,0,5,abc" waits, while "256,0,", which placeHere writes for a slide that is here, has just
// two commas and doesn't.
static bool isWaiting(const QString &place) { return place.section(QLatin1Char(','), 1, 1) == QLatin1String("0") && place.count(QLatin1Char(',')) > 2; }

static QString waitingPlace(int number, const SlideMark &slide)
{
    // First the number that the link holds here, then the slide's number where it came from, then
    // its mark. The mark goes last because it is read up to the end, commas included.
    return QStringLiteral("%1,0,%2,").arg(number).arg(slide.number) + slide.mark;
}

/// Those to slides of the presentation itself. start: of the places that matter. Each slide that goes asks all links there are.
static void visitSlideLinks(IPresentation *presentation, const std::function<void(IKHyperlink *, const QString &place)> &visit, const QString &start = {})
{
    tv_stdptr<IKHyperlinkMgr> links;
    presentation->hyperlinkManager(links.put());
    for (int i = 0; links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const WCHAR *text = link->GetSubAddress();
        // Compared before the text is converted, to pass over the other links cheaply. It is only
        // a prefix: "12" lets "123,0," through as well, so the visitor has to compare the number
        // itself.
        if (wcsncmp(text, wstr(start), size_t(start.size())))
            continue;
        const QString place = toQString(text);
        if (const WCHAR *address = link->GetAddress(); numberIn(place) > 0 && (!address || !*address))
            visit(link.get(), place);
    }
}

/// A fingerprint of all its words, and of the names of diagrams and pictures; empty when nothing lies on it.
static QString markOfContent(ISlide *slide)
{
    QString content;
    for (AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *) { return true; })) {
        const VynIndividualShape *placeholder = asPlaceholder(shape);
        // Headers and footers are left out, so a new date or footer text doesn't change the mark.
        // Shapes without a name of their own count by their English one, which doesn't depend on
        // the language of the program.
        if (!placeholder || !isHeaderFooterType(placeholder->placeholderType()))
            content += (shape->hasCustomName() ? shape->nameValue() : shape->getEnglishName()) + QLatin1Char('\t') + shapeText(shape) + QLatin1Char('\n');
    }
    return content.isEmpty() ? content : QString::fromLatin1(QCryptographicHash::hash(content.toUtf8(), QCryptographicHash::Md5).toHex());
}

// The marks that markForLinks uses on this thread; null while no KeptSlideMarks exists.
static thread_local KeptSlideMarks::Marks *s_kept = nullptr;

KeptSlideMarks::KeptSlideMarks()
    : KeptSlideMarks(&m_marks)
{
}

KeptSlideMarks::KeptSlideMarks(Marks *known)
    : m_outer(std::exchange(s_kept, known))
{
}

// Brings back the outer one, so these objects can be nested but must end in reverse order, on the
// thread where they began.
KeptSlideMarks::~KeptSlideMarks() { s_kept = m_outer; }

/// Several slides may have one title: then their contents tell them apart.
static QString findMarkForLinks(ISlide *slide)
{
    const QString usual = markOfSlide(slide), content = markOfContent(slide);
    const std::vector<ISlide *> all = slidesOf(slide->getPresentation());
    // A title that another slide has too must not be part of the mark, or isMeant would accept
    // that other slide as well.
    const bool isOnlyOne = std::none_of(all.begin(), all.end(), [&](ISlide *other) { return other != slide && markOfSlide(other) == usual; });
    return content.isEmpty() ? usual : isOnlyOne ? usual + QLatin1Char('-') + content : content;
}

static QString markForLinks(ISlide *slide)
{
    if (!s_kept)
        return findMarkForLinks(slide);
    // Kept by the slide's address and not worked out again: changes to a slide aren't seen until
    // the KeptSlideMarks ends.
    const auto known = s_kept->constFind(slide);
    return known != s_kept->constEnd() ? *known : *s_kept->insert(slide, findMarkForLinks(slide));
}

static const QString kGuest = QStringLiteral("guest");
/// Among the tags of slides, which stay with them in files.
static const QString kGuestTag = QStringLiteral("GUESTMARK");

SlideMark markOfGuest(const QString &origin, int number)
{
    // The same origin and number give the same mark again as long as the secret stays, so a link
    // and a copy made at different times still meet.
    const QByteArray slide = (ownSecret() + QLatin1Char(' ') + origin + QLatin1Char(' ') + QString::number(number)).toUtf8();
    return { number, kGuest + QString::fromLatin1(QCryptographicHash::hash(slide, QCryptographicHash::Sha256).toHex()) };
}

/// Which numbers links wait with: files may have thousands.
struct Awaited {
    QHash<QString, int> numbers; ///< by what is known of the slide
    QHash<QString, int> copies; ///< of people's own slides, by markOfCopy: those that are here, and those that links wait for
    int free = int(SlideNumberMask); ///< far from those of slides
};

static Awaited &awaitedIn(IPresentation *presentation)
{
    static QHash<QString, Awaited> all;
    // Made at the first question and kept until the program ends.
    return all[static_cast<KPresentation *>(presentation)->identity()];
}

SlideMark markOfCopy(IPresentation *source, IPresentation *target, int number)
{
    const auto *there = static_cast<KPresentation *>(source);
    return markOfGuest(isFromStrangers(source, target) ? there->origin() : there->identity(), number);
}

void setCopied(ISlide *copy, const SlideMark &there, bool isOfStrangers)
{
    // People's own copies are remembered in memory by number; those of strangers carry the mark as
    // a tag on the slide.
    tv_stdptr<IKTags> tags;
    if (!isOfStrangers)
        awaitedIn(copy->getPresentation()).copies.insert(there.mark, numberOf(copy));
    else if (SUCCEEDED(copy->getTags(tags.put(), true)))
        tags->setValue(kGuestTag, there.mark);
}

/// Either way.
static bool isMeant(ISlide *slide, const QString &mark)
{
    tv_stdptr<IKTags> tags;
    if (slide && mark.startsWith(kGuest))
        return !slide->isHidden() && SUCCEEDED(slide->getTags(tags.put(), false)) && tags->value(kGuestTag) == mark; // hidden, it may hold people's own by now
    constexpr int Most = 2; // as many as a slide has: who tries more guesses
    // Empty parts are dropped, so a slide with nothing on it, whose content mark is empty, can't
    // match by that. Of a mark with title and content one part is enough: a slide with a new title
    // is still found by its content, unless it changed too.
    const QStringList marks = mark.split(QLatin1Char('-'), Qt::SkipEmptyParts);
    // What people hide is only found by who knows all of it.
    return slide && !marks.isEmpty() && marks.size() <= Most && (marks.contains(markOfContent(slide)) || (!slide->isHidden() && marks.contains(markOfSlide(slide))));
}

SlideMark markOfPlace(IPresentation *presentation, const QString &place)
{
    // A slide that is here gets its mark as it is now. Otherwise a waiting text tells what it was
    // written with: "900,0,5,abc" gives number 5 and mark "abc". Anything else gives an empty
    // mark.
    if (ISlide *slide = slideOfNumber(presentation, numberIn(place)))
        return { numberIn(place), markForLinks(slide), markOfGuest(static_cast<KPresentation *>(presentation)->identity(), numberIn(place)).mark };
    return isWaiting(place) ? SlideMark { place.section(QLatin1Char(','), 2, 2).toInt(), place.section(QLatin1Char(','), 3) } : SlideMark();
}

static const QLatin1String kAwaitedSlide("slide:");

QString awaitedAddress(const SlideMark &slide)
{
    // The mark is encoded, so it can hold any characters within an address. The same text is the
    // key in Awaited::numbers.
    return kAwaitedSlide + QString::number(slide.number) + QLatin1Char(',') + QString::fromLatin1(QUrl::toPercentEncoding(slide.mark));
}

SlideMark markOfAddress(const QString &address)
{
    // Other addresses give number 0 and an empty mark, for which placeHere returns nothing.
    const QString slide = address.startsWith(kAwaitedSlide) ? address.mid(kAwaitedSlide.size()) : QString();
    return { slide.section(QLatin1Char(','), 0, 0).toInt(), QUrl::fromPercentEncoding(slide.section(QLatin1Char(','), 1).toLatin1()) };
}

static std::vector<ISlide *> slidesLike(IPresentation *presentation, const QString &mark)
{
    std::vector<ISlide *> slides = mark.isEmpty() ? std::vector<ISlide *>() : slidesOf(presentation);
    slides.erase(std::remove_if(slides.begin(), slides.end(), [&](ISlide *slide) { return !isMeant(slide, mark); }), slides.end());
    return slides;
}

int slideHere(IPresentation *presentation, const SlideMark &slide)
{
    // From the surest to the vaguest: a known copy, then the slide with the same number if the
    // mark fits, then a search through all slides. 0 means that none was found.
    if (const int copy = awaitedIn(presentation).copies.value(slide.copied); slideOfNumber(presentation, copy))
        return copy;
    if (slide.mark.isEmpty() || isMeant(slideOfNumber(presentation, slide.number), slide.mark))
        return slide.mark.isEmpty() ? 0 : slide.number;
    const std::vector<ISlide *> like = slidesLike(presentation, slide.mark);
    const bool isGuest = slide.mark.startsWith(kGuest); // its duplicates are, too
    // When several slides fit equally well, none is chosen, except among guests, where the first
    // one will do.
    return like.size() == 1 || (isGuest && !like.empty()) ? numberOf(like.front()) : 0;
}

QString placeHere(IPresentation *presentation, const SlideMark &slide)
{
    if (slide.mark.isEmpty())
        return {};
    if (const int here = slideHere(presentation, slide))
        return QString::number(here) + QLatin1String(",0,");
    Awaited &awaited = awaitedIn(presentation);
    // The same slide gets the same number again, so all links to it wait together. A new number is
    // taken when there is none yet, or when some other slide has got it in the meantime; they
    // count down from the highest.
    int &number = awaited.numbers[awaitedAddress(slide)];
    if (!number || slideOfNumber(presentation, number))
        number = awaited.free--;
    if (!slide.copied.isEmpty())
        awaited.copies.insert(slide.copied, number);
    return waitingPlace(number, slide);
}

void takeAwaitedNumber(IPresentation *presentation, ISlide *coming, const SlideMark &guest, const QList<int> &taken)
{
    int id = 0;
    const int copied = awaitedIn(presentation).copies.value(guest.mark);
    visitSlideLinks(presentation, [&](IKHyperlink *, const QString &place) {
        // The list of taken ones holds whole ids, so the number is made into one before it is
        // looked up.
        const int wanted = makeSlideId(CategorySlide, uint32_t(numberIn(place)));
        if (id || !isWaiting(place) || slideOfNumber(presentation, numberIn(place)) || taken.contains(wanted))
            return;
        const QString mark = markOfPlace(presentation, place).mark;
        // A copy that isn't known gives 0, which can't match, since visited links have numbers
        // above 0. The first link that fits decides.
        if (numberIn(place) == copied || mark == guest.mark || isMeant(coming, mark))
            id = wanted;
    });
    auto *own = id ? dynamic_cast<KPresentation *>(presentation) : nullptr;
    // The coming slide is to take the number that the links hold already, so their texts aren't
    // changed here. This has to happen before it gets another id.
    if (own)
        own->getSlideIdManager()->reuse(id);
}

void forgetAwaited(IPresentation *presentation)
{
    visitSlideLinks(presentation, [&](IKHyperlink *link, const QString &place) {
        // Meant for links that still lead nowhere, whether they wait with a mark or just hold the
        // number of a slide that is gone.
        if (!slideOfNumber(presentation, numberIn(place)))
            link->SetSubAddress(u"");
    });
}

// --- Newer versions

/// By the presentation's identity and their older ones' numbers.
static QHash<std::pair<QString, int>, int> &newerVersions()
{
    static QHash<std::pair<QString, int>, int> versions;
    return versions;
}

static std::pair<QString, int> keyOf(ISlide *slide)
{
    const auto *presentation = dynamic_cast<KPresentation *>(slide->getPresentation());
    return { presentation ? presentation->identity() : QString(), numberOf(slide) };
}

static ISlide *newerVersionOf(ISlide *slide)
{
    // Goes one step only. Without an entry, or when the newer slide has been deleted since, there
    // is no newer version, and the older one counts as free again.
    return slideOfNumber(slide->getPresentation(), newerVersions().value(keyOf(slide)));
}

static QSet<QString> contentOf(ISlide *slide)
{
    QSet<QString> content;
    for (AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *) { return true; }))
        content << shape->nameValue() << shapeText(shape);
    return content;
}

/// Many slides of strangers are called "Overview", too: the newer version has half of the other words still.
static bool hasSimilarWords(ISlide *older, ISlide *newer)
{
    const auto bodyWordsOf = [](ISlide *slide) {
        QSet<QString> words;
        const QString title = getSlideTitleText(slide);
        for (AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *) { return true; })) {
            const QString text = shapeText(shape);
            const QStringList all = text.simplified() == title.simplified() ? QStringList() : wordsOf(text.toCaseFolded());
            for (const QString &word : all)
                words.insert(word);
        }
        return words;
    };
    const QSet<QString> own = bodyWordsOf(older);
    // Only the older slide's words are counted, so the newer one may add as many as it likes. Of 5
    // words, 3 must remain (6 >= 5), as 2 are too few (4 < 5). An older slide without other words
    // passes.
    return 2 * QSet<QString>(own).intersect(bodyWordsOf(newer)).size() >= own.size();
}

/// What shapes say at their places, as a whole or word by word.
enum class Parts { Texts, Words };

static QSet<QString> partsOf(ISlide *slide, Parts kind)
{
    QSet<QString> parts;
    for (AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *) { return true; })) {
        const QPointF center = drawing::placeOf(*shape).center() / EmuPerPoint; // files round it
        const QString place = QStringLiteral("%1 %2 ").arg(qRound(center.x())).arg(qRound(center.y())), text = shapeText(shape);
        // A shape without text still leaves its place, as a part that ends with a space; keepsHalf
        // tells blank slides by that. A shape around 100.4, 50.6 that says "Hello" gives "100 51
        // Hello".
        for (const QString &part : kind == Parts::Texts || text.isEmpty() ? QStringList(text) : wordsOf(text.toCaseFolded()))
            parts << place + part;
    }
    return parts;
}

/// Half of what no other slide has is as it was. Refrains have nothing of their own: those that are like the older one don't count, unless
/// they are blank, as strangers' slides are, too.
static bool keepsHalf(ISlide *older, ISlide *newer, Parts kind)
{
    const QSet<QString> all = partsOf(older, kind);
    const bool hasWords = std::any_of(all.begin(), all.end(), [](const QString &part) { return !part.endsWith(QLatin1Char(' ')); });
    // Both sets shrink together by what other slides have. If 2 of the older slide's 6 parts are
    // on others too, 4 are its own, and 2 of them must be kept.
    QSet<QString> own = all, kept = QSet<QString>(all).intersect(partsOf(newer, kind));
    for (ISlide *other : slidesOf(older->getPresentation())) {
        if (kept.isEmpty())
            return false; // soon known of strangers' slides
        // The newer one must not be subtracted, or nothing would ever count as kept.
        if (other == older || other == newer)
            continue;
        const QSet<QString> parts = partsOf(other, kind);
        if (hasWords && parts == all)
            continue;
        own.subtract(parts);
        kept.subtract(parts);
    }
    // Without the first test, a slide with nothing of its own would pass as 0 of 0.
    return !kept.isEmpty() && 2 * kept.size() >= own.size();
}

/// Titles change, too: the slide with the same number, when enough of it is as it was.
static ISlide *retitled(ISlide *slide, int numberInSource)
{
    ISlide *older = slideOfNumber(slide->getPresentation(), numberInSource);
    const bool isFree = older && older != slide && !newerVersionOf(older);
    // Whole texts first, then single words, which still match where a text was only partly
    // rewritten.
    return isFree && (keepsHalf(older, slide, Parts::Texts) || keepsHalf(older, slide, Parts::Words)) ? older : nullptr;
}

void noteNewerVersions(IPresentation *presentation, const QHash<int, int> &copies)
{
    QList<int> numbers = copies.values();
    // The hash has no order of its own. Sorting makes the outcome repeatable, as a copy that comes
    // first takes its older slide away from the later ones.
    std::sort(numbers.begin(), numbers.end());
    struct Marked {
        ISlide *slide;
        QString usual, content;
    };
    std::vector<Marked> all; // finding out takes its time, and each is held against thousands
    for (ISlide *slide : numbers.isEmpty() ? std::vector<ISlide *>() : slidesOf(presentation))
        all.push_back({ slide, markOfSlide(slide), markOfContent(slide) });
    for (const int number : qAsConst(numbers)) {
        ISlide *slide = slideOfNumber(presentation, number), *older = nullptr;
        const QStringList marks = markOfSlide(slide).split(QLatin1Char('-'), Qt::SkipEmptyParts);
        const QSet<QString> content = contentOf(slide);
        // The hash leads from numbers in the source to numbers here, so this looks up the way
        // back.
        const int numberInSource = copies.key(number);
        int most = -1;
        for (const auto &[other, usual, ownContent] : all) {
            if (!marks.contains(usual) && !marks.contains(ownContent))
                continue;
            // Slides that came along now, and those that have a newer version already, get -1 and
            // can't win. Even 0 in common beats the start value; the words are checked below.
            const int common = numbers.contains(numberOf(other)) || newerVersionOf(other) ? -1 : contentOf(other).intersect(content).size();
            // Refrains are alike; their numbers tell them apart.
            if (common > most || (common >= 0 && common == most && numberOf(other) == numberInSource)) {
                older = other;
                most = common;
            }
        }
        // Only the best candidate is tested. If it fails, the next best isn't tried, but the slide
        // with the source's number is.
        if (older && !hasSimilarWords(older, slide))
            older = nullptr;
        if (!older)
            older = retitled(slide, numberInSource);
        if (older)
            newerVersions().insert(keyOf(older), number);
    }
}

HRESULT deleteSlide(ISlide *slide, bool isCut)
{
    IPresentation *presentation = slide->getPresentation();
    const int number = numberOf(slide);
    std::vector<std::pair<tv_stdptr<IKHyperlink>, QString>> links;
    // Links and shows are gathered before anything changes, because what is written into them
    // depends on whether there are any.
    visitSlideLinks(presentation, [&](IKHyperlink *link, const QString &place) {
        if (numberIn(place) == number)
            links.emplace_back(link, place);
    }, QString::number(number));
    std::vector<std::pair<tv_stdptr<INamedSlideShow>, int>> shows;
    const auto all = customShowsOf(presentation);
    int count = 0, slides = 0, id = 0;
    if (all)
        all->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        all->GetItem(i, show.put());
        show->GetCount(&slides);
        for (int n = 0; n < slides; ++n) {
            if (SUCCEEDED(show->GetSlideId(n, &id)) && (id & int(SlideNumberMask)) == number)
                shows.emplace_back(show, n);
        }
    }
    // A cut slide isn't replaced by its newer version: its links wait for the slide itself.
    ISlide *newer = isCut || (links.empty() && shows.empty()) ? nullptr : newerVersionOf(slide);
    const QStringList showNames = customShowNames(presentation); // their links name them behind their first slide
    // The mark has to be taken while the slide is still here. It is only worked out when links are
    // to wait, since that looks at the other slides too.
    const SlideMark own = newer || links.empty() ? SlideMark() : SlideMark { number, markForLinks(slide) };
    const QString waiting = waitingPlace(number, own);
    // The links keep the slide's old number while they wait, and placeHere will give the same one
    // for it. Slide 12 with mark "abc" leaves "12,0,12,abc".
    if (!own.mark.isEmpty())
        awaitedIn(presentation).numbers[awaitedAddress(own)] = number;
    for (const auto &[link, place] : links) {
        // A link to a show keeps its text when there is no newer slide, as a waiting text would
        // overwrite the show's name. With one, only the number in front changes: "12,3,Title"
        // becomes "40,3,Title".
        const bool isOfShow = showNames.contains(place.section(QLatin1Char(','), 2));
        if (newer)
            link->SetSubAddress(wstr(QString::number(numberOf(newer)) + place.midRef(place.indexOf(QLatin1Char(',')))));
        else if (!isOfShow)
            link->SetSubAddress(wstr(waiting));
    }
    for (const auto &[show, index] : shows) {
        // The newer slide takes the same position, so the order and length of the show stay.
        if (newer)
            show->SetSlideId(idOf(newer), index);
    }
    return presentation->slides()->remove(slide);
}
