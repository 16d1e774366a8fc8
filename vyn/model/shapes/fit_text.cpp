#include "vyn/model/shapes/fit_text.h"

#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"

void fitText(drawing::AbstractShape *shape)
{
    drawing::AbstractTextFrame *text = shape->hasTable() ? nullptr : shape->textFrame();
    drawing::AbstractTextframeVisual *visual = text && text->hasText() ? text->textVisual() : nullptr;
    if (!visual || text->autoFit() == drawing::TextAutoFit::None)
        return;
    // What is shown learns of changes at the end of the step only.
    shape->notifyModelChanged(ChangeHint::Everything | ChangeHint::Theme);
    visual->autoFit(0);
}

void keepSizeOfBentText(drawing::AbstractTextFrame *text)
{
    if (isTextWarp(text->textShapeType()) && text->autoFit() == drawing::TextAutoFit::ShapeToText)
        text->setAutoFit(drawing::TextAutoFit::None);
}
