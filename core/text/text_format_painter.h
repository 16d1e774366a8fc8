#pragma once
// Takes the format of one text and gives it to others.
#include "core/layer/msg_handler.h"

class AbstractLayerControl;
class TextTarget;
class TextFmtPainterShareInfo;
struct IKTextRange;
struct IKTransactionTool;

/// One for each text control; all share what was picked up and whether the painter is on.
class KTextFormatPainter : public KMsgHandler<IKSharedMsgHandler> {
    Z_MAP_BEGIN(KTextFormatPainter)
    Z_ITEM(IKMsgHandler)
    Z_MAP_END
public:
    virtual HRESULT Init(AbstractLayerControl *control);
    void zimpFinalConstruct() { }
    void zimpFinalRelease() { }

    /// The user has marked where the format goes.
    virtual HRESULT OnLButtonUp(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y);
    /// Ends the painter in all panes.
    virtual HRESULT ExitUil();
    virtual HRESULT GetCurrTextRange(IKTextRange **out);

    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    void Reset() override { }

    /// The painter of all texts: takes the format of a range for the next text that people mark.
    static HRESULT start(AbstractLayerControl *control, IKTextRange *from, bool untilCancelled);

    static HRESULT pickUp(IKTextRange *range);
    /// A caret formats its word. Paragraph formats go to paragraphs that are selected as a whole.
    static HRESULT apply(IKTextRange *range, IKTransactionTool *tool);
    /// The user has marked these texts at once. Does nothing while the painter is off.
    static HRESULT finish(AbstractLayerControl *control, const TextTarget &marked);
    static bool hasFormat();

protected:
    TextFmtPainterShareInfo *shared() const { return sharedOf(m_layerControl); }
    static TextFmtPainterShareInfo *sharedOf(AbstractLayerControl *control);
};
