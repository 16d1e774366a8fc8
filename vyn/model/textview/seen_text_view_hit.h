#pragma once
#include "core/text/text_layout.h"
#include "vyn/model/textview/text_view_hit.h"

#include <map>
#include <set>

/// Lays out what people see of a long text, and what lies around the caret. All other paragraphs stand as empty lines of about the right number,
/// so that neither a look at thousands of them nor a change to all takes long.
class SeenTextViewHit : public KVynTextViewHit {
public:
    HRESULT _Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache) override;

protected:
    /// Paragraphs that are laid out together. Lists begin anew with each.
    struct Part {
        quintptr id; ///< stays when others are changed; 0: unknown
        uint32_t revision;
        int slide; ///< whose number its fields show
        bool isTitle;
        QString letters;
        int length; ///< with its last mark, which the letters may lack
        int firstPara, firstField; ///< counted through the whole text
    };
    virtual std::vector<Part> parts(ITextStream *stream) = 0;
    bool isReady() override;
    /// They look different, or all of the text is laid out in another way.
    void forgetParts();

private:
    using Paragraph = std::shared_ptr<const TxParagraph>;
    struct Known {
        quintptr id;
        uint32_t revision;
        int slide;
        bool isTitle;
        bool isGuessed;
        int count, first, firstField;
        std::vector<Paragraph> paragraphs;
    };
    /// A paragraph that stays where people see it.
    struct Anchor {
        quintptr part = 0;
        int paragraph = 0; ///< of the part
        double below = 0; ///< the top of the view
    };

    void listParts(ITextStream *stream, const TxLayout &layout, TxSourceReader &reader);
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
