#pragma once
#include "core/base/ptr.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/model/slides/slide.h"

#include <QRect>

#include <functional>
#include <memory>
#include <vector>

class QPainter;
namespace drawing {
class AbstractShape;
}

/// Videos and sounds that lie on slides. They run by their own time and are painted over their shapes.
class ShowMedia {
public:
    /// changed: a video has a new picture.
    explicit ShowMedia(std::function<void()> changed);
    ~ShowMedia();

    /// "playFrom(0.0)", "togglePause", "stop" and such. folder: from which linked files count.
    void run(ISlide *slide, drawing::AbstractShape *shape, const QString &command, const MediaUse &use, const QString &folder);
    /// Media stop with their slide, unless they are meant to go on for some.
    void leaveSlide();
    void paint(QPainter *painter, ISlide *slide, const QRect &place) const;

private:
    class Player;
    std::function<void()> m_changed;
    std::vector<std::unique_ptr<Player>> m_players;
};
