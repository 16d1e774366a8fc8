/*
 * Declares the calls with which the program works on the texts of a range object, all of them on
 * m_text, with one saved span beside it.
 */
#pragma once
#include "vyn/api/interfaces/text_faces.h"

/// What text range objects of both kinds do for the program itself.
class KTextRangeInfo : public IKTextRangeInfo {
public:
    const TextTarget &GetTexts() const override { return m_text; }
    TxBeanGCPRange GetSpan() const override;
    HRESULT SetSpan(const TxBeanGCPRange &span) override;
    bool CanChangeIndentLevel(Direction direction) const override;
    HRESULT ChangeIndentLevel(Direction direction) override;
    TxBeanGCPRange FindText(
        const QString &pattern, int after, bool matchCase, bool wholeWords, bool matchWidth) const override;
    HRESULT ReplaceText(const QString &text) override;
    bool SelectWordAtCaret() override;
    // Leaves m_savedSpan as it is, so it can be called again.
    HRESULT RestoreSavedSpan() override { return SetSpan(m_savedSpan); }
    HRESULT InsertSymbolChar(const QString &font, uint32_t character) override;
    QStringList GetFontNames() const override;
    HRESULT ReplaceFontName(const QString &name, const QString &replacement) override;
    std::unique_ptr<QMimeData> CopyToMimeData() const override;
    HRESULT CopyTextFormat(IStream *format) const override;
    HRESULT ApplyTextFormat(IStream *format) override;
    std::vector<zbase::tv_stdptr<vynoldapi::ActionSettings>> collectRunActionSettings() const override;

protected:
    // Default-made it holds no piece and isn't alive, so a derived class has to give it a text.
    TextTarget m_text;

private:
    // Plain numbers: unlike m_text they don't follow later edits.
    TxBeanGCPRange m_savedSpan;
};
