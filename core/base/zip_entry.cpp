/*
 * Unpacks one entry of a zip package that lies in an IStream and hands its bytes back as a new
 * stream. minizip reads the archive; the small callbacks turn its reads and seeks into calls on
 * the IStream, which travels through them as the opaque pointer. Writing answers 0 bytes, since
 * packages are only read here.
 */
#include "core/base/files.h"
#include "core/base/stream.h"
#include "core/base/strings.h"

#include <minizip/unzip.h>

namespace {

// The package is read through the stream, so that a large one need not lie in memory.
void *openStream(void *, const void *stream, int)
{
    return const_cast<void *>(stream);
}
uLong readStream(void *, void *stream, void *buffer, uLong size)
{
    uint32_t read = 0;
    static_cast<IStream *>(stream)->Read(buffer, uint32_t(size), &read);
    return read;
}
uLong writeStream(void *, void *, const void *, uLong)
{
    return 0;
}
ZPOS64_T tellStream(void *, void *stream)
{
    uint64_t position = 0;
    static_cast<IStream *>(stream)->Seek(0, STREAM_SEEK_CUR, &position);
    return position;
}
long seekStream(void *, void *stream, ZPOS64_T offset, int origin)
{
    const uint32_t from = origin == ZLIB_FILEFUNC_SEEK_SET ? STREAM_SEEK_SET
        : origin == ZLIB_FILEFUNC_SEEK_CUR                 ? STREAM_SEEK_CUR
                                                           : STREAM_SEEK_END;
    return SUCCEEDED(static_cast<IStream *>(stream)->Seek(int64_t(offset), from, nullptr)) ? 0 : -1;
}
// Serves as the close callback, too, so that closing the archive leaves the caller's stream open
// and its references as they were.
int noError(void *, void *)
{
    return 0;
}

}

HRESULT _XExtractFileByStream(IStream *package, const WCHAR *entry, int, IStream **out)
{
    constexpr int LongestEntry = 256 * 1024 * 1024;
    if (!package || !out)
        return E_INVALIDARG;
    *out = nullptr;
    zlib_filefunc64_def functions { openStream, readStream, writeStream, tellStream, seekStream, noError, noError, nullptr };
    unzFile zip = unzOpen2_64(package, &functions);
    if (!zip)
        return E_FAIL;
    QByteArray data;
    // The 2 makes minizip compare names without regard to case.
    bool good = unzLocateFile(zip, toQString(entry).toUtf8().constData(), 2) == UNZ_OK && unzOpenCurrentFile(zip) == UNZ_OK;
    while (good) {
        char buffer[32 * 1024];
        const int count = unzReadCurrentFile(zip, buffer, sizeof buffer);
        if (count == 0)
            break;
        // Counts the bytes that really came out, not the size that the archive claims; a negative
        // count is an error of minizip.
        good = count > 0 && data.size() + count <= LongestEntry;
        data.append(buffer, std::max(count, 0));
    }
    // Closing compares the checksum.
    good = good && unzCloseCurrentFile(zip) == UNZ_OK;
    unzClose(zip);
    return good ? createStreamOnBytes(data, out) : E_FAIL;
}
