#pragma once
#include <QString>

#include <utility>
#include <vector>

class AbstractModel;
class KEzuEffect;
class KEzuOperation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// Of a diagram: the shape that an effect moves alone. Null when the diagram has lost it.
drawing::AbstractShape *shapeOfPoint(const drawing::AbstractShape *diagram, const QString &point);

/// The diagram's shapes that can move alone, as files name them.
std::vector<QString> pointsOfDiagram(const drawing::AbstractShape *diagram);
/// There is more to see than its text.
bool hasVisibleFormat(const drawing::AbstractShape *shape);

/// Something else than a click on the trigger shows, hides or stresses the same thing, too.
bool comesOtherwise(const KEzuOperation &timing, const KEzuEffect &effect, unsigned trigger);

/// The ids of shapes and those of their copies.
using ShapeCopies = std::vector<std::pair<unsigned, unsigned>>;
/// With everything inside groups.
void noteCopies(const AbstractModel *shape, const AbstractModel *copy, ShapeCopies *copies);

/// Gives the copies the animations of their originals, in the same order, after those that they have. `from` and `to` may be
/// the same. What waits for a click on a shape that wasn't copied waits for it on the same page, and elsewhere for a click on
/// the slide, unless it comes otherwise, too. What was cut from the page finds its place again, and what waited for a click on it waits again. How many
/// effects came.
int CopyShapeAnimations(const KEzuOperation &from, const ShapeCopies &copies, KEzuOperation *to, bool isSamePage);
/// Lets fresh copies move and play as their originals do. Within the caller's step.
void animateCopies(const KEzuOperation &from, const ShapeCopies &copies, ISlideBase *page, bool isSamePage);
