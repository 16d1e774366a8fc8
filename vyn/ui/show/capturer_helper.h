#pragma once
#include <QPoint>

struct IKApplication;
namespace vynoldapi {
struct _Presentation;
}

/// Asks the services that record or enrich a running show. They answer the program's news, so they may come from add-ons; one
/// that isn't there is not offered. Points are device pixels of the screen.
class VYN_CAPTURER_HELPER {
public:
    static bool isSupportCapture(IKApplication *application, vynoldapi::_Presentation *presentation);
    static bool isSupportApower(IKApplication *application);
    static bool isSupportBulletScreen(IKApplication *application);
    /// False when nothing is recorded.
    static bool showCapturePopup(IKApplication *application, vynoldapi::_Presentation *presentation, const QPoint &point);
    static bool showApowerPopup(IKApplication *application, const QPoint &point);
    static void showBulletScreenPopup(IKApplication *application, const QPoint &point);
};
