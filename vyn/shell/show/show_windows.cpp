#include "vyn/shell/show/show_windows.h"

#include "vyn/api/interfaces/faces.h"
#include "vyn/shell/show/show_window.h"

bool ShowWindowsNotify::addWindowNotify(IKWindow *window, zavNotify *)
{
    if (auto *show = dynamic_cast<IKSlideShowWindow *>(window))
        (new KxVynShowWindowFullScreen(show))->showOnDisplay();
    return true;
}
