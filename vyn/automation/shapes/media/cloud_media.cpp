/*
 * Puts a downloaded film or sound into the shape that has waited for it, and tells people about
 * it. ApplyDownloadedResource() looks into the file first, then stores its bytes in the shape's
 * medium and gives an incomplete film its poster. When that fails or can't play, it calls
 * NotifyCannotPlay() itself, while NotifyResourceDownloaded() is left to the caller. Both end in
 * ShowToast(), which picks the window. The static tests need no presentation and accept null.
 */
#include "vyn/automation/shapes/media/cloud_media.h"

#include "core/base/notify_records.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QImage>

using drawing::AbstractShape;
using zbase::tv_stdptr;

static const QString kIsComplete = QStringLiteral("ZAV_CLOUD_RESOURCE_VIDEO_PROP_FLAG");

bool KVynCloudSvrCenterHelper::IsVideoResource(const AbstractShape *shape)
{
    const IKExObjAtom *medium = shape ? shape->media() : nullptr;
    const QString link = medium ? medium->text(MediaLink) : QString();
    // Both halves have to hold: a local a.SWF is no video here, but a link that begins with http
    // stays one even if it ends in .swf.
    const bool isFlashFile = !link.startsWith(QLatin1String("http"), Qt::CaseInsensitive) && link.endsWith(QLatin1String(".swf"), Qt::CaseInsensitive);
    return medium && medium->mediaKind() == MediaVideo && !isFlashFile;
}

bool KVynCloudSvrCenterHelper::IsAudioResource(const AbstractShape *shape)
{
    return shape && shape->media() && shape->media()->mediaKind() == MediaSound;
}

bool KVynCloudSvrCenterHelper::IsShapeOutsideDocument(const AbstractShape *shape)
{
    return !shape || !getSlideBase(shape) || !getDocumentLayer(shape);
}

/// Its maker knew the film by name only.
static tv_stdptr<IKTags> tagsOfIncompleteVideo(const AbstractShape *shape)
{
    tv_stdptr<IKTags> tags;
    const bool has = KVynCloudSvrCenterHelper::IsVideoResource(shape) && SUCCEEDED(const_cast<AbstractShape *>(shape)->GetTags(tags.put(), 0)) && tags;
    // Joining the two texts tests both at once: the sum is empty only if name and link id both
    // are, and then the film isn't one of these.
    const bool isIncomplete = has && tags->value(kIsComplete).compare(QLatin1String("true"), Qt::CaseInsensitive) != 0
        && !(tags->value(QStringLiteral("ZAV_CLOUD_RESOURCE_NAME")) + tags->value(QStringLiteral("ZAV_CLOUD_RESOURCE_LINK_SID"))).isEmpty();
    return isIncomplete ? tags : nullptr;
}

HRESULT KVynCloudSvrCenterHelper::ApplyDownloadedResource(
    AbstractShape *shape, const QString &path, const zbase::ByteSourcePtr &bytes) const
{
    // All is checked before the first change, so E_INVALIDARG leaves the shape as it was. One
    // deleted during the download ends here too.
    if (IsShapeOutsideDocument(shape) || (!IsVideoResource(shape) && !IsAudioResource(shape)) || !bytes)
        return E_INVALIDARG;
    const tv_stdptr<IKTags> incomplete = tagsOfIncompleteVideo(shape);
    QImage face;
    qint64 length = 0;
    // A null pointer asks for no picture, so face stays null for sounds and finished films. The
    // poster block below may therefore use incomplete without testing it.
    const bool plays = lookIntoMedium(path, incomplete ? &face : nullptr, &length);
    IKExObjAtom *medium = shape->media();
    HRESULT hr = medium->setData(bytes);
    // The link goes only once the bytes are in: if setData() fails, the medium still has it.
    if (SUCCEEDED(hr))
        hr = medium->setText(MediaLink, {});
    // A length that wasn't found stays 0 and leaves the property alone.
    if (SUCCEEDED(hr) && length > 0)
        hr = medium->SetProperty(MediaLength, ZVALUE(length));
    tv_stdptr<IKDrawingDataMgr> data;
    drawing::Fill poster;
    // The poster is an extra: if it can't be made, hr stays a success and the flag unset, so that
    // tagsOfIncompleteVideo() finds the film again next time.
    if (SUCCEEDED(hr) && !face.isNull() && SUCCEEDED(shape->GetCanvas()->GetDrawingDataMgr(data.put()))
        && SUCCEEDED(makePoster(data.get(), face, &poster))) {
        changePicture(shape, poster);
        incomplete->setValue(kIsComplete, QStringLiteral("true"));
    }
    // Bytes that don't play are kept all the same: people get the notice although hr may be a
    // success.
    if (FAILED(hr) || !plays)
        NotifyCannotPlay(shape);
    else
        Q_EMIT m_presentation->media().changed(); // bars show that it can play now
    return hr;
}

static QString nameOf(const AbstractShape *shape)
{
    static const NamedText video { "Cloud Video" }, audio { "Cloud Audio" };
    return (KVynCloudSvrCenterHelper::IsVideoResource(shape) ? video : audio).text();
}

void KVynCloudSvrCenterHelper::NotifyResourceDownloaded(const AbstractShape *shape) const
{
    IKWindow *window = m_presentation->showWindows()->activeWindow();
    // A running show comes before the document window. Without a window or a view, shown stays
    // empty.
    auto *view = dynamic_cast<IKVynView *>(window ? window->GetActiveView()
                                                   : m_presentation->GetActiveDocumentWindow() ? m_presentation->GetActiveDocumentWindow()->GetActiveView() : nullptr);
    tv_stdptr<IUnknown> shown;
    if (view)
        view->GetShownSlide(shown.put());
    const auto page = zbase::queryInterface<ISlideBase>(shown.get());
    // No view means a null page, which differs from any slide, so the toast appears then too.
    if (page != getSlideBase(shape))
        ShowToast(NamedText("%1 has been downloaded, you can click to play.").text().arg(nameOf(shape)), "ToastSuccess");
}

void KVynCloudSvrCenterHelper::NotifyCannotPlay(const AbstractShape *shape) const
{
    ShowToast(NamedText("The current %1 cannot be played, please check the %2 data or modify the format, upload it again, and insert it again.").text().arg(nameOf(shape), nameOf(shape)), "CloudResourceInformationToastIcon");
}

void KVynCloudSvrCenterHelper::ShowToast(const QString &text, const char *icon) const
{
    constexpr int Time = 4000; // milliseconds
    // A show that fills the display would cover it.
    auto *show = static_cast<KVSlideShowWindow *>(m_presentation->showWindows()->activeWindow());
    // A show without a widget of its own gives way to the document window.
    IKWindow *window = show && show->hasOwnWidget() ? static_cast<IKWindow *>(show) : m_presentation->GetActiveDocumentWindow();
    if (!window)
        return;
    zavNotfiyArg4<QString, QString, int, bool> toast(NotifyToast, window, text, QLatin1String(icon), Time, false);
    window->FireCoreNotify(&toast);
}
