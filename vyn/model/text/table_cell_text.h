#pragma once
// The text of table cells. Tables lie above; a cell is the parent model of its frame.
#include "vyn/model/text/text_frame.h"
#include "vyn/model/text/text_stream.h"

/// What a cell does for its text. Margins, anchor and direction are kept by the frame, as with every other text.
struct ITableCellText {
    /// What the table's style says of text here; null without one.
    virtual zav::KStyleSheet *cellStyleSheet() = 0;
    /// What all tables have in common; null without.
    virtual zav::KStyleSheet *tableStyleSheet() = 0;
    /// Widens the last of the cell's columns until they are that wide together. EMU.
    virtual void ensureWidth(int width) = 0;

protected:
    ~ITableCellText() = default;
};

class VynObjTableTextFrame : public VynTextFrame {
public:
    /// Text, formats and arrangement.
    void copyFrom(const VynObjTableTextFrame &other);

    QList<zav::KStyleSheet *> getTextStyleSheets() override;
    // The cell grows where too little would be left for the text.
    void setTextInset(const QMargins &emu) override;
    HRESULT SetTextBoxPad(const RECT &pad) override;
    HRESULT AutoFit(int, int) override { return S_OK; }

    // Tables have no depth.
    drawing::Scene3D getTextFrameScene3D() const override { return textFrameScene3D(); }
    drawing::Shape3D getTextFrameShape3D() override { return drawing::Shape3D::defaultShape3D(); }
    bool is3DFollowParent() const override { return false; }

protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;

private:
    ITableCellText *cell() const;
    void makeRoom();
};

/// Cells have body text, whatever is asked for.
class KVynTableTextStream : public KVynTextStream {
public:
    HRESULT setTextType(int type) override;
    int requestedTextType() override { return m_requestedType; }
    HRESULT Clone(IUnknown *, ITextStream **out) override { return cloneAs(this, out); }

protected:
    HRESULT _CheckTextHeader(TextStyleType &type) override;
    HRESULT _MergeWithStyle(const TxBeanGCPRange &) override { return E_FAIL; }

private:
    int m_requestedType = TextTypeOther;
};
