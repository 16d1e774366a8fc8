/*
 * Draws upright walls in perspective by following one line of sight for each column of the screen,
 * or each row when the walls lie. The nearest wall on that line gives a slice: which line of the
 * picture to read, how fast to step along it and how bright it is. Two loops then copy the slices
 * in fixed point, one for columns and one for rows, into an image that each thread keeps for the
 * next frame.
 */
#include "vyn/show/player/transition_walls.h"

#include <cmath>

namespace transition {

namespace {

/// From the eye to the screen.
constexpr double Distance = 1.6;
constexpr int Fraction = 16; ///< bits

/// What one column of the screen shows, or one row where walls lie.
struct Slice {
    const QImage *picture = nullptr;
    int place = 0; ///< column or row of the picture
    // Fixed point with 16 bits of fraction: 65536 is one to one, 131072 shows the picture at half
    // size.
    int step = 0; ///< pixels of the picture for each on the screen, along the slice
    uint32_t light = 0; ///< of 256
};

Slice nearest(const std::vector<Wall> &walls, double x, int size, const QSize &screen)
{
    Slice found;
    double depth = 1e9;
    for (const Wall &wall : walls) {
        // A point at depth z is seen at x when it lies at 0.5 + (x - 0.5) * (1 + z / Distance).
        const double slope = (x - 0.5) / Distance;
        // How far each end of the wall lies beside the line of sight. Opposite signs mean that the
        // line crosses the wall: with -0.25 and 0.75 it does so after a quarter of its length.
        // Equal values mean a parallel wall and would divide by zero.
        const double begin = wall.x0 - 0.5 - (x - 0.5) - slope * wall.z0;
        const double end = wall.x1 - 0.5 - (x - 0.5) - slope * wall.z1;
        const double part = begin == end ? -1 : begin / (begin - end);
        if (part < 0 || part > 1)
            continue;
        const double z = wall.z0 + part * (wall.z1 - wall.z0);
        // At equal depth the earlier wall in the list wins. Close to the eye, at -1.6, the
        // magnification would grow without bound, so walls there are left out.
        if (z >= depth || z <= -Distance * 0.95)
            continue;
        depth = z;
        const double place = wall.from + part * (wall.to - wall.from);
        // The painting loops use the measures of the screen for the picture too, so one of another
        // size is shown as black.
        found.picture = wall.picture && wall.picture->size() == screen ? wall.picture : nullptr;
        found.place = qBound(0, int(place * size), size - 1);
        found.step = int((1 + z / Distance) * (1 << Fraction));
        // 256 is full light, which the shift by 8 in lit() leaves unchanged.
        found.light = uint32_t(qBound(0.0, wall.light0 + part * (wall.light1 - wall.light0), 1.0) * 256);
    }
    return found;
}

inline uint32_t lit(uint32_t pixel, uint32_t light)
{
    // Red and blue are multiplied together: 0xFF * 256 is 0xFF00, so blue never runs into the bits
    // of red.
    return 0xFF000000 | ((((pixel & 0xFF00FF) * light) >> 8) & 0xFF00FF) | ((((pixel & 0xFF00) * light) >> 8) & 0xFF00);
}

void paintColumns(QImage &out, const std::vector<Slice> &slices)
{
    struct Column {
        const uint32_t *pixels;
        int place, step;
        uint32_t light;
    };
    // Bundles of columns keep what they read and write in the nearest cache.
    constexpr int Bundle = 64;
    const int width = out.width(), height = out.height(), stride = out.bytesPerLine() / 4;
    auto *pixels = reinterpret_cast<uint32_t *>(out.bits());
    for (int first = 0; first < width; first += Bundle) {
        const int count = qMin(Bundle, width - first);
        Column columns[Bundle];
        for (int i = 0; i < count; ++i) {
            const Slice &slice = slices[size_t(first + i)];
            // The middle of the screen shows the middle of the picture. With height 90 and a step
            // of two, reading starts at -45, so the picture fills rows 23 to 67. The product is
            // made in 64 bits because it may outgrow an int.
            columns[i] = { nullptr, (height << (Fraction - 1)) - int(int64_t(slice.step) * height / 2), slice.step, slice.light };
            if (slice.picture)
                columns[i].pixels = reinterpret_cast<const uint32_t *>(slice.picture->constBits()) + slice.place;
        }
        uint32_t *row = pixels + first;
        for (int y = 0; y < height; ++y, row += stride) {
            for (int i = 0; i < count; ++i) {
                Column &column = columns[i];
                const int from = column.place >> Fraction;
                column.place += column.step;
                // A negative row becomes a huge unsigned number, so one comparison catches both
                // ends.
                row[i] = column.pixels && unsigned(from) < unsigned(height) ? lit(column.pixels[from * stride], column.light)
                                                                            : 0xFF000000;
            }
        }
    }
}

void paintRows(QImage &out, const std::vector<Slice> &slices)
{
    const int width = out.width();
    for (int y = 0; y < out.height(); ++y) {
        const Slice &slice = slices[size_t(y)];
        auto *row = reinterpret_cast<uint32_t *>(out.scanLine(y));
        const auto *pixels
            = slice.picture ? reinterpret_cast<const uint32_t *>(slice.picture->constScanLine(slice.place)) : nullptr;
        int place = (width << (Fraction - 1)) - int(int64_t(slice.step) * width / 2);
        for (int x = 0; x < width; ++x, place += slice.step) {
            const int from = place >> Fraction;
            row[x] = pixels && unsigned(from) < unsigned(width) ? lit(pixels[from], slice.light) : 0xFF000000;
        }
    }
}

}

double seenAt(double x, double z)
{
    // The reverse of the formula in nearest(): x = 1 at depth 1.6 is seen at 0.75.
    return 0.5 + (x - 0.5) / (1 + z / Distance);
}

void paintWalls(const Moment &m, int orientation, const std::vector<Wall> &walls)
{
    const QImage &model = m.frame.to.isNull() ? m.frame.from : m.frame.to;
    if (model.isNull()) {
        m.draw({});
        return;
    }
    // Kept between frames: fresh memory costs as much as the picture.
    static thread_local QImage screen;
    if (screen.size() != model.size())
        screen = QImage(model.size(), QImage::Format_RGB32);
    // Set each time, since the kept image may last have served another ratio.
    screen.setDevicePixelRatio(model.devicePixelRatioF());
    const int size = orientation == Vertical ? screen.width() : screen.height();
    std::vector<Slice> slices;
    // Looks through the middle of each pixel.
    for (int i = 0; i < size; ++i)
        slices.push_back(nearest(walls, (i + 0.5) / size, size, screen.size()));
    orientation == Vertical ? paintColumns(screen, slices) : paintRows(screen, slices);
    m.draw(screen);
}

}
