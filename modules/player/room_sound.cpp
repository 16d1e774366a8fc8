/*
 * Implements a GStreamer audio sink that plays nothing itself: it stamps 16-bit samples with the
 * clock time at which they should be heard and sends them over a socket, cut into packets. Buffers
 * reach render, which trims them to the segment, sends them and keeps a copy until they have been
 * heard. Going from paused to playing sends the kept pieces again under the new base time, while a
 * flush or a return to ready drops them. The socket, the step flag and the order number are shared
 * by all sinks of the process. The element has to be registered through teach before a pipeline
 * can ask for it by name.
 */
#include <gst/base/gstbasesink.h>

#include "modules/player/room_sound.h"

#include "modules/player/room_messages.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <deque>
#include <mutex>
#include <vector>

#include <sys/socket.h>

namespace {

constexpr GstClockTime Ahead = 300 * GST_MSECOND; ///< busy machines are late

int s_socket = -1;
std::atomic<bool> s_isInStep { false };
std::atomic<quint32> s_orders { 0 };

struct Kept {
    GstClockTime begin, end; ///< since the player began, without its pauses
    // Kept with the samples, because the format may change while older pieces still wait.
    int channels;
    quint32 places;
    std::vector<char> samples;
};

/// A pause silences at once what was sent ahead. That comes again when it goes on.
struct Own {
    // Guards the kept pieces, which the streaming thread adds and a state change sends again or
    // drops.
    std::mutex lock;
    std::deque<Kept> kept;
    // Running time at which the last piece ends. 0 means that there is nothing whose end must be
    // waited for.
    GstClockTime end = 0;
    int channels = 2;
    quint32 places = 0;
};

struct Output {
    GstBaseSink base;
    // GObject hands out zeroed memory and runs no C++ constructors, so the C++ members live behind
    // a pointer that output_init fills and finish deletes.
    Own *own;
};
struct OutputClass {
    GstBaseSinkClass base;
};
G_DEFINE_TYPE(Output, output, GST_TYPE_BASE_SINK)

Own &ownOf(gpointer element) { return *static_cast<Output *>(element)->own; }

/// What is heard now, counted as it is kept.
GstClockTime heardBy(GstBaseSink *sink)
{
    // With a base time of 10 s, no latency and the clock at 12 s, 2 s have been heard. This relies
    // on the pipeline's clock counting as gst_util_get_timestamp does.
    const GstClockTime begin = gst_element_get_base_time(GST_ELEMENT(sink)) + gst_base_sink_get_latency(sink), now = gst_util_get_timestamp();
    // The times are unsigned, so a moment before the beginning has to become 0 instead of wrapping
    // round.
    return now > begin ? now - begin : 0;
}

void send(GstBaseSink *sink, const Kept &kept)
{
    const GstClockTime begin = gst_element_get_base_time(GST_ELEMENT(sink)) + gst_base_sink_get_latency(sink) + kept.begin;
    SoundPiece piece;
    piece.orders = s_orders;
    piece.isInStep = s_isInStep;
    piece.channels = kept.channels;
    piece.places = kept.places;
    // Rounded down to whole frames, so that no packet splits one: with six channels a frame has 12
    // bytes, and room for 1000 would be used up to 996.
    const gsize frame = gsize(kept.channels) * sizeof(qint16), most = sizeof piece.samples / frame * frame;
    for (gsize at = 0; at < kept.samples.size();) {
        const gsize count = std::min(kept.samples.size() - at, most);
        std::memcpy(piece.samples, kept.samples.data() + at, count);
        // Each packet has its own time, counted from the piece's first frame: at 48000 frames a
        // second, frame 4800 comes 100 ms later.
        piece.time = qint64(begin + gst_util_uint64_scale(at / frame, GST_SECOND, SoundPiece::Rate));
        ::send(s_socket, &piece, offsetof(SoundPiece, samples) + count, MSG_NOSIGNAL);
        at += count;
    }
}

void output_init(Output *output)
{
    output->own = new Own;
    gst_base_sink_set_sync(&output->base, TRUE);
    // The base class calls render this much before a buffer's time: what should be heard at 5 s is
    // sent at about 4.7 s.
    gst_base_sink_set_render_delay(&output->base, Ahead);
}

void finish(GObject *object)
{
    delete static_cast<Output *>(static_cast<gpointer>(object))->own;
    G_OBJECT_CLASS(output_parent_class)->finalize(object);
}

GstFlowReturn render(GstBaseSink *sink, GstBuffer *buffer)
{
    const auto lasts = [](gsize frames) { return gst_util_uint64_scale(frames, GST_SECOND, SoundPiece::Rate); };
    const GstSegment &segment = sink->segment;
    Own &own = ownOf(sink);
    const gsize frame = gsize(own.channels) * sizeof(qint16);
    GstMapInfo bytes;
    if (!GST_BUFFER_PTS_IS_VALID(buffer) || !gst_buffer_map(buffer, &bytes, GST_MAP_READ))
        return GST_FLOW_OK;
    // Decoders give whole packets, of which a jump or a cut may want a part.
    const GstClockTime time = GST_BUFFER_PTS(buffer), first = std::max<GstClockTime>(time, segment.start);
    // For a buffer at 1.00 s and a segment from 1.01 s, 480 frames or 1920 bytes of stereo are
    // left out. A buffer wholly before the start is cut to nothing and dropped below.
    const gsize from = std::min(bytes.size, gsize(gst_util_uint64_scale(first - time, SoundPiece::Rate, GST_SECOND)) * frame);
    Kept kept { gst_segment_to_running_time(&segment, GST_FORMAT_TIME, first), 0, own.channels, own.places,
        { reinterpret_cast<const char *>(bytes.data) + from, reinterpret_cast<const char *>(bytes.data) + bytes.size } };
    gst_buffer_unmap(buffer, &bytes);
    if (kept.samples.empty() || !GST_CLOCK_TIME_IS_VALID(kept.begin))
        return GST_FLOW_OK;
    kept.end = kept.begin + lasts(kept.samples.size() / frame);
    // Held while sending too, so that a state change can't mix older pieces into this one.
    const std::lock_guard<std::mutex> guard(own.lock);
    const GstClockTime heard = heardBy(sink);
    // The oldest lie in front. One that is still sounding stays whole.
    while (!own.kept.empty() && own.kept.front().end < heard)
        own.kept.pop_front();
    own.end = kept.end;
    send(sink, kept);
    own.kept.push_back(std::move(kept));
    return GST_FLOW_OK;
}

void forget(Own *own)
{
    const std::lock_guard<std::mutex> guard(own->lock);
    own->kept.clear();
    own->end = 0;
}

GstStateChangeReturn change(GstElement *element, GstStateChange change)
{
    Own &own = ownOf(element);
    // The pipeline has set the new base time by now, so send gives the kept pieces fresh times.
    // Where the pause fell inside a piece, its beginning goes out again with times already past.
    if (change == GST_STATE_CHANGE_PAUSED_TO_PLAYING) {
        const std::lock_guard<std::mutex> guard(own.lock);
        for (const Kept &kept : own.kept)
            send(GST_BASE_SINK(element), kept);
    }
    const GstStateChangeReturn changed = GST_ELEMENT_CLASS(output_parent_class)->change_state(element, change);
    if (change == GST_STATE_CHANGE_PLAYING_TO_PAUSED) {
        const std::lock_guard<std::mutex> guard(own.lock);
        // Must be counted at the pause itself: the clock runs on against the old base time, and
        // later everything would seem heard.
        const GstClockTime heard = heardBy(GST_BASE_SINK(element));
        while (!own.kept.empty() && own.kept.front().end < heard)
            own.kept.pop_front();
    }
    // Comes after the base class has stopped the streaming, or render could add another piece.
    if (change == GST_STATE_CHANGE_PAUSED_TO_READY)
        forget(&own);
    return changed;
}

void output_class_init(OutputClass *output)
{
    // The frame arithmetic relies on these caps: two bytes a sample, channels side by side, one
    // rate.
    static GstStaticPadTemplate pad = GST_STATIC_PAD_TEMPLATE("sink", GST_PAD_SINK, GST_PAD_ALWAYS,
        GST_STATIC_CAPS("audio/x-raw,format=S16LE,layout=interleaved,rate=48000,channels=[1,8]"));
    gst_element_class_add_static_pad_template(GST_ELEMENT_CLASS(output), &pad);
    gst_element_class_set_static_metadata(GST_ELEMENT_CLASS(output), "Sound", "Sink/Audio", "Sends samples to the program", "Vyn");
    G_OBJECT_CLASS(output)->finalize = finish;
    GST_ELEMENT_CLASS(output)->change_state = change;
    // It would say that it needs more time than it is given, though that is only to be ahead.
    GST_ELEMENT_CLASS(output)->query = [](GstElement *element, GstQuery *query) -> gboolean {
        if (GST_QUERY_TYPE(query) != GST_QUERY_LATENCY)
            return GST_ELEMENT_CLASS(output_parent_class)->query(element, query);
        gst_query_set_latency(query, FALSE, 0, GST_CLOCK_TIME_NONE);
        return TRUE;
    };
    output->base.set_caps = [](GstBaseSink *sink, GstCaps *format) -> gboolean {
        const GstStructure *description = gst_caps_get_structure(format, 0);
        Own &own = ownOf(sink);
        // Stays 0 when the caps name no places for the channels.
        guint64 places = 0;
        gst_structure_get(description, "channel-mask", GST_TYPE_BITMASK, &places, nullptr);
        own.places = quint32(places);
        return gst_structure_get_int(description, "channels", &own.channels) && own.channels > 0;
    };
    output->base.render = render;
    output->base.event = [](GstBaseSink *sink, GstEvent *event) -> gboolean {
        if (GST_EVENT_TYPE(event) == GST_EVENT_FLUSH_STOP)
            forget(&ownOf(sink));
        return GST_BASE_SINK_CLASS(output_parent_class)->event(sink, event);
    };
    // The end isn't there until the last piece is heard.
    output->base.wait_event = [](GstBaseSink *sink, GstEvent *event) -> GstFlowReturn {
        const GstFlowReturn waited = GST_BASE_SINK_CLASS(output_parent_class)->wait_event(sink, event);
        const GstClockTime end = GST_EVENT_TYPE(event) == GST_EVENT_EOS ? ownOf(sink).end : 0;
        // The base class takes the render delay off the time it waits for, so it is added here: an
        // end at 5 s is asked for as 5.3 s.
        return waited == GST_FLOW_OK && end ? gst_base_sink_wait(sink, end + Ahead, nullptr) : waited;
    };
}

}

// Without a rank no automatic choice picks this sink; it has to be named.
void RoomSound::teach() { gst_element_register(nullptr, Element, GST_RANK_NONE, output_get_type()); }
void RoomSound::setSocket(int socket) { s_socket = socket; }
void RoomSound::setInStep(bool isInStep) { s_isInStep = isInStep; }
void RoomSound::setOrders(quint32 orders) { s_orders = orders; }
