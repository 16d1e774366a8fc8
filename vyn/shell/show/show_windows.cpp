#include "vyn/shell/show/show_windows.h"

#include "vyn/api/interfaces/faces.h"
#include "vyn/shell/show/presenter_window.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/ui/show/count_down.h"

bool ShowWindowsNotify::addWindowNotify(IKWindow *window, zavNotify *)
{
    auto *show = dynamic_cast<IKSlideShowWindow *>(window);
    if (!show)
        return true;
    (new KxVynShowWindowFullScreen(show))->showOnDisplay();
    if (CountDownSettings::read().inEveryShow && show->GetWindowState())
        show->ShowCountDown();
    if (!show->GetPresenterPlace().isEmpty())
        (new KxVynPresenterWindow(show))->showForSpeaker();
    return true;
}
