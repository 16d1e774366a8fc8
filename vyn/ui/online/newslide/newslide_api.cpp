/*
 * Answers the calls that a page of offered slides makes into the program: it describes the
 * presentation's layouts and theme, inserts slides and reports usage. methods() builds the table
 * by which the page reaches the rest, each entry taking a JSON object and returning a JSON value.
 * A local slide is inserted at once from a layout of the document, while an online one is handed
 * to a KInsertOnlineSlide that works on after the call has returned. Its signals then come back to
 * the page as script calls and go to the log as reports. The layout, theme and local slide calls
 * depend on the selection at the moment they run.
 */
#include "vyn/ui/online/newslide/newslide_api.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/window/main_window.h"
#include "core/runtime/product.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/ui/online/newslide/master_upload.h"
#include "vyn/ui/online/newslide/online_slide.h"
#include "vyn/ui/online/newslide/page_gallery.h"
#include "vyn/view/images/draw_util.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>

// With several slides selected this is the last in the order that selection::slides() gives, so
// callers that describe "the" slide agree on one of them.
ISlide *getCurrentSlide()
{
    const std::vector<ISlide *> slides = selection::slides();
    return slides.empty() ? nullptr : slides.back();
}

static void post(const char *event, const ZDcInfoC::Fields &fields)
{
    ZDcInfoC::instance()->postGeneralEvent(QLatin1String(event), fields);
}

// ---- Slides of the presentation's own layouts

static QJsonValue masterLayoutThumbnails(const QJsonObject &arguments)
{
    IPresentation *presentation = selection::presentation();
    // Without a presentation the page still gets a well-formed answer: a total of 0 and an empty
    // list.
    int total = 0;
    QJsonArray masters;
    if (presentation) {
        presentation->designs()->getCount(&total);
        KSlideLayoutHelp layouts(presentation, [](ISlideBase *page, const QSize &size) { return paintSlide(page, size); }, getCurrentSlide());
        const QSize box(236, screenType() == WideScreen ? 132 : 177);
        // The slide is fitted into the box with its proportions kept. A slide of 960 x 540 in the
        // wide box of 236 x 132 is bound by the height, 132 * 960 / 540 = 234.67, which rounds to
        // 235 x 132. One of 720 x 540 fills the other box of 236 x 177 exactly.
        layouts.setThumbnailSize(slideSize(presentation).scaled(box, Qt::KeepAspectRatio).toSize());
        // The page asks for a range of designs, and a missing bound counts as 1. When loading
        // fails, masters stays empty but total still tells how many designs there are.
        if (SUCCEEDED(layouts.loadMasterLayoutByDesignRange(arguments["begin"].toInt(1), arguments["end"].toInt(1))))
            masters = QJsonArray::fromVariantList(layouts.getSlideLayoutThumbnailsInfo());
    }
    return QJsonObject { { "total", total }, { "masters", masters } };
}

/// Which of the layouts people take.
static void reportMasterDownload(ISlide *slide)
{
    int type = 0;
    slide->getLayoutType(&type);
    ISlideBase *layout = slide->getFollowedSlide();
    // The background type is a tag on the layout's first shape, so childAt(0) may be asked for
    // only when there is a layout with at least one shape. Otherwise the log gets an empty text.
    const bool hasShapes = layout && layout->getShapeTree()->childCount();
    post("pz_newslide_master_download",
        { { "tid", beautify::SlideTags(slide).value("ZAV_WM_TEMPLATE_INDEX") }, { "layout_type", KVYN_DrawUtil::LayoutName(type) },
            { "background_layout", hasShapes ? beautify::ShapeTags(layout->getShapeTree()->childAt(0)).value("ZAV_WM_SLIDE_BACKGROUND_TYPE") : QString() } });
}

void KxNewSlideJsApi::insertLocalSlide(const QJsonObject &arguments)
{
    // A call without arguments ends here and leaves no entry in the log, unlike one that names a
    // layout nobody knows.
    if (arguments.isEmpty() || !selection::document())
        return;
    m_view->closePopup();
    // A missing or non-numeric layoutId becomes -1, which skips the lookup and leaves layout null.
    // The result is then E_FAIL, and the entry below is still written, with a resource_id of "-1".
    const int id = arguments["templateInfo"].toObject()["layoutId"].toInt(-1);
    SlideLayer *layout = id < 0 ? nullptr : selection::document()->getSlideById(id);
    const HRESULT hr = layout ? insertNewSlide(layout->getSlide()) : E_FAIL;
    // The slide is asked for anew after the insertion, so the report describes whichever slide is
    // selected by then; without a selection there is no report.
    if (SUCCEEDED(hr) && getCurrentSlide())
        reportMasterDownload(getCurrentSlide());
    const QJsonObject info = arguments["infoCollect"].toObject();
    post("tessal_newslide_apply",
        { { "entry", info["entry"].toString() }, { "page_way", info["page_way"].toString() }, { "page_name", info["page_name"].toString() },
            { "resource_id", QString::number(id) }, { "charge", "0" }, { "type", "master" }, { "error_code", QString::number(hr) } });
}

// ---- Slides of the service

SlideTemplate offeredSlide(const QJsonObject &data)
{
    // Missing members turn into empty values at each step, so data without a list gives a slide
    // with an empty address instead of a failure.
    const QJsonObject file = data["lists"].toArray().first().toObject(), extra = file["extra"].toObject();
    const QUrl address(file["storage_url"].toString());
    // The values stand in the order in which SlideTemplate declares its members, so a change of
    // that order has to be followed here. The name comes out empty when the address yields none
    // that is accepted, and startInsert() refuses such a slide.
    SlideTemplate slide { localTemplateName(address), {}, address, {}, file["md5"].toString().toLatin1(), {}, beautify::requestDigest(extra["file_key"].toString()) };
    // Entries that aren't objects are skipped: a list of "x" and one object with a storage_url
    // gives one font.
    for (const QJsonValue &font : extra["font_list"].toArray()) {
        if (font.isObject())
            slide.fonts.append(QUrl(font.toObject()["storage_url"].toString()));
    }
    return slide;
}

ZDcInfoC::Fields resourceDownload(const QJsonObject &request, qint64 start, qint64 seconds, const ZDownloadErrorInfo &error)
{
    const QJsonObject file = request["data"].toObject()["lists"].toArray().first().toObject(), chosen = request["templateInfo"].toObject();
    // Both parts have to be empty for a success. An error made with {} meets that, and this is how
    // insertOnlineSlide() reports a finished download.
    const bool ok = !error.code && error.message.isEmpty();
    // Going through QVariant takes numbers as well as texts. A request with only "tid": 8 has an
    // empty id, so res_id below becomes "8".
    const QString id = chosen["id"].toVariant().toString();
    return { { "mod_name", QCoreApplication::applicationName() }, { "app_id", "vynmain" }, { "app_ver", ZDcInfoCDetail::getVersion() },
        // What signs an address is nobody's business.
        { "uri", QUrl(file["storage_url"].toString()).toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo) }, { "try_count", "1" }, { "down_result", ok ? "ok" : "error" },
        { "down_error_code", QString::number(error.code) }, { "down_error_msg", error.message }, { "download_status", ok ? "res_success" : "res_fail" },
        { "duration", QString::number(seconds) }, { "res_type", "template" }, { "res_id", id.isEmpty() ? chosen["tid"].toVariant().toString() : id },
        { "res_size", QString::number(file["extra"].toObject()["file_size"].toInt()) }, { "download_key", request["extra"].toObject()["download_key"].toString() },
        { "time_stamp", QString::number(start) }, { "version", "1.0" } };
}

/// The add-on for designs may go on with what just came.
static void tellAddOn()
{
    // Loading comes before the lookup, so a command that the add-on brings with it can be found.
    const QString addOn = QStringLiteral("zaivyn");
    if (KPluginManager::isThere(addOn))
        KPluginManager::getInstance()->load(addOn);
    KxMainWindow *window = KxApplication::currentMainWindow();
    KCommand *next = window && window->commands() ? window->commands()->findCommand(QStringLiteral("pulluptessaltpbridge")) : nullptr;
    // The cast gives null both for a missing command and for one of another kind, so one test
    // covers both.
    if (qobject_cast<KTriggerCommand *>(next))
        next->trigger();
}

void KxNewSlideJsApi::insertOnlineSlide(const QJsonObject &arguments)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (arguments.isEmpty() || !presentation)
        return;
    // One insertion at a time for this page. The pointer clears itself when the earlier one has
    // finished and gone; if it is still under way, deleting it ends its download and takes its
    // window along.
    if (m_insert)
        m_insert->deleteLater();
    const auto design = arguments["useSourceFormat"].toBool() ? KTemplateStore::OwnDesign : KTemplateStore::DesignOfNeighbour;
    m_insert = new KInsertOnlineSlide(presentation, offeredSlide(arguments["data"].toObject()), design);
    // Taken once for all tries. If the first fails after 2 seconds and a second one succeeds 10
    // seconds after the start, the reports say 2 and then 10.
    const qint64 start = QDateTime::currentSecsSinceEpoch();
    // Copies the request and the start time, because the signals arrive long after this call has
    // returned.
    const auto report = [=](const ZDownloadErrorInfo &error) {
        post("tessal_common_res_download", resourceDownload(arguments, start, QDateTime::currentSecsSinceEpoch() - start, error));
    };
    // The inner function keeps the bare pointer to the name, so names have to outlive the
    // connection, as literals do.
    const auto tell = [view = m_view](const char *name) { return [=] { view->notifyScript(QLatin1String(name)); }; };
    // The view is the context of these connections, so none of them runs once it is gone. Slots
    // run in the order of connecting: the log is written before the page hears of the download.
    // All are made before startInsert(), so no signal is missed.
    QObject::connect(m_insert, &KInsertOnlineSlide::downloadSuccess, m_view, [report] { report({}); });
    QObject::connect(m_insert, &KInsertOnlineSlide::downloadFailure, m_view, report);
    QObject::connect(m_insert, &KInsertOnlineSlide::downloadSuccess, m_view, tell("onDownloadSuccess"));
    QObject::connect(m_insert, &KInsertOnlineSlide::downloadFailure, m_view, tell("onDownloadError"));
    QObject::connect(m_insert, &KInsertOnlineSlide::success, m_view, tell("onInsertSuccess"));
    QObject::connect(m_insert, &KInsertOnlineSlide::failure, m_view, tell("onInsertFailed"));
    QObject::connect(m_insert, &KInsertOnlineSlide::success, m_view, tellAddOn);
    // When the slide is refused nothing starts, and the pop-up stays open for another choice.
    if (m_insert->startInsert(arguments["showDownloadWindow"].toBool(true)))
        m_view->closePopup();
}

// ---- The table

void KxNewSlideJsApi::uploadTimeInfo(const QJsonObject &arguments)
{
    if (arguments.isEmpty())
        return;
    ZDcInfoC::Fields fields;
    // Whatever the page sends becomes a field of the same name, as text.
    for (auto value = arguments.begin(); value != arguments.end(); ++value)
        fields[value.key()] = value->toVariant().toString();
    // Our own measure, in milliseconds since setShowTime(), replaces a show_time that the page may
    // have sent. The timer is invalid until the page has been shown for the first time.
    if (m_shown.isValid())
        fields["show_time"] = QString::number(m_shown.elapsed());
    post("tessal_newslide_upload", fields);
}

QHash<QString, KxWebViewContainer::Method> KxNewSlideJsApi::methods()
{
    // Gives methods that return nothing the shape that the table needs, with null as their answer.
    // The functions hold this, so the table may not be used after the object is gone.
    const auto act = [this](void (KxNewSlideJsApi::*method)(const QJsonObject &)) {
        return [this, method](const QJsonObject &arguments) {
            (this->*method)(arguments);
            return QJsonValue();
        };
    };
    // getPresThemeInfo answers with JSON written out as a text, while its neighbours return
    // objects; the page has to parse that one itself.
    return {
        { "getAllUsedTemplateCatIdx", [](const QJsonObject &) { return templateIdsMap(selection::presentation(), getCurrentSlide()); } },
        { "getMasterLayoutThumbnails", masterLayoutThumbnails },
        { "getPresThemeInfo",
            [](const QJsonObject &) { return QString::fromUtf8(QJsonDocument(themeInfoJson(selection::presentation(), getCurrentSlide())).toJson(QJsonDocument::Compact)); } },
        { "getSelectedSlideBgStyleMode", [](const QJsonObject &) { return QJsonObject { { "mode", backgroundMode(selection::presentation(), getCurrentSlide()) } }; } },
        { "insertLocalSlide", act(&KxNewSlideJsApi::insertLocalSlide) },
        { "insertOnlineSlide", act(&KxNewSlideJsApi::insertOnlineSlide) },
        { "uploadTimeInfo", act(&KxNewSlideJsApi::uploadTimeInfo) },
    };
}
