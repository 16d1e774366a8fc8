#pragma once
// Turns keys, characters and mouse events into caret moves, selections and changes of one frame's text.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/layer/input.h"
#include "core/text/text_selection.h"
#include "core/text/text_view_hit.h"

#include <QElapsedTimer>

#include <functional>

class KTextStreamBase;
struct IKTextTransactionTool;
namespace drawing {
class AbstractTextframeVisual;
}

enum TxScrollCode { TxScrollLineDown = 0, TxScrollLineUp, TxScrollPageDown, TxScrollPageUp, TxScrollThumb };

/// What a text editor asks of the pane. Coordinates are those of the frame's layer, in twips.
struct IKTextHost {
    virtual HRESULT SetCursor(int id) = 0;
    virtual HRESULT ShowCaret(bool on) = 0;
    virtual HRESULT SetCaretPos(int x, int y, int width, int height) = 0;
    virtual HRESULT TxInvalidateRect(const RECT *rect, int flag) = 0;
    virtual HRESULT TxSetCapture(bool on) = 0;
    virtual HRESULT TxPopMenu(int a, int x, int y, int fromKeyboard) = 0;
    /// Until the selected text is dropped somewhere.
    virtual HRESULT DoTextOleDrop() = 0;

protected:
    ~IKTextHost() = default;
};

struct IKTextEdit : IUnknown {
    virtual HRESULT SetTransactionTool(IKTextTransactionTool *tool) = 0;
    virtual HRESULT enter() = 0;
    virtual HRESULT leave() = 0;
    /// The area of the text.
    virtual HRESULT UpdateEditEnv(const RECT &rect) = 0;
    virtual HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra) = 0;
    virtual HRESULT OnWideChar(WCHAR character) = 0;
    virtual HRESULT SelectAll() = 0;
};
Z_IID(IKTextEdit, "06848291-44DD-4A1A-81A1-60C0731FF5E2")

struct IKTextEditEx : IUnknown {
    /// The selection was moved from outside.
    virtual HRESULT OnSelectionMoved() = 0;
};
Z_IID(IKTextEditEx, "96EAD514-63C5-4753-B1A9-F8F670F85DCD")

/// A step ends that only adds letters or takes some away, one of many that follow each other fast.
bool txIsTyping();

/// Edits one frame in one pane. Programs override the hooks with a leading underscore.
class KTxFilterHelper : public IKTextEdit, public IKTextEditEx {
    Z_MAP_BEGIN(KTxFilterHelper)
    Z_ITEM(IKTextEdit)
    Z_ITEM(IKTextEditEx)
    Z_MAP_END
public:
    KTxFilterHelper();
    KTxFilterHelper(const KTxFilterHelper &) = delete;
    KTxFilterHelper &operator=(const KTxFilterHelper &) = delete;
    void zimpFinalConstruct() { }
    void zimpFinalRelease();

    virtual HRESULT Init(drawing::AbstractTextframeVisual *visual, IKTextHost *host, KTextViewHitBase *viewHit,
        const RECT &rect);

    HRESULT SetTransactionTool(IKTextTransactionTool *tool) override;
    HRESULT enter() override;
    HRESULT leave() override;
    HRESULT UpdateEditEnv(const RECT &rect) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra) override;
    HRESULT OnWideChar(WCHAR character) override;
    HRESULT SelectAll() override;
    HRESULT OnSelectionMoved() override;

    /// Others have changed the text while it is edited.
    HRESULT _DataInsert();

    AbstractTextStream *textStream() const;
    drawing::AbstractTextframeVisual *textframeVisual() const { return m_visual; }
    drawing::AbstractTextFrame *textFrame() const;
    drawing::TextSelection *selection() const { return m_selection; }
    /// Laid out; null without a text.
    ZavRenderCache *GetRenderCache() const;
    /// The position under a point.
    int GetCaretPos(int x, int y, int flag, int *a, int *b);
    /// Shows the caret where it is now. The view stays where it is.
    void __ShowCaret();
    /// The view follows the caret: for keys, and for whoever selects a place in the text. Nothing else scrolls.
    void followCaret();
    /// In the visual's coordinates.
    QRectF caretRect() const;
    QRectF caretRectAt(int position, bool atLineEnd = false) const;
    /// The next typed character begins a new undo step.
    void endTyping();
    void continueLook();
    /// The text or its selection is no longer what was last shown: undo, scripts and other panes change them too.
    bool isStale() const;
    /// Keeps the caret at its letter when the text is laid out another way.
    void followText();

    // What the editor works on goes away.
    void forgetSelection();
    void forgetVisual();

protected:
    virtual ~KTxFilterHelper();

    // Typing
    virtual HRESULT _InsertParagraph(ZAV_ShiftState shift, int &a, int &b);
    virtual HRESULT _TypeChar(const WCHAR *text, int n);
    /// What is typed takes the place of whole paragraphs that are marked; the next one stays a paragraph of its own.
    void keepLastMark();
    virtual HRESULT _TypeTab(int force);
    virtual HRESULT _TypeShiftTab(int force);
    /// Non-zero when the indent changed.
    virtual int _TypeIndent(int back);
    virtual HRESULT _TypeEnter(ZAV_ShiftState shift);
    virtual HRESULT _BackKey(int flag);
    virtual HRESULT _DeleteKey(ZAV_ShiftState shift);
    virtual void placeCaret(int position);
    virtual HRESULT _Delete(ULONG key, ZAV_ShiftState shift, int flag);
    /// True: the core leaves this key to the pane.
    virtual bool filterKeyCode(ULONG key, ZAV_ShiftState shift);
    virtual int _ForceDealTab() { return 0; }
    virtual bool _IsActive();

    // Movement; NotHandled at the text's edge
    /// Arrow keys. Here the edge ends the key, too; cells hand it on to their table.
    virtual HRESULT _Deal_CommonMove(ULONG key, ZAV_ShiftState shift);
    virtual HRESULT _MoveLeft(int unit, int count, bool extend, ZAV_ShiftState shift);
    virtual HRESULT _MoveRight(int unit, int count, bool extend, ZAV_ShiftState shift);
    virtual HRESULT _MoveUp(int unit, int count, bool extend, ZAV_ShiftState shift);
    virtual HRESULT _MoveDown(int unit, int count, bool extend, ZAV_ShiftState shift);
    virtual HRESULT _Deal_PageDown_PageUp(ULONG key, ZAV_ShiftState shift);
    /// Whether a selection takes the paragraph mark along.
    virtual void _SelectCarryReturn(int anchor, int &pos, int length);
    /// Last word on a range that the mouse selects.
    virtual HRESULT _UpdateTextRange(int &start, int &end, int flags);
    /// What a key moves by, and whether it selects.
    int __ParseUnit(ULONG key, ZAV_ShiftState shift) const;
    bool __ParseMovement(ZAV_ShiftState shift) const { return shift & ShiftKey; }
    /// The position so many lines away at the remembered x; the same one at the edge.
    int _Render_MoveUp(int pos, int lines, bool *lineEnd = nullptr);
    int _Render_MoveDown(int pos, int lines, bool *lineEnd = nullptr);
    /// Without the final mark: where the caret can go.
    int __GetLength() const;

    // Mouse
    virtual HRESULT OnMouseUp(ZAV_ShiftState shift, int x, int y, int flag);
    /// Non-zero when the point lies on the number or bullet of a paragraph.
    virtual int _Hit_Autonum(int x, int y);
    int _Render_Hit(int x, int y, bool *lineEnd, int divisor);

    enum Run { NoRun, TypingRun, DeletingRun };
    /// Runs one change as an undo step of that kind. Neighbouring changes of one kind make one step. S_FALSE leaves no
    /// step behind.
    HRESULT change(Run run, const std::function<HRESULT()> &edit);
    /// What is typed takes the caret there, and goes on in the same step.
    void placeTyping(int caret);
    HRESULT changeParagraphs(const std::function<bool(KTextParaBase *)> &edit);
    HRESULT changeLevels(int by);
    HRESULT lowerLevels();
    /// The selected ones change places with the one before or behind them.
    virtual HRESULT moveParagraphs(bool up);
    /// How far they went; 0: there is none.
    static int moveParagraphs(KTextStreamBase *text, const TxBeanGCPRange &range, bool up);
    /// Deletes a range and puts the caret there.
    HRESULT erase(const TxBeanGCPRange &range);
    void moveCaret(int pos, bool extend, bool lineEnd = false);
    void selectRange(int ref, int insertion, int type);
    HRESULT moveAlong(int unit, int count, bool extend, bool back);
    HRESULT moveAcross(int unit, int count, bool extend, bool up);
    HRESULT moveToEdge(ULONG key, ZAV_ShiftState shift);
    int wordEdge(int pos, bool back) const;
    TxBeanGCPRange unitAt(int pos, int unit) const;
    TxBeanGCPRange paragraphAt(int pos) const;
    void showSelection();
    HRESULT press(ZAV_ShiftState shift, int x, int y);
    HRESULT drag(int x, int y);
    QPointF toLayout(QPointF point) const;

    drawing::AbstractTextframeVisual *m_visual = nullptr;
    drawing::TextSelection *m_selection = nullptr;
    IKTextHost *m_host = nullptr;
    IKTextTransactionTool *m_tool = nullptr;
    zbase::tv_stdptr<KTextViewHitBase> m_viewHit;
    RECT m_rect;
    WCHAR m_highSurrogate = 0;

private:
    struct State {
        uint32_t revision = 0;
        int ref = 0, insertion = 0;
        bool operator==(const State &other) const
        {
            return revision == other.revision && ref == other.ref && insertion == other.insertion;
        }
    };
    State state() const;

    Run m_run = NoRun;
    State m_afterRun; ///< where the run can go on
    State m_shown;
    QRectF m_caretRect; ///< as it was last shown
    int m_dragUnit = 0; ///< what a drag selects by; 0: no drag
    TxBeanGCPRange m_dragStart; ///< the unit that the drag began in
    QPoint m_pressedAt;
    QElapsedTimer m_sinceDoubleClick;
    bool m_active = false;
};
