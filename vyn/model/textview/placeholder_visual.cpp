/*
 * Decides when a placeholder is seen, what it says while it is empty, and how it paints and is
 * hit. Most of this hangs on the kind of view and on whether there is text: views of finished
 * slides hide empty placeholders, while editing views give them a prompt and icons. Texts and
 * formats of prompts come from the frame that this one follows, where there is one. Drawing and
 * hit testing share the icon viewer from icons(), so a hit depends on what was drawn before.
 */
#include "vyn/model/textview/placeholder_visual.h"

#include "core/drawing/data_mgr.h"
#include "core/layer/context.h"
#include "core/layer/draw_env.h"
#include "core/layer/input.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/placeholder_text_frame.h"
#include "vyn/model/units/unit_tags.h"

#include <QScopedValueRollback>

/// Empty placeholders don't exist there.
static bool showsFinishedSlides(int view)
{
    switch (view) {
    case ThumbnailsView:
    case SorterView:
    case PrintPreviewView:
    case PresenterShowView:
    case PresenterThumbnailsView:
    case ReadingView:
    case PresenterNextSlideView:
        return true;
    default:
        return false;
    }
}

/// Empty placeholders say there what belongs into them.
static bool showsPrompts(int view)
{
    // Image views are neither: empty placeholders aren't hidden there, but they get no prompt and
    // no icons.
    return view != ImageView && !showsFinishedSlides(view);
}

VynIndividualShape *PlaceholderVisual::shape() const
{
    // Unchecked, so the frame must exist and its parent must be such a shape. The result is null
    // for a frame without a parent.
    return static_cast<VynIndividualShape *>(getTextFrame()->getParent());
}

bool PlaceholderVisual::needDrawDashFrame() const
{
    const int view = getContext()->getLayoutType();
    switch (view) {
    case MasterThumbnailsView:
    case MasterView:
    case HandoutMasterView:
    case NotesMasterView:
        // In these views the frame is there with or without text; elsewhere it goes away as soon
        // as there is text.
        return true;
    default:
        return showsPrompts(view) && !hasText();
    }
}

bool PlaceholderVisual::visibleSelf() const
{
    // Those of masters only serve as patterns for the slide that is painted.
    const auto *context = dynamic_cast<const SlideContext *>(getContext());
    // A context that isn't one of a slide skips this test, and the shape is judged by the rest
    // alone.
    VynIndividualShape *own = shape();
    if (!own || (context && context->getSlide() != own->getSlideBase()))
        return false;
    // Handouts are painted from their master itself, and show only what it is told to show.
    ISlideBase *page = own->getSlideBase();
    if (page && page->getCategory() == CategoryHandoutMaster && getContext()->getLayoutType() != HandoutMasterView
        && isHeaderFooterType(own->placeholderType())
        && !isShown(zbase::adoptPtr(createHeaderFooter(page)).get(), own->placeholderType()))
        return false;
    return (hasText() || !showsFinishedSlides(getContext()->getLayoutType())) && VynTextFrameVisual::visibleSelf();
}

static bool saysHowItFits(drawing::AbstractTextFrame *frame)
{
    // Goes from frame to followed frame until one has a setting of its own. The end of the chain,
    // or a frame that isn't a placeholder's, means that nobody has said anything.
    while (frame && !frame->testAutoFit()) {
        auto *placeholder = dynamic_cast<VynPlaceholderTextFrame *>(frame);
        frame = placeholder ? placeholder->follow() : nullptr;
    }
    return frame;
}

void PlaceholderVisual::autoFit(int mode)
{
    drawing::AbstractTextFrame *frame = getTextFrame();
    const VynIndividualShape *own = shape();
    AbstractTextStream *stream = frame ? frame->textstream() : nullptr;
    ISlideBase *page = own ? own->getSlideBase() : nullptr;
    const bool isList = own && (own->placeholderType() == PlaceholderBody || own->placeholderType() == PlaceholderObject);
    // In a line below a title nobody could read a list.
    const bool hasRoom = page && rect().height() > pageSize(page).height() / 4;
    if (isList && hasRoom && stream && page->getSlideLayer()->getLayerType() == LayerType::Slide && !saysHowItFits(frame)) {
        IKTextEnv *environment = stream->GetTextEnv();
        const QSize room = getStreamPage().size().toSize();
        // Shrinking is switched on only for a text that doesn't fit, and a missing environment
        // counts as consent. The layout is asked last, after all other conditions hold.
        if ((!environment || environment->GetAutoFitBody()) && viewHit() && !viewHit()->IsFitted({ 0, 0, room.width(), room.height() }))
            frame->setAutoFit(drawing::TextAutoFit::ShrinkText);
    }
    // Runs in any case, and after the setting above, so that a text which has just got it can be
    // shrunk in the same call.
    VynTextFrameVisual::autoFit(mode);
}

QRectF PlaceholderVisual::boundingRect() const
{
    constexpr double Border = 30;
    const QRectF own = VynTextFrameVisual::boundingRect();
    // A frame border lies outside the box: one from 0 to 1000 is reported as -30 to 1030, so that
    // the border counts as part of what is painted.
    return hasFrameBorder() ? own | rect().adjusted(-Border, -Border, Border, Border) : own;
}

// ------------------------------------------------------------------------------------------------------------ painting

/// Of the slide that a new blank presentation begins with. Only Chinese words them differently.
static QString blankPresentationPrompt(ISlideBase *page, PlaceholderType type)
{
    constexpr int Chinese = 0x804;
    // An empty result tells prompt() to go on with the ordinary wording.
    if ((type != PlaceholderCenterTitle && type != PlaceholderSubtitle) || _zav_GetCurrentLanguage() != Chinese)
        return {};
    auto *slide = dynamic_cast<ISlide *>(page);
    if (beautify::SlideTags(slide).value("ZAV_WM_SLIDE_SUBTYPE") != "defaultBlank")
        return {};
    return NamedText(type == PlaceholderCenterTitle ? "Click to enter title" : "Click to enter subtitle").text();
}

static QString firstLine(AbstractTextStream *stream)
{
    const QString text = stream->text();
    // Without a paragraph mark indexOf() gives -1, and left(-1) returns the whole text.
    return text.left(text.indexOf(QChar(TxParagraphMark)));
}

void PlaceholderVisual::drawAsOnNewSlide(zpt::PainterExt *painter)
{
    // Makes prompt() answer as for a new slide whatever the view is, so it has to be set before
    // the content is prepared and drawn. It is taken back on leaving.
    const QScopedValueRollback<bool> onNewSlide(m_isOnNewSlide, true);
    const zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(getSupVisual()->calcTransFromCurrent2Layer(), true);
    // A width of 0 is a hairline, one pixel wide at every zoom.
    painter->setPen(QPen(QColor::fromRgba(PromptColor), 0));
    painter->setBrush(Qt::NoBrush);
    painter->painter()->drawRect(rect());
    DrawContent content;
    prepareDrawContent(content, drawContentOption4Paint());
    drawPrompt(painter, &content);
}

VynTextFrameVisual::Prompt PlaceholderVisual::prompt() const
{
    // Here the shape's own text serves as the custom prompt, not that of a followed frame.
    if (m_isOnNewSlide)
        return { shape()->placeholderValue().hasCustomPrompt() ? firstLine(getTextFrame()->textstream()) : placeholderPromptText(shape()->placeholderType(), false), nullptr, PromptColor };
    if (!showsPrompts(getContext()->getLayoutType()))
        return {};
    Prompt prompt;
    ISlideBase *page = shape()->getSlideBase();
    prompt.color = page && page->isMasterKind() ? 0 : PromptColor; // those show how texts will look
    const auto *frame = dynamic_cast<VynPlaceholderTextFrame *>(getTextFrame());
    const drawing::AbstractTextFrame *followed = frame ? frame->follow() : nullptr;
    // The first that applies wins: the custom prompt of the followed placeholder, the wording for
    // a blank presentation, then the standard text of the type.
    if (followed) {
        if (followed->hasText()) // an empty one tells nothing of texts on slides
            prompt.formats = followed->textstream();
        const auto *pattern = static_cast<VynIndividualShape *>(followed->getParent());
        if (prompt.formats && pattern->placeholderValue().hasCustomPrompt()) {
            prompt.text = firstLine(prompt.formats);
            // Returns before formats are dropped for layouts, so a custom prompt keeps the formats
            // of the text it was taken from.
            return prompt;
        }
    }
    const bool isLayout = page && page->canFollowMasterBackground();
    // Layouts have formats of their own, which their slides follow.
    if (isLayout)
        prompt.formats = nullptr;
    prompt.text = blankPresentationPrompt(page, shape()->placeholderType());
    if (prompt.text.isEmpty())
        prompt.text = placeholderPromptText(shape()->placeholderType(), isLayout);
    return prompt;
}

KVynObjectPlaceholderPictViewer *PlaceholderVisual::icons()
{
    // A new layout may have made it another kind of placeholder.
    const PlaceholderType type = shape()->placeholderType();
    // A new viewer has neither places nor a hovered icon, so nothing is hit until it has drawn.
    // Pointers from earlier calls are invalid once the type has changed.
    if (!m_icons || m_iconsFor != type)
        m_icons = std::make_unique<KVynObjectPlaceholderPictViewer>(type);
    m_iconsFor = type;
    return m_icons.get();
}

void PlaceholderVisual::drawIcons(zpt::PainterExt *painter)
{
    if (!icons()->hasIcon())
        return;
    // How large a slide of ordinary size would be seen.
    float width = 14400, height = 10800;
    ISlideBase *slide = shape()->getSlideBase();
    IPresentation *presentation = slide ? slide->getPresentation() : nullptr;
    if (presentation && presentation->pageSetup()) {
        presentation->pageSetup()->getSlideWidth(&width);
        presentation->pageSetup()->getSlideHeight(&height);
    }
    // A slide of 28800 by 21600 painted at a scale of 0.25 counts as an ordinary one at 0.5. The
    // smaller ratio decides for other proportions, and without a page setup both are 1.
    const double zoom = painter->worldScale().width() * qMin(width / 14400, height / 10800);
    icons()->draw(painter->painter(), rect(), zoom);
}

HRESULT PlaceholderVisual::draw(zpt::PainterExt *painter, DrawContent *content)
{
    // Icons come first so that the prompt is painted over them.
    if (!hasText() && showsPrompts(getContext()->getLayoutType()))
        drawIcons(painter);
    return VynTextFrameVisual::draw(painter, content);
}

void PlaceholderVisual::doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    const PlaceholderType type = shape()->placeholderType();
    IKFieldPaintHandler *handler = environment.tellFields ? environment.fieldHandler : nullptr;
    // Here 0 stands for a placeholder that is no field, and such a one is painted without telling
    // the handler.
    const int field = type == PlaceholderDate ? IKFieldPaintHandler::Date
        : type == PlaceholderSlideNumber      ? IKFieldPaintHandler::SlideNumber
        : type == PlaceholderFooter           ? IKFieldPaintHandler::Footer
        : type == PlaceholderHeader           ? IKFieldPaintHandler::Header
                                              : 0;
    if (handler && field)
        handler->beginField(field);
    VynTextFrameVisual::doPaint(painter, environment);
    // The same condition as above, so each beginField() gets its endField() with the same code.
    if (handler && field)
        handler->endField(field);
}

ZavHitTest PlaceholderVisual::hitTestSelf(const QPointF &point, bool inner)
{
    // Icons go before the text, but only where they can be used: in an empty, visible placeholder
    // whose class has live icons. Where none were drawn there are no places, and the test falls
    // through to the base class.
    if (!hasText() && hasLiveIcons() && visibleSelf()) {
        // NoIcon is 0 and ends the test; any other code is passed on as it is, 13 for a chart.
        // Asking also changes which icon is highlighted at the next drawing.
        if (const int icon = icons()->hitTest(point))
            return frameHit(icon);
    }
    return VynTextFrameVisual::hitTestSelf(point, inner);
}
