#include "vyn/automation/shapes/media/media_formats.h"

#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/layer/change_hints.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDir>
#include <QUrl>

#include <cmath>

using namespace drawing;
using zbase::tv_stdptr;

int mediaTypeOf(const AbstractShape *shape)
{
    constexpr int Other = 1, Sound = 2, Video = 3;
    switch (shape->mediaType()) {
    case MediaWaveFile:
    case MediaSoundFile:
    case MediaSoundCd:
        return Sound;
    case MediaVideoFile:
    case MediaQuickTime:
        return Video;
    default:
        return Other;
    }
}

// ---- Links ----

void KVynLinkFormat::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

AbstractShape *KVynLinkFormat::living() const
{
    return documentOf(m_shape.get()) ? m_shape.get() : nullptr;
}

HRESULT KVynLinkFormat::get_SourceFullName(BSTR *result)
{
    AbstractShape *shape = living();
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    *result = nullptr;
    QString source;
    if (KVynOleCoreObject::isObject(shape)) {
        const KVynOleLinkRecord link = KVynOleCoreObject(living()).GetLinkRecord();
        source = link.linkItem.isEmpty() ? link.linkFile : link.linkFile + QLatin1Char('!') + link.linkItem;
    } else if (const IKExObjAtom *media = shape->media())
        source = media->text(MediaLink);
    else if (const IKBlipAtom *picture = shape->isLinkedPicture() ? pictureOf(shape).blip().blipAtom() : nullptr)
        source = picture->fileName();
    *result = source.isEmpty() ? nullptr : bstrFrom(source);
    return source.isEmpty() ? S_FALSE : S_OK;
}

HRESULT KVynLinkFormat::put_SourceFullName(BSTR value)
{
    AbstractShape *shape = living();
    if (!value || !shape)
        return value ? E_FAIL : S_FALSE;
    const QString path = bstrToQString(value);
    return apiCall(
        this, documentOf(shape), { "KVynLinkFormat", "put_SourceFullName" },
        [&] {
            if (KVynOleCoreObject::isObject(shape)) {
                KVynOleCoreObject object(shape);
                KVynOleLinkRecord link = object.GetLinkRecord();
                link.linkFile = path.section(QLatin1Char('!'), 0, 0);
                link.linkItem = path.section(QLatin1Char('!'), 1);
                return object.SetLinkRecord(link);
            }
            if (IKExObjAtom *media = shape->media())
                return media->setText(MediaLink, path);
            Fill picture = pictureOf(shape);
            tv_stdptr<IKDrawingDataMgr> data;
            tv_stdptr<IKBlipAtom> link;
            IKDrawingCanvas *canvas = shape->GetCanvas();
            if (!shape->isLinkedPicture() || !canvas || FAILED(canvas->GetDrawingDataMgr(data.put())))
                return S_FALSE;
            const HRESULT hr = data->pictureStore()->createLink(path, link.put());
            if (FAILED(hr))
                return hr;
            picture.setBlip(Blip(link.get()));
            setPictureOf(shape, picture);
            return S_OK;
        },
        value);
}

// Pictures and media are read when they show. Only objects of other programs are brought up to date.

enum UpdateOption { WhenAsked = 1, ByItself = 2 };

HRESULT KVynLinkFormat::get_AutoUpdate(int32_t *result)
{
    AbstractShape *shape = living();
    if (!result || !shape)
        return result ? E_FAIL : E_INVALIDARG;
    const bool isObject = KVynOleCoreObject::isObject(shape);
    *result = !isObject || KVynOleCoreObject(shape).GetLinkRecord().options & KVynOleLinkRecord::UpdatesByItself ? ByItself : WhenAsked;
    return S_OK;
}

HRESULT KVynLinkFormat::put_AutoUpdate(int32_t value)
{
    AbstractShape *shape = living();
    if (!shape || value < WhenAsked || value > ByItself)
        return shape ? E_INVALIDARG : E_FAIL;
    if (!KVynOleCoreObject::isObject(shape))
        return S_OK;
    return apiCall(this, documentOf(shape), { "KVynLinkFormat", "put_AutoUpdate" }, [&] {
        KVynOleCoreObject object(shape);
        KVynOleLinkRecord link = object.GetLinkRecord();
        link.options = value == ByItself ? link.options | KVynOleLinkRecord::UpdatesByItself : link.options & ~KVynOleLinkRecord::UpdatesByItself;
        return object.SetLinkRecord(link);
    }, value);
}

HRESULT KVynLinkFormat::Update()
{
    AbstractShape *shape = living();
    if (!shape || shape->isOleObjectShape())
        return shape ? E_NOTIMPL : E_FAIL;
    shape->notifyModelChanged(ChangeHint::Fill);
    return S_OK;
}

/// The file that a link means; relative ones start where the presentation lies.
static QString fileOfLink(IKDocument *document, const QString &link)
{
    BSTR folder = nullptr;
    if (const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document))
        presentation->get_Path(&folder);
    const QUrl url(link);
    const QString path = url.isLocalFile() ? url.toLocalFile() : QUrl::fromPercentEncoding(link.toUtf8());
    const QString whole = QDir(bstrToQString(folder)).absoluteFilePath(path);
    SysFreeString(folder);
    return whole;
}

HRESULT KVynLinkFormat::BreakLink()
{
    AbstractShape *shape = living();
    if (!shape)
        return E_FAIL;
    IKDocument *document = documentOf(shape);
    // What the link led to stays in the document.
    return apiCall(this, document, { "KVynLinkFormat", "BreakLink" }, [&] {
        if (KVynOleCoreObject::isObject(shape)) {
            KVynOleCoreObject object(shape);
            if (!object.isLinked())
                return S_FALSE;
            object.becomePicture();
            return S_OK;
        }
        if (IKExObjAtom *media = shape->media()) {
            const QString link = media->text(MediaLink);
            if (media->data() || link.isEmpty())
                return S_FALSE;
            const zbase::ByteSourcePtr bytes = zbase::fileSource(fileOfLink(document, link));
            const HRESULT hr = bytes ? media->setData(bytes) : E_FAIL;
            return SUCCEEDED(hr) ? media->setText(MediaLink, {}) : hr;
        }
        auto *page = dynamic_cast<VynShapeTree *>(shape->shapeTree());
        if (!shape->isLinkedPicture() || !page)
            return S_FALSE;
        Fill picture = pictureOf(shape), read;
        const HRESULT hr = readPicture(page, fileOfLink(document, picture.blip().blipAtom()->fileName()), PictureFile::Stored, &read);
        if (FAILED(hr))
            return hr;
        picture.setBlip(read.blip());
        setPictureOf(shape, picture);
        return S_OK;
    });
}

// ---- Sounds and films ----

/// Milliseconds.
struct KVynMediaFormat::Times {
    float length = 0, start = 0, end = 0, fadeIn = 0, fadeOut = 0;
};

void KVynMediaFormat::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

IKExObjAtom *KVynMediaFormat::media() const
{
    return documentOf(m_shape.get()) ? m_shape->media() : nullptr;
}

HRESULT KVynMediaFormat::times(Times *out) const
{
    IKExObjAtom *media = this->media();
    const qint64 length =
        media ? lengthOfMedium(media, fileOfLink(documentOf(m_shape.get()), media->text(MediaLink))) : 0;
    if (!length)
        return E_FAIL;
    out->length = float(length);
    const MediaCut cut = mediaCutOf(media);
    out->start = cut.start;
    out->end = out->length - cut.end;
    if (out->start > out->end) {
        out->start = 0;
        out->end = out->length;
    }
    out->fadeIn = cut.fadeIn;
    out->fadeOut = cut.fadeOut;
    return S_OK;
}

template <class Set>
HRESULT KVynMediaFormat::change(const char *method, Set &&set, int32_t value)
{
    Times times;
    const HRESULT hr = this->times(&times);
    if (FAILED(hr))
        return hr;
    if (value < 0 || !set(times))
        return E_INVALIDARG;
    return apiCall(
        this, documentOf(m_shape.get()), { "KVynMediaFormat", method },
        [&] {
            return setMediaCut(media(), { times.start, times.length - times.end, times.fadeIn, times.fadeOut });
        },
        value);
}

#define TIME(Name, member)                                                                                             \
    HRESULT KVynMediaFormat::get_##Name(int32_t *result)                                                               \
    {                                                                                                                  \
        Times times;                                                                                                   \
        const HRESULT hr = result ? this->times(&times) : E_INVALIDARG;                                                \
        if (SUCCEEDED(hr))                                                                                             \
            *result = int32_t(times.member);                                                                           \
        return hr;                                                                                                     \
    }
TIME(Length, length)
TIME(StartPoint, start)
TIME(EndPoint, end)
TIME(FadeInDuration, fadeIn)
TIME(FadeOutDuration, fadeOut)

HRESULT KVynMediaFormat::put_StartPoint(int32_t value)
{
    const auto set = [=](Times &t) {
        t.start = float(value);
        return t.start < t.end && t.fadeIn + t.fadeOut <= t.end - t.start;
    };
    return change("put_StartPoint", set, value);
}

HRESULT KVynMediaFormat::put_EndPoint(int32_t value)
{
    const auto set = [=](Times &t) {
        t.end = float(value);
        return t.end > t.start && t.end <= t.length && t.fadeIn + t.fadeOut <= t.end - t.start;
    };
    return change("put_EndPoint", set, value);
}

HRESULT KVynMediaFormat::put_FadeInDuration(int32_t value)
{
    const auto set = [=](Times &t) {
        t.fadeIn = std::min(float(value), t.end - t.start - t.fadeOut);
        return true;
    };
    return change("put_FadeInDuration", set, value);
}

HRESULT KVynMediaFormat::put_FadeOutDuration(int32_t value)
{
    const auto set = [=](Times &t) {
        t.fadeOut = std::min(float(value), t.end - t.start - t.fadeIn);
        return true;
    };
    return change("put_FadeOutDuration", set, value);
}

// The volume belongs to the slide's timing, which plays the medium.

constexpr double WholeVolume = 100000;

HRESULT KVynMediaFormat::get_Volume(float *result)
{
    if (!result || !media())
        return result ? E_FAIL : E_INVALIDARG;
    SlideTiming timing(getSlideBase(m_shape.get()));
    const MarkupElement *use = timing.medium(m_shape->id());
    *result = !use ? float(MediaUse().volume) : use->isOn("mute") ? 0 : float(use->number("vol", WholeVolume / 2) / WholeVolume);
    return S_OK;
}

HRESULT KVynMediaFormat::put_Volume(float value)
{
    if (!media())
        return E_FAIL;
    if (!(value >= 0 && value <= 1))
        return E_INVALIDARG;
    return apiCall(
        this, documentOf(m_shape.get()), { "KVynMediaFormat", "put_Volume" },
        [&] {
            SlideTiming timing(getSlideBase(m_shape.get()));
            MarkupElement &use = timing.ensureMedium(m_shape->id(), media()->mediaKind() == MediaVideo);
            use.unset("mute");
            use.set("vol", qRound(value * WholeVolume));
            return timing.store();
        },
        value);
}

HRESULT KVynMediaFormat::get_IsEmbedded(VARIANT_BOOL *result)
{
    const IKExObjAtom *media = this->media();
    if (!result || !media)
        return result ? E_FAIL : E_INVALIDARG;
    *result = media->data() ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// ---- Makers ----

template <class Object, class I>
static HRESULT create(IKCoreObject *parent, AbstractShape *shape, I **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, shape);
    *out = object;
    return S_OK;
}

HRESULT createLinkFormat(IKCoreObject *parent, AbstractShape *shape, vynoldapi::LinkFormat **out)
{
    return create<KVynLinkFormat>(parent, shape, out);
}

HRESULT createMediaFormat(IKCoreObject *parent, AbstractShape *shape, vynoldapi::MediaFormat **out)
{
    return create<KVynMediaFormat>(parent, shape, out);
}
