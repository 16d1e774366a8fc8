#pragma once
// The picture that a shape shows, and its colours: all of them, its light, and the one that is clear.
#include "core/drawing/effect.h"

namespace drawing {

class AbstractShape;
class Fill;

/// The shape shows a picture: as one, or as its fill.
bool hasPicture(const AbstractShape *shape);
/// Null when it shows none.
Fill pictureOf(const AbstractShape *shape);
void setPictureOf(AbstractShape *shape, const Fill &picture);

/// Commands and scripts use the same numbers.
enum class PictureColors : int { Other = -2, Automatic = 1, Grayscale, BlackAndWhite, Watermark };
PictureColors pictureColors(const Effects &effects);
void setPictureColors(Effects &effects, PictureColors colors);

/// Brightness and contrast, from -1 to 1; 0 without any.
LuminanceEffect lightOf(const Effects &effects);
void setLight(Effects &effects, const LuminanceEffect &light);
/// Where the picture has this colour, what lies behind it is seen.
void setClearColor(Effects &effects, const Color &color);

}
