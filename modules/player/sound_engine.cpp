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
        // The first look for a device takes so long on a busy machine that a film's first word would be gone.
        GstElement *device = isReady && qEnvironmentVariableIsEmpty("QT_GSTREAMER_PLAYBIN_AUDIOSINK") ? gst_element_factory_make("autoaudiosink", nullptr) : nullptr;
        if (device) {
            gst_element_set_state(device, GST_STATE_READY);
            gst_element_set_state(device, GST_STATE_NULL);
            gst_object_unref(device);
        }
        return isReady;
    }();
    Q_UNUSED(isReady)
}
