#include "vyn/interaction/outline/outline.h"

#include "core/base/strings.h"
#include "core/text/field.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

KTextStreamBase *streamOf(VynIndividualShape *shape)
{
    drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    return frame ? dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()) : nullptr;
}

/// With characters and fields as they are; with paragraphs also their formats and lists.
void copyText(const KTextStreamBase *source, int from, int length, KTextStreamBase *target, int pos, bool paragraphs)
{
    const TxData data = source->data(); // the source may be changed by what follows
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
    for (int at = from; paragraphs && at <= to;) {
        int start = 0;
        const int index = data.paraAt(at, &start);
        const TxPara &para = data.paras.at(index);
        const int end = start + para.length;
        zav::KPropertyBagRef format = para.pap;
        const int list = int(getPropBagValue(format.get(), Pap::ListId));
        if (format->state(Pap::ListId) == zav::PropertyState::Present && list >= 0 && list < data.lists.size())
            format.set(Pap::ListId, target->ensureListEntry(data.lists.at(list)));
        target->SetParaProp({ pos + at - from, 0 }, const_cast<zav::KPropertyBag *>(format.get()), TxReplace, 0, 0);
        at = end;
    }
}

void deleteText(KTextStreamBase *text, int from, int length)
{
    const TxBeanGCPRange range { from, qMin(length, text->GetLength() - from) };
    if (range.length > 0)
        text->DeleteText(&range, 1, 1, 0);
}

/// Whole paragraphs behind those of another text. The last one comes without its mark.
void appendParagraphs(const KTextStreamBase *source, int from, int length, KTextStreamBase *target)
{
    if (target->GetLength() > 1)
        target->InsertParagraph(target->GetLength() - 1);
    copyText(source, from, length, target, target->GetLength() - 1, true);
}

}

bool Outline::Paragraph::operator==(const Paragraph &o) const
{
    return slide == o.slide && shape == o.shape && start == o.start && level == o.level && text == o.text;
}

Outline::Outline(IPresentation *presentation)
    : m_presentation(presentation)
{
    read();
}

ISlide *Outline::slideAt(int index) const
{
    return m_presentation->slides()->item(index);
}

std::vector<VynIndividualShape *> Outline::texts(int slide, bool withEmpty) const
{
    return outlineTexts(slideAt(slide), withEmpty, m_shown);
}

void Outline::read()
{
    m_paragraphs.clear();
    int count = 0;
    m_presentation->slides()->getCount(&count);
    for (int slide = 0; slide < count; ++slide) {
        const std::vector<VynIndividualShape *> shapes = texts(slide, false);
        if (shapes.empty() || !isOutlineTitle(shapes.front()))
            m_paragraphs.push_back({ slide, nullptr, 0, 0, QString() });
        for (VynIndividualShape *shape : shapes) {
            const int below = isOutlineTitle(shape) ? 0 : 1;
            const auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
            if (!text) {
                m_paragraphs.push_back({ slide, shape, 0, below, QString() });
                continue;
            }
            int start = 0;
            for (const TxPara &para : text->data().paras) {
                const int level = below ? below + int(getPropBagValue(para.pap.get(), Pap::Level)) : 0;
                m_paragraphs.push_back({ slide, shape, start, level, text->data().text.mid(start, para.length - 1) });
                start += para.length;
            }
        }
    }
}

Outline::Place Outline::end() const
{
    return m_paragraphs.empty() ? Place()
                                : Place { int(m_paragraphs.size()) - 1, m_paragraphs.back().text.size() };
}

Outline::Place Outline::placeOf(const VynIndividualShape *shape, int position) const
{
    for (size_t i = 0; i < m_paragraphs.size(); ++i) {
        const Paragraph &paragraph = m_paragraphs[i];
        if (paragraph.shape == shape && position >= paragraph.start
            && position <= paragraph.start + paragraph.text.size())
            return { int(i), position - paragraph.start };
    }
    return {};
}

bool Outline::caretMoved(Place caret)
{
    const bool inside = caret.paragraph < int(m_paragraphs.size())
        && m_shown.count(m_paragraphs[size_t(caret.paragraph)].shape);
    if (m_shown.empty() || inside)
        return false;
    m_shown.clear();
    const size_t before = m_paragraphs.size();
    read();
    return m_paragraphs.size() != before;
}

bool Outline::wouldLoseContent(int firstSlide, int lastSlide) const
{
    for (int i = firstSlide; i <= lastSlide; ++i) {
        ISlide *slide = slideAt(i);
        const auto isContent = [](drawing::AbstractShape *shape) {
            const auto *placeholder = dynamic_cast<VynIndividualShape *>(shape);
            return !placeholder || !placeholder->isPlaceholder()
                || (!isOutlineText(placeholder) && !isHeaderFooterType(placeholder->placeholderType()) && hasContent(shape));
        };
        const auto *notes = slide->getNotesPage() ? GetPlaceholderShape(slide->getNotesPage(), PlaceholderBody) : nullptr;
        if (!collectSlideShapes(slide, isContent).empty() || (notes && notes->textFrame() && notes->textFrame()->hasText()))
            return true;
    }
    return false;
}

bool Outline::slidesThatGo(Place from, Place to, int *first, int *last) const
{
    if (to < from)
        std::swap(from, to);
    if (to.paragraph >= int(m_paragraphs.size()))
        return false;
    const Paragraph &begin = m_paragraphs[size_t(from.paragraph)], &end = m_paragraphs[size_t(to.paragraph)];
    // From title to title these are whole slides: the last one stays as it is.
    const bool whole = !from.offset && begin.startsSlide() && !to.offset && end.startsSlide();
    *first = begin.slide + !whole;
    *last = end.slide - whole;
    return begin.slide != end.slide;
}

VynIndividualShape *Outline::ensureShape(Place at)
{
    if (at.paragraph >= int(m_paragraphs.size()))
        return nullptr;
    const Paragraph &paragraph = m_paragraphs[size_t(at.paragraph)];
    if (paragraph.shape)
        return paragraph.shape;
    VynIndividualShape *made = slideAt(paragraph.slide)->addPlaceholder(PlaceholderTitle, false);
    read();
    return made;
}

VynIndividualShape *Outline::ensureBody(int slide)
{
    const std::vector<VynIndividualShape *> filled = texts(slide, false), all = texts(slide, true);
    if (!filled.empty() && !isOutlineTitle(filled.back()))
        return filled.back();
    const auto body = std::find_if(all.begin(), all.end(), [](const VynIndividualShape *shape) { return !isOutlineTitle(shape); });
    return body != all.end() ? *body : slideAt(slide)->addPlaceholder(PlaceholderBody, false);
}

void Outline::moveBodies(int from, int to, const VynIndividualShape *first)
{
    const std::vector<VynIndividualShape *> shapes = texts(from, true);
    for (auto one = first ? std::find(shapes.begin(), shapes.end(), first) : shapes.begin(); one != shapes.end(); ++one) {
        VynIndividualShape *shape = *one;
        KTextStreamBase *source = streamOf(shape);
        KTextStreamBase *target = source && source->GetLength() > 1 && !isOutlineTitle(shape) ? streamOf(ensureBody(to)) : nullptr;
        if (target)
            appendParagraphs(source, 0, source->GetLength() - 1, target);
    }
}

Outline::Place Outline::replace(Place from, Place to, const QString &text)
{
    if (m_paragraphs.empty()) {
        tv_stdptr<ISlide> first;
        insertSlide(m_presentation, 0, first.put());
        read();
    }
    if (to < from)
        std::swap(from, to);
    int firstGone = 0, lastGone = 0;
    if (slidesThatGo(from, to, &firstGone, &lastGone) && firstGone == m_paragraphs[size_t(from.paragraph)].slide) {
        for (int slide = lastGone; slide >= firstGone; --slide)
            m_presentation->slides()->remove(slideAt(slide));
        read();
        to = from;
    }
    VynIndividualShape *shape = ensureShape(from);
    KTextStreamBase *stream = streamOf(shape);
    if (!stream)
        return from;
    const Paragraph first = m_paragraphs[size_t(from.paragraph)], last = m_paragraphs[size_t(to.paragraph)];
    const int pos = first.start + from.offset;
    m_shown = { shape };
    if (last.shape == shape) {
        const int removed = last.start + to.offset - pos;
        if (text.isEmpty())
            deleteText(stream, pos, removed);
        else
            stream->InsertText(pos, removed, wstr(text), text.size(), nullptr, 0);
        finish(first.slide, first.slide);
        return placeOf(shape, pos + text.size());
    }

    // What is left of the last paragraph closes up to the first; the paragraphs behind it stay where they are, unless
    // their slide has lost its title.
    deleteText(stream, pos, stream->GetLength() - 1 - pos);
    KTextStreamBase *tail = streamOf(last.shape);
    if (tail) {
        copyText(tail, last.start + to.offset, last.text.size() - to.offset, stream, pos, false);
        deleteText(tail, 0, last.start + last.text.size() + 1);
    }
    if (!text.isEmpty())
        stream->InsertText(pos, 0, wstr(text), text.size(), nullptr, 0);
    const std::vector<VynIndividualShape *> all = texts(first.slide, true);
    for (auto one = std::find(all.begin(), all.end(), shape) + 1; one < all.end() && *one != last.shape; ++one)
        deleteText(streamOf(*one), 0, streamOf(*one)->GetLength());
    if (first.slide != last.slide) {
        moveBodies(last.slide, first.slide, last.shape);
        for (int slide = last.slide; slide > first.slide; --slide)
            m_presentation->slides()->remove(slideAt(slide));
    }
    finish(first.slide, first.slide);
    return placeOf(shape, pos + text.size());
}

Outline::Place Outline::paste(Place from, Place to, const QString &text)
{
    QString plain = text;
    plain.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(QChar::ParagraphSeparator, QLatin1Char('\n'));
    plain.replace(QLatin1Char('\r'), QLatin1Char('\n')).replace(QChar::LineSeparator, QChar(TxLineBreak));
    const QStringList lines = plain.split(QLatin1Char('\n'));
    Place caret = replace(from, to, lines.first());
    for (int i = 1; i < lines.size(); ++i) {
        caret = breakParagraph(caret);
        caret = replace(caret, caret, lines.at(i));
    }
    return caret;
}

Outline::Place Outline::breakParagraph(Place at)
{
    VynIndividualShape *shape = ensureShape(at);
    KTextStreamBase *stream = streamOf(shape);
    if (!stream)
        return at;
    const Paragraph paragraph = m_paragraphs[size_t(at.paragraph)];
    const int pos = paragraph.start + at.offset;
    if (!isOutlineTitle(shape)) {
        stream->InsertParagraph(pos);
        m_shown = { shape };
        finish(paragraph.slide, paragraph.slide);
        return placeOf(shape, pos + 1);
    }

    // The text stays with all that the slide holds below its title, and a new slide takes the other part of the title.
    m_shown.clear();
    const std::vector<VynIndividualShape *> all = texts(paragraph.slide, true);
    const bool before = pos == 0 ? stream->GetLength() > 1
                                 : std::any_of(all.begin(), all.end(), [](const VynIndividualShape *one) {
                                       return !isOutlineTitle(one) && one->textFrame()->hasText();
                                   });
    const int slide = paragraph.slide + (before ? 0 : 1);
    tv_stdptr<ISlide> added;
    if (FAILED(insertSlide(m_presentation, slide, added.put())))
        return at;
    const std::vector<VynIndividualShape *> fresh = texts(slide, true);
    const int from = before ? 0 : pos, length = before ? pos : stream->GetLength() - 1 - pos;
    KTextStreamBase *title = !fresh.empty() && isOutlineTitle(fresh.front()) ? streamOf(fresh.front()) : nullptr;
    if (title && length > 0) {
        copyText(stream, from, length, title, 0, false);
        deleteText(stream, from, length);
    }
    finish(slide, slide + 1);
    return before ? placeOf(shape, 0) : placeOf(title ? fresh.front() : nullptr, 0);
}

Outline::Place Outline::goOn(Place at)
{
    if (m_paragraphs.empty())
        return replace(at, at, QString());
    const Paragraph paragraph = m_paragraphs[size_t(at.paragraph)];
    const std::vector<VynIndividualShape *> all = texts(paragraph.slide, true);
    auto next = std::find(all.begin(), all.end(), paragraph.shape);
    next = next == all.end() ? all.begin() : next + 1;
    if (next != all.end()) {
        m_shown = { *next };
        read();
        return placeOf(*next, 0);
    }
    tv_stdptr<ISlide> added;
    insertSlide(m_presentation, paragraph.slide + 1, added.put());
    read();
    for (size_t i = size_t(at.paragraph); i < m_paragraphs.size(); ++i) {
        if (m_paragraphs[i].slide > paragraph.slide)
            return { int(i), 0 };
    }
    return at;
}

void Outline::finish(int firstSlide, int lastSlide)
{
    read();
    int count = 0;
    m_presentation->slides()->getCount(&count);
    for (int slide = qMax(0, firstSlide); slide <= qMin(lastSlide, count - 1); ++slide) {
        for (VynIndividualShape *shape : texts(slide, false)) {
            // Elsewhere it is fitted when it is shown.
            const auto &visuals = shape->textFrame()->visuals();
            if (auto *visual = visuals.empty()
                    ? nullptr
                    : dynamic_cast<drawing::AbstractTextframeVisual *>(visuals.front().visual))
                visual->autoFit(0);
        }
    }
}

bool Outline::canIndent(int first, int last, int by) const
{
    for (int i = first; i <= last; ++i) {
        const Paragraph &paragraph = m_paragraphs[size_t(i)];
        const bool isFirstSlide = !paragraph.level && !paragraph.slide;
        if (by < 0 ? !paragraph.level : paragraph.level >= MostLevels || isFirstSlide)
            return false;
    }
    return !m_paragraphs.empty();
}

/// With the text behind it, the paragraph becomes a slide of its own.
void Outline::promote(const Paragraph &paragraph)
{
    KTextStreamBase *source = streamOf(paragraph.shape);
    tv_stdptr<ISlide> added;
    if (!source || FAILED(insertSlide(m_presentation, paragraph.slide + 1, added.put())))
        return;
    const std::vector<VynIndividualShape *> fresh = texts(paragraph.slide + 1, true), old = texts(paragraph.slide, false);
    KTextStreamBase *title = !fresh.empty() && isOutlineTitle(fresh.front()) ? streamOf(fresh.front()) : nullptr;
    if (!title)
        return;
    copyText(source, paragraph.start, paragraph.text.size(), title, 0, false);
    const int rest = paragraph.start + paragraph.text.size() + 1, length = source->GetLength() - 1 - rest;
    if (length > 0) {
        if (KTextStreamBase *body = streamOf(ensureBody(paragraph.slide + 1)))
            appendParagraphs(source, rest, length, body);
    }
    const auto next = std::find(old.begin(), old.end(), paragraph.shape) + 1;
    if (next != old.end())
        moveBodies(paragraph.slide, paragraph.slide + 1, *next);
    for (auto one = next; one != old.end(); ++one)
        deleteText(streamOf(*one), 0, streamOf(*one)->GetLength());
    // The mark before it goes, too, or an empty paragraph would stay.
    const int from = qMax(0, paragraph.start - 1);
    deleteText(source, from, source->GetLength() - 1 - from);
}

Outline::Place Outline::indent(int first, int last, int by, Place caret)
{
    if (!canIndent(first, last, by))
        return caret;
    const std::vector<Paragraph> before = m_paragraphs;
    // From behind: what comes before keeps its place.
    for (int i = last; i >= first; --i) {
        const Paragraph &paragraph = before[size_t(i)];
        if (paragraph.level + by > 0 && paragraph.level > 0) {
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            level.set(Pap::Level, paragraph.level - 1 + by);
            streamOf(paragraph.shape)->SetParaProp({ paragraph.start, 0 }, level.get(), TxMerge, 0, 0);
        } else if (by < 0) {
            promote(paragraph);
        } else if (paragraph.startsSlide()) {
            VynIndividualShape *target = ensureBody(paragraph.slide - 1);
            KTextStreamBase *body = streamOf(target), *title = streamOf(paragraph.shape);
            if (!body)
                continue;
            const bool hasText = title && title->GetLength() > 1;
            // An empty title goes, unless somebody is about to write there.
            if (hasText || i == caret.paragraph) {
                if (body->GetLength() > 1)
                    body->InsertParagraph(body->GetLength() - 1);
                if (hasText)
                    copyText(title, 0, title->GetLength() - 1, body, body->GetLength() - 1, false);
                else
                    m_shown = { target };
                zav::KPropertyBagRef level(getDefaultParaPropTable());
                level.set(Pap::Level, 0);
                body->SetParaProp({ body->GetLength() - 1, 0 }, level.get(), TxMerge, 0, 0);
            }
            const std::vector<VynIndividualShape *> texts = this->texts(paragraph.slide, false);
            if (!texts.empty())
                moveBodies(paragraph.slide, paragraph.slide - 1, texts.front());
            m_presentation->slides()->remove(slideAt(paragraph.slide));
        }
    }
    finish(before[size_t(first)].slide - 1, before[size_t(last)].slide + last - first + 1);
    // All paragraphs are still there, in the same order, but for empty titles.
    return { qBound(0, caret.paragraph, qMax(0, int(m_paragraphs.size()) - 1)), caret.offset };
}
