/*
 * Chooses what draws a slide's text and what takes input for it, by the kind of frame and the view
 * of the pane. registerSlideTextControl() gives the shape tree a maker that ends in
 * createTextFrameControl(), which picks the control class. initUilControl() then hooks a format
 * painter and an edit filter into the input, and subclasses change the filter through
 * createEditFilter(). Dropped text goes through the hooks in parts(), which all controls share,
 * and where a hook is null the text engine does the work.
 */
#include "vyn/model/textedit/text_frame_control.h"

#include "core/drawing/shape_visual.h"
#include "core/layer/command_ids.h"
#include "core/layer/context.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_stream.h"
#include "vyn/model/registration.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/placeholder_text_frame.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/model/textedit/typing_rules.h"
#include "vyn/model/textview/master_notes_visuals.h"

using zbase::adoptPtr;
using zbase::KComObject;

namespace {

/// Notes and outlines have a look of their own, in which nobody would see what was painted.
class VynTextFormatPainter : public KTextFormatPainter {
public:
    HRESULT OnLButtonUp(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        // Where nothing can be painted, the click doesn't reach the base class. It still ends a
        // painter that isn't locked; a locked one stays on and the click is just used up.
        if (!cannotPaste())
            return KTextFormatPainter::OnLButtonUp(event, shift, x, y);
        const TextFmtPainterShareInfo *info = shared();
        return info && !info->isLocked() ? ExitUil() : S_OK;
    }
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override
    {
        // Exactly these two keys: with Alt held as well, the masked state no longer equals Ctrl
        // and Shift, and the key goes to the base class.
        const bool isPaste = event == KeyDown && key == 'V' && (shift & (CtrlKey | ShiftKey | AltKey)) == (CtrlKey | ShiftKey);
        return isPaste && cannotPaste() ? S_OK : KTextFormatPainter::OnKeyboard(event, key, shift);
    }

private:
    bool cannotPaste() const
    {
        const int view = m_layerControl->getContext()->getLayoutType();
        return view == NotesView || view == OutlineView;
    }
};

// Wraps a command class and replaces only Get, so the command shows as disabled while the rest of
// it is inherited.
template <class Command> class OffInNotes : public Command {
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setEnabled(false);
        return S_OK;
    }
};

/// Without those that are seen only on the notes page.
class NotesTextCommands : public KDgTxCmds {
    KDgTxCmd *GetCmdFontAlignment() override { return made<OffInNotes<KDgTxCmdFontAlignment>>(FontAlignment); }
    KDgTxCmd *GetCmdBaseLineAlignment() override { return made<OffInNotes<KDgTxCmdBaseLineAlignment>>(BaseLineAlignment); }
    KDgTxCmd *GetCmdTextDirection() override { return made<OffInNotes<KDgTxCmdTextDirection>>(TextDirection); }
};

/// The pane has nothing but this text, so Escape doesn't leave it.
class VynNotespageTextEditFilter : public VynTextEditFilter {
public:
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override
    {
        // NotHandled, not S_OK, so that the key isn't used up and others may still act on it.
        return key == KeyEscape ? HRESULT(NotHandled) : VynTextEditFilter::OnKeyboard(event, key, shift);
    }
};

}

VynTextFrameControl::Parts &VynTextFrameControl::parts()
{
    // One object for all controls, made at the first call with every hook null. The reference lets
    // code above the models fill the hooks in.
    static Parts parts;
    return parts;
}

HRESULT VynTextFrameControl::initUilControl()
{
    // The filter also serves as the mark that both hooks are in place, so a second call doesn't
    // push them again.
    if (m_editFilter)
        return S_OK;
    const auto painter = adoptPtr(KComObject<VynTextFormatPainter>::create());
    painter->Init(this);
    getUilControl()->PushHookFilterUil(painter.get());
    // adoptPtr takes over the one reference that the filter comes with, so an override of
    // createEditFilter() has to hand one out, too.
    const auto filter = adoptPtr(createEditFilter());
    filter->Init(getUilControl());
    getUilControl()->PushHookFilterUil(filter.get());
    m_editFilter = filter.get();
    return S_OK;
}

VynTextEditFilter *VynTextFrameControl::createEditFilter() const
{
    return KComObject<VynTextEditFilter>::create();
}

bool VynTextFrameControl::canDropText(const QMimeData *data)
{
    // Data in which the hook finds whole shapes is refused here even though it has text. Without
    // the hook the base class alone decides.
    return !(parts().holdsShapes && parts().holdsShapes(data)) && TextFrameControl::canDropText(data);
}

int VynTextFrameControl::insertDropped(const QMimeData *mime, int position, bool ownText)
{
    const auto paste = parts().pasteText;
    // The editor may call this with a text other than the frame's own, and the comparison of the
    // two streams is what tells an outline. Without the hook, or with a stream of another class,
    // the base class inserts.
    const auto insert = [&](AbstractTextStream *text, int at) {
        auto *own = dynamic_cast<KTextStreamBase *>(text);
        const bool asOutline = text != textFrame()->textstream(); // which writes into the texts of slides
        return paste && own ? paste(mime, own, at, ownText, asOutline) : TextFrameControl::insertDropped(mime, at, ownText);
    };
    auto *editor = dynamic_cast<KVynTxFilterHelper *>(getTextEditFilter()->existingHelper());
    // The editor may move things itself only when the text is the frame's own. The 0 then says
    // that no characters came in, unlike a negative number, which says that none could.
    if (ownText && editor && editor->moveDropped(position))
        return 0;
    return editor ? editor->insertDropped(position, insert) : insert(textFrame()->textstream(), position);
}

void VynTextFrameControl::registerTextCmds()
{
    if (m_textCmds)
        return;
    if (getContext()->getLayoutType() == NotesView) {
        m_textCmds = std::make_unique<NotesTextCommands>();
        m_textCmds->RegisterTo(this);
        return;
    }
    if (!dynamic_cast<VynObjTableTextFrame *>(textFrame()))
        return TextFrameControl::registerTextCmds();
    // All means all cells there, which their table selects.
    struct KDgTxCmds_ObjTableTextFrame : KDgTxCmds {
        // Goes with VynTextEditFilter::OnCommand(), which answers NotHandled for the same id in
        // such a frame: both let it pass.
        bool takes(ULONG id) const override { return id != CmdSelectAll; }
    };
    m_textCmds = std::make_unique<KDgTxCmds_ObjTableTextFrame>();
    m_textCmds->RegisterTo(this);
}

void VynTextFrameControl::onFocusLeave()
{
    LayerUilControl *uil = getUilControl();
    // Capture is given up before the base class handles the lost focus, so that it doesn't outlast
    // the focus.
    if (uil && uil->IsInCaptureState())
        uil->LeaveCaptureState();
    TextFrameControl::onFocusLeave();
}

// -------------------------------------------------------------------------------------------------------- placeholders

HRESULT VynPlaceholderControl::onDropText(const QPointF &point, const QMimeData *mime)
{
    const auto *shape = dynamic_cast<drawing::AbstractShape *>(textFrame()->getParent());
    // Only the slide view refuses; in any other view the same shape goes on to the usual handling
    // of a drop.
    if (getContext()->getLayoutType() == SlideView && shape && isFakeTextFrameSp(shape))
        return E_FAIL;
    return VynTextFrameControl::onDropText(point, mime);
}

VynTextEditFilter *VynPlaceholderControl::createEditFilter() const
{
    return parts().placeholderFilter ? parts().placeholderFilter() : VynTextFrameControl::createEditFilter();
}

VynTextEditFilter *VynNotespageTextFrameControl::createEditFilter() const
{
    // Passes over the placeholderFilter hook, so notes keep the filter that leaves Escape alone
    // even when the hook is set.
    return KComObject<VynNotespageTextEditFilter>::create();
}

bool VynNotespageTextFrameControl::isActive()
{
    // A frame can have a control in several contexts. Only the one that belongs to its active
    // context passes focus changes on to the base class; for the others they end here.
    AbstractContext *context = textFrame()->getActiveContext();
    return context && textFrame()->getLayerControl(context) == this;
}

void VynNotespageTextFrameControl::onFocusEnter()
{
    if (isActive())
        VynPlaceholderControl::onFocusEnter();
}

void VynNotespageTextFrameControl::onFocusLeave()
{
    if (isActive())
        VynPlaceholderControl::onFocusLeave();
}

// -------------------------------------------------------------------------------------------------------------- making

AbstractVisualFactory *VynTextFrameControl::getVisualFactory()
{
    // Shared by all controls and owned by none of them, so nobody may delete it.
    static VynTextFrameFactory factory;
    return &factory;
}

static bool isNotesPane(const AbstractContext *context)
{
    return context->getLayoutType() == NotesView || context->getLayoutType() == PresenterNotesView;
}

AbstractVisual *VynTextFrameFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    // The order matters: a table cell is settled first, whatever the view, then all that is no
    // placeholder, including a model that is no text frame. Only for placeholders does the view
    // count, so one in NotesView gets another visual than the same one in NotesPageView.
    const auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    if (dynamic_cast<const VynObjTableTextFrame *>(frame))
        return new TableCellTextVisual(context);
    if (!frame || !frame->isPlaceHolder())
        return new VynTextFrameVisual(context);
    if (isNotesPane(context))
        return new VynNotespageTextFrameVisual(context);
    const int view = context->getLayoutType();
    if (view == NotesPageView)
        return new NotesPageTextVisual(context);
    if (view == MasterView || view == MasterThumbnailsView)
        return new PlaceholderMstVisual(context);
    return new PlaceholderVisual(context);
}

drawing::TextFrameControl *createTextFrameControl(drawing::AbstractTextFrame *frame, AbstractContext *context)
{
    drawing::TextFrameControl *control = nullptr;
    // Texts of charts get a slide's control even if they are no VynTextFrame; other foreign frames
    // get the plain one of the text engine. The tests below may therefore rely on nothing but
    // AbstractTextFrame.
    if (!dynamic_cast<VynTextFrame *>(frame) && frame->getLayerType() != LayerType::ChartTextFrame)
        control = new drawing::TextFrameControl(frame, context);
    else if (!frame->isPlaceHolder())
        control = new VynTextFrameControl(frame, context);
    else if (isNotesPane(context))
        control = new VynNotespageTextFrameControl(frame, context);
    else
        control = new VynPlaceholderControl(frame, context);
    // Called on the finished object, so that virtual calls reach the overrides of the class picked
    // above; from a base constructor they wouldn't.
    control->initForView();
    return control;
}

// In place of what the text engine makes for any drawing.
void registerSlideTextControl()
{
    for (const int type : { LayerType::TextFrame, LayerType::ChartTextFrame }) {
        // The static_cast to a text frame isn't checked at run time, so a type may join the list
        // only if its layers derive from AbstractTextFrame.
        drawing::ShapeTreeFactory::setControlMaker(type, [](AbstractLayer *layer, AbstractContext *context) {
            return static_cast<AbstractLayerControl *>(
                createTextFrameControl(static_cast<drawing::AbstractTextFrame *>(layer), context));
        });
    }
}
