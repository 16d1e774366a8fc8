#pragma once
#include "core/paint/svg_content.h"

#include <QImage>
#include <QPainterPath>
#include <QSvgRenderer>

#include <memory>
#include <vector>

class QPainter;

namespace zpt {

/// An SVG with its clips, which the renderer doesn't know: what is clipped is painted by itself. One thread at a time.
class SvgDrawing {
public:
    explicit SvgDrawing(const QByteArray &svg);

    bool isValid() const { return m_whole.isValid(); }
    QSizeF defaultSize() const { return m_size; }
    void render(QPainter *painter, const QRectF &place);

private:
    struct Mask {
        QSvgRenderer shades;
        bool isByAlpha;
        /// Opaque where it lets through.
        QImage image(const QSize &size, const QTransform &toPixels, const QRectF &place);
    };
    struct Piece {
        std::shared_ptr<QSvgRenderer> renderer; ///< areas with the same pattern have one
        std::vector<QPainterPath> clips; ///< all of them hold, in units of the drawing
        std::vector<std::shared_ptr<Mask>> masks; ///< that have shades
        SvgPattern pattern;
    };
    static std::shared_ptr<Mask> maskOf(const SvgClip &clip, const QRectF &viewBox);
    static void paint(QPainter *painter, const Piece &piece, const QTransform &toPlace, const QRectF &place);
    static void fill(QPainter *painter, const Piece &piece, const QTransform &toPlace);
    void paintAll(QPainter *painter, const QRectF &place);

    QSvgRenderer m_whole;
    QSizeF m_size; ///< pixels
    int m_mostPixels = 0; ///< beyond, it is painted smaller and enlarged
    std::vector<Piece> m_pieces; ///< bottom first; empty: nothing is clipped
};

}
