#include "vyn/io/import/whole_links.h"

#include "core/base/file_endings.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/known_places.h"
#include "core/base/link_address.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_store.h"
#include "core/markup/package.h"
#include "core/paint/variant_image.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/guest_links.h"

#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QSet>
#include <QStorageInfo>
#include <QUrl>

#include <algorithm>

using zbase::tv_stdptr;

template <class Test> static QString localFile(const QString &address, const QString &folder, Test isMeant)
{
    for (const QString &name : spellingsOf(address)) {
        const QFileInfo file(QDir(folder), name);
        if (!name.isEmpty() && (!folder.isEmpty() || !QDir::isRelativePath(name)) && !wouldCallHost(file.filePath(), folder) && file.isFile() && isMeant(file))
            return file.absoluteFilePath();
    }
    return {};
}

QString localFile(const QString &address, const QString &folder)
{
    return localFile(address, folder, [](const QFileInfo &) { return true; });
}

QString meantFile(const QString &link, const QString &folder, const drawing::LinkFolder &known)
{
    const QString meaning = known.meaningOf(link);
    return isFileLink(meaning) ? localFile(meaning, folder) : QString();
}

QString shownFile(const QString &link, const QString &folder, const drawing::LinkFolder &known)
{
    const QString meaning = known.meaningOf(link);
    // Of a copied folder, the one that it was copied from may still be there.
    const auto isSeen = [&](const QFileInfo &file) {
        return (!isExactLink(meaning) && cameAlong(file.absoluteFilePath(), folder)) || known.mayShow(link, placeWithoutLinks(file.filePath()));
    };
    return isFileLink(meaning) ? localFile(meaning, folder, isSeen) : QString();
}

bool isPutBeside(const QString &link, const QString &folder, const drawing::LinkFolder &known)
{
    return !folder.isEmpty() && !isExactLink(known.meaningOf(link)) && QFileInfo(meantFile(link, folder, known)).path() == folder;
}

/// Long films are the same when both their ends are.
static bool isCopy(const QString &path, const QString &original)
{
    constexpr qint64 End = 1 << 20;
    QFile file(path), other(original);
    const auto isSame = [&](qint64 from) { return file.seek(from) && other.seek(from) && file.read(End) == other.read(End); };
    return !path.isEmpty() && openToRead(file) && openToRead(other) && file.size() == other.size() && isSame(0) && isSame(qMax<qint64>(0, file.size() - End));
}

static bool isMovable(const QString &link) { return !link.isEmpty() && !isExactLink(link) && isFileLink(link); }

/// Of what showed nothing.
static QString unseenSource(const QString &link, const QString &from) { return guessedLink(wholePathOfLink(link, from)); }

bool hasParts(const QString &file, bool isThere)
{
    static const QRegularExpression whole(QStringLiteral("^(image|video|audio)/"));
    return !(isThere ? QMimeDatabase().mimeTypeForFile(file) : kindByName(file)).name().contains(whole);
}

/// Whoever sends a page may have people's own workbook from them, or know what they will call the next one.
static bool mayMeanAnother(const QString &link, const QString &file, const QString &from)
{
    return isForStrangers(from) && hasParts(file.isEmpty() ? link : file, !file.isEmpty());
}

QString movedSource(const QString &link, const QString &file, const QString &from, const QString &to, Moving what)
{
    // Else it would stay behind when the folder goes elsewhere.
    if (isExactLink(link) && !to.isEmpty() && cameAlong(file, to) && !(isGuessedLink(link) && hasParts(file)))
        return QDir(to).relativeFilePath(file);
    if (!isMovable(link))
        return link;
    const bool waits = what == Moving::Pages && mayMeanAnother(link, file, from);
    // What comes later, by another mail perhaps, is found beside the document. Pages of others would wait there for what people will make.
    if (file.isEmpty())
        return what == Moving::Document && !to.isEmpty() && localFile(link, to).isEmpty() ? link : unseenSource(link, from);
    if (!to.isEmpty() && cameAlong(file, to))
        return QDir(to).relativeFilePath(file);
    // People's own links mean the same everywhere, and other files may have been copied together.
    if (!isRelativeLink(link) && !cameAlong(file, from))
        return link;
    // It shows only what lies beside it, not the first of two copied folders.
    const QString copy = to.isEmpty() ? QString() : localFile(link, to, [&to](const QFileInfo &there) { return cameAlong(there.absoluteFilePath(), to); });
    if (isCopy(copy, file))
        return mayMeanAnother(link, file, from) ? guessedLink(copy) : link;
    if (waits)
        return guessedLink(file);
    // What people copy there later, perhaps with its folder, is found by its name, which nothing else has.
    const auto isOther = [&file](const QFileInfo &there) { return placeWithoutLinks(there.filePath()) != placeWithoutLinks(file); };
    const bool isFree = !to.isEmpty() && localFile(file.mid(1).section(QLatin1Char('/'), -3), to, isOther).isEmpty();
    return isFree ? file : exactLink(file);
}

QString meaningOfClick(const QString &address, const drawing::LinkFolder &known)
{
    const QString name = nameOfClick(address);
    return isFileLink(address) && known.hasMoved(name) ? known.meaningOf(name) : address;
}

bool tellsNoFolder(const QString &address) { return isRelativeLink(address) && !address.startsWith(QLatin1String("../")); }

QString movedLink(const QString &link, const QString &from, const QString &to, const drawing::LinkFolder &known)
{
    const QString address = meaningOfClick(link, known);
    if (from.isEmpty()) { // it was made whole when the document lost its place
        const QString file = localFile(address, {});
        return cameAlong(file, to) ? QDir(to).relativeFilePath(file) : address;
    }
    const bool isRelative = isRelativeLink(address);
    if (address.isEmpty() || (!isRelative && !localFile(address, {}).isEmpty())) // whole paths of files that are there mean the same everywhere
        return address;
    if (const QString file = shownFile(address, from, known); !file.isEmpty())
        return !to.isEmpty() && !localFile(address, to).isEmpty() ? address : file;
    // Whoever wrote it may have guessed what people have. So it changes in the same way whether that is there or not.
    if (!isRelative || address.startsWith(QLatin1Char('#')) || meansSite(address))
        return address;
    const QString whole = QDir::cleanPath(QDir(from).filePath(pathOfLink(address)));
    return to.isEmpty() ? whole : QDir(to).relativeFilePath(whole);
}

static std::vector<tv_stdptr<IKExObjAtom>> mediaOf(IPresentation *document)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(document->getDrawingDataManager(data.put())) ? data->media() : std::vector<tv_stdptr<IKExObjAtom>>();
}

/// Null where links stay as they are.
static drawing::LinkFolder *placesIn(IPresentation *document, const WholeLinks::Source &source)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return source.isOther && SUCCEEDED(document->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

/// Buttons that run a program name it themselves.
static QSet<IKActionSettingImpl *> programsIn(IPresentation *document)
{
    QSet<IKActionSettingImpl *> found;
    visitAllShapes(document, [&found](drawing::AbstractShape *shape) {
        visitActions(shape, [&found](IKActionSettingImpl *action, int) {
            if (action->GetAction() == RunProgram)
                found.insert(action);
        });
    });
    return found;
}

static QSet<drawing::AbstractShape *> objectsIn(IPresentation *document)
{
    QSet<drawing::AbstractShape *> found;
    visitAllShapes(document, [&found](drawing::AbstractShape *shape) {
        if (KVynOleCoreObject::isObject(shape))
            found.insert(shape);
    });
    return found;
}

WholeLinks::WholeLinks(IPresentation *document, const Source &source)
    : m_document(document)
    , m_source(source)
    , m_places(placesIn(document, source))
    , m_media(mediaOf(document).size())
{
    tv_stdptr<IKHyperlinkMgr> links;
    if (SUCCEEDED(document->hyperlinkManager(links.put())))
        m_hyperlinks = links->GetCount();
    if (!m_places)
        return;
    m_known.learn(source.known);
    m_known.set(source.folder);
    m_known.setMadeHere(source.known.isMadeHere);
    if (source.isOfStranger)
        m_known.setOfStrangers(true);
    if (source.isSame)
        m_known.learn(m_places->known());
    m_folder = m_places->path();
    if (changesPrograms(*m_places))
        m_programs = programsIn(document);
    if (m_places->mayGoBack())
        m_objects = objectsIn(document);
    m_places->setIncoming([this](const QString &picture) { return moved(picture); }, source.isSame, m_known.isOfStrangers());
}

WholeLinks::~WholeLinks()
{
    if (m_places)
        m_places->setIncoming({});
}

QString WholeLinks::shownThere(const QString &link) const { return m_source.isOfStranger ? QString() : shownFile(link, m_source.folder, m_known); }

QString WholeLinks::movedHere(const QString &link, const QString &file) const
{
    const bool isOfOtherSystem = isExactLink(link) && !pathOfLink(link).startsWith(QLatin1Char('/'));
    if (link.isEmpty() || !isFileLink(link) || isOfOtherSystem)
        return link;
    const QString there = m_source.isOfStranger ? link : m_known.meaningOf(link);
    // A guess, whatever its writer calls it.
    const bool isGuess = m_source.isOfStranger || (isExactLink(there) && file.isEmpty() && !m_source.isSame);
    const QString meaning = isGuess ? unseenSource(there, m_source.folder)
                                    : movedSource(there, file, m_source.folder, m_folder, m_source.isSame ? Moving::Document : Moving::Pages);
    // In a form, people's own have names that nobody can guess.
    const bool isNamed = m_known.hasMoved(link) || m_known.mayGoBack(), keepsName = m_places && isNamed && (m_source.isSame || m_places->tellsPlace(meaning));
    if (!m_places || (!isGuess && !keepsName && m_known.isChosen(link, file)))
        return meaning;
    if (!m_source.isSame) {
        // Only pictures, films and sounds have to be found by others. By all else they would just learn where people keep what they copy from.
        const bool isNeeded = !isGuess && !file.isEmpty() && !hasParts(file);
        return isNeeded && !m_known.isOfStranger(link, m_source.folder) ? meaning : m_places->nameFor(link, m_known, meaning);
    }
    if (link != meaning)
        m_places->moveLink(link, meaning);
    return link;
}

/// Null for what only says that it is one: a hidden picture may lead to people's workbook.
static zbase::ByteSourcePtr pictureIn(const QString &file, QString *real)
{
    const zbase::ByteSourcePtr bytes = zbase::fileSource(file, real);
    return bytes && !zpt::VariantImage::fromRawData(bytes->read()).isNull() ? drawing::inKnownFormat(bytes) : nullptr;
}

/// What others said tells them nothing, and may be a share of theirs. Another program may have copied people's own.
bool WholeLinks::tellsPlace(const QString &link, const drawing::LinkFolder &places) const
{
    return !m_source.isSame && (m_source.isOfStranger || !m_known.isOfStrangers()) && !leadsOut(link) && places.tellsPlace(link);
}

/// For a picture, film or sound that would be called `name` here.
QString WholeLinks::withoutPlace(const QString &link, const QString &name) const
{
    using Elsewhere = drawing::LinkFolder::Elsewhere;
    const Elsewhere elsewhere = m_source.isOfStranger ? Elsewhere::LeadsNowhere : Elsewhere::IsFoundBeside;
    return m_places && tellsPlace(name, *m_places) ? m_places->nameFor(link, m_known, name, elsewhere) : name;
}

/// People get what they chose, as a copy.
drawing::IncomingLink WholeLinks::moved(const QString &picture) const
{
    const QString file = shownThere(picture);
    const auto isTaken = [&](const QString &real) { return m_known.isChosen(picture, real) || m_source.handedOn.contains(real); };
    QString real;
    const zbase::ByteSourcePtr copy = !file.isEmpty() && isTaken(placeWithoutLinks(file)) ? pictureIn(file, &real) : nullptr;
    if (!file.isEmpty() && m_source.isSame) // it showed that
        m_places->showAgain(file);
    const QString name = movedHere(picture, file);
    // What people leave out shows nothing to others, and would only tell them where it lies.
    const bool isLeftOut = m_places && !m_source.isSame && !file.isEmpty() && !isTaken(placeWithoutLinks(file)) && !isRelativeLink(name) && !m_places->hasMoved(name);
    return { isLeftOut ? m_places->nameFor(picture, m_known, name) : withoutPlace(picture, name), copy && isTaken(real) ? copy : nullptr };
}

/// The ids of linked pictures that something on this page shows. Others may name thousands that nothing does, and the disk would be asked for each.
static QSet<QString> shownPictures(const opc::Package &pages, const QString &part)
{
    QSet<QString> ids;
    const QByteArray markup = pages.source(part) ? pages.source(part)->read() : QByteArray(), start = ":link=\"";
    for (int at = markup.indexOf(start); at >= 0; at = markup.indexOf(start, at)) {
        at += start.size();
        ids.insert(QString::fromUtf8(markup.mid(at, markup.indexOf('"', at) - at)));
    }
    return ids;
}

QStringList WholeLinks::unaskedPictures(const opc::Package &pages, const Source &source)
{
    QStringList files;
    if (!source.isOther || source.isOfStranger || source.isSame || source.folder.isEmpty())
        return files;
    const KnownPlaces places;
    drawing::LinkFolder known;
    known.learn(source.known);
    for (const QString &part : pages.partNames()) {
        auto ways = pages.relationships(part).all("image");
        ways.erase(std::remove_if(ways.begin(), ways.end(), [](const opc::Relationship *way) { return !way->external; }), ways.end());
        const QSet<QString> shown = ways.empty() ? QSet<QString>() : shownPictures(pages, part);
        for (const opc::Relationship *way : ways) {
            const QString link = linkOfTarget(way->target), file = shown.contains(way->id) ? shownFile(link, source.folder, known) : QString();
            if (!file.isEmpty() && !known.isChosen(link, file) && !hasParts(file))
                files.append(file);
        }
    }
    files.removeDuplicates();
    return files;
}

/// Where people's own links lead, by nameOfClick.
static QSet<QString> ownTargets(IPresentation *document, int count, const drawing::LinkFolder &places)
{
    QSet<QString> names;
    tv_stdptr<IKHyperlinkMgr> links;
    document->hyperlinkManager(links.put());
    for (int i = 0; links && i < std::min<int>(count, links->GetCount()); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        if (const QString name = nameOfClick(toQString(link->GetAddress())); !places.hasMoved(name))
            names.insert(name);
    }
    return names;
}

void WholeLinks::apply(IPresentation *receiver) const
{
    const KnownPlaces known;
    if (!m_source.isOther)
        return;
    const auto media = mediaOf(m_document);
    for (size_t i = m_media; i < media.size(); ++i) {
        const QString link = media[i]->data() ? QString() : media[i]->text(MediaLink);
        const bool isWhole = m_source.folder.isEmpty() && !m_known.hasMoved(link); // what has no place yet names people's files so
        const QString now = withoutPlace(link, isWhole ? link : movedHere(link, shownThere(link)));
        if (now != link)
            media[i]->setText(MediaLink, now);
        if (m_places && m_known.isOfGuest(link) && !isPutBeside(link, m_source.folder, m_known))
            m_places->noteGuest(now);
    }
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKDrawingDataMgr> data;
    m_document->hyperlinkManager(links.put());
    (receiver ? receiver : m_document)->getDrawingDataManager(data.put());
    if (!links || !data)
        return;
    drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
    if (receiver && m_places)
        places.learn({ {}, {}, m_places->known().moved });
    // All that lies on a stick came together.
    const bool isOfStrangers = !m_source.known.isMadeHere && isForStrangers(m_source.folder) && (isForArrivals(m_source.folder) || QStorageInfo(m_source.folder) != QStorageInfo(places.path()));
    const bool knowsGuests = m_source.known.knowsGuests && isForArrivals(m_source.folder);
    const QSet<QString> own = ownTargets(receiver ? receiver : m_document, receiver ? INT_MAX : m_hyperlinks, places);
    QSet<QString> trusted;
    for (int i = m_hyperlinks; i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString address = toQString(link->GetAddress());
        if (address.isEmpty()) // it leads to a slide
            continue;
        const QString now = movedLink(address, m_source.folder, {}, m_known), here = meaningOfClick(address, places);
        const bool isKnownOwn = knowsGuests && leadsOut(address) && !m_known.hasMoved(nameOfClick(markOfBox(address)));
        const bool isOfGuest = (isOfStrangers && !isKnownOwn) || m_known.hasMoved(nameOfClick(address));
        if (isKnownOwn && !isOfGuest)
            trusted.insert(address);
        if (isOfGuest && !m_source.isSame && !now.isEmpty() && !isFileLink(now) && !own.contains(nameOfClick(address))) // it stays what it is, but see PageLinks
            places.moveLink(nameOfClick(address), now);
        // Between presentations side by side, and within one, it goes on saying the way.
        const bool isNear = !places.path().isEmpty() && (m_source.isSame || m_source.folder == places.path());
        const bool isBeside = isMovable(now) && isRelativeLink(address) && !address.startsWith(QLatin1Char('#')) && !meansSite(address);
        const bool isLost = isBeside && isRelativeLink(now); // of a presentation without a place, it led nowhere
        // Others find nothing there, and would learn where people keep what they copy from.
        const QString file = isBeside && !isNear ? localFile(now, m_source.folder) : QString();
        const bool isUseless = isBeside && !isNear && (file.isEmpty() || QFileInfo(file) == QFileInfo(m_source.file));
        // Also a whole path is a guess of theirs: /proc leads to people's home whatever that is called.
        const bool isTold = tellsPlace(now, places);
        const bool isOfOthers = isLost || isUseless || isTold || (isOfGuest && isFileLink(now) && !now.startsWith(QLatin1Char('#')));
        if (isNear && !isLost && (!isTold || tellsNoFolder(address)) && wholePathOfLink(here, places.path()) == wholePathOfLink(now, places.path()))
            continue;
        if (!isOfOthers) {
            if (here != now)
                link->SetAddress(wstr(now));
            continue;
        }
        // It goes on saying where it leads, which may be a share of everybody's, but asks first.
        if (here == now && !isLost && !isTold && !own.contains(nameOfClick(address))) {
            places.moveLink(nameOfClick(address), now);
            continue;
        }
        // Its own name may be that of people's own link, also of one that comes back with undo.
        const QString name = m_known.drawName(address);
        places.moveLink(nameOfClick(name), isLost ? wholePathOfLink(now, {}) : now);
        link->SetAddress(wstr(name));
    }
    if (!trusted.isEmpty())
        trustLinksTo(receiver ? receiver : m_document, trusted);
    if (changesPrograms(places))
        applyToPrograms(places);
    if (places.mayGoBack() && !m_source.isSame)
        applyToObjects();
}

/// Most presentations have none, and needn't be searched.
bool WholeLinks::changesPrograms(const drawing::LinkFolder &places) const { return !m_source.isSame && (places.mayGoBack() || !m_source.known.moved.isEmpty()); }

void WholeLinks::applyToPrograms(drawing::LinkFolder &places) const
{
    for (IKActionSettingImpl *action : programsIn(m_document) - m_programs) {
        const QString named = toQString(action->GetRun()), program = meaningOfClick(named, m_known);
        if (program == named && !tellsPlace(program, places))
            continue;
        const QString name = m_known.drawName(program);
        places.moveLink(nameOfClick(name), program);
        action->SetRun(wstr(name));
    }
}

/// People see a slide, and not what its file holds beside that.
void WholeLinks::applyToObjects() const
{
    for (drawing::AbstractShape *shape : objectsIn(m_document) - m_objects) {
        KVynOleCoreObject object(shape);
        const std::optional<QByteArray> seen = object.isLinked() ? std::nullopt : presentationForOthers(object.file());
        if (seen && seen->isEmpty())
            object.becomePicture();
        else if (seen)
            object.replace(*seen);
    }
}

void WholeLinks::dropGuests(IPresentation *document)
{
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(document->hyperlinkManager(links.put())) || FAILED(document->getDrawingDataManager(data.put())))
        return;
    const drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
    for (int i = 0; i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        if (const QString address = toQString(link->GetAddress()); !leadsOut(address) && places.hasMoved(nameOfClick(address)))
            link->SetAddress(wstr(places.drawName(address)));
    }
}
