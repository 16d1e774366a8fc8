/*
 * Keeps slides painted for the present size and ratio, so that one asked for again needs no second
 * painting; the deque runs from the latest asked for to the one longest unused.
 */
#include "modules/player/slide_pictures.h"

#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"

#include <algorithm>

// A picture of a large display takes 30 megabytes.
constexpr size_t MostPictures = 5;

SlidePictures::SlidePictures(VynDocumentLayer *document)
    : m_generator(std::make_unique<SlideImgGenerator>(document))
{
}

SlidePictures::~SlidePictures() = default;

void SlidePictures::setSize(const QSize &pixels, double ratio)
{
    if (pixels == m_size && ratio == m_ratio)
        return;
    m_size = pixels;
    m_ratio = ratio;
    // The kept pictures were painted for the old size and ratio and would be handed out unchanged.
    drop();
}

bool SlidePictures::has(ISlide *slide) const
{
    return std::any_of(m_pictures.begin(), m_pictures.end(), [slide](const Picture &p) { return p.slide == slide; });
}

QImage SlidePictures::picture(ISlide *slide)
{
    if (!slide || m_size.isEmpty())
        return {};
    const auto found
        = std::find_if(m_pictures.begin(), m_pictures.end(), [slide](const Picture &p) { return p.slide == slide; });
    Picture picture { slide, {} };
    if (found != m_pictures.end()) {
        picture = *found;
        m_pictures.erase(found);
    } else {
        picture.image = paintSlide(m_generator.get(), slide, m_size);
        picture.image.setDevicePixelRatio(m_ratio);
    }
    // Found or new, it goes to the front, so a sixth picture pushes out the one asked for longest
    // ago.
    m_pictures.push_front(picture);
    if (m_pictures.size() > MostPictures)
        m_pictures.pop_back();
    return picture.image;
}
