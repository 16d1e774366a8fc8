/*
 * Reduces a selection of texts to one representative of each look, so that reading their common
 * formats stays cheap. Shapes enter through one oneOfEach, which skips those whose content says
 * its texts are alike, and go on to the other, which compares their frames by Look. The kept
 * frames are stored with the selection and the document's change number; as long as both still
 * match, the search isn't run again. The TextTarget is built anew from the kept frames on each
 * call.
 */
#include "core/edit/alike_texts.h"

#include "core/drawing/shape.h"
#include "core/edit/selected_formats.h"
#include "core/layer/root_model.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/tx_data.h"

#include <algorithm>
#include <typeinfo>
#include <vector>

namespace drawing {

static bool isSame(const zav::KPropertyBag *a, const zav::KPropertyBag *b) { return a == b || isEqualPropertyBag(a, b); }

/// Letters for which one font is enough, whichever they are.
static bool isPlain(const QString &text)
{
    // The last character isn't looked at: ab and a paragraph end are plain, a space between the
    // two letters would spoil it. The size test comes first, since an empty text has no end() - 1.
    return text.size() > 1 && std::all_of(text.begin(), text.end() - 1, [](QChar one) { return one > u' ' && one < u'\x7f'; });
}

static bool isAlike(const TxData &a, const TxData &b)
{
    const auto isSameSpan = [](const TxSpan &one, const TxSpan &other) { return isSame(one.chp.get(), other.chp.get()); };
    const auto isSamePara = [](const TxPara &one, const TxPara &other) { return isSame(one.pap.get(), other.pap.get()); };
    // Asking a alone is enough: std::equal below also fails when b has another number of spans or
    // paragraphs.
    const bool isOneRun = a.spans.size() == 1 && a.paras.size() == 1;
    return a.textType == b.textType && a.lists == b.lists && a.fields.isEmpty() && b.fields.isEmpty()
        && std::equal(a.spans.begin(), a.spans.end(), b.spans.begin(), b.spans.end(), isSameSpan)
        && std::equal(a.paras.begin(), a.paras.end(), b.paras.begin(), b.paras.end(), isSamePara)
        && (a.text == b.text || (isOneRun && isPlain(a.text) && isPlain(b.text)));
}

/// Each text may have a sheet of its own, mostly without a word in it.
static bool isAlike(const zav::KStyleSheet *a, const zav::KStyleSheet *b)
{
    if (a == b)
        return true;
    // i / 2 is the level and i % 2 the second argument, so i = 5 compares level(2, 1) of both
    // sheets.
    for (int i = 0; i <= 2 * TxMaxLevel + 1; ++i) {
        const zav::KStyle *one = a->level(i / 2, i % 2), *other = b->level(i / 2, i % 2);
        const TxListEntry *list = one ? one->list() : nullptr, *otherList = other ? other->list() : nullptr;
        if (!one != !other || (one && !isSame(one->bag(), other->bag())) || !list != !otherList || (list && !(*list == *otherList)))
            return false;
    }
    return true;
}

namespace {

/// All that a text's formats come from.
struct Look {
    explicit Look(AbstractTextFrame *shown)
        : frame(shown)
        , text(dynamic_cast<const KTextStreamBase *>(shown->ensureTextStream()))
        , sheets(shown->getTextStyleSheets())
    {
        sheets.erase(std::remove_if(sheets.begin(), sheets.end(), [](const zav::KStyleSheet *sheet) { return sheet->isEmpty(); }), sheets.end());
    }
    bool operator==(const Look &other) const
    {
        const auto isSameSheet = [](const zav::KStyleSheet *a, const zav::KStyleSheet *b) { return isAlike(a, b); };
        // A frame whose stream isn't a KTextStreamBase equals no other, however similar, and so is
        // kept.
        return text && other.text && typeid(*frame) == typeid(*other.frame) && frame->frameData().isEqual(&other.frame->frameData())
            && std::equal(sheets.begin(), sheets.end(), other.sheets.begin(), other.sheets.end(), isSameSheet)
            && isAlike(text->data(), other.text->data());
    }

    AbstractTextFrame *frame;
    const KTextStreamBase *text;
    QList<zav::KStyleSheet *> sheets;
};

}

TextTarget AlikeTexts::oneOfEach(const std::vector<const void *> &selected, const AbstractRootModel *document, const std::function<Texts()> &find)
{
    constexpr size_t FewTakeTurns = 4;
    if (!document || document->changeNumber() != m_changeNumber || selected != m_selected) {
        m_kept.clear();
        std::vector<Look> looks;
        for (AbstractTextFrame *frame : find()) {
            if (!frame->isPlaceHolder()) { // these have more to tell
                const Look look(frame);
                // Just the last four looks are searched, which bounds the comparisons per frame.
                // With six looks, last points at the third; a look that returns after four others
                // is kept a second time.
                const auto last = looks.size() > FewTakeTurns ? looks.end() - FewTakeTurns : looks.begin();
                if (std::find(last, looks.end(), look) != looks.end())
                    continue;
                looks.push_back(look);
            }
            m_kept.emplace_back(frame);
        }
        m_selected = selected;
        m_changeNumber = document ? document->changeNumber() : 0; // some texts are made when somebody looks
    }
    std::vector<TextPiece> texts;
    for (AbstractTextFrame *frame : m_kept)
        texts.push_back(wholeText(frame));
    return TextTarget(std::move(texts));
}

TextTarget AlikeTexts::oneOfEach(const QList<AbstractShape *> &shapes)
{
    return oneOfEach({ shapes.begin(), shapes.end() }, shapes.isEmpty() ? nullptr : shapes.first()->getRoot(), [&shapes] {
        QList<AbstractShape *> others;
        const IAlikeContent *last = nullptr;
        for (AbstractShape *shape : shapes) {
            const auto *content = dynamic_cast<const IAlikeContent *>(shape->getGraphicData());
            if (last && content && content->hasTextsLike(*last))
                continue;
            others.append(shape);
            // A shape without such content leaves last alone, so two alike contents are still
            // compared across it.
            last = content ? content : last;
        }
        return textFramesIn(others);
    });
}

}
