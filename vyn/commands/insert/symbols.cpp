/*
 * Inserts symbols chosen in a dialog at the caret, behind the text of a selected shape, or in a
 * new text box when neither is there. The dialog talks to a small selection object, which reports
 * the marked character and passes each chosen symbol to insertSymbol(). That function looks up the
 * target anew each time, because the user can move on while the dialog is open.
 */
#include "core/app/dialog/symbol_dialog.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "core/api/enums.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/insert/symbols.h"
#include "vyn/view/panes/pane_lookups.h"

using zbase::tv_stdptr;

namespace {

const NamedText symbolStep { "Symbol" };

/// Symbols for a selected shape come behind its text.
void editSelectedShape()
{
    // Text that is being edited already keeps its caret: the shape is then null and nothing
    // happens.
    drawing::AbstractShape *shape = selection::editedText() ? nullptr : selection::singleShape();
    if (drawing::AbstractTextFrame *frame = shape && shape->hasTextFrame() ? shape->textFrame() : nullptr)
        showFoundText({ frame, { qMax(0, frame->ensureTextStream()->GetLength() - 1), 0 } });
}

HRESULT insertInNewTextBox(const QString &font, const QString &text)
{
    constexpr float Width = 40, Height = 30;
    const auto page = selection::page();
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> box;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> words;
    tv_stdptr<vynoldapi::Font> look;
    HRESULT hr = page ? createShapes(KVApplication::getInstance()->activePresentation(), page->getShapeTree(), shapes.put()) : E_FAIL;
    const QSizeF size = getSlideSizeF(selection::presentation()) / TwipsPerPoint;
    // Centred on the slide: with 720 × 540 points the box starts at (340, 255).
    if (SUCCEEDED(hr))
        hr = shapes->AddTextbox(oldapi::zavTextOrientationHorizontal, (float(size.width()) - Width) / 2, (float(size.height()) - Height) / 2, Width, Height, box.put());
    if (SUCCEEDED(hr))
        hr = box->get_TextFrame(frame.put());
    if (SUCCEEDED(hr))
        hr = frame->get_TextRange(words.put());
    if (SUCCEEDED(hr))
        hr = words->put_Text(zbase::tv_bstr(text).get());
    // A font that can't be set doesn't undo the insertion; hr keeps the result of setting the
    // text.
    if (SUCCEEDED(hr) && !font.isEmpty() && SUCCEEDED(words->get_Font(look.put())))
        look->put_Name(zbase::tv_bstr(font).get());
    if (SUCCEEDED(hr)) {
        frame->put_WordWrap(oldapi::zavFalse); // the next ones stand beside it
        frame->put_AutoSize(oldapi::zavAutoSizeShapeToFitText);
    }
    return SUCCEEDED(hr) ? box->Select(KVariant(true)) : hr;
}

/// The dialog stays open while the user goes from text to text: each symbol goes where the caret is then.
class KSymbolRange final : public zbase::KUnknown<ISymbolSelection> {
public:
    HRESULT getCurrent(BSTR *font, int *character, int *flag) override
    {
        *font = nullptr;
        *character = *flag = 0;
        const drawing::TextFrameControl *edited = selection::editedText();
        const TxBeanGCPRange range = edited ? selection::rangeIn(edited) : TxBeanGCPRange();
        tv_stdptr<IKTextFont> own;
        // A mere caret has no current character. This also covers the case without edited text, so
        // edited can be used below.
        if (!range.length)
            return S_FALSE;
        *character = edited->textFrame()->textstream()->GetTextChar(range.start);
        return SUCCEEDED(edited->getTextRange()->GetTextFont(own.put(), 0)) && own ? own->GetName(font, IKTextFont::Latin) : S_OK;
    }
    HRESULT insert(const WCHAR *font, int character, int) override { return insertSymbol(toQString(font), uint(character)); }
    HRESULT setSelection(IUnknown *) override { return S_OK; }
};

class KCommand_InsertSymbol final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto shell = KVApplication::getInstance()->shellService();
        const auto target = zbase::adoptPtr(new KSymbolRange);
        tv_stdptr<IShellDialog> dialog;
        if (!shell || FAILED(shell->NewDialog(KxSymbolDlg::Id, static_cast<ISymbolSelection *>(target.get()), nullptr, nullptr, nullptr, dialog.put())))
            return E_FAIL;
        // Done before the dialog shows, so that the caret already stands in the selected shape.
        editSelectedShape();
        dialog->ShowModal();
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

}

HRESULT insertSymbol(const QString &font, uint32_t character)
{
    // Checked for each symbol, since the state may have changed since the dialog was opened.
    if (!selection::mayChange())
        return E_ACCESSDENIED;
    editSelectedShape();
    // Asked only after editSelectedShape(), which may just have put the caret into a shape.
    drawing::TextFrameControl *edited = selection::editedText();
    return selection::change(symbolStep, [&] {
        // fromUcs4() turns characters above U+FFFF into the two UTF-16 units they need; a cast to
        // QChar would lose them.
        const HRESULT hr = edited ? insertSymbolChar(edited->getTextRange(), font, character) : insertInNewTextBox(font, QString::fromUcs4(&character, 1));
        // The existing frame has to be fitted to its longer text, and within the change. A new
        // text box was set to size itself.
        if (drawing::AbstractTextframeVisual *visual = edited ? edited->textFrame()->textVisual() : nullptr)
            visual->autoFit(0);
        return hr;
    });
}

static KCommand_InsertSymbol command({ "Symbol" });
