#pragma once
#include "core/base/budget.h"
#include "vyn/animation/timing/time_line_nodes.h"

#include <limits>

/// Puts what the nodes do into the looks of the objects.
class StepPlayer {
public:
    /// Borrows them all. looks: as it was before the first step.
    StepPlayer(const std::vector<AnimatedObject> &objects, const std::vector<QRectF> &places, std::vector<ObjectLook> &looks);
    /// isFollowed: by another step of its sequence.
    void play(const SlideTimeLine::Node &step, const PlayedStep &played, bool isFollowed);

private:
    using Node = SlideTimeLine::Node;
    enum class Parent { Runs, IsOver };

    void play(const Node &node, double time, Parent parent);
    void playChildren(const Node &node, double time, Parent state);
    void applyToAll(const Node &node, double progress, bool isOver);
    void apply(const Node &node, double progress, ObjectLook &look, const ObjectLook &settled, const QRectF &place);

    static constexpr double Longest = 1; ///< seconds for a picture: whoever presents wants to leave such a slide

    const std::vector<AnimatedObject> &m_objects;
    const std::vector<QRectF> &m_places;
    std::vector<ObjectLook> &m_looks;
    std::vector<ObjectLook> m_settled; ///< what came of all that is over
    int m_piece = -1; ///< the only letter or word that moves; -1 for all
    bool m_isFollowed = false;
    bool m_isCutShort = false; ///< what ends by itself is over
    double m_sinceNext = 0; ///< how long ago the next step began
    Budget m_time { std::numeric_limits<int64_t>::max(), Budget::worked() + Longest };
};
