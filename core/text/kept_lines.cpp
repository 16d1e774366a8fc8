#include "core/text/kept_lines.h"

#include "core/drawing/shape_visual.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_view_hit.h"

using namespace drawing;

KeptLines::KeptLines(const QList<AbstractVisual *> &shapes)
{
    for (const AbstractVisual *visual : shapes) {
        const auto *shape = dynamic_cast<const ShapeVisual *>(visual);
        AbstractTextframeVisual *text = shape ? shape->textFrameVisual() : nullptr;
        if (text && text->hasText() && text->viewHit()->isUnwrapped())
            m_labels.push_back(text);
        const KeptLines inner(visual->getSubVisuals());
        m_labels.insert(m_labels.end(), inner.m_labels.begin(), inner.m_labels.end());
    }
}

void KeptLines::restore() const
{
    for (AbstractTextframeVisual *label : m_labels) {
        if (!label->viewHit()->breaksWords())
            continue;
        label->getTextFrame()->setTextWrap(TextWrapEnum::None);
        label->getTextFrame()->syncTextLayout();
        label->autoFit(0);
    }
}
