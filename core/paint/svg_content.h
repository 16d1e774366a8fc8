#pragma once
// What of an SVG may go to the renderer.
#include <QByteArray>
#include <QRectF>
#include <QTransform>
#include <QVector>

#include <vector>

namespace zpt {

/// The same drawing without anything that lies outside of it: the renderer would read files of this computer, and wait for
/// ever where one is a pipe. Pictures inside stay when they can be shown safely.
QByteArray selfContainedSvg(const QByteArray &svg);
/// The drawing for other programs: browsers do what drawings say, and read them in their own ways. So it is written anew from what was understood, with
/// nothing in it that runs or calls anybody. Empty where its looks come from elsewhere.
QByteArray passiveSvg(const QByteArray &svg);

/// With what the renderer doesn't know: the heads of arrows and the like drawn where they belong, and every part of a text
/// at its place. GUI thread only.
QByteArray completedSvg(const QByteArray &svg);

/// How a drawing is repeated to fill an area.
struct SvgPattern {
    QRectF area; ///< of one copy; null: the drawing is no pattern
    QRectF viewBox; ///< what of the drawing is in it, when it is scaled for that
    bool isShareOfBox = false, hasContentInBox = false; ///< in shares of the box around what is filled
    QTransform own, around; ///< around: from the filled element to the drawing
    double opacity = 1;
};

/// Where a part of a drawing shows. Both are drawings of the same size.
struct SvgClip {
    QByteArray outline; ///< filled where it lies
    QByteArray mask; ///< lets through what is bright in it; empty for clips, which have no shades
    bool isByAlpha = false; ///< the mask lets through where it is opaque, whatever its colours
    bool operator==(const SvgClip &other) const { return outline == other.outline && mask == other.mask && isByAlpha == other.isByAlpha; }
};

/// A part of a drawing that shows only where all its clips are.
struct ClippedSvg {
    QByteArray markup;
    QVector<SvgClip> clips; ///< the last one is the area of a pattern
    SvgPattern pattern;
};

/// The self-contained drawing in pieces, bottom first.
std::vector<ClippedSvg> clippedPieces(const QByteArray &svg);

}
