#pragma once
#include "core/text/text_commands.h"
#include "core/text/text_frame_control.h"
#include "vyn/model/textedit/text_edit_filter.h"

/// The input side of a slide's text in one pane.
class VynTextFrameControl : public drawing::TextFrameControl {
public:
    using TextFrameControl::TextFrameControl;

    /// What lies above the models and takes part in editing. Without one of them the text engine does that part.
    struct Parts {
        /// With one reference for the caller.
        VynTextEditFilter *(*placeholderFilter)() = nullptr;
        /// The editor of an outline, ready to work.
        HRESULT (*outlineEditor)(drawing::AbstractTextframeVisual *visual, IKTextHost *host, IKTextEdit **out) = nullptr;
        /// Text with its formats, as drags carry it.
        std::unique_ptr<QMimeData> (*copyTexts)(const std::vector<TxPart> &) = nullptr;
        /// Answers how many characters came in; negative: none could. asOutline: its lines become slides.
        int (*pasteText)(const QMimeData *, KTextStreamBase *, int position, bool keepsLook, bool asOutline) = nullptr;
        /// Whole shapes, which have their words as text, too.
        bool (*holdsShapes)(const QMimeData *) = nullptr;
    };
    static Parts &parts();

    HRESULT initUilControl() override;
    void registerTextCmds() override;
    AbstractVisualFactory *getVisualFactory() override;
    void onFocusLeave() override;
    bool canDropText(const QMimeData *data) override;

protected:
    virtual VynTextEditFilter *createEditFilter() const;
    int insertDropped(const QMimeData *mime, int position, bool ownText) override;
};

class VynPlaceholderControl : public VynTextFrameControl {
public:
    using VynTextFrameControl::VynTextFrameControl;
    /// Not into one that waits for a picture or the like.
    HRESULT onDropText(const QPointF &point, const QMimeData *mime) override;

protected:
    VynTextEditFilter *createEditFilter() const override;
};

/// The notes of the slide that a pane shows. Each slide has its own, and only one of them has the focus.
class VynNotespageTextFrameControl : public VynPlaceholderControl {
public:
    using VynPlaceholderControl::VynPlaceholderControl;
    void onFocusEnter() override;
    void onFocusLeave() override;

protected:
    VynTextEditFilter *createEditFilter() const override;

private:
    bool isActive();
};

/// Makes the visuals of slide texts.
class VynTextFrameFactory : public drawing::TextFrameFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
};

/// The control of a text frame in a pane, with its filters where the pane is one in which text is edited.
drawing::TextFrameControl *createTextFrameControl(drawing::AbstractTextFrame *frame, AbstractContext *context);
