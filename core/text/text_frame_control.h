#pragma once
// The input side of a text frame in one pane, and the makers of its visuals and automation objects.
#include "core/layer/layer_control.h"
#include "core/text/text_frame_visual.h"

#include <memory>

class KDgTxCmds;
class KTxFilterHelper;
struct IKApplication;
struct IKCoreObject;
struct IKTextRange;
struct IKTextRangeInfo;
struct IKTextInShapeStyles;
struct IZavTextFrameEx;
namespace oldapi {
struct ZavTextFrame2;
struct ZavTextRange2;
}

namespace drawing {

class KTextEditFilter;
class TextSelection;

/// Makes the automation objects of a frame. The base makes none.
class TextFrameApiFactory {
public:
    virtual ~TextFrameApiFactory() = default;

    using Parent = IKCoreObject *;
    using Out = IKCoreObject **;
    virtual HRESULT CreateTextRange(Parent, IKTextRange **, int, Out, bool) { return E_NOTIMPL; }
    virtual HRESULT CreateTextRange2(Parent, IKTextRange **, int, Out, bool) { return E_NOTIMPL; }
    virtual HRESULT CreateFont(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateFont2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRuler(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRuler2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateTabStops(Parent, IKTextRangeInfo *, IZavTextFrameEx *, IKTextInShapeStyles *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateTabStops2(Parent, IKTextRangeInfo *, IZavTextFrameEx *, IKTextInShapeStyles *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateTabStop(Parent, IKTextRangeInfo *, IZavTextFrameEx *, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateTabStop2(Parent, IKTextRangeInfo *, IZavTextFrameEx *, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRulerLevels(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRulerLevels2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRulerLevel(Parent, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateRulerLevel2(Parent, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateParagraphFormat(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateParagraphFormat2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateBulletFormat(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateBulletFormat2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateBulletFont(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateBulletFont2(Parent, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateFillFormat(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateThreeDFormat(Parent, oldapi::ZavTextFrame2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateOMaths(Parent, IKOMathMgr *, int, unsigned, Out, int) { return E_NOTIMPL; }
    virtual HRESULT CreateColorFormat(Parent, oldapi::ZavTextFrame2 *, oldapi::ZavTextRange2 *, int, int, const WCHAR *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateLineFormat(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateGradientStops(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateGradientStop(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, int, int, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateGlowFormat(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateReflectionFormat(Parent, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateShadowFormat(Parent, IKTextFrame *, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateSoftEdgeFormat(Parent, oldapi::ZavTextRange2 *, Out) { return E_NOTIMPL; }
    virtual HRESULT CreateSATextRange2(Parent, IKTextRange **, int, void *, Out) { return E_NOTIMPL; }
};

class TextFrameControl : public DefaultLayerControl {
public:
    TextFrameControl(AbstractTextFrame *frame, AbstractContext *context);
    ~TextFrameControl() override;

    AbstractTextFrame *textFrame() const { return m_frame; }
    KTextEditFilter *getTextEditFilter() const { return m_editFilter; }
    /// The pane seen from this text: points and rectangles are twips of the frame's own layer.
    IKViewportService *getViewPortService() override;
    /// Null while nothing was edited here.
    IKTextEdit *getFilterHelper() const;
    TextSelection *getTextSelection(bool create) const;
    IKTextRange *getTextRange() const;

    /// Takes input in views where text is edited.
    void initForView();
    /// Installs the edit filter.
    HRESULT initUilControl() override;
    virtual void registerTextCmds();
    virtual TextFrameApiFactory *getApiFactory();
    virtual HRESULT createApiTextFrame(IKCoreObject *parent, IKCoreObject **out);
    AbstractVisualFactory *getVisualFactory() override;
    bool canDropText(const QMimeData *data) override;
    HRESULT onDropText(const QPointF &point, const QMimeData *mime) override;
    void onFocusEnter() override;
    void onFocusLeave() override;
    HRESULT translateCursor(uint32_t code, int *cursor) override;
    virtual bool canContinueForMathRelatedCmd(ULONG command) const;

protected:
    /// Answers how many characters came in; negative: none could. ownText: moved within the frame.
    virtual int insertDropped(const QMimeData *mime, int position, bool ownText);

    AbstractTextFrame *m_frame;
    KTextEditFilter *m_editFilter = nullptr; ///< held by the interaction control
    std::unique_ptr<KDgTxCmds> m_textCmds;

private:
    std::unique_ptr<class TextViewport> m_viewport;
};

}

/// The factory of the frame's control in its active context; null without a pane.
drawing::TextFrameApiFactory *_TxGetTextFrameApiFactory(IKTextFrame *frame);
