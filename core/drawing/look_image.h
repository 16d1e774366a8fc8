#pragma once
// Painting by way of a picture: for what has to be changed as a whole, or what a device can't paint itself.
#include "core/drawing/effect.h"

#include <QImage>
#include <QPainter>
#include <QTransform>

#include <functional>

namespace drawing {

/// Something painted off the target first, pixel for pixel as the target would show it. For printers, whose pixels are
/// too fine to be stored, in a resolution that nobody can tell from theirs.
class LookImage {
public:
    /// Only what can be seen of bounds, when it is drawn at that place. Null when that is nothing. What will be blurred
    /// needs its surroundings too, as far as it spreads, and no finer pixels than the blur leaves.
    LookImage(QPainter *target, const QRectF &bounds, const QTransform &place = {}, double spread = 0);

    bool isNull() const { return m_image.isNull(); }
    /// Paints in the coordinates of the target as it stood.
    void paint(const std::function<void(QPainter *)> &look);
    /// The same for what may be shown thousands of times in a row: that becomes one picture, which files hold once.
    /// what: all that it depends on but its place.
    void paintOnce(const QByteArray &what, const std::function<void(QPainter *)> &look);
    QImage &image() { return m_image; }
    /// Device pixels of the target for one of the image.
    double pixel() const { return 1 / m_scale; }
    /// Where it belongs, moved by the place that it was made for.
    void draw(QPainter *target) const;

private:
    QImage m_image;
    QPoint m_corner;
    double m_scale = 1;
    bool m_isWhole = true; ///< nothing of it lies beside the device
    QTransform m_combined, m_place;
    QRect m_window, m_viewport;
    QPainter::RenderHints m_hints;
};

/// Something over a look, mixed with that alone and not with what lies behind.
void paintOver(QPainter *target, const QRectF &bounds, const std::function<void(QPainter *)> &look, BlendMode blend, const std::function<void(QPainter *)> &over);

/// How many pixels a picture for this painter should have for each of its units: as many as the device shows, but not those
/// of printers, which are finer than anyone sees.
double pictureScale(const QPainter *painter);

/// Printers and files take pictures, but lose the places of pictures that serve as brushes.
bool canPaintTextures(const QPainter *painter);

}
