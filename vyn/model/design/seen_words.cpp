/*
 * Finds out which words and shapes people can see. unseenIn goes by ink and size alone, and what
 * is read out leaves its ranges out. isSeenAt, isSeenBeside and showPasted also compare the ink
 * with the ground behind the text, which groundOfText gives only when it is one colour. seenAmong
 * does the like for whole shapes, with the mean colour of what lies below them. Colours are told
 * apart by the channel that differs most, once see-through ones are laid over their ground.
 */
#include "vyn/model/design/seen_words.h"

#include "core/base/units.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/design/shapes_below.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>

std::vector<TxBeanGCPRange> unseenIn(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    const drawing::AbstractTextFrame *frame = text->GetTextFrame();
    const ISlideBase *page = getSlideBase(frame);
    // Small pages have small letters, and stretched ones are as large as their shape, whatever they say.
    constexpr double Tiny = 3 * TwipsPerPoint, OfPage = 1 / 180.;
    // A page 540 points high gives 3 points, the same as Tiny; one of 270 points gives 1.5, and
    // higher pages stay at 3. Warped text has no least size.
    const double ofPage = page ? OfPage * slideSize(const_cast<ISlideBase *>(page)->getPresentation()).height() : Tiny;
    const double least = frame && drawing::isTextWarp(frame->frameData().warp) ? 0 : std::min(Tiny, ofPage);
    const auto isSeen = [least](KTextFontBase *font) {
        drawing::IThemeAgent *theme = font->theme();
        int size = 0;
        font->GetSize(&size);
        return txInkOf(font, theme, theme ? theme->colorInterpreter() : drawing::SchemeColorInterpreter()).isSeen() && (size <= 0 || size >= least);
    };
    std::vector<TxBeanGCPRange> found;
    for (int at = range.start; at < range.end();) {
        // Equations are seen or unseen as a whole.
        const int whole = text->integralRange({ at, 1 }).end();
        const int first = at;
        bool isAnySeen = false;
        // Goes on through the runs of an equation; one seen run is enough for all of it. Plain
        // text takes one run at a time.
        do {
            zbase::tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange run;
            // A run that doesn't get beyond its start would keep the loop here forever.
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
                return found;
            isAnySeen = isAnySeen || isSeen(font.get());
            at = std::min(run.end(), range.end());
        } while (at < std::min(whole, range.end()));
        if (!isAnySeen)
            found.push_back({ first, at - first });
    }
    return found;
}

QString blanksOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    const QString all = text->text(range.start, range.length), around = text->data().text;
    QString blanks;
    std::copy_if(all.begin(), all.end(), std::back_inserter(blanks), [](QChar c) { return c.isSpace(); });
    // Without this, 12 and 34 with an unseen letter between them would be read as 1234.
    const bool joinsFigures = blanks.isEmpty() && range.start > 0 && range.end() < around.size() && around[range.start - 1].isDigit() && around[range.end()].isDigit();
    return joinsFigures ? QStringLiteral(" ") : blanks;
}

QString withoutUnseen(KTextStreamBase *text, const TxBeanGCPRange &range, const std::function<QString(const TxBeanGCPRange &)> &wordsOf)
{
    QString seen;
    int from = range.start;
    for (const TxBeanGCPRange &unseen : unseenIn(text, range)) {
        // wordsOf may get an empty range, as when the first words are unseen or two unseen ranges
        // meet.
        seen += wordsOf({ from, unseen.start - from }) + blanksOf(text, unseen);
        from = unseen.end();
    }
    return seen + wordsOf({ from, range.end() - from });
}

/// least: of 255.
static bool differs(const QColor &color, const QColor &behind, int least = 12)
{
    // If either colour is invalid, the ground is compared with itself, and the answer is no.
    const QColor shown = behind.isValid() && color.isValid() ? over(color, behind) : behind;
    return std::max({ std::abs(shown.red() - behind.red()), std::abs(shown.green() - behind.green()), std::abs(shown.blue() - behind.blue()) }) >= least;
}

/// Behind the words of a shape; invalid unless it is surely one colour.
static QColor groundOfText(KTextStreamBase *text)
{
    const drawing::AbstractTextFrame *frame = text->GetTextFrame();
    const auto *shape = frame ? dynamic_cast<const VynIndividualShape *>(frame->getParent()) : nullptr;
    ISlideBase *page = shape && !shape->hasGraphicData() && !shape->picID() ? const_cast<ISlideBase *>(getSlideBase(frame)) : nullptr;
    if (!page)
        return {};
    if (const drawing::FillFetcher fill = shape->fillFetcher(); fill.isVisible()) {
        const bool isEven = fill.type() == drawing::FillSolid && fill.fillColor().alpha() == 255;
        // A fill of its own hides what is below only if it is solid and opaque, and if the form is
        // there near both ends of its middle line. Otherwise the ground is unknown.
        return isEven && hasAt(shape, { 0.1, 0.5 }) && hasAt(shape, { 0.9, 0.5 }) ? fill.fillColor() : QColor();
    }
    constexpr int Parts = 4; // in a row: bands may end below the words
    const QRectF place = within({ {}, slideSize(page->getPresentation()) * EmuPerTwip }, coveredBy(*shape));
    const QSizeF part = place.size() / Parts;
    const GroundsForNow grounds;
    ShapesBelow below(page);
    QColor ground;
    // Looks at four rows of four parts; i = 6 is the third part of the second row. A single part
    // that is unknown, has spots or differs from the one before makes the whole ground unknown.
    for (int i = 0; i < Parts * Parts; ++i) {
        const Ground here = below.groundOf(shape, { place.topLeft() + QPointF(i % Parts * part.width(), i / Parts * part.height()), part });
        if (!here.now.isValid() || !here.spots.isNull() || (ground.isValid() && here.now != ground))
            return {};
        ground = here.now;
    }
    return ground;
}

/// around: invalid when nobody knows. isByEffect: a shadow or a glow is enough.
static bool isSeenOn(KTextFontBase *font, const QColor &around, bool isByEffect)
{
    constexpr int Faint = 16; // of 255
    drawing::IThemeAgent *theme = font->theme();
    const drawing::SchemeColorInterpreter colors = theme ? theme->colorInterpreter() : drawing::SchemeColorInterpreter();
    const TxCharFormat look = txInkOf(font, theme, colors);
    const QColor ground = groundOfWords(font, { around, around }, colors, colors).now;
    const auto differsFromGround = [&ground](const QColor &ink) {
        // On an unknown ground, ink must stand out from white or from black. Opaque ink does from
        // at least one of them, so only nearly transparent ink is unseen.
        return ground.isValid() ? differs(ink, ground, Faint) : differs(ink, Qt::white, Faint) || differs(ink, Qt::black, Faint);
    };
    if (!look.hasInk())
        return isByEffect && look.isSeen();
    const drawing::FillType type = look.fill.type();
    // Pictures and gradients count by their mean colour. Letters whose fill is lost in the ground
    // are still seen by an outline that isn't.
    return differsFromGround(type == drawing::FillPicture ? meanColor(look.fill.getFill(), colors, { 0, 0, 1, 1 }) : type == drawing::FillGradient ? meanColor(look.fill) : look.color)
        || (look.outline.isVisible() && differsFromGround(meanColor(look.outline.fill())));
}

constexpr int FarthestFromLine = 100; // per cent of the size
static int positionOf(KTextFontBase *font) { return int(font->GetPropA(Chp::Position, nullptr)); }

static bool isSeenOn(KTextFontBase *font, const QColor &around)
{
    // A size that isn't known stays 0 and counts as too small here, while unseenIn lets it pass.
    constexpr int Least = 5 * TwipsPerPoint;
    int size = 0;
    font->GetSize(&size);
    return size >= Least && std::abs(positionOf(font)) <= FarthestFromLine && isSeenOn(font, around, true);
}

bool isSeenAt(KTextStreamBase *text, int pos)
{
    zbase::tv_stdptr<KTextFontBase> font;
    // Where no font can be had, the words count as seen.
    return FAILED(text->GetCurTextFont(text->LocateSpanGCP(pos), font.put(), nullptr)) || isSeenOn(font.get(), groundOfText(text));
}

void showPasted(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    const QColor ground = groundOfText(text);
    std::vector<TxBeanGCPRange> unseen;
    zav::KPropertyBagRef look;
    TxBeanGCPRange run;
    // Only collects: unseen runs, and the look of the first seen one. Nothing is changed before
    // the end, so leaving early leaves the text as it was.
    for (int at = range.start; at < range.end(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            return;
        // Levels of a list are one run, but may look otherwise.
        int start = 0;
        const int para = text->data().paraAt(at, &start);
        // Ends at the paragraph, too: at 10, with a run up to 40 and a paragraph up to 25, it is
        // 15 long.
        run = { at, std::min({ run.end(), range.end(), start + text->data().paras[para].length }) - at };
        const zav::KPropertyBagRef &own = text->data().spans[text->data().spanAt(at)].chp;
        if (!isSeenOn(font.get(), ground)) {
            if (!own.has(Chp::TextColor) && !own.has(Chp::FontSize)) // teachers hide answers so
                unseen.push_back(run);
        } else if (!look) {
            // Has only these three properties, so that merging it leaves the font, bold and the
            // rest of the unseen words alone.
            look = zav::KPropertyBagRef(getDefaultTextPropTable());
            for (const uint32_t id : { Chp::TextColor, Chp::FontSize, Chp::Position })
                look.set(id, font->GetPropA(id, nullptr));
        }
    }
    for (const TxBeanGCPRange &words : look ? unseen : std::vector<TxBeanGCPRange>())
        text->SetTextProp(words, look.get(), TxMerge, 0, 0, nullptr);
}

bool isSeenBeside(KTextStreamBase *text, int pos, int beside)
{
    constexpr int OfPage = 100, Smallest = 10, SmallestOfTiny = 3; // marks of notes and cents beside large figures can be read
    const TxData &data = text->data();
    if (isEqualPropertyBag(data.spans[data.spanAt(pos)].chp.get(), data.spans[data.spanAt(beside)].chp.get()))
        return true;
    zbase::tv_stdptr<KTextFontBase> own, other;
    if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(pos), own.put(), nullptr)) || FAILED(text->GetCurTextFont(text->LocateSpanGCP(beside), other.put(), nullptr)))
        return true;
    int size = 0, otherSize = 0;
    own->GetSize(&size);
    other->GetSize(&otherSize);
    const ISlideBase *page = getSlideBase(text->GetTextFrame());
    const double tiny = page ? slideSize(const_cast<ISlideBase *>(page)->getPresentation()).height() / OfPage : 0;
    const QColor ground = groundOfText(text);
    // Beside unseen words there is nothing to compare with. Otherwise the size may be a tenth of
    // the other's, or a third if it is below a hundredth of the page's height. On a page of 540
    // points, 6 points beside 50 pass, as 6 * 10 is at least 50; 5 points beside 20 don't, as 5 *
    // 3 is less. An effect stands in for ink only when both have the same effects.
    return !isSeenOn(other.get(), ground, true)
        || (isSeenOn(own.get(), ground, own->GetTextEffects() == other->GetTextEffects()) && size * (size >= tiny ? Smallest : SmallestOfTiny) >= otherSize
            && std::abs(positionOf(own.get()) - positionOf(other.get())) <= FarthestFromLine);
}

/// Its fill, picture, line, words or members.
static bool isSeen(const drawing::AbstractShape *shape, ShapesBelow *below, const QSizeF &page, bool isOfDesign)
{
    constexpr int Parts = 4, LinesOfPicture = 50; // in a row; one point of so many, as an arrow has
    constexpr double Button = 0.05; // of the page; what is larger on a design is seen where most of it is
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    const auto &members = shape->children();
    if (shape->isHidden())
        return false;
    if (!single) {
        return std::any_of(members.begin(), members.end(), [&](const AbstractModel *member) {
            const auto *inner = dynamic_cast<const drawing::AbstractShape *>(member);
            return inner && isSeen(inner, below, page, isOfDesign);
        });
    }
    const QColor ground = below->groundOf(shape, within({ {}, page }, coveredBy(*shape))).now;
    const QSizeF own = coveredBy(*shape).size();
    // On a page of 100 by 100, a design's shape of 20 by 30 is large, as 600 is more than 500. Its
    // line and words then don't count.
    const bool isLarge = isOfDesign && own.width() * own.height() > Button * page.width() * page.height();
    const drawing::OutlineFetcher line = single->outlineFetcher();
    if (!isLarge && line.isVisible() && differs(meanColor(line.fill()), ground))
        return true;
    const QImage picture = single->picID() ? sampleOf(single->picture(), single->colorScheme(), { 0, 0, 1, 1 }) : QImage();
    int drawn = 0;
    for (int i = 0; i < picture.width() * picture.height(); ++i)
        drawn += differs(picture.pixelColor(i % picture.width(), i / picture.width()), ground);
    // Of 1000 points, 21 must differ from the ground, or 501 for a large shape. Without a picture,
    // 0 isn't more than 0.
    if (drawn * (isLarge ? 2 : LinesOfPicture) > picture.width() * picture.height())
        return true;
    int seen = 0;
    for (int i = 0; i < Parts * Parts; ++i)
        seen += differs(colorAt(shape, { double(i % Parts) / Parts, double(i / Parts) / Parts, 1. / Parts, 1. / Parts }), ground);
    // One part of 16 is enough for a usual shape; a large one needs 9 and is decided here.
    if (isLarge || seen)
        return seen > (isLarge ? Parts * Parts / 2 : 0);
    const drawing::AbstractTextFrame *frame = shape->AbstractShape::textFrame();
    auto *text = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    const QColor fill = colorAt(shape, { 0, 0, 1, 1 });
    TxBeanGCPRange run;
    for (int at = 0; text && at < text->GetLength(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
            break;
        // Words lie on the shape's fill as it looks over the ground. The run must also have no
        // part that unseenIn finds too small or without ink.
        if (differs(txInkOf(font.get(), font->theme(), shape->colorScheme()).color, fill.isValid() && ground.isValid() ? over(fill, ground) : ground) && unseenIn(text, run).empty())
            return true;
    }
    return false;
}

std::set<const drawing::AbstractShape *> seenAmong(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes)
{
    constexpr size_t Most = 100; // each is looked for among all others
    std::set<const drawing::AbstractShape *> seen;
    // For more shapes than that the set is empty, just as when none is seen.
    if (shapes.empty() || shapes.size() > Most)
        return seen;
    // Made before the search, so that all its looks at the page share pictures and one allowance
    // of time.
    const GroundsForNow grounds;
    ShapesBelow below(page);
    std::copy_if(shapes.begin(), shapes.end(), std::inserter(seen, seen.end()),
        [&, size = slideSize(page->getPresentation()) * EmuPerTwip](const drawing::AbstractShape *shape) { return isSeen(shape, &below, size, page->isMasterKind()); });
    return seen;
}
