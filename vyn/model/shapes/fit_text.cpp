/*
 * Fits texts to their shapes, or shapes to their texts, under a time limit kept for each thread.
 * fitTexts() goes through shapes and members of groups, where fitText() brings a text's visual up
 * to date before it fits; docked lines follow last, when the sizes are settled. A MomentToFit sets
 * the limit, and without one it is infinite.
 */
#include "vyn/model/shapes/fit_text.h"

#include "core/base/budget.h"
#include "core/drawing/connector.h"
#include "core/drawing/group_shape.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"

#include <algorithm>
#include <limits>

static thread_local double s_end = std::numeric_limits<double>::infinity();

MomentToFit::MomentToFit(double *left)
    : m_left(left)
    , m_outer(s_end)
    , m_begin(Budget::worked())
{
    // An inner moment can shorten the outer one but not extend it: with an end at 12, a start at
    // 11 and 3 seconds left, the end stays 12, not 14.
    s_end = std::min(s_end, m_begin + *left);
}

// The rest may fall below zero. The next moment that starts with it is then over at once.
MomentToFit::~MomentToFit()
{
    *m_left -= Budget::worked() - m_begin;
    s_end = m_outer;
}

bool MomentToFit::isOver() { return Budget::worked() > s_end; }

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
    const drawing::AbstractTextFrame *text = MomentToFit::isOver() ? nullptr : shape->textFrame();
    drawing::AbstractTextframeVisual *visual = text && text->autoFit() != drawing::TextAutoFit::None ? upToDateText(shape) : nullptr;
    if (visual)
        visual->autoFit(0);
}

static void fitWithMembers(drawing::AbstractShape *shape)
{
    fitText(shape);
    auto *group = dynamic_cast<drawing::GroupShape *>(shape);
    if (!group || group->hasSmartArt())
        return;
    group->notifyModelChanged(ChangeHint::Anchor); // or its members are still as large as they were
    for (int i = 0; i < group->childCount(); ++i)
        fitWithMembers(group->childAt(i));
}

void fitTexts(const std::vector<drawing::AbstractShape *> &shapes)
{
    std::for_each(shapes.begin(), shapes.end(), fitWithMembers);
    KConnectHelper2::UpdateAllConnections(shapes);
}

void keepSizeOfBentText(drawing::AbstractTextFrame *text)
{
    // Only growing with the text is switched off; text that shrinks keeps its setting.
    if (isTextWarp(text->textShapeType()) && text->autoFit() == drawing::TextAutoFit::ShapeToText)
        text->setAutoFit(drawing::TextAutoFit::None);
}
