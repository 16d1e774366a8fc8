#pragma once
// The text behind ranges, fonts and paragraph formats, and the one way to read and change it.
#include "core/layer/model.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "vyn/api/framework/api_call.h"

#include <vector>

/// A stretch of one text. Follows the text while it is edited; dead once its frame has left the document.
class TextPiece {
public:
    explicit TextPiece(IKTextRange *range)
        : m_range(range)
        , m_frame(range->GetTextStream()->GetTextFrame())
    {
    }

    IKDocument *document() const { return m_frame.get() ? documentOf(m_frame.get()) : nullptr; }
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

private:
    zbase::tv_stdptr<IKTextRange> m_range;
    ObjectRef<AbstractModel> m_frame;
};

/// All texts that one automation object stands for: mostly one, several for a range of shapes.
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
    /// Null when everything was deleted meanwhile.
    IKDocument *document() const;
    bool isAlive() const { return document() != nullptr; }
    /// Those that are still there.
    std::vector<TextPiece> pieces() const;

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

    // Within the caller's step. What is set here is stored; on masters it goes to the styles of the levels.
    /// Sets the same for all characters of a piece.
    HRESULT changeFonts(const FontVisit &change) const;
    /// Looks at each run first: toggles and the like.
    HRESULT changeRuns(const FontVisit &change) const;
    HRESULT changeParas(const ParaVisit &change) const;

    /// edit: HRESULT (), inside one undo step. The texts are fitted anew after it.
    template <class Edit, class... Arguments>
    HRESULT change(
        IKCoreObject *self, const char *object, const char *method, Edit &&edit, const Arguments &...arguments) const
    {
        return apiCall(
            self, document(), object, method, [&] { return editAndFit(edit); }, arguments...);
    }
    /// The same under a name for people.
    HRESULT changeAs(const WCHAR *name, const std::function<HRESULT()> &edit) const;

private:
    HRESULT editAndFit(const std::function<HRESULT()> &edit) const;

    std::vector<TextPiece> m_pieces;
};

/// A new object over these texts with one reference for the caller.
template <class Object, class I> HRESULT createTextObject(IKCoreObject *parent, const TextTarget &text, I **out)
{
    if (!out || !text.isAlive())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, text);
    *out = object;
    return S_OK;
}

/// "The texts differ", as members of text objects answer it.
constexpr float MixedNumber = -2;
constexpr int MixedCode = -2;
