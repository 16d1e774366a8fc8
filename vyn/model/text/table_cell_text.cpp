/*
 * Joins the text of a table cell to the cell around it. The frame finds the cell by casting its
 * parent model, collects style sheets from it and has it widened whenever the insets are set. The
 * stream that the frame creates is filled as body text and merely remembers which type was asked
 * for.
 */
#include "vyn/model/text/table_cell_text.h"

#include "core/text/text_styles.h"
#include "vyn/model/slides/slide_base.h"

ITableCellText *VynObjTableTextFrame::cell() const
{
    // Null if the parent is no cell, so callers test the result.
    return dynamic_cast<ITableCellText *>(getParent());
}

void VynObjTableTextFrame::copyFrom(const VynObjTableTextFrame &other)
{
    setFrameProperties(other);
    ITextStream *text = nullptr;
    // Without a stream to clone, or if cloning fails, this frame keeps its old text although the
    // properties are already taken over.
    if (other.m_stream && SUCCEEDED(other.m_stream->Clone(nullptr, &text)))
        setTextStream(static_cast<AbstractTextStream *>(text));
}

KTextStreamBase *VynObjTableTextFrame::createTextStream(IKDataLayer *layer)
{
    KVynTableTextStream *stream = nullptr;
    if (SUCCEEDED(zav::createAtom(layer, &stream)))
        stream->setTextType(TextTypeOther);
    return stream;
}

QList<zav::KStyleSheet *> VynObjTableTextFrame::getTextStyleSheets()
{
    ITableCellText *cell = this->cell();
    ISlideBase *slide = getSlideBase();
    IKTextStyles *master = slide ? slide->getMasterDataLink() : nullptr;
    zav::KStyleSheet *other = nullptr;
    if (master)
        master->GetStyleSheet(TextTypeOther, &other);
    // Absent sheets go in as null and are dropped below, so the order of the rest stays fixed.
    QList<zav::KStyleSheet *> sheets { getTextFrameStyleSheet(), cell ? cell->cellStyleSheet() : nullptr, other,
        cell ? cell->tableStyleSheet() : nullptr, getDefaultTextStyleSheet() };
    sheets.removeAll(nullptr);
    return sheets;
}

void VynObjTableTextFrame::makeRoom()
{
    constexpr int TextRoom = 25400;
    if (ITableCellText *cell = this->cell())
        cell->ensureWidth(textInsetLeft() + textInsetRight() + TextRoom);
}

void VynObjTableTextFrame::setTextInset(const QMargins &emu)
{
    VynTextFrame::setTextInset(emu);
    makeRoom();
}

HRESULT VynObjTableTextFrame::SetTextBoxPad(const RECT &pad)
{
    const auto kept = [](auto side) { return side < 0 ? -1 : side; };
    const HRESULT hr = VynTextFrame::SetTextBoxPad({ kept(pad.left), kept(pad.top), kept(pad.right), kept(pad.bottom) });
    // Must follow the base call, since makeRoom() reads the insets that it has just set.
    makeRoom();
    return hr;
}

HRESULT KVynTableTextStream::setTextType(int type)
{
    m_requestedType = type;
    return initContent(TextTypeBody, false);
}

HRESULT KVynTableTextStream::_CheckTextHeader(TextStyleType &type)
{
    type = TextTypeBody;
    return S_OK;
}
