#pragma once
// The selected videos and sounds, as the tab for them shows and changes them.
#include "core/drawing/data_mgr.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/commands/dispatch/command_dispatcher.h"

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

/// Empty when anything else is selected, too.
QList<drawing::AbstractShape *> selected();
bool canChange();
bool isVideo(const drawing::AbstractShape *shape);

/// Of the first one.
MediaPlayback playback();
bool areAll(const std::function<bool(const MediaPlayback &)> &test);
/// All of them, as one undo step.
void change(const std::function<void(MediaPlayback &)> &change);

/// Plays the only selected one where it lies, or holds it.
void togglePlay();
/// All are sounds that go on behind the slides without being seen.
bool isBackgroundMusic();

/// What of the first one is played. Milliseconds.
MediaCut cut();
/// Of all of the only selected one.
qint64 length();
/// Only while one is selected: others have other lengths. poster: what stands for a video from now on; null: as it was.
void setCut(const MediaCut &cut, const QImage &poster = {});
/// Fading of all of them, as far as each has room for it; nothing when they differ.
std::optional<float> fade(float MediaCut::*which);
void setFade(float MediaCut::*which, float milliseconds);
/// Of the only selected video.
void setPoster(const QImage &poster);

/// For dialogs that ask for a file.
QStringList fileKinds(bool isVideo);
}
