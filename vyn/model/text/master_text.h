#pragma once
// On masters and layouts the paragraphs of a placeholder stand for the levels of its text styles: formatting a paragraph
// formats its level, on every slide that follows.
#include "vyn/model/text/placeholder_text_frame.h"
#include "vyn/model/text/text_stream.h"

#include <set>

class VynLayoutTextFrame : public VynPlaceholderTextFrame {
protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;
};

class VynMasterTextFrame : public VynPlaceholderTextFrame {
protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;
};

/// The text of a placeholder on a master or layout. Formats that others ask for are those of its levels (see
/// master_text_styles.h), except in parts of headers and footers, which are ordinary text.
class KVynTextStreamMasterBase : public KVynPlaceholderTextStream {
public:
    bool isMasterText() override { return true; }
    bool isHeaderFooterPlaceholder() const;
    /// The final mark need not be in it.

    /// Where the formats of the levels are kept; made when new.
    virtual zav::KStyleSheet *getLevelStyleSheet();
    /// The list styles of this text alone; null without.
    zav::KStyleSheet *ownStyleSheet();
    std::set<int> levelsIn(const TxBeanGCPRange &range);

    HRESULT GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out) override;
    HRESULT GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out) override;
    HRESULT GetTextFontByIndex(int span, int notAll, IKTextFont **out, TxBeanGCPRange *range) override;
    HRESULT GetTextParaByIndex(int para, int notAll, IKTextPara **out, TxBeanGCPRange *range) override;
    using KVynPlaceholderTextStream::GetTextFontByIndex;
    using KVynPlaceholderTextStream::GetTextParaByIndex;
    HRESULT SetAutonum(int pos, int style, int start, int listMode, int notAll, int *newNumber, int *second) override;
    using KVynPlaceholderTextStream::SetAutonum;
    HRESULT SetImageHandle(int level, int picture, int *index) override;
    int AutoFitText() override { return 0; }

protected:
    /// Formats of a part of the text that are its own, and not those of a level.
    virtual bool isOrdinary(bool notAll) const;

private:
    HRESULT fontOfLevels(const TxBeanGCPRange &range, IKTextFont **out);
    HRESULT paraOfLevels(const TxBeanGCPRange &range, IKTextPara **out);
};

class KVynMasterTextStream : public KVynTextStreamMasterBase {
public:
    HRESULT Clone(IUnknown *, ITextStream **out) override { return cloneAs(this, out); }
    zav::KStyleSheet *getLevelStyleSheet() override;
};

class KVynLayoutTextStream : public KVynTextStreamMasterBase {
public:
    HRESULT Clone(IUnknown *, ITextStream **out) override { return cloneAs(this, out); }

protected:
    HRESULT _OnDataInserted(int pos, int n, int flag) override;
    HRESULT _OnDataDeleted(int pos, int n, int flag) override;

private:
    void updateCustomPrompt();
};
