#include <gst/base/gstbasesrc.h>

#include "modules/player/medium_bytes.h"

#include "core/base/playable_medium.h"
#include "core/base/temporary_files.h"
#include "core/runtime/thread_pool.h"

#include <QUuid>

#include <algorithm>
#include <chrono>
#include <vector>

static constexpr char Protocol[] = "medium";

static std::mutex s_lock;
static std::vector<std::weak_ptr<MediumBytes>> s_known;

/// Null when there is none. Under the lock.
template <class Wanted> static std::shared_ptr<MediumBytes> findKnown(const Wanted &wanted)
{
    for (const auto &known : s_known) {
        std::shared_ptr<MediumBytes> bytes = known.lock();
        if (bytes && wanted(*bytes))
            return bytes;
    }
    return nullptr;
}

std::shared_ptr<MediumBytes> MediumBytes::of(const zbase::ByteSourcePtr &data)
{
    const std::lock_guard<std::mutex> guard(s_lock);
    if (auto known = findKnown([&](const MediumBytes &bytes) { return bytes.m_data == data; }))
        return known;
    const std::shared_ptr<MediumBytes> made(new MediumBytes(data));
    s_known.erase(std::remove_if(s_known.begin(), s_known.end(), [](const auto &old) { return old.expired(); }), s_known.end());
    s_known.push_back(made);
    if (!made->m_unpacked)
        return made;
    zavlite::KThreadPool::globalInstance()->post([data, wanted = std::weak_ptr<MediumBytes>(made)] {
        data->copyTo([&wanted](const QByteArray &piece) {
            const std::shared_ptr<MediumBytes> bytes = wanted.lock();
            return bytes && bytes->take(piece);
        });
        if (const std::shared_ptr<MediumBytes> bytes = wanted.lock())
            bytes->take({});
    });
    return made;
}

MediumBytes::MediumBytes(const zbase::ByteSourcePtr &data)
    : m_data(data)
    , m_name(QUuid::createUuid().toString(QUuid::WithoutBraces))
    , m_unpacked(data->readFrom(0, 1).isEmpty() ? namelessFile(data->size()) : nullptr)
{
}

MediumBytes::~MediumBytes() = default;

QUrl MediumBytes::url() const { return QUrl(QStringLiteral("%1:///%2").arg(QLatin1String(Protocol)).arg(m_name)); }

/// Empty: nothing more comes.
bool MediumBytes::take(const QByteArray &piece)
{
    const bool isWritten = m_unpacked->write(piece) == piece.size() && m_unpacked->flush();
    const std::lock_guard<std::mutex> guard(m_lock);
    m_isOver = !isWritten || piece.isEmpty();
    m_length += m_isOver ? 0 : piece.size();
    m_grown.notify_all();
    return isWritten;
}

QByteArray MediumBytes::read(int64_t place, int64_t count, const std::atomic<bool> &isStopped) const
{
    constexpr std::chrono::milliseconds Moment(20);
    if (!m_unpacked) {
        // The window waits for this thread when it stops a player, and the document may lie on a server that falls silent.
        auto piece = zavlite::KThreadPool::globalInstance()->submit([data = m_data, place, count] { return data->readFrom(place, count); });
        while (piece.wait_for(Moment) != std::future_status::ready) {
            if (isStopped)
                return {};
        }
        try {
            return piece.get();
        } catch (const std::future_error &) { // the program ends
            return {};
        }
    }
    std::unique_lock<std::mutex> guard(m_lock);
    while (!m_isOver && !isStopped && m_length < place + count)
        m_grown.wait_for(guard, Moment);
    const int64_t length = std::min(count, m_length - place);
    return isStopped || length <= 0 ? QByteArray() : readAt(*m_unpacked, place, length);
}

bool MediumBytes::isPlayable(const std::atomic<bool> &isStopped)
{
    if (m_isPlayable)
        return true;
    const QByteArray description = descriptionOfMedium([&](qint64 place, qint64 count) { return read(place, count, isStopped); });
    m_turn = turnOfFilm(description);
    m_isPlayable = !isStopped && isPlayableMedium(description);
    return m_isPlayable;
}

// The engine's own way to tell it of a source.

namespace {

struct Source {
    GstBaseSrc base;
    std::shared_ptr<MediumBytes> *bytes;
    std::atomic<bool> *isStopped;
};
struct SourceClass {
    GstBaseSrcClass base;
};

void beginUri(gpointer face, gpointer);
G_DEFINE_TYPE_WITH_CODE(Source, source, GST_TYPE_BASE_SRC, G_IMPLEMENT_INTERFACE(GST_TYPE_URI_HANDLER, beginUri))

Source *sourceOf(gpointer element) { return static_cast<Source *>(element); }

void source_init(Source *source)
{
    source->bytes = new std::shared_ptr<MediumBytes>;
    source->isStopped = new std::atomic<bool>(false);
    constexpr guint Piece = 1 << 16;
    gst_base_src_set_blocksize(&source->base, Piece);
}

void finish(GObject *object)
{
    delete sourceOf(object)->bytes;
    delete sourceOf(object)->isStopped;
    G_OBJECT_CLASS(source_parent_class)->finalize(object);
}

GstFlowReturn fill(GstBaseSrc *element, guint64 place, guint count, GstBuffer *buffer)
{
    const std::atomic<bool> &isStopped = *sourceOf(element)->isStopped;
    MediumBytes &medium = **sourceOf(element)->bytes;
    const bool isPlayable = medium.isPlayable(isStopped);
    const QByteArray bytes = isPlayable ? medium.read(int64_t(place), count, isStopped) : QByteArray();
    if (isStopped)
        return GST_FLOW_FLUSHING;
    if (!isPlayable) {
        GST_ELEMENT_ERROR(element, STREAM, WRONG_TYPE, (nullptr), ("no medium of its own"));
        return GST_FLOW_ERROR;
    }
    if (bytes.isEmpty())
        return GST_FLOW_EOS;
    gst_buffer_fill(buffer, 0, bytes.constData(), gsize(bytes.size()));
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
    source->base.get_size = [](GstBaseSrc *element, guint64 *size) -> gboolean {
        *size = guint64((*sourceOf(element)->bytes)->size());
        return TRUE;
    };
    source->base.start = [](GstBaseSrc *element) -> gboolean { return *sourceOf(element)->bytes != nullptr; };
    source->base.unlock = [](GstBaseSrc *element) -> gboolean { return *sourceOf(element)->isStopped = true; };
    source->base.unlock_stop = [](GstBaseSrc *element) -> gboolean { return !(*sourceOf(element)->isStopped = false); };
    source->base.fill = fill;
}

void beginUri(gpointer face, gpointer)
{
    auto *handler = static_cast<GstURIHandlerInterface *>(face);
    handler->get_type = [](GType) { return GST_URI_SRC; };
    handler->get_protocols = [](GType) -> const gchar *const * {
        static const gchar *const protocols[] = { Protocol, nullptr };
        return protocols;
    };
    handler->get_uri = [](GstURIHandler *element) -> gchar * {
        const auto &bytes = *sourceOf(element)->bytes;
        return bytes ? g_strdup(bytes->url().toEncoded().constData()) : nullptr;
    };
    handler->set_uri = [](GstURIHandler *element, const gchar *uri, GError **error) -> gboolean {
        const std::lock_guard<std::mutex> guard(s_lock);
        auto &bytes = *sourceOf(element)->bytes;
        bytes = findKnown([uri](const MediumBytes &known) { return known.url().toEncoded() == uri; });
        if (!bytes) // the engine reads it without a look
            g_set_error_literal(error, GST_URI_ERROR, GST_URI_ERROR_BAD_URI, "gone");
        return bytes != nullptr;
    };
}

}

static constexpr char OwnSource[] = "mediumsource";
void teachEngineOwnSource() { gst_element_register(nullptr, OwnSource, GST_RANK_PRIMARY, source_get_type()); }
bool isOwnSource(const char *element) { return qstrcmp(element, OwnSource) == 0; }
