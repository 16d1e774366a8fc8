#pragma once
// Connects the text editor of a frame with its pane.
#include "core/layer/msg_handler.h"
#include "core/text/text_filter_helper.h"

class QMimeData;
class LayerUilControl;

namespace drawing {

class TextFrameControl;

class KTextEditFilter : public KMsgHandler<IKSharedMsgHandler>, public IKTextHost {
    Z_MAP_BEGIN(KTextEditFilter)
    Z_ITEM(IKMsgHandler)
    Z_MAP_END
public:
    virtual HRESULT Init(LayerUilControl *control);
    void Reset() override { }

    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;
    HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *data) override;
    HRESULT OnNotify(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnGesture(int gesture, int x, int y) override;

    /// While text is edited, presses in it belong to it, whatever the shape says.
    bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    void OnFocusLeave() override;
    void OnSelectionChange() override;
    void OnLeaveUIL() override;
    void OnTextEditLeaveUIL() override;

    /// Begins editing: the caret or selection is where it was left.
    virtual HRESULT enterFilter();
    /// selectShape: the shape around the text is selected instead.
    virtual HRESULT leaveFilter(int selectShape, int *out1, int *out2);
    /// False leaves a pointer event to the others: with a modifier key a press means the shape, unless its text is edited.
    virtual bool canResponseOnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift);
    virtual HRESULT updateEditEnv();
    virtual void onEnterTextEdit();
    virtual void onLeaveTextEdit();
    virtual void onTextEditNotyfy();
    void ShowCaretEx(bool on);
    /// Device pixels of the pane, for a place in the text's coordinates.
    QRect caretOnScreen(const QRect &place) const;
    virtual QString contextMenu() const { return QStringLiteral("Text Edit Popup Menu"); }

    /// The text editor, made on first use.
    KTxFilterHelper *textEditFilterHelper();
    KTxFilterHelper *existingHelper() const { return m_helper.get(); }
    TextSelection *textSelection() const;
    AbstractTextframeVisual *textframeVisual() const;
    TextFrameControl *control() const;
    /// The position lies in text that is on its way out of here.
    bool isDragged(int position) const;
    bool isDragging() const { return m_inDrag; }
    /// True as a property of dragged data that are whole words.
    static constexpr char DraggedWords[] = "words";

    // --- IKTextHost
    HRESULT SetCursor(int id) override;
    HRESULT ShowCaret(bool on) override;
    HRESULT SetCaretPos(int x, int y, int width, int height) override;
    HRESULT TxInvalidateRect(const RECT *rect, int flag) override;
    HRESULT TxSetCapture(bool on) override;
    HRESULT TxPopMenu(int a, int x, int y, int fromKeyboard) override;
    HRESULT DoTextOleDrop() override;

protected:
    ~KTextEditFilter() override;
    /// What a drag carries.
    virtual std::unique_ptr<QMimeData> copyOf(const TxBeanGCPRange &range) const;
    /// It was dropped elsewhere. False: people would rather keep it here, so the drop is taken back.
    virtual bool removeDragged(IKTextRange *range);
    /// Another shape lies over the text there.
    bool isCovered(const QPointF &point) const;

    LayerUilControl *m_uil = nullptr;
    zbase::tv_stdptr<KTxFilterHelper> m_helper;
    TxBeanGCPRange m_dragged;
    bool m_inDrag = false;
    bool m_isAway = false; ///< people work in another pane
    bool m_entered = false;
};

}
