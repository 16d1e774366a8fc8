#pragma once
// Stretches of texts, and the one way to read and change their letters and paragraphs.
#include "core/layer/model.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"

#include <vector>

namespace drawing {
class TextSelection;
}

/// What a format at a caret is for.
enum class AtCaret {
    Typing, ///< what is typed there next
    Word ///< the word that the caret stands in; at its ends, as Typing
};

/// A stretch of one text. Follows the text while it is edited; dead once its frame has left the document.
class TextPiece {
public:
    explicit TextPiece(IKTextRange *range)
        : m_range(range)
        , m_frame(range->GetTextStream()->GetTextFrame())
    {
    }

    bool isAlive() const { return m_frame && frame()->isInUse(); }
    IKTextRange *range() const { return m_range.get(); }
    drawing::AbstractTextFrame *frame() const { return static_cast<drawing::AbstractTextFrame *>(m_frame.get()); }
    AbstractTextStream *stream() const { return frame()->textstream(); }
    /// The shape that holds the text, also that of a table's cell.
    drawing::AbstractShape *shape() const;

    int start() const { return where().start; }
    int length() const { return where().length; }
    TxBeanGCPRange where() const;
    /// The characters that callers count: without the paragraph mark that ends every text.
    TxBeanGCPRange visible() const;
    QString text() const;
    /// What the first character looks like; a copy. Never null.
    zbase::tv_stdptr<KTextFontBase> font() const;
    /// Another stretch of the same text.
    TextPiece part(const TxBeanGCPRange &range) const;
    /// The caret that blinks just here in the active window, with the format of what is typed next; else null.
    drawing::TextSelection *caret() const;

private:
    zbase::tv_stdptr<IKTextRange> m_range;
    ObjectRef<AbstractModel> m_frame;
};

/// What people have marked in the text, in the active window; null when nobody looks at it.
drawing::TextSelection *shownSelection(drawing::AbstractTextFrame *frame);

/// The text of a frame without its last mark; made when there is none yet.
TextPiece wholeText(drawing::AbstractTextFrame *frame);

/// All texts that are read and changed together: mostly one, several for a range of shapes.
class TextTarget {
public:
    TextTarget() = default;
    explicit TextTarget(IKTextRange *range) { m_pieces.emplace_back(range); }
    explicit TextTarget(std::vector<TextPiece> pieces)
        : m_pieces(std::move(pieces))
    {
    }

    /// It never stood for a text.
    bool isEmpty() const { return m_pieces.empty(); }
    /// The first text's frame; null when it was deleted meanwhile.
    AbstractModel *owner() const { return isEmpty() || !first().isAlive() ? nullptr : frame(); }
    bool isAlive() const { return owner() != nullptr; }
    /// Those that are still there.
    std::vector<TextPiece> pieces() const;
    /// The same characters in the texts that store them: a pane may show several as one.
    TextTarget stored() const;

    // Of the first piece. Ask isAlive first.
    const TextPiece &first() const { return m_pieces.front(); }
    IKTextRange *range() const { return first().range(); }
    drawing::AbstractTextFrame *frame() const { return first().frame(); }
    AbstractTextStream *stream() const { return first().stream(); }
    int start() const { return first().start(); }
    int length() const { return first().length(); }
    QString text() const { return first().text(); }

    /// What runs look like, in order, until the first answer but S_OK. An empty text has the format that typing takes.
    using FontVisit = std::function<HRESULT(IKTextFont *, const TextPiece &run)>;
    HRESULT readRuns(const FontVisit &visit) const;
    /// The same for paragraphs that the pieces touch.
    using ParaVisit = std::function<HRESULT(KTextParaBase *, const TextPiece &para)>;
    HRESULT readParas(const ParaVisit &visit) const;

    // Within the caller's step. What is set here is stored; on masters it goes to the styles of the levels. An empty piece
    // stands for a caret there; without one nothing changes, and the answer is S_FALSE.
    /// Sets the same for all characters of a piece. The format says nothing at first.
    HRESULT changeFonts(const FontVisit &change, AtCaret atCaret = AtCaret::Typing) const;
    /// Changes the format that each run has.
    HRESULT changeRuns(const FontVisit &change, AtCaret atCaret = AtCaret::Typing) const;
    HRESULT changeParas(const ParaVisit &change) const;

    /// The texts are fitted anew after it, with those that edits inside of this one change.
    HRESULT editAndFit(const std::function<HRESULT()> &edit) const;

private:
    std::vector<TextPiece> m_pieces;
};

/// A control that knows which texts a format is for; the innermost one is asked. Found by dynamic_cast.
class ISelectedTexts {
public:
    /// The selected text or the caret, else all text of what is selected. forChange: also of shapes that had none so far.
    virtual TextTarget selectedTexts(bool forChange) = 0;
    /// Quicker, for buttons.
    virtual bool hasSelectedTexts() { return !selectedTexts(false).isEmpty(); }

protected:
    ~ISelectedTexts() = default;
};
