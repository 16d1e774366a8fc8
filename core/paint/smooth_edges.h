#pragma once
// What takes the toolkit long where a stranger's lines cross each other.
#include <QPainterPath>
#include <QTransform>

namespace zpt {

/// What the smooth edges of a path cost. The toolkit paints them in bands that hold few pixels, and for each band it follows
/// every line from its top to its end.
class SmoothEdges {
public:
    /// On a device with so many pixels.
    SmoothEdges(const QPainterPath &path, const QTransform &toDevice, const QSizeF &seen);
    /// Rows of lines that it goes through, where the device is so many times as large: some hundred in a microsecond.
    double visits(double scale = 1) const;
    double length() const { return m_length; } ///< pixels
    double area() const { return m_size.width() * m_size.height(); }

private:
    int m_count;
    double m_length = 0, m_squares = 0;
    QSizeF m_size;
};

/// Where many lines cross, it takes hours to work out the outline of what two areas cover together, or only one of them.
bool areFewLines(const QPainterPath &one, const QPainterPath &other);

}
