/*
 * Translates between KMovieInformation and the two places in a slide's timing that hold it: the
 * node of the medium with its attributes, and the effects that begin or pause the medium.
 * mediaPlayback reads both, and setMediaPlayback writes the attributes first, then decides whether
 * the effects are made anew or only get another duration. These functions change the KEzuOperation
 * that they are given and don't store it, so that is left to the caller. keptSpan stands apart: it
 * works on lists of slide ids alone and touches no timing.
 */
#include "vyn/animation/presets/media_playback.h"

#include "core/base/file_units.h"
#include "vyn/animation/presets/preset_effects.h"

#include <algorithm>
#include <cmath>

// Among the presets.
static constexpr int StartsMedium = 83, PausesMedium = 84;

static bool runsMedium(const KEzuEffect &effect, unsigned shape)
{
    return effect.kind() == KEzuEffect::Media && effect.shape() == shape;
}

/// It begins with the slide, unless something before it waits for a click.
static bool startsByItself(const std::vector<KEzuEffect> &effects, unsigned shape)
{
    bool isFound = false;
    for (const KEzuEffect &effect : effects) {
        if (effect.shape() != shape)
            continue;
        const bool waits = effect.start() == KEzuEffect::OnClick;
        // Until a command for the medium is met, only a command on click counts against it. So a
        // sound that a click shows first, and that plays after that, still begins by itself.
        // Behind the command it is an entrance on click that counts.
        if (waits && (isFound ? effect.kind() == KEzuEffect::Entrance : runsMedium(effect, shape)))
            return false;
        isFound |= runsMedium(effect, shape);
    }
    return isFound;
}

KMovieInformation mediaPlayback(KEzuOperation &timing, unsigned shape)
{
    KMovieInformation playback;
    // Read from the main sequence, which has to exist. It is set even when the slide has no node
    // for the medium; the other fields then keep their defaults.
    playback.startsByItself = startsByItself(timing.sequences.front().effects, shape);
    const MarkupElement *use = timing.medium(shape);
    if (!use)
        return playback;
    // Without the attribute this gives 0.5, the same as the default of the field.
    playback.volume = use->number("vol", PartsPerWhole / 2) / PartsPerWhole;
    playback.isMuted = use->isOn("mute");
    playback.slides = int(use->number("numSld", 1));
    playback.isHidden = !use->isOn("showWhenStopped", true);
    if (const MarkupElement *time = use->child("p:cTn")) {
        playback.loops = time->is("repeatCount", "indefinite");
        playback.rewinds = time->is("fill", "remove");
        // The flag for the full screen is on the node that findNode gives for this id, not on the
        // medium's own node. When there is none, the answer is false.
        const MarkupElement *node = timing.findNode(int(time->number("id")));
        playback.fillsScreen = node && node->isOn("fullScrn");
    }
    return playback;
}

/// Heard behind all slides.
static bool isMusic(const KMovieInformation &playback)
{
    return playback.startsByItself && playback.loops && playback.isHidden && playback.slides > 1;
}

/// Of the effects that begin it: what plays across slides doesn't keep others waiting.
static double lengthOfStart(const KMovieInformation &playback, double milliseconds)
{
    // A sound of 2000 ms counts as 2000 on one slide and as 1 when it goes on for 6 slides. A
    // length of 0 is raised to 1.
    return playback.slides > 1 ? 1 : std::max(milliseconds, 1.0);
}

static void updateMediaPlayDuration(KEzuOperation &timing, unsigned shape, double milliseconds)
{
    for (KEzuSequence &sequence : timing.sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            // Looks through the sequences of other triggers, too. Effects that pause the medium
            // keep their duration.
            const EffectCatalogueEntry *preset = runsMedium(effect, shape) ? presetOf(effect) : nullptr;
            if (preset && preset->number == StartsMedium)
                effect.setDuration(milliseconds);
        }
    }
}

/// Behind what runs by itself, which would wait for its end, and behind the effects that show the medium.
static int placeBeforeClicks(const std::vector<KEzuEffect> &effects, unsigned shape)
{
    const auto isOwn = [shape](const KEzuEffect &effect) { return effect.shape() == shape; };
    // base() of the reverse search is the place right behind the shape's last effect, or the
    // beginning when it has none. From there the first effect on click is looked for: with clicks
    // at 0, 1 and 2 and the shape's own entrance at 1, the result is 2. Without a click it is the
    // end.
    const auto shown = std::find_if(effects.rbegin(), effects.rend(), isOwn).base();
    const auto waits = [](const KEzuEffect &effect) { return effect.start() == KEzuEffect::OnClick; };
    return int(std::find_if(shown, effects.end(), waits) - effects.begin());
}

/// What begins and pauses it: effects in the slide's sequence, or in the one that a click on the medium plays.
static void rebuildMediaPlayEffects(KEzuOperation &timing, unsigned shape, bool isVideo, const KMovieInformation &playback, double milliseconds)
{
    const auto add = [&](int preset, double length, int sequence, int index) {
        KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Media, preset), { shape });
        effect.setDuration(length);
        effect.setStart(sequence ? KEzuEffect::OnClick : KEzuEffect::AfterPrevious);
        timing.insert(std::move(effect), sequence, index);
    };
    // Music behind all slides comes before whatever else waits; others begin after what is there, unless they are told otherwise.
    const bool isFirst = isMusic(playback) || playback.place == KMovieInformation::First;
    // A negative place means the end of the sequence.
    int place = isFirst ? 0 : -1;
    for (KEzuSequence &sequence : timing.sequences) {
        if (sequence.trigger && sequence.trigger != shape)
            continue; // other shapes may play it, too
        auto &effects = sequence.effects;
        const auto isCommand = [shape](const KEzuEffect &effect) { return runsMedium(effect, shape); };
        const auto first = std::find_if(effects.begin(), effects.end(), isCommand);
        // Commands in the main sequence are made again where the first of them was. The index
        // stays right after the removal below, since nothing before it goes.
        if (!sequence.trigger && first != effects.end() && !isFirst)
            place = int(first - effects.begin());
        effects.erase(std::remove_if(first, effects.end(), isCommand), effects.end());
    }
    // Found after the old commands are gone, so that the index fits the list into which the new
    // one is put.
    if (place < 0 && playback.place == KMovieInformation::BeforeClicks)
        place = placeBeforeClicks(timing.sequences.front().effects, shape);
    const double length = lengthOfStart(playback, milliseconds);
    if (playback.startsByItself)
        add(StartsMedium, length, 0, place);
    // A sound that begins by itself gets no effect for a click. A video gets one in either case,
    // which pauses it, and a sound that waits gets one that starts it.
    if (!playback.startsByItself || isVideo) {
        KEzuSequence &clicked = timing.getOrCreateTriggerSequence(shape);
        // The index is worked out from the sequence that was just found or made, because add takes
        // a number and not a reference.
        add(isVideo ? PausesMedium : StartsMedium, isVideo ? 1 : length, int(&clicked - timing.sequences.data()), -1);
    }
}

void setMediaLength(KEzuOperation &timing, unsigned shape, double milliseconds)
{
    const MarkupElement *use = timing.medium(shape);
    if (use && use->number("numSld", 1) > 1)
        return; // nothing waits for what goes on
    updateMediaPlayDuration(timing, shape, std::max(milliseconds, 1.0));
}

void setMediaPlayback(KEzuOperation &timing, unsigned shape, bool isVideo, const KMovieInformation &playback, double milliseconds)
{
    const bool isNew = !timing.medium(shape);
    // What was there must be read before ensureMedium and the lines below write to it, or nothing
    // would seem to have changed.
    const KMovieInformation former = mediaPlayback(timing, shape);
    MarkupElement &use = timing.ensureMedium(shape, isVideo);
    use.set("mute", playback.isMuted ? QStringLiteral("1") : QString());
    use.set("vol", int64_t(std::lround(playback.volume * PartsPerWhole)));
    playback.slides > 1 ? use.set("numSld", playback.slides) : use.set("numSld", QString());
    use.set("showWhenStopped", playback.isHidden ? QStringLiteral("0") : QString());
    MarkupElement &time = *use.child("p:cTn");
    time.set("repeatCount", playback.loops ? QStringLiteral("indefinite") : QString());
    time.set("fill", playback.rewinds ? "remove" : "hold");
    if (MarkupElement *film = isVideo ? timing.findNode(int(time.number("id"))) : nullptr)
        film->set("fullScrn", playback.fillsScreen ? QStringLiteral("1") : QString());
    const bool hasOtherSpan = playback.slides != former.slides;
    // The effects are made anew when the way it begins changes, when it becomes or stops being
    // music behind the slides, or when it is told to be first. Otherwise people's own start and
    // delay survive: a sound without a loop that goes from 1 slide to 6 only gets the duration 1.
    // BeforeClicks alone doesn't lead here.
    if (isNew || playback.startsByItself != former.startsByItself || (hasOtherSpan && isMusic(playback) != isMusic(former)) || playback.place == KMovieInformation::First)
        rebuildMediaPlayEffects(timing, shape, isVideo, playback, milliseconds);
    else if (hasOtherSpan)
        updateMediaPlayDuration(timing, shape, lengthOfStart(playback, milliseconds)); // people may have arranged them
}

int keptSpan(int slides, int own, const std::vector<int> &before, const std::vector<int> &now, const std::set<int> &moved,
    const std::set<int> &music)
{
    const auto start = std::find(before.begin(), before.end(), own), place = std::find(now.begin(), now.end(), own);
    // A medium of one slide has nothing to keep, and without its slide in both lists there is
    // nothing to compare.
    if (slides < 2 || start == before.end() || place == now.end())
        return slides;
    // Slides from its own to the last one, itself included: 5 for C in abCdefg.
    const auto room = before.end() - start;
    const bool isMoved = moved.count(own);
    const bool isFollowed = std::any_of(place + 1, now.end(), [&music](int slide) { return music.count(slide) > 0; });
    // With a room of 5, a span of 5 becomes 6 when a slide is added at the end, and 2 when C is
    // the last one left, so that it still counts as going on. A span of 999 stays 999.
    if (slides >= room && !isMoved && !isFollowed) // music to the last slide reaches whatever comes
        return std::max(int(now.end() - place), slides > room ? slides : 2);
    if (slides > room) // people wanted more than there is
        return slides;
    // Whether the slide was among those that the medium played on before the change.
    const auto wasWithin = [&](int slide) {
        const auto former = std::find(before.begin(), before.end(), slide);
        return former != before.end() && former >= start && former - start < slides;
    };
    const auto spanWith = [&](bool areMoved) {
        auto last = place;
        for (auto slide = place; slide != now.end(); ++slide) {
            if (wasWithin(*slide) && (moved.count(*slide) > 0) == areMoved)
                last = slide;
        }
        // From the last slide that counts it goes on over neighbours that it played on before.
        // When d is moved behind e in abCedfg, e ends the search and d is added, so the span stays
        // 3.
        while (last + 1 != now.end() && wasWithin(last[1]))
            ++last;
        return int(last - place) + 1;
    };
    // A slide that was taken away doesn't draw the music along, unless the music went with it.
    const int span = spanWith(isMoved);
    // When C alone moves before b, no other moved slide follows it and the first answer is 1. The
    // second looks at those that stayed and reaches e again, which gives 4 in aCbdefg.
    return isMoved && span < 2 ? spanWith(false) : span;
}
