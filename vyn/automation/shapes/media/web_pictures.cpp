/*
 * Finds what a presentation shows only through links, names the places to people and loads from
 * servers once there is a permit. Addresses come from shapes and from other fills; the notices
 * remember which were told, so that only new ones bring the notice again. A KImgDownLoadMgr groups
 * shapes by address, counts running tasks in m_running and, after the last, waits until undo is
 * idle. Then it asks about addresses that proved to be near and loads those, or it applies all
 * results in one undo step, emits finished and deletes itself.
 */
#include "vyn/automation/shapes/media/web_pictures.h"

#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/known_places.h"
#include "core/base/link_address.h"
#include "core/base/playable_medium.h"
#include "core/base/real_path.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/paint/variant_image.h"
#include "core/runtime/name_list.h"
#include "core/store/trans_guard.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/cloud_media.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/visuals/shape_visual.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QPointer>

#include <set>

using namespace drawing;
using zbase::tv_stdptr;

/// Also by schemes that only other programs know: who asks to load these hears that it can't be.
static bool isOfServer(const QString &address) { return leadsOut(address) && address.contains(QLatin1String("://")); }

// The link of a medium goes before that of a picture. Empty means there is nothing to load from a
// server, as with a path such as C:\photo.png, which has no "://".
QString KImgDownLoadMgr::addressOf(const AbstractShape *shape)
{
    const IKBlipAtom *picture = pictureOf(shape).blip().blipAtom();
    const QString address = shape->media() ? shape->media()->text(MediaLink) : isLinkedBlip(picture) ? picture->fileName() : QString();
    return isOfServer(address) ? address : QString();
}

static void collect(const GroupShape *group, std::vector<AbstractShape *> *found)
{
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        // Groups are only descended into, never listed themselves.
        if (const auto *inner = dynamic_cast<const GroupShape *>(shape))
            collect(inner, found);
        else if (!KImgDownLoadMgr::addressOf(shape).isEmpty())
            found->push_back(shape);
    }
}

std::vector<AbstractShape *> KImgDownLoadMgr::waitingPictures(KVPresentation *presentation)
{
    std::vector<AbstractShape *> found;
    for (ISlideBase *page : allPages(presentation->coreDocument()))
        collect(page->getShapeTree(), &found);
    return found;
}

/// But for those that the presentation holds, too. Those of backgrounds and frames may still belong to the file that they were taken from.
static std::vector<BlipAtomPtr> linksOf(KVPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (!presentation->coreDocument() || FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return {};
    std::vector<BlipAtomPtr> links = linkedPictures(data->pictureStore());
    // By identity, not by address: two atoms with the same address are both kept, as each has to
    // be filled, but one that several shapes share is listed once.
    std::set<const IKBlipAtom *> known;
    for (const BlipAtomPtr &link : links)
        known.insert(link.get());
    const auto add = [&links, &known](const Fill &fill) {
        if (IKBlipAtom *link = fill.blip().blipAtom(); isLinkedBlip(link) && known.insert(link).second)
            links.emplace_back(link);
    };
    for (ISlideBase *page : allPages(presentation->coreDocument())) {
        if (const VynBackground *background = page->getBackground(0))
            add(background->fill());
    }
    visitAllShapes(presentation->coreDocument(), [&add](const AbstractShape *shape) { add(shape->fill()); });
    // Comes last, so that one test covers the links of the store and those added from backgrounds
    // and shapes.
    links.erase(std::remove_if(links.begin(), links.end(), [](const BlipAtomPtr &link) { return !isOnlyLinked(link.get()); }), links.end());
    return links;
}

QStringList KImgDownLoadMgr::waitingAddresses(KVPresentation *presentation)
{
    QStringList all;
    for (const AbstractShape *shape : waitingPictures(presentation))
        all.append(addressOf(shape));
    // This set only grows here. When a shape has been deleted or has got its picture, its old link
    // may remain in the store for undo; as its address is known from a shape, it no longer counts
    // as waiting.
    std::set<QString> &onShapes = presentation->notices().addressesOnShapes();
    onShapes.insert(all.begin(), all.end());
    for (const BlipAtomPtr &picture : linksOf(presentation)) {
        if (isOfServer(picture->fileName()) && !onShapes.count(picture->fileName()))
            all.append(picture->fileName());
    }
    all.removeDuplicates();
    return all;
}

// Local and network files that shapes link to but don't show. The list starts with all links, and
// the predicate drops those that need no word to people.
std::vector<AbstractShape *> KImgDownLoadMgr::hiddenPictures(KVPresentation *presentation)
{
    const KnownPlaces places;
    std::vector<AbstractShape *> found = KVynOleLinks(presentation).CollectLinks();
    // Of a large album, each photo is read when somebody looks at it. Among what came from others, some may be too large to be read unasked.
    const bool isLimited = isForArrivals(Asker::of(presentation).alone().folder());
    const auto isShown = [isLimited](AbstractShape *shape) {
        const links::Kind kind = links::kindOf(shape);
        const IKBlipAtom *picture = kind == links::Kind::Picture ? pictureOf(shape).blip().blipAtom() : nullptr;
        const QString file = links::fileOf(shape);
        // True drops the shape. Of files on a host, media stay listed, and so do pictures without
        // a source(); objects go.
        if (file != links::pathOfFile(file)) // its host waits for a call
            return kind != links::Kind::Medium && (!picture || picture->source());
        const bool isElsewhere = !picture || picture->source() || !addressOf(shape).isEmpty() || !QFileInfo(file).isFile();
        // The order matters: image() is asked last, only for a linked picture whose local file
        // exists and that no earlier test has settled. A null image keeps it in the list.
        return isElsewhere || (!isLimited && links::mayTravel(shape, file)) || !picture->image().isNull();
    };
    found.erase(std::remove_if(found.begin(), found.end(), isShown), found.end());
    return found;
}

QStringList KImgDownLoadMgr::waitingPlaces(KVPresentation *presentation)
{
    QStringList hosts;
    // Ten pictures of one server make one entry. An address in which no host can be read is listed
    // in full, so it doesn't vanish from the notice.
    for (const QString &address : waitingAddresses(presentation))
        hosts.append(QUrl(address).host().isEmpty() ? address : QUrl(address).host(QUrl::FullyEncoded)); // "vnd.sun.star.pkg://http:%2F%2Fserver"
    for (const AbstractShape *shape : hiddenPictures(presentation))
        hosts.append(QDir::toNativeSeparators(QFileInfo(links::pathOfFile(links::fileOf(shape))).path()));
    hosts.removeDuplicates();
    return hosts;
}

/// Of those that came since it was opened: then people hear of all. Objects only follow files of this computer, but the list of links names these, too.
static void noteServersOfObjects(KVPresentation *presentation)
{
    bool isNew = false;
    for (const AbstractShape *shape : KVynOleLinks(presentation).CollectLinks()) {
        const QString file = links::kindOf(shape) == links::Kind::Object ? links::fileOf(shape) : QString();
        // The right side runs for each shape, even when isNew is already true. Written with || the
        // later addresses would not be remembered and would seem new next time.
        isNew |= isOfServer(file) && presentation->notices().addressesOfObjects().insert(file).second;
    }
    if (isNew && presentation->notices().isSettled(KPresentationNotices::HasLinks))
        presentation->notices().add(KPresentationNotices::HasLinks);
}

void KImgDownLoadMgr::noteWaitingPictures(KVPresentation *presentation)
{
    noteServersOfObjects(presentation);
    const QStringList addresses = waitingAddresses(presentation);
    // Marked as told along with the notice; noteNewPictures() compares against this set and would
    // otherwise bring it up again each time.
    presentation->notices().toldAddresses().insert(addresses.begin(), addresses.end());
    if (const QStringList places = waitingPlaces(presentation); !places.isEmpty())
        presentation->notices().add(KPresentationNotices::WebPictures, nameList(places));
}

void KImgDownLoadMgr::noteNewPictures(KVPresentation *presentation)
{
    const QStringList addresses = waitingAddresses(presentation);
    const std::set<QString> &told = presentation->notices().toldAddresses();
    // One new address is enough, and then the notice names all places that wait, not just the new
    // one.
    if (std::any_of(addresses.begin(), addresses.end(), [&told](const QString &address) { return !told.count(address); }))
        noteWaitingPictures(presentation);
}

QVector<Pass> KImgDownLoadMgr::askForServers(KVPresentation *presentation, const QString &told)
{
    // The consent counts as that of people only if the notice they saw names exactly what waits
    // now, in the same order. If it said "a.org, b.org" and a picture of c.org has come since, the
    // presentation is the asker instead.
    const bool isAllTold = told == waitingPlaces(presentation).join(QLatin1String(", "));
    QStringList servers;
    for (const QString &address : waitingAddresses(presentation))
        servers.append(QUrl(address).toString(QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment | QUrl::FullyEncoded));
    servers.removeDuplicates();
    return Gate::ask(isAllTold ? Asker::people() : Asker::of(presentation), Wish::LoadFromWeb, servers);
}

// Draws a grey sign with file name and host and stores it as the bytes of a link to the address,
// so the shape has something to show until the real picture comes.
HRESULT KImgDownLoadMgr::createWaitingPicture(IKPictureStore *store, const QString &address, const QSizeF &size, IKBlipAtom **out)
{
    constexpr double PixelsPerPoint = 2, MetersPerPoint = 0.0254 / 72, Longest = 1000;
    const bool isHuge = size.width() > Longest || size.height() > Longest; // as pages may say
    // 3000 by 1500 points become 1000 by 500, thus 2000 by 1000 pixels.
    const QSizeF drawn = isHuge ? size.scaled(Longest, Longest, Qt::KeepAspectRatio) : size;
    // At least one pixel each way, because an image without pixels can be neither painted nor
    // saved.
    QImage sign((drawn * PixelsPerPoint).toSize().expandedTo({ 1, 1 }), QImage::Format_RGB32);
    sign.fill(0xFFF2F2F2);
    // Two pixels per point are 144 dpi or 5669 dots per meter. With this the sign's own size in
    // points is the size it was drawn for.
    sign.setDotsPerMeterX(qRound(PixelsPerPoint / MetersPerPoint));
    sign.setDotsPerMeterY(sign.dotsPerMeterX());
    QPainter painter(&sign);
    painter.setPen(QPen(QColor(0xFFA0A0A0), PixelsPerPoint));
    painter.drawRect(sign.rect().adjusted(1, 1, -1, -1));
    QFont font = painter.font();
    font.setPixelSize(qRound(10 * PixelsPerPoint));
    painter.setFont(font);
    painter.setPen(QColor(0xFF606060));
    const QUrl url(address);
    painter.drawText(sign.rect(), Qt::AlignCenter | Qt::TextWrapAnywhere, url.fileName() + QLatin1Char('\n') + url.host());
    // The painter has to let go of the image before it is saved.
    painter.end();
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    return sign.save(&file, "PNG") ? store->createLink(address, out, zbase::byteSource(file.data())) : E_FAIL;
}

KImgDownLoadMgr::KImgDownLoadMgr(KVPresentation *presentation, const NetworkPermit &permit)
    : QObject(&presentation->notices())
    , m_presentation(presentation)
    , m_permit(permit)
{
}

KImgDownLoadMgr::~KImgDownLoadMgr()
{
    // If the manager goes before apply(), the show still hears that the download ended.
    tellShow(false);
}

void KImgDownLoadMgr::tellShow(bool isLoading)
{
    // Only a change gets through, so downloadBegan() and downloadEnded() come in pairs: three
    // films at once are announced as one download.
    if (std::exchange(m_tellsShow, isLoading) == isLoading || !m_presentation->coreDocument())
        return;
    KMediaGraphs &media = m_presentation->media();
    isLoading ? media.downloadBegan() : media.downloadEnded();
}

void KImgDownLoadMgr::requestImage(AbstractShape *shape)
{
    const QString address = addressOf(shape);
    if (address.isEmpty())
        return;
    KImgDownLoad &download = m_downloads[address];
    // Added before load(), which looks at the first shape to tell a medium from a picture.
    download.shapes.emplace_back(shape);
    if (shape->media())
        download.signs.push_back(std::make_unique<FilmOnItsWay>(shape));
    // Further shapes with this address only wait for the task that the first one started.
    if (download.shapes.size() > 1)
        return;
    if (shape->media())
        tellShow(true);
    load(address);
}

void KImgDownLoadMgr::requestAll()
{
    // Shapes go first. If the plain addresses were loaded before them, a film would have no shape
    // yet and would be fetched into memory like a picture.
    for (AbstractShape *shape : waitingPictures(m_presentation))
        requestImage(shape);
    for (const QString &address : waitingAddresses(m_presentation)) {
        if (!m_downloads.count(address))
            load(address);
    }
}

// Starts one task. Pictures arrive as bytes in memory, media in a file of their own. An address
// that proved to be near comes through here a second time.
void KImgDownLoadMgr::load(const QString &address)
{
    KImgDownLoad &download = m_downloads[address];
    QUrl url(address);
    url.setUserInfo({}); // nobody signs in by a picture
    ZDownloadParams wanted { m_permit, url };
    const AbstractShape *shape = download.shapes.empty() ? nullptr : download.shapes.front().get();
    if (shape && shape->media()) {
        // 2 GiB; without the cast the shift would overflow an int.
        constexpr qint64 Longest = qint64(2) << 30;
        if (download.path.isEmpty())
            download.path = m_media.filePath(QString::number(m_downloads.size()) + QLatin1Char('.') + QFileInfo(url.fileName()).suffix());
        wanted.savePath = download.path;
        wanted.limit = Longest;
    }
    auto *task = new ZDownloadTask(wanted, withNames(QCoreApplication::translate("KxVynDrTipWidget", "Loading “%1”"), { url.fileName() }), this);
    connect(task, &ZDownloadTask::onSuccess, this, [this, address](TASKID, const QString &path, const QByteArray &bytes) {
        // An answer is no proof of a picture, since a server may send an error page. What can't be
        // decoded or played ends like a failed download.
        const bool fits = path.isEmpty() ? !zpt::VariantImage::fromRawData(bytes).isNull() : isPlayableFile(path);
        end(address, !fits ? nullptr : path.isEmpty() ? zbase::byteSource(bytes) : zbase::fileSource(path), {});
    });
    connect(task, &ZDownloadTask::onError, this, [this, address](TASKID, const ZDownloadErrorInfo &error) {
        // Not a failure yet: the address is noted for a question, and no message is passed on.
        if (error.isNear)
            m_near.append(address);
        end(address, nullptr, error.isNear ? QString() : error.message);
    });
    // Counted before run(), because end() takes one off and must not find 0 if a task ends at
    // once.
    ++m_running;
    task->run();
}

void KImgDownLoadMgr::end(const QString &address, const zbase::ByteSourcePtr &bytes, const QString &failure)
{
    const QString isOther = QCoreApplication::translate("KxVynDrTipWidget", "“%1” is no picture, sound or film that could be shown.");
    m_downloads[address].bytes = bytes;
    // Only the first failure is kept for finished(). Near addresses are left out, as people may
    // still permit them.
    if (!bytes && m_failure.isEmpty() && !m_near.contains(address))
        m_failure = failure.isEmpty() ? withNames(isOther, { address }) : failure;
    // The results open an undo step of their own, so they wait until no other one is under way.
    if (--m_running == 0)
        m_presentation->undo().whenIdle(this, [this] { m_near.isEmpty() ? apply() : askForNear(); });
}

/// The notice told only the names of servers, and these lead to what nobody outside could see.
void KImgDownLoadMgr::askForNear()
{
    // Emptied before loading again, so that m_near afterwards holds only what the second round
    // adds.
    const QStringList near = std::exchange(m_near, {});
    const QPointer<KImgDownLoadMgr> alive(this);
    const QVector<Pass> passes = Gate::ask(Asker::of(m_presentation), Wish::LoadFromNear, near);
    // The question can take long, and the manager may be gone by its end, for instance with its
    // presentation. No member may be touched then.
    if (!alive)
        return;
    // Replaces the former permit, which is no longer needed: this runs only after all earlier
    // tasks have ended.
    m_permit = NetworkPermit::forPasses(passes);
    for (int i = 0; i < near.size(); ++i) {
        if (passes[i])
            load(near[i]);
    }
    // When nothing was permitted, there is no task whose end would lead to apply().
    if (!m_running)
        apply();
}

/// Within its frame, so that it covers nothing else.
static void takeOwnSize(AbstractShape *shape, const zbase::ByteSourcePtr &bytes)
{
    const QSizeF former = shape->extents(), unknown = KImgDownLoadMgr::sizeWhileUnknown();
    // Only a frame that still has the ratio of the size given while unknown is adapted. Both
    // quotients are EMU per point, so they may differ by rounding; once somebody has changed the
    // ratio, the frame stays.
    if (std::abs(former.width() / unknown.width() - former.height() / unknown.height()) > 1) // EMU in a point
        return;
    const zpt::VariantImage picture = zpt::VariantImage::fromRawData(bytes->read());
    QSizeF size(picture.widthIn(zpt::LengthUnit::Point) * EmuPerPoint, picture.heightIn(zpt::LengthUnit::Point) * EmuPerPoint);
    if (size.isEmpty())
        return;
    // Smaller pictures keep their own size. One of 600 by 200 points in a frame of 300 by 200
    // becomes 300 by 100.
    if (size.width() > former.width() || size.height() > former.height())
        size.scale(former, Qt::KeepAspectRatio);
    shape->setExtents(size);
}

static bool store(AbstractShape *shape, const zbase::ByteSourcePtr &bytes, IKDrawingDataMgr *data)
{
    tv_stdptr<IKBlipAtom> atom;
    // The atom is made before the shape is touched, so bytes that can't be stored leave it with
    // its link.
    if (FAILED(data->pictureStore()->create(BlipUnknown, drawing::inKnownFormat(bytes), atom.put())))
        return false;
    // A copy of the present fill in which only the blip is replaced, so its other settings stay.
    Fill picture = pictureOf(shape);
    picture.setBlip(Blip(atom.get()));
    setPictureOf(shape, picture);
    takeOwnSize(shape, bytes);
    return true;
}

/// In whatever it fills, which showed nothing before: there is nothing to undo. For a moment it is a link to the file that came.
static bool storeInPlace(IKBlipAtom *picture, const QString &file)
{
    const QString address = picture->fileName();
    const WrittenForOthers given({ placeWithoutLinks(file) });
    picture->setFileName(file);
    keepCopyOfLink(picture);
    // With a copy made, the picture is no link any more and loses its name. Otherwise it gets its
    // address back and can be tried again later.
    picture->setFileName(picture->source() ? QString() : address);
    return bool(picture->source());
}

bool KImgDownLoadMgr::storeElsewhere(const QString &address, const KImgDownLoad &download)
{
    std::set<const IKBlipAtom *> onShapes; // undo brings these back
    for (const ObjectRef<AbstractShape> &shape : download.shapes)
        onShapes.insert(shape.get() ? pictureOf(shape.get()).blip().blipAtom() : nullptr);
    std::vector<BlipAtomPtr> links = linksOf(m_presentation);
    // Leaves the atoms that have this address and are on none of the shapes that asked for it.
    const auto isOther = [&](const BlipAtomPtr &link) { return link->fileName() != address || onShapes.count(link.get()); };
    links.erase(std::remove_if(links.begin(), links.end(), isOther), links.end());
    const QString file = m_media.filePath(QStringLiteral("picture%1").arg(quintptr(&download))); // what a file showed is known by its name
    if (links.empty() || FAILED(writeWholeFile(file, download.bytes->read())))
        return false;
    // count_if visits every link; any_of would stop at the first success and leave the others
    // empty.
    return std::count_if(links.begin(), links.end(), [&file](const BlipAtomPtr &link) { return storeInPlace(link.get(), file); });
}

void KImgDownLoadMgr::apply()
{
    tellShow(false);
    const KVynCloudSvrCenterHelper cloud(m_presentation);
    std::vector<AbstractShape *> arrived;
    bool isElsewhere = false;
    tv_stdptr<IKDrawingDataMgr> data;
    // Without a document or the right to edit nothing is stored, but finished() is still emitted
    // and the manager still ends.
    if (m_presentation->coreDocument() && mayDo(m_presentation, RightEdit) && SUCCEEDED(m_presentation->coreDocument()->getDrawingDataManager(data.put()))) {
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), QCoreApplication::translate("KxVynDrTipWidget", "Load from the Web"));
        for (const auto &[address, download] : m_downloads) {
            // Must come before the shapes get their pictures: storeElsewhere() reads their old
            // atoms from them to leave those alone. Media, which have a path, don't fill anything
            // else.
            isElsewhere |= download.bytes && download.path.isEmpty() && storeElsewhere(address, download);
            for (const ObjectRef<AbstractShape> &each : download.shapes) {
                AbstractShape *shape = each.get();
                if (!download.bytes || !shape || !getSlideBase(shape) || addressOf(shape) != address) // changed meanwhile
                    continue;
                const bool isMedium = shape->media();
                const bool isStored = isMedium ? SUCCEEDED(cloud.ApplyDownloadedResource(shape, download.path, download.bytes))
                                               : store(shape, download.bytes, data.get());
                // One stored result is enough to keep the step, and a later failure doesn't take
                // that back.
                step.done |= isStored;
                if (isMedium && isStored)
                    arrived.push_back(shape);
            }
        }
    }
    // Told only after the guard has ended the step, so that listeners meet the finished change.
    for (const AbstractShape *shape : arrived)
        cloud.NotifyResourceDownloaded(shape);
    if (isElsewhere) {
        // Filling pictures in place makes no undo step, so the presentation has to be marked as
        // changed and redrawn here.
        m_presentation->setSaved(false);
        showPicturesAnew(m_presentation);
    }
    Q_EMIT finished(m_failure);
    // Not deleted at once, as this still runs inside a member function of the manager.
    deleteLater();
}
