#pragma once
// Bends the outlines of letters to a text warp.
#include "core/drawing/geometry_2d.h"

namespace drawing {

/// The guides of a warp for a text area of one size. Some warps lead lines of text along one guide each, the others
/// stretch each line between two guides. A text of more lines shares the last band.
class TextWarp {
public:
    TextWarp(const Geometry2D &warp, const QSizeF &size);
    bool operator==(const TextWarp &other) const { return m_guides == other.m_guides && m_follows == other.m_follows; }
    size_t hash() const;

    int bandCount() const { return m_follows ? m_guides.size() : m_guides.size() / 2; }
    /// Letters stand on the guide and keep their form.
    bool followsPath() const { return m_follows; }
    /// How long the way of letters is that stand so far above the guide.
    double guideLength(int band, double above = 0) const;
    /// Letters stand with their feet to the middle, so lines for which there is no guide lie above it, else below.
    bool hasRoomAbove(int band) const;

    /// The outline with its line box laid over the band. Where letters follow a guide, the lower edge of the box lies on
    /// it, and the box's width on its whole length.
    QPainterPath map(const QPainterPath &outline, const QRectF &line, int band) const;

private:
    /// Points along a guide, evenly spaced.
    using Guide = QVector<QPointF>;
    static QPointF at(const Guide &guide, double part);
    static QPointF upAt(const Guide &guide, double part);
    QPointF bend(const QPointF &p, const QRectF &line, int band) const;
    /// part: the first element and the one behind the last.
    void addBent(QPainterPath &result, const QPainterPath &outline, const std::pair<int, int> &part, const QRectF &line, int band) const;
    QTransform turned(const QRectF &letter, const QRectF &line, int band) const;

    QVector<Guide> m_guides;
    bool m_follows = false;
};

}
