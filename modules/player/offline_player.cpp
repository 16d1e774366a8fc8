#include <gst/gst.h>

#include "modules/player/offline_player.h"

#include "core/base/playable_medium.h"
#include "core/runtime/file_program.h"
#include "modules/player/medium_bytes.h"

#include <QCoreApplication>
#include <QDir>
#include <QThread>
#include <QThreadPool>

#include <atomic>
#include <climits>
#include <memory>

/// What cameras, phones, recorders of screens and old office programs write. Systems bring decoders for hundreds of other kinds, which
/// nobody looks after, and a film may choose any of them. Speex isn't here: its decoder goes through as many frames as a packet claims to hold.
constexpr char UsualKinds[] =
    // containers and tags
    "video/quicktime; video/x-matroska; video/webm; video/x-msvideo; video/x-ms-asf; video/x-flv; video/mpegts; application/ogg; "
    "audio/x-wav; audio/x-aiff; audio/x-au; audio/midi; application/x-id3; application/x-apetag; "
    // pictures
    "video/x-h264; video/x-h265; video/x-av1; video/x-vp8; video/x-vp9; video/mpeg; video/x-h263; video/x-theora; video/x-wmv; video/x-msmpeg; "
    "video/x-divx; video/x-dv; image/jpeg; image/png; video/x-flash-video; video/x-flash-screen; video/x-vp6; video/x-vp6-flash; video/x-vp6-alpha; "
    "video/x-svq; video/x-cinepak; video/x-indeo; video/x-msvideocodec; video/x-rle; video/x-apple-video; video/x-smc; video/x-camtasia; "
    "video/x-tscc; video/x-prores; video/x-dnxhd; video/x-cineform; video/x-huffyuv; video/x-ffv; "
    // sounds
    "audio/mpeg; audio/AMR; audio/AMR-WB; audio/x-amr-nb-sh; audio/x-ac3; audio/x-eac3; audio/x-true-hd; audio/x-dts; audio/x-flac; audio/x-opus; "
    "audio/x-vorbis; audio/x-alac; audio/x-wma; audio/x-wms; audio/x-adpcm; audio/x-alaw; audio/x-mulaw; audio/x-gsm; audio/ms-gsm; "
    "audio/x-truespeech; audio/qcelp; audio/x-private-ts-lpcm; audio/x-midi-event; audio/x-qdm2; audio/x-mace; audio/x-nellymoser; "
    // words below films
    "application/x-ssa";

/// A damaged film makes it end the program, and decoders do without.
constexpr char UnfitParser[] = "av1parse";

/// By what it reads, as the decoders of graphics devices have names of their own.
static bool readsUsualKind(GstElementFactory *factory)
{
    static GstCaps *const kinds = gst_caps_from_string(UsualKinds);
    return gst_element_factory_can_sink_any_caps(factory, kinds);
}

/// Whether it leads to files, servers or other programs. Only sounds and pictures leave a player, for people and for us.
static bool opensWay(GstElementFactory *factory, const QByteArray &name)
{
    const QByteArray kind = gst_element_factory_get_metadata(factory, GST_ELEMENT_METADATA_KLASS);
    const bool isSource = kind.contains("Source") && !kind.contains("Bin"); // those put others together
    const bool isOutput = kind.contains("Sink") || name.endsWith("sink"), isShown = kind.contains("Audio") || kind.contains("Video");
    const bool isOurs = name == "fakesink" || name == "appsink" || name == "playsink";
    return isSource || (isOutput && !isShown && !isOurs) || kind.contains("Adaptive") || gst_element_factory_get_uri_type(factory) == GST_URI_SRC;
}

/// Takes away what could open or fetch something, as all that plays is read by a source of ours, and what unpacks unusual kinds. Ranks are
/// not enough: a source without one is still used when a film names it. Only what unpacks needs one to be chosen.
static void removeIfUnsafe(GstRegistry *registry, GstPluginFeature *feature, gpointer = nullptr)
{
    const QByteArray name = gst_plugin_feature_get_name(feature);
    if (!GST_IS_ELEMENT_FACTORY(feature) || isOwnSource(name.constData()))
        return;
    auto *factory = GST_ELEMENT_FACTORY(feature);
    const bool unpacks = gst_plugin_feature_get_rank(feature) >= GST_RANK_MARGINAL && gst_element_factory_list_is_type(factory, GST_ELEMENT_FACTORY_TYPE_DECODABLE);
    if (opensWay(factory, name) || (unpacks && (!readsUsualKind(factory) || name == UnfitParser)))
        gst_registry_remove_feature(registry, feature);
}

static void keepWhatIsSafe()
{
    // It looks for libraries in the folder where somebody started a script, which may be a stranger's.
    const QString folder = QDir::currentPath();
    QDir::setCurrent(QDir::rootPath());
    const bool isReady = gst_init_check(nullptr, nullptr, nullptr);
    QDir::setCurrent(folder);
    if (!isReady)
        return;
    GstRegistry *registry = gst_registry_get();
    // Plug-ins bring all that they have once more as soon as one of their parts is needed.
    g_signal_connect(registry, "feature-added", G_CALLBACK(removeIfUnsafe), nullptr);
    GList *features = gst_registry_get_feature_list(registry, GST_TYPE_ELEMENT_FACTORY);
    for (GList *i = features; i; i = i->next)
        removeIfUnsafe(registry, GST_PLUGIN_FEATURE(i->data));
    gst_plugin_feature_list_free(features);
}

/// As many as the largest cameras of people record; some that pack well would need gigabytes.
constexpr int MostPixels = 8192 * 4352;

/// For two numbers that it tells: width and height, or channels and samples a second.
static void refuse(GstPad *pad, int one, int other)
{
    const std::unique_ptr<GstElement, void (*)(gpointer)> decoder(gst_pad_get_parent_element(pad), gst_object_unref);
    if (decoder)
        GST_ELEMENT_ERROR(decoder.get(), STREAM, DECODE, (nullptr), ("nobody records %d x %d", one, other));
}

/// Films that are open together share room for this, as dozens may play at once.
constexpr qint64 MostTogether = 3 * qint64(MostPixels);
static std::atomic<qint64> s_together { 0 };

/// Until the decoder goes, or its film changes. Answers what all have now.
static qint64 countPixels(GstElement *decoder, int pixels)
{
    g_object_set_data_full(G_OBJECT(decoder), "vyn-pixels", GINT_TO_POINTER(pixels), [](gpointer counted) { s_together -= GPOINTER_TO_INT(counted); });
    return s_together += pixels;
}

/// Decoders make room for what a picture says, and tell us afterwards.
static GstPadProbeReturn refuseHugePicture(GstPad *pad, GstPadProbeInfo *information, gpointer)
{
    const std::unique_ptr<GstCaps, void (*)(GstCaps *)> format(gst_pad_get_current_caps(pad), gst_caps_unref);
    const auto is = [&format](const char *kind) { return format && gst_structure_has_name(gst_caps_get_structure(format.get(), 0), kind); };
    const bool isAv1 = is("video/x-av1");
    if (!isAv1 && !is("video/x-vp8") && !is("video/x-vp9"))
        return GST_PAD_PROBE_OK;
    GstMapInfo bytes;
    GstBuffer *packed = GST_PAD_PROBE_INFO_BUFFER(information);
    if (!gst_buffer_map(packed, &bytes, GST_MAP_READ))
        return GST_PAD_PROBE_OK;
    const QByteArray packet = QByteArray::fromRawData(reinterpret_cast<const char *>(bytes.data), int(std::min<gsize>(bytes.size, INT_MAX)));
    const QSize size = isAv1 ? sizeOfAv1Pictures(packet) : sizeOfPackedPicture(packet);
    gst_buffer_unmap(packed, &bytes);
    if (qint64(size.width()) * size.height() <= MostPixels)
        return GST_PAD_PROBE_OK;
    refuse(pad, size.width(), size.height());
    return GST_PAD_PROBE_DROP;
}

/// What a pixel takes at most, compared with those of usual films. Decoders keep many pictures.
static double weightOfPixel(const GstStructure *pictures)
{
    const QByteArray profile = gst_structure_get_string(pictures, "profile"); // "main-10", "high-4:2:2", "main-444"
    const bool isFull = profile.contains("4:4:4") || profile.contains("444"), isHalf = profile.contains("4:2:2") || profile.contains("422");
    return (isFull ? 2 : isHalf ? 4 / 3. : 1) * (isFull || isHalf || profile.contains("-1") ? 2 : 1);
}

/// What is told to come from now on. Null: something else is told.
static const GstStructure *formatTold(GstPadProbeInfo *information)
{
    GstEvent *event = GST_PAD_PROBE_INFO_EVENT(information);
    if (GST_EVENT_TYPE(event) != GST_EVENT_CAPS)
        return nullptr;
    GstCaps *format = nullptr;
    gst_event_parse_caps(event, &format);
    return gst_caps_get_structure(format, 0);
}

/// Films may hold what no decoder has to unpack, and what converts it believes whatever it says of itself.
static GstPadProbeReturn refuseOddRaw(GstPad *pad, GstPadProbeInfo *information, gpointer)
{
    constexpr int MostChannels = 63; // converters keep a bit for each
    constexpr int LowestRate = 1000, HighestRate = 768000; // a second of one is as long as hours of the other
    const GstStructure *format = formatTold(information);
    int one = 0, other = 0;
    const auto tells = [&](const char *kind, const char *first, const char *second) {
        return format && gst_structure_has_name(format, kind) && gst_structure_get_int(format, first, &one) && gst_structure_get_int(format, second, &other);
    };
    const bool isOdd = tells("audio/x-raw", "channels", "rate") ? one > MostChannels || other < LowestRate || other > HighestRate
                                                                : tells("video/x-raw", "width", "height") && qint64(one) * other > MostPixels;
    if (!isOdd)
        return GST_PAD_PROBE_OK;
    refuse(pad, one, other);
    return GST_PAD_PROBE_DROP;
}

static GstPadProbeReturn refuseHuge(GstPad *pad, GstPadProbeInfo *information, gpointer)
{
    const GstStructure *pictures = formatTold(information);
    int width = 0, height = 0;
    if (!pictures || !gst_structure_get_int(pictures, "width", &width) || !gst_structure_get_int(pictures, "height", &height) || width <= 0 || height <= 0)
        return GST_PAD_PROBE_OK;
    const qint64 pixels = qint64(width) * height;
    const std::unique_ptr<GstElement, void (*)(gpointer)> decoder(gst_pad_get_parent_element(pad), gst_object_unref);
    const qint64 weighed = qint64(double(pixels) * weightOfPixel(pictures));
    const bool isUsual = pixels <= MostPixels && weighed <= 2 * MostPixels;
    const qint64 together = decoder && GST_PAD_IS_SINK(pad) && isUsual ? countPixels(decoder.get(), int(weighed)) : weighed;
    if (isUsual && together <= MostTogether) {
        constexpr int Usual = 4; // films beside each other
        // Each thread holds some pictures of its own.
        if (decoder && GST_PAD_IS_SINK(pad) && g_object_class_find_property(G_OBJECT_GET_CLASS(decoder.get()), "max-threads"))
            g_object_set(decoder.get(), "max-threads", int(qBound<qint64>(1, 2 * MostPixels / std::max(pixels, together / Usual), QThread::idealThreadCount())), nullptr);
        return GST_PAD_PROBE_OK;
    }
    refuse(pad, width, height);
    return GST_PAD_PROBE_DROP;
}

/// The toolkit would unpack a film's cover in this process, whatever that is, and nobody sees it.
static GstPadProbeReturn dropCovers(GstPad *, GstPadProbeInfo *information, gpointer)
{
    GstEvent *event = gst_pad_probe_info_get_event(information);
    GstTagList *tags = nullptr;
    if (GST_EVENT_TYPE(event) != GST_EVENT_TAG)
        return GST_PAD_PROBE_OK;
    gst_event_parse_tag(event, &tags);
    const auto isCover = [tags](const char *name) { return gst_tag_list_get_tag_size(tags, name) > 0; };
    return isCover(GST_TAG_IMAGE) || isCover(GST_TAG_PREVIEW_IMAGE) || isCover(GST_TAG_ATTACHMENT) ? GST_PAD_PROBE_DROP : GST_PAD_PROBE_OK;
}

/// Looks after every part of every player, also of those that the toolkit makes. Films may be larger than their file says, so both ends tell.
static gboolean watchDecoder(GSignalInvocationHint *, guint, const GValue *binAndElement, gpointer)
{
    auto *element = GST_ELEMENT(g_value_get_object(binAndElement + 1));
    GstElementFactory *factory = gst_element_get_factory(element);
    if (GstPad *input = gst_element_get_static_pad(element, "sink")) {
        gst_pad_add_probe(input, GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM, refuseOddRaw, nullptr, nullptr);
        if (GST_OBJECT_FLAG_IS_SET(element, GST_ELEMENT_FLAG_SINK)) // what ends a player tells it of covers
            gst_pad_add_probe(input, GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM, dropCovers, nullptr, nullptr);
        gst_object_unref(input);
    }
    if (!factory || !gst_element_factory_list_is_type(factory, GST_ELEMENT_FACTORY_TYPE_DECODER))
        return TRUE;
    constexpr int Most = 60; // parts of a player, which has some for each track
    GstPad *const input = GST_BIN_NUMCHILDREN(g_value_get_object(binAndElement)) > Most ? gst_element_get_static_pad(element, "sink") : nullptr;
    if (input) { // it never hears of its film, and so takes no memory
        const auto drop = [](GstPad *, GstPadProbeInfo *, gpointer) { return GST_PAD_PROBE_DROP; };
        gst_pad_add_probe(input, GST_PAD_PROBE_TYPE_DATA_DOWNSTREAM, drop, nullptr, nullptr);
        gst_object_unref(input);
        GST_ELEMENT_ERROR(element, STREAM, DECODE, (nullptr), ("more tracks than any film has"));
        return TRUE;
    }
    for (const char *end : { "sink", "src" }) {
        if (GstPad *pad = gst_element_get_static_pad(element, end)) {
            gst_pad_add_probe(pad, GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM, refuseHuge, nullptr, nullptr);
            if (GST_PAD_IS_SINK(pad))
                gst_pad_add_probe(pad, GST_PAD_PROBE_TYPE_BUFFER, refuseHugePicture, nullptr, nullptr);
            gst_object_unref(pad);
        }
    }
    return TRUE;
}

/// Of the window's thread, as the environment is nobody else's.
static void chooseOutputs()
{
    // Looking for a graphics device may take seconds, and we paint the pictures ourselves.
    for (const char *output : { "QT_GSTREAMER_WINDOW_VIDEOSINK", "QT_GSTREAMER_WIDGET_VIDEOSINK" }) {
        if (qEnvironmentVariableIsEmpty(output))
            setOwnVariable(output, "fakesink");
    }
}

/// Once, on any thread; others wait meanwhile.
static void prepareEngine()
{
    static const bool isReady = [] {
        keepWhatIsSafe();
        teachEngineOwnSource();
        g_type_class_ref(GST_TYPE_BIN);
        g_signal_add_emission_hook(g_signal_lookup("element-added", GST_TYPE_BIN), 0, watchDecoder, nullptr, nullptr);
        return true;
    }();
    Q_UNUSED(isReady)
}

void whenMediaCanPlay(std::function<void()> use)
{
    chooseOutputs();
    QThreadPool::globalInstance()->start([use = std::move(use)] {
        prepareEngine();
        QMetaObject::invokeMethod(QCoreApplication::instance(), use);
    });
}

/// Before the first player of the program. Returns what players have as their parent.
static QObject *preparedEngine()
{
    chooseOutputs();
    prepareEngine();
    return nullptr;
}

OfflinePlayer::OfflinePlayer()
    : QMediaPlayer(preparedEngine())
{
}

bool OfflinePlayer::open(const PlayedMedium &medium)
{
    m_medium = medium;
    if (!medium.url().isEmpty())
        setMedia(medium.url());
    return !medium.url().isEmpty();
}

QImage pictureOfFilm(const PlayedMedium &medium, qint64 time)
{
    prepareEngine();
    if (medium.url().isEmpty())
        return {};
    constexpr GstClockTime Patience = 3 * GST_SECOND;
    const std::unique_ptr<GstElement, void (*)(GstElement *)> film(
        gst_parse_launch("uridecodebin name=medium ! videoconvert ! videoflip video-direction=auto ! videoscale ! video/x-raw,format=BGRx,pixel-aspect-ratio=1/1,width=[1,4096],height=[1,4096] ! appsink name=pictures", nullptr),
        [](GstElement *element) {
            gst_element_set_state(element, GST_STATE_NULL);
            gst_object_unref(element);
        });
    if (!film)
        return {};
    const auto part = [&film](const char *name) {
        return std::unique_ptr<GstElement, void (*)(GstElement *)>(gst_bin_get_by_name(GST_BIN(film.get()), name), [](GstElement *element) { gst_object_unref(element); });
    };
    const auto isReady = [&film] { return gst_element_get_state(film.get(), nullptr, nullptr, Patience) == GST_STATE_CHANGE_SUCCESS; };
    g_object_set(part("medium").get(), "uri", medium.url().toEncoded().constData(), nullptr);
    gst_element_set_state(film.get(), GST_STATE_PAUSED);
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
        picture = QImage(bytes.data, width, height, QImage::Format_RGB32).copy();
        gst_buffer_unmap(gst_sample_get_buffer(sample), &bytes);
    }
    gst_sample_unref(sample);
    return picture;
}
