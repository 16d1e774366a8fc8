#pragma once
// Connects the text editor of a frame with its pane.
#include "core/layer/msg_handler.h"
#include "core/text/text_filter_helper.h"

class QMimeData;
class LayerUilControl;

namespace drawing {

class TextFrameControl;

/// The ranges that are being dragged out of a text.
struct IKTextDropHelper {
    virtual HRESULT SetNeedDeleteDropRangeText(int on) = 0;
    virtual int NeedDeleteDropRangeText() = 0;
    virtual QVector<IKTextRange *> &GetDragRangeVec() = 0;
    virtual HRESULT ResetDragRange() = 0;

protected:
    ~IKTextDropHelper() = default;
};

class KTextDropHelper : public IKTextDropHelper {
public:
    HRESULT SetNeedDeleteDropRangeText(int) override { return S_OK; }
    int NeedDeleteDropRangeText() override { return 1; }
    QVector<IKTextRange *> &GetDragRangeVec() override { return m_ranges; }
    HRESULT ResetDragRange() override;

protected:
    ~KTextDropHelper() { ResetDragRange(); }
    QVector<IKTextRange *> m_ranges;
};

class KTextEditFilter : public KMsgHandler<IKSharedMsgHandler>, public IKTextHost, public KTextDropHelper {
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
    /// A drag at this point scrolls the text.
    virtual bool isScrolling(int x, int y) const;
    virtual HRESULT updateEditEnv();
    virtual void onEnterTextEdit();
    virtual void onLeaveTextEdit();
    virtual void onTextEditNotyfy();
    virtual void updateFmtTp() { }
    void ShowCaretEx(bool on);
    /// Moves the view until the caret is seen.
    virtual void scrollToShow(const QRect &caret);
    virtual HRESULT _TxPopUp_OMath_TextEdit(int x, int y, int fromKeyboard);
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

    // --- IKTextHost
    void *GetGpHandle() override;
    void ReleaseGpHandle(void *handle) override;
    uint32_t GetBkColor() override;
    HRESULT SetCursor(int id) override;
    HRESULT ShowCaret(bool on) override;
    HRESULT SetForceCaretHidden(bool on) override;
    bool IsForceCaretHidden() override { return m_caretHidden; }
    HRESULT SetCaretPos(int x, int y, int width, int height) override;
    HRESULT TxInvalidateRect(const RECT *rect, int flag) override;
    HRESULT TxNotify(int code, void *data) override;
    HRESULT TxSetCapture(bool on) override;
    HRESULT TxPopMenu(int a, int x, int y, int fromKeyboard) override;
    uint32_t InterpretSysColor(int index) override;
    int GetCurrentInputLangID() override;
    HRESULT BeginOleDrop() override;
    HRESULT DoTextOleDrop(IDropSource *source) override;
    HRESULT PreparePainter(zpt::PainterExt *painter) override;

protected:
    ~KTextEditFilter() override;
    /// What a drag carries.
    virtual std::unique_ptr<QMimeData> copyOf(const TxBeanGCPRange &range) const;
    /// Another shape lies over the text there.
    bool isCovered(const QPointF &point) const;

    LayerUilControl *m_uil = nullptr;
    zbase::tv_stdptr<KTxFilterHelper> m_helper;
    zpt::PainterExt *m_painter = nullptr;
    QRect m_caretRect;
    TxBeanGCPRange m_dragged;
    bool m_inDrag = false;
    bool m_caretHidden = false;
    bool m_isAway = false; ///< people work in another pane
    bool m_entered = false;
};

}

/// The partner of a text host in a text drag.
class KTextDragAndDropObject {
public:
    virtual ~KTextDragAndDropObject() = default;
    virtual HRESULT OnDragOver(QMimeData *, int, int) { return E_NOTIMPL; }
    virtual HRESULT OnDrop(QMimeData *, int, int) { return E_NOTIMPL; }
    virtual bool CanDrop(QMimeData *) { return false; }
    /// Borrowed.
    virtual IKTextEdit *GetOutTextEdit() { return nullptr; }
};
