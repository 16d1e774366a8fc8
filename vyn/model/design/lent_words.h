#pragma once
#include "core/layer/object.h"

#include <QRectF>

#include <unordered_map>
#include <vector>

struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// Knows which shapes of a slide have words that were lent a colour, because their own couldn't be seen there. These are looked at
/// again when something comes, moves or goes where they are. Used by the shapes of the slide.
class LentWords {
public:
    /// A shape is about to move or go.
    void noteLeaving(const drawing::AbstractShape *shape);
    /// At the end of a step. changed: what came or is otherwise now.
    void keepSeen(ISlideBase *slide, const std::vector<ObjectRef<drawing::AbstractShape>> &changed);
    /// Others changed the slide.
    void forget();

private:
    void look(drawing::AbstractShape *shape);

    std::vector<QRectF> m_left;
    std::unordered_map<unsigned, QRectF> m_places; ///< by the ids of shapes
    bool m_isKnown = false;
};
