#pragma once
#include "core/layer/visual.h"

#include <vector>

namespace drawing {

/// Where each member of a drawing or group can be hit. Kept until it changes, so that the pointer asks a few of thousands.
class HitPlaces {
public:
    /// Those that may lie there, topmost first. Points and boxes are in the coordinates of the visual above.
    std::vector<AbstractVisual *> at(const AbstractVisual *above, const QPointF &point);
    /// The box around all.
    QRectF bounds(const AbstractVisual *above);
    void forget(const AbstractVisual *member);
    void forgetAll() { m_places.clear(); }

private:
    struct Place {
        QRectF box;
        bool isKnown = false;
    };
    void prepare(const AbstractVisual *above);
    const QRectF &placeOf(AbstractVisual *member, size_t index);

    std::vector<Place> m_places; ///< in the order of the models
    double m_scale = 0; ///< to device pixels: thin things are hit from some pixels away
};

/// Asks only those members that lie under the pointer.
template <class Base>
class WithHitPlaces : public Base {
public:
    using Base::Base;

    ZavHitTest hitTest(double x, double y) override
    {
        return topmost({ x, y }, [](AbstractVisual *visual, const QPointF &point) { return visual->hitTest(point.x(), point.y()); },
            [this](const QPointF &point) { return this->hitTestSelf(point); });
    }
    ZavHitTest dragHitTest(double x, double y) override
    {
        return topmost({ x, y }, [](AbstractVisual *visual, const QPointF &point) { return visual->dragHitTest(point.x(), point.y()); },
            [this](const QPointF &point) { return this->dragHitTestSelf(point); });
    }
    void reportSubDirty(AbstractVisual *member) override
    {
        if (member)
            m_hitPlaces.forget(member);
        Base::reportSubDirty(member);
    }
    void markGeometryDirty() override
    {
        m_hitPlaces.forgetAll();
        Base::markGeometryDirty();
    }
    void afterChildModelInserted(AbstractModel *model, int index) override
    {
        m_hitPlaces.forgetAll();
        Base::afterChildModelInserted(model, index);
    }
    void afterRemoveChildModel(AbstractModel *model, int index) override
    {
        m_hitPlaces.forgetAll();
        Base::afterRemoveChildModel(model, index);
    }

protected:
    mutable HitPlaces m_hitPlaces;

private:
    template <class AskMember, class AskSelf>
    ZavHitTest topmost(const QPointF &point, AskMember &&askMember, AskSelf &&askSelf)
    {
        if (!this->isNeedHitTest(point))
            return {};
        for (AbstractVisual *member : m_hitPlaces.at(this, point)) {
            const ZavHitTest hit = askMember(member, member->mapFromParent(point));
            if (!hit.isEmpty())
                return hit;
        }
        return this->repairResult(askSelf(point));
    }
};

}
