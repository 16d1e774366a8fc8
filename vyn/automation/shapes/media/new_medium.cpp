/*
 * Turns a file, a web address or the frame text of an online film into a medium with a picture for
 * the slide, and finds out how long media last. readMedium() sends web sources to makeWebPage()
 * and files to readFile(), which checks their kind, copies the bytes unless they are linked, and
 * has the player module look for a picture and the length. ReadMedia does that slow part
 * beforehand: read() fills s_read, readFile() takes from it, and the destructor empties it.
 * lengthOfMedium() asks the medium's own property first, then a table of known data, and the
 * player last.
 */
#include "vyn/automation/shapes/media/new_medium.h"

#include "core/base/film_places.h"
#include "core/base/module_loader.h"
#include "core/base/playable_medium.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/web_page_medium.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/gate/gate.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QFileInfo>
#include <QHash>
#include <QImage>
#include <QMimeDatabase>
#include <QPainter>
#include <QPainterPath>
#include <QRegularExpression>

#include <algorithm>
#include <map>

using zbase::tv_stdptr;

static constexpr int PixelsPerMeter = 3780; // 96 for an inch

// Playlists are missing on purpose: whoever plays them asks the servers that they name.
static constexpr char kVideoEndings[] = "mp4 m4v mov avi wmv mpg mpeg mkv webm flv f4v vob ogv 3gp 3gpp 3g2 3gp2 mp4v asf wm dvr-ms mpe m1v m2v mod mpv mpv2 mp2v mpa m2ts m2t ts tts";
static constexpr char kSoundEndings[] = "mp3 m4a wav wma aac ogg oga opus flac aif aiff aifc adts adt au snd mid midi rmi mp2";

QStringList mediumEndings(bool isVideo)
{
    return QString::fromLatin1(isVideo ? kVideoEndings : kSoundEndings).split(QLatin1Char(' '));
}

/// By its ending, since some containers hold either; the system knows further ones.
QString familyOfFile(const QString &path)
{
    const QFileInfo file(path);
    for (const bool isVideo : { true, false }) {
        // The lists are in lower case, so the ending is lowered first: "FILM.MP4" is a video.
        if (mediumEndings(isVideo).contains(file.suffix().toLower()))
            return isVideo ? QStringLiteral("video") : QStringLiteral("audio");
    }
    // Keeps what stands before the slash: "audio/x-wav" gives "audio".
    return QMimeDatabase().mimeTypeForFile(file).name().section('/', 0, 0);
}

/// A sign that says what it is, where the medium has no picture.
static QImage sign(bool isVideo)
{
    const QSize size = isVideo ? QSize(640, 360) : QSize(128, 128);
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(isVideo ? QColor(0x30, 0x34, 0x3A) : QColor(Qt::transparent));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // From here on (0, 0) is the middle of the picture, hence the negative coordinates below.
    painter.translate(size.width() / 2, size.height() / 2);
    if (isVideo) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        painter.drawPolygon(QPolygonF({ { -28, -40 }, { 44, 0 }, { -28, 40 } }));
        return image;
    }
    // A loudspeaker, with a light rim for dark slides and for programs that put it on a dark square.
    constexpr int Degree = 16, Line = 8, Rim = 8;
    // Drawn twice: first in white with pens 8 pixels wider, then in grey on top, which leaves a
    // white rim of 4 pixels on each side.
    for (const auto &[color, rim] : { std::pair { QColor(Qt::white), Rim }, { QColor(0x50, 0x58, 0x62), 0 } }) {
        const auto pen = [&color = color](int width) { return QPen(color, width, width ? Qt::SolidLine : Qt::NoPen, Qt::RoundCap, Qt::RoundJoin); };
        painter.setBrush(color);
        painter.setPen(pen(rim));
        painter.drawRect(-52, -18, 26, 36);
        painter.drawPolygon(QPolygonF({ { -30, -18 }, { 4, -46 }, { 4, 46 }, { -30, 18 } }));
        painter.setBrush(Qt::NoBrush);
        painter.setPen(pen(Line + rim));
        // Two sound waves around (8, 0). drawArc() counts in sixteenths of a degree, so each runs
        // from -45 to 45 degrees, open towards the loudspeaker.
        for (const int radius : { 24, 44 })
            painter.drawArc(-radius + 8, -radius, 2 * radius, 2 * radius, -45 * Degree, 90 * Degree);
    }
    return image;
}

// A missing module, a missing entry and an entry that fails all come out as false.
static bool look(const QString &path, const zbase::ByteSourcePtr *data, QImage *face, qint64 *length)
{
    KModule player(QStringLiteral("player"));
    auto *entry = player.load() ? player.resolve<MediumFaceEntry>("_pl_MediumFace") : nullptr;
    return entry && SUCCEEDED(entry(&path, data, face, length));
}

bool lookIntoMedium(const QString &path, QImage *face, qint64 *length) { return look(path, nullptr, face, length); }

// picture is taken by value because its density is changed here. face is set only on success.
static HRESULT storeFace(IKDrawingDataMgr *data, QImage picture, bool isVideo, drawing::Fill *face)
{
    // Sounds get twice the density: the 128 pixels of their sign measure two thirds of an inch,
    // with detail to spare when enlarged.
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

/// Other programs know films by their plain address.
static HRESULT makeWebPage(IKDrawingDataMgr *data, const QUrl &page, bool isFilm, NewMedium *out)
{
    out->isVideo = true;
    const HRESULT hr = data->createMedia(MediaVideo, out->atom.put());
    if (FAILED(hr))
        return hr;
    out->atom->setText(MediaName, page.host());
    // Films keep their address as it is, except for a password; other pages get the form that
    // linkToWebPage() makes.
    out->atom->setText(MediaLink, isFilm ? page.adjusted(QUrl::RemovePassword).toString(QUrl::FullyEncoded) : linkToWebPage(page));
    return storeFace(data, signOfPage(page), true, &out->face);
}

/// The page that text of an online film shows: sites hand it out as a frame.
static QUrl pageIn(const QString &html)
{
    // Takes the first src whose address starts with http:, https: or just two slashes, quoted or
    // not. From src='//films.example/embed/2' it catches //films.example/embed/2, and https: is
    // put in front below.
    static const QRegularExpression source(QStringLiteral("src\\s*=\\s*[\"']?((?:https?:)?//[^\"'\\s>]+)"), QRegularExpression::CaseInsensitiveOption);
    const QString address = source.match(html).captured(1);
    return webPageOfLink(QLatin1String("webpage://") + (address.startsWith(QLatin1String("//")) ? QLatin1String("https:") + address : address));
}

/// Empty for files.
static QUrl onlineMedium(const QString &source, QString *name, bool *isFilm)
{
    static const NamedText film { "onlinevideo" }, site { "webpage" };
    const bool isFrame = source.startsWith(QLatin1String("<html>"));
    *isFilm = isFrame || source.startsWith(QLatin1String("http://")) || source.startsWith(QLatin1String("https://"));
    if (*isFilm) {
        *name = film.text();
        return isFrame ? pageIn(source) : webPageOfLink(QLatin1String("webpage://") + source);
    }
    *name = site.text();
    const QLatin1String safe("webpages://");
    return webPageOfLink(source.startsWith(safe) ? QLatin1String("webpage://https://") + source.mid(safe.size()) : source);
}

/// Long films take a while to copy. False when people don't want to wait.
static bool copyFile(const QString &path, zbase::ByteSourcePtr *out)
{
    // The lambda shares this place, so it could still write its result after this function has
    // returned.
    const auto copy = std::make_shared<zbase::ByteSourcePtr>();
    const QString title = withFile(NamedText("Looking at “%1”").text(), path);
    const bool isDone = findOut(title, [copy, path] { *copy = zbase::withoutPlaces(zbase::fileSource(path)); }) == S_OK;
    *out = isDone ? *copy : nullptr;
    return isDone;
}

namespace {

struct MediumFile {
    zbase::ByteSourcePtr bytes; ///< null for linked ones
    QImage face;
    qint64 length = 0;
};

}

/// By path, while a ReadMedia lives.
static QHash<QString, MediumFile> s_read;

static HRESULT readFile(const QString &path, bool link, MediumFile *out)
{
    const QString kind = familyOfFile(path);
    const bool isVideo = kind == QLatin1String("video");
    // The key is the path alone, so ReadMedia::read() has to be given the same link as
    // readMedium() later: what was read as linked has no bytes.
    if (s_read.contains(path)) {
        *out = s_read.value(path);
        return S_OK;
    }
    if ((!isVideo && kind != QLatin1String("audio")) || !isPlayableFile(path))
        return IoUnknownFormat;
    // Two ways to end without bytes: a copy that wasn't finished gives E_ABORT, which also ends
    // ReadMedia::read(); one that finished with nothing gives STG_E_ACCESSDENIED, which only
    // leaves this file out there.
    if (!link && !copyFile(path, &out->bytes))
        return E_ABORT;
    if (!link && !out->bytes)
        return STG_E_ACCESSDENIED;
    // Not being able to look is no error. The medium still goes in, with a drawn sign in place of
    // a picture.
    if (!lookIntoMedium(path, isVideo ? &out->face : nullptr, &out->length))
        out->face = {};
    return S_OK;
}

// The table is shared, so two of these shouldn't overlap: the first to end empties it for the
// other.
ReadMedia::~ReadMedia()
{
    s_read.clear();
}

bool ReadMedia::read(const QStringList &paths, bool link)
{
    for (const QString &path : paths) {
        MediumFile file;
        const HRESULT hr = readFile(path, link, &file);
        if (hr == E_ABORT)
            return false;
        // Files that failed aren't kept, so readMedium() tries them again and reports the reason
        // itself.
        if (SUCCEEDED(hr))
            s_read.insert(path, file);
    }
    return true;
}

HRESULT readMedium(VynShapeTree *page, const QString &path, bool link, NewMedium *out)
{
    bool isFilm = false;
    // For files this leaves the name for web pages in out->name, which completeBaseName() replaces
    // further down.
    const QUrl web = onlineMedium(path, &out->name, &isFilm);
    const QFileInfo file(path);
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(page->GetDrawingDataMgr(data.put())))
        return E_FAIL;
    if (!web.isEmpty())
        return makeWebPage(data.get(), web, isFilm, out);
    if (!file.isFile())
        return STG_E_FILENOTFOUND;
    MediumFile content;
    HRESULT hr = readFile(path, link, &content);
    out->isVideo = familyOfFile(path) == QLatin1String("video");
    out->name = file.completeBaseName();
    if (SUCCEEDED(hr))
        hr = data->createMedia(out->isVideo ? MediaVideo : MediaSound, out->atom.put());
    if (FAILED(hr))
        return hr;
    out->atom->setText(MediaName, file.fileName());
    if (link) {
        out->atom->setText(MediaLink, drawing::linkFolderOf(data->pictureStore()).nameForShown(file.absoluteFilePath(), file.absoluteFilePath()));
        Gate::allow(Asker::of(documentOf(page)), Wish::ReadFile, file.absoluteFilePath()); // also tomorrow
    } else {
        out->atom->setData(content.bytes);
    }
    // Saves lengthOfMedium() from looking again. An unknown length is left out, so that it is
    // asked for later.
    if (content.length > 0)
        out->atom->SetProperty(MediaLength, ZVALUE(content.length));
    return storeFace(data.get(), content.face.isNull() ? sign(out->isVideo) : content.face, out->isVideo, &out->face);
}

int slidesOfMusic(ISlideBase *slide)
{
    if (slide->isMasterKind())
        return AllSlides;
    IPresentation *presentation = slide->getPresentation();
    int count = 0, index = 0, first = 1;
    presentation->slides()->getCount(&count);
    presentation->pageSetup()->getFirstSlideNumber(&first);
    slide->getIndex(&index);
    // Goes by slide numbers: with 10 slides from number 1 and an index of 3, 999 is enough and
    // gives 999 - 1 - 3 + 1 = 996. With 1000 slides, 1 + 1000 is beyond 999, so 9999 is taken.
    for (const int last : { 999, 9999, 99999 }) {
        if (last >= first + count)
            return last - first - index + 1;
    }
    return AllSlides;
}

HRESULT makeBackgroundMusic(const drawing::AbstractShape *sound)
{
    KEzuOperation timing(getSlideBase(sound));
    // Read first, so that settings not named below, such as the volume, are carried over as
    // mediaPlayback() gives them.
    KMovieInformation playback = mediaPlayback(timing, sound->id());
    playback.startsByItself = playback.loops = playback.isHidden = true;
    playback.slides = slidesOfMusic(getSlideBase(sound));
    setMediaPlayback(timing, sound->id(), false, playback, 0);
    return timing.store();
}

qint64 lengthOfMedium(IKExObjAtom *medium, const QString &link)
{
    ZVALUE told = 0;
    if (SUCCEEDED(medium->GetProperty(MediaLength, &told)) && told)
        return qint64(told);
    // Weak pointers keep no source alive, and comparing them by owner keeps a new source from
    // being taken for a former one at the same address.
    static std::map<std::weak_ptr<const zbase::ByteSource>, qint64, std::owner_less<>> known;
    const zbase::ByteSourcePtr data = medium->data();
    const auto found = known.find(data);
    if (data && found != known.end())
        return found->second;

    qint64 length = 0;
    if (data) {
        look(medium->text(MediaName), &data, nullptr, &length);
        // 0 is remembered too, so data that nothing here plays is looked at once. Linked files
        // aren't remembered.
        known[data] = std::max<qint64>(length, 0);
    } else if (QFileInfo(link).isFile()) {
        lookIntoMedium(link, nullptr, &length);
    }
    return std::max<qint64>(length, 0);
}

qint64 lengthOfMedium(const drawing::AbstractShape *shape)
{
    // A link that may not play is passed on as an empty path, so its file isn't opened. Embedded
    // data doesn't need the path.
    return lengthOfMedium(shape->media(), links::mayPlay(shape) ? links::fileOf(shape) : QString());
}

double playedLengthOf(const drawing::AbstractShape *shape)
{
    const MediaCut cut = mediaCutOf(shape->media());
    // 1000 ms with 200 cut off in front and 100 at the end play for 700. An unknown length gives
    // 0, not something negative.
    return std::max(double(lengthOfMedium(shape)) - double(cut.start) - double(cut.end), 0.0);
}
