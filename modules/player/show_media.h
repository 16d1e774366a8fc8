#pragma once
#include "core/base/ptr.h"
#include "modules/player/played_medium.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/interfaces/media.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_scene.h"

#include <functional>
#include <memory>
#include <vector>

class FilmedMedia;

/// Videos and sounds that lie on slides. They run by their own time and show where their shapes lie.
class ShowMedia {
public:
    /// changed: a video has a new picture.
    ShowMedia(std::function<void()> changed, FilmedMedia *film);
    ~ShowMedia();

    /// "playFrom(0.0)", "togglePause", "stop" and such. medium: its number in the time line. folder: from which linked files count.
    void run(ISlideBase *slide, unsigned medium, const QString &command, const MediaUse &use, const QString &folder);
    /// It plays, or has played and isn't forgotten yet.
    bool has(ISlideBase *slide, unsigned medium) const;
    /// It will play soon.
    void open(ISlideBase *slide, unsigned medium, const MediaUse &use, const QString &folder);
    /// That slide comes next: its media that lie packed in the document are unpacked meanwhile.
    void prepare(ISlideBase *slide);
    /// What was opened before is read again when it plays.
    void documentChanged();
    /// To play and seek it by hand; it belongs to the show. Null when it has gone, or too many others play.
    IKMediaGraph *graphOf(ISlideBase *slide, unsigned medium, const MediaUse &use, const QString &folder);
    /// Media stop with their slide, or fade out where people chose that, unless they are meant to go on for some. slidesSince: how far the show is behind theirs.
    void leaveSlide(const std::function<int(ISlideBase *slide)> &slidesSince);
    /// Bookmarks that have been played since it was asked last, by the numbers of their media.
    std::vector<std::pair<unsigned, QString>> passedBookmarks();
    /// What stands still for a while. Music that goes on for several slides isn't of one of them.
    enum Resting { Nothing, OfSlides, Everything };
    void setResting(Resting resting);
    MediumLook lookOf(ISlideBase *slide, unsigned medium) const;
    /// Those whose films play now.
    std::vector<ISlideBase *> slidesWithFilms() const;
    struct Playing {
        ISlideBase *slide;
        unsigned medium;
        bool isPaused;
    };
    std::vector<Playing> playing() const;
    /// Something that isn't repeated for ever.
    bool playsToItsEnd() const;

private:
    class Player;
    Player *find(ISlideBase *slide, unsigned medium) const;
    bool makeRoom();
    std::function<void()> m_changed;
    FilmedMedia *const m_film; ///< null in a real show
    Resting m_resting = Nothing;
    std::vector<std::unique_ptr<Player>> m_players;
    std::vector<std::unique_ptr<Player>> m_fading; ///< their slides have been left
    std::vector<PlayedMedium> m_coming;
};
