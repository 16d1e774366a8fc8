#pragma once
// The selected videos and sounds, as the tab for them shows and changes them.
#include "core/drawing/data_mgr.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/commands/dispatch/command_dispatcher.h"

#include <QList>

#include <functional>

namespace drawing {
class AbstractShape;
}

namespace media {
constexpr int TrimDialog = 32821;

/// Empty when anything else is selected, too.
QList<drawing::AbstractShape *> selected();
bool canChange();
bool isVideo(const drawing::AbstractShape *shape);

/// Of the first one.
MediaPlayback playback();
/// All of them, as one undo step.
void change(const std::function<void(MediaPlayback &)> &change);

/// What of the first one is played. Milliseconds.
MediaCut cut();
qint64 length();
/// Only while one is selected: others have other lengths.
void setCut(const MediaCut &cut);
}
