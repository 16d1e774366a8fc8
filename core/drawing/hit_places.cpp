/*
 * Finds the members under a point by their boxes, which are measured when first needed and then
 * kept. Both questions call prepare first, which drops all boxes when the zoom or the number of
 * members has changed. Boxes are matched to members by index alone, so the list must stay in step
 * with the models.
 */
#include "core/drawing/hit_places.h"

#include "core/drawing/shape.h"

namespace drawing {

void HitPlaces::prepare(const AbstractVisual *above)
{
    // The determinant grows with the area, so twice the zoom gives 4, and turning alone changes
    // nothing.
    const double scale = above->calcTransFromCurrent2Device().determinant();
    const size_t count = above->getModel()->children().size();
    if (m_places.size() != count || m_scale != scale)
        m_places.assign(count, {});
    m_scale = scale;
}

const QRectF &HitPlaces::placeOf(AbstractVisual *member, size_t index)
{
    Place place { member->transform().mapRect(member->boundingRect4HitTest()), true };
    // Tables have places beside them, but only while they are selected.
    const auto *shape = dynamic_cast<const AbstractShape *>(member->getModel());
    // The box is good for this one question, but unless it is marked as known it is measured again
    // next time.
    place.isKnown = shape && !shape->hasGraphicData();
    return (m_places[index] = place).box;
}

std::vector<AbstractVisual *> HitPlaces::at(const AbstractVisual *above, const QPointF &point)
{
    prepare(above);
    std::vector<AbstractVisual *> found;
    const std::vector<AbstractModel *> &models = above->getModel()->children();
    // From the last model to the first, as the last lies on top.
    for (size_t i = m_places.size(); i-- > 0;) {
        const auto has = [&](const QRectF &box) {
            // Edges count, so that a box without height can be hit too; QRectF::contains would
            // refuse it.
            return point.x() >= box.left() && point.x() <= box.right() && point.y() >= box.top() && point.y() <= box.bottom();
        };
        if (m_places[i].isKnown && !has(m_places[i].box))
            continue;
        AbstractVisual *member = models[i]->getVisual(above->getContext());
        if (member && (m_places[i].isKnown || has(placeOf(member, i))))
            found.push_back(member);
    }
    return found;
}

QRectF HitPlaces::bounds(const AbstractVisual *above)
{
    prepare(above);
    QRectF all;
    const std::vector<AbstractModel *> &models = above->getModel()->children();
    for (size_t i = 0; i < m_places.size(); ++i) {
        AbstractVisual *member = m_places[i].isKnown ? nullptr : models[i]->getVisual(above->getContext());
        all = united(all, member ? placeOf(member, i) : m_places[i].box);
    }
    return all;
}

void HitPlaces::forget(const AbstractVisual *member)
{
    const int index = m_places.empty() ? -1 : member->getModel()->getIndex();
    // Only the mark goes; the next question measures the box anew.
    if (index >= 0 && size_t(index) < m_places.size())
        m_places[size_t(index)].isKnown = false;
}

}
