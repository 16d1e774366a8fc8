#pragma once
#include "core/drawing/preset_shape_type.h"

#include <QMargins>
#include <QSizeF>
#include <QTransform>

#include <vector>

class VynIndividualShape;
namespace drawing {
class AbstractTextFrame;
class Fill;
}

/// The form of a shape as old files have it, where letters always stand straight in their shape: most programs can't turn them, or
/// lose some. So a shape whose letters are turned lies as they do, and its outline turns instead. Lengths are EMU.
struct ToldForm {
    /// text: null when it has none there.
    ToldForm(const VynIndividualShape *shape, const QSizeF &size, const drawing::AbstractTextFrame *text);

    /// Colours that turn with the shape run as before.
    void turn(drawing::Fill &fill) const;

    int type; ///< an OldShapeType
    std::vector<int> adjustments; ///< what moves its lines
    QSizeF size; ///< around the same middle
    double rotation; ///< degrees
    bool isTurned = false; ///< the outline is another one than the shape's, and not mirrored
    QTransform outline; ///< from the shape's own space to this one
    QMargins insets; ///< within the space that others leave for text
};

/// In its shape.
bool isTextTurned(const VynIndividualShape *shape, const drawing::AbstractTextFrame *text);
