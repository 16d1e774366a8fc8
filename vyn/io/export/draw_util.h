#pragma once
#include <QImage>
#include <QSizeF>

#include <functional>
#include <vector>

class AbstractContext;
class QIODevice;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}
namespace zpt {
class PainterExt;
}

/// What isn't clear.
QRect paintedPart(const QImage &image);

/// A slide, or some shapes, as a picture for files and other programs.
class KDrawUtil4IO {
public:
    explicit KDrawUtil4IO(ISlideBase *slide);
    /// Shapes with nothing behind, as the context shows them.
    KDrawUtil4IO(const std::vector<drawing::AbstractShape *> &shapes, AbstractContext *context);
    /// One shape before it is turned or mirrored: what its frame holds, all that reaches over the frame, and all of it made to fit in.
    enum Part { Frame, Whole, Fitted };
    KDrawUtil4IO(drawing::AbstractShape *shape, AbstractContext *context, Part part);

    QSizeF size() const { return m_size; } ///< twips
    /// How much wider and higher than the frame of the shape.
    QSizeF growth() const { return m_growth; }
    QImage image(const QSize &pixels, const QColor &background = Qt::white) const;
    /// Any format of canWritePicture(), "png" for instance. Vector formats take the pixels as a size at 96 to an inch.
    bool write(QIODevice *device, const QString &format, const QSize &pixels) const;
    /// "svg", "emf" or "wmf"; empty for others.
    QByteArray drawing(const QByteArray &format, const QSize &dots) const;

private:
    void paint(QPaintDevice *device, const QSize &pixels) const;

    QSizeF m_size, m_growth { 1, 1 };
    std::function<void(zpt::PainterExt *)> m_paint; ///< in twips, from the upper left corner on
};
