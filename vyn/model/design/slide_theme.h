#pragma once
#include "core/base/com_object.h"
#include "core/drawing/theme_agent.h"

#include <memory>

struct IMasterBase;
struct ISlideBase;

/// A value that a record owns.
template <class T>
class DataWrapper : public IUnknown {
public:
    HRESULT QueryInterface(const GUID &, void **out) final
    {
        *out = nullptr;
        return E_NOINTERFACE;
    }

    explicit DataWrapper(T *value)
        : m_value(value)
    {
    }
    const T *value() const { return m_value.get(); }

protected:
    ~DataWrapper() = default;

private:
    std::unique_ptr<T> m_value;
};

/// The theme as one slide sees it: the slide's override, else what it follows says, else its master's theme.
class KSlideThemeAgent final : public drawing::IThemeAgent {
public:
    explicit KSlideThemeAgent(ISlideBase *slide)
        : m_slide(slide)
    {
    }

    drawing::Fill fillAt(int index) override;
    drawing::Outline lineAt(int index) override;
    drawing::EffectList effectAt(int index) override;
    drawing::Shape3D shape3dAt(int index) override;
    drawing::Scene3D scene3dAt(int index) override;
    drawing::SchemeColorInterpreter colorInterpreter() override;
    const drawing::ThemeColorScheme *colorScheme() override;
    const drawing::ThemeFontScheme *fontScheme() override;
    const drawing::ThemeFormatScheme *formatScheme() override;
    const drawing::ThemeDefObject *getThemePart(int which) override;
    void setThemePart(int which, const drawing::ThemeDefObject *part) override;
    // These change the master's theme.
    void setColorScheme(drawing::ThemeColorScheme *scheme) override;
    void setFontScheme(drawing::ThemeFontScheme *scheme) override;
    void setFormatScheme(drawing::ThemeFormatScheme *scheme) override;
    void applyTheme(ITheme *theme, int flags) override;
    const drawing::ThemeBaseStyles *themeElements() override;
    const drawing::SchemeColorMapping *schemeColorMapping() override;
    void setHyperlinkScheme(drawing::ThemeHyperlinkScheme *scheme) override;
    const drawing::ThemeHyperlinkScheme *hyperlinkScheme() override;

private:
    const drawing::ThemeBaseStyles *masterStyles();
    template <class Scheme>
    const Scheme *resolve(const Scheme *(drawing::ThemeBaseStyles::*part)() const, const Scheme *(IThemeAgent::*ask)());
    template <class Scheme>
    void replace(Scheme *scheme, void (drawing::ThemeBaseStyles::*set)(Scheme *));

    ISlideBase *m_slide;
};

/// The master kind whose theme the slide uses: itself, or the end of what it follows. Null when there is none.
IMasterBase *themeOwner(ISlideBase *slide);
