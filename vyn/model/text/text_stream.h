#pragma once
// The stored text of slides, notes pages, layouts and masters.
#include "core/text/text_stream.h"

#include <vector>

struct AnimatedParagraph;
struct IAnimTextIterator;
struct ISlideBase;

/// What every text of a slide answers beside ITextStream.
struct IKVynTextBox : IUnknown {
    /// TextStyleType. Notes stay notes.
    virtual HRESULT setTextType(int type) = 0;
    virtual int requestedTextType() = 0;
    virtual int storedTextType() = 0;
    virtual bool isMasterText() = 0;
    /// unitKind: IAnimTextIterator::Unit.
    virtual HRESULT createAnimTextIterator(
        const TxBeanGCPRange &range, int unitKind, IAnimTextIterator **out, bool mergeBlanks) = 0;
    /// Gives runs without a language one by their script. Only where an East Asian language is in use.
    virtual HRESULT applyScriptLanguages() = 0;
};
Z_IID(IKVynTextBox, "34D5CF84-890E-49CE-B3A7-EC7C34B860F0")

class KVynTextStream : public KTextStreamBase, public IKVynTextBox {
public:
    KVynTextStream();
    ~KVynTextStream() override;

    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;
    HRESULT QueryInterface(const GUID &id, void **out) override;

    HRESULT setTextType(int type) override { return initContent(type, false); }
    int requestedTextType() override { return storedTextType(); }
    int storedTextType() override { return GetTextHeader(); }
    bool isMasterText() override { return false; }
    HRESULT createAnimTextIterator(
        const TxBeanGCPRange &range, int unitKind, IAnimTextIterator **out, bool mergeBlanks) override;
    HRESULT applyScriptLanguages() override;

    HRESULT Clone(IUnknown *reserved, ITextStream **out) override;
    HRESULT TranslateMCText(const WCHAR *text, const TxBeanGCPRange &range, BSTR *out) override;
    HRESULT CP2DispRange(int &start, int &length) override;
    int isProtectedReadOnly() override;

protected:
    HRESULT _DeleteText(const TxBeanGCPRange &range, int keepMark, int flag) override;
    HRESULT _CreateTextFont(zav::KPropertyBag *bag, const QMap<int, zav::KStyle *> &levelStyles,
        const QList<zav::KStyle *> &styles, KTextFontBase **out) override;
    void fillDefaultProperties(zav::KPropertyBagRef &chp, zav::KPropertyBagRef &pap) override;
    HRESULT initContent(int type, bool keep) override;
    bool endsWithItsWords(ZVALUE link, const QString &words, Written how) const override;
    bool isUnseenOnPaper(int pos) const override;
    bool isUnseenGuest(int pos, int beside) const override;
    void beginParagraphEvents() override;
    /// Lets the effects that move single paragraphs follow them.
    void flushParagraphEvents() override;

    /// The slide, layout or master that the text lies on; null outside of slides.
    ISlideBase *slide() const;
    template <class T> static HRESULT cloneAs(T *source, ITextStream **out);

private:
    /// Asked for, fields in a page's own text show that page, whichever was painted last.
    void showOwnSlide();

    std::vector<AnimatedParagraph> m_before; ///< before a change, while effects follow them
};

/// The text of a placeholder on a slide or notes page.
class KVynPlaceholderTextStream : public KVynTextStream {
public:
    HRESULT Clone(IUnknown *reserved, ITextStream **out) override;
    /// Titles and bodies shrink only while the user wants it.
    int AutoFitText() override;
    HRESULT ClearAutoMap() override;
};

template <class T> HRESULT KVynTextStream::cloneAs(T *source, ITextStream **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    T *copy = nullptr;
    HRESULT hr = zav::createAtom(source, &copy);
    if (FAILED(hr))
        return hr;
    copy->Init(source->GetTextFrame());
    hr = source->CopyDataTo(copy);
    *out = static_cast<ITextStream *>(static_cast<AbstractTextStream *>(copy));
    return hr;
}
