#include "vyn/animation/presets/media_playback.h"

#include "vyn/animation/presets/preset_effects.h"

#include <cmath>

static constexpr double WholeVolume = 100000;
static constexpr int StartsMedium = 83; // among the presets

static bool startsMedium(const AnimationEffect &effect, unsigned shape)
{
    const AnimationPreset *preset = effect.kind() == AnimationEffect::Media ? presetOf(effect) : nullptr;
    return preset && preset->number == StartsMedium && effect.target().shape == shape;
}

MediaPlayback mediaPlayback(SlideTiming &timing, unsigned shape)
{
    MediaPlayback playback;
    for (const AnimationEffect &effect : timing.sequences.front().effects)
        playback.startsByItself |= startsMedium(effect, shape) && effect.start() != AnimationEffect::OnClick;
    const MarkupElement *use = timing.medium(shape);
    if (!use)
        return playback;
    playback.volume = use->number("vol", WholeVolume / 2) / WholeVolume;
    playback.isMuted = use->isOn("mute");
    playback.slides = int(use->number("numSld", 1));
    playback.isHidden = !use->isOn("showWhenStopped", true);
    if (const MarkupElement *time = use->child("p:cTn")) {
        playback.loops = time->is("repeatCount", "indefinite");
        playback.rewinds = time->is("fill", "remove");
    }
    return playback;
}

void setMediaPlayback(SlideTiming &timing, unsigned shape, bool isVideo, const MediaPlayback &playback, double milliseconds)
{
    const bool didStart = mediaPlayback(timing, shape).startsByItself;
    MarkupElement &use = timing.ensureMedium(shape, isVideo);
    use.set("mute", playback.isMuted ? QStringLiteral("1") : QString());
    use.set("vol", int64_t(std::lround(playback.volume * WholeVolume)));
    playback.slides > 1 ? use.set("numSld", playback.slides) : use.set("numSld", QString());
    use.set("showWhenStopped", playback.isHidden ? QStringLiteral("0") : QString());
    MarkupElement &time = *use.child("p:cTn");
    time.set("repeatCount", playback.loops ? QStringLiteral("indefinite") : QString());
    time.set("fill", playback.rewinds ? "remove" : "hold");
    if (playback.startsByItself == didStart)
        return;
    if (playback.startsByItself) {
        AnimationEffect start = makeEffect(*findPreset(AnimationEffect::Media, StartsMedium), { shape });
        // What plays across slides doesn't keep other effects waiting.
        start.setDuration(playback.slides > 1 ? 1 : std::max(milliseconds, 1.0));
        timing.insert(std::move(start), 0, 0);
        return;
    }
    auto &effects = timing.sequences.front().effects;
    effects.erase(std::remove_if(effects.begin(), effects.end(), [&](const AnimationEffect &effect) { return startsMedium(effect, shape); }),
        effects.end());
}
