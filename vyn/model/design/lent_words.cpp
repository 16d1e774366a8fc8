/*
 * Remembers where the shapes with lent colours lie, and has these colours chosen again when
 * something changes there. Places noted before a shape moves or goes are joined, at the end of the
 * step, with those of the changed shapes; known shapes that touch one of them go to keepLentSeen.
 * The first time the whole tree is walked; later only changed shapes are looked at, until forget
 * makes the next step start over.
 */
#include "vyn/model/design/lent_words.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/lent_color.h"
#include "core/text/text_filter_helper.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/lent_looks.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <utility>

void LentWords::noteLeaving(const drawing::AbstractShape *shape)
{
    if (drawing::mayBeLent())
        m_left.push_back(coveredBy(*shape));
}

/// With what lies in it.
void LentWords::look(drawing::AbstractShape *shape)
{
    if (hasLentWords(shape) || hasLentLook(shape))
        m_places[shape->id()] = coveredBy(*shape);
    else
        m_places.erase(shape->id());
    auto *group = dynamic_cast<drawing::GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i)
        look(group->childAt(i));
}

void LentWords::keepSeen(ISlideBase *slide, const std::vector<ObjectRef<drawing::AbstractShape>> &changed)
{
    // With more places than this, one rectangle around them all is tested instead: quicker, but
    // shapes between the places are then looked at, too.
    constexpr size_t Many = 50;
    if (!drawing::mayBeLent())
        return;
    VynShapeTree *tree = slide->getShapeTree();
    std::vector<QRectF> places = std::exchange(m_left, {});
    for (const auto &shape : changed) {
        if (shape->shapeTree() != tree)
            continue;
        places.push_back(coveredBy(*shape));
        if (m_isKnown)
            look(shape.get());
    }
    for (int i = 0; !m_isKnown && i < tree->childCount(); ++i)
        look(tree->childAt(i));
    m_isKnown = true;
    if (places.size() > Many)
        places = { std::accumulate(places.begin(), places.end(), QRectF(), std::bit_or<QRectF>()) };
    std::vector<drawing::AbstractShape *> touched;
    for (const auto &[id, own] : m_places) {
        const auto touches = [&own = own](const QRectF &place) { return own.intersects(place); };
        // An id may outlive its shape in the map, so shapes are looked up anew and null is passed
        // over.
        if (drawing::AbstractShape *shape = std::any_of(places.begin(), places.end(), touches) ? tree->find(id) : nullptr)
            touched.push_back(shape);
    }
    if (!touched.empty() && !txIsTyping())
        keepLentSeen(slide, touched);
}

void LentWords::forget()
{
    m_left.clear();
    m_places.clear();
    m_isKnown = false;
}
