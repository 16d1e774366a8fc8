#pragma once
#include "core/layer/snap.h"

#include <QLineF>
#include <QVector>

#include <optional>
#include <vector>

/// Aligns what is dragged with the other shapes of the slide, and puts it at equal distances. While the drag goes on,
/// lines show why it stays where it is. Lengths are twips of the slide.
class VynSmartGuides : public KDefaultSmartGuidesService {
public:
    void beginDrag(AbstractLayerControl *control, const std::set<int> *ids, bool keep) override;
    uint32_t snapRect(QRectF &rect, int flags, zpt::PainterExt *painter) override;
    uint32_t snapResizeWith(QPointF &point, const std::function<QRectF(const QPointF &)> &rectFor, zpt::PainterExt *painter) override;
    void endDrag() override;
    void paint(zpt::PainterExt *painter) override;
    bool isAvailable() const override { return true; }

    enum Moving { Whole, Begin, End }; ///< all of the box, or one side of it
    struct Lines {
        QVector<QLineF> aligned, gaps;
    };

    /// What counts along x. The same serves along y, with x and y exchanged everywhere.
    struct Direction {
        std::vector<QRectF> shapes;
        QSizeF slide;
        double reach = 0, pixel = 0;

        /// How far to move.
        std::optional<double> snap(const QRectF &box, Moving moving) const;
        void collectLines(const QRectF &box, Lines *out) const;

    private:
        std::optional<double> align(const QRectF &box, Moving moving) const;
        std::optional<double> space(const QRectF &box, Moving moving) const;
        /// Shapes beside it, the nearest first.
        std::vector<QRectF> neighbours(const QRectF &box, bool after) const;
        /// From the box on, always the same gap; of several shapes the best aligned one.
        std::vector<QRectF> chain(const QRectF &box, double gap, bool after) const;
        void collectGaps(const QRectF &box, Lines *out) const;
    };

private:
    Direction m_across, m_down;
    std::optional<QRectF> m_box; ///< where the last snap left it
};
