#include "core/app/dialog/symbol_dialog.h"
#include "core/drawing/shape.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/insert/insert.h"

#include <QVector>

using zbase::tv_stdptr;

namespace {

constexpr ULONG Symbol = 44000;
const NamedText symbolStep { "vyn_vynuil", "Insert Symbol", "VyINSERTSYMBOL" };

/// What closes the opened quotation or bracket; null for others.
QChar partnerOf(QChar character)
{
    constexpr ushort Opening[] = { 0x2018, 0x201C, 0x3008, 0x300A, 0x3010, 0x3014, 0x3016, 0xFF08, 0xFF5B };
    constexpr ushort FullBrace = 0xFF5B;
    if (std::find(std::begin(Opening), std::end(Opening), character.unicode()) == std::end(Opening))
        return {};
    return QChar(character.unicode() + (character == QChar(FullBrace) ? 2 : 1));
}

/// Dashes and dots are two letters wide among Chinese ones.
bool isWrittenTwice(QChar character, AbstractTextStream *text, int position)
{
    constexpr ushort Dash = 0x2014, Dots = 0x2026, FirstEastAsian = 0x2E80;
    return (character == QChar(Dash) || character == QChar(Dots)) && position > 0 && text->GetTextChar(position - 1) >= FirstEastAsian;
}

/// The dialog stays open while the user goes from text to text: each symbol goes where the caret is then.
class SymbolTarget final : public zbase::KUnknown<ISymbolSelection> {
public:
    HRESULT getCurrent(BSTR *font, int *character, int *flag) override
    {
        *font = nullptr;
        *character = *flag = 0;
        const drawing::TextFrameControl *edited = selection::editedText();
        const TxBeanGCPRange range = edited ? selection::rangeIn(edited) : TxBeanGCPRange();
        tv_stdptr<IKTextFont> own;
        if (!range.length)
            return S_FALSE;
        *character = edited->textFrame()->textstream()->GetTextChar(range.start);
        return SUCCEEDED(edited->getTextRange()->GetTextFont(own.put(), 0)) && own ? own->GetName(font, IKTextFont::Latin) : S_OK;
    }
    HRESULT insert(const WCHAR *font, int character, int) override
    {
        drawing::TextFrameControl *edited = selection::editedText();
        if (!edited || isActiveDocumentReadOnly())
            return E_FAIL;
        const auto code = uint(character);
        QString text = QString::fromUcs4(&code, 1);
        IKTextRange *range = edited->getTextRange();
        const QChar partner = partnerOf(text[0]);
        if (!partner.isNull())
            text += partner;
        else if (isWrittenTwice(text[0], edited->textFrame()->textstream(), selection::rangeIn(edited).start))
            text += text;
        KTransToolGuard step(selection::transactionTool(), symbolStep);
        const int start = selection::rangeIn(edited).start;
        HRESULT hr = range->InsertText(wstr(text), text.size(), nullptr);
        tv_stdptr<IKTextRange> inserted;
        tv_stdptr<IKTextFont> own;
        if (SUCCEEDED(hr) && font && *font && SUCCEEDED(range->GetRange(start, text.size(), inserted.put()))
            && SUCCEEDED(inserted->GetTextFont(own.put(), 0)) && own) {
            zbase::tv_bstr name;
            own->GetName(name.put(), IKTextFont::Latin);
            if (name.toQString() != toQString(font)) {
                own->SetName(font, IKTextFont::Latin);
                own->SetName(font, IKTextFont::Other);
                hr = inserted->SetTextFont(own.get(), 0, 0, 0);
            }
        }
        if (SUCCEEDED(hr) && !partner.isNull())
            edited->getTextSelection(true)->setTextRange(start + 1, start + 1);
        if (drawing::AbstractTextframeVisual *visual = edited->textFrame()->textVisual())
            visual->autoFit(0);
        step.done = SUCCEEDED(hr);
        return hr;
    }
    HRESULT setSelection(IUnknown *) override { return S_OK; }
};

class KCommand_Symbol final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const auto shell = KVApplication::getInstance()->shellService();
        const auto target = zbase::adoptPtr(new SymbolTarget);
        tv_stdptr<IShellDialog> dialog;
        if (!shell || FAILED(shell->NewDialog(KxSymbolDlg::Id, static_cast<ISymbolSelection *>(target.get()), nullptr, nullptr, nullptr, dialog.put())))
            return E_FAIL;
        // Symbols for a selected shape come behind its text.
        drawing::AbstractShape *shape = selection::editedText() ? nullptr : selection::singleShape();
        if (drawing::AbstractTextFrame *frame = shape && shape->hasTextFrame() ? shape->textFrame() : nullptr)
            showFoundText({ frame, { qMax(0, frame->ensureTextStream()->GetLength() - 1), 0 } });
        dialog->ShowModal();
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        const drawing::AbstractShape *shape = selection::editedText() ? nullptr : selection::singleShape();
        item->setEnabled((selection::editedText() || (shape && shape->hasTextFrame())) && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows symbolCommands()
{
    static KCommand_Symbol command;
    return { { CommandRow::Document, Symbol, { StateEnabled }, &command } };
}
