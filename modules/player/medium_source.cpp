/*
 * Gives GStreamer a source element whose bytes come through a socket instead of a file. teach()
 * registers it for "medium" addresses; setSocket() and open() must come before anything is read,
 * as without a socket and a size there is nothing to fetch. All elements share the one Medium of
 * the process: fill() first has it check that the medium can be played and then reads from it
 * piece by piece. A flag in each element lets GStreamer break off a wait.
 */
#include <gst/base/gstbasesrc.h>

#include "modules/player/medium_source.h"

#include "core/base/playable_medium.h"
#include "modules/player/room_messages.h"

#include <algorithm>
#include <cstddef>
#include <mutex>

#include <poll.h>
#include <sys/socket.h>

namespace {

using IsStopped = std::atomic<bool>;

/// Asks for whole pieces and keeps the last one, as decoders take a few bytes at a time.
class Medium {
public:
    int socket = -1;
    std::atomic<qint64> size { 0 };
    std::atomic<int> turn { 0 };
    // Rises with each read and each round of waiting, so it goes on rising while a slow answer is
    // awaited.
    std::atomic<quint64> progress { 0 };

    /// Fewer at the end, and when somebody stops it.
    QByteArray read(qint64 place, qint64 count, const IsStopped &isStopped)
    {
        const std::lock_guard<std::mutex> guard(m_lock);
        ++progress;
        QByteArray bytes;
        const qint64 end = std::min(place + count, size.load());
        while (place < end) {
            // Rounds down to the start of a piece. If Most were 1000, place 2300 would need the
            // piece at 2000, and the part would begin 300 bytes into it.
            const qint64 begin = place / BytesFound::Most * BytesFound::Most;
            if (m_begin != begin && !fetch(begin, isStopped))
                break;
            const QByteArray part = m_piece.mid(int(place - begin), int(end - place));
            // The piece is shorter than its place promised. Without this the loop would turn
            // forever at the same place.
            if (part.isEmpty())
                break;
            bytes += part;
            place += part.size();
        }
        return bytes;
    }
    bool isPlayable(const IsStopped &isStopped)
    {
        // Only a yes is kept, so a check that was broken off is made again next time. It must not
        // hold m_lock, which read() takes itself.
        if (!m_isPlayable) {
            const QByteArray description = descriptionOfMedium([&](qint64 place, qint64 count) { return read(place, count, isStopped); });
            turn = turnOfFilm(description);
            m_isPlayable = !isStopped && isPlayableMedium(description);
        }
        return m_isPlayable;
    }

private:
    bool fetch(qint64 begin, const IsStopped &isStopped)
    {
        constexpr int Often = 20; // milliseconds
        const BytesWanted wanted { ++m_requests, BytesFound::Most, begin };
        // The kept piece counts as gone until the right answer is here, so a fetch that fails
        // leaves nothing that could be taken for it.
        m_begin = -1;
        ssize_t size = ::send(socket, &wanted, sizeof wanted, MSG_NOSIGNAL);
        for (pollfd wait { socket, POLLIN, 0 }; size > 0 && !isStopped;) {
            ++progress;
            // Waits in short steps, so that isStopped is noticed within about 20 ms.
            if (::poll(&wait, 1, Often) <= 0)
                continue;
            size = ::recv(socket, &m_found, sizeof m_found, 0);
            // An answer with an older number belongs to a fetch that was broken off; it is dropped
            // and the waiting goes on. One with the right number but no bytes ends the loop with
            // m_begin still -1, and the fetch has failed.
            if (size > ssize_t(offsetof(BytesFound, bytes)) && m_found.request == m_requests) {
                m_begin = begin;
                m_piece = QByteArray(m_found.bytes, int(size - ssize_t(offsetof(BytesFound, bytes))));
            }
            if (m_found.request == m_requests)
                break;
        }
        return m_begin == begin;
    }

    std::mutex m_lock;
    BytesFound m_found;
    quint32 m_requests = 0;
    qint64 m_begin = -1; ///< of the piece that is kept
    QByteArray m_piece;
    std::atomic<bool> m_isPlayable { false };
};

Medium &medium()
{
    static Medium medium;
    return medium;
}

// The engine's own way to tell it of a source.

struct Source {
    // Must come first, as GObject treats a pointer to this struct as one to its base.
    GstBaseSrc base;
    // A pointer, because GObject allocates the struct without running C++ constructors:
    // source_init() makes the flag and finish() deletes it.
    IsStopped *isStopped;
};
struct SourceClass {
    GstBaseSrcClass base;
};

void beginUri(gpointer face, gpointer);
// Declares source_get_type() and source_parent_class and calls source_init() and
// source_class_init() by these names, so they can't be renamed alone.
G_DEFINE_TYPE_WITH_CODE(Source, source, GST_TYPE_BASE_SRC, G_IMPLEMENT_INTERFACE(GST_TYPE_URI_HANDLER, beginUri))

Source *sourceOf(gpointer element) { return static_cast<Source *>(element); }

void source_init(Source *source)
{
    source->isStopped = new IsStopped(false);
    gst_base_src_set_blocksize(&source->base, BytesFound::Most);
}

void finish(GObject *object)
{
    delete sourceOf(object)->isStopped;
    // Comes last, as the parent's finalize ends in freeing the object.
    G_OBJECT_CLASS(source_parent_class)->finalize(object);
}

GstFlowReturn fill(GstBaseSrc *element, guint64 place, guint count, GstBuffer *buffer)
{
    const IsStopped &isStopped = *sourceOf(element)->isStopped;
    const bool isPlayable = medium().isPlayable(isStopped);
    const QByteArray bytes = isPlayable ? medium().read(qint64(place), count, isStopped) : QByteArray();
    // Asked before the rest: a read that was broken off also brings too little, and that must not
    // pass for the end or for a wrong medium.
    if (isStopped)
        return GST_FLOW_FLUSHING;
    if (!isPlayable) {
        GST_ELEMENT_ERROR(element, STREAM, WRONG_TYPE, (nullptr), ("no medium of its own"));
        return GST_FLOW_ERROR;
    }
    if (bytes.isEmpty())
        return GST_FLOW_EOS;
    gst_buffer_fill(buffer, 0, bytes.constData(), gsize(bytes.size()));
    // Near the end fewer bytes come than the buffer has room for, and what follows them must not
    // count as data.
    gst_buffer_set_size(buffer, bytes.size());
    GST_BUFFER_OFFSET(buffer) = place; // films of camcorders begin where this says
    return GST_FLOW_OK;
}

void source_class_init(SourceClass *source)
{
    static GstStaticPadTemplate pad = GST_STATIC_PAD_TEMPLATE("src", GST_PAD_SRC, GST_PAD_ALWAYS, GST_STATIC_CAPS_ANY);
    gst_element_class_add_static_pad_template(GST_ELEMENT_CLASS(source), &pad);
    gst_element_class_set_static_metadata(GST_ELEMENT_CLASS(source), "Medium", "Source", "Reads what the program has opened", "Vyn");
    G_OBJECT_CLASS(source)->finalize = finish;
    source->base.is_seekable = [](GstBaseSrc *) -> gboolean { return TRUE; };
    source->base.get_size = [](GstBaseSrc *, guint64 *size) -> gboolean {
        *size = guint64(medium().size);
        return TRUE;
    };
    // Called from another thread while fill() may be waiting. The assignment gives the value that
    // was set, so this answers TRUE, as does unlock_stop through its negation.
    source->base.unlock = [](GstBaseSrc *element) -> gboolean { return *sourceOf(element)->isStopped = true; };
    source->base.unlock_stop = [](GstBaseSrc *element) -> gboolean { return !(*sourceOf(element)->isStopped = false); };
    source->base.fill = fill;
}

void beginUri(gpointer face, gpointer)
{
    auto *handler = static_cast<GstURIHandlerInterface *>(face);
    handler->get_type = [](GType) { return GST_URI_SRC; };
    handler->get_protocols = [](GType) -> const gchar *const * {
        static const gchar *const protocols[] = { "medium", nullptr };
        return protocols;
    };
    handler->get_uri = [](GstURIHandler *) { return g_strdup(MediumSource::Address); };
    // There is one medium for the whole process, so the address makes no difference and is not
    // kept.
    handler->set_uri = [](GstURIHandler *, const gchar *, GError **) -> gboolean { return TRUE; };
}

constexpr char Element[] = "mediumsource";

}

void MediumSource::teach() { gst_element_register(nullptr, Element, GST_RANK_PRIMARY, source_get_type()); }
void MediumSource::setSocket(int socket) { medium().socket = socket; }

void MediumSource::open(qint64 size) { medium().size = size; }
quint64 MediumSource::progress() { return medium().progress; }
int MediumSource::turn() { return medium().turn; }
bool MediumSource::isIt(const char *element) { return qstrcmp(element, Element) == 0; }
