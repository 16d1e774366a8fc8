#pragma once
// What moves the lines of a built-in shape, as old files measure it and as it is today.
#include "core/base/file_units.h"
#include "core/drawing/shape_types.h"

#include <QSizeF>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

namespace drawing {

constexpr double kSpace = 21600; ///< shapes are drawn in a square of that size and stretched

/// How an adjustment is measured today; what it was is a place in the square.
enum class Measure {
    Share, ///< of the square
    OfWidth, ///< a part of the width, told in shorter sides
    OfHeight,
    FromRight,
    FromBottom,
    FromCenter, ///< outwards, from the middle of the square
    ToCenter,
    Angle,
    Thickness, ///< what two equal margins leave
    // Only read:
    Rest, ///< of the square, from its far side
    ThicknessAcross, ///< as Thickness and ToCenter, told in shorter sides
    ThicknessDown,
    ToCenterAcross,
    ToCenterDown,
    OtherAngle, ///< that of the end on the other side
    Smile, ///< how far the corners of a mouth are above its middle
    Ignored
};

struct Adjustment {
    int from; ///< which one it was, from 0 on
    double usual; ///< its value where the file has none
    Measure measure;
};

/// When old files can tell how the form is today; else they have its outline.
enum class Told { Always, WhenSquare, Never };

struct AdjustedShape {
    std::vector<int> types; // of its own: the braces of the table are gone when it is read
    std::vector<Adjustment> adjustments;
    Told told = Told::Always;
};

/// Those of all other shapes are shares of the square. Null for them.
inline const AdjustedShape *adjustedShape(int type)
{
    using M = Measure;
    static const std::vector<AdjustedShape> all = {
        { { 7, 9 }, { { 0, 5400, M::OfWidth } } },
        { { OldTrapezoid }, { { 0, 5400, M::OfWidth } }, Told::Never },
        { { 13, 93, 94 }, { { 1, 5400, M::Thickness }, { 0, 16200, M::FromRight } } },
        { { 66 }, { { 1, 5400, M::Thickness }, { 0, 5400, M::OfWidth } } },
        { { 67 }, { { 1, 5400, M::Thickness }, { 0, 16200, M::FromBottom } } },
        { { 68 }, { { 1, 5400, M::Thickness }, { 0, 5400, M::OfHeight } } },
        { { 69 }, { { 1, 5400, M::Thickness }, { 0, 4320, M::OfWidth } } },
        { { 70 }, { { 0, 5400, M::Thickness }, { 1, 4320, M::OfHeight } } },
        { { 15, 55 }, { { 0, 16200, M::FromRight } } },
        { { 17, 61, 62, 63, 106 }, { { 0, 1350, M::FromCenter }, { 1, 25920, M::FromCenter } } },
        { { 22 }, { { 0, 5400, M::OfHeight } } },
        { { 65 }, { { 0, 18900, M::FromRight } } },
        { { 87, 88 }, { { 0, 1800, M::OfHeight }, { 1, 10800, M::Share } } },
        { { 85, 86 }, { { 0, 1800, M::OfHeight } } },
        { { 58, 59, 60, 92, 187, 18 }, { { 0, 2700, M::ToCenter } } },
        { { 19 }, { { 0, -5898240, M::Angle }, { 1, 0, M::Angle } }, Told::Never },
        { { 23 }, { { 0, 5400, M::Share } }, Told::WhenSquare },
        { { 57 }, { { 0, 2700, M::Share } }, Told::WhenSquare },
        { { 41, 44, 47, 50, 178, 179, 180, 181 },
            { { 3, 4050, M::Share }, { 2, -1800, M::Share }, { 1, 24300, M::Share }, { 0, -8280, M::Share } } },
        { { 42, 45, 48, 51 },
            { { 5, 4050, M::Share }, { 4, -1800, M::Share }, { 3, 4050, M::Share }, { 2, -3600, M::Share },
                { 1, 24300, M::Share }, { 0, -10080, M::Share } } },
        { { 43, 46, 49, 52 },
            { { 7, 4050, M::Share }, { 6, 23400, M::Share }, { 5, 4050, M::Share }, { 4, 25200, M::Share }, { 3, 21600, M::Share },
                { 2, 25200, M::Share }, { 1, 24400, M::Share }, { 0, 23400, M::Share } } },
        // Arrows with boxes, alone and in pairs.
        { { 77 }, { { 3, 8100, M::ThicknessDown }, { 1, 5400, M::ToCenterDown }, { 2, 3600, M::OfWidth }, { 0, 7200, M::Rest } }, Told::Never },
        { { 78 }, { { 3, 8100, M::ThicknessDown }, { 1, 5400, M::ToCenterDown }, { 2, 18000, M::FromRight }, { 0, 14400, M::Share } }, Told::Never },
        { { 79 }, { { 3, 8100, M::ThicknessAcross }, { 1, 5400, M::ToCenterAcross }, { 2, 3600, M::OfHeight }, { 0, 7200, M::Rest } }, Told::Never },
        { { 80 }, { { 3, 8100, M::ThicknessAcross }, { 1, 5400, M::ToCenterAcross }, { 2, 18000, M::FromBottom }, { 0, 14400, M::Share } }, Told::Never },
        { { 81 }, { { 3, 8100, M::ThicknessDown }, { 1, 5400, M::ToCenterDown }, { 2, 2700, M::OfWidth }, { 0, 5400, M::Thickness } }, Told::Never },
        { { 82 }, { { 3, 8100, M::ThicknessAcross }, { 1, 5400, M::ToCenterAcross }, { 2, 2700, M::OfHeight }, { 0, 5400, M::Thickness } }, Told::Never },
        { { 83 }, { { 3, 9450, M::Thickness }, { 1, 8100, M::ToCenter }, { 2, 2700, M::Share }, { 0, 5400, M::Thickness } }, Told::Never },
        { { 76 }, { { 1, 8640, M::Thickness }, { 0, 6480, M::ToCenter }, { 2, 4320, M::Share } }, Told::Never },
        { { 95 }, { { 0, 11796480, M::Angle }, { 0, 11796480, M::OtherAngle }, { 1, 5400, M::ToCenter } }, Told::Never },
        { { 96 }, { { 0, 17520, M::Smile } }, Told::Never },
        { { 64 }, { { 0, 2809, M::Share }, { 1, 10800, M::FromCenter } }, Told::Never },
        { { 188 }, { { 0, 1404, M::Share }, { 1, 10800, M::FromCenter } }, Told::Never },
        { { 97, 98 }, { { 0, 2700, M::Share } }, Told::Never },
        { { 53 }, { { 1, 2700, M::Share }, { 0, 5400, M::Thickness } }, Told::Never },
        { { 54 }, { { 1, 18900, M::Rest }, { 0, 5400, M::Thickness } }, Told::Never },
        { { 107 }, { { 1, 5400, M::Share }, { 0, 5400, M::Thickness }, { 2, 18900, M::Rest } }, Told::Never },
        { { 108 }, { { 1, 16200, M::Rest }, { 0, 5400, M::Thickness }, { 2, 2700, M::Share } }, Told::Never },
        // Arrows that turn, see turnedArrow. Some programs don't know the first, which has no adjustments.
        { { 129, 89, 90, 91, 99, 100, 101, 102, 103, 104, 105, 182 }, {}, Told::Never },
    };
    const auto isMeant = [type](const AdjustedShape &shape) { return std::find(shape.types.begin(), shape.types.end(), type) != shape.types.end(); };
    const auto found = std::find_if(all.begin(), all.end(), isMeant);
    return found == all.end() ? nullptr : &*found;
}

/// From old files.
inline double converted(Measure measure, double value, const QSizeF &size)
{
    const double share = value / kSpace * 100000;
    const double shorter = qMax(1e-6, qMin(size.width(), size.height()));
    switch (measure) {
    case Measure::OfWidth:
        return share * size.width() / shorter;
    case Measure::OfHeight:
        return share * size.height() / shorter;
    case Measure::FromRight:
        return (100000 - share) * size.width() / shorter;
    case Measure::FromBottom:
        return (100000 - share) * size.height() / shorter;
    case Measure::FromCenter:
        return share - 50000;
    case Measure::ToCenter:
        return 50000 - share;
    case Measure::Thickness:
        return 100000 - 2 * share;
    case Measure::Rest:
        return 100000 - share;
    case Measure::ThicknessAcross:
        return (100000 - 2 * share) * size.width() / shorter;
    case Measure::ThicknessDown:
        return (100000 - 2 * share) * size.height() / shorter;
    case Measure::ToCenterAcross:
        return (50000 - share) * size.width() / shorter;
    case Measure::ToCenterDown:
        return (50000 - share) * size.height() / shorter;
    case Measure::Angle:
    case Measure::OtherAngle: {
        constexpr double Radian = 3.14159265358979323846 / 180;
        const double inSquare = (measure == Measure::Angle ? value / 65536 : 180 - value / 65536) * Radian;
        const double degrees = std::atan2(std::sin(inSquare) * size.height(), std::cos(inSquare) * size.width()) / Radian;
        return (degrees < 0 ? degrees + 360 : degrees) * 60000;
    }
    case Measure::Smile:
        return share - 16515 / kSpace * 100000; // where it is straight
    default:
        return share;
    }
}

/// What an old file states of an adjustment, else the usual value.
using OldAdjustment = std::function<double(int number, double usual)>;

/// Each adjustment of these depends on several of the old ones. Empty for other shapes.
inline std::vector<double> turnedArrow(int type, const OldAdjustment &old, const QSizeF &size)
{
    const auto share = [](double length) { return length / kSpace * 100000; };
    const double shorter = qMax(1e-6, qMin(size.width(), size.height()));
    const double across = size.width() / shorter, down = size.height() / shorter;
    const double both = std::sqrt(across * down); // for what was stretched in both ways
    // From where the head begins and the shaft ends, in arrows whose head reaches the far side.
    const auto head = [&old] { return kSpace - old(0, 12960); };
    const auto shaft = [&old] { return 2 * old(1, 19440) - old(0, 12960) - kSpace; };
    switch (type) {
    case 89:
    case 90: {
        const bool hasTwoHeads = type == 89;
        const double begin = old(0, 9257);
        return { share(2 * old(1, 18514) - begin - kSpace) * both, share((kSpace - begin) / 2) * (hasTwoHeads ? both : across),
            share(old(2, hasTwoHeads ? 6171 : 7200)) * (hasTwoHeads ? both : down) };
    }
    case 91: {
        constexpr double Middle = 6079; // of the head
        const double edge = old(1, 2912);
        return { share(2 * (Middle - edge)) * down, share(Middle) * down, share(kSpace - old(0, 15126)) * across, share(2 * Middle - edge) * both };
    }
    case 99: {
        // Its head used to stand out of the frame.
        constexpr double Beyond = 2700, Fitted = kSpace / (kSpace + 2 * Beyond), Degree = 65536, Round = 360;
        const double inside = old(2, 5400), width = kSpace / 2 - inside, halfHead = width / 2 + Beyond;
        const auto angle = [](double turn) { return std::fmod(turn / Degree + Round, Round) * 60000; };
        const double length = std::atan2(halfHead, kSpace / 2 - width / 2) * 180 / 3.14159265358979323846;
        return { share(width * Fitted), length * 60000, angle(old(1, 0)), angle(old(0, -11796480)), share(halfHead * Fitted) };
    }
    case 101:
        return { share(6110) * both, share(5400), share(5960) * down, share(8550) * both, share(14260) };
    case 102:
        return { share(shaft()) * down, share(head()) * down, share(kSpace - old(2, 14400)) * across };
    case 103:
        return { share(shaft()) * down, share(head()) * down, share(old(2, 7200)) * across };
    case 104:
        return { share(shaft()) * across, share(head()) * across, share(old(2, 7200)) * down };
    case 105:
        return { share(shaft()) * across, share(head()) * across, share(kSpace - old(2, 14400)) * down };
    case 182: {
        const double begin = old(0, 6480), lower = kSpace / (kSpace - begin); // its side heads are as broad as the one above
        const double scale = qMin(across, down * lower);
        return { share(kSpace - 2 * old(1, 8640)) * scale, share(kSpace / 2 - begin) * scale, share(old(2, 6171)) * qMin(down, across / lower) };
    }
    default:
        return {};
    }
}

/// How a built-in shape of an old file is adjusted today. Empty when each adjustment is the same share of the square.
inline std::vector<double> adjustmentsToday(int type, const OldAdjustment &old, const QSizeF &size)
{
    std::vector<double> today = turnedArrow(type, old, size);
    if (const AdjustedShape *shape = today.empty() ? adjustedShape(type) : nullptr) {
        for (const Adjustment &a : shape->adjustments)
            today.push_back(converted(a.measure, old(a.from, a.usual), size));
    }
    return today;
}

/// The way back.
inline double unconverted(Measure measure, double value, const QSizeF &size)
{
    const double shorter = qMin(size.width(), size.height());
    const double ofWidth = value * shorter / qMax(1e-6, size.width()), ofHeight = value * shorter / qMax(1e-6, size.height());
    const auto place = [](double share) { return share / PartsPerWhole * kSpace; };
    switch (measure) {
    case Measure::OfWidth:
        return place(ofWidth);
    case Measure::OfHeight:
        return place(ofHeight);
    case Measure::FromRight:
        return place(PartsPerWhole - ofWidth);
    case Measure::FromBottom:
        return place(PartsPerWhole - ofHeight);
    case Measure::FromCenter:
        return place(value + PartsPerWhole / 2);
    case Measure::ToCenter:
        return place(PartsPerWhole / 2 - value);
    case Measure::Thickness:
        return place((PartsPerWhole - value) / 2);
    case Measure::Angle: {
        const double degrees = value / 60000;
        return (degrees > 180 ? degrees - 360 : degrees) * 65536;
    }
    default:
        return place(value);
    }
}

/// For a file; nothing when it can't have the shape as it is today.
inline std::optional<std::vector<int>> oldAdjustments(int type, const std::vector<double> &today, const QSizeF &size)
{
    const AdjustedShape *known = adjustedShape(type);
    const bool isSquare = std::abs(size.width() - size.height()) < 0.01 * size.width();
    if (known && (known->told == Told::Never || (known->told == Told::WhenSquare && !isSquare) || known->adjustments.size() != today.size()))
        return {};
    std::vector<int> old(today.size());
    for (size_t i = 0; i < today.size(); ++i) {
        const size_t place = known ? size_t(known->adjustments[i].from) : i;
        if (place < old.size())
            old[place] = int(qBound(-2e9, unconverted(known ? known->adjustments[i].measure : Measure::Share, today[i], size), 2e9));
    }
    return old;
}

}
