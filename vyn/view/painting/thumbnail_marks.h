#pragma once
// Small things around a thumbnail. All rectangles are device pixels.
#include <QColor>
#include <QRect>
#include <QString>

namespace zpt {
class PainterExt;
}

enum ThumbnailColor {
    NumberColor,
    SelectedNumberColor,
    HoverFrameColor,
    SelectedFrameColor,
    InactiveFrameColor,
    DropFrameColor,
    InsertionColor
};
QColor getThumbnailColor(ThumbnailColor color);

/// Follows the rounded corners of the thumbnail, outside of it.
void drawThumbnailFrame(zpt::PainterExt *painter, const QRect &thumbnail, const QColor &color, int width);
/// Struck out for slides that a show leaves out.
void drawThumbnailSlideNumber(
    zpt::PainterExt *painter, const QRect &box, int number, const QColor &color, bool hidden = false);
/// White on a badge of that colour, as masters have it.
void drawThumbnailBadge(zpt::PainterExt *painter, const QRect &box, int number, const QColor &color);
enum ThumbnailMark { SoundMark, PreservedMark, AnimationMark };
void drawThumbnailMark(zpt::PainterExt *painter, const QRect &box, ThumbnailMark mark);
/// Minutes and seconds; nothing where there is no room.
void drawSorterSlideTime(zpt::PainterExt *painter, const QRect &box, int milliseconds);
/// Joins a layout to its master, and to the layout above.
void drawLayoutTreeLines(zpt::PainterExt *painter, const QRect &layout, int gapAbove, bool last);
/// Where slides will be inserted; the line is horizontal or vertical.
void drawInsertionMark(zpt::PainterExt *painter, const QLine &line);
/// The arrow points down while the section is open.
void drawSectionHeader(
    zpt::PainterExt *painter, const QRect &header, const QRect &arrow, const QString &text, bool open, bool selected);
