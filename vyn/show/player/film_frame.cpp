/*
 * Puts pictures of a film into a part whose look is known for a black film and for a white one.
 * Comparing the two tells the constructor whether the film shows alone in one upright rectangle,
 * kept in m_area, or mixed with other things, for which m_share keeps a weight per colour byte.
 * paint() draws straight onto a painter, but only in the first case; with() handles both and
 * returns a new picture of the part. Both take from a picture no more than seenOf() allows.
 */
#include "vyn/show/player/film_frame.h"

#include "vyn/show/player/slide_parts.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

constexpr QRgb Black = 0xFF000000, White = 0xFFFFFFFF;

/// The rectangle in which the film is all that shows; null when there is more to see.
static QRect areaOfFilmAlone(const QImage &black, const QImage &white)
{
    // Pixels are read as 32 bits each, so 0 means fully transparent.
    const auto isClear = [](QRgb pixel) { return pixel == 0; };
    QRect area;
    for (int y = 0; y < black.height(); ++y) {
        const auto *dark = reinterpret_cast<const QRgb *>(black.constScanLine(y)), *end = dark + black.width();
        const auto *bright = reinterpret_cast<const QRgb *>(white.constScanLine(y));
        const int left = int(std::find_if_not(dark, end, isClear) - dark);
        int right = left;
        while (right < black.width() && dark[right] == Black && bright[right] == White)
            ++right;
        // One run per row at most: after the film only clear pixels may follow, so a line beside
        // it or a soft edge gives null.
        if (std::find_if_not(dark + right, end, isClear) != end)
            return {};
        const QRect row(left, y, right - left, 1);
        if (row.isEmpty())
            continue;
        // bottom() is the last row inside, hence + 1. A gap between rows, or one that is shorter,
        // as at rounded corners, rules a rectangle out.
        if (!area.isNull() && (row.left() != area.left() || row.right() != area.right() || y != area.bottom() + 1))
            return {};
        area |= row;
    }
    return area;
}

/// What the film gives to each colour of each pixel.
static QImage shareOfFilm(const QImage &black, const QImage &white)
{
    QImage share(black.size(), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < black.height(); ++y) {
        const uchar *dark = black.constScanLine(y), *bright = white.constScanLine(y);
        // A byte of 40 over black and 200 over white gives 160; an opaque line above the film is
        // the same in both and gives 0. So does equal alpha, which with() then leaves alone.
        std::transform(bright, bright + black.width() * sizeof(QRgb), dark, share.scanLine(y), [](uchar more, uchar less) { return uchar(std::max(0, more - less)); });
    }
    return share;
}

// m_seen leads from the shape back into the film's unit square: a centred film twice as wide as
// its shape is seen from 0.25 to 0.75.
FilmFrame::FilmFrame(const Shape &shape)
    : m_black(shape.black)
    , m_film(shape.film)
    , m_seen((shape.place * shape.film.inverted()).mapRect(QRectF(0, 0, 1, 1)) & QRectF(0, 0, 1, 1))
    , m_isGrey(shape.isGrey)
    , m_keepsProportions(shape.keepsProportions)
{
    // paint() maps one rectangle to another, which can neither turn nor mirror.
    const bool isUpright = m_film.type() <= QTransform::TxScale && m_film.m11() > 0 && m_film.m22() > 0;
    if (isUpright && !m_isGrey && !m_keepsProportions)
        m_area = areaOfFilmAlone(shape.black, shape.white);
    if (m_area.isNull())
        m_share = shareOfFilm(shape.black, shape.white);
}

QRectF FilmFrame::seenOf(const QImage &picture) const
{
    return QTransform::fromScale(picture.width(), picture.height()).mapRect(m_seen);
}

bool FilmFrame::paint(QPainter *painter, const QImage &picture) const
{
    if (m_area.isNull())
        return false;
    // Pictures that have just the right size are copied as they are.
    constexpr double Whole = 0.01;
    const auto rounded = [](double value) { return std::abs(value - std::round(value)) < Whole ? std::round(value) : value; };
    // From pixels of the part back to the unit square, then on to pixels of the picture.
    const QRectF part = (m_film.inverted() * QTransform::fromScale(picture.width(), picture.height())).mapRect(QRectF(m_area)) & seenOf(picture);
    const QPointF from(rounded(part.left()), rounded(part.top())), to(rounded(part.right()), rounded(part.bottom()));
    // The hint stays set on the caller's painter.
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(QRectF(m_area), picture, QRectF(from, to));
    return true;
}

QImage FilmFrame::with(const QImage &picture) const
{
    QImage image = m_black;
    if (!m_area.isNull()) {
        QPainter painter(&image);
        paint(&painter, picture);
        return image;
    }
    QImage film(m_black.size(), QImage::Format_RGB32);
    film.fill(Black);
    QPainter painter(&film);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setTransform(m_film);
    // Lengths of the mapped sides, which hold for a turned film, too.
    const QSizeF pixels(m_film.map(QLineF(0, 0, 1, 0)).length(), m_film.map(QLineF(0, 0, 0, 1)).length());
    const QRectF part = seenOf(picture);
    const QSize place(qRound(m_seen.width() * pixels.width()), qRound(m_seen.height() * pixels.height()));
    QSize fitting = place;
    QRectF seen = m_seen;
    if (m_keepsProportions && FitCloudResVideoRenderSize(part.size().toSize(), &fitting)) {
        seen.setSize({ fitting.width() / pixels.width(), fitting.height() / pixels.height() });
        seen.moveCenter(m_seen.center());
    }
    // The pixels that it only touches at its edge get its colour, too.
    if (fitting == place)
        seen.adjust(-1 / pixels.width(), -1 / pixels.height(), 1 / pixels.width(), 1 / pixels.height());
    painter.drawImage(seen, m_isGrey ? picture.convertToFormat(QImage::Format_Grayscale8) : picture, part);
    painter.end();

    const size_t count = size_t(image.width()) * sizeof(QRgb); // asked each time, it would keep the compiler from doing many at once
    // Adds the weighted film to the part over black: colour 200 with share 128 adds 100. No byte
    // can overflow, as black plus share is at most the larger of the black and white bytes.
    for (int y = 0; y < image.height(); ++y) {
        const uchar *color = film.constScanLine(y), *share = m_share.constScanLine(y);
        uchar *pixels = image.scanLine(y);
        constexpr uint Most = 255;
        for (size_t i = 0; i < count; ++i)
            pixels[i] = uchar(pixels[i] + (color[i] * share[i] + Most / 2) / Most);
    }
    return image;
}
