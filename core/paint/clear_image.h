#pragma once
#include <QImage>

#include <algorithm>

namespace zpt {

/// For pictures whose size a file decides: never longer than this many pixels, in the proportions that were wanted.
inline QSize sizeWithin(const QSizeF &wanted, double longest = 4096)
{
    const double side = std::max(wanted.width(), wanted.height());
    if (!(side > 0))
        return { 1, 1 };
    return (wanted * std::min(1.0, longest / side)).toSize().expandedTo({ 1, 1 });
}

/// Nothing is painted on it yet.
inline QImage clearImage(const QSizeF &wanted, double longest = 4096)
{
    QImage image(sizeWithin(wanted, longest), QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    return image;
}

/// Painted at an angle, wider ones end the program in the toolkit.
inline QImage paintable(const QImage &image)
{
    constexpr int Widest = 32767;
    return image.width() > Widest ? image.scaled(Widest, image.height(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : image;
}

}
