/*
 * Keeps the width, range, visibility and position of the thumbnail column and announces changes to
 * listeners. Each value is stored before announce() runs, so a listener that asks back gets the
 * new one.
 */
#include "vyn/application/windows/views/thumbnail_window.h"

void KVThumbnailWindow::announce(int code)
{
    zavNotify notify(code, this);
    FireCoreNotify(&notify);
}

void KVThumbnailWindow::SetWidth(int width)
{
    // Setting the same width again is silent, so a listener that writes the width back starts no
    // endless round.
    if (std::exchange(m_width, width) != width)
        announce(NotifyThumbnailWidth);
}

void KVThumbnailWindow::SetVisible(int visible)
{
    m_visible = visible;
    announce(NotifyThumbnailVisible);
}

void KVThumbnailWindow::GetWidthRange(int *lowest, int *highest)
{
    if (lowest)
        *lowest = m_lowest;
    if (highest)
        *highest = m_highest;
}

void KVThumbnailWindow::SetWidthRange(int lowest, int highest)
{
    if (lowest == m_lowest && highest == m_highest)
        return;
    m_lowest = lowest;
    m_highest = highest;
    announce(NotifyThumbnailRange);
}

void KVThumbnailWindow::SetPosition(int position)
{
    if (std::exchange(m_position, position) != position)
        announce(NotifyThumbnailPosition);
}
