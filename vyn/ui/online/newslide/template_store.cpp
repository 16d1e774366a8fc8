/*
 * Collects ready-made slides from local folders and from a web service, shows their pictures and
 * puts them into the presentation. askService downloads a list, readList turns it into m_offered
 * and emits changed(), and slides() joins that with the files found on disk. For slides that match
 * a design, askForMatches first gets consent, then uploads a copy of the master and passes the key
 * it gets back to askService. Downloads run in the background, so their results arrive in handlers
 * after the calling method has returned. An empty SlideTemplate::file decides throughout whether a
 * slide still has to be fetched.
 */
#include "vyn/ui/online/newslide/template_store.h"

#include "core/app/dialog/message_box.h"
#include "core/base/outside_name.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/paint/image_header.h"
#include "core/runtime/dirs.h"
#include "core/runtime/downloads.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/gallery_reading.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/online/newslide/master_upload.h"
#include "vyn/ui/online/newslide/online_slide.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QUrlQuery>

// Both the address in the settings and the network permits go by this name, so they have to change
// together.
static constexpr char kService[] = "slides";

// Made on the first call and owned by qApp, so the application object must exist by then, and that
// call must come from its thread: setParent does not work across threads.
KTemplateStore *KTemplateStore::instance()
{
    static KTemplateStore *const store = [] {
        auto *made = new KTemplateStore;
        made->setParent(qApp);
        return made;
    }();
    return store;
}

/// A folder on a server; null without one.
static QUrl serviceAddress()
{
    return KDomainMgr::getInstance()->getDomainFolder(QLatin1String(kService));
}

/// Signed addresses name the file in what they want the server to answer.
static QString nameFromServer(const QUrl &address)
{
    // Takes both forms of the header. filename="a.pptx" leaves group 1 empty and gives a.pptx as
    // it stands; filename*=utf-8''My%20slide.pptx fills group 1, and its name is decoded once more
    // to My slide.pptx. FullyDecoded has already removed the encoding of the query itself. Without
    // a match both groups are empty, and so is the result.
    static const QRegularExpression named(QStringLiteral("filename(\\*=utf-8'')?=?\"?([^\";]+)"), QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = named.match(QUrlQuery(address).queryItemValue(QStringLiteral("response-content-disposition"), QUrl::FullyDecoded));
    return match.captured(1).isEmpty() ? match.captured(2) : QUrl::fromPercentEncoding(match.captured(2).toUtf8());
}

QString localTemplateName(const QUrl &address)
{
    // fileName() drops all folders, so ../../a.pptx can only become a.pptx. The leading dot is
    // looked for in this raw name, the other tests use what nameFromOutside made of it.
    const QString wanted = nameFromServer(address), last = QFileInfo(wanted.isEmpty() ? address.path() : wanted).fileName(), name = nameFromOutside(last);
    static const QStringList known { QStringLiteral("pptx"), QStringLiteral("potx"), QStringLiteral("ppsx"), QStringLiteral("ppt"), QStringLiteral("pot") };
    // "~$name" tells who works on a file.
    return last.startsWith(QLatin1Char('.')) || name.startsWith(QLatin1String("~$")) || !known.contains(QFileInfo(name).suffix().toLower()) ? QString() : name;
}

QVector<SlideTemplate> KTemplateStore::slides() const
{
    QVector<SlideTemplate> all;
    IROStrings *folders = nullptr; // no reference
    QStringList roots { zrt::dirs::templates() };
    int32_t count = 0;
    // If either call fails, only the program's own template folder is read.
    if (SUCCEEDED(KVApplication::getInstance()->getTemplateFolders(&folders)) && SUCCEEDED(folders->GetCount(&count))) {
        for (int i = 0; i < count; ++i) {
            zbase::tv_bstr folder;
            if (SUCCEEDED(folders->GetItem(i, folder.put())))
                roots.append(folder.toQString());
        }
    }
    for (const QString &root : roots) {
        for (const QFileInfo &file : QDir(root + QLatin1String("/Slides")).entryInfoList(QDir::Files, QDir::Name | QDir::IgnoreCase)) {
            // The same test as for names from the service, so lock files and other file types in
            // the folder do not show up either.
            if (!localTemplateName(QUrl::fromLocalFile(file.filePath())).isEmpty())
                all.append({ file.completeBaseName(), file.absoluteFilePath() });
        }
    }
    for (const SlideTemplate &offered : m_offered)
        all.append(offered);
    return all;
}

// ---- The service

void KTemplateStore::askService(const QString &design)
{
    const QUrl address = serviceAddress();
    // The address is tested first, so a call without one does not use up the single plain request.
    // exchange stands before the test of design, so a request for a design counts as that one too.
    // Requests with a design always go through.
    if (address.isEmpty() || (std::exchange(m_hasAsked, true) && design.isEmpty()))
        return;
    QUrl list = address.resolved(QUrl(QStringLiteral("slides.json")));
    // Encoded because a key with & or = would otherwise break up the query.
    if (!design.isEmpty())
        list.setQuery(QLatin1String("design=") + QString::fromLatin1(QUrl::toPercentEncoding(design)));
    auto *task = new ZDownloadTask({ NetworkPermit::forService(QLatin1String(kService)), list },
        QCoreApplication::translate("vyn_vynuil", "Looking for slides"), this);
    connect(task, &ZDownloadTask::onSuccess, this, [this, task](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        readList(answer);
    });
    // People who only want a new slide need no message.
    connect(task, &ZDownloadTask::onError, task, &QObject::deleteLater);
    task->run();
}

// Each answer replaces the whole earlier list; it is not added to it. Text that is no JSON array
// counts as an empty list.
void KTemplateStore::readList(const QByteArray &json)
{
    constexpr int Most = 200;
    const QUrl address = serviceAddress();
    const QJsonArray list = QJsonDocument::fromJson(json).array();
    m_offered.clear();
    // The limit counts entries read, not entries kept: refused ones among the first 200 are not
    // made up for by later ones.
    for (int i = 0; i < std::min(list.size(), Most); ++i) {
        const QJsonObject entry = list[i].toObject();
        const auto at = [&](const char *name) {
            const QString place = entry[QLatin1String(name)].toString();
            // Resolving an empty place would give the folder itself, which would look like a real
            // address. Absolute addresses in the list stay as they are.
            return place.isEmpty() ? QUrl() : address.resolved(QUrl(place));
        };
        SlideTemplate slide { entry[QLatin1String("name")].toString(), {}, at("file"), at("picture"),
            entry[QLatin1String("md5")].toString().toLatin1(), entry[QLatin1String("kind")].toString(),
            beautify::requestDigest(entry[QLatin1String("file_key")].toString()) };
        for (const QJsonValue &font : entry[QLatin1String("fonts")].toArray())
            slide.fonts.append(address.resolved(QUrl(font.toString())));
        if (slide.name.isEmpty())
            slide.name = QFileInfo(slide.address.path()).completeBaseName();
        if (!localTemplateName(slide.address).isEmpty())
            m_offered.append(slide);
    }
    if (!m_offered.isEmpty())
        Q_EMIT changed();
    // Runs after m_offered is filled, as insertKind searches there. The wish is cleared first, and
    // m_hasAsked is true by now, so a kind that the list lacks ends in a message and not in
    // another request.
    if (!m_wantedKind.isEmpty())
        insertKind(std::exchange(m_wantedKind, {}));
}

// Only a yes is remembered, by document and as long as the store lives. After a no, the next call
// with asks puts the question again. Without asks it just reports the earlier answer, and without
// a host it is false whatever was agreed.
bool KTemplateStore::mayBeSent(KVPresentation *presentation, bool asks)
{
    const QString host = serviceAddress().host(), &document = presentation->coreDocument()->identity();
    if (host.isEmpty() || !asks || m_agreed.contains(document))
        return !host.isEmpty() && m_agreed.contains(document);
    const QString question = QCoreApplication::translate("vyn_vynuil",
        "The design of this slide is sent to %1, with the pictures and logos of its master. Slides and their texts stay here.").arg(host);
    // Where no shell service can show the question, that counts as a no.
    const int answer = KVApplication::getInstance()->shellService()
        ? KVApplication::getInstance()->shellService()->MessageBoxA(wstr(question), nullptr, BoxOkCancel | BoxQuestion)
        : AnswerCancel;
    if (answer == AnswerOk)
        m_agreed.insert(document);
    return answer == AnswerOk;
}

void KTemplateStore::askForMatches(KVPresentation *presentation)
{
    if (mayBeSent(presentation, true))
        sendDesign(presentation);
}

// Does not ask for consent itself; askForMatches does so before. Only the first selected slide
// gives the design, and without a selection or a copy nothing is sent.
void KTemplateStore::sendDesign(KVPresentation *presentation)
{
    const std::vector<ISlide *> slides = selection::slides();
    const QByteArray file = slides.empty() ? QByteArray() : beautify::makeMasterCopy(slides.front());
    if (file.isEmpty())
        return;
    auto *upload = new beautify::KxUploadMaster(&presentation->notices());
    connect(upload, &beautify::KxUploadMaster::sendUploadFileKey, this, [this, upload](const QString &key, const QString &failure) {
        upload->deleteLater();
        if (failure.isEmpty())
            askService(key);
        else
            KVApplication::getInstance()->showMessageBox(failure, BoxWarning);
    });
    upload->upload(file);
}

QPixmap KTemplateStore::pictureOf(const SlideTemplate &slide)
{
    constexpr int Width = 480;
    // The time of the last change is part of the key, so an edited file gets a new picture.
    const QString key = slide.file.isEmpty() ? slide.picture.toString() : slide.file + QFileInfo(slide.file).lastModified().toString(Qt::ISODateWithMs);
    const auto known = m_pictures.constFind(key);
    if (known != m_pictures.constEnd())
        return *known;
    // This puts a null picture into the cache before any work starts. Further calls find it and do
    // not begin a second download, and a picture that can't be had is not tried again under the
    // same key.
    QPixmap &picture = m_pictures[key];
    if (!slide.file.isEmpty()) {
        readForGallery(slide.file, [&] {
            QImage shown;
            if (SUCCEEDED(pictureOfFile(slide.file, nullptr, &shown)))
                picture = QPixmap::fromImage(shown.scaledToWidth(Width, Qt::SmoothTransformation));
        });
        return picture;
    }
    auto *task = new ZDownloadTask({ NetworkPermit::forService(QLatin1String(kService)), slide.picture }, slide.name, this);
    // Captures the key and not the reference above, since entries added to the hash in the
    // meantime may move its values.
    connect(task, &ZDownloadTask::onSuccess, this, [this, task, key](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        QPixmap &picture = m_pictures[key] = QPixmap::fromImage(zpt::readSentPicture(answer, { Width, Width }));
        if (!picture.isNull())
            Q_EMIT changed();
    });
    connect(task, &ZDownloadTask::onError, task, &QObject::deleteLater);
    task->run();
    return picture;
}

// ---- Inserting

void KTemplateStore::insert(const SlideTemplate &slide, Design design)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // Local files go in at once, and a failure is reported here. Slides of the service need an
    // open presentation; without one nothing happens.
    if (!slide.file.isEmpty() && FAILED(applyDownloadedSlides(slide.file, {}, design)))
        KVApplication::getInstance()->showMessageBox(QCoreApplication::translate("vyn_vynuil", "The slides of this file can't be read."), BoxWarning);
    else if (slide.file.isEmpty() && presentation)
        (new KInsertOnlineSlide(presentation, slide, design))->startInsert(true);
}

void KTemplateStore::insertKind(const QString &kind)
{
    const auto slide = std::find_if(
        m_offered.begin(), m_offered.end(), [&](const SlideTemplate &offered) { return offered.kind == kind; });
    if (slide != m_offered.end()) {
        // A copy, because readList clears m_offered and would leave a reference into it dangling.
        insert(SlideTemplate(*slide));
    } else if (!m_hasAsked && !serviceAddress().isEmpty()) {
        // Set before the request, since readList takes the kind from here when the answer comes.
        m_wantedKind = kind;
        askService();
    } else {
        KVApplication::getInstance()->showMessageBox(
            QCoreApplication::translate("vyn_vynuil", "The service has no slide of this kind."), BoxInformation);
    }
}
