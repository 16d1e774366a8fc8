/*
 * Receives pieces of sound from a socket on a thread of its own and hands them, with their times,
 * to a GStreamer pipeline. That is made for the first piece that passes the checks, given up after
 * a second without sound, and made anew for the next piece. Other threads steer the worker through
 * two atomics, the volume and the oldest order still heard, which it reads as it goes round. The
 * socket must be shut before the output is destroyed, since the destructor waits for the thread.
 */
#include <gst/gst.h>

#include "modules/player/sound_output.h"

#include "modules/player/sound_engine.h"

#include <QByteArray>
#include <QElapsedTimer>
#include <QtAlgorithms>

#include <cstddef>
#include <cstdlib>
#include <memory>

#include <poll.h>
#include <sys/socket.h>

namespace {

using Element = std::unique_ptr<GstElement, void (*)(gpointer)>;

/// It comes from a stranger.
bool isPossible(const SoundPiece &piece)
{
    constexpr qint64 Farthest = 5 * GST_SECOND;
    // Each bit of places stands for one channel: 0x3 goes with two. GStreamer needs such a mask
    // for more than two channels.
    const bool hasPlaces = piece.places ? int(qPopulationCount(piece.places)) == piece.channels : piece.channels <= 2;
    return piece.channels > 0 && piece.channels <= SoundPiece::MostChannels && hasPlaces && std::abs(piece.time - qint64(gst_util_get_timestamp())) < Farthest;
}

/// For what is heard without a pause. Sound servers keep an output that has waited for as long again, and lose some that begin anew: each time a new one
/// is heard at once.
class Device {
public:
    explicit Device(const SoundPiece &first)
        : orders(first.orders)
        , m_channels(first.channels)
        , m_line(nullptr, gst_object_unref)
        , m_samples(nullptr, gst_object_unref)
        , m_volume(nullptr, gst_object_unref)
    {
        QByteArray output = qgetenv("QT_GSTREAMER_PLAYBIN_AUDIOSINK");
        if (output.isEmpty())
            output = "autoaudiosink";
        // Without pictures nobody hears whether it is late, but everybody when the start is missing.
        const QByteArray places = first.places ? ",channel-mask=(bitmask)0x" + QByteArray::number(first.places, 16) : QByteArray();
        // max-bytes=0 lifts the limit of appsrc itself; play() judges how much may wait.
        m_line.reset(gst_parse_launch(("appsrc name=samples format=time max-bytes=0 caps=audio/x-raw,format=S16LE,layout=interleaved,rate=" + QByteArray::number(SoundPiece::Rate)
            + ",channels=" + QByteArray::number(first.channels) + places + " ! audioconvert ! audioresample ! volume name=volume ! " + output + " name=output").constData(), nullptr));
        if (!m_line)
            return;
        m_samples.reset(part("samples"));
        m_volume.reset(part("volume"));
        const Element device(part("output"), gst_object_unref);
        if (device && g_object_class_find_property(G_OBJECT_GET_CLASS(device.get()), "sync"))
            g_object_set(device.get(), "sync", gboolean(first.isInStep != 0), nullptr);
        const std::unique_ptr<GstBus, void (*)(gpointer)> bus(gst_element_get_bus(m_line.get()), gst_object_unref);
        gst_bus_set_flushing(bus.get(), TRUE); // nobody reads what it tells
        // Times are those of the clock, whose beginning is that of the machine.
        const std::unique_ptr<GstClock, void (*)(gpointer)> clock(gst_system_clock_obtain(), gst_object_unref);
        gst_pipeline_use_clock(GST_PIPELINE(m_line.get()), clock.get());
        // Without this the pipeline would set a base time of its own when it begins to play. With
        // base time 0 a buffer's timestamp is directly a reading of the clock.
        gst_element_set_start_time(m_line.get(), GST_CLOCK_TIME_NONE);
        gst_element_set_base_time(m_line.get(), 0);
        gst_element_set_state(m_line.get(), GST_STATE_PLAYING);
    }
    ~Device()
    {
        if (m_line)
            gst_element_set_state(m_line.get(), GST_STATE_NULL);
    }
    void setVolume(double volume)
    {
        if (m_volume)
            g_object_set(m_volume.get(), "volume", volume, nullptr);
    }
    bool fits(const SoundPiece &piece) const { return unsigned(piece.channels) == m_channels; }
    /// False if it takes no more.
    bool play(const SoundPiece &piece, int count)
    {
        // A second and a half of sound: for two channels Rate * 2 * 2 * 3 / 2, so 6 * Rate bytes.
        // When that much waits, the output counts as stuck.
        const guint64 stuck = guint64(SoundPiece::Rate) * m_channels * sizeof(qint16) * 3 / 2;
        guint64 waiting = 0;
        if (!m_samples)
            return false;
        g_object_get(m_samples.get(), "current-level-bytes", &waiting, nullptr);
        if (waiting >= stuck)
            return false;
        const std::unique_ptr<GstBuffer, void (*)(GstBuffer *)> samples(gst_buffer_new_memdup(piece.samples, gsize(count) * m_channels * sizeof(qint16)), gst_buffer_unref);
        GST_BUFFER_PTS(samples.get()) = GstClockTime(piece.time);
        GST_BUFFER_DURATION(samples.get()) = gst_util_uint64_scale(guint64(count), GST_SECOND, SoundPiece::Rate);
        GstFlowReturn taken = GST_FLOW_OK;
        // The signal takes a reference of its own, so the pointer above still has to release ours.
        g_signal_emit_by_name(m_samples.get(), "push-buffer", samples.get(), &taken);
        return taken == GST_FLOW_OK;
    }

    const quint32 orders;

private:
    const unsigned m_channels;
    GstElement *part(const char *name) const { return gst_bin_get_by_name(GST_BIN(m_line.get()), name); }

    Element m_line, m_samples, m_volume;
};

}

// m_worker is declared last, so both atomics are ready before the thread reads them.
SoundOutput::SoundOutput(int socket)
    : m_worker([this, socket] { work(socket); })
{
}

SoundOutput::~SoundOutput() { m_worker.join(); }

void SoundOutput::work(int socket)
{
    constexpr int Often = 20, Rest = 1000; // milliseconds
    std::unique_ptr<Device> device;
    QElapsedTimer sinceHeard, sinceMade;
    SoundPiece piece;
    for (;;) {
        pollfd wait { socket, POLLIN, 0 };
        // With a device it wakes every 20 milliseconds, so that a new volume or forgetBefore()
        // takes effect without a new piece; without one it sleeps until something comes.
        const int isThere = ::poll(&wait, 1, device ? Often : -1);
        // Destroying the device also silences what it still has queued.
        if (device && (device->orders < m_first || (isThere == 0 && sinceHeard.hasExpired(Rest))))
            device.reset();
        if (device)
            device->setVolume(m_volume);
        if (isThere <= 0)
            continue;
        const ssize_t size = ::recv(socket, &piece, sizeof piece, 0);
        if (size <= 0)
            return;
        // Counts sample frames from the bytes that came: 400 bytes of samples in two channels make
        // 400 / 4 = 100. Impossible pieces count 0.
        const int count = isPossible(piece) ? int((size - ssize_t(offsetof(SoundPiece, samples))) / ssize_t(piece.channels * sizeof(qint16))) : 0;
        if (count <= 0 || piece.orders < m_first)
            continue;
        if (device && !device->fits(piece))
            device.reset();
        if (!device) {
            startSoundEngine();
            device = std::make_unique<Device>(piece);
            device->setVolume(m_volume);
            sinceMade.start();
        }
        // In the device's first second a refusal only loses the piece. Later it costs the device,
        // and the next piece makes another, so refusals alone lead to no more than one attempt a
        // second.
        if (!device->play(piece, count) && sinceMade.hasExpired(Rest))
            device.reset();
        sinceHeard.start(); // only now: busy machines need as long to make a device, and its first samples would go with it
    }
}
