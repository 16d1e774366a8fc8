#include "vyn/model/textedit/typing_rules.h"

#include "core/layer/context.h"
#include "core/runtime/settings.h"
#include "core/text/math_face.h"
#include "vyn/model/shapes/individual_shape.h"

bool KVynTxFilterHelper::isTitle() const
{
    const int type = textStream() ? textStream()->GetTextHeader() : int(TextTypeOther);
    return type == TextTypeTitle || type == TextTypeCenterTitle;
}

bool KVynTxFilterHelper::isEditingMath() const
{
    const IKOMathTextFace *math = textFrame() ? textFrame()->mathFace() : nullptr;
    return math && math->hasMath() && math->isEditingMath();
}

bool KVynTxFilterHelper::indentsByTab() const
{
    return !isTitle() && _zav_RegQueryValueI(RootVyn, u"Application Settings", u"TabIndentKey", 1);
}

bool KVynTxFilterHelper::filterKeyCode(ULONG key, ZAV_ShiftState shift)
{
    // It goes on to the next placeholder.
    return key == KeyEnter && shift & CtrlKey;
}

HRESULT KVynTxFilterHelper::_InsertParagraph(ZAV_ShiftState shift, int &a, int &b)
{
    if (!isTitle() && !(shift & ShiftKey))
        return KTxFilterHelper::_InsertParagraph(shift, a, b);
    // A line break after an equation is plain text.
    zbase::tv_stdptr<IKTextFont> font;
    if (SUCCEEDED(m_selection->GetTextFont(font.put(), 0)) && font->GetPropA(Chp::Math, nullptr))
        font->ClearOMath();
    else
        font.reset();
    return m_selection->insertText(&TxLineBreak, 1, font.get(), 0);
}

HRESULT KVynTxFilterHelper::_TypeTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    if (isEditingMath() || (indentsByTab() && _TypeIndent(0)))
        return S_OK;
    if (!isTitle())
        return KTxFilterHelper::_TypeTab(force);
    // Titles have no levels. A selected title is not overwritten by a key that people take for one.
    const TxBeanGCPRange range = selection()->range();
    if (range.length && range.start == paragraphAt(range.start).start)
        return S_OK;
    return _TypeChar(&TxTab, 1);
}

HRESULT KVynTxFilterHelper::_TypeShiftTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    return isEditingMath() || (indentsByTab() && _TypeIndent(1)) ? S_OK : KTxFilterHelper::_TypeShiftTab(force);
}

void KVynTxFilterHelper::_SelectCarryReturn(int anchor, int &pos, int length)
{
    // Who drags over a whole paragraph means its mark, too.
    if (pos >= length - 1)
        return;
    const TxBeanGCPRange paragraph = paragraphAt(pos);
    if (anchor <= paragraph.start && pos == paragraph.end() - 1 && paragraph.length > 1)
        ++pos;
}

HRESULT KVynTxFilterHelper::_FormatPaste()
{
    const AbstractContext *context = m_visual ? m_visual->getContext() : nullptr;
    const int view = context ? context->getLayoutType() : -1;
    const auto *shape = textFrame() ? dynamic_cast<VynIndividualShape *>(textFrame()->getParent()) : nullptr;
    const bool refused = view == NotesView || view == PresenterNotesView || view == OutlineView
        || (shape && shape->isInvalidTextFrame());
    return refused ? S_OK : KTxFilterHelper::_FormatPaste();
}

HRESULT KNotesPageTxFilterHelper::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    return event == MousePress && shift & CtrlKey ? S_OK : KVynTxFilterHelper::OnMouse(event, shift, x, y);
}
