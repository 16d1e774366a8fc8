#pragma once
// How colours and styles of a theme reach the shapes of one page.
#include "core/drawing/color.h"

#include <memory>

struct ITheme;

namespace drawing {

class EffectList;
class Fill;
class Outline;
class Scene3D;
class Shape3D;
class ThemeBaseStyles;
class ThemeColorScheme;
class ThemeDefObject;
class ThemeFontScheme;
class ThemeFormatScheme;
class ThemeHyperlinkScheme;

/// Which theme colour each scheme colour means on a page: background 1 is light 1 on most, dark 1 on others.
class SchemeColorMapping {
public:
    /// The default mapping.
    SchemeColorMapping();
    static const SchemeColorMapping &defaultMapping();

    Color::SchemeColor mapColor(Color::SchemeColor source) const;
    void setMapping(Color::SchemeColor source, Color::SchemeColor target);

    friend bool operator==(const SchemeColorMapping &a, const SchemeColorMapping &b);
    friend bool operator!=(const SchemeColorMapping &a, const SchemeColorMapping &b) { return !(a == b); }

private:
    signed char m_target[Color::SchemeColorCount];
};

/// Resolves scheme colours for one page. A cheap value; scheme and mapping must outlive it.
class SchemeColorInterpreter : public Color::InterpretingDelegation {
public:
    /// Knows no theme: scheme colours are empty.
    SchemeColorInterpreter() = default;
    SchemeColorInterpreter(const ThemeColorScheme *scheme, const SchemeColorMapping *mapping)
        : m_scheme(scheme)
        , m_mapping(mapping)
    {
    }

    /// A copy for which the placeholder colour is the given one.
    SchemeColorInterpreter withPhColor(const Color &color) const;
    const Color &phColor() const { return m_placeholder; }
    /// The placeholder colour may be a scheme colour in turn.
    Color interpretScheme(Color::SchemeColor color) const override;
    QColor toRgb(const Color &color) const { return color.toRgb(*this); }

private:
    const ThemeColorScheme *m_scheme = nullptr;
    const SchemeColorMapping *m_mapping = nullptr;
    Color m_placeholder;
};

/// The theme as one page sees it, with the page's own overrides. Styles count from 1.
class IThemeAgent {
public:
    virtual Fill fillAt(int index) = 0; ///< from 1001 the fills of backgrounds
    virtual Outline lineAt(int index) = 0;
    virtual EffectList effectAt(int index) = 0;
    virtual Shape3D shape3dAt(int index) = 0;
    virtual Scene3D scene3dAt(int index) = 0;
    virtual SchemeColorInterpreter colorInterpreter() = 0;
    // Null when there is none; owned by the theme or page.
    virtual const ThemeColorScheme *colorScheme() = 0;
    virtual const ThemeFontScheme *fontScheme() = 0;
    virtual const ThemeFormatScheme *formatScheme() = 0;
    /// Default look of new shapes: 0 shapes, 1 lines, 2 text boxes. Null when the theme has none.
    virtual const ThemeDefObject *getThemePart(int which) = 0;
    virtual void setThemePart(int which, const ThemeDefObject *part) = 0;
    // These take the scheme over.
    virtual void setColorScheme(ThemeColorScheme *scheme) = 0;
    virtual void setFontScheme(ThemeFontScheme *scheme) = 0;
    virtual void setFormatScheme(ThemeFormatScheme *scheme) = 0;
    virtual void applyTheme(ITheme *theme, int flags) = 0;
    virtual const ThemeBaseStyles *themeElements() = 0;
    virtual const SchemeColorMapping *schemeColorMapping() = 0;
    virtual void setHyperlinkScheme(ThemeHyperlinkScheme *scheme) = 0;
    virtual const ThemeHyperlinkScheme *hyperlinkScheme() = 0;
    virtual int queryReservedAgent() { return 0; } ///< for add-ons
    virtual ~IThemeAgent() = default;
};

}
