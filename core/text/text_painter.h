#pragma once
// Puts laid-out text on a painter that stands in layout coordinates.
#include "core/text/text_layout.h"
#include "core/text/text_view_hit.h"

#include <QPainterPath>

class QPainter;
struct IKPicBulletMgr;

class TxPainter {
public:
    TxPainter(QPainter *painter, const DrawContent &content, IKPicBulletMgr *pictures = nullptr);

    void draw(const ZavRenderCache &text);
    /// The outline of the letters with their underlines, one path for each run; a length below 0 takes all.
    static QVector<QPainterPath> outlines(const ZavRenderCache &text, const TxBeanGCPRange &range = { 0, -1 });

private:
    struct Spot {
        QPointF baseline; ///< where the line's baseline begins
        QRectF line; ///< the line's box
    };
    void drawPiece(const TxParagraph::Piece &piece, const TxCharFormat &format, const Spot &spot);
    void drawGlyphs(const TxParagraph::Piece &piece, const Spot &spot, const QColor &color);
    void drawLines(const TxParagraph::Piece &piece, const TxCharFormat &format, const Spot &spot, const QColor &color);
    void drawPictureBullet(const TxParagraph &paragraph, const Spot &spot);
    bool isOrdered(int streamStart, int streamEnd) const;

    QPainter *m_painter;
    const DrawContent &m_content;
    IKPicBulletMgr *m_pictures;
};
