#pragma once
// Text streams as layout, editing and automation see them.
#include "core/base/unknown.h"
#include "core/text/text_ids.h"

#include <QList>
#include <QMap>
#include <vector>

class KAutoNum;
class KPlaceholderFilter;
class KTextFontBase;
class KTextParaBase;
class KTextRangeBase;
class KTextRangeRegister;
struct IKBlipAtom;
struct IKDataLayer;
struct IKFontTable;
struct IKPicBulletMgr;
struct IKTextEnv;
struct IKTextFont;
struct IKTextPara;
struct IKTextStyles;
struct IKTransactionTool;
struct IKTxReadIterator;
struct ITextStream;
namespace drawing {
class AbstractTextFrame;
class IThemeAgent;
}
namespace zav {
class KPropertyBag;
class KStyle;
class KStyleSheet;
}

/// A stretch of a stream in UTF-16 units.
struct TxBeanGCPRange {
    int start = 0;
    int length = 0;

    int end() const { return start + length; }
    friend bool operator==(const TxBeanGCPRange &a, const TxBeanGCPRange &b)
    {
        return a.start == b.start && a.length == b.length;
    }
    friend bool operator!=(const TxBeanGCPRange &a, const TxBeanGCPRange &b) { return !(a == b); }
};

/// What storing a bag or a holder does with the properties that stand in the text.
enum TxApply {
    TxMerge = 0, ///< values are set, removed ones taken away, the rest stays
    TxRemoveIds = 1, ///< every property that the bag holds is taken away
    TxReplace = 2, ///< nothing of the old properties stays
    TxReplaceRaw = 4, ///< the same without fixing lists and styles
};

/// One paragraph as the animation engine holds it: an identity that survives editing and undo.
struct ITextParagraph : IUnknown {
    /// Start and length with the paragraph mark; fails when the paragraph is gone.
    virtual HRESULT GetRange(TxBeanGCPRange *out, int reserved) = 0;
    /// The paragraph's own properties, with a reference.
    virtual HRESULT GetPropertyBag(zav::KPropertyBag **out) = 0;
    virtual ITextStream *GetParagraphStream() = 0;
};
Z_IID(ITextParagraph, "230E0689-1645-4F12-B4D5-7642EADE0635")

/// The text of one frame: UTF-16 characters in runs and paragraphs. It always ends with a paragraph mark, which counts
/// in every length. Runs and paragraphs are numbered from 0; positions at a border belong to what follows.
/// Layout reads through this face alone, so that panes can show text in formats of their own.
struct ITextStream : IUnknown {
    virtual int GetLength() = 0;

    // --- Writing. All of it belongs into a transaction; the stream keeps what undo needs by itself.

    /// Replaces characters; EditLocked when the text may not be changed.
    virtual HRESULT InsertText(int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag) = 0;
    /// Null bag: the format of the character before. Paragraph marks in the text make paragraphs.
    virtual HRESULT InsertTextEx(int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag) = 0;
    virtual HRESULT InsertParagraph(int pos, WCHAR mark = TxParagraphMark) = 0;
    /// A field: one character, shown as the text that the filter gives.
    virtual HRESULT InsertPlaceholder(int pos, KPlaceholderFilter *filter, IKTextFont *font) = 0;
    virtual HRESULT InsertPlaceholderRaw(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag) = 0;
    /// One range only, else S_FALSE. keepMark 1 keeps the text's last mark.
    virtual HRESULT DeleteText(const TxBeanGCPRange *ranges, int count, int keepMark, int flag) = 0;
    /// span receives the first run after the change, from which callers go on with NextSpan.
    virtual HRESULT SetTextFont(const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b,
        int *span)
        = 0;
    virtual HRESULT SetTextPara(const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b) = 0;
    virtual HRESULT SetTextProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b, int *span)
        = 0;
    virtual HRESULT SetParaProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b) = 0;

    // --- Reading.

    /// Without a terminating zero.
    virtual HRESULT GetText(WCHAR *buffer, int capacity, const TxBeanGCPRange *range) = 0;
    virtual WCHAR GetTextChar(int pos) = 0;
    /// From a position to the end, zero-terminated; valid until the next change.
    virtual const WCHAR *GetTextContent(int pos) = 0;

    /// What all runs of the range have in common; flag 1: own values only.
    virtual HRESULT GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out) = 0;
    virtual HRESULT GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out) = 0;

    /// Negative when there is none. The position behind the text belongs to the last one.
    virtual int LocateSpanGCP(int pos) = 0;
    virtual int LocateParaGCP(int pos) = 0;
    /// S_OK and index + 1; E_NOINTERFACE and no change after the last.
    virtual HRESULT NextSpan(int &index) = 0;
    virtual HRESULT NextPara(int &index) = 0;
    virtual int GetSpanCount() = 0;
    virtual int GetParaCount() = 0;
    /// Formats with everything that styles add. Each out-pointer may be null.
    virtual HRESULT GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range) = 0;
    virtual HRESULT GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range) = 0;
    /// notAll 1: the asking range is not the whole text. Masters answer their styles for the whole text.
    virtual HRESULT GetTextFontByIndex(int span, int notAll, IKTextFont **out, TxBeanGCPRange *range) = 0;
    virtual HRESULT GetTextParaByIndex(int para, int notAll, IKTextPara **out, TxBeanGCPRange *range) = 0;

    /// Border of the word, or run of blanks, that contains the character: direction 0 its start, 1 its end.
    virtual HRESULT FindSegmentation(int pos, int direction, int *out, int flag) = 0;
    virtual HRESULT ReleaseSegmentationResult() = 0;

    // --- Fields, numbers, pictures of bullets.

    virtual int GetPlaceholderCount() = 0;
    virtual HRESULT GetPlaceholder(int index, int &pos, KPlaceholderFilter **out) = 0;
    virtual HRESULT GetPlaceholder(int pos, KPlaceholderFilter **out) = 0;
    /// A list entry by the pair that a paragraph names. mode 1: as stored, 2: in force.
    virtual HRESULT GetAutonum(int number, int flag, int pos, int *style, int *start, int mode) = 0;
    virtual HRESULT GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos) = 0;
    /// The number shown before the paragraph at the position.
    virtual int GetRenderNumber(int pos) = 0;
    virtual HRESULT ClearAutoMap() = 0;

    // --- Surroundings. Pointers without a reference.

    virtual int GetTextHeader() = 0;
    virtual IKTextEnv *GetTextEnv() = 0;
    virtual IKFontTable *GetFontTable() = 0;
    virtual drawing::AbstractTextFrame *GetTextFrame() = 0;
    /// Least line height per size.
    virtual float GetHeightPercent(int index) = 0;

    virtual HRESULT GetReducePercent(int *percent) = 0;
    virtual HRESULT SetReducePercent(int percent) = 0;
    virtual HRESULT SetDefaultTab(int twips) = 0;
    virtual HRESULT AddTab(int pos, int kind) = 0;
    virtual HRESULT ClearAllTabs() = 0;
    virtual HRESULT DeleteTab(int index) = 0;
    virtual int GetTabCount() = 0;
    virtual HRESULT GetTab(int index, int *pos, int *kind) = 0;
};
Z_IID(ITextStream, "DD2DB403-1F37-4D1E-BA2E-1893E4AEAD76")

class AbstractTextStream;

/// A stretch of a stored text.
struct TxPart {
    AbstractTextStream *text;
    TxBeanGCPRange range;
};

/// A stream that belongs to a text frame. What it can say through other operations of its own is answered here, so that
/// a stream made of others overrides little.
class AbstractTextStream : public ITextStream {
public:
    /// Binds the stream to its frame, which outlives it.
    virtual HRESULT Init(drawing::AbstractTextFrame *frame);
    drawing::AbstractTextFrame *GetTextFrame() override { return m_frame; }

    /// The stored texts behind a stretch, in order: this one, or those that it is made of. Whoever keeps something beside
    /// a text (lists, links, equations) asks it.
    virtual std::vector<TxPart> partsOf(const TxBeanGCPRange &range) { return { { this, range } }; }

    // Own properties of a run or paragraph, with a reference. Each out-pointer may be null.
    virtual HRESULT GetCurChpx(int span, zav::KPropertyBag **out, TxBeanGCPRange *range) = 0;
    virtual HRESULT GetCurPapx(int para, zav::KPropertyBag **out, TxBeanGCPRange *range, int reserved) = 0;
    virtual HRESULT SetTextPropEx(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b, int *span);
    /// A paragraph's identity, without a reference.
    virtual ITextParagraph *GetParaUnit(int para) = 0;

    virtual HRESULT GetTextFontByIndex(int span, IKTextFont **out, TxBeanGCPRange *range);
    virtual HRESULT GetTextParaByIndex(int para, IKTextPara **out, TxBeanGCPRange *range);
    using ITextStream::GetTextFontByIndex;
    using ITextStream::GetTextParaByIndex;
    HRESULT GetFontByIndex(int span, KTextFontBase **out, TxBeanGCPRange *range);

    /// Styles behind a run of the paragraph, behind a paragraph, nearest first.
    virtual HRESULT GetChpxStyleList(KTextParaBase *para, QList<zav::KStyle *> &out);
    virtual HRESULT GetPapxStyleList(zav::KPropertyBag *pap, QList<zav::KStyle *> &out);
    /// Outline levels of the range's paragraphs.
    virtual HRESULT _GetParasOutline(const TxBeanGCPRange &range, QMap<int, bool> &levels);

    /// New text for the caller; freed with SysFreeString.
    virtual HRESULT GetTextEx(int start, int length, BSTR *out);
    HRESULT GetTextEx(const TxBeanGCPRange &range, BSTR *out) { return GetTextEx(range.start, range.length, out); }
    QString text(int start = 0, int length = -1) const;
    /// The text with fields replaced by what they show.
    virtual HRESULT TranslateMCText(const WCHAR *text, const TxBeanGCPRange &range, BSTR *out);
    /// Turns a stored range into the displayed one, in place.
    virtual HRESULT CP2DispRange(int &start, int &length);

    virtual HRESULT CreateReadIterator(IKTxReadIterator **out);
    virtual HRESULT InsertPlaceholderEx(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag, int flag);
    virtual HRESULT InsertMathText(int pos, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag);
    virtual HRESULT MoveText(const TxBeanGCPRange &range, int target);
    virtual HRESULT CopyText(const TxBeanGCPRange &range, int target);
    virtual HRESULT Clone(IUnknown *reserved, ITextStream **out);
    virtual HRESULT ClearContent();

    virtual IKTextStyles *GetTextBoxStyles() { return nullptr; }
    virtual drawing::IThemeAgent *_GetTheme();
    virtual IKPicBulletMgr *GetPicBulletMgr();
    virtual IKTransactionTool *GetTransaction();
    /// Ranges that every edit moves; made on first use.
    virtual KTextRangeRegister *GetTextRangeRegister() = 0;
    virtual int isProtectedReadOnly() { return 0; }
    /// The range with the whole of every part of an equation that it touches.
    virtual TxBeanGCPRange integralRange(TxBeanGCPRange range) const;
    /// True while the text may not be changed by the user.
    virtual bool isEditLocked();

    /// 0 none, 1 shrink only as far as allowed, 2 free.
    virtual int AutoFitText();

    /// Between both calls nothing is laid out, announced or corrected. 1 fill, 2 read, 5 merge.
    virtual HRESULT StartIO(int mode);
    virtual HRESULT CloseIO(int mode);
    virtual HRESULT StartTrans();
    virtual HRESULT CommitTrans(const WCHAR *name);
    virtual HRESULT Rollback();
    virtual HRESULT StartCacheTrans();
    virtual HRESULT EndCacheTrans();
    virtual HRESULT UpdateData();
    virtual HRESULT AddTextPropTask(int task);

    int GetPlaceholderCount() override { return 0; }
    HRESULT GetPlaceholder(int index, int &pos, KPlaceholderFilter **out) override;
    HRESULT GetPlaceholder(int pos, KPlaceholderFilter **out) override;
    HRESULT GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos) override;
    int GetRenderNumber(int pos) override;
    int GetTextHeader() override { return TextTypeOther; }
    IKTextEnv *GetTextEnv() override;
    IKFontTable *GetFontTable() override;
    float GetHeightPercent(int) override { return 1.2f; }
    HRESULT FindSegmentation(int pos, int direction, int *out, int flag) override;
    HRESULT ReleaseSegmentationResult() override { return S_OK; }
    HRESULT NextSpan(int &index) override;
    HRESULT NextPara(int &index) override;
    WCHAR GetTextChar(int pos) override;

    HRESULT GetReducePercent(int *percent) override;
    HRESULT SetReducePercent(int percent) override;
    HRESULT SetDefaultTab(int twips) override;
    HRESULT AddTab(int pos, int kind) override;
    HRESULT ClearAllTabs() override;
    HRESULT DeleteTab(int index) override;
    int GetTabCount() override { return 0; }
    HRESULT GetTab(int index, int *pos, int *kind) override;

    // Ranges follow the text while they are bound to it.
    void attachRange(KTextRangeBase *range);
    void detachRange(KTextRangeBase *range);

    /// Paragraph numbers and layouts are made anew when the text or its formats change: compare this.
    virtual uint32_t revision() const { return m_revision; }

protected:
    virtual ~AbstractTextStream();

    /// After each change of the text: moves what is bound to places in it.
    void onReplaced(int pos, int removed, int inserted, int oldLength);
    /// Overrides call the base.
    virtual HRESULT _OnDataInserted(int pos, int n, int flag);
    virtual HRESULT _OnDataDeleted(int pos, int n, int flag);
    virtual int _GetInsertFlag(int pos);

    /// After undo, or when the whole text is set: ranges stay with what stands in the former text and in the present one.
    void followRanges(const QString &before);
    /// Around each change: the frame's visuals note what they show, and lay out anew.
    void tellChanging();
    void tellChanged();

    bool isUserEdit() const { return m_userEdits > 0; }
    bool isTyped() const { return m_typedEdits > 0; }
    bool areAllSeen() const { return m_plainEdits > 0; }

    drawing::AbstractTextFrame *m_frame = nullptr;
    uint32_t m_revision = 0;

private:
    friend class TxUserEdit;
    int m_userEdits = 0, m_typedEdits = 0, m_plainEdits = 0;
    std::vector<KTextRangeBase *> m_ranges;
};

/// While it lives, equations that come to stand side by side are joined. isTyped: letter by letter, not by a command or script.
/// isPlain: people see all letters there, as in the outline, whatever they look like.
class TxUserEdit {
public:
    explicit TxUserEdit(AbstractTextStream *stream, bool isTyped = false, bool isPlain = false)
        : m_stream(stream)
        , m_typed(isTyped)
        , m_plain(isPlain)
    {
        ++m_stream->m_userEdits;
        m_stream->m_typedEdits += m_typed;
        m_stream->m_plainEdits += m_plain;
    }
    ~TxUserEdit()
    {
        --m_stream->m_userEdits;
        m_stream->m_typedEdits -= m_typed;
        m_stream->m_plainEdits -= m_plain;
    }
    TxUserEdit(const TxUserEdit &) = delete;
    TxUserEdit &operator=(const TxUserEdit &) = delete;

private:
    AbstractTextStream *m_stream;
    const int m_typed, m_plain;
};

/// Walks the runs, paragraphs and action ranges of a stream.
struct IKTxReadIterator : IUnknown {
    enum Unit { Run = 0, Paragraph = 1, InteractionRange = 2 };

    /// To the unit at a position; 0 = start.
    virtual HRESULT MoveTo(int pos) = 0;
    virtual HRESULT MoveFirst(int unit) = 0;
    /// Negative at the end.
    virtual HRESULT MoveNext(int unit) = 0;

    /// Neighbouring runs with the same actions, and these actions with a reference.
    virtual HRESULT GetInteraction(TxBeanGCPRange *range, IUnknown **actions) = 0;
    virtual HRESULT GetParagraph(ITextParagraph **out) = 0;
    virtual HRESULT GetChpx(zav::KPropertyBag **out, TxBeanGCPRange *range) = 0;
    virtual HRESULT GetPapx(zav::KPropertyBag **out, TxBeanGCPRange *range) = 0;
    virtual HRESULT GetFont(IKTextFont **out) = 0;
};
Z_NAMED_IID(IKTxReadIterator)
