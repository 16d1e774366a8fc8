/*
 * Looks up colours, fonts, formats and the colour mapping in the chart's own theme first, then on
 * its page, and gives null when neither has them. The choice is made anew at each call, so a page
 * set later counts at once. The own styles are read without a check and must not be null.
 */
#include "core/chart/chart_theme.h"

#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

using namespace drawing;

namespace chart {

const ThemeColorScheme *ChartTheme::colorScheme()
{
    return m_own->colorScheme() ? m_own->colorScheme() : m_page ? m_page->colorScheme() : nullptr;
}

const ThemeFontScheme *ChartTheme::fontScheme()
{
    return m_own->fontScheme() ? m_own->fontScheme() : m_page ? m_page->fontScheme() : nullptr;
}

const ThemeFormatScheme *ChartTheme::formatScheme()
{
    return m_own->formatScheme() ? m_own->formatScheme() : m_page ? m_page->formatScheme() : nullptr;
}

const SchemeColorMapping *ChartTheme::schemeColorMapping()
{
    // Points into this object, so it must not outlive the theme.
    return m_mapping ? &*m_mapping : m_page ? m_page->schemeColorMapping() : nullptr;
}

Fill ChartTheme::fillAt(int index)
{
    const ThemeFormatScheme *formats = formatScheme();
    // An own format scheme hides the page's as a whole, whatever the index.
    return formats ? formats->fillAt(index) : Fill();
}

Outline ChartTheme::lineAt(int index)
{
    const ThemeFormatScheme *formats = formatScheme();
    return formats ? formats->lineAt(index) : Outline();
}

EffectList ChartTheme::effectAt(int index)
{
    const ThemeFormatScheme *formats = formatScheme();
    return formats ? formats->effectAt(index) : EffectList();
}

Shape3D ChartTheme::shape3dAt(int index)
{
    const ThemeFormatScheme *formats = formatScheme();
    return formats ? formats->shape3dAt(index) : Shape3D();
}

Scene3D ChartTheme::scene3dAt(int index)
{
    const ThemeFormatScheme *formats = formatScheme();
    return formats ? formats->scene3dAt(index) : Scene3D();
}

}
