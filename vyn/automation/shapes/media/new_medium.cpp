#include "vyn/automation/shapes/media/new_medium.h"

#include "core/base/module_loader.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/automation/shapes/media/playable_medium.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QMimeDatabase>
#include <QPainter>
#include <QPainterPath>
#include <QTemporaryFile>

#include <map>

using zbase::tv_stdptr;

static constexpr int PixelsPerMeter = 3780; // 96 for an inch

MediaKind mediaKindOfExtension(const QString &extension)
{
    static const QStringList videos = QStringLiteral("asf asx dvr-ms wpl wm wmx wmd wmz avi mov mp4 m4v mp4v 3gp 3gpp 3g2 3gp2 mpeg mpg mpe m1v m2v mod mpv mpv2 "
                                                       "mp2v mpa m2ts m2t ts tts wmv wvx webm").split(QLatin1Char(' '));
    static const QStringList sounds
        = QStringLiteral("adts adt aac aif aifc aiff au snd mid midi rmi wav wma wax mp3 mp2 m3u m4a").split(QLatin1Char(' '));
    const QString name = extension.toLower();
    return videos.contains(name) ? MediaVideo : sounds.contains(name) ? MediaSound : MediaUnknown;
}

/// Kinds that became usual later are known to the system.
static MediaKind mediaKindOf(const QFileInfo &file)
{
    const MediaKind kind = mediaKindOfExtension(file.suffix());
    const QString type = kind == MediaUnknown ? QMimeDatabase().mimeTypeForFile(file).name() : QString();
    return type.startsWith(QLatin1String("video/")) ? MediaVideo : type.startsWith(QLatin1String("audio/")) ? MediaSound : kind;
}

/// A sign that says what it is, where the medium has no picture.
static QImage sign(bool isVideo)
{
    const QSize size = isVideo ? QSize(640, 360) : QSize(128, 128);
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(isVideo ? QColor(0x30, 0x34, 0x3A) : QColor(Qt::transparent));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(size.width() / 2, size.height() / 2);
    painter.setPen(Qt::NoPen);
    painter.setBrush(isVideo ? QColor(Qt::white) : QColor(0x50, 0x58, 0x62));
    if (isVideo) {
        painter.drawPolygon(QPolygonF({ { -28, -40 }, { 44, 0 }, { -28, 40 } }));
        return image;
    }
    // A loudspeaker.
    painter.drawRect(-52, -18, 26, 36);
    painter.drawPolygon(QPolygonF({ { -30, -18 }, { 4, -46 }, { 4, 46 }, { -30, 18 } }));
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(QColor(0x50, 0x58, 0x62), 8, Qt::SolidLine, Qt::RoundCap));
    constexpr int Degree = 16;
    for (const int radius : { 24, 44 })
        painter.drawArc(-radius + 8, -radius, 2 * radius, 2 * radius, -45 * Degree, 90 * Degree);
    return image;
}

static bool lookInto(const QString &path, QImage *face, qint64 *length)
{
    KModule player(QStringLiteral("player"));
    auto *look = player.load() ? player.resolve<MediumFaceEntry>("_pl_MediumFace") : nullptr;
    return look && SUCCEEDED(look(&path, face, length));
}

static HRESULT storeFace(IKDrawingDataMgr *data, QImage picture, bool isVideo, drawing::Fill *face)
{
    picture.setDotsPerMeterX(isVideo ? PixelsPerMeter : 2 * PixelsPerMeter);
    picture.setDotsPerMeterY(picture.dotsPerMeterX());
    tv_stdptr<IKBlipAtom> stored;
    const HRESULT hr = data->pictureStore()->createFromImage(BlipPng, picture, stored.put());
    if (SUCCEEDED(hr))
        *face = drawing::pictureFill(data, stored.get());
    return hr;
}

HRESULT makePoster(IKDrawingDataMgr *data, const QImage &picture, drawing::Fill *face)
{
    return storeFace(data, picture, true, face);
}

/// Its name, until somebody sees the page itself.
static QImage signOfPage(const QUrl &page)
{
    QImage image(QSize(960, 540), QImage::Format_ARGB32_Premultiplied);
    image.fill(QColor(0xF4, 0xF6, 0xF8));
    QPainter painter(&image);
    QFont font = painter.font();
    font.setPixelSize(40);
    painter.setFont(font);
    painter.setPen(QColor(0x30, 0x34, 0x3A));
    painter.drawText(image.rect(), Qt::AlignCenter | Qt::TextWordWrap, page.host());
    return image;
}

static HRESULT makeWebPage(IKDrawingDataMgr *data, const QUrl &page, NewMedium *out)
{
    out->isVideo = true;
    const HRESULT hr = data->createMedia(MediaVideo, out->atom.put());
    if (FAILED(hr))
        return hr;
    out->atom->setText(MediaName, page.host());
    out->atom->setText(MediaLink, linkToWebPage(page));
    return storeFace(data, signOfPage(page), true, &out->face);
}

HRESULT readMedium(VynShapeTree *page, const QString &path, bool link, NewMedium *out)
{
    const QUrl web = webPageOfLink(path);
    const QFileInfo file(path);
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(page->GetDrawingDataMgr(data.put())))
        return E_FAIL;
    if (!web.isEmpty())
        return makeWebPage(data.get(), web, out);
    if (!file.isFile())
        return STG_E_FILENOTFOUND;
    const MediaKind kind = mediaKindOf(file);
    if (kind == MediaUnknown || !isPlayableFile(path))
        return IoUnknownFormat;
    out->isVideo = kind == MediaVideo;
    HRESULT hr = data->createMedia(kind, out->atom.put());
    const zbase::ByteSourcePtr bytes = link ? nullptr : zbase::fileSource(path);
    if (FAILED(hr) || (!link && !bytes))
        return FAILED(hr) ? hr : STG_E_ACCESSDENIED;
    out->atom->setText(MediaName, file.fileName());
    if (link)
        out->atom->setText(MediaLink, file.absoluteFilePath());
    else
        out->atom->setData(bytes);

    QImage face;
    qint64 length = 0;
    if (!lookInto(path, out->isVideo ? &face : nullptr, &length) || face.isNull())
        face = sign(out->isVideo);
    if (length > 0)
        out->atom->SetProperty(MediaLength, ZVALUE(length));
    return storeFace(data.get(), face, out->isVideo, &out->face);
}

qint64 lengthOfMedium(IKExObjAtom *medium, const QString &link)
{
    ZVALUE told = 0;
    if (SUCCEEDED(medium->GetProperty(MediaLength, &told)) && told)
        return qint64(told);
    static std::map<std::weak_ptr<const zbase::ByteSource>, qint64, std::owner_less<>> known;
    const zbase::ByteSourcePtr data = medium->data();
    const auto found = known.find(data);
    if (data && found != known.end())
        return found->second;

    qint64 length = 0;
    if (data) {
        const QString name = data->name().isEmpty() ? medium->text(MediaName) : data->name();
        QTemporaryFile file(QDir::tempPath() + QLatin1String("/vyn-medium-XXXXXX.") + name.section(QLatin1Char('.'), -1).left(5));
        const QByteArray bytes = data->read();
        if (file.open() && file.write(bytes) == bytes.size() && file.flush())
            lookInto(file.fileName(), nullptr, &length);
        known[data] = std::max<qint64>(length, 0);
    } else if (QFileInfo(link).isFile()) {
        lookInto(link, nullptr, &length);
    }
    return std::max<qint64>(length, 0);
}
