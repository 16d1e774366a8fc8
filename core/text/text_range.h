#pragma once
// Ranges of text, and the range that the user edits.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/text/text_format.h"

#include <QPair>
#include <QVariant>
#include <QVector>

#include <functional>

class KTextRangeBase;
struct IKTextFrame;
namespace drawing {
class AbstractTextFrameProperty;
}

/// A range of a text. Edits before it move it. Both ends may come in either order; equal ends are a caret.
struct IKTextRange : IUnknown {
    /// Answers the anchor and writes the moving end.
    virtual int GetPos(int *other) = 0;
    /// which 0: both ends; 1: the moving end alone.
    virtual HRESULT SetPos(int pos, int which) = 0;
    /// Another range of the same stream, in stream positions.
    virtual HRESULT GetRange(int start, int n, IKTextRange **out) = 0;
    /// n: room in, characters out; a null buffer asks for the length.
    virtual HRESULT GetText(WCHAR *buffer, int &n) = 0;

    /// Replaces the range; the caret lies behind the new text.
    virtual HRESULT InsertText(const WCHAR *text, int n, IKTextFont *font) = 0;
    virtual HRESULT InsertBefore(const WCHAR *text, int n) = 0;
    virtual HRESULT InsertAfter(const WCHAR *text, int n) = 0;
    virtual HRESULT InsertParagraph(WCHAR mark) = 0;
    virtual HRESULT InsertPlaceholder(KPlaceholderFilter *filter) = 0;
    virtual HRESULT DeleteText(int keepMark) = 0;

    /// What the range has in common; at a caret the format that typing would take.
    virtual HRESULT GetTextFont(IKTextFont **out, int flag) = 0;
    virtual HRESULT GetTextFont(KTextFontBase **out) = 0;
    /// S_FALSE when no character changed.
    virtual HRESULT SetTextFont(IKTextFont *font, int a, int b, int c) = 0;
    virtual HRESULT GetTextPara(IKTextPara **out, int flag) = 0;
    virtual HRESULT SetTextPara(IKTextPara *para, int a, int b) = 0;

    /// The whole text, with or without its final mark.
    virtual int IsAllRange() = 0;
    virtual ITextStream *GetTextStream() = 0;
    virtual HRESULT SetTextStream(ITextStream *stream) = 0;
    virtual bool InTxEditting() = 0;
    virtual void UpdateInverteRef() = 0;
    /// Formats in the range were changed by other ways than through this face.
    virtual HRESULT OnFormatsChange(int a, unsigned b, unsigned c) = 0;
};
Z_NAMED_IID(IKTextRange)

/// Ranges that follow the edits of a stream.
struct IKRangeChangeNotify {
    /// A deletion swallowed these ranges.
    virtual void OnDeleteRanges(const QVector<int> &handles) = 0;

protected:
    ~IKRangeChangeNotify() = default;
};

class KTextRangeRegister {
public:
    /// Who takes text inserted exactly at an end.
    enum Side { Outside = 0, AtStart = 1, AtEnd = 2 };

    int create(int kind, const TxBeanGCPRange &range, int side = Outside, IKRangeChangeNotify *notify = nullptr);
    TxBeanGCPRange range(int handle) const;
    bool isEmpty() const { return m_entries.isEmpty(); }

    void onInserted(int pos, int n);
    void onDeleted(int pos, int n);

private:
    struct Entry {
        int kind;
        int side;
        TxBeanGCPRange range;
        IKRangeChangeNotify *notify;
    };
    QMap<int, Entry> m_entries;
    int m_next = 1;
};

class KTextRangeBase : public IKTextRange {
public:
    KTextRangeBase() = default;
    KTextRangeBase(const KTextRangeBase &) = delete;
    KTextRangeBase &operator=(const KTextRangeBase &) = delete;

    HRESULT QueryInterface(const GUID &id, void **out) override;

    int GetPos(int *other) override;
    HRESULT SetPos(int pos, int which) override;
    HRESULT GetRange(int start, int n, IKTextRange **out) override;
    HRESULT GetText(WCHAR *buffer, int &n) override;
    HRESULT InsertText(const WCHAR *text, int n, IKTextFont *font) override;
    HRESULT InsertBefore(const WCHAR *text, int n) override;
    HRESULT InsertAfter(const WCHAR *text, int n) override;
    HRESULT InsertParagraph(WCHAR mark) override;
    HRESULT InsertPlaceholder(KPlaceholderFilter *filter) override;
    HRESULT DeleteText(int keepMark) override;
    HRESULT GetTextFont(IKTextFont **out, int flag) override;
    HRESULT GetTextFont(KTextFontBase **out) override;
    HRESULT SetTextFont(IKTextFont *font, int a, int b, int c) override;
    HRESULT GetTextPara(IKTextPara **out, int flag) override;
    HRESULT SetTextPara(IKTextPara *para, int a, int b) override;
    int IsAllRange() override;
    ITextStream *GetTextStream() override { return m_stream; }
    HRESULT SetTextStream(ITextStream *stream) override;
    bool InTxEditting() override { return false; }
    void UpdateInverteRef() override { }
    HRESULT OnFormatsChange(int a, unsigned b, unsigned c) override;

    /// Both ends in order.
    TxBeanGCPRange range();
    /// Called when new characters stand where others were. Who had all of the old text, be it empty, has all of the new one.
    void onReplaced(int pos, int removed, int inserted, int oldLength);
    /// Keeps both ends inside the text when it is another one.
    void clamp();

protected:
    virtual ~KTextRangeBase();
    virtual void _GetTextRange(int *anchor, int *active);
    /// A blinking caret in an empty text stands for a place, all others for the text.
    virtual bool isCaretOnly() const { return false; }
    void setEnds(int anchor, int active);
    /// Text inserted at the caret lies before it when typing moves the caret itself.
    AbstractTextStream *stream() const;

    ITextStream *m_stream = nullptr;
    int m_anchor = 0;
    int m_active = 0;
};

/// A new range over a stretch of the stream.
HRESULT _TxCreateTextRange(ITextStream *stream, const TxBeanGCPRange &range, IKTextRange **out);

/// All that people can select of a text: the mark that ends it needn't be in the range.
bool txIsAll(ITextStream *stream, const TxBeanGCPRange &range);
/// The last paragraph that a format for the range is for: all of a text has its last one, even an empty one.
int txLastParagraph(ITextStream *stream, const TxBeanGCPRange &range);
/// Single letters that stand higher or lower than others are something written, "2029¹" or "CO₂", and no look.
bool txHasRaisedAmongOthers(AbstractTextStream *stream, const TxBeanGCPRange &range);
/// The word that the position stands in; empty at its ends and elsewhere.
TxBeanGCPRange txWordAround(ITextStream *stream, int pos);
/// Takes a format change at an insertion point; non-zero when it did, else the caller stores the font itself.
int __SetInsertionProp(int pos, ITextStream *stream, IKTextRange *range, IKTextFont *font, HRESULT *result, int flag);
inline int _SetInsertionProp(int pos, ITextStream *stream, IKTextRange *range, IKTextFont *font, HRESULT *result,
    int flag)
{
    return __SetInsertionProp(pos, stream, range, font, result, flag);
}

/// 1 when the characters differ, else 0 and their common value. The second form leaves out what runs set themselves.
int _TxGetCommonFontProp(IKTextRange *range, uint32_t id, ZVALUE *out);
/// Reads a value out of each run's font; 1 when they differ.
using TxFontGetter = HRESULT (*)(IKTextFont *, QVariant &);
using TxFontSetter = HRESULT (*)(IKTextFont *, const QVariant &);

using TxFrameGetter = HRESULT (*)(drawing::AbstractTextFrameProperty *, QVariant &);
using TxFrameSetter = HRESULT (*)(drawing::AbstractTextFrameProperty *, const QVariant &);
