#pragma once
#include "vyn/show/player/slide_scene.h"
#include "vyn/show/video/film_source.h"
#include "vyn/show/video/sound_track.h"

#include <QTemporaryDir>

#include <map>
#include <memory>
#include <optional>

/// What plays while a show becomes a film: notes when something is heard, and gives the pictures of films on slides. Its
/// clock is the film's: `now` is milliseconds since that began.
class FilmedMedia {
public:
    /// folder: from which linked files count. size: of the film's pictures.
    FilmedMedia(const QString &folder, const QSize &size, int picturesPerSecond);

    /// Of a slide that comes, or of an effect. Each ends the one before.
    void play(const SlideSound &sound, double now);
    void run(ISlide *slide, const SlideCue &cue, const MediaUse &use, double now);
    /// One more picture was made.
    void step();
    /// Media stop with their slide, unless they are meant to go on for some.
    void leaveSlide(double now);
    void finish(double now);

    bool hasFilms() const;
    MediumLooks looks(ISlide *slide) const;
    const SoundTrack &sounds() const { return m_sounds; }

private:
    struct Playing {
        zbase::tv_stdptr<ISlide> slide;
        unsigned shape;
        int slidesLeft;
        HeardSound sound {};
        bool isPaused = false;
        std::unique_ptr<FilmSource> film {};
        QImage picture {};
    };
    QString fileOf(const zbase::ByteSourcePtr &data, const QString &name);
    void endVoice(double now);
    void end(Playing *playing, double now);

    const QString m_folder;
    const QSize m_size;
    const int m_rate;
    QTemporaryDir m_copies;
    std::map<const zbase::ByteSource *, std::pair<zbase::ByteSourcePtr, QString>> m_files;
    std::vector<std::unique_ptr<Playing>> m_playing;
    std::optional<HeardSound> m_voice;
    SoundTrack m_sounds;
};
