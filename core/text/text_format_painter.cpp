/*
 * Carries the look of one text to others, by mouse or by keys. start and Ctrl+Shift+C call pickUp,
 * which fills a single format shared by all painters; apply writes it to a range and translates
 * fonts, lists and bullet pictures into those of the target text. Whether the mouse mode is on is
 * kept in TextFmtPainterShareInfo: OnMouse lets the edit filter mark text, and the release runs
 * finish, which formats the marked pieces and ends the mode unless it is locked. The picked format
 * outlives the mode, so Ctrl+Shift+V can use it again.
 */
#include "core/text/text_format_painter.h"

#include "core/base/share.h"
#include "core/drawing/blip.h"
#include "core/drawing/dl_values.h"
#include "core/layer/layer_control.h"
#include "core/layer/share_info.h"
#include "core/layer/view_objects.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/font_info.h"
#include "core/text/font_table.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <QMap>

#include <vector>

namespace {

// What of a text's look travels. Links, fields, languages and equations stay.
constexpr uint32_t kCharacterIds[] = { Chp::FontSize, Chp::TextColor, Chp::Bold, Chp::Italic, Chp::Underline,
    Chp::UnderlineFill, Chp::Position, Chp::Shadow, Chp::Emboss, Chp::Outline, Chp::Effects, Chp::Spacing, Chp::Kerning,
    Chp::Strike, Chp::Capitals, Chp::Highlight };
// Kept apart because their values can be indexes into the font table of the source document, which
// apply has to replace with those of the target.
constexpr uint32_t kFontIds[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol };
// Pap::ListId is missing on purpose, since apply makes one that fits the target text; pickUp adds
// tab stops only where there are some.
constexpr uint32_t kParagraphIds[] = { Pap::Alignment, Pap::LineSpacing, Pap::SpaceBefore, Pap::SpaceAfter,
    Pap::LeftIndent, Pap::FirstIndent, Pap::ListType, Pap::BulletChar, Pap::OwnBulletChar, Pap::BulletFont,
    Pap::OwnBulletFont, Pap::BulletColor, Pap::OwnBulletColor, Pap::BulletSize, Pap::OwnBulletSize, Pap::BaselineAlign,
    Pap::RightIndent };

struct PickedFormat {
    zav::KPropertyBagRef characters, paragraph;
    QMap<uint32_t, TxFontFamilyName> fonts; ///< documents number their fonts differently
    TxListEntry list; ///< texts number their lists differently, and documents the pictures of bullets
    drawing::BlipAtomPtr listPicture;
};

PickedFormat &picked()
{
    // Made at first use and never cleared, only replaced by the next successful pickUp.
    static PickedFormat format;
    return format;
}

template <class Holder, class Value>
void setHeld(zav::KPropertyBagRef &bag, uint32_t id, const Value &value)
{
    // The smart pointer takes over the reference from NewInstance and drops it on return, so the
    // bag has to hold one of its own.
    const auto holder = zbase::adoptPtr(Holder::NewInstance(value));
    bag.set(id, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())));
}

}

HRESULT KTextFormatPainter::Init(AbstractLayerControl *control)
{
    setLayerControl(control);
    return S_OK;
}

TextFmtPainterShareInfo *KTextFormatPainter::sharedOf(AbstractLayerControl *control)
{
    GlobalFilterMgr *manager = control ? control->getGlobalFilterMgr() : nullptr;
    return manager ? dynamic_cast<TextFmtPainterShareInfo *>(manager->getShareInfo(ShareTextFormatPainter)) : nullptr;
}

HRESULT KTextFormatPainter::start(AbstractLayerControl *control, IKTextRange *from, bool untilCancelled)
{
    TextFmtPainterShareInfo *info = sharedOf(control);
    if (!info)
        return E_FAIL;
    // Picking comes first, so that a source that cannot be read does not switch the mode on.
    const HRESULT hr = pickUp(from);
    if (FAILED(hr))
        return hr;
    info->setActive();
    info->initialize(untilCancelled);
    return S_OK;
}

/// The symbol fonts of each run, to set them again.
static std::vector<std::pair<TxBeanGCPRange, zav::KPropertyBagRef>> signFontsOf(AbstractTextStream *stream, const TxBeanGCPRange &where)
{
    std::vector<std::pair<TxBeanGCPRange, zav::KPropertyBagRef>> found;
    TxBeanGCPRange run;
    for (int at = where.start; at < where.end(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        // A run that does not end after `at` would keep the loop going forever, so it ends the
        // search just like a failure.
        if (FAILED(stream->GetCurTextFont(stream->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            break;
        zav::KPropertyBagRef fonts(getDefaultTextPropTable());
        const QList<uint32_t> symbolFonts = txSignFonts(font.get());
        for (const uint32_t id : symbolFonts)
            fonts.set(id, font->GetPropA(id, nullptr));
        // Runs are cut to the range asked for. With a range from 5 to 12 and runs 3 to 9 and 9 to
        // 20, the pieces are 5 to 9 and 9 to 12.
        if (!symbolFonts.isEmpty())
            found.emplace_back(TxBeanGCPRange { at, std::min(run.end(), where.end()) - at }, fonts);
    }
    return found;
}

bool KTextFormatPainter::hasFormat()
{
    return bool(picked().characters);
}

HRESULT KTextFormatPainter::pickUp(IKTextRange *range)
{
    if (!range || !range->GetTextStream())
        return E_FAIL;
    int end = 0;
    // The two positions can come in either order, hence qMin and qAbs further down.
    const int start = range->GetPos(&end);
    // A selection shows the format of its first character.
    zbase::tv_stdptr<IKTextRange> first;
    range->GetRange(qMin(start, end), start == end ? 0 : 1, first.put());
    zbase::tv_stdptr<IKTextFont> font;
    zbase::tv_stdptr<IKTextPara> para;
    HRESULT hr = first->GetTextFont(font.put(), 0);
    if (SUCCEEDED(hr))
        hr = first->GetTextPara(para.put(), 0);
    if (FAILED(hr))
        return hr;

    // New bags are filled instead of those in picked(), so nothing of an earlier pick, such as its
    // tab stops, is left over.
    PickedFormat format;
    format.characters = zav::KPropertyBagRef(getDefaultTextPropTable());
    format.paragraph = zav::KPropertyBagRef(getDefaultParaPropTable());
    for (const uint32_t id : kCharacterIds)
        format.characters.set(id, font->GetPropA(id, nullptr));
    IKFontTable *table = static_cast<AbstractTextStream *>(range->GetTextStream())->GetFontTable();
    for (const uint32_t id : kFontIds) {
        const ZVALUE value = font->GetPropA(id, nullptr);
        format.characters.set(id, value);
        TxFontFamilyName family;
        // References to theme fonts are not entries of the table, so they travel as plain numbers.
        // For real entries the family is noted, because the index means nothing in another
        // document.
        if (table && int(value) >= 0 && !TxThemeFont::isReference(int(value)) && SUCCEEDED(table->GetAt(int(value), &family)))
            format.fonts.insert(id, family);
    }
    for (const uint32_t id : kParagraphIds)
        format.paragraph.set(id, para->GetPropA(id, nullptr, nullptr));
    // Words that stand in columns keep them when the look of plain ones comes.
    const ZVALUE tabs = para->GetPropA(Pap::TabStops, nullptr, nullptr);
    if (tabs && reinterpret_cast<const TxTabStops *>(tabs)->count > 0)
        format.paragraph.set(Pap::TabStops, tabs);
    // The list's style, start and picture are noted here, from which apply can build an equal
    // entry in another text.
    int list = -1, isOfStyle = 0, at = qMin(start, end);
    para->GetNoLineNumber(&list, &isOfStyle);
    range->GetTextStream()->GetAutonum(list, isOfStyle, at, &format.list.style, &format.list.start, 0);
    range->GetTextStream()->GetImageHandle(list, isOfStyle, format.listPicture.put(), nullptr, &at);
    // What nothing says has to be said where it goes: something else may be inherited there.
    if (txHasRaisedAmongOthers(static_cast<AbstractTextStream *>(range->GetTextStream()), { qMin(start, end), qAbs(end - start) }))
        format.characters.set(Chp::Position, 0);
    if (!font->GetPropA(Chp::FontSize, nullptr))
        format.characters.set(Chp::FontSize, TxDefaultFontSize);
    if (!font->GetPropA(Chp::TextColor, nullptr))
        setHeld<drawing::DlFill>(format.characters, Chp::TextColor, drawing::Fill(drawing::Color(drawing::Color::Text1)));
    if (!para->GetPropA(Pap::BulletFont, nullptr, nullptr))
        setHeld<drawing::DlTextBulletFont>(format.paragraph, Pap::BulletFont, drawing::TextBulletFont::followText());
    if (!para->GetPropA(Pap::BulletColor, nullptr, nullptr))
        setHeld<drawing::DlTextBulletColor>(format.paragraph, Pap::BulletColor, drawing::TextBulletColor::followText());
    picked() = format;
    return S_OK;
}

HRESULT KTextFormatPainter::apply(IKTextRange *range, IKTransactionTool *tool)
{
    // Having nothing to do is no failure: S_FALSE still passes SUCCEEDED, so finish goes on to the
    // next piece.
    if (!range || !range->GetTextStream() || !hasFormat())
        return S_FALSE;
    auto *stream = static_cast<AbstractTextStream *>(range->GetTextStream());
    int end = 0;
    int start = range->GetPos(&end);
    if (start > end)
        std::swap(start, end);
    // With only a caret, the range is widened to the segment around it, the start first because
    // the search for the end begins there.
    if (start == end) {
        stream->FindSegmentation(start, 0, &start, 0);
        stream->FindSegmentation(start, 1, &end, 0);
    }
    const TxBeanGCPRange where { start, end - start };

    // Where the target mixes raised and normal characters, its positions are left alone; one value
    // for the whole range would flatten them.
    const bool keepsPositions = txHasRaisedAmongOthers(stream, where);
    zav::KPropertyBagRef characters(getDefaultTextPropTable());
    for (const uint32_t id : kCharacterIds) {
        if (id != Chp::Position || !keepsPositions)
            characters.set(id, picked().characters.value(id));
    }
    for (const uint32_t id : kFontIds)
        characters.set(id, picked().characters.value(id));
    // Each noted family is added to the target's table, and the index received there replaces the
    // one from the source.
    if (IKFontTable *table = stream->GetFontTable()) {
        for (auto font = picked().fonts.cbegin(); font != picked().fonts.cend(); ++font) {
            int id = 0;
            if (SUCCEEDED(table->Add(font.value(), &id)))
                characters.set(font.key(), id);
        }
    }
    KTransToolGuard step(tool, "Apply Text Format");
    zav::KPropertyBagRef paragraph = picked().paragraph;
    const int listType = int(paragraph.value(Pap::ListType));
    // Only numbered and picture lists need an entry in the target text; other list types are
    // complete with their paragraph properties.
    auto *lists = listType == TxNumberList || listType == TxPictureList ? dynamic_cast<KTextStreamBase *>(stream) : nullptr;
    if (lists) {
        // A copy, because AddBlip writes the picture's number in the target document into it and
        // the next target needs another.
        TxListEntry list = picked().list;
        if (IKPicBulletMgr *pictures = picked().listPicture ? stream->GetPicBulletMgr() : nullptr)
            pictures->AddBlip(picked().listPicture.get(), &list.picture);
        paragraph.set(Pap::ListId, lists->ensureListEntry(list));
    }
    // This has to be read before the next call, which overwrites the fonts of the whole range;
    // afterwards the symbol fonts are put back run by run.
    const auto signs = signFontsOf(stream, where);
    HRESULT hr = stream->SetTextPropEx(where, characters.get(), TxMerge, 0, 0, nullptr);
    for (const auto &[run, fonts] : signs)
        stream->SetTextPropEx(run, fonts.get(), TxMerge, 0, 0, nullptr);
    const int last = txLastParagraph(stream, where);
    for (int i = stream->LocateParaGCP(start); SUCCEEDED(hr) && i >= 0 && i <= last; ++i) {
        TxBeanGCPRange para;
        stream->GetCurTextPara(i, nullptr, &para);
        // Only paragraphs covered completely get the paragraph format; the - 1 allows the closing
        // mark to be left out. For a paragraph from 10 to 20, a range of 10 to 19 is enough, but
        // 11 to 19 changes characters only.
        if (start <= para.start && end >= para.end() - 1)
            hr = stream->SetParaProp(para, paragraph.get(), TxMerge, 0, 0);
    }
    // The new sizes and spacing can change how much room the text needs, so the frame is fitted
    // again.
    if (drawing::AbstractTextframeVisual *visual = SUCCEEDED(hr) ? stream->GetTextFrame()->textVisual() : nullptr)
        visual->autoFit(0);
    step.done = SUCCEEDED(hr);
    return hr;
}

HRESULT KTextFormatPainter::finish(AbstractLayerControl *control, const TextTarget &marked)
{
    TextFmtPainterShareInfo *info = sharedOf(control);
    if (!info || !info->isActive())
        return S_FALSE;
    HRESULT hr = S_OK;
    {
        // One step spans all pieces and counts as done only if none failed. The block closes it
        // before the mode is ended.
        KTransToolGuard step(control->getTransactionTool(), "Apply Text Format");
        for (const TextPiece &text : marked.pieces()) {
            hr = apply(text.range(), control->getTransactionTool());
            if (FAILED(hr))
                break;
        }
        step.done = SUCCEEDED(hr);
    }
    // Runs after a failure as well, so an unlocked mode does not stay on.
    if (!info->isLocked())
        info->clear();
    return hr;
}

HRESULT KTextFormatPainter::GetCurrTextRange(IKTextRange **out)
{
    auto *control = dynamic_cast<drawing::TextFrameControl *>(m_layerControl);
    return zbase::share(control ? control->getTextRange() : nullptr, out);
}

HRESULT KTextFormatPainter::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    const TextFmtPainterShareInfo *info = shared();
    auto *control = dynamic_cast<drawing::TextFrameControl *>(m_layerControl);
    if (!info || !info->isActive() || !control || !control->getTextEditFilter())
        return NotHandled;
    // The right button leaves the mode before the edit filter sees the press.
    if (event == MouseRightPress)
        return ExitUil();
    // The text is marked as always; the release then formats it.
    const HRESULT hr = control->getTextEditFilter()->OnMouse(event, shift, x, y);
    if (event == MouseRelease)
        return OnLButtonUp(event, shift, x, y);
    // Set after the filter has run, so that the painter's cursor has the last word.
    if (ICursor *cursor = control->getCursor())
        cursor->setCursor(CursorPainter);
    return hr;
}

HRESULT KTextFormatPainter::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // Alt is part of the mask but not of the expected value, so Ctrl+Shift+Alt+C is not taken.
    // Both shortcuts work without the mouse mode being active.
    constexpr ZAV_ShiftState Both = CtrlKey | ShiftKey;
    zbase::tv_stdptr<IKTextRange> range;
    // Within a text they are for its words, not for the whole shape.
    if (event == KeyDown && (key == 'C' || key == 'V') && (shift & (Both | AltKey)) == Both && SUCCEEDED(GetCurrTextRange(range.put())) && range)
        return key == 'C' ? pickUp(range.get()) : apply(range.get(), m_layerControl->getTransactionTool());
    const TextFmtPainterShareInfo *info = shared();
    return info && info->isActive() && event == KeyDown && key == KeyEscape ? ExitUil() : NotHandled;
}

HRESULT KTextFormatPainter::OnLButtonUp(ZAV_MouseEvent, ZAV_ShiftState, int, int)
{
    zbase::tv_stdptr<IKTextRange> range;
    // Without a text range the target is empty; finish then formats nothing but still ends an
    // unlocked mode.
    return finish(m_layerControl, SUCCEEDED(GetCurrTextRange(range.put())) ? TextTarget(range.get()) : TextTarget());
}

HRESULT KTextFormatPainter::ExitUil()
{
    // Clears a locked mode too, which finish would leave on.
    if (TextFmtPainterShareInfo *info = shared())
        info->clear();
    return S_OK;
}
