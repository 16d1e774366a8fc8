/*
 * Adds up the times of a rehearsed show, asks whether to keep them, and writes them to the slides
 * under one transaction guard. A slide may have come several times, so joined first makes one
 * entry of its visits. The narration is finished before that, since both the question and the
 * writing depend on whether it holds sounds.
 */
#include "modules/player/rehearsal.h"

#include "core/app/dialog/message_box.h"
#include "core/store/trans_guard.h"
#include "modules/player/narration.h"
#include "vyn/animation/timing/rehearsed_clicks.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_info.h"

#include <QCoreApplication>

#include <map>

static QString timeText(int milliseconds)
{
    // Parts of a second are cut off: 3725900 milliseconds become 1:02:05.
    const int seconds = milliseconds / 1000;
    return QStringLiteral("%1:%2:%3")
        .arg(seconds / 3600)
        .arg(seconds / 60 % 60, 2, 10, QLatin1Char('0'))
        .arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

int totalTime(const RehearsedSlides &slides)
{
    int total = 0;
    for (const RehearsedSlide &slide : slides)
        total += slide.time + slide.coming;
    return total;
}

/// As if each slide had come once, for all of its time.
static std::map<ISlide *, RehearsedSlide> joined(const RehearsedSlides &slides)
{
    std::map<ISlide *, RehearsedSlide> all;
    for (const RehearsedSlide &slide : slides) {
        RehearsedSlide &sum = all[slide.slide.get()];
        // A step that is played again counts from its first time.
        for (size_t i = 0; i < slide.clicks.size(); ++i) {
            // firstClick + i is the step that this click played, and it is added only if it is the
            // next one missing. Say the first visit took 5000 with clicks at 1000 and 2000, and
            // the second has firstClick 1 and clicks at 300 and 800: step 1 is known already, and
            // step 2 gets 5000 + 800 = 5800.
            if (slide.firstClick + i == sum.clicks.size())
                sum.clicks.push_back(sum.time + slide.clicks[i]);
        }
        // Added after the clicks, which need the time of the earlier visits alone.
        sum.time += slide.time;
    }
    return all;
}

void keepTimes(IKPresentationInfo *document, IKApplication *application, const RehearsedSlides &slides, Narration *narration)
{
    if (narration)
        narration->finish();
    auto *program = dynamic_cast<IKVynApplication *>(application);
    if (program && narration && narration->isEmpty())
        program->showMessageBox(QCoreApplication::translate("KShowView", "Nothing was recorded. Check that a microphone is connected."), BoxInformation);
    const bool hasSounds = narration && !narration->isEmpty();
    const QString question
        = (hasSounds ? QCoreApplication::translate("KShowView", "The slide show took %1. Keep your narration and these timings? Slides will then move on by themselves.")
                     : QCoreApplication::translate("KShowView", "The slide show took %1. Keep these timings? Slides will then move on by themselves."))
              .arg(timeText(totalTime(slides)));
    const auto face = zbase::queryInterface<IKDocument>(document);
    const QStringList buttons { QCoreApplication::translate("KShowView", "Keep"), QCoreApplication::translate("KShowView", "Discard") };
    // The question comes last in this condition, so nobody is asked when there is no program or
    // document to keep the times with.
    if (!program || !face || zMessageBox(nullptr, question, {}, BoxYesNo | BoxQuestion | BoxUnexpected, buttons) != AnswerYes)
        return;
    const QString name = hasSounds ? QCoreApplication::translate("KShowView", "Record Narration")
                                   : QCoreApplication::translate("KShowView", "Rehearse Timings");
    KTransToolGuard step(face->GetTextTransactionTool(), name);
    for (const auto &[slide, rehearsed] : joined(slides)) {
        // Read first and changed in one field, so that the rest of the slide's transition stays as
        // it was.
        KEzuSlideTransition transition = slideTransition(slide);
        // Whoever only passed by keeps what was said there before, and its time.
        if (hasSounds && transition.advanceTime >= 0 && !narration->hasSound(slide))
            continue;
        transition.advanceTime = rehearsed.time;
        setSlideTransition(slide, transition);
        setRehearsedClicks(slide, rehearsed.clicks);
    }
    // Timings alone are done at this point. With sounds, the step counts as done only if they
    // could be inserted as well.
    step.done = !hasSounds || SUCCEEDED(narration->insert(document));
}
