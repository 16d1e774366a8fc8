#include <gst/gst.h>

#include "modules/player/sound_engine.h"

#include <QDir>

void startSoundEngine()
{
    static const bool isReady = [] {
        // It looks for libraries in the folder where somebody started a script, which may be a stranger's.
        const QString folder = QDir::currentPath();
        QDir::setCurrent(QDir::rootPath());
        const bool isReady = gst_init_check(nullptr, nullptr, nullptr);
        QDir::setCurrent(folder);
        return isReady;
    }();
    Q_UNUSED(isReady)
}
