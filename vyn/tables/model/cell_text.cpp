/*
 * Measures the texts of cells and carries text and formats from one to another. Formats travel
 * between the streams as property bags; lists need a detour, as a list number counts only within
 * its own stream. Positions rest on a closing mark at the end of a stream, so a length of 1 means
 * an empty text.
 */
#include "vyn/tables/model/cell_text.h"

#include "core/base/units.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/text/table_cell_text.h"

#include <cmath>

using zav::KPropertyBag;
using zav::KPropertyBagRef;
using zbase::tv_stdptr;

namespace objtable {

TextWidths widthsOf(const VynObjTableTextFrame *text, drawing::IThemeAgent *theme)
{
    constexpr double Spare = 1.02;
    AbstractTextStream *stream = text ? text->textstream() : nullptr;
    if (!stream)
        return {};
    TxLayout letters;
    letters.theme = theme;
    const auto layout = letters.layOut(stream, nullptr);
    const auto room = [](double twips) { return std::ceil(twips * Spare * EmuPerTwip); };
    TextWidths widths { room(layout->naturalWidth()), 0 };
    const QString words = stream->text();
    for (int i = 0, word = 0; i < words.size(); ++i) {
        const bool isSpace = words[i].isSpace();
        // A word ends at a space, behind a hyphen or at the last letter. In "re-do it" the carets
        // 0 and 3, 3 and 5, 6 and 8 are compared, which leaves out the space. The distance is
        // absolute, since carets run backwards in text from right to left.
        if (!isSpace && words[i] != QLatin1Char('-') && i + 1 < words.size())
            continue;
        widths.word = std::max(widths.word, room(std::abs(layout->caret(i + !isSpace).x() - layout->caret(word).x())));
        word = i + 1;
    }
    return widths;
}

static KTextStreamBase *streamOf(VynObjTableTextFrame *frame)
{
    return dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
}

/// Lists are entries of the text that holds them.
static void copyParagraphFormat(KTextStreamBase *from, int paragraph, KTextStreamBase *to, int position)
{
    tv_stdptr<KPropertyBag> bag;
    if (FAILED(from->GetCurPapx(paragraph, bag.put(), nullptr, 0)))
        return;
    KPropertyBagRef own(bag.get());
    // A number that names a list of the source is exchanged for the one its entry has in the
    // target. Others, such as -1, go over unchanged.
    const int list = own.has(Pap::ListId) ? int(own.value(Pap::ListId)) : -1;
    if (list >= 0 && list < from->data().lists.size())
        own.set(Pap::ListId, to->ensureListEntry(from->data().lists.at(list)));
    to->SetParaProp({ position, 1 }, own.get(), 0, 0, 0);
}

void _synchronizeTextFontInfo(VynObjTableTextFrame *from, VynObjTableTextFrame *to)
{
    KTextStreamBase *source = streamOf(from), *target = streamOf(to);
    if (!source || !target)
        return;
    const int last = source->GetLength() - 1, mark = target->GetLength() - 1;
    int start = 0;
    const int line = source->data().paraAt(last, &start);
    const KPropertyBagRef words = source->data().lookOfWords({ start, last - start });
    // An empty last paragraph has no words to ask, so the look of new letters at the closing mark
    // serves instead.
    const KPropertyBagRef look = words ? words : source->data().lookOfNew(last, 0);
    target->SetTextProp({ mark, 1 }, look.get(), 0, 0, 0, nullptr);
    copyParagraphFormat(source, line, target, mark);
    // Words bring their direction along: figures in a new row below a name in Arabic would stand reversed.
    txFollowLetters(target, { mark, 0 }, source->data().text.mid(start, last - start));
}

void appendText(VynObjTableTextFrame *from, VynObjTableTextFrame *to)
{
    KTextStreamBase *source = streamOf(from), *target = streamOf(to);
    if (!source || !target || source->GetLength() <= 1)
        return;
    if (target->GetLength() > 1)
        target->InsertParagraph(target->GetLength() - 1);
    // Taken after the new paragraph is in, so that it points at the closing mark behind all that
    // was there.
    const int start = target->GetLength() - 1, length = source->GetLength() - 1;
    int span = source->LocateSpanGCP(0);
    do {
        tv_stdptr<KPropertyBag> run;
        TxBeanGCPRange range {};
        if (FAILED(source->GetCurChpx(span, run.put(), &range)) || range.start >= length)
            break;
        const int end = std::min(range.start + range.length, length);
        // Fields go over singly, plain letters in stretches up to the next field. Both keep their
        // distance from the start: source position 5 lands at start + 5.
        for (int position = range.start; position < end;) {
            tv_stdptr<KPlaceholderFilter> field;
            if (source->GetPlaceholder(position, field.put()) == S_OK) {
                target->InsertPlaceholderRaw(start + position++, field.get(), run.get());
                continue;
            }
            int next = position + 1;
            while (next < end && source->GetPlaceholder(next, nullptr) != S_OK)
                ++next;
            target->InsertTextEx(start + position, 0, source->GetTextContent(position), next - position, run.get(), 0);
            position = next;
        }
    } while (SUCCEEDED(source->NextSpan(span)));
    // Formats come last, when the paragraphs they belong to exist in the target.
    for (int paragraph = 0; paragraph < source->GetParaCount(); ++paragraph) {
        tv_stdptr<KPropertyBag> format;
        TxBeanGCPRange range {};
        if (SUCCEEDED(source->GetCurPapx(paragraph, format.put(), &range, 0)))
            copyParagraphFormat(source, paragraph, target, start + range.start);
    }
}

}
