#pragma once
#include "vyn/model/slides/slide.h"

#include <QElapsedTimer>
#include <QImage>
#include <QTimer>

#include <functional>
#include <memory>
#include <vector>

class FilmedMedia;

/// Pictures of several frames on the slide that is seen, and clocks that show seconds. Each begins when it appears and keeps to the times of its file.
class MovingPictures {
public:
    /// changed: one has another frame now. film: null in a real show.
    MovingPictures(std::function<void()> changed, FilmedMedia *film);
    ~MovingPictures();

    /// number: as media have it. Null for what doesn't move.
    QImage frameOf(ISlideBase *slide, unsigned number) const;
    /// The slide was painted. Pictures that it didn't ask for have gone.
    void painted();
    /// Pictures may have been exchanged.
    void followDocument();
    void setResting(bool rests);

private:
    class Picture;
    double clock() const;
    double now() const { return (m_rests ? m_restsSince : clock()) - m_rested; }

    FilmedMedia *const m_film;
    QElapsedTimer m_clock;
    QTimer m_nextFrame;
    bool m_rests = false;
    double m_restsSince = 0, m_rested = 0; ///< milliseconds
    mutable std::vector<std::unique_ptr<Picture>> m_pictures; ///< that somebody has looked at
};
