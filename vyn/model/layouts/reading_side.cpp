#include "vyn/model/layouts/reading_side.h"

#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <functional>

static bool runsOtherwise(KTextParaBase *para)
{
    return txRunsToLeft(para) != bool(int(para->GetStyleProp(Pap::RightToLeft, nullptr)) & 1);
}

static void editTurnedLines(AbstractTextStream *text, const std::function<bool(KTextParaBase *, int side, int otherSide)> &edit)
{
    txEditParagraphs(text, { 0, text->GetLength() }, [&edit](KTextParaBase *para) {
        const bool toLeft = txRunsToLeft(para);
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
            return isAtSide && int(para->GetStyleProp(Pap::Alignment, nullptr)) == otherSide && SUCCEEDED(para->ClearProp(Pap::Alignment));
        });
    });
}

void takeReadingSide(AbstractTextStream *text)
{
    editTurnedLines(text, [](KTextParaBase *para, int side, int otherSide) {
        int isInherited = 0;
        const bool isAtOther = int(para->GetPropA(Pap::Alignment, &isInherited, nullptr)) == otherSide;
        return isAtOther && isInherited && SUCCEEDED(para->SetAlignment(side));
    });
    txTurnColumns(text);
}

void takeReadingSide(ISlideBase *slide)
{
    eachText(slide, [](AbstractTextStream *text) { takeReadingSide(text); });
}
