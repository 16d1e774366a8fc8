#pragma once
#include <QColor>

namespace drawing {

/// Letters hold this against what is behind them, so that everybody can read them.
constexpr double ReadableContrast = 4.5;

/// From 1 for equal colours to 21 for black on white, whatever their alpha.
double contrast(const QColor &a, const QColor &b);
/// Black and white, too.
bool isGrey(const QColor &color);
/// Words that somebody blackened, or covered in their own colour, so that nobody reads them.
bool isCovered(const QColor &ink, const QColor &highlight);
/// The colour, as much lighter or darker as it needs to be read on both of these.
QColor readableOn(const QColor &ink, const QColor &first, const QColor &second);

}
