#pragma once
// Two-colour hatches: 8 x 8 tiles that keep their size and place on the device at every zoom.
#include <QBrush>
#include <QImage>

class QPainter;

namespace zpt {

/// Numbers of the hatches, as fills store them. 53 and 54 are free.
enum HatchStyle {
    HatchHorz,
    HatchVert,
    HatchDnDiag,
    HatchUpDiag,
    HatchCross,
    HatchDiagCross,
    HatchPct5,
    HatchPct10,
    HatchPct20,
    HatchPct25,
    HatchPct30,
    HatchPct40,
    HatchPct50,
    HatchPct60,
    HatchPct70,
    HatchPct75,
    HatchPct80,
    HatchPct90,
    HatchLtDnDiag,
    HatchLtUpDiag,
    HatchDkDnDiag,
    HatchDkUpDiag,
    HatchWdDnDiag,
    HatchWdUpDiag,
    HatchLtVert,
    HatchLtHorz,
    HatchNarVert,
    HatchNarHorz,
    HatchDkVert,
    HatchDkHorz,
    HatchDashDnDiag,
    HatchDashUpDiag,
    HatchDashHorz,
    HatchDashVert,
    HatchSmConfetti,
    HatchLgConfetti,
    HatchZigZag,
    HatchWave,
    HatchDiagBrick,
    HatchHorzBrick,
    HatchWeave,
    HatchPlaid,
    HatchDivot,
    HatchDotGrid,
    HatchDotDmnd,
    HatchShingle,
    HatchTrellis,
    HatchSphere,
    HatchSmGrid,
    HatchSmCheck,
    HatchLgCheck,
    HatchOpenDmnd,
    HatchSolidDmnd,
    HatchLgGrid = 55,
    HatchStyleEnd
};

/// The tile of a hatch. A null image for a number that names none.
QImage createPatternImage(int hatchStyle, const QColor &fore, const QColor &back);

/// A brush whose tile is aligned to the device of the painter as it stands, one tile pixel per screen pixel.
/// On devices of finer resolution the tile grows with it, so that print looks like the screen.
QBrush patternBrush(const QPainter *painter, const QImage &tile);

}
