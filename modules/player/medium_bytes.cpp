/*
 * Gives decoders the bytes of a medium from any place, whether it can be read where it lies or has
 * to be unpacked first. of() hands the same object to all who play the same data; for packed data
 * it also starts a job that fills a nameless file through take(). read() asks the source itself or
 * waits for that job, and m_lock with m_grown joins the two sides.
 */
#include "modules/player/medium_bytes.h"

#include "core/base/temporary_files.h"
#include "core/runtime/thread_pool.h"

#include <algorithm>
#include <chrono>
#include <vector>

static std::mutex s_lock;
// Weak, so that the list keeps no medium alive. Entries that have ended are removed when the next
// medium is made.
static std::vector<std::weak_ptr<MediumBytes>> s_known;

std::shared_ptr<MediumBytes> MediumBytes::of(const zbase::ByteSourcePtr &data)
{
    const std::lock_guard<std::mutex> guard(s_lock);
    for (const auto &known : s_known) {
        if (std::shared_ptr<MediumBytes> bytes = known.lock(); bytes && bytes->m_data == data)
            return bytes;
    }
    const std::shared_ptr<MediumBytes> made(new MediumBytes(data));
    s_known.erase(std::remove_if(s_known.begin(), s_known.end(), [](const auto &old) { return old.expired(); }), s_known.end());
    s_known.push_back(made);
    if (!made->m_unpacked)
        return made;
    // The job holds the medium only weakly: once the last player lets go, the callback answers
    // false instead of writing on.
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

// A source that gives nothing for its first byte is taken for a packed one.
MediumBytes::MediumBytes(const zbase::ByteSourcePtr &data)
    : m_data(data)
    , m_unpacked(data->readFrom(0, 1).isEmpty() ? namelessFile(data->size()) : nullptr)
{
}

MediumBytes::~MediumBytes() = default;

/// Empty: nothing more comes.
bool MediumBytes::take(const QByteArray &piece)
{
    // Written and flushed before m_length grows, so that readers find in the file all that the
    // length promises. A failed write ends the medium there, and what came before stays readable.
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
    // Looks up every 20 ms as well, since whoever sets isStopped doesn't notify m_grown.
    while (!m_isOver && !isStopped && m_length < place + count)
        m_grown.wait_for(guard, Moment);
    // With 1000 bytes unpacked in all, 300 wanted at 900 give 100, and at 1200 none.
    const int64_t length = std::min(count, m_length - place);
    return isStopped || length <= 0 ? QByteArray() : readAt(*m_unpacked, place, length);
}
