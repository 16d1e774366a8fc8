#pragma once
// Words of charts as the texts that scripts know from shapes. What a chart arranges by itself is refused.
#include "vyn/automation/charts/chart_object.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"
#include "vyn/automation/text/bullets.h"
#include "vyn/automation/text/paragraph_formats.h"
#include "vyn/automation/text/text_range.h"

class KVynChartTextFrame2 : public KVTextFrame2 {
public:
    HRESULT get_TextRange(oldapi::ZavTextRange2 **result) override;
    /// Words that stand upwards or downwards are level ones that were turned.
    HRESULT get_Orientation(oldapi::ZavTextOrientation *result) override;
    HRESULT put_Orientation(oldapi::ZavTextOrientation value) override;
    HRESULT put_AutoSize(oldapi::ZavAutoSize value) override;
    HRESULT get_ThreeD(oldapi::ZavThreeDFormat **) override { return E_FAIL; }
    HRESULT get_PathFormat(oldapi::ZavPathFormat *) override { return E_NOTIMPL; }
    HRESULT put_PathFormat(oldapi::ZavPathFormat) override { return E_NOTIMPL; }
    HRESULT put_WordArtformat(int32_t) override { return E_INVALIDARG; }
};

class KVynChartTextRange2 : public KVTextRange2 {
public:
    HRESULT get_Font(oldapi::ZavFont2 **result) override;
    HRESULT get_ParagraphFormat(oldapi::ZavParagraphFormat2 **result) override;
    HRESULT Words(int32_t, int32_t, Range **) override { return E_NOTIMPL; }
    HRESULT Sentences(int32_t, int32_t, Range **) override { return E_NOTIMPL; }
    HRESULT Lines(int32_t, int32_t, Range **) override { return E_NOTIMPL; }
    HRESULT TrimText(Range **) override { return E_NOTIMPL; }
    HRESULT Find(BSTR, int32_t, Switch, Switch, Range **) override { return E_NOTIMPL; }
    HRESULT Select() override { return E_NOTIMPL; }
    HRESULT get_BoundLeft(float *result) override { return result ? E_FAIL : E_INVALIDARG; }
    HRESULT get_BoundTop(float *result) override { return result ? E_FAIL : E_INVALIDARG; }
    HRESULT get_BoundWidth(float *result) override { return result ? E_FAIL : E_INVALIDARG; }
    HRESULT get_BoundHeight(float *result) override { return result ? E_FAIL : E_INVALIDARG; }
    HRESULT PasteSpecial(int32_t, Range **result) override { return Paste(result); }
    // Answer the range itself, which has the new text now. Where nothing is inserted, an empty one at that place.
    HRESULT InsertAfter(BSTR text, Range **result) override;
    HRESULT InsertBefore(BSTR text, Range **result) override;
    HRESULT InsertSymbol(BSTR fontName, int32_t charNumber, Switch unicode, Range **result) override;

protected:
    HRESULT makePart(const TextTarget &text, TextUnit unit, Range **result) override;
};

class KVynChartTextFont2 : public KVFont2 {
public:
    HRESULT get_AutorotateNumbers(TriState *) override { return E_NOTIMPL; }
    /// Unknown kinds take the line away.
    HRESULT put_UnderlineStyle(int32_t value) override;
    HRESULT put_Smallcaps(TriState) override { return E_INVALIDARG; }
    HRESULT get_SoftEdgeFormat(int32_t *) override { return E_NOTIMPL; }
    HRESULT get_WordArtformat(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_WordArtformat(int32_t) override { return E_NOTIMPL; }
};

/// An element aligns all of its words alike.
class KVynChartTextParagraphFormat2 : public KVParagraphFormat2 {
public:
    HRESULT put_Alignment(int32_t value) override;
    HRESULT get_Bullet(oldapi::ZavBulletFormat2 **result) override;
};

class KVynChartTextBulletFormat2 : public KVBulletFormat2 {
public:
    HRESULT Picture(BSTR) override { return E_NOTIMPL; }
};
