#pragma once
// The selected videos and sounds, as the tab for them shows and changes them.
#include "core/drawing/data_mgr.h"
#include "core/runtime/texts.h"
#include "vyn/animation/presets/media_playback.h"

#include <QList>

#include <functional>
#include <optional>

namespace drawing {
class AbstractShape;
}

class AbstractLayerControl;
struct IKMsgHandler;

/// Makes buttons on the pictures of media work, for the tools of a page's shapes. With a reference.
IKMsgHandler *createMediaCovers(AbstractLayerControl *shapes);

namespace media {
constexpr int TrimDialog = 32821, SoundDialog = 32787, MovieDialog = 32788, InsertDialog = 32797, DeleteMusicDialog = 32803;

/// Empty when anything else is selected, too, or one that a page of the web plays.
QList<drawing::AbstractShape *> selected();
/// The only selected one, whoever plays it; else null.
drawing::AbstractShape *single();
bool canChange();
bool isVideo(const drawing::AbstractShape *shape);

/// Of the first one.
KMovieInformation playback();
bool areAll(const std::function<bool(const KMovieInformation &)> &test);

inline constexpr NamedText PlaybackStep { "video" },
    HideStep { "Hide While Not Play" },
    OneSlideStep { "Play On Current Slide" },
    MoreSlidesStep { "Play Across Slides" },
    MusicStep { "Set as Background Music" },
    VolumeStep { "Media Volume" }, OptionsStep { "Edit Object" };
/// All of them, as one undo step.
void change(const NamedText &name, const std::function<void(KMovieInformation &)> &change);

/// Plays the only selected one where it lies, or holds it. Pages of the web open outside.
void togglePlay();
/// All are sounds that go on behind the slides without being seen.
bool isBackgroundMusic();

/// What of the first one is played. Milliseconds.
MediaCut cut();
/// Of all of the only selected one.
qint64 length();
/// Only while one is selected: others have other lengths. What stands for a video is how it begins then.
void setCut(const MediaCut &cut);
/// Fading of all of them, as far as each has room for it; nothing when they differ.
std::optional<float> fade(float MediaCut::*which);
/// The longest that all have room for; nothing while a length isn't known yet.
std::optional<float> longestFade(float MediaCut::*which);
void setMediaPropFadeValue(float MediaCut::*which, float milliseconds);
/// Of the only selected video.
void setPoster(const QImage &poster);

/// For dialogs that ask for a file.
QStringList buildMovieFilter(bool isVideo);
/// Of whatever puts a file on a slide.
const NamedText &insertStep(bool isVideo);
const NamedText &cannotInsert(bool isVideo);
/// After a film came in: without a word, people would find out before their audience that only a sign of it is shown.
void tellIfFilmCannotPlay(const QString &path, const drawing::AbstractShape *shape);
}
