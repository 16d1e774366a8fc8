#include "core/markup/save_medium.h"

#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/markup/package_encryption.h"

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
    const int error = FAILED(result) || !file.flush() ? errorOf(file) : 0;
    return error ? fileErrorToResult(error) : result;
}

HRESULT saveTo(const tagFILTERMEDIUM *medium, const QString &password, const std::function<HRESULT(QIODevice *)> &write, const QString &hint, int keyBits,
    const QByteArray &readers)
{
    if (medium->kind == MediumFile && password.isEmpty())
        return writeFile(QString::fromUtf16(medium->name), write);

    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    const HRESULT result = write(&buffer);
    if (FAILED(result))
        return result;
    const QByteArray bytes = password.isEmpty() ? buffer.data() : encryptPackage(buffer.data(), password, hint, keyBits, readers);
    if (bytes.isEmpty())
        return E_OUTOFMEMORY;
    if (medium->kind == MediumStream)
        return writeToStream(medium->stream, bytes);
    if (medium->kind != MediumFile)
        return E_INVALIDARG;
    return writeFile(QString::fromUtf16(medium->name),
        [&bytes](QIODevice *device) { return device->write(bytes) == bytes.size() ? S_OK : STG_E_WRITEFAULT; });
}

}
