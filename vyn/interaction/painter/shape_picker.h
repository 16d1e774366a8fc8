#pragma once
// Tools that wait for a click on a shape, in whichever pane that happens.
#include "core/layer/input.h"
#include "core/layer/share_info.h"

/// The command that switches it on says what a click does.
class ShapePickShareInfo : public DefaultFilterShareInfo {
public:
    bool continuous = false; ///< until cancelled, else for one click
    int cursor = CursorPainter; ///< over shapes that suit
    std::function<bool(drawing::AbstractShape *)> suits;
    /// Of any shape; says itself why one doesn't suit.
    std::function<void(drawing::AbstractShape *)> pick;
    void clear() override;
};
class KAnimationPainterShareInfo : public ShapePickShareInfo {
public:
    uint32_t type() const override { return ShareAnimationPainter; }
};
class KTextBoxSampleFilterShareInfo : public ShapePickShareInfo {
public:
    uint32_t type() const override { return ShareTextBoxSample; }
};

/// For each drawing. Hears the pointer while such a tool is on.
IKMsgHandler *createShapePicker(AbstractLayerControl *drawing);
