/*
 * Sets up GStreamer for a process that plays media, tells whether data still moves in it, and
 * takes single pictures out of a film. prepare has to come first: it sets the environment before
 * GStreamer starts, thins out the registry and hooks into every bin that gets a part. That hook
 * counts buffers for progress and has the function from setPreparation called when a video output
 * gets its first buffer. pictureAt builds a pipeline of its own for each call and takes it down
 * again.
 */
#include <gst/gst.h>

#include "modules/player/room_engine.h"

#include "modules/player/medium_source.h"
#include "modules/player/room_sound.h"

#include <QLibrary>
#include <QLibraryInfo>

#include <atomic>
#include <memory>

/// Whether it leads to files, servers or other programs, which older kernels show to the room, or to devices, which it never sees.
static bool opensWay(GstElementFactory *factory)
{
    const QByteArray kind = gst_element_factory_get_metadata(factory, GST_ELEMENT_METADATA_KLASS);
    // A class like Source/File counts, but Generic/Bin/Source doesn't. What reads from addresses
    // counts whatever its class says.
    return kind.contains("Hardware") || (kind.contains("Source") && !kind.contains("Bin")) || gst_element_factory_get_uri_type(factory) == GST_URI_SRC; // those put others together
}

static void removeIfUnsafe(GstRegistry *registry, GstPluginFeature *feature, gpointer = nullptr)
{
    if (GST_IS_ELEMENT_FACTORY(feature) && !MediumSource::isIt(gst_plugin_feature_get_name(feature)) && opensWay(GST_ELEMENT_FACTORY(feature)))
        gst_registry_remove_feature(registry, feature);
}

static void keepWhatIsSafe()
{
    GstRegistry *registry = gst_registry_get();
    // Plug-ins bring all that they have once more as soon as one of their parts is needed.
    g_signal_connect(registry, "feature-added", G_CALLBACK(removeIfUnsafe), nullptr);
    // The list holds references of its own, so features can leave the registry while it is walked.
    GList *features = gst_registry_get_feature_list(registry, GST_TYPE_ELEMENT_FACTORY);
    for (GList *i = features; i; i = i->next)
        removeIfUnsafe(registry, GST_PLUGIN_FEATURE(i->data));
    gst_plugin_feature_list_free(features);
}

// Counted up in the streaming threads and read from others, hence atomic.
static std::atomic<quint64> s_passed { 0 };
static std::function<void(const QSize &)> s_prepare;

static GstPadProbeReturn prepareForPictures(GstPad *input, GstPadProbeInfo *, gpointer)
{
    int width = 0, height = 0;
    GstCaps *format = gst_pad_get_current_caps(input);
    const GstStructure *description = format ? gst_caps_get_structure(format, 0) : nullptr;
    if (s_prepare && description && gst_structure_get_int(description, "width", &width) && gst_structure_get_int(description, "height", &height))
        s_prepare({ width, height });
    gst_clear_caps(&format);
    // The probe goes after one buffer, even if that had no format to read a size from.
    return GST_PAD_PROBE_REMOVE;
}

/// Looks after every part of every player, also of those that the toolkit makes.
static gboolean watchPart(GSignalInvocationHint *, guint, const GValue *binAndElement, gpointer)
{
    const gpointer bin = g_value_get_object(binAndElement);
    auto *const element = static_cast<GstElement *>(g_value_get_object(binAndElement + 1));
    // A pipeline is reached through its parts: each one that is added directly to it sets the same
    // latency again.
    if (GST_IS_PIPELINE(bin))
        gst_pipeline_set_latency(GST_PIPELINE(bin), RoomSound::Delay);
    // Elements without a fixed pad of this name, such as sources, aren't counted.
    if (GstPad *input = gst_element_get_static_pad(element, "sink")) {
        const auto count = [](GstPad *, GstPadProbeInfo *, gpointer) {
            ++s_passed;
            return GST_PAD_PROBE_OK;
        };
        gst_pad_add_probe(input, GST_PAD_PROBE_TYPE_BUFFER, count, nullptr, nullptr);
        if (qstrcmp(gst_element_get_metadata(element, GST_ELEMENT_METADATA_KLASS), "Sink/Video") == 0)
            gst_pad_add_probe(input, GST_PAD_PROBE_TYPE_BUFFER, prepareForPictures, nullptr, nullptr);
        gst_object_unref(input);
    }
    // Keeps the hook for the next element; FALSE would remove it.
    return TRUE;
}

void RoomEngine::prepare()
{
    // Looking for a graphics device may take seconds, and the window paints the pictures itself.
    for (const char *output : { "QT_GSTREAMER_WINDOW_VIDEOSINK", "QT_GSTREAMER_WIDGET_VIDEOSINK" })
        qputenv(output, "fakesink");
    qputenv("QT_GSTREAMER_PLAYBIN_AUDIOSINK", RoomSound::Element);
    qputenv("GST_REGISTRY_UPDATE", "no"); // the window has looked through the plug-ins, some of which belong to devices that nobody sees here
    if (!gst_init_check(nullptr, nullptr, nullptr))
        return;
    keepWhatIsSafe();
    MediumSource::teach();
    RoomSound::teach();
    QLibrary(QLibraryInfo::location(QLibraryInfo::PluginsPath) + QStringLiteral("/mediaservice/libgstmediaplayer")).load();
    // The signal can be looked up only once the class exists, and this reference is kept to hold
    // it.
    g_type_class_ref(GST_TYPE_BIN);
    // Hooks the signal itself and not a single bin, so the pipelines of pictureAt are watched too.
    g_signal_add_emission_hook(g_signal_lookup("element-added", GST_TYPE_BIN), 0, watchPart, nullptr, nullptr);
}

void RoomEngine::loadUsualParts()
{
    for (const char *plugIn : { "playback", "typefindfunctions", "audioconvert", "audioresample", "videoconvertscale", "isomp4", "audioparsers", "videoparsersbad", "libav", "videofilter", "wavparse", "id3demux" }) {
        if (GstPlugin *loaded = gst_plugin_load_by_name(plugIn))
            gst_object_unref(loaded);
    }
}

void RoomEngine::setPreparation(std::function<void(const QSize &)> prepare) { s_prepare = std::move(prepare); }

quint64 RoomEngine::progress() { return s_passed + MediumSource::progress(); }

QImage RoomEngine::pictureAt(qint64 time)
{
    constexpr GstClockTime Patience = 3 * GST_SECOND;
    const std::unique_ptr<GstElement, void (*)(GstElement *)> film(
        gst_parse_launch("uridecodebin name=medium ! videoconvert ! videoflip video-direction=auto ! videoscale ! video/x-raw,format=BGRx,pixel-aspect-ratio=1/1,width=[1,4096],height=[1,4096] ! appsink name=pictures", nullptr),
        [](GstElement *element) {
            // GStreamer wants an element back in this state before its last reference goes.
            gst_element_set_state(element, GST_STATE_NULL);
            gst_object_unref(element);
        });
    if (!film)
        return {};
    const auto part = [&film](const char *name) {
        return std::unique_ptr<GstElement, void (*)(GstElement *)>(gst_bin_get_by_name(GST_BIN(film.get()), name), [](GstElement *element) { gst_object_unref(element); });
    };
    // The state changes in other threads. Whatever isn't a success within three seconds, running
    // out of time included, counts as not ready.
    const auto isReady = [&film] { return gst_element_get_state(film.get(), nullptr, nullptr, Patience) == GST_STATE_CHANGE_SUCCESS; };
    g_object_set(part("medium").get(), "uri", MediumSource::Address, nullptr);
    gst_element_set_state(film.get(), GST_STATE_PAUSED);
    // Seeking needs a paused pipeline, and flushing makes it prepare a new picture, so it is
    // waited for before and after. A time of 1500 becomes 1500000000 nanoseconds.
    if (!isReady() || !gst_element_seek_simple(film.get(), GST_FORMAT_TIME, GstSeekFlags(GST_SEEK_FLAG_FLUSH | GST_SEEK_FLAG_ACCURATE), time * GST_MSECOND) || !isReady())
        return {};
    GstSample *sample = nullptr;
    g_signal_emit_by_name(part("pictures").get(), "try-pull-preroll", Patience, &sample);
    if (!sample)
        return {};
    QImage picture;
    int width = 0, height = 0;
    const GstStructure *format = gst_caps_get_structure(gst_sample_get_caps(sample), 0);
    GstMapInfo bytes;
    if (gst_structure_get_int(format, "width", &width) && gst_structure_get_int(format, "height", &height) && gst_buffer_map(gst_sample_get_buffer(sample), &bytes, GST_MAP_READ)) {
        // Four bytes a pixel leave no gaps between the rows, so no line length is needed. The
        // image only borrows the mapped bytes, and copy gives it its own before they are unmapped.
        picture = QImage(bytes.data, width, height, QImage::Format_RGB32).copy();
        gst_buffer_unmap(gst_sample_get_buffer(sample), &bytes);
    }
    gst_sample_unref(sample);
    return picture;
}
