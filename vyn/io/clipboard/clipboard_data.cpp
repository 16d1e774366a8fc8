#include "vyn/io/clipboard/clipboard_data.h"

#include "core/layer/clipboard.h"
#include "vyn/io/clipboard/render_pictures.h"

#include <QBuffer>
#include <QImage>

namespace vynMimeData {

static const char *formatOf(ContentKind kind)
{
    return kind == ShapesCopied ? Drawings : kind == TextCopied ? TextPiece : SlidesPackage;
}

static QString typeOf(const char *format) { return clipboardMimeType(QLatin1String(format)); }

VynMimeData::VynMimeData(ContentKind kind, const QByteArray &package)
    : m_kind(kind)
    , m_package(package)
{
    setData(typeOf(formatOf(kind)), package);
    setData(typeOf(Descriptor), QByteArray::number(kind));
}

QStringList VynMimeData::formats() const
{
    QStringList all = QMimeData::formats();
    if (hasPicture())
        all << QStringLiteral("image/png") << QStringLiteral("application/x-qt-image");
    return all;
}

QVariant VynMimeData::retrieveData(const QString &format, QVariant::Type type) const
{
    const bool isPng = format == QLatin1String("image/png");
    if (!hasPicture() || !(isPng || format == QLatin1String("application/x-qt-image")))
        return QMimeData::retrieveData(format, type);
    if (m_picture.isNull())
        m_picture = renderCopied(m_package, m_kind == ShapesCopied);
    if (!isPng)
        return m_picture;
    QBuffer png;
    m_picture.save(&png, "PNG");
    return png.data();
}

QByteArray ownData(const QMimeData *data, const char *format)
{
    return data && data->hasFormat(typeOf(format)) ? data->data(typeOf(format)) : QByteArray();
}

ContentKind contentKindOf(const QMimeData *data) { return ContentKind(ownData(data, Descriptor).toInt()); }

}
