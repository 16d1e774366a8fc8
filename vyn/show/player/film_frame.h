#pragma once
#include <QImage>
#include <QTransform>

class QPainter;

/// How the pictures of a film show in the part that holds their shape: cropped, turned and rounded off, above its shadow and
/// below its lines. Places are pixels of the part.
class FilmFrame {
public:
    struct Shape {
        QImage black {}, white {}; ///< the part while the film shows nothing else
        QTransform place {}; ///< from the unit square to the shape
        QTransform film {}; ///< to the whole picture of the film, which reaches out of the shape where that crops it
        bool isGrey = false; ///< the film has no colours of its own
        bool keepsProportions = false; ///< its pictures may leave a part of the place free
    };

    FilmFrame() = default;
    explicit FilmFrame(const Shape &shape);

    bool isNull() const { return m_black.isNull(); }
    /// What of a picture may be seen, in its pixels.
    QRectF seenOf(const QImage &picture) const;
    /// The part with that picture.
    QImage with(const QImage &picture) const;
    /// The same straight onto the painter. False when that can't be: the shape shows more than the film.
    bool paint(QPainter *painter, const QImage &picture) const;

private:
    QImage m_black; ///< the part without the film; null: there is none
    QImage m_share; ///< how much of each colour the film gives; null when nothing else shows
    QRect m_area; ///< then: where it is seen
    QTransform m_film; ///< from the unit square
    QRectF m_seen; ///< of that square
    bool m_isGrey = false, m_keepsProportions = false;
};
