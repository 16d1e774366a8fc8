/*
 * Turns edits of the outline, where the texts of all slides follow one another, into changes of
 * shapes and slides. Public positions count along the whole outline; locateUnit() finds the unit
 * they fall in, and subtracting its start gives the position in the text of one shape. Each such
 * text ends with a paragraph mark, so a length of 1 means empty and GetLength() - 1 is the end of
 * what was typed. Most edits end in fit(), which syncs the outline and then fits the slides'
 * texts.
 */
#include "vyn/interaction/outline/outline.h"

#include "core/base/strings.h"
#include "core/text/field.h"
#include "core/text/list_format.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

KTextStreamBase *streamOf(VynIndividualShape *shape)
{
    // Null goes in and comes out: no shape, no text frame or a stream of another kind all give
    // null. Callers chain lookups on that and test only the result.
    drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    return frame ? dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()) : nullptr;
}

/// What paragraphs bring along beside their direction. Those that join others look like them, but keep their level, side and list.
enum ParagraphFormats { NoFormats, TheirPlace, AllFormats };

/// A line that begins with what came from another text is read as it was there.
void keepDirection(KTextStreamBase *source, int from, KTextStreamBase *target, int at)
{
    // Only text that lands at the very start of a target paragraph sets its direction. Further in,
    // the line already began with text of its own, which decides how it is read.
    tv_stdptr<KTextParaBase> before;
    TxBeanGCPRange line;
    if (FAILED(source->GetCurTextPara(source->LocateParaGCP(from), before.put(), nullptr))
        || FAILED(target->GetCurTextPara(target->LocateParaGCP(at), nullptr, &line)) || line.start != at)
        return;
    txEditParagraphs(target, { at, 0 }, [&, toLeft = txRunsToLeft(before.get())](KTextParaBase *para) {
        return txRunsToLeft(para) != toLeft && SUCCEEDED(txTurnParagraph(para, toLeft));
    });
}

/// With characters and fields as they are.
void copyRichRange(KTextStreamBase *source, int from, int length, KTextStreamBase *target, int pos, ParagraphFormats formats)
{
    const TxData data = source->data(); // the source may be changed by what follows
    // The range is copied in pieces that have one character format and no field inside; a field
    // takes up one position and is cloned. From 10, with a span that ends at 18 and a field at 14,
    // this inserts the text 10 to 14, the field, and the text 15 to 18.
    const int to = from + length;
    for (int at = from; at < to;) {
        int start = 0;
        const int span = data.spanAt(at, &start);
        int end = qMin(to, start + data.spans.at(span).length);
        zav::KPropertyBag *chp = const_cast<zav::KPropertyBag *>(data.spans.at(span).chp.get());
        const int field = data.fieldAt(at);
        if (field < data.fields.size() && data.fields.at(field).pos == at) {
            tv_stdptr<KPlaceholderFilter> copy;
            if (SUCCEEDED(data.fields.at(field).filter->clone(copy.put())))
                target->InsertPlaceholderRaw(pos + at - from, copy.get(), chp);
            ++at;
            continue;
        }
        if (field < data.fields.size())
            end = qMin(end, data.fields.at(field).pos);
        const QString text = data.text.mid(at, end - at);
        target->InsertTextEx(pos + at - from, 0, wstr(text), text.size(), chp, 0);
        at = end;
    }
    // The marks came along as plain characters, so each paragraph gets its format in this second
    // pass. The range ends before the mark of its last paragraph, and <= makes sure that this
    // paragraph is treated, too. An empty range still handles one paragraph.
    for (int at = from, end = 0; at <= to; at = end) {
        int start = 0;
        const int index = data.paraAt(at, &start);
        const TxPara &para = data.paras.at(index);
        end = start + para.length;
        if (formats != AllFormats)
            keepDirection(source, at, target, pos + at - from);
        if (formats == NoFormats)
            continue;
        zav::KPropertyBagRef format = para.pap;
        if (formats == TheirPlace) {
            // Starts from the format that the target paragraph has now and lays level, alignment,
            // list and indents of the source over it. Alignment is taken only where the source
            // sets it.
            const TxData &joined = target->data();
            format = joined.paras.at(joined.paraAt(pos + at - from)).pap;
            format.set(Pap::Level, para.pap.value(Pap::Level));
            if (para.pap.has(Pap::Alignment))
                format.set(Pap::Alignment, para.pap.value(Pap::Alignment));
            for (const uint32_t id : { Pap::ListType, Pap::ListId, Pap::BulletChar, Pap::OwnBulletChar, Pap::BulletFont, Pap::OwnBulletFont,
                     Pap::LeftIndent, Pap::FirstIndent, Pap::TabStops }) {
                // A property that the source doesn't set is removed, or the paragraph would keep
                // the bullet or indent of the text it joins.
                if (para.pap.has(id))
                    format.set(id, para.pap.value(id));
                else
                    format.remove(id);
            }
        }
        // The id is an index into the lists of the source text, and the same index may be another
        // list in the target. ensureListEntry() answers the one that is valid there.
        const int list = int(getPropBagValue(format.get(), Pap::ListId));
        if (format->state(Pap::ListId) == zav::PropertyState::Present && list >= 0 && list < data.lists.size())
            format.set(Pap::ListId, target->ensureListEntry(data.lists.at(list)));
        target->SetParaProp({ pos + at - from, 0 }, const_cast<zav::KPropertyBag *>(format.get()), TxReplace, 0, 0);
        if (formats == TheirPlace)
            continue;
        // Its mark has a format, too: that of what is typed behind it.
        const TxSpan &mark = data.spans.at(data.spanAt(end - 1));
        target->SetTextProp({ pos + end - 1 - from, 1 }, const_cast<zav::KPropertyBag *>(mark.chp.get()), TxReplace, 0, 0, nullptr);
    }
}

/// To the first paragraph of a text. False when it has none.
bool copyNumber(const KTextStreamBase *source, int from, KTextStreamBase *target)
{
    // Only numbered lists count: bullets, plain paragraphs and an id outside the source's list
    // table give false. Style and start number are carried over, not the id.
    const TxData &data = source->data();
    const zav::KPropertyBag *format = data.paras.at(data.paraAt(from)).pap.get();
    const int list = int(getPropBagValue(format, Pap::ListId));
    if (int(getPropBagValue(format, Pap::ListType)) != TxNumberList || list < 0 || list >= data.lists.size())
        return false;
    const TxListEntry entry = data.lists.at(list);
    return SUCCEEDED(txSetList(TextTarget({ wholeText(target->GetTextFrame()).part({ 0, 0 }) }), { TxNumberList, entry.style, entry.start }));
}

void deleteText(KTextStreamBase *text, int from, int length)
{
    // The length is cut to what the text has: in a text of 10, 5 from position 8 become 2. Zero or
    // less deletes nothing, so callers needn't check a remainder first.
    const TxBeanGCPRange range { from, qMin(length, text->GetLength() - from) };
    if (range.length > 0)
        text->DeleteText(&range, 1, 1, 0);
}

/// Whole paragraphs behind those of another text. The last one comes without its mark.
void appendTextRange(KTextStreamBase *source, int from, int length, KTextStreamBase *target, ParagraphFormats formats = AllFormats)
{
    // Text that is there gets a new paragraph behind it first. "Hello" with its mark has length 6:
    // a mark goes in at 5, the length becomes 7, and the copy starts at 6. An empty target is
    // filled without that, or it would begin with an empty line.
    if (target->GetLength() > 1)
        target->InsertParagraph(target->GetLength() - 1);
    copyRichRange(source, from, length, target, target->GetLength() - 1, formats);
}

void clearUnitText(VynIndividualShape *shape)
{
    if (KTextStreamBase *text = streamOf(shape))
        deleteText(text, 0, text->GetLength());
}

/// The layout may have none, or its slide lost it.
VynIndividualShape *addPlaceholder(ISlide *slide, PlaceholderType type)
{
    // If the slide can't add the placeholder itself, one is built in a default box that is scaled
    // to the size of the slide.
    VynIndividualShape *shape = slide->addPlaceholder(type, false);
    if (!shape) {
        const bool isTitle = type == PlaceholderTitle;
        QPointF position(838200, isTitle ? 365125 : 1825625);
        QSizeF size(10515600, isTitle ? 1325563 : 4351338);
        scaleToSlideSize(slide, &position, &size);
        const Xfrm place { position.x(), position.y(), size.width(), size.height() };
        shape = LayoutCreator::BuildOneShape(slide, -1, { type }, &place, {});
    }
    shape->makeTextFrame(); // only those with a text have a line
    return shape;
}

/// New slides take the layout of the one before, which may have none.
VynIndividualShape *ensureTitle(ISlide *slide)
{
    // A title stands first among the shapes of a slide, so looking at the front one is enough.
    const std::vector<VynIndividualShape *> shapes = slidePlaceholderShapes(slide, true);
    return !shapes.empty() && isOutlineTitle(shapes.front()) ? shapes.front() : addPlaceholder(slide, PlaceholderTitle);
}

}

Outline::Outline(KVynOutlineTextStream *text)
    : m_text(text)
    , m_presentation(text->presentation())
{
}

ISlide *Outline::slideAt(int index) const
{
    return m_presentation->slides()->item(index);
}

int Outline::startOfSlide(int index) const
{
    int start = 0, end = 0;
    m_text->slideTextRange(index, &start, &end);
    return start;
}

// ------------------------------------------------------------------------------------------------------------ deleting

bool Outline::isWithinUnit(const TxBeanGCPRange &range) const
{
    // A slide that has only a title lies in one unit even when all of it is selected. That counts
    // as the slide and not as text, so the answer is false; it is false as well for a unit that
    // has no shape yet.
    const KVynObjUnit *unit = m_text->locateUnit(range.start);
    int start = 0, end = 0;
    if (!unit || !unit->shape)
        return false;
    const bool isSlide = m_text->slideTextRange(unit->slide, &start, &end) && range.start == start && range.end() == end;
    return !isSlide && range.end() <= unit->end();
}

// Tells beforehand which slides deleteRange() removes, and must be kept in step with it. From
// inside slide 2 to inside slide 4, slides 3 and 4 go. From the start of the title of 2 to the
// title of 4, it is 2 and 3; to a body of 4, all three. If the range starts at the title of slide
// 0, the last slide stays. False means that none goes.
bool Outline::slidesThatGo(int from, int to, int *first, int *last) const
{
    const KVynObjUnit *begin = m_text->locateUnit(from), *end = m_text->locateUnit(to);
    if (!begin || !end)
        return false;
    // With a whole title its slide goes. Where a title's rest stays, its slide does, too.
    const bool wholeTitle = begin->isTitle && from == begin->start && begin != end;
    // The first slide has none before that it could join.
    const bool keepsLast = wholeTitle && (end->isTitle || !begin->slide);
    *first = begin->slide + (wholeTitle ? 0 : 1);
    *last = end->slide - (keepsLast ? 1 : 0);
    return *first <= *last;
}

bool Outline::wouldLoseContent(int firstSlide, int lastSlide) const
{
    // Looks for what the outline can't show: shapes that are no placeholders, objects in body
    // placeholders, and text in the notes. Plain text in a body doesn't count, and neither do
    // headers and footers.
    for (int i = firstSlide; i <= lastSlide; ++i) {
        ISlide *slide = slideAt(i);
        const auto isContent = [](drawing::AbstractShape *shape) {
            const auto *placeholder = dynamic_cast<VynIndividualShape *>(shape);
            return !placeholder || !placeholder->isPlaceholder()
                || (!isHeaderFooterType(placeholder->placeholderType()) && (isOutlineBodyPlaceholder(placeholder) ? holdsObject(shape) : hasContent(shape)));
        };
        const auto *notes = slide->getNotesPage() ? GetPlaceholderShape(slide->getNotesPage(), PlaceholderBody) : nullptr;
        if (!collectSlideShapes(slide, isContent).empty() || (notes && notes->textFrame() && notes->textFrame()->hasText()))
            return true;
    }
    return false;
}

// Answers where the cursor belongs afterwards. The cases are tried in order: whole slides at the
// front, a range within one text, a whole title, and at last a range that joins two texts.
int Outline::deleteRange(int from, int to)
{
    const KVynObjUnit *found = m_text->locateUnit(from);
    if (!found || from >= to)
        return from;
    // These are copies, so they keep the old places while texts and slides change below.
    const KVynObjUnit first = *found, last = *m_text->locateUnit(to);
    const TxBeanGCPRange whole = m_text->integralRange({ from, to - from }); // of an equation, more may have to go than people selected
    if (first.isTitle && from == first.start && first.slide < last.slide) {
        // Measured before any slide goes. With from at 10, the last slide starting at 30 and to at
        // 34, 20 positions vanish and the rest is deleted as 10 to 14. Both ends then lie in one
        // slide, so this case isn't entered again.
        const int gone = startOfSlide(last.slide) - from;
        for (int slide = last.slide - 1; slide >= first.slide; --slide)
            m_presentation->slides()->remove(slideAt(slide));
        return deleteRange(from, to - gone);
    }
    if (first.start == last.start) {
        const TxBeanGCPRange range { from, to - from };
        m_text->DeleteText(&range, 1, 1, 0);
        return whole.start;
    }
    if (first.isTitle && from == first.start) {
        // Without its title the slide joins the one before. Its lines stay lines there.
        if (first.slide && m_text->GetTextChar(to) == TxParagraphMark)
            return deleteRange(from - 1, to);
        const TxBeanGCPRange range { from, to - from };
        m_text->DeleteText(&range, 1, 1, 0);
        if (first.slide) {
            // The bodies are moved before their slide is removed, as they live on it. Slide 0 has
            // nothing to join and stays, with an empty title.
            moveBodies(first.slide, first.slide - 1, nullptr);
            m_presentation->slides()->remove(slideAt(first.slide));
            fit(first.slide - 1, first.slide - 1);
        }
        return from;
    }
    // A single mark between two texts of the same slide isn't deleted: title and body are separate
    // shapes and can't grow together. Only the position is answered then.
    if (first.slide != last.slide || to - from > 1)
        joinTexts(first, whole.start, last, whole.end());
    return whole.start;
}

/// What is left of the last paragraph closes up to the first. The paragraphs behind it stay where they are, unless their
/// slide has lost its title.
void Outline::joinTexts(const KVynObjUnit &first, int from, const KVynObjUnit &last, int to)
{
    // Makes a title if the unit had no shape yet; otherwise this is simply the shape of the unit,
    // a body included.
    VynIndividualShape *shape = EnsureTitleShape(first.start);
    KTextStreamBase *head = streamOf(shape), *tail = streamOf(last.shape);
    if (!head)
        return;
    // Both are positions within their own texts. With first starting at 20 and from 23, pos is 3;
    // with last starting at 40 and to 45, rest is 5.
    const int pos = from - first.start, rest = to - last.start;
    deleteText(head, pos, head->GetLength() - 1 - pos);
    if (tail) {
        // The rest of the paragraph is copied to the head first, and then everything up to and
        // including its mark goes from the tail. The other order would lose it.
        TxBeanGCPRange paragraph;
        tail->GetCurPapx(tail->LocateParaGCP(rest), nullptr, &paragraph, 0);
        copyRichRange(tail, rest, paragraph.end() - 1 - rest, head, pos, NoFormats);
        deleteText(tail, 0, paragraph.end());
    }
    // Texts between the two lie wholly in the range. If last is on another slide, the loop never
    // meets it and clears all that follow the head.
    const std::vector<VynIndividualShape *> all = slidePlaceholderShapes(slideAt(first.slide), true);
    for (auto one = std::find(all.begin(), all.end(), shape) + 1; one < all.end() && *one != last.shape; ++one)
        clearUnitText(*one);
    if (first.slide != last.slide) {
        // Begins at the last text, since those before it on that slide were in the range and go
        // with the slide.
        moveBodies(last.slide, first.slide, last.shape);
        for (int slide = last.slide; slide > first.slide; --slide)
            m_presentation->slides()->remove(slideAt(slide));
    }
    m_text->showPlaceholder(shape);
    fit(first.slide, first.slide);
}

void Outline::moveBodies(int from, int to, const VynIndividualShape *first)
{
    // Copies only: the source keeps its text, so callers must remove the slide or clear its
    // shapes. A null first means all shapes. Titles and empty texts are skipped, and ensureBody()
    // is called only when there is something to put in, so no placeholder is made for nothing.
    const std::vector<VynIndividualShape *> shapes = slidePlaceholderShapes(slideAt(from), true);
    for (auto one = first ? std::find(shapes.begin(), shapes.end(), first) : shapes.begin(); one != shapes.end(); ++one) {
        VynIndividualShape *shape = *one;
        KTextStreamBase *source = streamOf(shape);
        KTextStreamBase *target = source && source->GetLength() > 1 && !isOutlineTitle(shape) ? streamOf(ensureBody(to)) : nullptr;
        if (target)
            appendTextRange(source, 0, source->GetLength() - 1, target, target->GetLength() > 1 ? TheirPlace : AllFormats);
    }
}

void Outline::fit(int firstSlide, int lastSlide)
{
    // Callers may have added or removed shapes, so the outline catches up first. They may also
    // name a range that is too wide, from -1 to behind the last slide; the lower end is raised to
    // 0 and missing slides are skipped.
    m_text->sync();
    for (int i = qMax(0, firstSlide); i <= lastSlide; ++i) {
        ISlide *slide = slideAt(i);
        for (VynIndividualShape *shape : slide ? slidePlaceholderShapes(slide, false) : std::vector<VynIndividualShape *>())
            fitSlideText(shape->textFrame());
    }
}

// ---------------------------------------------------------------------------------------------------------- new slides

VynIndividualShape *Outline::EnsureTitleShape(int position)
{
    // Despite its name this answers the shape of whatever unit lies at the position, bodies too.
    // It creates a slide when there are no units at all, and a title where a unit has no shape.
    if (m_text->units().empty()) {
        tv_stdptr<ISlide> first;
        insertSlide(m_presentation, 0, first.put());
    }
    const KVynObjUnit *unit = m_text->locateUnit(position);
    if (!unit || unit->shape)
        return unit ? unit->shape : nullptr;
    VynIndividualShape *made = addPlaceholder(slideAt(unit->slide), PlaceholderTitle);
    m_text->sync();
    return made;
}

VynIndividualShape *Outline::ensureBody(int slide)
{
    // Tried in turn: the last text that has something in it, so that new text goes on behind it;
    // the first body, empty or not; a layout that has room for text; and at last a placeholder
    // made for the purpose.
    const std::vector<VynIndividualShape *> filled = slidePlaceholderShapes(slideAt(slide), false);
    if (!filled.empty() && !isOutlineTitle(filled.back()))
        return filled.back();
    const auto findBody = [this, slide]() -> VynIndividualShape * {
        const std::vector<VynIndividualShape *> all = slidePlaceholderShapes(slideAt(slide), true);
        const auto body = std::find_if(all.begin(), all.end(), [](const VynIndividualShape *shape) { return !isOutlineTitle(shape); });
        return body != all.end() ? *body : nullptr;
    };
    VynIndividualShape *body = findBody();
    if (!body && takeLayoutForText(slideAt(slide)) == S_OK)
        body = findBody();
    return body ? body : addPlaceholder(slideAt(slide), PlaceholderBody);
}

int Outline::splitSlideAt(int position)
{
    VynIndividualShape *shape = EnsureTitleShape(position);
    KTextStreamBase *title = streamOf(shape);
    if (!title)
        return position;
    // Looked up only now, as the call above may have made the shape or even the first slide.
    const KVynObjUnit unit = *m_text->locateUnit(position);
    const int pos = title->integralRange({ 0, position - unit.start }).end(); // fractions stay whole
    // At the start of a title that has text, an empty slide is put before and nothing needs to
    // move. In an empty title the new slide goes behind, and the bodies move over to it.
    const bool before = !pos && title->GetLength() > 1;
    const int slide = unit.slide + (before ? 0 : 1);
    tv_stdptr<ISlide> added;
    if (FAILED(insertSlide(m_presentation, slide, added.put())))
        return position;
    if (!before) {
        const std::vector<VynIndividualShape *> old = slidePlaceholderShapes(slideAt(unit.slide), true), fresh = slidePlaceholderShapes(added.get(), true);
        if (KTextStreamBase *target = title->GetLength() - 1 > pos ? streamOf(ensureTitle(added.get())) : nullptr) {
            copyRichRange(title, pos, title->GetLength() - 1 - pos, target, 0, NoFormats);
            deleteText(title, pos, title->GetLength() - 1 - pos);
        }
        // Columns stay where they were.
        const auto isBody = [](const VynIndividualShape *text) { return !isOutlineTitle(text); };
        auto place = std::find_if(fresh.begin(), fresh.end(), isBody);
        for (VynIndividualShape *text : old) {
            if (!isBody(text))
                continue;
            KTextStreamBase *source = streamOf(text);
            // The place advances for empty bodies, too, so the text of a right column lands in the
            // right column even if the left one was empty. When the new slide has fewer bodies,
            // ensureBody() takes the rest.
            KTextStreamBase *body = source && source->GetLength() > 1 ? streamOf(place == fresh.end() ? ensureBody(slide) : *place) : nullptr;
            if (body)
                appendTextRange(source, 0, source->GetLength() - 1, body);
            clearUnitText(text);
            place = place == fresh.end() ? place : std::find_if(place + 1, fresh.end(), isBody);
        }
    }
    fit(unit.slide, unit.slide + 1);
    // In both cases this is the slide that starts with what stood behind the position: the new
    // one, or the old one that moved up by one.
    return startOfSlide(unit.slide + 1);
}

int Outline::gotoNextPlaceholder(int position)
{
    const KVynObjUnit *found = m_text->locateUnit(position);
    if (!found) {
        EnsureTitleShape(0);
        return 0;
    }
    const KVynObjUnit unit = *found;
    const std::vector<VynIndividualShape *> all = slidePlaceholderShapes(slideAt(unit.slide), true);
    // A unit without a shape isn't found in the list, and the search then begins with the first
    // placeholder. Otherwise it goes on behind the current one.
    auto next = std::find(all.begin(), all.end(), unit.shape);
    next = next == all.end() ? all.begin() : next + 1;
    const auto isTaken = [](drawing::AbstractShape *each) {
        const auto *place = dynamic_cast<VynIndividualShape *>(each);
        return place && place->isPlaceholder() && isOutlineBodyPlaceholder(place) && holdsObject(each);
    };
    // From a title, a missing body is made, unless an object such as a picture already fills the
    // body placeholder. With nothing left on the slide, a new one is added behind it.
    const bool lacksBody = unit.isTitle && collectSlideShapes(slideAt(unit.slide), isTaken).empty();
    VynIndividualShape *shape = next != all.end() ? *next : lacksBody ? ensureBody(unit.slide) : nullptr;
    if (shape) {
        m_text->showPlaceholder(shape);
        return m_text->positionOf(shape->textFrame(), 0);
    }
    tv_stdptr<ISlide> added;
    insertSlide(m_presentation, unit.slide + 1, added.put());
    return startOfSlide(unit.slide + 1);
}

/// How deep a line lies in what people copied: by tabs before it, or as a point of a list.
static int depthOf(const KTextStreamBase *text, int start, const zav::KPropertyBag *format, int *tabs)
{
    // The loop ends at the paragraph mark at the latest. Two tabs give 2, a list point at level 1
    // gives 2 as well, and a plain line gives 0, so text indented either way can be compared.
    for (*tabs = 0; text->data().text.at(start + *tabs) == QLatin1Char('\t');)
        ++*tabs;
    const bool isPoint = format->state(Pap::ListType) == zav::PropertyState::Present && int(getPropBagValue(format, Pap::ListType)) != TxNoList;
    return *tabs + int(getPropBagValue(format, Pap::Level)) + isPoint;
}

/// Verses on web pages have some between them, which would be slides without anything. Answers how many signs went.
static int removeBlankLines(KTextStreamBase *text, int from, int to)
{
    int gone = 0;
    // Goes backwards so that the numbers of the lines still to come stay valid. A line that
    // reaches beyond the range is kept even if it is blank, because part of it was there before.
    for (int i = text->LocateParaGCP(to); i >= text->LocateParaGCP(from); --i) {
        tv_stdptr<zav::KPropertyBag> format;
        TxBeanGCPRange line;
        text->GetCurPapx(i, format.put(), &line, 0);
        if (line.start < from || line.end() > to || !text->data().text.midRef(line.start, line.length).trimmed().isEmpty())
            continue;
        deleteText(text, line.start, line.length);
        gone += line.length;
    }
    return gone;
}

// Spreads lines that were put into a title, from one position to the other, over slides: the least
// deep lines become titles, the deeper ones body text of the title before them. Answers the
// position behind them afterwards.
int Outline::splitTitle(int from, int to)
{
    const int start = m_text->locateUnit(from)->start;
    KTextStreamBase *title = streamOf(m_text->locateUnit(from)->shape);
    if (const int blank = removeBlankLines(title, from - start, to - start)) {
        to -= blank;
        m_text->sync();
    }
    const KVynObjUnit unit = *m_text->locateUnit(from);
    const int added = to - from - 1;
    // Whole lines were put before an existing title, which must keep its own slide. With "A¶B¶"
    // before "C", added is 3: a new slide in front gets "A¶B", the old title loses all four
    // characters, and only the new one is split further. The 1 steps over the mark behind it.
    if (from == unit.start && added > 0 && to < unit.end() - 1 && title->data().text.at(added) == QChar(TxParagraphMark)) {
        splitSlideAt(from);
        appendTextRange(title, 0, added, streamOf(ensureTitle(slideAt(unit.slide))));
        deleteText(title, 0, added + 1);
        m_text->sync();
        return splitTitle(from, from + added) + 1;
    }
    // What lies behind the range keeps its length, so the end is found by counting from the back.
    // In an outline of 50 with to at 30, behind is 20; if three tabs go, the answer is 47 - 20 =
    // 27.
    const int behind = m_text->GetLength() - to, first = title->LocateParaGCP(from - unit.start);
    const bool wasEmpty = title->GetLength() - 1 <= to - from;
    struct Line {
        int start, end; ///< the first one goes on behind what was there
        int tabs, depth;
    };
    std::vector<Line> lines;
    for (int i = first; i <= title->LocateParaGCP(to - unit.start); ++i) {
        tv_stdptr<zav::KPropertyBag> format;
        TxBeanGCPRange place;
        title->GetCurPapx(i, format.put(), &place, 0);
        Line line { std::max(place.start, from - unit.start), place.end() - 1, 0, 0 };
        line.depth = depthOf(title, line.start, format.get(), &line.tabs);
        lines.push_back(line);
    }
    const auto isLess = [](const Line &a, const Line &b) { return a.depth < b.depth; };
    // Depths 1, 2, 1 have the top 1: the first and third line are titles, and the second is body
    // text at the first level.
    const int top = std::min_element(lines.begin(), lines.end(), isLess)->depth;
    // What came as a point of a list is a title now.
    zav::KPropertyBagRef sign(getDefaultParaPropTable());
    for (const uint32_t id : { Pap::ListType, Pap::Level, Pap::LeftIndent, Pap::FirstIndent })
        sign.set(id, 0);
    // Only done if the title had no other text, as its paragraph format came with the lines then.
    // TxRemoveIds goes by the ids, so the zeros set above don't matter.
    if (wasEmpty && lines.front().depth > lines.front().tabs)
        title->SetParaProp({ 0, 0 }, sign.get(), TxRemoveIds, 0, 0);
    zav::KPropertyBagRef number(getDefaultParaPropTable());
    for (const uint32_t id : { Pap::ListType, Pap::ListId, Pap::LeftIndent, Pap::FirstIndent, Pap::BulletFont, Pap::OwnBulletFont })
        number.set(id, 0);
    bool isBeforeNumber = false;
    // From behind: what comes before keeps its place.
    for (size_t i = lines.size(); i-- > 0;) {
        const auto &[start, end, tabs, depth] = lines[i];
        deleteText(title, start, tabs);
        // With start 10, end 17 and two tabs, 5 characters remain, and they begin at 10 now that
        // the tabs are gone.
        const int length = end - start - tabs;
        if (!i)
            break;
        // An empty last line only means that the lines ended with a mark. It makes neither a slide
        // nor a body line; just its mark is deleted.
        const bool isLastMark = i + 1 == lines.size() && !length;
        if (depth > top && !isLastMark) {
            // Each line goes to the front of the body, which gives the right order as the loop
            // runs backwards. For T1, a, b, T2, c: c enters the body, T2 splits off and takes c
            // with it, and then b and a fill the body that is left to T1.
            KTextStreamBase *body = streamOf(ensureBody(unit.slide));
            if (body->GetLength() > 1)
                body->InsertParagraph(0);
            copyRichRange(title, start, length, body, 0, NoFormats);
            // It looks like the next one, but for a number that came along with that.
            if (isBeforeNumber)
                body->SetParaProp({ 0, 0 }, number.get(), TxRemoveIds, 0, 0);
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            // Body levels start at 0: depth 3 below a top of 1 becomes level 1. Greater depths are
            // cut to the deepest level.
            level.set(Pap::Level, std::min(depth - top, MostLevels) - 1);
            body->SetParaProp({ 0, 0 }, level.get(), TxMerge, 0, 0);
            // Must be read before the text is deleted. The flag is for the next round, whose line
            // is inserted above this one and would take over its number.
            isBeforeNumber = copyNumber(title, start, body);
            deleteText(title, start, length);
        }
        if (depth == top && !isLastMark)
            splitSlideAt(unit.start + start); // still a line of its own, which says how it is read
        // Removes the mark that separated this line from the one before, or the title would keep
        // an empty line.
        deleteText(title, start - 1, 1);
    }
    fit(unit.slide, unit.slide);
    return m_text->GetLength() - behind;
}

// -------------------------------------------------------------------------------------------------------------- levels

std::vector<Outline::Paragraph> Outline::collectParagraphs(const TxBeanGCPRange &range) const
{
    std::vector<Paragraph> paragraphs;
    // With a range from 10 to 20, a paragraph that starts at 20 is left out. An empty range still
    // finds the paragraph in which the cursor stands.
    const int last = qMax(range.start, range.end() - 1); // one that is only touched at its start isn't meant
    for (const KVynObjUnit &unit : m_text->units()) {
        if (unit.end() <= range.start || unit.start > last)
            continue;
        for (int i = 0, start = 0; start < unit.length; ++i) {
            // A unit without a text counts as one empty paragraph that consists of its mark.
            TxBeanGCPRange place { 0, 1 };
            tv_stdptr<zav::KPropertyBag> format;
            if (unit.text)
                unit.text->GetCurPapx(i, format.put(), &place, 0);
            // Titles have level 0 here and body text starts at 1, one more than the stored level.
            // indent() subtracts it again.
            const int level = unit.isTitle ? 0 : 1 + int(getPropBagValue(format.get(), Pap::Level));
            start = place.end();
            if (unit.start + start > range.start && unit.start + place.start <= last)
                paragraphs.push_back({ unit.slide, unit.shape, place.start, place.length - 1, level });
        }
    }
    return paragraphs;
}

bool Outline::canIndent(const TxBeanGCPRange &range, int by) const
{
    // All paragraphs must be able to go the same way. A selection with a title can't be raised,
    // and one with the title of the first slide can't be lowered, as there is no slide before to
    // take it.
    const std::vector<Paragraph> paragraphs = collectParagraphs(range);
    return !paragraphs.empty() && std::all_of(paragraphs.begin(), paragraphs.end(), [by](const Paragraph &one) {
        const bool isFirstSlide = !one.level && !one.slide;
        return by < 0 ? one.level > 0 : one.level < MostLevels && !isFirstSlide;
    });
}

bool Outline::titlesIn(const TxBeanGCPRange &range, int *firstSlide, int *lastSlide) const
{
    *firstSlide = -1;
    // When there is no title, firstSlide stays -1 and lastSlide isn't written at all.
    for (const Paragraph &paragraph : collectParagraphs(range)) {
        if (paragraph.level)
            continue;
        *lastSlide = paragraph.slide;
        *firstSlide = *firstSlide < 0 ? paragraph.slide : *firstSlide;
    }
    return *firstSlide >= 0;
}

/// With the text behind it, the paragraph becomes a slide of its own.
void Outline::promote(const Paragraph &paragraph)
{
    KTextStreamBase *source = streamOf(paragraph.shape);
    tv_stdptr<ISlide> added;
    if (!source || FAILED(insertSlide(m_presentation, paragraph.slide + 1, added.put())))
        return;
    // The list is taken before texts move, so that the search below still finds the paragraph's
    // shape and its followers.
    const std::vector<VynIndividualShape *> old = slidePlaceholderShapes(slideAt(paragraph.slide), true);
    VynIndividualShape *title = ensureTitle(added.get());
    copyRichRange(source, paragraph.start, paragraph.length, streamOf(title), 0, NoFormats);
    // Skips the paragraph's own mark and leaves out the last one of the text. For "ab¶cd¶",
    // raising "ab" gives rest 3 and length 2, which is "cd". For the last paragraph the length is
    // negative, and no body is made.
    const int rest = paragraph.start + paragraph.length + 1, length = source->GetLength() - 1 - rest;
    if (length > 0) {
        if (KTextStreamBase *body = streamOf(ensureBody(paragraph.slide + 1)))
            appendTextRange(source, rest, length, body);
    }
    const auto next = std::find(old.begin(), old.end(), paragraph.shape) + 1;
    // The texts behind follow the rest of this one, which has to be in place by now. moveBodies()
    // leaves its source as it is, so they are cleared afterwards.
    if (next != old.end())
        moveBodies(paragraph.slide, paragraph.slide + 1, *next);
    std::for_each(next, old.end(), clearUnitText);
    // The mark before it goes, too, or an empty paragraph would stay.
    const int from = qMax(0, paragraph.start - 1);
    deleteText(source, from, source->GetLength() - 1 - from);
    // Whoever had typed in the old text goes along: it needn't be seen any more when it is empty now.
    m_text->showPlaceholder(title);
}

/// The slide goes, and all its text joins the one before.
void Outline::demoteTitle(const Paragraph &paragraph, bool keepsEmpty)
{
    // There must be a slide before this one; canIndent() refuses the title of the first.
    VynIndividualShape *target = ensureBody(paragraph.slide - 1);
    KTextStreamBase *body = streamOf(target), *title = streamOf(paragraph.shape);
    if (!body)
        return;
    const bool hasText = title && title->GetLength() > 1;
    // An empty title leaves an empty line only if nothing was selected, since the cursor then
    // stands in it and needs a place to go on.
    if (hasText || keepsEmpty) {
        if (body->GetLength() > 1)
            body->InsertParagraph(body->GetLength() - 1);
        if (hasText)
            copyRichRange(title, 0, title->GetLength() - 1, body, body->GetLength() - 1, NoFormats);
        else
            m_text->showPlaceholder(target);
        // A new paragraph takes the look of the one before it, which may lie deeper. A former
        // title always starts at the first body level.
        zav::KPropertyBagRef level(getDefaultParaPropTable());
        level.set(Pap::Level, 0);
        body->SetParaProp({ body->GetLength() - 1, 0 }, level.get(), TxMerge, 0, 0);
    }
    // Asked before the bodies move in. Into an empty text they come without a paragraph before
    // them, so the line for the cursor would be missing and is added on top.
    const bool wasEmpty = body->GetLength() == 1;
    moveBodies(paragraph.slide, paragraph.slide - 1, nullptr);
    if (wasEmpty && !hasText && keepsEmpty && body->GetLength() > 1)
        body->InsertParagraph(0); // people write above what came along
    m_presentation->slides()->remove(slideAt(paragraph.slide));
}

void Outline::indent(const TxBeanGCPRange &range, int by)
{
    // Collected once, before anything changes, so starts and slide numbers are the old ones. The
    // loop below may use them only because it runs backwards.
    const std::vector<Paragraph> before = collectParagraphs(range);
    // From behind: what comes before keeps its place.
    for (auto paragraph = before.rbegin(); paragraph != before.rend(); ++paragraph) {
        if (paragraph->level + by > 0 && paragraph->level > 0) {
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            // Undoes the 1 that collectParagraphs() adds: level 2 lowered by 1 is stored as 2.
            // Raising level 1 gives 0, which makes the paragraph a title through promote()
            // instead.
            level.set(Pap::Level, paragraph->level - 1 + by);
            KTextStreamBase *text = streamOf(paragraph->shape);
            const TxUserEdit byUser(text);
            text->SetParaProp({ paragraph->start, 0 }, level.get(), TxMerge, 0, 0);
        } else if (by < 0) {
            promote(*paragraph);
        } else if (!paragraph->start) {
            demoteTitle(*paragraph, !range.length);
        }
    }
    // A demoted title changes the slide before it, and each paragraph can add one slide at most.
    // For three paragraphs on slide 2 this covers 1 to 5, and fit() skips what doesn't exist.
    if (!before.empty())
        fit(before.front().slide - 1, before.back().slide + int(before.size()));
}

// -------------------------------------------------------------------------------------------------------------- moving

bool Outline::placeSlides(int first, int last, int at)
{
    // Pointers are gathered first, as the indexes shift when the slides move.
    std::vector<ISlide *> slides;
    for (int i = first; i <= last; ++i)
        slides.push_back(slideAt(i));
    if (::moveSlides(slides, at) != S_OK)
        return false;
    if (!at)
        joinSectionBehind(slides);
    m_text->sync();
    return true;
}

int Outline::moveSlides(int first, int last, bool up)
{
    int start = 0, end = 0;
    // The range of the neighbour is read before the move, and its length is how far the text
    // travels: a neighbour from 30 to 50 gives -20 upwards and 20 downwards. Without a neighbour
    // the answer is 0.
    if (!m_text->slideTextRange(up ? first - 1 : last + 1, &start, &end) || !placeSlides(first, last, up ? first - 1 : first + 1))
        return 0;
    return up ? start - end : end - start;
}

TxBeanGCPRange Outline::moveSlidesTo(const TxBeanGCPRange &range, int position)
{
    const KVynObjUnit *from = m_text->locateUnit(range.start), *to = m_text->locateUnit(range.end() - 1), *place = m_text->locateUnit(position);
    if (!range.length || !from || !to || !place)
        return {};
    const int first = from->slide, last = to->slide, target = place->slide;
    // A title's nearer half decides. For one that starts at 40 with 10 characters and its mark,
    // position 44 is before the slide and 45 behind it.
    const bool isTitle = place->isTitle, isBefore = isTitle && 2 * (position - place->start) < place->length - 1;
    int start = 0, end = 0, none = 0;
    m_text->slideTextRange(last, &none, &end);
    // Nobody can select the last mark of all.
    if (startOfSlide(first) != range.start || range.end() < end - (end == m_text->GetLength() ? 1 : 0))
        return {};
    m_text->slideTextRange(target, &start, &end);
    // In other texts only the very end of the slide is a place for slides. Anywhere else the empty
    // range says that nothing was moved.
    if (!isTitle && position != end - 1)
        return {};
    // The gap counts the slides as they are, at without the moved ones. For slides 2 to 3, gap 6
    // becomes 4 and gap 1 stays 1. Gaps 2, 3 and 4 all give 2, where they already are, and nothing
    // is moved.
    const int gap = target + (isBefore ? 0 : 1), at = gap > last ? gap - (last - first + 1) : std::min(gap, first);
    if (at != first && !placeSlides(first, last, at))
        return {};
    m_text->slideTextRange(at + last - first, &none, &end);
    return { startOfSlide(at), end - startOfSlide(at) };
}

int Outline::moveToNextText(const KVynObjUnit &unit, const std::vector<Paragraph> &moved, bool up)
{
    const std::vector<KVynObjUnit> &units = m_text->units();
    // Answers null outside the outline and for titles, so that the search goes on in the next
    // slide instead of putting lines into a title.
    const auto bodyAt = [&](int start) {
        const KVynObjUnit *found = start >= 0 && start < units.back().end() ? m_text->locateUnit(start) : nullptr;
        return found && !found->isTitle ? found->shape : nullptr;
    };
    const int behind = unit.end(), slide = unit.slide + (up ? -1 : 1);
    VynIndividualShape *target = bodyAt(up ? unit.start - 1 : behind); // another text of the slide
    int slideStart = 0, slideEnd = 0;
    if (!target && !m_text->slideTextRange(slide, &slideStart, &slideEnd))
        return 0;
    // The unit behind is the title of the next slide here, so its first body is the unit after
    // that. Upwards, ensureBody() finds the last filled text of the slide before.
    if (!target && !up)
        target = bodyAt(m_text->locateUnit(behind)->end());
    if (!target)
        target = ensureBody(slide);
    KTextStreamBase *source = streamOf(unit.shape), *text = streamOf(target);
    if (!source || !text)
        return 0;
    const int from = moved.front().start, length = moved.back().start + moved.back().length - from, before = unit.start + from;
    int place = 0;
    if (up) {
        appendTextRange(source, from, length, text);
        // The lines stand at the end, before the last mark. Two characters added to "ab¶" make the
        // length 6, so they start at 6 - 1 - 2 = 3. Downwards they come first, and place stays 0.
        place = text->GetLength() - 1 - length;
    } else {
        if (text->GetLength() > 1)
            text->InsertParagraph(0);
        copyRichRange(source, from, length, text, 0, AllFormats);
    }
    // One of the marks beside it goes, too, or an empty paragraph would stay.
    deleteText(source, up ? from : qMax(0, from - 1), length + 1);
    // A slide without room for text got it only for what has moved on.
    ISlideBase *layout = slideAt(unit.slide)->getFollowedSlide();
    // Without a layout to compare with, the placeholder stays. Otherwise an emptied one is removed
    // if the layout has no match for it.
    const bool isWanted = !layout || findMatchingPlaceholder(layout, *unit.shape->placeholder(), PlaceholderSearch::Strict);
    if (source->GetLength() == 1 && !isWanted)
        unit.shape->getParent()->removeChild(unit.shape);
    m_text->showPlaceholder(target);
    fit(qMin(slide, unit.slide), qMax(slide, unit.slide));
    // The distance from the old place to the new, for the caller to shift a cursor or selection.
    // It is taken after fit(), whose sync brings the positions up to date.
    return m_text->positionOf(target->textFrame(), place) - before;
}

int Outline::moveOn(const TxBeanGCPRange &range, bool up)
{
    const std::vector<Paragraph> moved = collectParagraphs(range);
    if (moved.empty())
        return 0;
    // One title in the range is enough to move all slides that it touches as wholes.
    if (std::any_of(moved.begin(), moved.end(), [](const Paragraph &one) { return !one.level; }))
        return moveSlides(moved.front().slide, moved.back().slide, up);
    const KVynObjUnit unit = *m_text->locateUnit(range.start);
    // Lines move only if they all belong to the text in which the range starts; across several
    // texts the answer is 0 and nothing changes.
    return moved.back().shape == unit.shape ? moveToNextText(unit, moved, up) : 0;
}
