#pragma once
// Turns keys, characters and mouse events into caret moves, selections and changes of one frame's text.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/layer/input.h"
#include "core/text/text_selection.h"
#include "core/text/text_view_hit.h"

#include <QElapsedTimer>

#include <functional>

class KTextFormatPainter;
struct IDropSource;
struct IKMathMovementAdjuster;
struct IKTextTransactionTool;
namespace drawing {
class AbstractTextframeVisual;
}

enum TxScrollCode { TxScrollLineDown = 0, TxScrollLineUp, TxScrollPageDown, TxScrollPageUp, TxScrollThumb };

/// What a text editor asks of the pane. Coordinates are those of the frame's layer, in twips.
struct IKTextHost {
    /// What TxNotify tells.
    enum Code {
        AllChanged = 0,
        HeightChanged = 1,
        SelectionChanged = 2,
        RefitScrollTop = 3,
        RefitScrollEnd = 4,
        CaretAtStart = 5,
        CaretAtEnd = 6,
        ScrollTo = 7, ///< by the int in data, as the next three
        ScrollBy = 8,
        ScrollLine = 9,
        ScrollPage = 10,
        CtrlEnter = 0x0B,
    };

    virtual void *GetGpHandle() = 0;
    virtual void ReleaseGpHandle(void *handle) = 0;
    virtual uint32_t GetBkColor() = 0;
    virtual HRESULT SetCursor(int id) = 0;
    virtual HRESULT ShowCaret(bool on) = 0;
    virtual HRESULT SetForceCaretHidden(bool on) = 0;
    virtual bool IsForceCaretHidden() = 0;
    virtual HRESULT SetCaretPos(int x, int y, int width, int height) = 0;
    virtual HRESULT TxInvalidateRect(const RECT *rect, int flag) = 0;
    virtual HRESULT TxNotify(int code, void *data) = 0;
    virtual HRESULT TxSetCapture(bool on) = 0;
    virtual HRESULT TxPopMenu(int a, int x, int y, int fromKeyboard) = 0;
    virtual uint32_t InterpretSysColor(int index) = 0;
    virtual int GetCurrentInputLangID() = 0;
    virtual HRESULT BeginOleDrop() = 0;
    virtual HRESULT DoTextOleDrop(IDropSource *source) = 0;
    virtual HRESULT PreparePainter(zpt::PainterExt *painter) = 0;

protected:
    ~IKTextHost() = default;
};

struct IKTextEdit : IUnknown {
    virtual HRESULT SetTransactionTool(IKTextTransactionTool *tool) = 0;
    virtual HRESULT enter() = 0;
    virtual HRESULT leave() = 0;
    virtual HRESULT UpdateEditEnv(const RECT &rect, const TxEditEnv &env, int flag) = 0;
    virtual HRESULT OnPaint(zpt::PainterExt *painter, void *record) = 0;
    virtual HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra) = 0;
    virtual HRESULT OnWideChar(WCHAR character) = 0;
    virtual HRESULT OnIMEInputChange() = 0;
    virtual HRESULT SetSelectionType(int type) = 0;
    virtual int GetSelectionType() = 0;
    virtual HRESULT SetViewOffset(int x, int y) = 0;
    virtual int GetLineCount() = 0;
    virtual HRESULT GetBoundRect(RECT *out) = 0;
    virtual HRESULT OnTxScroll(int code, int pos, int *delta, int *offset) = 0;
    /// Formats changed from outside: lay out, refit, show the caret anew.
    virtual HRESULT OnFormatsChange(int a, unsigned b, unsigned c) = 0;
    virtual HRESULT SelectAll(bool withMark) = 0;
    /// What is selected when a text is entered by keyboard or command: all of it.
    virtual HRESULT InitSelectRange() = 0;
};
Z_IID(IKTextEdit, "06848291-44DD-4A1A-81A1-60C0731FF5E2")

struct IKTextEditEx : IUnknown {
    /// The selection was moved from outside.
    virtual HRESULT OnSelectionMoved() = 0;
    /// Scrolls to the selection.
    virtual HRESULT LocateSelectedText() = 0;
    virtual HRESULT OnEditEnd(int reserved) = 0;
};
Z_IID(IKTextEditEx, "96EAD514-63C5-4753-B1A9-F8F670F85DCD")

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
    HRESULT UpdateEditEnv(const RECT &rect, const TxEditEnv &env, int flag) override;
    HRESULT OnPaint(zpt::PainterExt *painter, void *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra) override;
    HRESULT OnWideChar(WCHAR character) override;
    HRESULT OnIMEInputChange() override;
    HRESULT SetSelectionType(int type) override;
    int GetSelectionType() override;
    HRESULT SetViewOffset(int x, int y) override;
    int GetLineCount() override;
    HRESULT GetBoundRect(RECT *out) override;
    HRESULT OnTxScroll(int code, int pos, int *delta, int *offset) override;
    HRESULT OnFormatsChange(int a, unsigned b, unsigned c) override;
    HRESULT SelectAll(bool withMark) override;
    HRESULT InitSelectRange() override;
    HRESULT OnSelectionMoved() override;
    HRESULT LocateSelectedText() override;
    HRESULT OnEditEnd(int reserved) override;

    // Others change the text while it is edited: the area before the change, then the change.
    virtual HRESULT _GetInvalidRect(RECT *out);
    virtual HRESULT _DataInsert(const RECT *rect, int hadSelection, int flag);
    virtual HRESULT _DataDelete(const RECT *rect);

    AbstractTextStream *textStream() const;
    drawing::AbstractTextframeVisual *textframeVisual() const { return m_visual; }
    drawing::AbstractTextFrame *textFrame() const;
    drawing::TextSelection *selection() const { return m_selection; }
    /// Laid out; null without a text.
    ZavRenderCache *GetRenderCache() const;
    /// The position under a point.
    int GetCaretPos(int x, int y, int flag, int *a, int *b);
    /// Shows the caret where it is now; scroll non-zero brings it into view.
    HRESULT __UpdateCaretPos(const RECT *rect, int scroll, int flag);
    /// In the visual's coordinates.
    QRectF caretRect() const;
    /// The next typed character begins a new undo step.
    void endTyping();
    /// The text or its selection is no longer what was last shown: undo, scripts and other panes change them too.
    bool isStale() const;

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
    virtual HRESULT _Delete(ULONG key, ZAV_ShiftState shift, int flag);
    /// True: the core leaves this key to the pane.
    virtual bool filterKeyCode(ULONG key, ZAV_ShiftState shift);
    virtual int _ForceDealTab() { return 0; }
    virtual bool _IsActive();
    /// Whether a selection that reaches the end leaves the final mark out.
    virtual bool _OmitLastPara() { return true; }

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
    virtual IKMathMovementAdjuster *getMathMoveAdjuster(drawing::AbstractTextFrame *frame, int flag);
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

    // Painting and scrolling
    virtual HRESULT _OnPaint(int drawSelection, zpt::PainterExt *painter);
    virtual HRESULT _GetDrawContent(DrawContent &content);
    virtual HRESULT _GetOffset();
    virtual HRESULT _DoRender(int a, int b);
    /// Non-zero when the position lies outside what is seen; delta: how far to scroll.
    virtual int _IsScroll(int pos, int a, int b, int *delta);
    void __ShowCaret(int flag);
    virtual HRESULT SaveSelectionData();
    virtual HRESULT RestoreSelectionData();

    // Format painter
    virtual HRESULT _FormatCopy();
    virtual HRESULT _FormatPaste();
    virtual HRESULT CreateTextFormatPainter(KTextFormatPainter **out);

    enum Run { NoRun, TypingRun, DeletingRun };
    /// Runs one change as an undo step of that kind. Neighbouring changes of one kind make one step. S_FALSE leaves no
    /// step behind.
    HRESULT change(Run run, const std::function<HRESULT()> &edit);
    HRESULT changeParagraphs(const std::function<bool(KTextParaBase *)> &edit);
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
    bool scrolls() const { return m_env.mode & 1; }
    void showSelection();
    HRESULT press(ZAV_ShiftState shift, int x, int y);
    HRESULT drag(int x, int y);
    QPointF toLayout(QPointF point) const;

    drawing::AbstractTextframeVisual *m_visual = nullptr;
    drawing::TextSelection *m_selection = nullptr;
    IKTextHost *m_host = nullptr;
    IKTextTransactionTool *m_tool = nullptr;
    KTextFormatPainter *m_formatPainter = nullptr;
    zbase::tv_stdptr<KTextViewHitBase> m_viewHit;
    RECT m_rect;
    TxEditEnv m_env;
    QPoint m_offset;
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
    State m_saved;
    int m_dragUnit = 0; ///< what a drag selects by; 0: no drag
    TxBeanGCPRange m_dragStart; ///< the unit that the drag began in
    QPoint m_pressedAt;
    QElapsedTimer m_sinceDoubleClick;
    bool m_active = false;
};
