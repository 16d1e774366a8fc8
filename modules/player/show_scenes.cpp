/*
 * Keeps finished pictures of slides, so that going to a neighbour needs no painting. The latest
 * stand first in a short list; asking for one again moves it to the front, and the one at the back
 * falls out. A sharper picture and a pair with separate shapes are held beside that list. All are
 * made for the size set before, so another size throws them away, and a changed page takes those
 * that depend on it.
 */
#include "modules/player/show_scenes.h"

#include "core/layer/paint_turn.h"
#include "core/paint/variant_image.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/view/images/slide_image_generator.h"

#include <algorithm>
#include <cmath>
#include <optional>

// A picture of a large display takes 30 megabytes.
constexpr size_t MostScenes = 5;

/// Words on the slide, or on a page that shines through, say which day or hour it is.
static bool tellsTime(ISlideBase *slide)
{
    // The slide is searched first, then each page it follows, and the walk ends at the first page
    // with a hit. Within a page the visit runs on, but the flag spares the test of further shapes.
    bool isFound = false;
    for (ISlideBase *page = slide; page && !isFound; page = page->getFollowedSlide()) {
        visitShapes(page->getShapeTree(), [&isFound](drawing::AbstractShape *shape) {
            isFound = isFound || timeToldBy(shape) != TimeTold::Nothing;
        });
    }
    return isFound;
}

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

// Answers a list of its own, so the caller may drop scenes while going through it.
std::vector<ISlideBase *> ShowScenes::slidesThatTellTime() const
{
    std::vector<ISlideBase *> slides;
    for (const auto &scene : m_scenes) {
        if (tellsTime(scene->slide()))
            slides.push_back(scene->slide());
    }
    return slides;
}

/// An audience waits: what a slide has no time for shows as frames.
template <class Make> std::shared_ptr<const SlideScene> ShowScenes::inTime(Make &&make) const
{
    std::shared_ptr<const SlideScene> scene;
    const auto paint = [&] { scene = make(); };
    // A film calls make without a paint turn, so no time limit applies to it.
    if (m_isFilmed)
        paint();
    else
        PaintTurn(PaintTurn::Endless, PaintTurn::TimeAtOnce).run(paint);
    return scene;
}

std::shared_ptr<const SlideScene> ShowScenes::scene(ISlideBase *slide)
{
    if (!slide || m_size.isEmpty())
        return nullptr;
    std::shared_ptr<const SlideScene> scene;
    const auto found
        = std::find_if(m_scenes.begin(), m_scenes.end(), [slide](const auto &known) { return known->slide() == slide; });
    if (found != m_scenes.end()) {
        // Copied before erase(), which ends the iterator and the list's own hold on the scene.
        // keep() then puts it in front as the latest.
        scene = *found;
        m_scenes.erase(found);
    } else {
        scene = inTime([&] { return std::make_shared<SlideScene>(m_generator.get(), slide, m_size, m_ratio, m_withAnimations); });
    }
    keep(scene);
    return scene;
}

bool ShowScenes::prepare(ISlideBase *slide, const std::function<void()> &ready)
{
    std::optional<zpt::PictureHurry> hurry;
    if (std::exchange(m_awaited, slide) != slide) // the second time it takes those that found no room in memory, too
        hurry.emplace(zpt::PictureHurry::LeaveOut, ready);
    const auto scene = inTime([&] { return std::make_shared<SlideScene>(m_generator.get(), slide, m_size, m_ratio, m_withAnimations); });
    // A scene with gaps is thrown away, or it would be shown like that later. m_awaited stays set,
    // so the next call for the same slide runs without hurry and answers true; asking again can't
    // go on forever.
    if (hurry && !hurry->isComplete())
        return false;
    m_awaited = nullptr;
    keep(scene);
    return true;
}

void ShowScenes::keep(const std::shared_ptr<const SlideScene> &scene)
{
    m_scenes.push_front(scene);
    if (m_scenes.size() > MostScenes)
        m_scenes.pop_back();
}

std::shared_ptr<const SlideScene> ShowScenes::scene(ISlideBase *slide, SlideTimeLine line) const
{
    return m_size.isEmpty() ? nullptr : inTime([&] { return std::make_shared<SlideScene>(m_generator.get(), slide, m_size, m_ratio, std::move(line)); });
}

std::shared_ptr<const SlideScene> ShowScenes::sharpScene(ISlideBase *slide, bool make)
{
    if (m_sharp && m_sharp->slide() == slide)
        return m_sharp;
    // Displays with that many pixels are sharp enough.
    constexpr double MostPixels = 24e6, Larger = 2, Least = 1.2;
    // A show of 1920 x 1080 could grow 3.4 times and gets the limit of 2; 3840 x 2160 gets about
    // 1.7. At 6000 x 4000 the result is 1, below Least, and there is no sharp scene. The empty
    // size is caught first because of the divisions.
    const double scale = m_size.isEmpty() ? 0 : qMin(Larger, std::sqrt(MostPixels / m_size.width() / m_size.height()));
    if (!make || !slide || scale < Least)
        return nullptr;
    m_sharp = inTime([&] { return std::make_shared<SlideScene>(m_generator.get(), slide, m_size * scale, m_ratio * scale, m_withAnimations); });
    return m_sharp;
}

void ShowScenes::drop(const ISlideBase *page)
{
    const auto follows = [page](const std::shared_ptr<const SlideScene> &scene) {
        ISlideBase *own = scene ? scene->slide() : nullptr;
        // With a null page the loop ends at once and own stays set, so each scene goes. Otherwise
        // the walk stops at page, a hit, or runs out at null, and the scene stays.
        while (page && own && own != page)
            own = own->getFollowedSlide();
        return own != nullptr;
    };
    m_scenes.erase(std::remove_if(m_scenes.begin(), m_scenes.end(), follows), m_scenes.end());
    if (follows(m_sharp))
        m_sharp.reset();
    // These were made out of other scenes and go whichever page has changed.
    m_apart.clear();
}

std::shared_ptr<const SlideScene> ShowScenes::apart(const std::shared_ptr<const SlideScene> &scene, const std::shared_ptr<const SlideScene> &other)
{
    if (!scene)
        return nullptr;
    // The same slide has other parts towards another partner, so both have to match.
    const auto found = std::find_if(m_apart.begin(), m_apart.end(), [&](const auto &known) { return known->isPartOf(*scene, other.get()); });
    if (found != m_apart.end())
        return *found;
    constexpr size_t Sides = 2;
    m_apart.push_front(inTime([&] { return scene->apart(m_generator.get(), other.get()); }));
    if (m_apart.size() > Sides)
        m_apart.pop_back();
    return m_apart.front();
}
