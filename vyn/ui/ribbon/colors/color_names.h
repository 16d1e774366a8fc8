#pragma once
#include <QColor>

/// What people call a colour; empty for colours without a name, and for see-through ones.
QString colorName(QRgb color);
