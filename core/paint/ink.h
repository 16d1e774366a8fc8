#pragma once
// What becomes of colours on paper.
#include <QBrush>
#include <QImage>
#include <QPen>
#include <QPixmap>

namespace zpt {

/// In black and white, letters and lines are black, and areas white with a thin edge, unless they have a hatch or texture.
enum class InkColors { All, Greys, BlackAndWhite };

class Ink {
public:
    explicit Ink(InkColors colors)
        : m_colors(colors)
    {
    }
    InkColors colors() const { return m_colors; }
    QPen pen(QPen pen) const;
    QBrush brush(const QBrush &brush) const;
    QImage image(const QImage &image) const;
    QPixmap pixmap(const QPixmap &pixmap) const;
    /// An area that would be lost on the paper.
    bool needsEdge(const QBrush &brush) const;

private:
    const InkColors m_colors;
};

}
