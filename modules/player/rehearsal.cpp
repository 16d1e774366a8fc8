#include "modules/player/rehearsal.h"

#include "core/app/dialog/message_box.h"
#include "core/store/trans_guard.h"
#include "modules/player/narration.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_info.h"

#include <QCoreApplication>

#include <map>

static QString timeText(int milliseconds)
{
    const int seconds = milliseconds / 1000;
    return QStringLiteral("%1:%2:%3")
        .arg(seconds / 3600)
        .arg(seconds / 60 % 60, 2, 10, QLatin1Char('0'))
        .arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

int totalTime(const SlideTimes &times)
{
    int total = 0;
    for (const auto &time : times)
        total += time.second;
    return total;
}

void keepTimes(IKPresentationInfo *document, IKApplication *application, const SlideTimes &times, const Narration *narration)
{
    auto *program = dynamic_cast<IKVynApplication *>(application);
    if (program && narration && narration->isEmpty())
        program->showMessageBox(QCoreApplication::translate("KShowView", "Nothing was recorded. Check that a microphone is connected."), BoxInformation);
    const bool hasSounds = narration && !narration->isEmpty();
    const QString question
        = (hasSounds ? QCoreApplication::translate("KShowView", "The slide show took %1. Keep your narration and these timings?")
                     : QCoreApplication::translate("KShowView", "The slide show took %1. Keep these timings?"))
              .arg(timeText(totalTime(times)));
    const auto face = zbase::queryInterface<IKDocument>(document);
    const QStringList buttons { QCoreApplication::translate("KShowView", "Keep"), QCoreApplication::translate("KShowView", "Discard") };
    if (!program || !face || zMessageBox(nullptr, question, {}, BoxYesNo | BoxQuestion, buttons) != AnswerYes)
        return;
    std::map<ISlide *, int> sums;
    for (const auto &time : times)
        sums[time.first.get()] += time.second;
    const QString name = hasSounds ? QCoreApplication::translate("KShowView", "Record Narration")
                                   : QCoreApplication::translate("KShowView", "Rehearse Timings");
    KTransToolGuard step(face->GetTextTransactionTool(), name);
    for (const auto &sum : sums) {
        KEzuSlideTransition transition = slideTransition(sum.first);
        transition.advanceTime = sum.second;
        setSlideTransition(sum.first, transition);
    }
    step.done = !hasSounds || SUCCEEDED(narration->insert(document));
}
