/*
 * Adapts the general text visual to slides: a frame with neither text nor an open edit draws and
 * measures a prompt instead, and clicks may hit the whole frame rather than just letters. prompt()
 * decides by view, kind of box and page whether there is one; drawing, measuring and by default
 * hit testing all ask it, so an override changes them together. While a prompt is laid out the
 * shared text view is switched to borrowed formats and switched back afterwards.
 */
#include "vyn/model/textview/text_frame_visual.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/context.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/smartart/diagram.h"
#include "core/text/spelling/mistake_marks.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/model/textedit/typing_rules.h"
#include "vyn/model/textview/text_view_hit.h"

#include <cmath>

using drawing::TextBoxType;
using drawing::TextVerticalType;

TextVerticalType VynTextFrameVisual::verticalType() const
{
    const TextVerticalType type = TextframeVisual::verticalType();
    if (type != TextVerticalType::EastAsian || warpedArttext(true))
        return type;
    // Vertical text in a shape that lies on its side reads like a line: then all letters lie with it.
    const double angle = std::fmod(std::fmod(shapeVisual() ? shapeVisual()->rotation() : 0, 360) + 360, 360);
    // The two fmod calls bring any angle into 0 to 360, so -90 becomes 270. In a vertically
    // flipped parent 90 counts instead. The small tolerance absorbs rounding.
    return std::abs(angle - (parentverticalFlip() ? 90 : 270)) < 1e-9 ? TextVerticalType::Turned90 : type;
}

bool VynTextFrameVisual::isTextEditState() const
{
    const int view = getContext()->getLayoutType();
    // A text that is being edited still counts as finished in thumbnails, so they draw it as such.
    return view != ThumbnailsView && view != MasterThumbnailsView && TextframeVisual::isTextEditState();
}

// -------------------------------------------------------------------------------------------------------------- layout

KTextViewHitBase *VynTextFrameVisual::viewHit() const
{
    // Numbers of slides change without a change of the text.
    if (m_viewHit && !m_needReRender && static_cast<KVynTextViewHit *>(m_viewHit.get())->needRender())
        m_needReRender = true;
    return TextframeVisual::viewHit();
}

KTextViewHitBase *VynTextFrameVisual::createTextViewHit(const QRect &region, int flags)
{
    return _TxCreateVynTextViewHit(this, region, unsigned(flags), 0, isVertical());
}

HRESULT VynTextFrameVisual::createTextFilterHelper(IKTextHost *host, IKTextEdit **out)
{
    return createSlideTextEditor<KVynTxFilterHelper>(this, host, out);
}

// ------------------------------------------------------------------------------------------------------------- prompts

VynTextFrameVisual::Prompt VynTextFrameVisual::prompt() const
{
    // Frames of another class count as boxes without a type, which get a prompt only if they show
    // a point of a diagram.
    const auto *frame = dynamic_cast<VynTextFrame *>(getTextFrame());
    const TextBoxType type = frame ? frame->textBoxType() : TextBoxType::None;
    if (getContext()->getLayoutType() != SlideView)
        return {};
    if (type == TextBoxType::None)
        return { frame && drawing::smartart::showsPoint(dynamic_cast<const drawing::AbstractShape *>(frame->getParent())) ? NamedText("[Text]").text() : QString() };
    ISlideBase *slide = frame->getSlideBase();
    if (slide && slide->isMasterKind())
        return {};
    const NamedText text = type == TextBoxType::Title ? "Type title here" : type == TextBoxType::Subtitle ? "Type subtitle here" : "Type text here";
    // No formats are named here, so PromptFormats takes those of the frame's own stream.
    return { text.text(), nullptr, PromptColor };
}

/// Lays prompts out like the text whose formats they take.
class VynTextFrameVisual::PromptFormats {
public:
    // Switches the text view to prompts for the life of this object. The destructor switches it
    // back on every way out, or real text would be laid out as a prompt later.
    PromptFormats(const VynTextFrameVisual *visual, const Prompt &prompt)
        : m_hit(visual->viewHit())
    {
        m_hit->SetPlaceholderPromptContext(
            1, prompt.formats ? prompt.formats : visual->getTextFrame()->ensureTextStream());
    }
    ~PromptFormats() { m_hit->SetPlaceholderPromptContext(0, nullptr); }

private:
    KTextViewHitBase *m_hit;
};

HRESULT VynTextFrameVisual::drawPrompt(zpt::PainterExt *painter, DrawContent *content)
{
    const Prompt prompt = this->prompt();
    if (prompt.text.isEmpty())
        return S_FALSE;
    const PromptFormats formats(this, prompt);
    // A copy, so that the colour of the prompt does not stay in the caller's content.
    DrawContent look = *content;
    if (prompt.color) {
        look.flags |= DrawContent::UseTextColor;
        look.textColor = prompt.color;
    }
    return viewHit()->DrawEx(wstr(prompt.text), painter, nullptr, &look);
}

QRectF VynTextFrameVisual::promptRegion() const
{
    const Prompt prompt = this->prompt();
    if (prompt.text.isEmpty())
        return QRectF();
    // Measured in the same state as drawn, or the region would not fit the letters.
    const PromptFormats formats(this, prompt);
    DrawContent content;
    return viewHit()->GetEffectBoundRectEx(&content, wstr(prompt.text));
}

bool VynTextFrameVisual::showsMistakes() const
{
    switch (getContext()->getLayoutType()) {
    case SlideView: {
        // Those of the master are mended there.
        const auto *context = dynamic_cast<const SlideContext *>(getContext());
        // Without a slide context there is no slide to compare with, and the marks are shown.
        return !context || context->getSlide() == getSlideBase(getModel());
    }
    case MasterView:
    case NotesPageView:
    case NotesView:
        return true;
    default:
        return false;
    }
}

void VynTextFrameVisual::doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    // Prompts only help whoever edits the slide.
    const bool isEdited = !environment.output;
    if (hasText() || isEdited)
        TextframeVisual::doPaint(painter, environment);
    // Comes after the text, so that the marks lie on top of it.
    if (hasText() && isEdited && showsMistakes())
        drawMistakeMarks(this, painter);
}

void VynTextFrameVisual::prepareDrawContent(DrawContent &content, int flags)
{
    TextframeVisual::prepareDrawContent(content, flags);
    content.hints = isTextEditState() || showsMistakes();
    content.only = m_shown;
}

QPainterPath VynTextFrameVisual::serviceOutline() const
{
    // A negative length means that the whole text is shown, not just a part of it.
    if (m_shown.length < 0)
        return TextframeVisual::serviceOutline();
    QPainterPath part;
    // Where outlines of letters overlap they stay filled; the default rule would cut holes there.
    part.setFillRule(Qt::WindingFill);
    for (const QPainterPath &path : const_cast<VynTextFrameVisual *>(this)->getEffectTextPaths(&m_shown, true, 0).paths)
        part.addPath(path);
    return part;
}

HRESULT VynTextFrameVisual::draw(zpt::PainterExt *painter, DrawContent *content)
{
    // The prompt goes as soon as editing starts, even before the first letter. calcTextRegion
    // makes the same choice, so that what is measured is what is drawn.
    return hasText() || isTextEditState() ? TextframeVisual::draw(painter, content) : drawPrompt(painter, content);
}

QRectF VynTextFrameVisual::calcTextRegion(const TxBeanGCPRange *range, bool bound, int flags)
{
    return hasText() || isTextEditState() ? TextframeVisual::calcTextRegion(range, bound, flags) : promptRegion();
}

// ---------------------------------------------------------------------------------------------------------------- hits

bool VynTextFrameVisual::isHitWithoutText() const
{
    return !prompt().text.isEmpty();
}

// Code 0 stands for the text itself and becomes 0x4000, or 0x4001 if it is vertical. Other codes
// are passed on as they are.
ZavHitTest VynTextFrameVisual::frameHit(int code) const
{
    constexpr int Text = 0x4000;
    ZavHitTest hit;
    hit.code = static_cast<unsigned short>(code ? code : Text | (isVertical() ? 1 : 0));
    hit.kind = HitText;
    hit.object = static_cast<IKShape *>(getTextFrame()->hostShape());
    hit.control = getLayerControl();
    return hit;
}

bool VynTextFrameVisual::isNeedHitTest(const QPointF &point) const
{
    return isHitWithoutText() || (hasText() ? TextframeVisual::isNeedHitTest(point) : isTextEditState());
}

ZavHitTest VynTextFrameVisual::hitTestSelf(const QPointF &point, bool inner)
{
    if (hasText() || isTextEditState()) {
        // Whoever clicks into a place for text wants to write there, also beside the letters.
        const ZavHitTest hit = TextframeVisual::hitTestSelf(point, inner);
        return hit.isEmpty() && isHitWithoutText() && rect().contains(point) ? frameHit() : hit;
    }
    // A prompt can be larger than its frame, so its letters count as well.
    const bool hit = isHitWithoutText() && (rect().contains(point) || promptRegion().contains(point));
    return hit ? frameHit() : ZavHitTest();
}

// Something dragged over the frame may land anywhere in it, even where an empty frame would ignore
// a click.
ZavHitTest VynTextFrameVisual::dragHitTestSelf(const QPointF &point)
{
    const ZavHitTest hit = hasText() ? hitTestSelf(point) : ZavHitTest();
    return !hit.isEmpty() ? hit : rect().contains(point) ? frameHit() : ZavHitTest();
}

// A cell is hit on its whole area, whether or not it has text.
ZavHitTest TableCellTextVisual::hitTestSelf(const QPointF &point, bool)
{
    return rect().contains(point) ? frameHit() : ZavHitTest();
}
