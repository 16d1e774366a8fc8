#pragma once
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

/// All shapes of a slide, while an edit takes empty places off it and asks later whether they are there. Without a history
/// nobody else keeps them.
class KeptShapes {
public:
    explicit KeptShapes(ISlideBase *slide)
        : m_shapes(slide->getShapeTree()->children().begin(), slide->getShapeTree()->children().end())
    {
    }

private:
    std::vector<ObjectRef<AbstractModel>> m_shapes;
};
