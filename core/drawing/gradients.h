#pragma once
// Ready-made gradients, as scripts number them, and what a gradient is made of.
#include "core/drawing/fill.h"

#include <QColor>

namespace zpt {
class VariantImage;
}

namespace drawing {

/// Styles 1 to 7: horizontal, vertical, diagonal up, diagonal down, from corner, from title, from centre.
/// Variants 1 to 4. Null when either doesn't exist.
Fill readyGradient(int style, int variant, const GradientStops &colors);
/// Empty when there is no such preset.
GradientStops presetStops(int preset);
/// From the fill's colour to its own shade (degree 0: black) or tint (1: white).
GradientStops oneColorStops(const Fill &fill, double degree);
GradientStops twoColorStops(const Fill &fill);

// The other way round.
int computeGradientStyle(const Fill &fill); ///< -2 when it is none of the styles
int gradientVariantOf(const Fill &fill); ///< 0 when it is no gradient
int presetOf(const Fill &gradient); ///< -1 when it is none
/// False unless the stops are a colour and its own shade or tint.
bool degreeOfStops(const GradientStops &stops, double *degree);

/// Shows nothing, but keeps what the fill was.
Fill hiddenFill(const Fill &shown);
/// What a hidden fill was, or the other one when nobody knows. A fill that shows stays as it is.
Fill revealedFill(const Fill &fill, const Fill &otherwise = {});
/// A fill of another kind that goes on with the colours of the one that shows; the same one if it is of that kind.
Fill converted(const Fill &shown, FillType type);

/// The average of what a picture shows; black when it is clear everywhere.
QRgb samplePictureFillColor(const zpt::VariantImage &image);
/// The colour that people see as that of the fill: a gradient's first, of a picture the average.
Color foreColor(const Fill &fill);
/// Of a pattern, or where a gradient ends or turns back.
Color backColor(const Fill &fill);
/// Two colours stay two: a gradient that runs there and back ends as it begins.
void setForeStop(GradientStops &stops, const Color &color);
void setBackStop(GradientStops &stops, const Color &color);

}
