#pragma once
#include "vyn/model/slides/slide_layer.h"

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

private:
    SlideContext *m_followed = nullptr;
};
