#pragma once
// The input side of a text frame in one pane, and the makers of its visuals.
#include "core/layer/drop_target.h"
#include "core/layer/layer_control.h"
#include "core/text/text_target.h"

#include <memory>

class KDgTxCmds;
struct IKTextRange;

namespace drawing {

class KTextEditFilter;
class TextSelection;

class TextFrameControl : public DefaultLayerControl, public ISelectedTexts, public ITextDropPlace {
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

    TextTarget selectedTexts(bool forChange) override;

    /// Takes input in views where text is edited.
    void initForView();
    /// Installs the edit filter.
    HRESULT initUilControl() override;
    virtual void registerTextCmds();
    AbstractVisualFactory *getVisualFactory() override;
    bool canDropText(const QMimeData *data) override;
    HRESULT onDropText(const QPointF &point, const QMimeData *mime) override;
    QRect dropPlace(const QPointF &point) override;
    /// Where a caret would stand, in pixels of the pane.
    QRect caretAt(int position) const;
    void onFocusEnter() override;
    void onFocusLeave() override;
    HRESULT translateCursor(uint32_t code, int *cursor) override;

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
