#include "modules/player/show_scenes.h"

#include "vyn/view/images/slide_image_generator.h"

#include <algorithm>
#include <cmath>

// A picture of a large display takes 30 megabytes.
constexpr size_t MostScenes = 5;

ShowScenes::ShowScenes(VynDocumentLayer *document, bool withAnimations)
    : m_generator(std::make_unique<SlideImgGenerator>(document))
    , m_withAnimations(withAnimations)
{
}

ShowScenes::~ShowScenes() = default;

void ShowScenes::setSize(const QSize &pixels, double ratio)
{
    if (pixels == m_size && ratio == m_ratio)
        return;
    m_size = pixels;
    m_ratio = ratio;
    drop();
}

bool ShowScenes::has(ISlideBase *slide) const
{
    return std::any_of(m_scenes.begin(), m_scenes.end(), [slide](const auto &scene) { return scene->slide() == slide; });
}

std::shared_ptr<const SlideScene> ShowScenes::scene(ISlideBase *slide)
{
    if (!slide || m_size.isEmpty())
        return nullptr;
    std::shared_ptr<const SlideScene> scene;
    const auto found
        = std::find_if(m_scenes.begin(), m_scenes.end(), [slide](const auto &known) { return known->slide() == slide; });
    if (found != m_scenes.end()) {
        scene = *found;
        m_scenes.erase(found);
    } else {
        scene = std::make_shared<SlideScene>(m_generator.get(), slide, m_size, m_ratio, m_withAnimations);
    }
    m_scenes.push_front(scene);
    if (m_scenes.size() > MostScenes)
        m_scenes.pop_back();
    return scene;
}

std::shared_ptr<const SlideScene> ShowScenes::scene(ISlideBase *slide, SlideTimeLine line) const
{
    return m_size.isEmpty() ? nullptr : std::make_shared<SlideScene>(m_generator.get(), slide, m_size, m_ratio, std::move(line));
}

std::shared_ptr<const SlideScene> ShowScenes::sharpScene(ISlideBase *slide, bool make)
{
    if (m_sharp && m_sharp->slide() == slide)
        return m_sharp;
    // Displays with that many pixels are sharp enough.
    constexpr double MostPixels = 24e6, Larger = 2, Least = 1.2;
    const double scale = m_size.isEmpty() ? 0 : qMin(Larger, std::sqrt(MostPixels / m_size.width() / m_size.height()));
    if (!make || !slide || scale < Least)
        return nullptr;
    m_sharp = std::make_shared<SlideScene>(m_generator.get(), slide, m_size * scale, m_ratio * scale, m_withAnimations);
    return m_sharp;
}

void ShowScenes::drop()
{
    m_scenes.clear();
    m_sharp.reset();
    m_morph.reset();
}

std::shared_ptr<const SlideMorph> ShowScenes::morph(ISlide *from, ISlide *to)
{
    if (!to || m_size.isEmpty())
        return nullptr;
    if (!m_morph || !m_morph->leads(from, to))
        m_morph = std::make_shared<SlideMorph>(m_generator.get(), from, to, m_size, m_ratio);
    return m_morph;
}
