#pragma once
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_visual.h"

#include <functional>

/// What keys do in slide text beyond the common: a title stays one paragraph, Tab means levels or indents, and equations are built
/// while they are typed.
class KVynTxFilterHelper : public KTxFilterHelper {
public:
    /// insert gets a text and a position, and answers how many characters came in; negative: none could. So does this.
    virtual int insertDropped(int position, const std::function<int(AbstractTextStream *, int)> &insert);
    /// Whether a drag of the selected text moves more than letters, and has done so.
    virtual bool moveDropped(int) { return false; }
    /// What was dropped elsewhere goes. False: people don't want that.
    virtual bool removeDragged(IKTextRange *range);
    HRESULT leave() override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra) override;
    /// An equation in which people have typed something is built when they go on elsewhere.
    void noteMath();

protected:
    HRESULT _InsertParagraph(ZAV_ShiftState shift, int &a, int &b) override;
    HRESULT _TypeTab(int force) override;
    HRESULT _TypeShiftTab(int force) override;
    bool filterKeyCode(ULONG key, ZAV_ShiftState shift) override;
    void _SelectCarryReturn(int anchor, int &pos, int length) override;
    HRESULT _TypeChar(const WCHAR *text, int n) override;
    HRESULT _TypeEnter(ZAV_ShiftState shift) override;
    HRESULT _MoveRight(int unit, int count, bool extend, ZAV_ShiftState shift) override;
    HRESULT _BackKey(int flag) override;
    HRESULT _DeleteKey(ZAV_ShiftState shift) override;

private:
    bool isTitle() const;
    bool IsEditingMath() const;
    bool goToGap(bool back);
    /// Builds what the character completes that is typed next; true when it was a blank and is used up.
    bool completeMath(QChar typed);
    /// Where the caret stands in an equation that is to be built; -1: in none.
    int unbuiltMath() const;
    /// The equation there, as one step.
    void buildMath(int position);
    /// Unless the caret is still in it.
    void buildLeftMath(int position);
    /// Puts the prompt of a new equation at the caret, selected.
    HRESULT askForMath(const zav::KPropertyBagRef &format);
    /// Deletes in an equation; what empties it leaves the prompt.
    HRESULT eraseInMath(const std::function<HRESULT()> &erase);
    /// Tab and Shift+Tab move indents, by the user's choice.
    bool indentsByTab() const;

    uint32_t m_typedMath = 0; ///< the text's revision since something was typed into an equation
    int m_pressedFrom = -1; ///< unbuiltMath() when the button went down
};

/// The notes below a slide. A click with Ctrl, which adds shapes to the selection elsewhere, does nothing there.
class KNotesPageTxFilterHelper : public KVynTxFilterHelper {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
};

/// The editor of a text, ready to work, with one reference for the caller.
template <class Helper>
HRESULT createSlideTextEditor(drawing::AbstractTextframeVisual *visual, IKTextHost *host, IKTextEdit **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *helper = zbase::KComObject<Helper>::create();
    RECT rect;
    visual->getEditBoundRect(rect);
    helper->Init(visual, host, visual->viewHit(), rect);
    *out = helper;
    return S_OK;
}
