/*
 * Turns the steps of a running slide show into words for screen readers. A step forward is told by
 * the text it newly brings, found by comparing what the scene shows before and after it. Where it
 * brings no text and starts no medium, its number is told instead. A step back is told by number,
 * and a film or sound by what happens to it and its own words.
 */
#include "modules/player/spoken_steps.h"

#include "core/app/speech/speech.h"
#include "core/drawing/shape.h"
#include "core/text/text_ids.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/ui/views/spoken_shape.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QRegularExpression>

#include <algorithm>

static QString stepInWords(int step, int count)
{
    return QCoreApplication::translate("SpokenView", "Step %1 of %2").arg(step).arg(count);
}

void speakStep(const SlideScene &scene, const std::vector<PlayedStep> &played)
{
    if (!QAccessible::isActive() || played.empty())
        return;
    const SlideTimeLine &line = scene.timeLine();
    // All steps but the last: an object is new if it is hidden after these and shown after all of
    // them.
    const std::vector<PlayedStep> before(played.begin(), played.end() - 1);
    std::vector<PlayedStep> after = played;
    PlayedStep &last = after.back();
    // Moved to the time when the step has settled, so that objects which appear late in it count
    // as shown.
    last.time = line.settledAfter(last.sequence, last.step);
    QStringList words;
    for (const AnimatedObject &object : line.objects()) {
        drawing::AbstractShape *shape = object.pagesAbove ? nullptr : shapeOfSlide(scene.slide(), object.shape);
        const int first = object.firstParagraph;
        if (!shape || object.whole >= 0 || !(object.isWhole() || first >= 0) || scene.isShown(object.shape, before, 0, {}, first)
            || !scene.isShown(object.shape, after, 0, {}, first))
            continue;
        // A negative first paragraph means the whole shape. Paragraphs 2 to 4 give mid(2, 3), as
        // both ends belong to it.
        if (first < 0)
            words += contentInWords(shape);
        else
            words += seenWords(shape).split(QChar(TxParagraphMark)).mid(first, object.lastParagraph - first + 1);
    }
    words = words.filter(QRegularExpression(QStringLiteral("\\S"))); // some paragraphs are empty
    const std::vector<SlideCue> cues = line.cues(last.sequence, last.step);
    const bool isMedium = std::any_of(cues.begin(), cues.end(), [](const SlideCue &cue) { return !cue.command.isEmpty(); });
    // Others leave, move or change their looks. Films and sounds are told when they play.
    if (words.isEmpty() && !isMedium)
        words += stepInWords(last.step + 1, line.stepCount(last.sequence));
    speech::say(words.join(QLatin1String(", ")));
}

void speakStepsLeft(const SlideScene &scene, int count)
{
    speech::say(stepInWords(count, scene.timeLine().stepCount()));
}

void speakMedium(drawing::AbstractShape *medium, const char *change)
{
    if (QAccessible::isActive())
        speech::say(QCoreApplication::translate("KShowView", change) + QLatin1String(": ") + contentInWords(medium));
}
