#pragma once
// Puts laid-out text on a painter that stands in layout coordinates.
#include "core/text/text_layout.h"
#include "core/text/text_view_hit.h"

#include <QPainterPath>

class QPainter;
struct IKPicBulletMgr;
namespace drawing {
class TextWarp;
}

/// Which part of the room beside a line of such a paragraph lies before it. align: a TxAlign.
double roomBefore(int align, bool isRightToLeft);

/// Behind selected letters. It changes what lies there, and so is seen on any ground.
void markSelected(QPainter *painter, const QRectF &area);

/// The outline of the letters of a run, with their underlines.
struct TxRunOutline {
    QPainterPath path;
    drawing::FillFetcher fill;
};

class TxPainter {
public:
    TxPainter(QPainter *painter, const DrawContent &content, IKPicBulletMgr *pictures = nullptr);

    /// With a warp the lines are bent to its shape, and the painter stands at the corner of the text area.
    void draw(const ZavRenderCache &text, const drawing::TextWarp *warp = nullptr);
    /// A length below 0 takes all.
    static std::vector<TxRunOutline> outlines(const ZavRenderCache &text, const TxBeanGCPRange &range = { 0, -1 },
        const drawing::TextWarp *warp = nullptr);
    /// Of all its letters.
    static QRectF bentBounds(const ZavRenderCache &text, const drawing::TextWarp &warp);
    /// Where a part of bent text lies, up to the letters beside it.
    static QPainterPath bentRoom(const ZavRenderCache &text, const TxBeanGCPRange &range, const drawing::TextWarp &warp);

private:
    struct Item {
        const TxParagraph::Piece *piece = nullptr;
        TxMathPlace math; ///< instead of glyphs
        const TxCharFormat *format = nullptr;
        int lineIndex = 0;
        QPointF baseline; ///< where the line's baseline begins
        double underlineDepth = 0; ///< below it
        QRectF line; ///< the line's box
        bool cut = false; ///< only part of it is asked for
        QPainterPath path; ///< of bent text
        QString letters; ///< of vertical lines, for documents
    };
    void collect(const ZavRenderCache &text, const QRectF &visible);
    /// Makes the items outlines, and tells the box that is laid over the band of each.
    std::vector<QRectF> layOverBands(const ZavRenderCache &text, const drawing::TextWarp &warp);
    void bend(const ZavRenderCache &text, const drawing::TextWarp &warp);
    /// letters: gets all that it consists of, too.
    QPainterPath outline(const Item &item, std::vector<QPainterPath> *letters = nullptr) const;
    void clearGround() const;
    void drawWithEffects(const std::vector<const Item *> &items, const drawing::EffectListFeather &effects);
    void drawItem(QPainter *painter, const Item &item) const;
    void drawGlyphs(QPainter *painter, const Item &item, QPointF offset, const QColor &color) const;
    void drawFlat(QPainter *painter, const Item &item, const QColor &color) const;
    void drawLines(QPainter *painter, const Item &item, const QColor &color) const;
    void drawPictureBullet(const TxParagraph &paragraph, QPointF baseline) const;
    bool isOrdered(int streamStart, int streamEnd) const;

    QPainter *m_painter;
    const DrawContent &m_content;
    IKPicBulletMgr *m_pictures;
    std::vector<Item> m_items;
    bool m_isSpoken = false; ///< documents know the letters of the whole column already
    QPainterPath m_clip;
    mutable int m_lettersToJoin = 500; ///< each takes a millisecond; of longer texts the rest shows where its letters meet
};
