#include <gst/gst.h>

#include "modules/player/offline_player.h"

#include "vyn/automation/shapes/media/playable_medium.h"

#include <QUrl>

/// Takes away all that could fetch something. Ranks are not enough: a source without one is still used when a film names it.
static void keepOnlyFiles()
{
    if (!gst_init_check(nullptr, nullptr, nullptr))
        return;
    GstRegistry *registry = gst_registry_get();
    GList *features = gst_registry_get_feature_list(registry, GST_TYPE_ELEMENT_FACTORY);
    for (GList *i = features; i; i = i->next) {
        auto *feature = GST_PLUGIN_FEATURE(i->data);
        const QByteArray kind = gst_element_factory_get_metadata(GST_ELEMENT_FACTORY(feature), GST_ELEMENT_METADATA_KLASS);
        const bool isSource = gst_element_factory_list_is_type(GST_ELEMENT_FACTORY(feature), GST_ELEMENT_FACTORY_TYPE_SRC);
        const bool readsFiles = qstrcmp(gst_plugin_feature_get_name(feature), "filesrc") == 0;
        if ((isSource && !readsFiles) || kind.contains("Adaptive"))
            gst_registry_remove_feature(registry, feature);
    }
    gst_plugin_feature_list_free(features);
}

/// Before the first player of the program. Returns what players have as their parent.
static QObject *prepareEngine()
{
    static const bool isReady = [] {
        // Looking for a graphics device may take seconds, and we paint the pictures ourselves.
        for (const char *output : { "QT_GSTREAMER_WINDOW_VIDEOSINK", "QT_GSTREAMER_WIDGET_VIDEOSINK" }) {
            if (qEnvironmentVariableIsEmpty(output))
                qputenv(output, "fakesink");
        }
        keepOnlyFiles();
        return true;
    }();
    Q_UNUSED(isReady)
    return nullptr;
}

OfflinePlayer::OfflinePlayer()
    : QMediaPlayer(prepareEngine())
{
}

bool OfflinePlayer::open(const QString &path)
{
    if (!isPlayableFile(path))
        return false;
    setMedia(QUrl::fromLocalFile(path));
    return true;
}
