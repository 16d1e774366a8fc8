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
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/insert/insert.h"

using zbase::tv_stdptr;

namespace {

constexpr ULONG Symbol = 44000;
const NamedText symbolStep { "vyn_vynuil", "Insert Symbol", "VyINSERTSYMBOL" };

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
        KTransToolGuard step(selection::transactionTool(), symbolStep);
        const HRESULT hr = insertSymbolChar(edited->getTextRange(), toQString(font), uint(character));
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
