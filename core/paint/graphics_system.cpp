/*
 * Hands out the one graphics system, built at the first call, and readies the transparent image
 * that a view draws on.
 */
#include "core/paint/graphics_system.h"

#include <QPainter>
#include <QPixmap>

#include <cmath>

namespace zpt {

namespace {

constexpr qint64 MaxBitmapBytes = qint64(1) << 30;
constexpr float FineDots = 5; // pixels between dots that read as a line

}

void GraphicsSystem::setGlyphMatchOption(int, bool) { }

GraphicsSystem *chooseSystem(int)
{
    static GraphicsSystem system;
    return &system;
}

void GraphicsContext::reset(const QSize &size)
{
    if (m_image.size() != size)
        m_image = QImage(size, QImage::Format_ARGB32_Premultiplied);
    else if (m_empty)
        return;
    // A new QImage has undefined pixels, so it needs this too.
    m_image.fill(0);
    m_empty = true;
}

}
