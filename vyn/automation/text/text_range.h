#pragma once
#include "core/api/text_range2.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/text/text_range_info.h"
#include "vyn/automation/text/text_units.h"

/// The interfaces that belong together: those of presentations, and those that all programs share.
struct VynTextApiTypeTraits {
    using Range = vynoldapi::TextRange;
    using Font = vynoldapi::Font;
    using ParagraphFormat = vynoldapi::ParagraphFormat;
    using Switch = oldapi::ZavTriState;
};
struct VynTextApiTypeTraits2 {
    using Range = oldapi::ZavTextRange2;
    using Font = oldapi::ZavFont2;
    using ParagraphFormat = oldapi::ZavParagraphFormat2;
    using Switch = int32_t;
};

/// A piece of text, which follows the edits around it; of several shapes, the texts of all. As a collection it holds
/// what it was cut by: the items of Paragraphs() are paragraphs, those of Runs() runs.
template <class Family> class KApiTextRange : public KMadeItems<typename Family::Range>, public KTextRangeInfo {
public:
    using Range = typename Family::Range;
    using Switch = typename Family::Switch;
    void init(IKCoreObject *parent, const TextTarget &text);
    void setUnit(TextUnit unit) { m_unit = unit; }

    Z_GETTER(int32_t, Count)
    Z_GETTER(int32_t, Start)
    Z_GETTER(int32_t, Length)
    Z_PROPERTY(BSTR, Text)
    Z_GETTER(typename Family::Font *, Font)
    Z_GETTER(typename Family::ParagraphFormat *, ParagraphFormat)
    /// As numbered by Windows.
    Z_PROPERTY(int32_t, LanguageID)
    // Where the text stands on its page: upright about all of it.
    Z_GETTER(float, BoundLeft)
    Z_GETTER(float, BoundTop)
    Z_GETTER(float, BoundWidth)
    Z_GETTER(float, BoundHeight)
    /// The corners of the text itself, clockwise from what is its upper left one when it stands upright.
    HRESULT RotatedBounds(
        float *x1, float *y1, float *x2, float *y2, float *x3, float *y3, float *x4, float *y4) override;

    // Counted from 1 within this range; without numbers, all.
    HRESULT Paragraphs(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Paragraph, start, length, result);
    }
    HRESULT Characters(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Character, start, length, result);
    }
    HRESULT Lines(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Line, start, length, result);
    }
    HRESULT Runs(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Run, start, length, result);
    }
    HRESULT Words(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Word, start, length, result);
    }
    HRESULT Sentences(int32_t start, int32_t length, Range **result) override
    {
        return cut(TextUnit::Sentence, start, length, result);
    }
    /// Without the blanks at its end.
    HRESULT TrimText(Range **result) override;
    /// after: characters of this range that are skipped. Null with S_FALSE when there is no match.
    HRESULT Find(BSTR findText, int32_t after, Switch matchCase, Switch wholeWords, Range **result) override;
    HRESULT Replace(
        BSTR findText, BSTR replaceText, int32_t after, Switch matchCase, Switch wholeWords, Range **result) override;

    // Both answer the new text.
    HRESULT InsertAfter(BSTR text, Range **result) override;
    HRESULT InsertBefore(BSTR text, Range **result) override;
    HRESULT InsertSymbol(BSTR fontName, int32_t charNumber, Switch unicode, Range **result) override;
    HRESULT Delete() override;
    /// 1 sentences, 2 small, 3 capitals, 4 each word, 5 the other way round.
    HRESULT ChangeCase(int32_t type) override;
    HRESULT AddPeriods() override;
    HRESULT RemovePeriods() override;
    /// In the window that shows the text.
    HRESULT Select() override;
    HRESULT Cut() override;
    HRESULT Copy() override;
    HRESULT Paste(Range **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
    /// Ranges within this one are of its own kind.
    virtual HRESULT makePart(const TextTarget &text, TextUnit unit, Range **result);
    HRESULT item(int index, Range **result);
    HRESULT cut(TextUnit unit, int start, int length, Range **result);
    /// Positions of the first text.
    HRESULT part(const TxBeanGCPRange &range, Range **result);
    HRESULT pasteAs(const char *method, int32_t dataType, Range **result);
    /// Answers what an edit brought in.
    HRESULT answerNew(HRESULT hr, const TxBeanGCPRange &added, Range **result);

private:
    HRESULT bounds(float *result, double (*side)(const QRectF &));
    TextUnit m_unit = TextUnit::Whole;
};

class KVTextRange : public KApiTextRange<VynTextApiTypeTraits> {
    Z_MAP_BEGIN(KVTextRange)
    Z_ITEM(vynoldapi::TextRange)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKTextRangeInfo)
    Z_MAP_END
public:
    HRESULT Item(int32_t index, Range **result) override { return item(index, result); }
    /// Fields as the stream holds them, and not what they show.
    Z_GETTER(BSTR, RawText)
    Z_GETTER(vynoldapi::ActionSettings *, ActionSettings)
    /// 1 to 9.
    Z_PROPERTY(int32_t, IndentLevel)
    HRESULT InsertDateTime(int32_t format, oldapi::ZavTriState asField, Range **result) override;
    HRESULT InsertSlideNumber(Range **result) override;
    HRESULT PasteSpecial(int32_t dataType) override { return pasteAs("PasteSpecial", dataType, nullptr); }
};

class KVTextRange2 : public KApiTextRange<VynTextApiTypeTraits2> {
    Z_MAP_BEGIN(KVTextRange2)
    Z_ITEM(oldapi::ZavTextRange2)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKTextRangeInfo)
    Z_MAP_END
public:
    HRESULT Item(VARIANT index, Range **result) override;
    HRESULT PasteSpecial(int32_t format, Range **result) override { return pasteAs("PasteSpecial", format, result); }
    HRESULT get_OMaths(int32_t start, int32_t length, oldapi::ZavOMaths **result) override;
};

HRESULT CreateTextRange(
    IKCoreObject *parent, const TextTarget &text, vynoldapi::TextRange **out, TextUnit unit = TextUnit::Whole);
HRESULT CreateTextRange(
    IKCoreObject *parent, const TextTarget &text, oldapi::ZavTextRange2 **out, TextUnit unit = TextUnit::Whole);
