#pragma once
// The theme that a chart brought along from another document: it keeps the colours and fonts that it had there.
#include "core/drawing/theme.h"

#include <optional>

namespace chart {

/// What the chart's own theme leaves out is as on its page.
class ChartTheme final : public drawing::IThemeAgent {
public:
    /// mapping: none for that of the page.
    ChartTheme(std::unique_ptr<drawing::ThemeBaseStyles> styles, std::optional<drawing::SchemeColorMapping> mapping)
        : m_own(std::move(styles))
        , m_mapping(std::move(mapping))
    {
    }
    /// Null for a chart without a page.
    void setPage(drawing::IThemeAgent *page) { m_page = page; }
    const std::optional<drawing::SchemeColorMapping> &ownMapping() const { return m_mapping; }

    drawing::Fill fillAt(int index) override;
    drawing::Outline lineAt(int index) override;
    drawing::EffectList effectAt(int index) override;
    drawing::Shape3D shape3dAt(int index) override;
    drawing::Scene3D scene3dAt(int index) override;
    drawing::SchemeColorInterpreter colorInterpreter() override { return { colorScheme(), schemeColorMapping() }; }
    const drawing::ThemeColorScheme *colorScheme() override;
    const drawing::ThemeFontScheme *fontScheme() override;
    const drawing::ThemeFormatScheme *formatScheme() override;
    const drawing::SchemeColorMapping *schemeColorMapping() override;
    const drawing::ThemeHyperlinkScheme *hyperlinkScheme() override { return m_page ? m_page->hyperlinkScheme() : nullptr; }
    const drawing::ThemeBaseStyles *themeElements() override { return m_own.get(); }
    const drawing::ThemeDefObject *getThemePart(int which) override { return m_page ? m_page->getThemePart(which) : nullptr; }

    // Nobody edits a chart's theme.
    void setThemePart(int, const drawing::ThemeDefObject *) override { }
    void setColorScheme(drawing::ThemeColorScheme *scheme) override { delete scheme; }
    void setFontScheme(drawing::ThemeFontScheme *scheme) override { delete scheme; }
    void setFormatScheme(drawing::ThemeFormatScheme *scheme) override { delete scheme; }
    void setHyperlinkScheme(drawing::ThemeHyperlinkScheme *scheme) override { delete scheme; }
    void applyTheme(ITheme *, int) override { }

private:
    const std::unique_ptr<drawing::ThemeBaseStyles> m_own;
    const std::optional<drawing::SchemeColorMapping> m_mapping;
    drawing::IThemeAgent *m_page = nullptr;
};

}
