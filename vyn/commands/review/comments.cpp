
/*
 * Carries out the commands for comments on slides: writing, editing, copying and deleting them,
 * and walking from one to the next. Most commands work through the KCommentHandler of the normal
 * view, which getCommentHandler() finds afresh for each call; inserting from elsewhere and walking
 * switch to that view first if there is none. Both also close the open card before they go on, so
 * that an empty comment doesn't stay behind. Deleting all markup needs no handler: it goes
 * straight to the comments and the ink of the slides and only repaints the handler afterwards.
 */
#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/show/markup.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/comment_markers.h"

#include <QCoreApplication>

#include <optional>

using zbase::tv_stdptr;

namespace {

/// Of the slide that is edited in the normal view; null in other views.
KCommentHandler *getCommentHandler()
{
    IKVynView *view = selection::view();
    IKVynViewPage *page = view ? view->GetViewPage() : nullptr;
    if (!page || page->GetViewType() != ViewType::Normal || !page->GetMainView())
        return nullptr;
    auto *control = dynamic_cast<VynAbstractDocumentControl *>(page->GetMainView()->GetDocumentControl());
    // A handler without a slide counts as none, so callers may rely on slide() being there.
    return control && control->comments() && control->comments()->slide() ? control->comments() : nullptr;
}

// Null without a slide or when the slide hands out no comments, so callers test the result first.
// countOf() turns that case into 0.
tv_stdptr<IComments> commentsOf(ISlide *slide)
{
    tv_stdptr<IComments> comments;
    if (slide)
        slide->getComments(comments.put());
    return comments;
}

int countOf(ISlide *slide)
{
    const auto comments = commentsOf(slide);
    return comments ? comments->Count() : 0;
}

// In the order of the presentation, which step() relies on for walking and for noticing that it
// went past an end. Empty without a presentation.
std::vector<ISlide *> allSlides()
{
    std::vector<ISlide *> slides;
    int count = 0;
    IPresentation *presentation = selection::presentation();
    if (presentation)
        presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i)
        slides.push_back(presentation->slides()->item(i));
    return slides;
}

bool hasComments()
{
    const auto slides = allSlides();
    return std::any_of(slides.begin(), slides.end(), [](ISlide *slide) { return countOf(slide) > 0; });
}

void showComments()
{
    if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
        forScripts(presentation)->put_DisplayComments(oldapi::ZavTriState(VARIANT_TRUE));
}

/// On the page, in twips. Nothing while nobody writes.
std::optional<QPointF> placeOfCaret(drawing::AbstractShape *shape)
{
    const drawing::TextFrameControl *edited = selection::editedText();
    const auto *editor = edited ? dynamic_cast<const KTxFilterHelper *>(edited->getFilterHelper()) : nullptr;
    drawing::AbstractTextframeVisual *text = editor ? edited->textFrame()->textVisual() : nullptr;
    drawing::ShapeTreeControl *drawing = text ? drawingOf(shape) : nullptr;
    const drawing::ShapeVisual *frame = drawing ? drawing->visualOf(shape) : nullptr;
    if (!frame)
        return {};
    // Text and frame have only the view in common. The caret is taken from the text to the view,
    // back from there into the frame, and then from the frame to the page.
    const QPointF place = text->calcTransFromCurrent2View().map(editor->caretRect().topLeft());
    return frame->calcTransFromCurrent2Layer().map(frame->calcTransFromCurrent2View().inverted().map(place));
}

/// Beside the caret or the last selected shape, else in the corner.
QPoint placeOfNew()
{
    constexpr int Gap = 25;
    const auto shapes = selection::shapes();
    if (shapes.isEmpty())
        return { Gap, Gap };
    if (const auto caret = placeOfCaret(shapes.last()))
        return caret->toPoint() + QPoint(Gap, Gap);
    const drawing::AbstractShape &shape = *shapes.last();
    // Shapes are measured in EMU and comments in twips, with 635 EMU to a twip. A shape whose top
    // right corner lies at 6350000, 635000 on the page gets its comment at 10000, 1000 plus the
    // gap, which is 10025, 1025. Going through the page first matters for shapes inside groups.
    const QRectF place = drawing::parentToPage(shape).mapRect(drawing::placeOf(shape));
    return (place.topRight() / EmuPerTwip).toPoint() + QPoint(Gap, Gap);
}

/// Who wrote nothing leaves no comment. Taken back later, it would lead back to its slide.
void closeCard(KCommentHandler *shown)
{
    // The card is hidden first, as it may be showing the very comment that dropEmpty() takes away.
    if (shown->popup())
        shown->popup()->hide();
    shown->dropEmpty();
}

HRESULT insertComment(KCommentHandler *shown)
{
    tv_stdptr<IComment> comment;
    // This stays outside the change below, so dropping an older empty comment doesn't become part
    // of the step named for the new one.
    closeCard(shown);
    // One undo takes the comment away and hides the others again.
    const HRESULT hr = selection::change("Insert Comment", [&] {
        showComments();
        return shown->add(placeOfNew(), comment.put());
    });
    if (FAILED(hr))
        return hr;
    // Only reached when add() succeeded, since the comment may be null otherwise. Showing and
    // opening it change nothing in the presentation and so stay outside the undo step.
    shown->goTo(comment.get());
    shown->edit(comment.get());
    return S_OK;
}

HRESULT edit(KCommentHandler *shown)
{
    shown->edit(shown->selected());
    return S_OK;
}

HRESULT remove(KCommentHandler *shown)
{
    return shown->remove(shown->selected());
}

HRESULT copy(KCommentHandler *shown)
{
    return shown->copy(shown->selected());
}

// The slides must not be null. For a single slide, run() makes sure of that by calling has()
// before it passes on shownSlide().
HRESULT deleteSlideCommentsAndMarkup(const std::vector<ISlide *> &slides)
{
    const auto ink = inkOfPresentation();
    for (ISlide *slide : slides) {
        const auto comments = commentsOf(slide);
        if (ink)
            ink->removeInk(slide);
        // The first comment is removed until none is left, because the others move up each time;
        // counting an index upwards would skip every second one. A removal that fails has to end
        // the loop, or the count would never reach 0.
        while (comments && comments->Count()) {
            tv_stdptr<IComment> comment;
            comments->Item(0, comment.put());
            const HRESULT hr = comments->Remove(comment.get());
            if (FAILED(hr))
                return hr;
        }
    }
    return S_OK;
}

/// Also of the slide that a shown notes page belongs to.
zbase::tv_stdptr<ISlide> shownSlide()
{
    IKVynView *view = selection::view();
    return zbase::queryInterface<ISlide>(view && view->GetKind() != SorterView ? selection::slide().get() : nullptr);
}

/// Through all slides, and once around.
HRESULT step(KCommentHandler *shown, int direction)
{
    closeCard(shown);
    const std::vector<ISlide *> slides = allSlides();
    const int count = int(slides.size());
    const auto current = std::find(slides.begin(), slides.end(), shown->slide());
    if (current == slides.end())
        return E_FAIL;
    const int start = int(current - slides.begin());
    const auto here = commentsOf(*current);
    // Begins next to the selected comment: with the one at index 2 selected, 3 forwards or 1
    // backwards. Without a selection it begins at the first or last of the slide. The result may
    // be -1 or equal to the count, and the range check in the loop then moves on to the next
    // slide.
    int index = here && shown->selected() ? here->IndexOf(shown->selected()) + direction
        : direction > 0                   ? 0
                                          : countOf(*current) - 1;
    // The loop runs count + 1 times, so the slide it starts on comes twice: first for what lies
    // beyond the selected comment, at the end for what lies before it.
    for (int i = 0; i <= count; ++i) {
        // Adding twice the count keeps the sum positive when walking backwards. With four slides,
        // starting at 1, the numbers are 1, 0, 3, 2, 1. The count can't be 0 here, since the
        // current slide was found in the list.
        const int number = (start + direction * i + count * 2) % count;
        const auto comments = commentsOf(slides[size_t(number)]);
        // Every slide after the start is entered at its near end: the first comment forwards, the
        // last one backwards.
        if (i)
            index = direction > 0 || !comments ? 0 : comments->Count() - 1;
        if (!comments || index < 0 || index >= comments->Count())
            continue;
        // Past the end of the presentation once the number is no longer beyond the start.
        // Backwards from slide 1 of four, 0 isn't wrapped yet, but 3, 2 and 1 are. People are
        // asked only when a comment was really found there, and No ends the walk on the slide they
        // were on.
        const bool wrapped = i && (direction > 0 ? number <= start : number >= start);
        if (wrapped && shown->popup()
            && !shown->popup()->confirm(
                direction > 0 ? IKVynCommentService::ContinueFromBeginning : IKVynCommentService::ContinueFromEnd))
            return S_FALSE;
        tv_stdptr<IComment> comment;
        comments->Item(index, comment.put());
        showComments();
        // The window turns to the other slide before goTo() and open(), because the handler works
        // on the slide that is being edited.
        if (number != start) {
            if (const auto info = selection::info())
                info->SelectSlide(slides[size_t(number)], 0);
        }
        shown->goTo(comment.get());
        shown->open(comment.get());
        return S_OK;
    }
    return E_FAIL;
}

bool always(KCommentHandler *)
{
    return true;
}
bool hasSelected(KCommentHandler *shown)
{
    return shown->selected();
}
/// Nobody changes what he doesn't see.
bool showsSelected(KCommentHandler *shown)
{
    // Starts as not shown, and a failing query also counts as not shown. Any value but 0 means
    // shown, as true is -1 in this kind of flag.
    oldapi::ZavTriState areShown {};
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    return shown->selected() && presentation && SUCCEEDED(forScripts(presentation)->get_DisplayComments(&areShown)) && int(areShown);
}

/// Comments and ink go together, of the slide or of all.
class KCommand_DelPresentationMark final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (!has(call))
            return E_FAIL;
        // Only deleting from the whole presentation is confirmed; for one slide the command runs
        // at once and relies on undo.
        const bool isOfAll = call.id == CmdDelPresentationMark;
        const QString question = QCoreApplication::translate("KxCommentWidget", "Delete all comments and ink annotations in this presentation?");
        if (isOfAll && KVApplication::getInstance()->showMessageBox(question, BoxYesNo | BoxQuestion) == AnswerNo)
            return S_FALSE;
        const HRESULT hr = call.change([&] { return deleteSlideCommentsAndMarkup(isOfAll ? allSlides() : std::vector<ISlide *> { shownSlide().get() }); });
        // Repainted whatever the result. There may be no handler, as this command also works
        // outside the normal view, for example on a notes page.
        if (KCommentHandler *shown = getCommentHandler())
            shown->repaint();
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(has(call)); }
    // Shared by run() and tell(), so the command is enabled exactly when it has something to
    // delete. Ink alone is enough, for the slide as for the whole presentation.
    static bool has(const CommandCall &call)
    {
        const auto ink = inkOfPresentation();
        if (call.id == CmdDelPresentationMark)
            return hasComments() || (ink && ink->inkSlideCount() > 0);
        const auto slide = shownSlide();
        return slide && (countOf(slide.get()) > 0 || (ink && ink->hasInk(slide.get())));
    }
};

/// From comment to comment, wherever people are: comments are read beside their slides.
class KCommand_NextComment final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (!hasComments() || !call.window)
            return E_FAIL;
        if (!getCommentHandler())
            call.window->showViewType(ViewType::Normal);
        // Asked for again, because the handler exists only once the normal view is shown. It may
        // still be missing after the switch, which ends in E_FAIL.
        KCommentHandler *shown = getCommentHandler();
        return shown ? step(shown, call.id == CmdNextComment ? 1 : -1) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(hasComments()); }
};

/// From other tabs and views: what else there is for comments lies beside the slide and on their own tab.
class KCommand_InsertComment final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (allSlides().empty())
            return E_FAIL;
        if (!getCommentHandler())
            call.window->showViewType(ViewType::Normal);
        const KxMainWindow *window = KxApplication::currentMainWindow();
        // A window without a ribbon is accepted: the comment is then inserted without turning to
        // another tab.
        if (KRbTabWidget *ribbon = window ? window->findChild<KRbTabWidget *>() : nullptr)
            ribbon->setCurrentTab(QStringLiteral("CT_Review"));
        KCommentHandler *shown = getCommentHandler();
        return shown ? insertComment(shown) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(!allSlides().empty()); }
};

/// Something done with the comments of the shown slide.
class CommentCommand final : public CommandHandler {
public:
    using Act = HRESULT (*)(KCommentHandler *);
    using Can = bool (*)(KCommentHandler *);
    CommentCommand(const NamedCommands &commands, CommandNeed need, Can can, Act act)
        : CommandHandler(commands, need)
        , m_can(can)
        , m_act(act)
    {
    }
    HRESULT run(const CommandCall &) override
    {
        KCommentHandler *shown = getCommentHandler();
        return isPossible(shown) ? m_act(shown) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(isPossible(getCommentHandler())); }

private:
    // The handler is tested before the function is called, so neither m_can nor m_act ever
    // receives null.
    bool isPossible(KCommentHandler *shown) const { return shown && m_can(shown); }

    const Can m_can;
    const Act m_act;
};

}

static CommentCommand writing({ "NewComment", "StatusBarNewComment" }, NeedsChange, always, insertComment);
static CommentCommand editing({ "EditComment" }, NeedsChange, showsSelected, edit);
static CommentCommand removing({ "DelSlideComment", "DelCurrentComment" }, NeedsChange, showsSelected, remove);
// Copying leaves the presentation as it is, so it asks for no right to change and works while
// comments are hidden. Editing and deleting above require that the selected comment can be seen.
static CommentCommand copying({ "CopyComment" }, NeedsNothing, hasSelected, copy);
static KCommand_NextComment walking({ "PreComment", "NextComment" });
static KCommand_InsertComment inserting({ "Comment" }, NeedsPage | NeedsChange);
static KCommand_DelPresentationMark removingAll({ { "DelSlideMark", "Delete All Markup On The Current Slide" },
    { "DelPresentationMark", "Delete All Markup In This Presentation" } }, NeedsChange);
