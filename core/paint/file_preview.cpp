/*
 * Reads, writes and deletes small PNG pictures of files in the thumbnails folder below the shared
 * cache. The name of a picture is the MD5 of the file's address as a URL, so all three functions
 * find the same entry from the path alone. A stored picture counts while the time of change noted
 * in its text still equals that of the file.
 */
#include "core/paint/file_preview.h"

#include "core/base/new_file.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QUrl>

namespace zpt {

static const QString kAddress = QStringLiteral("Thumb::URI"), kTime = QStringLiteral("Thumb::MTime");
constexpr int Longest = 256; ///< side of those in the folder "large"

static QString folder(const char *size)
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + QLatin1String("/thumbnails/") + QLatin1String(size) + QLatin1Char('/');
}

static QByteArray addressOf(const QFileInfo &file)
{
    return QUrl::fromLocalFile(file.absoluteFilePath()).toEncoded(QUrl::FullyEncoded);
}

static QString nameOf(const QByteArray &address)
{
    return QString::fromLatin1(QCryptographicHash::hash(address, QCryptographicHash::Md5).toHex()) + QLatin1String(".png");
}

QImage filePreview(const QString &path)
{
    const QFileInfo file(path);
    const QByteArray address = addressOf(file);
    for (const char *size : { "large", "normal" }) {
        const QImage picture(folder(size) + nameOf(address), "PNG");
        // A picture without that text gives an empty string, which equals no number, so it is
        // passed over.
        if (!picture.isNull() && file.exists() && picture.text(kTime) == QString::number(file.lastModified().toSecsSinceEpoch()))
            return picture;
    }
    return {};
}

void dropFilePreview(const QString &path)
{
    // Goes through more sizes than filePreview() reads, since other programs share the folders.
    for (const char *size : { "xx-large", "x-large", "large", "normal" })
        QFile::remove(folder(size) + nameOf(addressOf(QFileInfo(path))));
}

void keepFilePreview(const QString &path, const QImage &picture)
{
    const QFileInfo file(path);
    // Asking filePreview() lets an outdated picture be replaced, while a current one in "large" or
    // "normal" ends it here.
    if (picture.isNull() || !file.isFile() || !filePreview(path).isNull())
        return;
    // Shrinks but never enlarges: 1024 x 512 becomes 256 x 128, and 100 x 80 stays.
    QImage small = picture.width() > Longest || picture.height() > Longest
        ? picture.scaled(Longest, Longest, Qt::KeepAspectRatio, Qt::SmoothTransformation)
        : picture;
    const QByteArray address = addressOf(file);
    small.setText(kAddress, QString::fromLatin1(address));
    small.setText(kTime, QString::number(file.lastModified().toSecsSinceEpoch()));
    const QString place = folder("large");
    QDir().mkpath(place);
    // Others on this computer have no business with what people write.
    QFile::setPermissions(place, QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ExeOwner);
    NewFile out(place + nameOf(address), FileRights::OwnerOnly);
    if (SUCCEEDED(out.begin()) && small.save(out.name(), "PNG") && SUCCEEDED(out.prepare()))
        out.place();
}

}
