#include "vyn/model/shapes/fit_text.h"

#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"

drawing::AbstractTextframeVisual *upToDateText(drawing::AbstractShape *shape)
{
    drawing::AbstractTextFrame *text = shape->hasTable() ? nullptr : shape->textFrame();
    drawing::AbstractTextframeVisual *visual = text && text->hasText() ? text->textVisual() : nullptr;
    if (visual)
        shape->notifyModelChanged(ChangeHint::Everything | ChangeHint::Theme);
    return visual;
}

void fitText(drawing::AbstractShape *shape)
{
    const drawing::AbstractTextFrame *text = shape->textFrame();
    drawing::AbstractTextframeVisual *visual = text && text->autoFit() != drawing::TextAutoFit::None ? upToDateText(shape) : nullptr;
    if (visual)
        visual->autoFit(0);
}

void keepSizeOfBentText(drawing::AbstractTextFrame *text)
{
    if (isTextWarp(text->textShapeType()) && text->autoFit() == drawing::TextAutoFit::ShapeToText)
        text->setAutoFit(drawing::TextAutoFit::None);
}
