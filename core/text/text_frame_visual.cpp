/*
 * Lays out, paints, measures and hit-tests the text of a frame, and fits text and shape to each
 * other. Work starts at viewHit(), which keeps the laid-out lines and renews them when
 * m_needReRender or m_isResized is set. Lines live on a page that begins at (0, 0) and runs in
 * reading direction; areaMatrix() and renderMatrix() carry that page into the frame. Painting,
 * outlines and regions choose between these two matrices in the same way, so what is measured lies
 * where it is drawn. Warped text takes a second path: it fills the whole page through TextWarp and
 * ignores anchor and alignment, except during editing, when it is treated as straight text.
 */
#include "core/text/text_frame_visual.h"

#include "core/base/units.h"
#include "core/drawing/body_3d.h"
#include "core/drawing/effect_painter.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/text_warp.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/hit_test.h"
#include "core/layer/layer_control.h"
#include "core/layer/root_model.h"
#include "core/paint/painter_ext.h"
#include "core/text/letter_body.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_layout.h"
#include "core/text/text_painter.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream_face.h"

#include <QScopedValueRollback>

#include <cmath>

namespace drawing {

AbstractTextframeVisual::AbstractTextframeVisual(AbstractContext *context)
    : DefaultVisual(context)
{
}

AbstractTextframeVisual::~AbstractTextframeVisual()
{
    // The editor holds a link back to this visual, which would dangle once the visual is gone.
    if (m_editor)
        m_editor->forgetVisual();
}

// -------------------------------------------------------------------------------------------------------------- links

AbstractTextFrame *AbstractTextframeVisual::getTextFrame() const
{
    // The cast is unchecked: the model of this visual has to be a text frame. A null model passes
    // through as null, which is why callers test the result.
    return static_cast<AbstractTextFrame *>(getModel());
}

AbstractTextStream *AbstractTextframeVisual::getTextStream() const
{
    AbstractTextFrame *frame = getTextFrame();
    return frame ? frame->textstream() : nullptr;
}

ITextStream *AbstractTextframeVisual::getITextStreamForRender() const
{
    return getTextStream();
}

bool AbstractTextframeVisual::hasText() const
{
    AbstractTextFrame *frame = getTextFrame();
    return frame && frame->hasText();
}

IThemeAgent *AbstractTextframeVisual::getTheme() const
{
    // The theme of the context wins. The frame's own is asked only when the context has none, and
    // without a frame the answer is null.
    IThemeAgent *theme = getContext() ? getContext()->getTheme() : nullptr;
    return theme || !getTextFrame() ? theme : getTextFrame()->getTheme();
}

// -------------------------------------------------------------------------------------------------------- arrangement

QMargins AbstractTextframeVisual::textInset() const
{
    // The insets come back while such decorative text is edited, because warpedArttext() is false
    // then. Code that needs them has to ask here and not the frame.
    const AbstractTextFrame *frame = getTextFrame();
    // Decorative text of old presentations is as large as its frame.
    return frame && !(frame->fromWordArt() && warpedArttext(false)) ? frame->textInset() : QMargins();
}

QRectF AbstractTextframeVisual::getRenderRect() const
{
    const QMargins inset = textInset();
    // The division turns EMU into twips, 635 to one. The default side inset of 91440 becomes 144,
    // so a frame 1000 wide leaves 712 for the text.
    QRectF inner = rect().adjusted(inset.left() / EmuPerTwip, inset.top() / EmuPerTwip, -inset.right() / EmuPerTwip,
        -inset.bottom() / EmuPerTwip);
    // Insets that leave no room share what there is.
    if (inner.width() < 1) {
        // A frame from 0 to 200 with insets of 144 on both sides would have a width of -88; it
        // gets a strip of width 1 at 100 instead. setLeft() moves just the left edge and changes
        // the width, so setWidth() has to follow.
        inner.setLeft(rect().center().x());
        inner.setWidth(1);
    }
    if (inner.height() < 0) {
        inner.setTop(rect().center().y());
        inner.setHeight(0);
    }
    return inner;
}

QRectF AbstractTextframeVisual::getStreamPage() const
{
    const QSizeF size = getRenderRect().size();
    // The width of the page is the length of a line. In an area of 712 by 1856, vertical text gets
    // a page of 1856 by 712.
    return QRectF(QPointF(), isVertical() ? size.transposed() : size);
}

bool AbstractTextframeVisual::textWarpLine() const
{
    // True means that lines break at the page width. Warped text is never broken, since the warp
    // stretches its lines over the page.
    return !getTextFrame() || (getTextFrame()->textWrap() != TextWrapEnum::None && !warpedArttext(false));
}

TextAnchoringType AbstractTextframeVisual::textAnchorType() const
{
    return getTextFrame() ? getTextFrame()->textAnchorType() : TextAnchoringType::Top;
}

TextVerticalType AbstractTextframeVisual::verticalType() const
{
    return getTextFrame() ? getTextFrame()->verticalType() : TextVerticalType::Horizontal;
}

PresetShapeType AbstractTextframeVisual::textShapeType() const
{
    return getTextFrame() ? getTextFrame()->textShapeType() : PresetShapeType(227);
}

bool AbstractTextframeVisual::isVertical() const
{
    return verticalType() != TextVerticalType::Horizontal;
}

double AbstractTextframeVisual::fontScale() const
{
    // A trial scale of 0 or more replaces the stored one while a fit is tried out; a negative
    // value means that no trial runs.
    return m_trialScale >= 0 ? m_trialScale : getTextFrame() ? getTextFrame()->fontScale() : 1;
}

double AbstractTextframeVisual::lineSpaceReduction() const
{
    // Asks m_trialScale and not the reduction, so that both values change over together.
    return m_trialScale >= 0 ? m_trialReduction : getTextFrame() ? getTextFrame()->lineSpaceReduction() : 0;
}

void AbstractTextframeVisual::setTrialScale(double scale, double reduction)
{
    m_trialScale = scale;
    m_trialReduction = reduction;
    // Line breaks depend on the letter size, so lines laid out at the previous scale are of no
    // more use.
    m_needReRender = true;
}

void AbstractTextframeVisual::setTextRenderOffsetY(double y)
{
    m_offset.setY(y);
    // The offset enters only in renderMatrix(), after layout. The lines stay valid and a redraw is
    // enough.
    markRedrawDirty(RedrawContent);
}

/// How far the text lies behind the start of its area. Text that is too long reaches out on the sides its anchor
/// leaves.
double AbstractTextframeVisual::anchorOffset(double textHeight) const
{
    // Negative when the text is too long. With a page of 1000 and a text of 1400 it is -400:
    // Middle begins at -200 and overhangs by 200 at both ends, Bottom begins at -400, and Top
    // stays at 0.
    const double room = getStreamPage().height() - textHeight;
    TextAnchoringType anchor = textAnchorType();
    // Where the first line stands at the left, the text begins at the far end of its turned area.
    const bool reversed =
        verticalType() == TextVerticalType::Stacked || verticalType() == TextVerticalType::MongolianVertical;
    // Swaps the two ends. An anchor other than Bottom that gets here becomes Bottom, not Top
    // alone.
    if (reversed && anchor != TextAnchoringType::Middle && anchor != TextAnchoringType::Distributed)
        anchor = anchor == TextAnchoringType::Bottom ? TextAnchoringType::Top : TextAnchoringType::Bottom;
    switch (anchor) {
    case TextAnchoringType::Middle:
    case TextAnchoringType::Distributed:
        return room / 2;
    case TextAnchoringType::Bottom:
        return room;
    default:
        return 0;
    }
}

QTransform AbstractTextframeVisual::areaMatrix() const
{
    const QRectF area = getRenderRect();
    // Each step added to a QTransform acts on points before the steps added earlier. So the page
    // is first put into its area by the switch below and then turned about the middle of the
    // frame.
    QTransform matrix;
    AbstractTextFrame *frame = getTextFrame();
    if (frame) {
        double turn = double(frame->textFrameRotation().value()) / Angle::PerDegree;
        // Takes the rotation of the shape off again, so that the text stays level: in a shape
        // turned by 30 degrees, text without a turn of its own is turned by -30.
        if (frame->upRight()) {
            const auto *shape = dynamic_cast<const ShapeVisual *>(getSupVisual());
            turn -= shape ? shape->rotation() : 0;
        }
        if (turn != 0) {
            matrix.translate(rect().center().x(), rect().center().y());
            matrix.rotate(turn);
            matrix.translate(-rect().center().x(), -rect().center().y());
        }
    }
    switch (verticalType()) {
    case TextVerticalType::Horizontal:
        matrix.translate(area.left(), area.top());
        break;
    // The page starts at the lower left corner: lines run upwards and follow each other to the
    // right.
    case TextVerticalType::Turned270:
        matrix.translate(area.left(), area.bottom());
        matrix.rotate(-90);
        break;
    // The other vertical types start at the upper right corner: lines run down and follow each
    // other to the left. Types whose first line belongs at the left also land here, which is why
    // anchorOffset() swaps their ends.
    default:
        matrix.translate(area.right(), area.top());
        matrix.rotate(90);
        break;
    }
    return matrix;
}

std::unique_ptr<TextWarp> AbstractTextframeVisual::textWarp() const
{
    if (!warpedArttext(false))
        return nullptr;
    // The frame's own geometry brings its adjust values; the bare preset is just the fallback. A
    // frame exists at this point, as without one the type is 227, which means no warp.
    const Geometry2D *own = getTextFrame()->txWarpGeometry();
    return std::make_unique<TextWarp>(own ? *own : Geometry2D(textShapeType()), getStreamPage().size());
}

QTransform AbstractTextframeVisual::renderMatrix(double textHeight) const
{
    // A negative height asks for the height of the current lines. A caller that passes one avoids
    // the layout, but then the sideways shift for alignment below is left out too.
    ZavRenderCache *text = textHeight < 0 && viewHit() ? viewHit()->upToDateCache() : nullptr;
    if (textHeight < 0)
        textHeight = text ? text->height() : 0;
    const AbstractTextFrame *frame = getTextFrame();
    const QSizeF page = getStreamPage().size();
    QTransform matrix = areaMatrix();
    double x = m_offset.x();
    if (text && (!textWarpLine() || (frame && frame->textAnchorCenter()))) {
        // Lines that nothing breaks reach out on the sides their alignment leaves; the block is as wide as the widest.
        const double width = textWarpLine() ? page.width() : text->naturalWidth();
        // The first paragraph decides for the whole block. A block 1400 wide on a page of 1000
        // starts at 0 when aligned left, at -200 when centred and at -400 when aligned right.
        const int align =
            text->paragraphs().empty() ? TxAlignLeft : text->paragraphs().front().layout->source().para.align;
        // With wrapping, the part that is really covered is centred. On a page of 1000, text that
        // covers 100 to 500 moves by (1000 - 400) / 2 - 100 = 200 and then covers 300 to 700.
        if (frame && frame->textAnchorCenter())
            x += textWarpLine() ? (page.width() - text->bounds().width()) / 2 - text->bounds().left()
                                : (page.width() - width) / 2;
        else if (align == TxAlignCenter)
            x += (page.width() - width) / 2;
        else if (align == TxAlignRight)
            x += page.width() - width;
    }
    // Added last, so the shift is measured on the page. For vertical text, the anchor therefore
    // moves it sideways in the frame.
    matrix.translate(x, m_offset.y() + anchorOffset(textHeight));
    return matrix;
}

QTransform AbstractTextframeVisual::transformSpecific(int parts) const
{
    // Letters are never mirrored: text of a shape that is flipped sideways stays as it was, that of one flipped upside
    // down stands on its head.
    const auto *shape = dynamic_cast<const ShapeVisual *>(getSupVisual());
    QTransform t = DefaultVisual::transformSpecific(parts);
    // Both flips together are a half turn and mirror nothing, so only a single flip needs undoing.
    // The extra mirroring takes x to width - x: it cancels a sideways flip and turns an
    // upside-down one into a half turn.
    if (shape && parts & TransformFlip && shape->horizontalFlip() != shape->verticalFlip())
        t.translate(rect().width(), 0).scale(-1, 1);
    return t;
}

bool AbstractTextframeVisual::parentverticalFlip() const
{
    const auto *shape = dynamic_cast<const ShapeVisual *>(getSupVisual());
    return shape && shape->verticalFlip();
}

bool AbstractTextframeVisual::warpedArttext(bool) const
{
    // While it is edited text stands straight, so that the caret has a place.
    return isTextWarp(textShapeType()) && !isTextEditState();
}

void AbstractTextframeVisual::updateGeometry(const QRectF &rect)
{
    setGeometry(rect);
    // Forces a new layout even when the size is the same, unlike setGeometry(), where a mere move
    // keeps the lines.
    m_needReRender = true;
}

void AbstractTextframeVisual::setGeometry(const QRectF &rect)
{
    // Has to be compared before the base class takes over the new rectangle. The position does not
    // matter, because the page begins at (0, 0) wherever the frame stands.
    if (rect.size() != geometry().size())
        m_isResized = true;
    DefaultVisual::setGeometry(rect);
}

// ------------------------------------------------------------------------------------------------------------- layout

KTextViewHitBase *AbstractTextframeVisual::createTextViewHit(const QRect &region, int flags)
{
    // The caller takes ownership; viewHit() adopts the object into m_viewHit.
    KTextViewHitBase *hit = nullptr;
    _TxCreateTextViewHit(this, region, unsigned(flags), 0, isVertical(), &hit);
    return hit;
}

KTextViewHitBase *AbstractTextframeVisual::viewHit() const
{
    // Layout is put off until someone asks, also from const methods such as renderMatrix(), while
    // creating the hit needs a non-const object.
    auto *self = const_cast<AbstractTextframeVisual *>(this);
    // Asked for first: a shape that was resized places its text anew, and only then the lines are known to be out of
    // date.
    geometry();
    if (m_viewHit && !m_needReRender && !m_isResized)
        return m_viewHit.get();
    // Remembered before the flags are cleared, because it tells the two cases apart: after a mere
    // resize the new region is enough, while changed text or formats also require the old lines to
    // be dropped.
    const bool isChanged = m_needReRender;
    m_needReRender = m_isResized = false;
    const QRect region(QPoint(), getStreamPage().size().toSize());
    // NoWrap has to agree with textWarpLine(), since renderMatrix() and growShape() use the
    // natural width wherever that is false.
    unsigned flags = textWarpLine() ? 0 : IKTextViewHit::NoWrap, second = 0;
    if (!m_viewHit) {
        m_viewHit = zbase::adoptPtr(self->createTextViewHit(region, int(flags)));
    } else {
        m_viewHit->SetTextRegion(region, &flags, &second);
        if (isChanged)
            m_viewHit->_ClearRender();
    }
    return m_viewHit.get();
}

void AbstractTextframeVisual::onModelChanged(AbstractModel *model, unsigned hint)
{
    constexpr unsigned Matters = ChangeHint::Text | ChangeHint::TextLayout | ChangeHint::Theme | ChangeHint::Size
        | ChangeHint::Geometry | ChangeHint::Fill;
    if (hint & Matters)
        m_needReRender = true;
    // Undo tells all its changes together.
    constexpr unsigned OfFormats = Matters & ~(ChangeHint::Size | ChangeHint::Geometry);
    // Compared as a whole and not bit by bit: as soon as another change comes along with the
    // replaced text, the formats are forgotten too. The same holds while a transaction executes.
    // Plain typing keeps them and only renews the lines.
    const bool isOnlyEdited = hint == ChangeHint::TextReplaced && !(model->getRoot() && model->getRoot()->isTransactionExecuting());
    if (m_viewHit && hint & OfFormats && !isOnlyEdited)
        m_viewHit->forgetFormats();
    DefaultVisual::onModelChanged(model, hint);
}

// ----------------------------------------------------------------------------------------------------------- painting

void AbstractTextframeVisual::prepareDrawContent(DrawContent &content, int flags)
{
    // Added to the flags already there, so a caller can set its own before.
    content.flags |= unsigned(flags);
    if (const auto *shape = dynamic_cast<const ShapeVisual *>(getSupVisual()))
        content.rotation = float(shape->rotation());
    const QRect box = rect().toRect();
    // Right and bottom are computed because QRect::right() is one less than left plus width: a box
    // at 10 with a width of 100 has to end at 110, not 109.
    content.rect = { box.left(), box.top(), box.left() + box.width(), box.top() + box.height() };
}

void AbstractTextframeVisual::clipOverFlow(zpt::PainterExt *painter, VisualPaintEvent *, const DrawContent &)
{
    const AbstractTextFrame *frame = getTextFrame();
    // Nothing is clipped during editing, so that what is typed beyond the frame stays in view.
    if (!frame || isTextEditState())
        return;
    const bool across = frame->horOverflow() == TextHorOverflowEnum::Clip;
    // Down the frame, each mode other than Overflow clips; across it, only Clip does.
    const bool down = frame->verOverflow() != TextVerOverflowEnum::Overflow;
    if (!across && !down)
        return;
    // A clip rectangle has four sides, so the direction that may overflow is moved far out.
    // Clipping only downwards leaves 1000000 units free at the left and the right.
    constexpr double Far = 1e6;
    painter->setClipRect(
        rect().adjusted(across ? 0 : -Far, down ? 0 : -Far, across ? 0 : Far, down ? 0 : Far), Qt::IntersectClip);
}

HRESULT AbstractTextframeVisual::draw(zpt::PainterExt *painter, DrawContent *content)
{
    KTextViewHitBase *hit = viewHit();
    if (!hit || !getITextStreamForRender())
        return S_FALSE;
    zpt::GraphicsStorer saved(painter->painter());
    // Clipped before the text matrix is applied, so that the limits are those of the frame and do
    // not turn or shift with the text.
    clipOverFlow(painter, nullptr, *content);
    const auto warp = textWarp();
    // Warped text gets the plain area, as it fills the page by itself; an anchor or alignment
    // shift would push it out of its frame.
    painter->setTransform(warp ? areaMatrix() : renderMatrix(), true);
    if (isTextEditState()) {
        // The marking comes first so that the letters are painted over it.
        drawInverteRange(painter, content);
        const TextSelection *selection = getRenderTextSelection();
        // The value -1 stands for no caret and is also used when the frame has no selection yet.
        content->caret = selection ? selection->getInsertion() : -1;
    }
    if (!warp || !hit->upToDateCache())
        return hit->Draw(painter, content, nullptr, 0);
    // The normal drawing call takes no warp, so the lines are painted directly from the cache.
    // Without a cache the branch above handles warped text too.
    TxPainter(painter->painter(), *content).draw(*hit->upToDateCache(), warp.get());
    return S_OK;
}

HRESULT AbstractTextframeVisual::drawInverteRange(zpt::PainterExt *painter, DrawContent *content)
{
    TextSelection *selection = getRenderTextSelection();
    // Selection types below TxSelCharacters, such as a bare caret, have no range to mark.
    if (!selection || selection->getTextSelectionType() < TxSelCharacters)
        return S_FALSE;
    return viewHit()->DrawInverteRange(painter, content, selection->range());
}

std::unique_ptr<LetterBody> AbstractTextframeVisual::letterBody() const
{
    AbstractTextFrame *frame = getTextFrame();
    // A null result means flat letters. The frame needs 3-D settings of its own; a scene that only
    // the shape has does not give its letters a body.
    if (!frame || !hasText() || isTextEditState() || (frame->shape3DProperties().isNull() && frame->textFrameScene3D().isNull()))
        return nullptr;
    auto body = std::make_unique<LetterBody>();
    body->shape = frame->getTextFrameShape3D();
    body->scene = frame->getTextFrameScene3D();
    if (!isBody(body->shape, body->scene))
        return nullptr;
    body->box = rect();
    const auto *shape = dynamic_cast<const ShapeVisual *>(const_cast<AbstractTextframeVisual *>(this)->getSupVisual());
    // The turn of the shape counts only while the shape paints its text through drawService(),
    // which sets m_isInShape.
    body->isTurned = m_isInShape && shape && has3DRotFlip(shape->scene3D());
    // The box becomes that of the whole shape, brought into this visual's coordinates: from the
    // shape to the view, then back from the view to here. With a product of QTransforms the left
    // one acts first.
    if (body->isTurned)
        body->box = (shape->calcTransFromCurrent2View() * calcTransFromCurrent2View().inverted()).mapRect(shape->rect());
    return body;
}

void AbstractTextframeVisual::doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &)
{
    DrawContent content;
    prepareDrawContent(content, drawContentOption4Paint());
    // The range from 0 to -1 covers the whole text. The body gets the outlines and, as a callback,
    // the normal drawing of the flat letters.
    if (const auto body = letterBody())
        body->paint(painter->painter(), runOutlines({ 0, -1 }), [&] { draw(painter, &content); });
    else
        draw(painter, &content);
}

void AbstractTextframeVisual::drawService(QPainter *painter, const KDrawingEnvParam &environment)
{
    // Restored on each way out, so that a later doPaint() outside the shape does not take letters
    // for turned ones.
    const QScopedValueRollback<bool> inShape(m_isInShape, true);
    zpt::PainterExt wrapped(painter);
    doPaint(&wrapped, environment);
}

QRectF AbstractTextframeVisual::serviceBound() const
{
    return const_cast<AbstractTextframeVisual *>(this)->calcTextRegion(nullptr, true, 0);
}

QPainterPath AbstractTextframeVisual::serviceOutline() const
{
    QPainterPath all;
    // With the default odd-even rule, places where neighbouring letters overlap would turn into
    // holes.
    all.setFillRule(Qt::WindingFill);
    const TextPath text = const_cast<AbstractTextframeVisual *>(this)->getEffectTextPaths(nullptr, true, 0);
    for (const QPainterPath &path : text.paths)
        all.addPath(path);
    return all;
}

std::vector<TxRunOutline> AbstractTextframeVisual::runOutlines(const TxBeanGCPRange &range)
{
    const ZavRenderCache *cache = hasText() && viewHit() ? viewHit()->upToDateCache() : nullptr;
    if (!cache)
        return {};
    const auto warp = textWarp();
    // The same choice as in draw(); if the two differed, outlines, effects and regions would lie
    // beside the painted letters.
    const QTransform matrix = warp ? areaMatrix() : renderMatrix();
    std::vector<TxRunOutline> runs = TxPainter::outlines(*cache, range, warp.get());
    for (TxRunOutline &run : runs)
        run.path = matrix.map(run.path);
    return runs;
}

TextPath AbstractTextframeVisual::getEffectTextPaths(const TxBeanGCPRange *range, bool, int)
{
    TextPath text;
    for (const TxRunOutline &run : runOutlines(range ? *range : TxBeanGCPRange { 0, -1 }))
        text.paths.append(run.path);
    return text;
}

// ---------------------------------------------------------------------------------------------------------- measuring

QPainterPath AbstractTextframeVisual::bentRoom(const TxBeanGCPRange &range)
{
    const auto warp = textWarp();
    const ZavRenderCache *text = warp && hasText() && viewHit() ? viewHit()->upToDateCache() : nullptr;
    // Gives an empty path for straight text as well, so it serves only callers that know the text
    // is warped.
    return text ? areaMatrix().map(TxPainter::bentRoom(*text, range, *warp)) : QPainterPath();
}

QRectF AbstractTextframeVisual::calcTextRegion(const TxBeanGCPRange *range, bool bound, int flags)
{
    if (!getITextStreamForRender() || !viewHit())
        return QRectF();
    if (warpedArttext(false)) {
        const QTransform place = areaMatrix();
        // True for turns by multiples of 90 degrees, where a mapped rectangle stays exact. At a
        // slant its bounding box would be wider than the text, so the outlines are measured one by
        // one instead.
        const bool isUpright = (place.m12() == 0 && place.m21() == 0) || (place.m11() == 0 && place.m22() == 0);
        if (!range && isUpright) {
            const ZavRenderCache *text = hasText() ? viewHit()->upToDateCache() : nullptr;
            return text ? place.mapRect(TxPainter::bentBounds(*text, *textWarp())) : QRectF();
        }
        // For a part of the text the room it takes up counts, not its outlines. Without a range
        // the loop below collects the letters, which is the slanted case.
        QRectF all = range ? bentRoom(*range).boundingRect() : QRectF();
        for (const QPainterPath &path : range ? QVector<QPainterPath>() : getEffectTextPaths(nullptr, bound, flags).paths)
            all |= path.boundingRect();
        return all;
    }
    DrawContent content;
    prepareDrawContent(content, flags);
    return renderMatrix().mapRect(viewHit()->GetEffectBoundRect(&content, range, bound));
}

HRESULT AbstractTextframeVisual::getTxtRangeRect(const TxBeanGCPRange *range, bool bound, RECT *out, int flags, bool)
{
    if (!out)
        return E_INVALIDARG;
    // Rounds outwards so that no part of the text is cut off: 10.4 to 20.6 becomes 10 to 21.
    const QRect rect = calcTextRegion(range, bound, flags).toAlignedRect();
    *out = { rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height() };
    return S_OK;
}

HRESULT AbstractTextframeVisual::getEditBoundRect(RECT &rect) const
{
    // The area after insets but without the turn that areaMatrix() adds.
    const QRect area = getRenderRect().toAlignedRect();
    rect = { area.left(), area.top(), area.left() + area.width(), area.top() + area.height() };
    return S_OK;
}

/// Shadows, glows and reflections of letters.
static QRectF withEffects(const ZavRenderCache *text, const QRectF &letters)
{
    QRectF all = letters;
    EffectSource source;
    // Each effect is measured as if the whole text had it and not only its own run. The result may
    // be too large but needs no outline per run.
    source.box = source.bounds = letters;
    for (int i = 0; text && i < int(text->paragraphs().size()); ++i) {
        for (const TxCharFormat &format : text->paragraphs()[size_t(i)].layout->source().formats) {
            if (format.effects.hasVisibleEffect())
                all |= EffectPainter(source, format.effects).bounds();
        }
    }
    return all;
}

QRectF AbstractTextframeVisual::boundingRectSelf(int flag) const
{
    // Text may reach beyond its frame.
    if (!hasText())
        return DefaultVisual::boundingRectSelf(flag);
    // Effects are added before the body, because the body's bounds are worked out from the letters
    // with everything that surrounds them.
    const QRectF letters = withEffects(viewHit() ? viewHit()->upToDateCache() : nullptr, serviceBound());
    const auto body = letterBody();
    return rect() | (body ? body->bounds(letters) : letters);
}

bool AbstractTextframeVisual::isNeedHitTest(const QPointF &point) const
{
    return hasText() && DefaultVisual::isNeedHitTest(point);
}

ZavHitTest AbstractTextframeVisual::hitTestSelf(const QPointF &point, bool)
{
    // Whoever clicks into a text box wants to write there, also beside the letters.
    const AbstractShape *shape = getTextFrame() ? getTextFrame()->hostShape() : nullptr;
    // During editing the whole frame takes the click, even without a letter in it. Other shapes
    // answer only where their text lies, so that a click beside it can reach the shape.
    const bool isWhole = isTextEditState() || (hasText() && shape && shape->isTextBox());
    if (!(isWhole && rect().contains(point)) && !((hasText() || isTextEditState()) && calcTextRegion(nullptr, true, 0).contains(point)))
        return {};
    constexpr unsigned short TextCode = 0x4000;
    ZavHitTest result;
    // The lowest bit marks vertical text, so the code is 0x4000 or 0x4001.
    result.code = TextCode | (isVertical() ? 1 : 0);
    result.kind = HitText;
    result.object = static_cast<IKShape *>(getTextFrame()->hostShape());
    result.control = getLayerControl();
    return result;
}

// ------------------------------------------------------------------------------------------------------------ fitting

void AbstractTextframeVisual::autoFit(int)
{
    AbstractTextFrame *frame = getTextFrame();
    AbstractTextStream *stream = getTextStream();
    if (!frame || !stream)
        return;
    switch (frame->autoFit()) {
    case TextAutoFit::ShrinkText: {
        if (!stream->AutoFitText())
            return;
        // Taken from the page and not from the frame, so for vertical text the width given to the
        // fit is already the length of a line.
        const QSize page = getStreamPage().size().toSize();
        viewHit()->AutoFit({ 0, 0, page.width(), page.height() });
        // Whatever lines the trials left behind are dropped, so that the next viewHit() lays the
        // text out with the scale then in force.
        m_needReRender = true;
        break;
    }
    case TextAutoFit::ShapeToText: {
        // A bar without a word keeps its size, whether it ever had a text or not.
        const AbstractShape *shape = frame->hostShape();
        // Text boxes and placeholders follow their text even when it is empty; other shapes do so
        // only with text or during editing.
        if (hasText() || isTextEditState() || !shape || shape->isTextBox() || shape->isPlaceholder())
            autoFit2Text();
        break;
    }
    case TextAutoFit::None:
        break;
    }
}

void AbstractTextframeVisual::autoFit2Text()
{
    growShape();
}

/// The text in the least height in which its columns take all lines.
static std::shared_ptr<const ZavRenderCache> inEvenColumns(const ZavRenderCache &text, TxLayout layout)
{
    std::vector<std::shared_ptr<const TxParagraph>> paragraphs;
    for (const ZavRenderCache::Paragraph &paragraph : text.paragraphs())
        paragraphs.push_back(paragraph.layout);
    std::shared_ptr<const ZavRenderCache> best = layout.arrange(paragraphs);
    // Halves the interval between a height that is too small and one that is enough until they are
    // at most 1 apart. From 1000, if 500 is too small and 750 is enough, the search goes on at
    // 625. The layout is a copy, so the caller's region height stays as it was.
    for (double least = 0, most = best->height(); most - least > 1;) {
        layout.regionHeight = (least + most) / 2;
        const auto tried = layout.arrange(paragraphs);
        // Measures the result instead of trusting the limit, as lines may reach beyond the height
        // they were given. One unit of tolerance absorbs rounding.
        const bool isEnough = tried->height() <= layout.regionHeight + 1;
        (isEnough ? most : least) = layout.regionHeight;
        // Keeps the last arrangement that fitted, since the search may well end on a try that
        // failed.
        if (isEnough)
            best = tried;
    }
    return best;
}

/// Gives the shape the size of its text. The side that the text is anchored to stays, also on a turned shape.
void AbstractTextframeVisual::growShape()
{
    auto *shape = dynamic_cast<ShapeVisual *>(getSupVisual());
    ZavRenderCache *text = viewHit() ? viewHit()->upToDateCache() : nullptr;
    if (!shape || !text)
        return;
    // The insets count in full, also where the shape is smaller than they are.
    const QMargins inset = textInset();
    // getRenderRect() would hide missing room behind its minimum of 1. In a frame 200 wide with
    // insets of 144 the page is -88; unbroken text of 500 then adds 588, and 788 is exactly the
    // text plus both insets.
    QSizeF page = rect().size() - QSizeF(inset.left() + inset.right(), inset.top() + inset.bottom()) / EmuPerTwip;
    if (isVertical())
        page.transpose();
    std::shared_ptr<const ZavRenderCache> even;
    if (getTextFrame()->column() > 1) {
        TxLayout layout;
        // A width of 0 stands for lines that are not broken.
        layout.width = textWarpLine() ? page.width() : 0;
        layout.columns = getTextFrame()->column();
        layout.columnGap = getTextFrame()->columnSpacing() / EmuPerTwip;
        layout.outerSpacing = getTextFrame()->paraSpacing();
        even = inEvenColumns(*text, layout);
    }
    const ZavRenderCache &fitted = even ? *even : *text;
    // Broken lines already have the width of the page, so the shape then grows or shrinks only in
    // the direction in which lines follow each other.
    double across = textWarpLine() ? 0 : fitted.naturalWidth() - page.width();
    double down = fitted.height() - page.height();
    // Until here both differences are measured on the page; from here on across and down belong to
    // the shape.
    if (isVertical())
        std::swap(across, down);
    // Differences under one unit count as rounding; otherwise each fit could resize the shape
    // again.
    if (std::abs(across) < 1 && std::abs(down) < 1)
        return;

    const QRectF anchor = shape->getAnchorRect();
    const int align = text->paragraphs().front().layout->source().para.align;
    // The fraction of the size that stays in place: 0 keeps the left or top side, 0.5 the middle,
    // 1 the right or bottom side.
    double keptX = align == TxAlignCenter ? 0.5 : align == TxAlignRight ? 1 : 0;
    double keptY = textAnchorType() == TextAnchoringType::Middle ? 0.5
        : textAnchorType() == TextAnchoringType::Bottom                ? 1
                                                                       : 0;
    if (isVertical()) {
        // Lines run down, the first one mostly at the right.
        const TextVerticalType type = verticalType();
        const bool fromLeft = type == TextVerticalType::Turned270 || type == TextVerticalType::Stacked || type == TextVerticalType::MongolianVertical;
        // With text turned by 270 degrees, aligned left and anchored at the top, both values are
        // 0; keptX stays 0 and keptY becomes 1, so the lower left corner holds. Types that start
        // at the right keep the upper right corner instead.
        std::swap(keptX, keptY);
        keptX = fromLeft ? keptX : 1 - keptX;
        keptY = type == TextVerticalType::Turned270 ? 1 - keptY : keptY;
    }
    const QSizeF size(qMax(1.0, anchor.width() + across), qMax(1.0, anchor.height() + down));
    QTransform turn;
    // A shape turns about its centre, so the shift of the centre has to be turned along. A
    // vertical flip counts as a half turn because its text stands on its head.
    turn.rotate(shape->rotation() + (shape->verticalFlip() ? 180 : 0));
    // Growing from 100 to 140 with the left side kept gives (100 - 140) * (0 - 0.5) = 20: the
    // centre moves from 50 to 70, and the left side, 70 - 70, stays at 0.
    const QPointF shift = turn.map(QPointF((anchor.width() - size.width()) * (keptX - 0.5), (anchor.height() - size.height()) * (keptY - 0.5)));
    const QPointF centre = anchor.center() + shift;
    shape->setAnchorRect({ centre - QPointF(size.width(), size.height()) / 2, size });
    m_needReRender = true;
}

// ------------------------------------------------------------------------------------------------------------ editing

void AbstractTextframeVisual::setTextEditState(bool on)
{
    if (m_editing == on)
        return;
    m_editing = on;
    // Editing straightens warped text, which changes its wrapping and perhaps its insets; other
    // text keeps its lines. Joined with |= so that a layout already due is not lost.
    m_needReRender |= isTextWarp(textShapeType());
    markRedrawDirty(RedrawContent);
}

void AbstractTextframeVisual::enterTextEditState()
{
    // The cast gives null for a missing control as well as for one of another kind, and editing
    // then simply does not start.
    auto *control = dynamic_cast<TextFrameControl *>(getLayerControl());
    if (control && control->getTextEditFilter())
        control->getTextEditFilter()->enterFilter();
}

TextSelection *AbstractTextframeVisual::getRenderTextSelection() const
{
    AbstractTextFrame *frame = getTextFrame();
    // Looks for a selection without creating one, so painting leaves the document's state alone.
    // Null is a normal answer that callers have to test.
    return frame && getContext()
        ? static_cast<TextSelection *>(frame->getSelectionNoCreate(getContext()->getSelDescriptor()))
        : nullptr;
}

HRESULT AbstractTextframeVisual::createTextFilterHelper(IKTextHost *host, IKTextEdit **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *helper = zbase::KComObject<KTxFilterHelper>::create();
    RECT rect;
    getEditBoundRect(rect);
    // viewHit() lays the text out here if that has not happened yet, so the helper starts with
    // lines that match the frame.
    helper->Init(this, host, viewHit(), rect);
    *out = helper;
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------- TextframeVisual

ShapeVisual *TextframeVisual::shapeVisual() const
{
    // Null when the visual above is not that of a shape.
    return dynamic_cast<ShapeVisual *>(getSupVisual());
}

AbstractVisual *TextFrameFactory::createNormalVisual(AbstractModel *, AbstractContext *context)
{
    return new TextframeVisual(context);
}

AbstractLayerControl *TextFrameFactory::createLayerControl(AbstractLayer *, AbstractContext *)
{
    // This factory supplies no control, so users of getLayerControl() must cope with null, as
    // enterTextEditState() does.
    return nullptr;
}

}
