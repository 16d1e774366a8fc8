/*
 * Translates between kinds of slide size and their lengths by one table, read in both directions.
 */
#include "vyn/model/slides/slide_sizes.h"

/// Twips.
static constexpr struct {
    int kind, width, height;
} kSizes[] = { { OnScreenSize, 14400, 10800 }, { 2, 14400, 10800 }, { 8, 19180, 14385 }, { 9, 20160, 15120 },
    { 3, 15600, 10800 }, { 10, 17050, 12787 }, { 11, 11290, 8467 }, { 4, 16200, 10800 }, { 5, 14400, 10800 },
    { 6, 11520, 1440 }, { WideScreen16To9, 14400, 8100 }, { WideScreen16To10, 14400, 9000 }, { Widescreen, 19200, 10800 },
    { TallWidescreen, 8280, 14720 }, { 15, 14400, 8100 }, { 16, 14400, 9000 } };

QSizeF sizeOfKind(int kind)
{
    // A kind that isn't listed, such as CustomSize, gives an invalid size, which counts as empty.
    for (const auto &known : kSizes) {
        if (known.kind == kind)
            return { qreal(known.width), qreal(known.height) };
    }
    return {};
}

SlideSizeKind kindOfSize(const QSizeF &size)
{
    // The first match wins, so the order of the table matters: 14400 x 10800 stands there three
    // times and gives OnScreenSize.
    for (const auto &known : kSizes) {
        if (size == QSizeF(known.width, known.height))
            return SlideSizeKind(known.kind);
    }
    return CustomSize;
}
