#pragma once
#include <QSizeF>

/// What the presentation keeps of a size beside its lengths.
enum SlideSizeKind : int { OnScreenSize = 1, CustomSize = 7, WideScreen16To9 = 17, WideScreen16To10, Widescreen = 101, TallWidescreen };

/// Twips; empty when the kind says none.
QSizeF sizeOfKind(int kind);
/// For files that don't tell: the kind that people choose most among those of that size.
SlideSizeKind kindOfSize(const QSizeF &size);
