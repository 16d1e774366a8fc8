/*
 * Lays embedded files out in temporary folders of their own, has them opened here or by other
 * programs, and puts what is saved there back into the presentation. siteOf finds or makes the
 * entry in m_sites for a shape, and the ways to open or show an embedded file go through it. The
 * way back is takeBack, which runs some time after the watcher's notices, and also before a site
 * is looked up or the open names are listed. Each site keeps the place of its object and of pasted
 * copies, so that it can move on to a copy when the object is gone.
 */
#include "vyn/automation/shapes/media/opened_objects.h"

#include "core/base/files.h"
#include "core/base/share.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/automation/shapes/media/flash_film.h"
#include "vyn/automation/shapes/media/followed_files.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTimer>
#include <QUrl>

#include <algorithm>

OpenedObjects &OpenedObjects::get()
{
    static OpenedObjects objects;
    return objects;
}

OpenedObjects::OpenedObjects()
{
    // Programs write in several steps, and often put a new file in the place of the old one.
    constexpr int UntilWritten = 300;
    // Each notice starts the timer anew, so takeBack waits for a pause: after notices at 0, 100
    // and 250 ms it runs at about 550 ms. The timer belongs to the watcher and ends with it.
    auto *timer = new QTimer(&m_watcher);
    timer->setSingleShot(true);
    timer->setInterval(UntilWritten);
    const auto start = [timer] { timer->start(); };
    QObject::connect(&m_watcher, &QFileSystemWatcher::fileChanged, timer, start);
    // The folder is watched as well, because the watcher drops a file that is removed or replaced,
    // and the new one would then go unnoticed.
    QObject::connect(&m_watcher, &QFileSystemWatcher::directoryChanged, timer, start);
    QObject::connect(timer, &QTimer::timeout, timer, [this] { takeBack(); });
    KAxVynServer::setFinder([this](const QString &path) { return containerOf(path); });
    setCopyWatcher([this](drawing::AbstractShape *source, drawing::AbstractShape *copy) { follow({ vynMimeData::objectsIn({ source }) }, { copy }); });
}

static HRESULT openFile(KVPresentation *presentation, const QString &address, Gate::Click click = Gate::Click::AtWork)
{
    const Asker asker = Asker::of(presentation);
    const QUrl target = Gate::targetOf(asker, address);
    if (isFlashFilm(target.toLocalFile()) && hasFlashPlayer()) {
        // The film is played with the pass that the gate gives; without one the user's refusal is
        // S_FALSE, which is no error.
        const Pass film = Gate::ask(asker, Wish::OpenFile, target.toString(QUrl::FullyEncoded));
        return !film ? S_FALSE : playFlashFilm(film) ? S_OK : E_FAIL;
    }
    // Indexed by what Gate::open returns, so the order here has to follow its values 0, 1 and 2.
    constexpr HRESULT results[] = { S_OK, S_FALSE, E_FAIL }; // opened, refused, failed
    return results[Gate::open(asker, address, nullptr, click)];
}

static KVPresentation *openHereFrom(const QString &path) { return KVApplication::getInstance()->presentations()->findByPath(path); }

static KVPresentation *findPresentation(const QString &identity) { return KVApplication::getInstance()->presentations()->findByIdentity(identity); }

/// What this program opens and writes as it was.
static bool isServedHere(const QString &name) { return isPaintedHere(name) && canSaveFormat(formatOfPath(name)); }

// ---- One of them

/// Programs propose the folder for whatever else people save of it, and that stays.
KAxVynOleObjectSite::~KAxVynOleObjectSite()
{
    // Hidden files are not listed and so don't keep the folder. The folder itself is destroyed
    // after this body, which is why the choice made here still counts.
    const QStringList names = QDir(folder.path()).entryList(QDir::Files);
    const auto isOurs = [this](const QString &name) { return name == QFileInfo(path).fileName() || name.startsWith(QLatin1Char('~')); };
    folder.setAutoRemove(std::all_of(names.begin(), names.end(), isOurs));
}

/// Whole or not at all: what lies there comes back into the presentation.
bool KAxVynOleObjectSite::write(const QByteArray &present)
{
    if (FAILED(writeWholeFile(path, present)))
        return false;
    // The three start out equal and part later: bytes follows the file, held follows the object,
    // and first stays until the next write. The time is read after writing, so that takeBack
    // doesn't take our own write for a save.
    bytes = held = first = present;
    saved = QFileInfo(path).lastModified();
    return true;
}

/// Office programs put a file beside the one that they have open.
bool KAxVynOleObjectSite::isInUse() const
{
    // The first pattern begins with a dot, and such names are listed only with QDir::Hidden on
    // systems where the dot hides a file.
    QStringList signs = QDir(folder.path()).entryList({ QStringLiteral(".~lock.*"), QStringLiteral("~$*") }, QDir::Files | QDir::Hidden);
    signs.removeAll(QFileInfo(path).fileName()); // others may call it so
    return openHereFrom(path) || !signs.isEmpty();
}

KVPresentation *KAxVynOleObjectSite::Place::container() const
{
    KVPresentation *own = findPresentation(presentation);
    // The shape may still know its page after that page was deleted, so the page has to be among
    // those the document has now.
    const std::vector<ISlideBase *> pages = own ? allPages(own->coreDocument()) : std::vector<ISlideBase *>();
    return own && std::find(pages.begin(), pages.end(), getSlideBase(shape.get())) != pages.end() ? own : nullptr;
}

KVPresentation *KAxVynOleObjectSite::container()
{
    KVPresentation *found = object.container();
    // The newest copy is tried first, and none once the presentation of the object is closed. A
    // copy that was never the object must still hold what the site last put there; one that was
    // may differ.
    for (auto copy = copies.rbegin(); !found && findPresentation(object.presentation) && copy != copies.rend(); ++copy) {
        KVPresentation *own = copy->container();
        if (!own || (!copy->wasOpen && KVynOleCoreObject(copy->shape.get()).file().bytes != held)) // something else was written there
            continue;
        // The old place takes the copy's slot and stays a candidate. With object A and copies B,
        // C, a deleted A gives object C and copies B, A; when C goes and undo has brought A back,
        // A is tried first.
        std::swap(object, *copy);
        object.wasOpen = true;
        found = own;
    }
    return found;
}

void KAxVynOleObjectSite::takeBack()
{
    // The time is read before the content. If a program writes in between, the older time is kept
    // and the next pass still sees a difference.
    const QDateTime now = QFileInfo(path).lastModified();
    QFile file(path);
    // A file that is missing or locked reads as empty. That returns below with bytes and saved
    // unchanged, so the save is still new to a later pass.
    const QByteArray present = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    const bool isSaved = present != bytes || now != saved;
    // Asked before anything is compared or returned, because it may move object to a copy, and it
    // needs held as it was before this save.
    KVPresentation *container = this->container();
    if (!isSaved || present.isEmpty())
        return;
    if (!container && findPresentation(object.presentation)) { // undo may bring the object back, and it takes this then
        static const NamedText gone { "“%1” was saved, but the object that held it is gone from its slide. Save it as a file of its own, too." };
        zrt::reportProblem(withFile(gone.text(), path));
    }
    if (!container || !mayDo(container, RightEdit))
        return;
    // Read from the object and not taken from held, since undo or another change may have altered
    // it since the last pass.
    const QByteArray before = KVynOleCoreObject(object.shape.get()).file().bytes;
    bytes = present;
    held = withPartShownBefore(withPartShownBefore(present, before), first);
    saved = now;
    // Saved as it was, it still counts when the presentation has gone back to another version.
    if (held == before)
        return;
    updateObject(container, object.shape.get(), { QFileInfo(path).fileName(), held }, ObjectPicture::Later);
    // held has to match the object's file exactly: siteOf and container compare the two, and a
    // difference would look like a change made by somebody else.
    held = KVynOleCoreObject(object.shape.get()).file().bytes; // old kinds of files get the object's class
    Gate::objectChanged(QFileInfo(path).fileName(), before, held);
}

// ---- All

/// The object's file as the presentation holds it now, unless somebody works on an older one. Null when it can't be written.
KAxVynOleObjectSite *OpenedObjects::siteOf(KVPresentation *presentation, drawing::AbstractShape *shape)
{
    // Comes before the file is read: a save that the timer hasn't reached yet would otherwise be
    // missing from it, and could be overwritten below.
    takeBack();
    const EmbeddedFile file = KVynOleCoreObject(shape).file();
    if (file.name.isEmpty() || file.isLinked)
        return nullptr;
    // A site whose file was deleted is passed over, and the shape gets a new one further down.
    for (KAxVynOleObjectSite &site : m_sites) {
        if (site.object.shape.get() != shape || !QFile::exists(site.path))
            continue;
        // Undo and others change it, too. What is saved from an old copy would take the place of the present one.
        return site.held == file.bytes || site.isInUse() || site.write(file.bytes) ? &site : nullptr;
    }
    const auto isIt = [shape](const KAxVynOleObjectSite::Place &copy) { return copy.shape.get() == shape; };
    // Otherwise the older site could still choose this shape as its object, and two files would
    // write into one shape.
    for (KAxVynOleObjectSite &other : m_sites) // from now on it gets what is written in itself
        other.copies.erase(std::remove_if(other.copies.begin(), other.copies.end(), isIt), other.copies.end());
    // A list keeps its elements where they are, so the pointer returned stays valid when more
    // sites are added. It ends when takeBack removes the site.
    KAxVynOleObjectSite &site = m_sites.emplace_back();
    // What is opened here is named after its container: with the title "Budget" and an object file
    // "data.pptx" it becomes "Budget.pptx". Other programs get the object's own file name.
    const QString title = KAxVynServer::titleIn(presentation) + QLatin1Char('.') + QFileInfo(file.name).suffix();
    site.path = site.folder.filePath(isServedHere(file.name) ? title : file.name);
    site.object = { presentation->coreDocument()->identity(), shape, true };
    // An entry without its file must not stay, as later calls would find it by its shape.
    if (!site.write(file.bytes)) {
        m_sites.pop_back();
        return nullptr;
    }
    m_watcher.addPaths({ site.path, site.folder.path() });
    // Nothing of a closed presentation stays behind.
    QObject::connect(&presentation->notices(), &QObject::destroyed, &m_watcher, [this] { takeBack(); }, Qt::QueuedConnection);
    return &site;
}

/// Who may not copy a presentation may not take its objects either. Saved elsewhere, they would have no readers.
static void forbidAsIn(KVPresentation *container, KVPresentation *opened)
{
    const uint32_t before = opened->protection().flags();
    uint32_t flags = before;
    // Rights are just taken away, so what the opened file forbids by itself stays forbidden.
    if (!mayDo(container, RightCopy))
        flags &= ~(KPresDocProtection::MayCopy | KPresDocProtection::MayExport);
    if (!mayDo(container, RightPrint))
        flags &= ~KPresDocProtection::MayPrint;
    if (flags != before)
        opened->protection().setFlags(flags);
}

HRESULT OpenedObjects::openHere(const KAxVynOleObjectSite &site, KVPresentation *container, bool withWindow, KVPresentation **out)
{
    // Has to be asked before openFile, after which the file would be found in any case. A
    // presentation that was open already has had its rights cut and its server made.
    const bool isOpen = openHereFrom(site.path);
    VynOpenArgs arguments;
    arguments.withWindow = withWindow;
    arguments.quiet = !withWindow;
    arguments.addToRecentFiles = false;
    arguments.readOnly = !mayDo(container, RightEdit); // nothing could come back
    zbase::tv_stdptr<KVPresentation> opened;
    const HRESULT hr = KVApplication::getInstance()->presentations()->openFile(site.path, arguments, opened.put());
    if (opened && !isOpen) {
        forbidAsIn(container, opened.get());
        KAxVynServer::keepLockAround(opened.get());
    }
    // What could only be read in part, or was converted, is a document of its own and asks for itself when it closes.
    if (opened && !isOpen && opened->fullPath() == site.path)
        new KAxVynServer(opened.get(), container, [this] { takeBack(); });
    if (out)
        *out = opened.detach();
    // With a window the failure has been shown to the user. Scripts open quietly and get the real
    // code.
    return FAILED(hr) && withWindow ? IoAlreadyTold : hr;
}

static void showSlide(KVPresentation *presentation, int number)
{
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(presentation->GetActiveDocumentWindow());
    zbase::tv_stdptr<vynoldapi::View> view;
    if (!window || FAILED(window->get_View(view.put())) || !view)
        return;
    // Slide numbers need not begin at 1, but GotoSlide wants the position. If the numbers start at
    // 5, a link to 6 matches at i = 1 and goes to position 2.
    for (int i = 0; ISlide *slide = presentation->coreDocument()->slides()->item(i); ++i) {
        if (numberOf(slide) == number)
            view->GotoSlide(i + 1);
    }
}

/// What a link shows: a whole presentation, or the slide of that number.
static HRESULT openSource(const QString &path, int number)
{
    if (KVynOleItemObject(path, QString::number(number)).showElsewhere())
        return S_OK;
    zbase::tv_stdptr<KVPresentation> source;
    const HRESULT hr = KVApplication::getInstance()->presentations()->openFile(path, {}, source.put());
    // Number 0 stands for the whole presentation, which stays at the slide where it opened.
    if (source && number)
        showSlide(source.get(), number);
    return FAILED(hr) ? IoAlreadyTold : hr;
}

HRESULT OpenedObjects::open(KVPresentation *presentation, drawing::AbstractShape *shape, bool isShow)
{
    const EmbeddedFile file = KVynOleCoreObject(shape).file();
    if (file.name.isEmpty())
        return E_FAIL;
    if (file.isLinked) {
        const Asker asker = Asker::of(presentation);
        const QString link = links::clickedLinkOf(shape);
        const Gate::Click click = !isShow ? Gate::Click::AtWork : links::mayBeGuessed(shape) ? Gate::Click::OfGuest : Gate::clickOn(asker, link);
        // Empty for a target that is no local file, such as a web address; that goes to openFile
        // like the files of other programs.
        const QString path = Gate::targetOf(asker, link).toLocalFile();
        if (path.isEmpty() || !isPaintedHere(path))
            return openFile(presentation, link, click);
        // An item that is empty or no number becomes 0 and so opens the whole presentation. A
        // refusal by the gate is S_FALSE.
        return (isShow ? Gate::mayShow(asker, path, nullptr, click) : Gate::mayReach(asker, path)) ? openSource(path, file.item.toInt()) : S_FALSE;
    }
    const KAxVynOleObjectSite *site = siteOf(presentation, shape);
    if (!site)
        return STG_E_ACCESSDENIED;
    return isServedHere(site->path) ? openHere(*site, presentation, true, nullptr) : openFile(presentation, site->path);
}

HRESULT OpenedObjects::openUnseen(KVPresentation *presentation, drawing::AbstractShape *shape, KVPresentation **out)
{
    // get_Object turns exactly this code into an extender and reports other failures, so it must
    // not be used for a file that couldn't be written.
    if (!isServedHere(KVynOleCoreObject(shape).fileName()))
        return E_NOTIMPL;
    const KAxVynOleObjectSite *site = siteOf(presentation, shape);
    if (KVPresentation *open = site ? openHereFrom(site->path) : nullptr)
        return zbase::share(open, out);
    const HRESULT hr = site ? openHere(*site, presentation, false, out) : E_FAIL;
    // The caller uses the presentation without a further check, so success without one becomes
    // E_FAIL. out must not be null here.
    return SUCCEEDED(hr) && !*out ? E_FAIL : hr;
}

QString OpenedObjects::fileToShow(KVPresentation *presentation, drawing::AbstractShape *shape)
{
    const EmbeddedFile file = KVynOleCoreObject(shape).file();
    if (!isPaintedHere(file.name))
        return {};
    // siteOf first brings the file up to date, unless somebody is working on it. A linked object
    // needs no site, as its own file is shown.
    const KAxVynOleObjectSite *site = file.isLinked ? nullptr : siteOf(presentation, shape);
    return file.isLinked ? links::pathOfFile(links::fileOf(shape)) : site ? site->path : QString();
}

void OpenedObjects::takeBack()
{
    if (!KVApplication::getInstance()->presentations()) // the program has ended
        return m_sites.clear();
    // Both have to be closed: an embedded presentation that is still open here keeps its site and
    // its folder even without its container.
    m_sites.remove_if([](const KAxVynOleObjectSite &site) { return !findPresentation(site.object.presentation) && !openHereFrom(site.path); });
    for (KAxVynOleObjectSite &site : m_sites) {
        // Added again on each pass, since a file that was replaced has lost its watch.
        m_watcher.addPath(site.path);
        site.takeBack();
    }
}

void OpenedObjects::follow(const vynMimeData::CopiedObjects &copied, const ShapePointers &shapes)
{
    const ShapePointers copies = vynMimeData::objectsIn(shapes);
    const ShapePointers &originals = copied.shapes;
    KVynOleItemManager::followCopies(copied, copies);
    for (KAxVynOleObjectSite &site : m_sites) {
        // Copies and originals are paired by position, so lists of different length can't be
        // matched and nothing is followed.
        for (size_t i = 0; i < copies.size() && copies.size() == originals.size(); ++i) {
            const auto isOriginal = [original = originals[i]](const KAxVynOleObjectSite::Place &place) { return place.shape.get() == original; };
            ISlideBase *page = getSlideBase(copies[i]); // those in charts have none
            // Copies of copies count too: B pasted from A is in the list, and so C pasted from B
            // is added.
            if (page && (isOriginal(site.object) || std::any_of(site.copies.begin(), site.copies.end(), isOriginal)))
                site.copies.push_back({ static_cast<KPresentation *>(page->getPresentation())->identity(), copies[i], false });
        }
        // After a cut and a paste into another presentation this moves object there at once. When
        // the first one has closed, container no longer looks at the copies.
        if (!site.copies.empty())
            site.container(); // while its presentation is still open
    }
}

KVPresentation *OpenedObjects::containerOf(const QString &path)
{
    // Paths are compared as text, so this finds just the form that siteOf stored.
    const auto site = std::find_if(m_sites.begin(), m_sites.end(), [&path](const KAxVynOleObjectSite &each) { return each.path == path; });
    return site == m_sites.end() ? nullptr : site->container();
}

bool OpenedObjects::closeOwn(KVPresentation *presentation)
{
    // Collected first and held by reference, because closing can lead to takeBack, which may
    // remove sites from the list being walked.
    std::vector<zbase::tv_stdptr<KVPresentation>> open;
    for (KAxVynOleObjectSite &site : m_sites) {
        // May move object to a copy in another presentation, so it comes before the identities are
        // compared.
        site.container();
        if (site.object.presentation == presentation->coreDocument()->identity())
            open.emplace_back(openHereFrom(site.path));
    }
    // Stops at the first that doesn't close, and the rest stay open. Null entries are sites that
    // are not open here and count as closed.
    return std::all_of(open.begin(), open.end(), [](const auto &own) { return !own || own->Close(VARIANT_TRUE) == S_OK; });
}

QStringList OpenedObjects::stillOpen(KVPresentation *presentation)
{
    // Also moves objects to their copies and drops finished sites, so the identities compared
    // below are the present ones.
    takeBack();
    QStringList names;
    for (const KAxVynOleObjectSite &site : m_sites) {
        if (site.isInUse() && site.object.presentation == presentation->coreDocument()->identity())
            names.append(QFileInfo(site.path).fileName());
    }
    return names;
}
