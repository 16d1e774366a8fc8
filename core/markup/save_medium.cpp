/*
 * Saves what a callback writes to a named file or, by way of a buffer in memory, to a stream. When
 * the key has a password, a locker stands between the callback and the target, alike for both.
 */
#include "core/markup/save_medium.h"

#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"

#include <QBuffer>
#include <QFile>

namespace opc {

static HRESULT writeFile(const QString &path, const std::function<HRESULT(QIODevice *)> &write)
{
    QFile file(path);
    // Parts of the document may still lie in a file of that name: it must not change under them.
    if (file.size())
        file.remove();
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate))
        return fileErrorToResult(errorOf(file));
    const HRESULT result = write(&file);
    // Flushing shows errors of bytes that still lay in the buffer. An error of the file wins over
    // the callback's own result.
    const int error = FAILED(result) || !file.flush() ? errorOf(file) : 0;
    return error ? fileErrorToResult(error) : result;
}

HRESULT saveTo(const tagFILTERMEDIUM *medium, const PackageKey &key, const std::function<HRESULT(QIODevice *)> &write, int64_t expected)
{
    const auto writeTo = [&](QIODevice *device) -> HRESULT {
        if (key.password.isEmpty())
            return write(device);
        PackageLocker locker(key, expected);
        const HRESULT result = locker.isOpen() ? write(&locker) : STG_E_WRITEFAULT;
        if (SUCCEEDED(result) && locker.finish(device))
            return result;
        // The locker's own problem comes first, then the callback's; a failure that neither
        // explains still becomes an error.
        const HRESULT problem = locker.problem();
        return FAILED(problem) ? problem : FAILED(result) ? result : STG_E_WRITEFAULT;
    };
    if (medium->kind == MediumFile)
        return writeFile(QString::fromUtf16(medium->name), writeTo);
    // The stream gets nothing until all has been written well.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    const HRESULT result = medium->kind == MediumStream ? writeTo(&buffer) : E_INVALIDARG;
    return FAILED(result) ? result : writeToStream(medium->stream, buffer.data());
}

}
