/*
 * Notes which texts have unwrapped lines before their shapes change, and turns wrapping off for
 * those that the change has broken. The shapes are only pointed to, so they must outlive this
 * object.
 */
#include "core/text/kept_lines.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_view_hit.h"

using namespace drawing;

/// About a dozen letters.
static bool isShort(AbstractTextframeVisual *text)
{
    constexpr double LineHeights = 5;
    const AbstractShape *shape = text->getTextFrame()->hostShape();
    const ZavRenderCache *lines = text->viewHit()->upToDateCache();
    // Two lines with a height of 40 together make 20 for one, so a text box narrower than 100 is
    // short.
    return shape && shape->isTextBox() && lines->naturalWidth() < LineHeights * lines->height() / double(lines->lines().size());
}

KeptLines::KeptLines(const QList<AbstractVisual *> &shapes)
{
    for (const AbstractVisual *visual : shapes) {
        const auto *shape = dynamic_cast<const ShapeVisual *>(visual);
        AbstractTextframeVisual *text = shape ? shape->textFrameVisual() : nullptr;
        if (text && text->hasText() && text->viewHit()->isUnwrapped())
            m_labels.push_back({ text, isShort(text) });
        // Shapes within others count too, even where the outer one has no text itself.
        const KeptLines inner(visual->getSubVisuals());
        m_labels.insert(m_labels.end(), inner.m_labels.begin(), inner.m_labels.end());
    }
}

void KeptLines::restore() const
{
    for (const auto &[text, isShort] : m_labels) {
        KTextViewHitBase *lines = text->viewHit();
        // Short labels may not wrap at all; longer ones may, as long as no word is torn.
        if (isShort ? lines->isUnwrapped() : !lines->breaksWords())
            continue;
        text->getTextFrame()->setTextWrap(TextWrapEnum::None);
        text->getTextFrame()->syncTextLayout();
        text->autoFit(0);
    }
}
