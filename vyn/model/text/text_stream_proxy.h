/*
 * Stands in for a text during layout and passes nearly every call straight on to it. Only the
 * current run and paragraph formats and the height percentage are answered differently: the
 * formats are built anew by createFont and createPara of a derived class and then filled from the
 * text's own ones. Positions, span numbers and paragraph numbers are therefore the same for both,
 * and can be used on either. setText has to come before any other call, since the forwarding ones
 * use the pointer unchecked.
 */
#pragma once
#include "core/text/text_stream_face.h"

/// A text as a pane lays it out: the same characters in another look. Only layout reads it, so that no format of a pane
/// can get into a slide. Not counted; lives as long as its owner and reads a text that outlives it.
class KTextStreamProxy : public ITextStream {
public:
    // Takes no reference, so replacing or dropping the text is up to the owner, who must set the
    // pointer again before the next layout.
    void setText(AbstractTextStream *text) { m_text = text; }
    AbstractTextStream *text() const { return m_text; }

    /// Whoever asks for more gets the text itself.
    HRESULT QueryInterface(const GUID &id, void **out) override { return m_text->QueryInterface(id, out); }
    // Fixed answers: Release never reports zero and never deletes, so counted pointers may hold
    // the proxy without ending its life. They do not prolong it either.
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    // With out given and S_OK returned, the caller owns a new object with each call. On failure
    // out is left as it was.
    HRESULT GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range) override;
    HRESULT GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range) override;
    // The same for every argument, and the text's own value is not asked.
    float GetHeightPercent(int) override { return 1.2f; }

// Everything else is the text's own answer.
#define FORWARD(Type, name, Parameters, Arguments)                                                                     \
    Type name Parameters override { return m_text->name Arguments; }
    // Parameters and arguments stand in parentheses so that their commas stay within one macro
    // argument. Editing calls go through as well and change the stored text itself. GetTextFonts,
    // GetTextFontByIndex and their paragraph counterparts also return what the text returns,
    // without the look of the pane; only the two GetCur methods above give that.
    FORWARD(int, GetLength, (), ())
    FORWARD(HRESULT, InsertText, (int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag), (pos, replaced, text, n, font, flag))
    FORWARD(HRESULT, InsertTextEx, (int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag), (pos, replaced, text, n, bag, flag))
    FORWARD(HRESULT, InsertParagraph, (int pos, WCHAR mark), (pos, mark))
    FORWARD(HRESULT, InsertPlaceholder, (int pos, KPlaceholderFilter *filter, IKTextFont *font), (pos, filter, font))
    FORWARD(HRESULT, InsertPlaceholderRaw, (int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag), (pos, filter, bag))
    FORWARD(HRESULT, DeleteText, (const TxBeanGCPRange *ranges, int count, int keepMark, int flag), (ranges, count, keepMark, flag))
    FORWARD(HRESULT, SetTextFont, (const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b, int *span), (ranges, count, font, mode, a, b, span))
    FORWARD(HRESULT, SetTextPara, (const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b), (ranges, count, para, mode, a, b))
    FORWARD(HRESULT, SetTextProp, (const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b, int *span), (range, bag, mode, a, b, span))
    FORWARD(HRESULT, SetParaProp, (const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b), (range, bag, mode, a, b))
    FORWARD(HRESULT, GetText, (WCHAR *buffer, int capacity, const TxBeanGCPRange *range), (buffer, capacity, range))
    FORWARD(WCHAR, GetTextChar, (int pos), (pos))
    FORWARD(const WCHAR *, GetTextContent, (int pos), (pos))
    FORWARD(HRESULT, GetTextFonts, (const TxBeanGCPRange *range, int flag, IKTextFont **out), (range, flag, out))
    FORWARD(HRESULT, GetTextParas, (const TxBeanGCPRange *range, int flag, IKTextPara **out), (range, flag, out))
    FORWARD(int, LocateSpanGCP, (int pos), (pos))
    FORWARD(int, LocateParaGCP, (int pos), (pos))
    FORWARD(HRESULT, NextSpan, (int &index), (index))
    FORWARD(HRESULT, NextPara, (int &index), (index))
    FORWARD(int, GetSpanCount, (), ())
    FORWARD(int, GetParaCount, (), ())
    FORWARD(HRESULT, GetTextFontByIndex, (int span, int notAll, IKTextFont **out, TxBeanGCPRange *range), (span, notAll, out, range))
    FORWARD(HRESULT, GetTextParaByIndex, (int para, int notAll, IKTextPara **out, TxBeanGCPRange *range), (para, notAll, out, range))
    FORWARD(HRESULT, FindSegmentation, (int pos, int direction, int *out, int flag), (pos, direction, out, flag))
    FORWARD(HRESULT, ReleaseSegmentationResult, (), ())
    FORWARD(int, GetPlaceholderCount, (), ())
    FORWARD(HRESULT, GetPlaceholder, (int index, int &pos, KPlaceholderFilter **out), (index, pos, out))
    FORWARD(HRESULT, GetPlaceholder, (int pos, KPlaceholderFilter **out), (pos, out))
    FORWARD(HRESULT, GetAutonum, (int number, int flag, int pos, int *style, int *start, int mode), (number, flag, pos, style, start, mode))
    FORWARD(HRESULT, GetImageHandle, (int number, int flag, IKBlipAtom **out, int *index, int *pos), (number, flag, out, index, pos))
    FORWARD(int, GetRenderNumber, (int pos), (pos))
    FORWARD(HRESULT, ClearAutoMap, (), ())
    FORWARD(int, GetTextHeader, (), ())
    FORWARD(IKTextEnv *, GetTextEnv, (), ())
    FORWARD(IKFontTable *, GetFontTable, (), ())
    FORWARD(drawing::AbstractTextFrame *, GetTextFrame, (), ())
    FORWARD(HRESULT, GetReducePercent, (int *percent), (percent))
    FORWARD(HRESULT, SetReducePercent, (int percent), (percent))
    FORWARD(HRESULT, SetDefaultTab, (int twips), (twips))
    FORWARD(HRESULT, AddTab, (int pos, int kind), (pos, kind))
    FORWARD(HRESULT, ClearAllTabs, (), ())
    FORWARD(HRESULT, DeleteTab, (int index), (index))
    FORWARD(int, GetTabCount, (), ())
    FORWARD(HRESULT, GetTab, (int index, int *pos, int *kind), (index, pos, kind))
#undef FORWARD

protected:
    /// New formats for a place of the text, with a reference; they get the properties of its own ones.
    virtual KTextFontBase *createFont(int position) const = 0;
    // position is the first character of the paragraph. The caller sets properties, font table and
    // style list afterwards but no range, so whatever depends on the place has to be taken from
    // position here.
    virtual KTextParaBase *createPara(int position) const = 0;

private:
    AbstractTextStream *m_text = nullptr;
};
