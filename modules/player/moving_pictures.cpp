/*
 * Keeps the multi-frame pictures of a slide moving and arranges the next repaint. Painting asks
 * frameOf, which makes a Picture at the first request and carries it forward to the present time.
 * Afterwards painted drops those that were not asked for and sets the single-shot timer, or tells
 * the film, when the earliest frame ends. The timer only calls changed, so this has to lead to
 * another painting and another call of painted, or the motion stops. Times are milliseconds of one
 * clock, less the time spent resting.
 */
#include "modules/player/moving_pictures.h"

#include "core/drawing/picture_tools.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/show/video/filmed_media.h"

#include <QBuffer>
#include <QTime>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

/// Decodes one frame after the other: all of a long one would fill the memory.
class MovingPictures::Picture {
public:
    // m_until begins at the present time, so showNext adds the first frame's delay to the moment
    // of appearance. m_repeats is still 0 during that call, so a file that yields no frame is not
    // begun again.
    Picture(ISlideBase *slide, unsigned number, const zpt::VariantImage &image, double now)
        : slide(slide)
        , number(number)
        , image(image)
        , m_until(now)
    {
        m_bytes.setData(image.rawData());
        m_bytes.open(QIODevice::ReadOnly);
        begin();
        showNext();
        m_repeats = m_reader->loopCount();
    }

    QImage frameAt(double now)
    {
        // Nobody saw it meanwhile.
        constexpr double Gap = 1000;
        // With m_until at 2000 and now at 3500 the picture goes on from 3500 with its next frame.
        // At 2900 it would catch up instead, decoding ten frames of 100 ms.
        if (now > m_until + Gap)
            m_until = now;
        // This ends because showNext moves m_until on by at least 1 ms or to infinity.
        while (now >= m_until)
            showNext();
        return m_frame;
    }
    double until() const { return m_until; }
    double pixels() const { return double(m_frame.width()) * m_frame.height(); }
    /// The slide shows its first frame.
    void stayStill()
    {
        // An infinite m_until keeps frameAt from calling showNext, which would need the reader.
        // The null frame makes frameOf return a null image and counts as 0 pixels.
        m_reader.reset();
        m_frame = QImage();
        m_until = std::numeric_limits<double>::infinity();
    }

    const zbase::tv_stdptr<ISlideBase> slide;
    const unsigned number;
    const zpt::VariantImage image;
    bool isSeen = true;

private:
    void begin()
    {
        m_bytes.seek(0);
        m_reader = std::make_unique<zpt::FormatReader>(&m_bytes, image.format());
    }
    void showNext()
    {
        if (image.isNull()) { // the slide paints the clock; this only tells that it is time
            constexpr int Second = 1000;
            m_frame = QImage(1, 1, QImage::Format_Mono);
            // With 250 ms of the current second gone, 750 are added, so the change falls on the
            // next full second.
            m_until += Second - QTime::currentTime().msec();
            return;
        }
        QImage next = m_reader->read();
        // A loop count of 2 goes to 1 and then 0, so the frames run three times. -1 stays -1.
        if (next.isNull() && m_repeats != 0) {
            m_repeats = qMax(-1, m_repeats - 1); // less than 0: for ever
            begin();
            next = m_reader->read();
        }
        // m_frame keeps the last frame, and the infinite time means that no other is asked for.
        if (next.isNull()) {
            m_until = std::numeric_limits<double>::infinity();
            return;
        }
        m_frame = next;
        // Files that say less were never meant to be that fast.
        constexpr int Least = 20, Usual = 100;
        const int time = m_reader->nextImageDelay();
        m_until += time < Least ? Usual : time;
    }

    QBuffer m_bytes;
    // It reads from m_bytes, so it is declared after it and destroyed before it.
    std::unique_ptr<zpt::FormatReader> m_reader;
    QImage m_frame;
    int m_repeats = 0;
    double m_until; ///< milliseconds
};

MovingPictures::MovingPictures(std::function<void()> changed, FilmedMedia *film)
    : m_film(film)
{
    m_clock.start();
    m_nextFrame.setSingleShot(true);
    m_nextFrame.setTimerType(Qt::PreciseTimer);
    QObject::connect(&m_nextFrame, &QTimer::timeout, std::move(changed));
}

MovingPictures::~MovingPictures() = default;

double MovingPictures::clock() const
{
    return m_film ? m_film->now() : double(m_clock.elapsed());
}

// It is const for the painter, yet adds to the mutable list when a picture is seen for the first
// time.
QImage MovingPictures::frameOf(ISlideBase *slide, unsigned number) const
{
    auto found = std::find_if(m_pictures.begin(), m_pictures.end(),
        [&](const auto &picture) { return picture->slide == slide && picture->number == number; });
    if (found == m_pictures.end()) {
        const drawing::AbstractShape *shape = movingPictureOfSlide(slide, number);
        if (!shape || (m_film && drawing::movingPicture(shape).isNull())) // films are made faster than they play
            return {};
        m_pictures.push_back(std::make_unique<Picture>(slide, number, drawing::movingPicture(shape), now()));
        found = std::prev(m_pictures.end());
        // More would take longer to decode than they are shown, and the window would do nothing else.
        constexpr double MostPixels = 30e6;
        if (std::accumulate(m_pictures.begin(), m_pictures.end(), 0.0, [](double sum, const auto &picture) { return sum + picture->pixels(); }) > MostPixels)
            (*found)->stayStill();
    }
    (*found)->isSeen = true;
    return (*found)->frameAt(now());
}

void MovingPictures::painted()
{
    // The exchange also clears the mark, so each picture has to be asked for again before the next
    // call.
    m_pictures.erase(std::remove_if(m_pictures.begin(), m_pictures.end(), [](const auto &picture) { return !std::exchange(picture->isSeen, false); }),
        m_pictures.end());
    // The wait is rounded up: with 33.2 ms left the timer takes 34, as after 33 the old frame
    // would still be valid. For the film, m_rested is added back because now() has subtracted it
    // from the film's time.
    double next = std::numeric_limits<double>::infinity();
    for (const auto &picture : m_pictures)
        next = qMin(next, picture->until());
    if (m_film)
        m_film->expectChange(next + m_rested);
    else if (m_rests || std::isinf(next))
        m_nextFrame.stop();
    else
        m_nextFrame.start(qMax(0, int(std::ceil(next - now()))));
}

// What is dropped here begins anew with its first frame when frameOf asks again.
void MovingPictures::followDocument()
{
    const auto isOther = [](const auto &picture) {
        const drawing::AbstractShape *shape = movingPictureOfSlide(picture->slide.get(), picture->number);
        return !shape || drawing::movingPicture(shape) != picture->image;
    };
    m_pictures.erase(std::remove_if(m_pictures.begin(), m_pictures.end(), isOther), m_pictures.end());
}

void MovingPictures::setResting(bool rests)
{
    // A repeated call with the same value must not move m_restsSince or add the rest twice.
    if (std::exchange(m_rests, rests) == rests)
        return;
    // A rest from 5000 to 8000 makes m_rested 3000, so now() is 5000 before, during and just after
    // it, and no frame is skipped.
    if (rests)
        m_restsSince = clock();
    else
        m_rested += clock() - m_restsSince;
    // The repaint that follows lets painted stop the timer or set it anew.
    m_nextFrame.start(0);
}
