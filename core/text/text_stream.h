#pragma once
// The stored text of a frame. Programs derive from KTextStreamBase and override its hooks.
#include "core/base/com_object.h"
#include "core/store/atom.h"
#include "core/text/text_stream_face.h"
#include "core/text/tx_data.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

class KTextStreamBase : public zav::KDTDAtom,
                        public DlAtomDataImpl<IKAtomData>,
                        public AbstractTextStream {
public:
    KTextStreamBase();
    KTextStreamBase(const KTextStreamBase &) = delete;
    ~KTextStreamBase() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    /// Makes the one paragraph that every text has. Called once by the creator.
    virtual HRESULT _Init();
    HRESULT initAtom() { return _Init(); }

    // Undo keeps a copy of the contents and swaps it.
    KAtomImage *saveContents() const;
    bool hasContents(KAtomImage *image) const;
    void exchangeContents(KAtomImage *image);

    // --- ITextStream
    int GetLength() override;
    HRESULT InsertText(int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag) override;
    HRESULT InsertTextEx(int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag) override;
    HRESULT InsertParagraph(int pos, WCHAR mark = TxParagraphMark) override;
    HRESULT InsertPlaceholder(int pos, KPlaceholderFilter *filter, IKTextFont *font) override;
    HRESULT InsertPlaceholderRaw(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag) override;
    HRESULT DeleteText(const TxBeanGCPRange *ranges, int count, int keepMark, int flag) override;
    HRESULT SetTextFont(const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b,
        int *span) override;
    HRESULT SetTextPara(const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b) override;
    HRESULT SetTextProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b,
        int *span) override;
    HRESULT SetParaProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b) override;
    HRESULT GetText(WCHAR *buffer, int capacity, const TxBeanGCPRange *range) override;
    WCHAR GetTextChar(int pos) override;
    const WCHAR *GetTextContent(int pos) override;
    HRESULT GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out) override;
    HRESULT GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out) override;
    int LocateSpanGCP(int pos) override;
    int LocateParaGCP(int pos) override;
    int GetSpanCount() override;
    int GetParaCount() override;
    HRESULT GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range) override;
    HRESULT GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range) override;
    HRESULT GetTextFontByIndex(int span, int notAll, IKTextFont **out, TxBeanGCPRange *range) override;
    HRESULT GetTextParaByIndex(int para, int notAll, IKTextPara **out, TxBeanGCPRange *range) override;
    using AbstractTextStream::GetTextFontByIndex;
    using AbstractTextStream::GetTextParaByIndex;
    int GetPlaceholderCount() override;
    HRESULT GetPlaceholder(int index, int &pos, KPlaceholderFilter **out) override;
    HRESULT GetPlaceholder(int pos, KPlaceholderFilter **out) override;
    HRESULT GetAutonum(int number, int flag, int pos, int *style, int *start, int mode) override;
    HRESULT GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos) override;
    int GetRenderNumber(int pos) override;
    HRESULT ClearAutoMap() override;
    int GetTextHeader() override;

    // --- AbstractTextStream
    HRESULT GetCurChpx(int span, zav::KPropertyBag **out, TxBeanGCPRange *range) override;
    HRESULT GetCurPapx(int para, zav::KPropertyBag **out, TxBeanGCPRange *range, int reserved) override;
    ITextParagraph *GetParaUnit(int para) override;
    HRESULT MoveText(const TxBeanGCPRange &range, int target) override;
    HRESULT CopyText(const TxBeanGCPRange &range, int target) override;
    HRESULT Clone(IUnknown *reserved, ITextStream **out) override;
    HRESULT ClearContent() override;
    IKTextStyles *GetTextBoxStyles() override;
    KTextRangeRegister *GetTextRangeRegister() override;
    HRESULT FindSegmentation(int pos, int direction, int *out, int flag) override;
    HRESULT StartIO(int mode) override;
    HRESULT CloseIO(int mode) override;

    /// The text's own list styles, with a reference.
    HRESULT GetTextBoxStyles(IKTextStyles **out);
    HRESULT SetTextBoxStyles(IKTextStyles *styles);
    HRESULT CreateTextBoxStyles(IKDataLayer *layer, int flag, IKTextStyles **out = nullptr);

    /// Text, formats, fields and lists; font ids are translated between the font tables.
    HRESULT CopyDataTo(KTextStreamBase *target);

    // --- Lists. Entries are values; the paragraph names its entry by Pap::ListId.
    int GetAutonumCount() const { return m_data.lists.size(); }
    KAutoNum *GetAutonum(int number, int flag);
    /// Finds or adds the entry and gives it to the paragraph at the position.
    virtual HRESULT SetAutonum(int pos, int style, int start, int listMode, int notAll, int *newNumber, int *second);
    HRESULT SetAutonum(int pos, int style, int start, int listMode, int *newNumber, int *second);
    HRESULT SetAutonumStart(int pos, int number, int start, int *newNumber);
    HRESULT SetImagenum(int pos, int number, int picture, int *newNumber);
    virtual HRESULT SetImageHandle(int level, int picture, int *index);
    /// Index of an equal entry, added when new. Readers of files use it with Pap::ListId.
    int ensureListEntry(const TxListEntry &entry);

    // --- Changes made outside these operations stand between both. kind 2 = list styles.
    HRESULT OnBeforeDataChange(int start, int n, int kind);
    HRESULT OnAfterDataChange(int start, int n, int kind, int reserved, void *reserved2);

    /// What people typed or pasted there says what they saw. Digits that a stranger put unseen into its numbers become blanks: they would be part
    /// of them for whoever gets a copy, and wherever their look changes.
    void keepTypedTrue(const TxBeanGCPRange &typed);

    const TxData &data() const { return m_data; }
    /// Nothing before that place has changed since the last question. Only the text's equations ask.
    int takeChangedFrom() { return std::exchange(m_changedFrom, std::numeric_limits<int>::max()); }
    void setTextHeader(int type);
    /// Reading a file: takes over whole contents at once, made with TxData's operations.
    void setData(TxData data);

    const QString &GetTextBuffer() const { return m_data.text; }

protected:
    // Hooks of the program.
    virtual HRESULT _DeleteText(const TxBeanGCPRange &range, int keepMark, int flag);
    virtual HRESULT _CreateTextFont(zav::KPropertyBag *bag, const QMap<int, zav::KStyle *> &levelStyles,
        const QList<zav::KStyle *> &styles, KTextFontBase **out);
    virtual HRESULT _CheckTextHeader(TextStyleType &type);
    /// Text that comes from elsewhere takes what its new styles say already.
    virtual HRESULT _MergeWithStyle(const TxBeanGCPRange &range);
    virtual void fillDefaultProperties(zav::KPropertyBagRef &chp, zav::KPropertyBagRef &pap);
    virtual HRESULT initContent(int type, bool keep);
    enum class Written {
        InLink,
        OverLink, ///< nothing of its words stays
        OverLine, ///< nor of the line that they fill
    };
    /// Whether a link ends as soon as somebody changes its words. link: the value of Chp::Actions.
    virtual bool endsWithItsWords(ZVALUE link, const QString &words, Written how) const { return false; }
    /// Whether people who see the letter in the notes pane, which draws all alike, won't find it on paper.
    virtual bool isUnseenOnPaper(int pos) const { return false; }
    /// Whether a stranger put that letter there for people not to see it as they see the other one.
    virtual bool isUnseenGuest(int pos, int beside) const { return false; }
    /// Before and after each change of text or formats; changes within changes count as one.
    virtual void beginParagraphEvents() { }
    virtual void flushParagraphEvents() { }
    virtual KAutoNum *_GetAutonum(int number, int flag);
    virtual zav::KStyleSheet *_GetSelfTextStyleSheet();

    HRESULT _OnDataInserted(int pos, int n, int flag) override;
    HRESULT _OnDataDeleted(int pos, int n, int flag) override;

    /// The image for undo, before each write.
    void lock();
    /// Raised while the formats of masters are edited as plain text.
    bool m_rawEdit = false;

private:
    bool endsLink(int pos) const;
    class Change;
    struct Services;
    void noteChange(int from) { m_changedFrom = std::min(m_changedFrom, from); }

    HRESULT replace(int pos, int removed, QStringView text, const zav::KPropertyBagRef &chp);
    /// It is part of an equation, or of none, as letters of that look are.
    bool isMathAlike(const TxBeanGCPRange &range, const zav::KPropertyBag *look) const;
    HRESULT replaceRaw(int pos, int removed, QStringView text, const zav::KPropertyBagRef &chp);
    void numberParagraphs();
    const TxListEntry *listEntry(int number, int flag, int pos);
    int setListEntry(int pos, const TxListEntry &entry, int listType);
    void word(int pos, int *start, int *end);
    Services &services();

    TxData m_data;
    int m_linkTypedTo = -1; ///< the end of linked words that somebody is typing; -1: of none
    std::unique_ptr<Services> m_services; ///< what few texts need
    int m_changedFrom = 0;
    int m_ioMode = 0;
    int m_changeDepth = 0;
};
