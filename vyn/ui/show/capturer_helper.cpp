/*
 * Finds out whether a service for a running show is there, and opens its popup, by firing a
 * notification and reading the answer from it. The same notification serves both purposes: its
 * action is Query or Do, and the receiver writes available or shown into the object before
 * FireCoreNotify returns. Capture goes through askCapture, since it also needs a presentation; the
 * other two share the template ask.
 */
#include "vyn/ui/show/capturer_helper.h"

#include "core/base/notify_records.h"
#include "core/layer/application.h"
#include "core/runtime/product.h"
#include "vyn/api/interfaces/presentation.h"

enum { Query, Do };

// The notification lives on the stack and is returned by value, so callers can read the answer
// straight from the result. Without an application nothing is fired and the fields keep what the
// constructor gave them.
template <class Notify> static Notify ask(IKApplication *application, int action, const QPoint &point = {})
{
    Notify question(application);
    question.action = action;
    question.x = point.x();
    question.y = point.y();
    if (application)
        application->FireCoreNotify(&question);
    return question;
}

static zavVynServicePlayerCaptureNotify askCapture(IKApplication *application, vynoldapi::_Presentation *presentation, int action, const QPoint &point = {})
{
    zavVynServicePlayerCaptureNotify question(application);
    question.action = action;
    question.presentation = presentation;
    question.x = point.x();
    question.y = point.y();
    // Both are needed before anything is sent; otherwise the caller reads the answer fields as
    // they were constructed.
    if (application && presentation)
        application->FireCoreNotify(&question);
    return question;
}

bool VYN_CAPTURER_HELPER::isSupportCapture(IKApplication *application, vynoldapi::_Presentation *presentation)
{
    // The product is asked first, so a product without this feature sends no notification at all.
    return zrt::product::isSupported(QStringLiteral("VynPlayerCapture")) && askCapture(application, presentation, Query).available;
}

bool VYN_CAPTURER_HELPER::isSupportApower(IKApplication *application)
{
    return ask<zavVynServiceApowerNotify>(application, Query).available;
}

bool VYN_CAPTURER_HELPER::isSupportBulletScreen(IKApplication *application)
{
    return ask<zavVynServiceBulletScreenNotify>(application, Query).available;
}

bool VYN_CAPTURER_HELPER::showCapturePopup(IKApplication *application, vynoldapi::_Presentation *presentation, const QPoint &point)
{
    return askCapture(application, presentation, Do, point).shown;
}

bool VYN_CAPTURER_HELPER::showApowerPopup(IKApplication *application, const QPoint &point)
{
    ask<zavVynServiceApowerNotify>(application, Do, point);
    return true;
}

void VYN_CAPTURER_HELPER::showBulletScreenPopup(IKApplication *application, const QPoint &point)
{
    ask<zavVynServiceBulletScreenNotify>(application, Do, point);
}
