#pragma once
// What the program itself asks of the automation objects of texts, beyond what scripts see.
#include "core/text/text_target.h"

struct IStream;
class QMimeData;
namespace vynoldapi {
struct ActionSettings;
}

/// The texts behind a text range object. What changes them belongs to the caller's step, unless it says otherwise.
struct IKTextRangeInfo : IUnknown {
    enum Direction { Raise = 1, Lower = 2 };

    virtual const TextTarget &GetTexts() const = 0;
    /// Start and length within the first text.
    virtual TxBeanGCPRange GetSpan() const = 0;
    virtual HRESULT SetSpan(const TxBeanGCPRange &span) = 0;

    /// Titles have no levels, and a paragraph at its limit holds all others.
    virtual bool CanChangeIndentLevel(Direction direction) const = 0;
    /// A step of its own.
    virtual HRESULT ChangeIndentLevel(Direction direction) = 0;

    /// As Find of scripts. matchWidth: full-width letters are others than ordinary ones. Start -1: not found.
    virtual TxBeanGCPRange FindText(const QString &pattern, int after, bool matchCase, bool wholeWords, bool matchWidth) const = 0;
    /// The new text becomes the range; RestoreSavedSpan puts a caret behind it.
    virtual HRESULT ReplaceText(const QString &text) = 0;
    /// Widens a caret to the word around it, until RestoreSavedSpan. False when there is none.
    virtual bool SelectWordAtCaret() = 0;
    virtual HRESULT RestoreSavedSpan() = 0;
    /// Opening brackets and quotation marks bring their partner, with the caret in between.
    virtual HRESULT InsertSymbolChar(const QString &font, uint32_t character) = 0;

    /// In the order of the alphabet.
    virtual QStringList GetFontNames() const = 0;
    /// S_FALSE when nothing has the font.
    virtual HRESULT ReplaceFontName(const QString &name, const QString &replacement) = 0;

    virtual std::unique_ptr<QMimeData> CopyToMimeData() const = 0;
    /// The formats of all paragraphs and of the frame, for other texts.
    virtual HRESULT CopyTextFormat(IStream *format) const = 0;
    /// A step of its own.
    virtual HRESULT ApplyTextFormat(IStream *format) = 0;

    /// The links and actions of each run.
    virtual std::vector<zbase::tv_stdptr<vynoldapi::ActionSettings>> collectRunActionSettings() const = 0;
};
Z_IID(IKTextRangeInfo, "D679A3DB-3BFB-4EBB-B2B5-42A11BA53354")
