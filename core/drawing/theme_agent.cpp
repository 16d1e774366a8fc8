#include "core/drawing/theme_agent.h"

#include "core/drawing/theme.h"

#include <algorithm>

namespace drawing {

SchemeColorMapping::SchemeColorMapping()
{
    for (int i = 0; i < Color::SchemeColorCount; ++i)
        m_target[i] = static_cast<signed char>(i);
    m_target[Color::Background1] = Color::Light1;
    m_target[Color::Text1] = Color::Dark1;
    m_target[Color::Background2] = Color::Light2;
    m_target[Color::Text2] = Color::Dark2;
}

const SchemeColorMapping &SchemeColorMapping::defaultMapping()
{
    static const SchemeColorMapping mapping;
    return mapping;
}

static bool isScheme(int color)
{
    return color >= 0 && color < Color::SchemeColorCount;
}

Color::SchemeColor SchemeColorMapping::mapColor(Color::SchemeColor source) const
{
    return isScheme(source) ? Color::SchemeColor(m_target[source]) : source;
}

void SchemeColorMapping::setMapping(Color::SchemeColor source, Color::SchemeColor target)
{
    if (isScheme(source) && isScheme(target))
        m_target[source] = static_cast<signed char>(target);
}

bool operator==(const SchemeColorMapping &a, const SchemeColorMapping &b)
{
    return std::equal(std::begin(a.m_target), std::end(a.m_target), std::begin(b.m_target));
}

SchemeColorInterpreter SchemeColorInterpreter::withPhColor(const Color &color) const
{
    SchemeColorInterpreter copy = *this;
    copy.m_placeholder = color;
    return copy;
}

Color SchemeColorInterpreter::interpretScheme(Color::SchemeColor color) const
{
    if (color == Color::PlaceholderColor)
        return m_placeholder;
    if (!m_scheme)
        return {};
    return m_scheme->getColor((m_mapping ? *m_mapping : SchemeColorMapping::defaultMapping()).mapColor(color));
}

}
