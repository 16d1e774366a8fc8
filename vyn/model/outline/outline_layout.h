#pragma once
#include "core/text/text_layout.h"
#include "vyn/model/textview/text_view_hit.h"

#include <map>
#include <set>

class KVynOutlineTextStream;

/// Lays out what people see of the outline, and what lies around the caret. All other paragraphs stand as empty lines of
/// about the right number, so that neither a look at thousands of slides nor a change to all of them takes long.
class KVynOutlineTextViewHit : public KVynTextViewHit {
public:
    HRESULT _Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache) override;

protected:
    bool isReady() override;

private:
    using Paragraph = std::shared_ptr<const TxParagraph>;
    /// A title or text.
    struct Known {
        const AbstractTextStream *text;
        uint32_t revision;
        int slide; ///< whose number its fields show
        bool isTitle;
        bool isGuessed;
        int count, first, firstField; ///< paragraphs; the others are counted through the outline
        std::vector<Paragraph> paragraphs;
    };
    /// A paragraph that stays where people see it.
    struct Anchor {
        const AbstractTextStream *text = nullptr;
        int paragraph = 0; ///< of the text
        double below = 0; ///< the top of the view
    };

    void listTexts(KVynOutlineTextStream *outline, const TxLayout &layout, TxSourceReader &reader);
    void read(Known &known, const TxLayout &layout, TxSourceReader &reader);
    Paragraph guess(bool isTitle, int length, const TxLayout &layout);
    /// Indices of guessed ones in the view and within a page of the caret.
    std::set<size_t> missing(const ZavRenderCache &text) const;
    size_t holderOf(int paragraph) const;
    Anchor anchor(const ZavRenderCache *text) const;
    void keep(const Anchor &anchor, const ZavRenderCache &text);

    std::vector<Known> m_known;
    std::map<int, Paragraph> m_guesses[2]; ///< texts and titles, by length
    TxParaSource m_examples[2]; ///< of their formats
    double m_width = 0;
    QRgb m_color = 0;
};
