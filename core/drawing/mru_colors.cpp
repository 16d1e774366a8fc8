/*
 * A colour added again moves to the front; past Limit the oldest one goes.
 */
#include "core/drawing/mru_colors.h"

#include <algorithm>

namespace drawing {

void KMruColors::add(uint32_t argb)
{
    m_colors.erase(std::remove(m_colors.begin(), m_colors.end(), argb), m_colors.end());
    m_colors.insert(m_colors.begin(), argb);
    if (count() > Limit)
        m_colors.pop_back();
}

}
