#pragma once
#include "core/drawing/theme_agent.h"
#include "vyn/model/slides/slide_layer.h"

#include <array>
#include <utility>

/// A slide or notes page in one view.
class NormalSlideContext : public SlideContext {
public:
    NormalSlideContext(SlideLayer *slide, AbstractContext *view);

    drawing::IThemeAgent *getTheme() const override;
    QTransform getScreenTransform() const override { return m_view->getScreenTransform(); }
    int getLayoutType() const override { return m_layoutType; }
    int getVisualDescriptor() const override { return m_visualDescriptor; }
    int getSelDescriptor() const override { return m_selDescriptor; }
    std::vector<int> getVIDsFromSID() const override { return m_view->getVIDsFromSID(); }
    ISlideBase *getSlide() const override { return m_slide ? m_slide->getSlide() : nullptr; }
    void setTheme(drawing::IThemeAgent *theme) override { m_theme = theme; }

private:
    SlideLayer *m_slide;
    AbstractContext *m_view;
    // The slide keeps its context longer than the view lives.
    const int m_layoutType, m_visualDescriptor, m_selDescriptor;
    drawing::IThemeAgent *m_theme = nullptr;
};

/// A master or layout. While a slide that follows it is painted, its shapes take that slide's theme.
class MasterSlideContext : public NormalSlideContext {
public:
    using NormalSlideContext::NormalSlideContext;

    drawing::IThemeAgent *getTheme() const override
    {
        return m_followed ? m_followed->getTheme() : NormalSlideContext::getTheme();
    }
    ISlideBase *getSlide() const override { return m_followed ? m_followed->getSlide() : NormalSlideContext::getSlide(); }
    void setFollowedContext(SlideContext *context) { m_followed = context; }
    void clearFollowedContext() { m_followed = nullptr; }
    /// Since the last question: texts are laid out with their colours and fonts.
    bool isLookChanged()
    {
        drawing::IThemeAgent *theme = getTheme();
        const Look look = theme ? Look { theme->colorScheme(), theme->schemeColorMapping(), theme->fontScheme() } : Look();
        return std::exchange(m_look, look) != look;
    }

private:
    using Look = std::array<const void *, 3>;
    Look m_look {};
    SlideContext *m_followed = nullptr;
};
