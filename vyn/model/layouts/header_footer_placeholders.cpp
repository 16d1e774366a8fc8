/*
 * Hands texts and looks of header, footer, date and number placeholders from masters to layouts
 * and slides. Copying comes in two kinds: copyPlaceholderText() takes over the source's text with
 * its formats, while copyPlaceholderWords() puts the target's former look back on the new words,
 * with changedWords() telling which letter matches which. The functions that add, replace or align
 * placeholders build on these. FooterLooks works in two phases around a change of layout: its
 * constructor notes what differs from the old design, and follow() applies the new design and then
 * puts those differences back.
 */
#include "vyn/model/layouts/header_footer_placeholders.h"

#include "core/drawing/lent_color.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using drawing::AbstractShape;

bool isHeaderFooterPlaceholder(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    return placeholder && isHeaderFooterType(placeholder->placeholderType());
}

// The cast holds because the filter lets only placeholders pass. The list is the caller's own, so
// shapes can be removed from the slide while going through it.
static std::vector<VynIndividualShape *> headerFooterPlaceholders(ISlideBase *slide)
{
    std::vector<VynIndividualShape *> found;
    for (AbstractShape *shape : collectSlideShapes(slide, isHeaderFooterPlaceholder))
        found.push_back(static_cast<VynIndividualShape *>(shape));
    return found;
}

std::vector<VynIndividualShape *> GetHeadersFooters(IMasterBase *master)
{
    auto shapes = headerFooterPlaceholders(master);
    zbase::tv_stdptr<IHeaderFooter> settings;
    if (FAILED(master->getHeadersFooters(settings.put())))
        return {};
    const bool isLayout = master->canFollowMasterBackground();
    shapes.erase(std::remove_if(shapes.begin(), shapes.end(),
                     [&](const VynIndividualShape *shape) {
                         // On a layout the header and footer settings decide; on a master those
                         // with a text frame count, whatever the settings say.
                         return isLayout ? !isShown(settings.get(), shape->placeholderType()) : !shape->hasTextFrame();
                     }),
        shapes.end());
    return shapes;
}

// The source is checked first, so the target stays as it is when there is nothing to copy.
// Otherwise it gets a text frame and stream if it lacks them.
bool copyPlaceholderText(const VynIndividualShape *source, VynIndividualShape *target)
{
    const drawing::AbstractTextFrame *frame = source->textFrame();
    auto *from = dynamic_cast<KTextStreamBase *>(frame ? frame->textstream() : nullptr);
    if (!from)
        return false;
    auto *to = dynamic_cast<KTextStreamBase *>(target->makeTextFrame()->ensureTextStream());
    if (!to)
        return false;
    // The formats of its levels are its own, or inherited.
    zbase::tv_stdptr<IKTextStyles> levels;
    to->GetTextBoxStyles(levels.put());
    const HRESULT hr = from->CopyDataTo(to);
    to->SetTextBoxStyles(levels.get());
    return SUCCEEDED(hr);
}

// Counts equal letters from the front, then from the back. The second count stops at what the
// first left of the shorter text, so no letter counts twice. "2 / 20" and "2 / 30" share 4 in
// front and 1 at the back, which gives start 4, removed 1, added 1. From "aa" to "aaa" start is 2,
// nothing is left for the back, and 1 is added.
ChangedWords changedWords(const QString &before, const QString &after)
{
    const int shorter = std::min(before.size(), after.size());
    const int start = int(std::mismatch(before.begin(), before.begin() + shorter, after.begin()).first - before.begin());
    const int left = int(std::mismatch(before.rbegin(), before.rbegin() + shorter - start, after.rbegin()).first - before.rbegin());
    return { start, before.size() - start - left, after.size() - start - left };
}

int ChangedWords::likeness(int position) const
{
    if (position < start)
        return position;
    if (position >= start + added)
        return position - added + removed;
    // New letters look like the first one that they replace, or, when nothing was removed, like
    // the one before them. From "Page 1" to "Page 12" start is 6 and removed 0, so the "2" takes
    // the look of letter 5, the "1". At the very beginning it is letter 0.
    return removed ? start : std::max(0, start - 1);
}

namespace {

struct Run {
    TxBeanGCPRange range;
    zav::KPropertyBagRef format;
};

// Asks for run 0, 1, 2 and so on until there is none; the size of the list is the next number.
// Without a text the list is empty.
std::vector<Run> runsOf(KTextStreamBase *text)
{
    std::vector<Run> runs;
    for (Run run; text && SUCCEEDED(text->GetCurChpx(int(runs.size()), run.format.put(), &run.range)); run = {})
        runs.push_back(run);
    return runs;
}

}

bool copyPlaceholderWords(const VynIndividualShape *source, VynIndividualShape *target)
{
    const auto textOf = [target] { return dynamic_cast<KTextStreamBase *>(target->makeTextFrame()->ensureTextStream()); };
    // Looks and letters are read before the copy, which replaces both.
    const std::vector<Run> looks = runsOf(textOf());
    const QString before = textOf() ? textOf()->GetTextBuffer() : QString();
    if (!copyPlaceholderText(source, target))
        return false;

    KTextStreamBase *text = textOf();
    const ChangedWords changed = changedWords(before, text->GetTextBuffer());
    const zav::KPropertyBagRef plain(getDefaultTextPropTable());
    // The runs are in order, so the first that ends behind the matching old letter contains it.
    // Letters beyond the old text, or a target that had none, get the plain format.
    const auto lookAt = [&](int position) {
        const auto look = std::find_if(looks.begin(), looks.end(), [at = changed.likeness(position)](const Run &run) { return at < run.range.end(); });
        return look == looks.end() ? plain : look->format;
    };
    // The runs of the new text are listed before the first format is set, so the changes made in
    // the loop don't shift them.
    for (const Run &run : runsOf(text)) {
        // One run of the source may cover several old looks. It is cut where the format object
        // changes; the objects are compared, not their contents.
        for (int start = run.range.start, end = 0; start < run.range.end(); start = end) {
            zav::KPropertyBagRef format = lookAt(start);
            end = start + 1;
            while (end < run.range.end() && lookAt(end).get() == format.get())
                ++end;
            // These say what the letters are, not how they look, so they come from the source's
            // run. An old field kept here would turn plain letters into a field, and a new one
            // would be lost.
            for (const uint32_t id : { Chp::FieldId, Chp::FieldType, Chp::FieldFormat, Chp::Language, Chp::AltLanguage }) {
                format.remove(id);
                if (run.format.has(id))
                    format.set(id, run.format.value(id));
            }
            text->SetTextProp({ start, end - start }, format.get(), TxReplace, 0, 0, nullptr);
        }
    }
    return true;
}

// The same words to the eye but different texts mean that a field stands in one where the other
// has plain letters. The followers are compared with the same source, even where this page itself
// needed no change.
void alignFields(ISlideBase *page, ISlideBase *source)
{
    for (const PlaceholderType type : { PlaceholderHeader, PlaceholderFooter }) {
        VynIndividualShape *like = GetPlaceholderShape(source, type), *own = GetPlaceholderShape(page, type);
        if (like && own && seenWords(own) == seenWords(like) && shapeText(own) != shapeText(like))
            copyPlaceholderWords(like, own);
    }
    for (ISlideBase *follower : followingSlides(page))
        alignFields(follower, source);
}

// Keeps what the source's placeholder value says except for the index. When the source has no
// text, the target's stays as it is.
void copyPlaceholderWithIndex(const VynIndividualShape *source, VynIndividualShape *target, uint32_t index)
{
    Placeholder value;
    value.copyFrom(&source->placeholderValue());
    value.setIndex(index);
    target->setPlaceholderValue(value);
    copyPlaceholderText(source, target);
}

// A negative nextIndex keeps the index of each source. Starting from 10, the first two copies get
// 10 and 11, and a source that is skipped uses up no number.
static void addCopies(ISlideBase *page, const std::vector<VynIndividualShape *> &sources, int nextIndex)
{
    for (const VynIndividualShape *source : sources) {
        // Looks at the page as it is by now, so two sources of one kind give one copy.
        if (GetPlaceholderShape(page, source->placeholderType()))
            continue;
        VynIndividualShape *copy = page->getShapeTree()->createShapeForPlaceholder(0, -1);
        copyPlaceholderWithIndex(source, copy, nextIndex < 0 ? source->placeholderValue().index() : static_cast<uint32_t>(nextIndex++));
        if (page->getCategory() != CategoryNotesPage)
            keepNewWordsSeen(page, copy);
    }
}

void AddHeadersFooters(ISlideBase *page, const std::vector<VynIndividualShape *> &sources)
{
    addCopies(page, sources, -1);
}

void copyHeaderFooterDataToLayout(ISlideBase *layout, const std::vector<VynIndividualShape *> &sources)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(layout)) {
        // Matched by kind, not by index. A source without a text still keeps the layout's shape
        // from being removed.
        const auto source = std::find_if(sources.begin(), sources.end(),
            [shape](const VynIndividualShape *other) { return other->placeholderType() == shape->placeholderType(); });
        if (source != sources.end())
            copyPlaceholderText(*source, shape);
        else
            shape->getParent()->removeChild(shape);
    }
}

void followHeadersFooters(ISlideBase *layout)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(layout)) {
        const VynIndividualShape *source = GetPlaceholderShape(layout->getFollowedSlide(), shape->placeholderType());
        if (!source)
            continue;
        // Read before the shape is removed, and passed to the new one, so the layout's placeholder
        // keeps its number. Formats that the old shape had of its own go with it.
        const uint32_t index = shape->placeholderValue().index();
        layout->getShapeTree()->removeChild(shape);
        VynIndividualShape *copy = layout->getShapeTree()->createShapeForPlaceholder(0, -1);
        copyPlaceholderWithIndex(source, copy, index);
        keepNewWordsSeen(layout, copy);
    }
}

// Leaves out what isn't present as well, so merging the result changes only properties that the
// source really sets.
static zav::KPropertyBagRef without(const QList<uint32_t> &contents, const zav::KPropertyBagRef &formats)
{
    zav::KPropertyBagRef looks(formats->schema());
    formats->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
        if (state == zav::PropertyState::Present && !contents.contains(id))
            looks.set(id, value);
    });
    return looks;
}

// Null is allowed, as a placeholder may have nothing that it follows.
static KTextStreamBase *textOf(const VynIndividualShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    return dynamic_cast<KTextStreamBase *>(frame ? frame->textstream() : nullptr);
}

// A lent color counts as the own one behind it. Otherwise letters would seem to be colored by hand
// just because a color was lent to them.
static drawing::Color inkOf(KTextFontBase *font)
{
    const drawing::Color ink = font->GetTextFill().color();
    return drawing::isLent(ink) ? drawing::ownOf(ink) : ink;
}

/// What people see at once of letters and change by hand, where their design says otherwise.
static zav::KPropertyBagRef ownLook(KTextFontBase *letters, KTextFontBase *designed)
{
    zav::KPropertyBagRef own(getDefaultTextPropTable());
    for (const uint32_t id : { Chp::FontSize, Chp::Bold, Chp::Italic, Chp::Underline, Chp::Strike, Chp::Position, Chp::Capitals, Chp::Highlight, Chp::FontLatin }) {
        // Only differences are noted: letters of size 18 where the design says 12, and alike
        // otherwise, give a bag with nothing but the size. What is equal stays free to follow the
        // next design.
        if (letters->GetPropA(id, nullptr) != designed->GetPropA(id, nullptr))
            own.set(id, letters->GetPropA(id, nullptr));
    }
    if (!inkOf(letters).isEmpty() && inkOf(letters) != inkOf(designed))
        own.set(Chp::TextColor, letters->GetPropA(Chp::TextColor, nullptr));
    return own;
}

// Goes by the first paragraph; 0 when that can't be read.
static int alignmentOf(KTextStreamBase *text)
{
    zbase::tv_stdptr<KTextParaBase> lines;
    int alignment = 0;
    if (SUCCEEDED(text->GetCurTextPara(0, lines.put(), nullptr)))
        lines->GetAlignment(&alignment);
    return alignment;
}

// Has to be made while the slide still follows its former layout, as the differences are taken
// against the first letters there. Shapes without a text to compare with get no entry, so nothing
// is put back on them later.
FooterLooks::FooterLooks(ISlideBase *slide)
    : m_slide(slide)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(slide)) {
        KTextStreamBase *text = textOf(shape), *source = textOf(shape->follow());
        zbase::tv_stdptr<KTextFontBase> designed;
        if (!text || !source || FAILED(source->GetCurTextFont(0, designed.put(), nullptr)))
            continue;
        Own &own = m_own[shape];
        own.length = text->GetLength();
        if (alignmentOf(text) != alignmentOf(source))
            own.alignment = alignmentOf(text);
        for (int run = 0; run < text->GetSpanCount(); ++run) {
            zbase::tv_stdptr<KTextFontBase> letters;
            TxBeanGCPRange range;
            if (SUCCEEDED(text->GetCurTextFont(run, letters.put(), &range)))
                own.letters.push_back({ range, ownLook(letters.get(), designed.get()) });
        }
    }
}

// Expects the slide to follow its new layout already. The order matters: the letters are reset,
// the design's formats are merged in, the words are kept legible, and what was set by hand comes
// last, so it wins over the others.
void FooterLooks::follow() const
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(m_slide)) {
        KTextStreamBase *text = textOf(shape), *source = textOf(shape->follow());
        if (!text || !source) // a design without one says nothing
            continue;
        resetLetters(shape);
        zav::KPropertyBagRef letters, lines;
        if (SUCCEEDED(source->GetCurChpx(0, letters.put(), nullptr)) && SUCCEEDED(source->GetCurPapx(0, lines.put(), nullptr, 0))) {
            // The format of the source's first run goes on the whole text. With the field
            // properties in it, plain words would become a field; language and actions belong to
            // the words, too.
            letters = without({ Chp::FieldId, Chp::FieldType, Chp::FieldFormat, Chp::Language, Chp::AltLanguage, Chp::Actions }, letters);
            lines = without({ Pap::RightToLeft }, lines);
            text->SetTextProp({ 0, text->GetLength() }, letters.get(), TxMerge, 0, 0, nullptr);
            text->SetParaProp({ 0, text->GetLength() }, lines.get(), TxMerge, 0, 0);
        }
        keepNewWordsSeen(m_slide, shape);
        if (const auto own = m_own.find(shape); own != m_own.end())
            putBack(own->second, text);
    }
}

void FooterLooks::putBack(const Own &own, KTextStreamBase *text)
{
    const TxBeanGCPRange all { 0, text->GetLength() };
    // Set only if the alignment differed from the former design; otherwise the new design's stays.
    if (own.alignment) {
        zav::KPropertyBagRef lines(getDefaultParaPropTable());
        lines.set(Pap::Alignment, *own.alignment);
        text->SetParaProp(all, lines.get(), TxMerge, 0, 0);
    }
    // Other words, such as a number with its total, look as the first letter did.
    if (all.length != own.length && !own.letters.empty())
        text->SetTextProp(all, own.letters.front().look.get(), TxMerge, 0, 0, nullptr);
    // The ranges were counted in the old text and fit only one of the same length. If a text of 1
    // letter has become one of 6, the list here is empty and the first look was used above.
    for (const Letters &letters : all.length == own.length ? own.letters : std::vector<Letters>())
        text->SetTextProp(letters.range, letters.look.get(), TxMerge, 0, 0, nullptr);
}

// Has to run when the slide follows its new layout already; former is the old one and may be null.
// A number that said something else than the former layout's was changed on the slide, and stays.
void followSlideNumber(ISlideBase *former, ISlideBase *slide, bool isFromElsewhere)
{
    const auto numberOn = [](ISlideBase *page) { return page ? GetPlaceholderShape(page, PlaceholderSlideNumber) : nullptr; };
    VynIndividualShape *before = numberOn(former), *now = numberOn(slide->getFollowedSlide());
    VynIndividualShape *number = numberOn(slide);
    if (!number || !before || !now || shapeText(number) != shapeText(before) || shapeText(now) == shapeText(before))
        return;
    // Within the deck a shorter form that is part of the old one changes nothing: with "2 / 20"
    // before and "2" now, the total stays. An empty new text counts as contained, too.
    if (!isFromElsewhere && shapeText(before).contains(shapeText(now)))
        return;
    copyPlaceholderText(now, number);
    keepNewWordsSeen(slide, number);
}
