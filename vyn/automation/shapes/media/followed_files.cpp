/*
 * Keeps objects and charts in step with the files that people let them read. follow() notes a
 * file's state and the shape's right to it. A window or the application coming to the front calls
 * lookSoon(), which waits until undo is idle and then runs look(). That follows renamed files
 * first, then update() compares the noted states with the present ones and reads changed files
 * anew. Links to the presentation's own slides take a second pass, outside undo. The manager hangs
 * below the presentation's notices, and follow() makes it when first needed.
 */
#include "vyn/automation/shapes/media/followed_files.h"

#include "core/base/link_address.h"
#include "core/base/real_path.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/document_rights.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/notices.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDateTime>
#include <QFileInfo>
#include <QGuiApplication>

#include <algorithm>

/// Tells what a file holds from what it held before. Empty: it is gone.
static QString stateOf(const QString &path)
{
    // An open presentation counts with its unsaved changes, as the undo serial moves with them.
    // Opening or closing it changes the form of the state, which costs one more reading.
    if (KVPresentation *open = KVApplication::getInstance()->presentations()->findByPath(path))
        return open->coreDocument()->identity() + QLatin1Char(' ') + QString::number(open->undo().newestSerial());
    const QFileInfo file(path);
    return file.isFile() ? QStringLiteral("%1 %2").arg(file.lastModified().toMSecsSinceEpoch()).arg(file.size()) : QString();
}

KVynOleItemManager::KVynOleItemManager(KVPresentation *presentation)
    : QObject(&presentation->notices())
    , KxWindowsCoreNotify(presentation->application()->windows(), this)
    , m_presentation(presentation)
{
    constexpr int Later = 2000;
    m_later.setSingleShot(true);
    m_later.setInterval(Later);
    connect(&m_later, &QTimer::timeout, this, &KVynOleItemManager::lookSoon);
    // Files of other programs change while people are there.
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            lookSoon();
    });
    presentation->events().Advise(this, false);
    OpenedObjects::get(); // hears of all copies from now on
}

// The notices delete it as their child at the latest, so the events have to live longer than they
// do.
KVynOleItemManager::~KVynOleItemManager() { m_presentation->events().Unadvise(this); }

HRESULT KVynOleItemManager::OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE argument)
{
    using namespace PresentationEvent;
    int slide = 0;
    // With SlideContent the argument is the slide itself. If it gives no id, slide stays 0 and the
    // pictures of all slides are forgotten below.
    if (event & SlideContent && argument)
        reinterpret_cast<ISlideBase *>(argument)->getSlideId(&slide);
    if (slide)
        m_ownPictures.erase(slide & int(SlideNumberMask));
    else if (event & (SlideContent | SlideList | Layout | Master | PageSize | Closing))
        m_ownPictures.clear();
    // The links hold references to shapes, which are let go here.
    if (event & Closing)
        m_links.clear();
    return S_OK;
}

KVynOleItemManager *KVynOleItemManager::of(KVPresentation *presentation)
{
    return presentation ? presentation->notices().findChild<KVynOleItemManager *>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

void KVynOleItemManager::follow(drawing::AbstractShape *shape)
{
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(shape));
    if (!presentation)
        return;
    KVynOleItemManager *own = of(presentation);
    if (!own)
        own = new KVynOleItemManager(presentation);
    const QString path = links::pathOfFile(links::fileOf(shape));
    // The state is taken now, so the next look doesn't read again what the shape already shows.
    own->m_files[path] = { stateOf(path), realPath(path) };
    // A shape known before keeps its time and its earlier files, and only gains this one.
    own->m_links.try_emplace(shape, Link { shape, {} }).first->second.read.emplace(path, links::partOf(shape));
}

void KVynOleItemManager::followCopies(const vynMimeData::CopiedObjects &copied, const ShapePointers &copies)
{
    // Copies are matched with their originals by position, so unequal counts match nothing.
    auto *receiver = copies.empty() || copies.size() != copied.shapes.size() ? nullptr : dynamic_cast<KVPresentation *>(documentOf(copies.front()));
    KVPresentations *all = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *source = receiver ? all->presentationAt(i) : nullptr; ++i) {
        // The receiver itself is searched in any case, other presentations only while mayGoBack()
        // is false for its places.
        KVynOleItemManager *there = source == receiver || !placesOf(receiver)->mayGoBack() ? of(source) : nullptr;
        for (size_t copy = 0; there && copy < copies.size(); ++copy) {
            const auto known = there->m_links.find(copied.shapes[copy]);
            // A right given after the copying doesn't reach the copy: allowed at 10:05, copied at
            // 10:00, it isn't followed.
            if (known == there->m_links.end() || known->second.since > copied.when)
                continue;
            // Within one presentation the copy takes over all that its original may read. In
            // another one follow() starts afresh with the file that the copy names now.
            if (source == receiver)
                there->m_links[copies[copy]] = { copies[copy], known->second.read, copied.when };
            else
                follow(copies[copy]);
        }
    }
}

bool KVynOleItemManager::mayFollow(const drawing::AbstractShape *shape, const QString &path) const
{
    // File and part both have to match: a link turned to another part of the same file has no
    // right to it.
    const auto known = m_links.find(shape);
    return known != m_links.end() && known->second.read.count({ path, links::partOf(shape) });
}

void KVynOleItemManager::endFollowing(KVPresentation *presentation)
{
    delete of(presentation);
}

bool KVynOleItemManager::windowsActiveNotify(IKWindow *, zavNotify *)
{
    lookSoon();
    return true;
}

void KVynOleItemManager::lookSoon()
{
    // Several calls before undo is idle make one look. The flag falls first in the callback, so a
    // call during the look asks for another.
    if (std::exchange(m_isLooking, true))
        return;
    m_presentation->undo().whenIdle(this, [this] {
        m_isLooking = false;
        // Nothing is lost by leaving: the next activation of a window asks again.
        if (KVApplication::getInstance()->activePresentation() != m_presentation)
            return;
        // The timer calls lookSoon() again after two seconds, until nothing is left to redo.
        if (m_presentation->undo().GetRedoCount())
            m_later.start();
        else
            look();
    });
}

void KVynOleItemManager::followNewNames()
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    std::map<QString, QString> renamed;
    // Only a path that is gone from the disk is searched. A state noted while the file was open
    // here begins with the document's identity, by which it is found under its new name. The names
    // are collected first, as m_files changes below.
    for (const auto &[path, file] : m_files) {
        for (uint32_t i = 0; KVPresentation *source = QFileInfo::exists(path) ? nullptr : all->presentationAt(i); ++i) {
            if (source->hasFile() && source->fullPath() != path && file.shown.startsWith(source->coreDocument()->identity() + QLatin1Char(' ')))
                renamed[path] = source->fullPath();
        }
    }
    for (const auto &[path, now] : renamed) {
        // In C++17 a lambda can't capture structured bindings, so they get references.
        const QString &from = path, &to = now;
        eachUpdatedFile(m_presentation, [&](const QString &file) {
            if (links::fileOf(m_presentation, file) != from)
                return file;
            drawing::LinkFolder *places = placesOf(m_presentation);
            if (!isGuessedLink(file)) // in a form, others guessed it, and would get the new name
                return places->tellsPlace(to) ? file : to;
            places->moveLink(file, isGuessedLink(places->meaningOf(file)) ? guessedLink(to) : to); // its name tells no place
            return file;
        });
        // The old state is kept, so a new name alone doesn't count as a change. It has to be
        // copied before the erase.
        m_files[now] = { m_files[path].shown, realPath(now) };
        m_files.erase(path);
        // The old pair stays beside the new one, as undo may bring back the old name. Inserting
        // into a set leaves its iterators valid.
        for (auto &[shape, link] : m_links) {
            for (const auto &[file, part] : link.read) {
                if (file == from)
                    link.read.emplace(to, part);
            }
        }
    }
}

void KVynOleItemManager::look()
{
    if (!mayDo(m_presentation, RightEdit))
        return;
    {
        const LongCommand breaks(m_presentation);
        const BreaksAllowed betweenLinks(true);
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), "Update Links");
        // Set ahead of the work, so a break within update() leaves the step as a full run does.
        step.done = 1;
        // Has to come before update(), which skips a path whose file is gone.
        followNewNames();
        update(Files::Others);
    }
    // After the others, so that pictures of own slides include what was just read.
    showOwnSlides();
}

void KVynOleItemManager::showOwnSlides()
{
    // They follow what people change, and take back: there is nothing to undo.
    const TransactionLockGuard unrecorded(m_presentation->coreDocument(), true);
    update(Files::Own);
}

void KVynOleItemManager::showOwnSlides(KVPresentation *presentation)
{
    KVynOleItemManager *own = of(presentation);
    if (own && mayDo(presentation, RightEdit))
        own->showOwnSlides();
}

void KVynOleItemManager::update(Files which)
{
    const KVynOleLinks all(m_presentation);
    for (auto &[path, file] : m_files) {
        const bool isOwn = KVApplication::getInstance()->presentations()->findByRealPath(file.real) == m_presentation;
        if (isOwn != (which == Files::Own)) // saving asks no other file's disk
            continue;
        const QString present = stateOf(path);
        // Skipped are files that haven't changed, that are gone, or whose name now leads to
        // another real file.
        if (present == file.shown || present.isEmpty() || realPath(path) != file.real)
            continue;
        file.shown = present; // what can't be read now is tried again when it changes
        for (const links::Kind kind : { links::Kind::Object, links::Kind::Chart }) {
            for (drawing::AbstractShape *shape : all.CollectAutomaticLinks(kind)) {
                if (!goOnChanging())
                    return;
                // Others may have set links to the same file; only those with a right to this part
                // go on.
                if (links::fileOf(shape) != path || !mayFollow(shape, path))
                    continue;
                // A source that ends in !257 gives slide 257. Text that is no number gives 0, and
                // so do other files; 0 means that no picture is remembered.
                const int number = isOwn ? links::sourceOf(shape).section(QLatin1Char('!'), -1).toInt() : 0;
                // If the shape's picture is among those made since the slide last changed, it is
                // current. OnPresentationEvent() forgets them when the slide changes.
                if (const auto &known = m_ownPictures[number]; number && std::find(known.begin(), known.end(), shape->picID()) != known.end())
                    continue;
                const HRESULT hr = all.UpdateLink(Asker::people(), shape, ObjectPicture::Later);
                if (isOwn) { // no step tells the views
                    shape->notifyModelChanged(ChangeHint::Fill);
                    m_presentation->slideChanged(getSlideBase(shape));
                }
                // Only a plain S_OK is remembered; after any other result the shape is tried
                // again.
                if (number && hr == S_OK)
                    m_ownPictures[number].emplace_back(shape->picID());
                if (hr == LinkedPartMissing || hr == STG_E_FILENOTFOUND)
                    m_presentation->notices().add(KPresentationNotices::LostSlide, QFileInfo(path).fileName());
            }
        }
    }
}
