/*
 * Keeps the side of lines and the order of figures when a slide's layout or design changes. For
 * sides, leaveReadingSide clears a line's own alignment before the change, and takeReadingSide
 * sets it afterwards from what is then inherited. For figures, the constructor of OrderOfFigures
 * notes lines before the change, and keep turns back those that run to the left after it.
 */
#include "vyn/model/layouts/reading_side.h"

#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/written_language.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/text/find_text.h"

#include <algorithm>
#include <functional>
#include <set>

static bool runsOtherwise(KTextParaBase *para)
{
    return txRunsToLeft(para) != bool(int(para->GetStyleProp(Pap::RightToLeft, nullptr)) & 1);
}

static void editTurnedLines(AbstractTextStream *text, const std::function<bool(KTextParaBase *, int side, int otherSide)> &edit)
{
    txEditParagraphs(text, { 0, text->GetLength() }, [&edit](KTextParaBase *para) {
        const bool toLeft = txRunsToLeft(para);
        // A line that runs to the left begins at the right, so side is right and otherSide left;
        // for other lines it is the reverse. Lines that run as their style says never reach edit.
        return runsOtherwise(para) && edit(para, toLeft ? TxAlignRight : TxAlignLeft, toLeft ? TxAlignLeft : TxAlignRight);
    });
}

static void eachText(ISlideBase *slide, const std::function<void(AbstractTextStream *)> &visit)
{
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const drawing::AbstractTextFrame *frame = shape->hasTextFrame() ? shape->textFrame() : nullptr;
        if (frame && frame->hasText())
            visit(frame->textstream());
    }
}

void leaveReadingSide(ISlideBase *slide)
{
    eachText(slide, [](AbstractTextStream *text) {
        editTurnedLines(text, [](KTextParaBase *para, int side, int otherSide) {
            int isInherited = 0;
            const bool isAtSide = int(para->GetPropA(Pap::Alignment, &isInherited, nullptr)) == side && !isInherited;
            // An Arabic line set right over a style that says left loses its own value. Over a
            // centred style it keeps it, since clearing would centre the line.
            return isAtSide && int(para->GetStyleProp(Pap::Alignment, nullptr)) == otherSide && SUCCEEDED(para->ClearProp(Pap::Alignment));
        });
    });
}

void takeReadingSide(AbstractTextStream *text)
{
    editTurnedLines(text, [](KTextParaBase *para, int side, int otherSide) {
        int isInherited = 0;
        // Centred lines are not at otherSide, and a side set on the paragraph itself is not
        // inherited, so both stay. An Arabic line that inherits left gets right.
        const bool isAtOther = int(para->GetPropA(Pap::Alignment, &isInherited, nullptr)) == otherSide;
        return isAtOther && isInherited && SUCCEEDED(para->SetAlignment(side));
    });
    txTurnColumns(text);
}

void takeReadingSide(ISlideBase *slide)
{
    eachText(slide, [](AbstractTextStream *text) { takeReadingSide(text); });
}

/// Several figures, or the sign before one, would change their places.
static bool hasFiguresToTurn(const QString &line)
{
    const std::vector<bool> areTurned = charactersToLeft(line, true);
    int pieces = 0;
    bool isWithin = false;
    for (int i = 0; i < line.size(); ++i) {
        const bool isSign = line[i] == QLatin1Char('-') || line[i] == QLatin1Char('+') || line[i] == QChar(0x2212);
        if (areTurned[size_t(i)] && isSign && i + 1 < line.size() && line[i + 1].isDigit())
            return true;
        // A piece begins at a digit and goes on through characters that are not turned. In "70 :
        // 30", if the characters between are turned, 30 counts as a second piece and the answer is
        // true; "70" alone makes one.
        pieces += !isWithin && line[i].isDigit();
        isWithin = !areTurned[size_t(i)] && (isWithin || line[i].isDigit());
    }
    return pieces > 1;
}

static bool hasLettersToLeft(ISlide *slide)
{
    const std::vector<drawing::AbstractTextFrame *> texts = textsOf(slide);
    return std::any_of(texts.begin(), texts.end(), [](const drawing::AbstractTextFrame *frame) { return txHasLettersToLeft(frame->textstream()->text()); });
}

OrderOfFigures::OrderOfFigures(const std::vector<ISlide *> &slides)
    : m_slides(slides)
{
    for (ISlide *slide : slides) {
        for (drawing::AbstractTextFrame *frame : textsOf(slide)) {
            AbstractTextStream *text = frame->textstream();
            for (int i = 0; i < text->GetParaCount(); ++i) {
                zbase::tv_stdptr<KTextParaBase> para;
                TxBeanGCPRange where;
                if (SUCCEEDED(text->GetCurTextPara(i, para.put(), &where)) && !txRunsToLeft(para.get())
                    && hasFiguresToTurn(text->text(where.start, where.length - 1)))
                    m_lines.push_back({ frame, where.start });
            }
        }
    }
    // Lines exist only if there was a slide to find them in, so front() is not reached with an
    // empty list.
    const std::vector<ISlide *> all = m_lines.empty() ? std::vector<ISlide *>() : slidesOf(slides.front()->getPresentation());
    // The whole presentation is asked, not only the given slides: one text with letters that run
    // to the left drops all noted lines.
    if (std::any_of(all.begin(), all.end(), hasLettersToLeft))
        m_lines.clear();
}

void OrderOfFigures::keep() const
{
    std::set<const drawing::AbstractTextFrame *> left; // a date may have gone with its place
    for (ISlide *slide : m_lines.empty() ? std::vector<ISlide *>() : m_slides) {
        const std::vector<drawing::AbstractTextFrame *> texts = textsOf(slide);
        left.insert(texts.begin(), texts.end());
    }
    for (const Line &line : m_lines) {
        // The noted frame may be gone, so its pointer is only compared with those now on the
        // slides before it is used.
        if (!left.count(line.text))
            continue;
        txEditParagraphs(line.text->textstream(), { line.start, 0 }, [](KTextParaBase *para) {
            int list = TxNoList;
            para->GetListType(&list, nullptr);
            return txRunsToLeft(para) && list == TxNoList && SUCCEEDED(para->SetPropA(Pap::RightToLeft, 0, 0));
        });
    }
}
