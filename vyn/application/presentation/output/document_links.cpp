/*
 * Finds the addresses in a presentation that lead to files and rewrites them when it moves to
 * another folder. Visitors hand each address to a LinkChange and write back only what differs, so
 * the same visitors serve for listing and for changing. MovedLinks works out new addresses once
 * and keeps the answers; keepLinks applies them, allows the files shown and notes the move.
 * FormerLinks repeats noted moves on addresses that undo brings back, and LinksOfCopy changes them
 * only for as long as it lives. What a link means, where its text doesn't say so, is kept in the
 * LinkFolder that placesOf answers.
 */
#include "vyn/application/presentation/output/document_links.h"

#include "core/app/dialog/hyperlink_dialog.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/real_path.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_item.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/layer/change_hints.h"
#include "core/layer/format_guard.h"
#include "core/runtime/thread_pool.h"
#include "core/store/transaction_tool.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/notices.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/script_objects.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/kept_links.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <set>

using zbase::tv_stdptr;

/// Visits where clicks on a page lead.
template <class Page> static void eachLink(Page *page, const LinkChange &change)
{
    tv_stdptr<vynoldapi::Hyperlinks> links;
    int32_t count = 0;
    if (FAILED(page->get_Hyperlinks(links.put())) || FAILED(links->get_Count(&count)))
        return;
    // The collection counts from 1. A link that can't be read is passed over, and the others are
    // still visited.
    for (int32_t i = 1; i <= count; ++i) {
        tv_stdptr<vynoldapi::Hyperlink> link;
        zbase::tv_bstr address, place;
        if (FAILED(links->Item(i, link.put())) || FAILED(link->get_Address(address.put())))
            continue;
        const QString wanted = change(address.toQString());
        // Nothing is written for an unchanged address, so a change that only lists leaves the
        // document as it was.
        if (wanted == address.toQString())
            continue;
        // A new address begins at its start.
        link->get_SubAddress(place.put());
        link->put_Address(zbase::tv_bstr(wanted).get());
        // Puts back the place inside the target, which was read before the address was set; a link
        // without one stays without.
        if (!place.empty())
            link->put_SubAddress(place.get());
    }
}

// Goes through the slides, each followed by its notes, and then through the masters, each followed
// by its layouts. LinksOfCopy relies on this order being the same each time. Undo isn't locked
// here: callers that change addresses do it.
void eachClickedAddress(KVPresentation *presentation, const LinkChange &change)
{
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::Design> design;
    forScripts(presentation)->get_Slides(slides.put());
    forScripts(presentation)->get_Designs(designs.put());
    // The script interface counts from 1 and the model from 0, so slide 1 is item(0) there. The
    // loop ends with the first number that has no slide.
    for (int32_t i = 1; SUCCEEDED(slides->Item(KVariant(i), slide.put())); ++i) {
        eachLink(slide.get(), change);
        // Asking for the page would fill an empty one.
        ISlide *model = presentation->coreDocument()->slides()->item(i - 1);
        INotesPage *notes = model ? model->getNotesPage() : nullptr;
        tv_stdptr<vynoldapi::SlideRange> page;
        if (notes && notes->getShapeTree()->getChildCount() && SUCCEEDED(slide->get_NotesPage(page.put())))
            eachLink(page.get(), change);
    }
    for (int32_t i = 1; SUCCEEDED(designs->Item(KVariant(i), design.put())); ++i) {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::CustomLayouts> layouts;
        tv_stdptr<vynoldapi::CustomLayout> layout;
        if (FAILED(design->get_SlideMaster(master.put())))
            continue;
        eachLink(master.get(), change);
        if (FAILED(master->get_CustomLayouts(layouts.put())))
            continue;
        for (int32_t k = 1; SUCCEEDED(layouts->Item(KVariant(k), layout.put())); ++k)
            eachLink(layout.get(), change);
    }
}

// Pictures that some background or shape uses now, each once however many use it. The set holds
// plain pointers and keeps no picture alive, so it is only for use at once.
static std::set<IKBlipAtom *> seenPictures(KVPresentation *presentation)
{
    std::set<IKBlipAtom *> seen;
    for (ISlideBase *page : allPages(presentation->coreDocument())) {
        if (const VynBackground *background = page->getBackground(0))
            seen.insert(background->fill().blip().blipAtom());
    }
    visitAllShapes(presentation->coreDocument(), [&seen](const drawing::AbstractShape *shape) { seen.insert(drawing::pictureOf(shape).blip().blipAtom()); });
    return seen;
}

static std::set<IKBlipAtom *> picturesOn(const QList<drawing::AbstractShape *> &shapes)
{
    std::set<IKBlipAtom *> seen;
    const auto look = [&seen](drawing::AbstractShape *shape) {
        seen.insert((shape->isBackground() ? shownFill(shape) : drawing::pictureOf(shape)).blip().blipAtom());
    };
    for (drawing::AbstractShape *shape : shapes) {
        look(shape);
        // The cast gives null for a shape that is no group, so visitShapes is called with null for
        // these.
        visitShapes(dynamic_cast<drawing::GroupShape *>(shape), look);
    }
    return seen;
}

// Tells which files the presentation would show because of a link that nobody chose. Given shapes
// narrow down the pictures only: with withMedia, the films and sounds of all shapes are looked at
// in either case.
QStringList guessedFiles(KVPresentation *presentation, bool withMedia, const QList<drawing::AbstractShape *> &shapes)
{
    QStringList files;
    const drawing::LinkFolder &places = *placesOf(presentation);
    const auto add = [&](const QString &link, const QString &file) {
        // Files that people chose for this very link are left out, and so are links that lead to
        // no file.
        if (!file.isEmpty() && !places.isChosen(link, file) && !hasParts(file))
            files.append(placeWithoutLinks(file));
    };
    for (const IKBlipAtom *picture : shapes.isEmpty() ? seenPictures(presentation) : picturesOn(shapes)) {
        if (isOnlyLinked(picture))
            add(picture->fileName(), shownFile(picture->fileName(), places.path(), places));
    }
    visitAllShapes(presentation->coreDocument(), [&](const drawing::AbstractShape *shape) {
        const IKExObjAtom *medium = withMedia ? shape->media() : nullptr;
        // A medium with data lies in the presentation itself and needs no file.
        if (medium && !medium->data())
            add(medium->text(MediaLink), meantFile(medium->text(MediaLink), places.path(), places));
    });
    // Different links may end at the same file once placeWithoutLinks has resolved them.
    files.removeDuplicates();
    return files;
}

/// Where pages lead, but for pictures and films.
static void eachKeptAddress(KVPresentation *presentation, const LinkChange &change)
{
    // Set only where script objects offer it, so it has to be tested before the call.
    if (scriptObjects().eachUpdatedFile) // objects and workbooks
        scriptObjects().eachUpdatedFile(presentation, change);
    const auto isOther = [](const zav::RawParts::Part &part) { return part.owner.startsWith(QLatin1String("alternate#")) || part.name.endsWith(QLatin1String("/image")); };
    const KeptLinks kept { change, isOther };
    visitAllShapes(presentation->coreDocument(), [&kept](drawing::AbstractShape *shape) { kept.changeIn(shape); });
    zav::KDTDAtom *const record = presentation->coreDocument()->getRecord();
    // The parts are a copy: they are changed here and given back only if something in them became
    // different.
    if (zav::RawParts ofDocument = record->rawParts(); kept.changeIn(ofDocument))
        record->setRawParts(ofDocument);
}

static void changeLink(IKExObjAtom *medium, const LinkChange &change)
{
    // For a medium that lies in the presentation, change gets an empty address and should answer
    // an empty one, else a link would be written to it. Calling it all the same keeps the number
    // of calls steady, which LinksOfCopy counts on.
    const QString now = medium->data() ? QString() : medium->text(MediaLink), wanted = change(now);
    if (wanted != now)
        medium->setText(MediaLink, wanted);
}

// Visits linked pictures, then media, then the addresses in kept parts. With LinkedPictures::Seen,
// change isn't called for pictures that no shape or background uses now, though the store still
// has them.
void eachShownAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return;
    // Going through all shapes takes time, so the set is only filled when it is asked for.
    const std::set<IKBlipAtom *> seen = which == LinkedPictures::Seen ? seenPictures(presentation) : std::set<IKBlipAtom *>();
    for (const auto &picture : drawing::linkedPictures(data->pictureStore())) {
        const QString now = picture->fileName(), wanted = which == LinkedPictures::All || seen.count(picture.get()) ? change(now) : now;
        if (wanted != now)
            picture->setFileName(wanted);
    }
    for (const auto &medium : data->media())
        changeLink(medium.get(), change);
    eachKeptAddress(presentation, change);
}

void showPicturesAnew(KVPresentation *presentation)
{
    // Only the display is renewed, so none of this may become a step that people could undo.
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    visitAllShapes(presentation->model(), [](drawing::AbstractShape *shape) { shape->notifyModelChanged(ChangeHint::Fill); });
    for (ISlideBase *page : allPages(presentation->model())) {
        page->getSlideLayer()->notifyModelChanged(ChangeHint::Theme); // its background
        presentation->slideChanged(page);
    }
}

static void showChanged(KVPresentation *presentation, const QStringList &files)
{
    // Whoever holds a closed one keeps it here without its document.
    if (files.isEmpty() || !presentation->coreDocument())
        return;
    // Has to come before the repainting, which would otherwise still go by what was known of the
    // old files.
    placesOf(presentation)->follow(files);
    showPicturesAnew(presentation);
}

void followPictures(KVPresentation *presentation)
{
    // changedFiles() answers a function, and the second pair of brackets runs it here and now;
    // followPicturesSoon leaves that part to the background.
    if (drawing::LinkFolder *places = presentation->coreDocument() ? placesOf(presentation) : nullptr)
        showChanged(presentation, places->changedFiles()());
}

void followPicturesSoon(KVPresentation *presentation)
{
    drawing::LinkFolder *places = presentation->coreDocument() ? placesOf(presentation) : nullptr;
    if (!places)
        return;
    // The finder is made here, and only find() runs in the background. The function it returns
    // then takes the result along and waits until undo is idle, so that pictures aren't exchanged
    // in the middle of a step. By then the presentation may be closed, which showChanged checks.
    inBackground(&presentation->notices(), [presentation, find = places->changedFiles()] {
        return [presentation, changed = find()] {
            presentation->undo().whenIdle(&presentation->notices(), [=] { showChanged(presentation, changed); });
        };
    }, presentation->fullPath());
}

void eachAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which)
{
    // Shown addresses first, clicked ones after them: LinksOfCopy gives the former addresses back
    // by their position in this order.
    eachShownAddress(presentation, change, which);
    eachClickedAddress(presentation, change);
}

// Null when there is no drawing data. The presentation must still have its document, so callers
// that may meet a closed one ask for that first.
drawing::LinkFolder *placesOf(KVPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

static LinkChange listIn(QStringList &all)
{
    // Answers what it was given, so nothing is written. Empty and repeated addresses are listed as
    // well; the list must outlive the change, which only refers to it.
    return [&all](const QString &address) {
        all.append(address);
        return address;
    };
}

QString linkBeside(const QString &path, const QString &folder)
{
    static const QRegularExpression special(QStringLiteral("[%#?:\\\\]")); // which mean something else in addresses
    // For /data/talk/film.mp4 and the folder /data/talk this is "film.mp4". It stays empty when
    // the path isn't a whole one or there is no folder, and then the path is returned as it came.
    const QString link = path.startsWith(QLatin1Char('/')) && !folder.isEmpty() ? QDir(folder).relativeFilePath(path) : QString();
    // A name like "50%.pdf" or "plan#2.pdf" would be read differently as an address, and one that
    // the dialog would complete means something else, too. These keep their whole path.
    const bool isPlain = tellsNoFolder(link) && !link.contains(special) && KxHyperlinkDlg::completeAddress(link) == link;
    return !link.isEmpty() && isPlain && liesBeside(path, folder) ? link : path;
}

MovedLinks::MovedLinks(KVPresentation *presentation, const QString &from, const QString &to)
    : m_presentation(presentation)
    , m_from(from)
    , m_to(to)
    , m_isNew(from.isEmpty() && presentation->saving().origin.isEmpty())
{
    // source() does nothing for a new presentation, so the files it shows already are taken over
    // here; else allowShown() would have none to allow.
    if (const drawing::LinkFolder *places = m_isNew ? placesOf(presentation) : nullptr) {
        const QStringList shown = places->known().shown;
        m_shown = { shown.begin(), shown.end() };
    }
    tv_stdptr<IKDrawingDataMgr> data;
    // Copies are needed only when the former folder will be emptied, and they have to be made now,
    // while its files can still be read.
    if (!isEmptiedLater(from) || FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return;
    // Its pictures would be gone with the archive's folder.
    for (const auto &picture : drawing::linkedPictures(data->pictureStore())) {
        if (const QString file = meantFile(picture->fileName(), from, drawing::linkFolderOf(data->pictureStore())); cameAlong(file, from))
            drawing::keepCopyOfLink(picture.get());
    }
}

// Works out the answers ahead, so that apply() finds them in m_sources and m_targets. False means
// that people stopped it; the answers found until then are kept.
bool MovedLinks::find(const QString &title)
{
    QStringList shown, clicked;
    eachShownAddress(m_presentation, listIn(shown));
    eachClickedAddress(m_presentation, listIn(clicked));
    bool isStopped = false;
    LongTurn turn(title, [&isStopped] { isStopped = true; });
    // One count runs through both lists: with 3 shown and 2 clicked addresses, 3 is the first
    // clicked one. Whether people stopped it is looked at before each address.
    for (int i = 0; i < shown.size() + clicked.size() && !isStopped; ++i) {
        i < shown.size() ? source(shown[i]) : target(clicked[i - shown.size()]);
        turn.breathe();
    }
    return !isStopped;
}

/// A folder of people's that holds both may go elsewhere with all that lies in it.
static QString nearLink(const QString &file, const QString &folder)
{
    // An example: from /data/team/talks to /data/team/media/a.png the link is "../media/a.png".
    // One step up makes shared "/data/team", and the link is used unless the home folder is that
    // one or lies below it. Between /home/ann/talks and /home/ann/pictures shared is "/home/ann",
    // so for that home the whole path stays.
    const QString link = QDir(folder).relativeFilePath(file);
    const int above = link.count(QLatin1String("../"));
    const QString shared = QDir(folder).absolutePath().section(QLatin1Char('/'), 0, -1 - above);
    // When the folder is reached through a symbolic link, "../" goes up from the real one and may
    // end elsewhere, so both ways are resolved and compared.
    const bool leadsThere = placeWithoutLinks(QDir(folder).filePath(link)) == placeWithoutLinks(file);
    return leadsThere && !QDir::homePath().startsWith(shared) ? link : file;
}

/// Whether a form learns no folder of people's when its link to a file that lay beside it leads there from its new place.
static bool canFollow(const drawing::LinkFolder &places, const QString &link, const QString &file, const QString &folder)
{
    return isRelativeLink(link) && (cameAlong(file, folder) || !places.tellsPlace(file));
}

QString MovedLinks::source(const QString &address)
{
    // No places means that there is nothing to work out: the presentation is new, the address has
    // its answer already, or there is no drawing data. Repeated calls must get the first answer,
    // because the steps below change what places would say the second time.
    drawing::LinkFolder *places = m_isNew || m_sources.contains(address) ? nullptr : placesOf(m_presentation);
    if (places) {
        // What the address means comes from places, since its text may have stayed while its file
        // moved. The file is looked for from the former folder.
        const QString link = places->meaningOf(address), file = shownFile(address, m_from, *places);
        const QString moved = movedSource(link, file, m_from, m_to, Moving::Document);
        // Nobody guesses anything by moving: what was named by its whole path, such as the workbook of a chart, is still updated when people agree.
        const bool isWhole = file.isEmpty() && isGuessedLink(moved) && !isExactLink(link) && !isRelativeLink(link);
        const QString there = isWhole ? exactLink(pathOfLink(link)) : moved;
        // Other computers would show what bears that name there.
        const bool isChosen = places->isChosen(address, file), keepsName = isChosen && (places->hasMoved(address) || (places->mayGoBack() && !canFollow(*places, address, file, m_to)));
        // Where this is false, the text stays as it is, and its new meaning goes to m_meanings
        // instead.
        const bool mayFollow = !keepsName && (isChosen || (!file.isEmpty() && !places->isOfStranger(address, m_from) && !places->mayGoBack()));
        // The link named its file relative to the folder and would now get the whole path.
        // nearLink keeps it relative if it can: saved from /data/team/talks to /data/team/old,
        // "../media/a.png" stays the same.
        const bool staysNear = mayFollow && there == file && isRelativeLink(link) && !m_to.isEmpty();
        const QString name = staysNear ? nearLink(file, m_to) : there;
        const bool isOwn = mayFollow && (isChosen || !places->isChosen(name, file)); // a guess mustn't get the name of what people linked themselves
        m_sources.insert(address, isOwn ? name : address);
        if (isChosen && !keepsName && m_sources[address] != address) {
            // What people chose holds for a name together with its file, so a new name needs to be
            // allowed as well. If that name already stands for something else, another one is made
            // for the file.
            if (places->isTaken(m_sources[address], file)) // by a link to something else, or to nothing
                m_sources[address] = places->nameForShown(file, file);
            else
                places->allowLink(m_sources[address], file);
        }
        const bool isGuess = isFileLink(address) && places->isOfStranger(address, m_from) && (!isRelativeLink(address) || hasParts(address, false)); // such as a linked presentation
        if (!isOwn && (there != address || !file.isEmpty() || isGuess || places->hasMoved(address)))
            m_meanings.insert(linkOfTarget(address), there);
        // After noteMeanings() the gathered meanings have been handed over already. An address
        // that turns up later, when undo brings it back, has to be told to places one by one.
        if (!isOwn && m_isNoted)
            places->moveLink(address, there);
        if (!isOwn && !isChosen && isPlaceOfStrangers(m_from) && !places->isMadeHere())
            places->noteGuest(address);
        if (const QString real = isChosen ? QString() : placeWithoutLinks(file); !real.isEmpty()) // else a guess would show it, too
            m_shown.insert(real);
    }
    return m_sources.value(address, address);
}

bool MovedLinks::isOwnLink(const QString &address) const
{
    const QString file = localFile(address, m_from);
    // The address is fully encoded for the question: a file called "b#1" becomes "b%231", else its
    // end would be taken for a place inside the file.
    return !file.isEmpty() && Gate::isAllowed(Asker::of(m_presentation), Wish::OwnLink, QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded));
}

QString MovedLinks::target(const QString &address)
{
    // As in source(), the first answer for an address stays. New presentations aren't left out
    // here, since links to files beside them can become short once there is a folder.
    drawing::LinkFolder *places = m_targets.contains(address) ? nullptr : placesOf(m_presentation);
    if (places) {
        const QString name = nameOfClick(address);
        QString there = movedLink(address, m_from, m_to, *places);
        if (m_isNew && !places->hasMoved(name)) {
            // Saved to /data/talk, a link to /data/talk/film.mp4 becomes "film.mp4", if the file
            // counts as people's own.
            const QString own = isOwnLink(address) ? linkBeside(address, m_to) : address;
            there = places->hasMoved(nameOfClick(own)) ? address : own; // that name may mean a file of others
        }
        // Whoever sent a presentation would learn in which folders people keep things, while colleagues and other programs follow people's own by what
        // these say.
        const bool isOfOthers = places->hasMoved(name) || ((isForStrangers(m_from) || places->mayGoBack()) && !(tellsNoFolder(there) && isOwnLink(address)));
        // The text would change, but it belongs to others: it is kept, and only the meaning moves.
        const bool keepsName = there != address && isOfOthers;
        m_targets.insert(address, keepsName ? address : there);
        const bool isGuess = isOfOthers && !there.isEmpty() && !leadsOut(there) && !there.startsWith(QLatin1Char('#')); // also where it goes on saying the same
        const bool hasMeaning = keepsName || isGuess || places->hasMoved(name);
        if (hasMeaning)
            m_meanings.insert(linkOfTarget(name), there);
        // As in source(): once the meanings are handed over, later ones are told singly.
        if (hasMeaning && m_isNoted)
            places->moveLink(name, there);
    }
    return m_targets.value(address, address);
}

void MovedLinks::allowShown()
{
    const QStringList shown = this->shown();
    drawing::LinkFolder *places = placesOf(m_presentation);
    // Without places there is nothing to show again, but the gate is still asked to allow the
    // files.
    for (const QString &file : places ? shown : QStringList())
        places->showAgain(file);
    if (!shown.isEmpty())
        Gate::allow(Asker::of(m_presentation), Wish::ShowFile, shown);
}

// What is known already comes first and the meanings of the move after it, so that for a link in
// both the move wins. Without links only the known ones are answered.
QHash<QString, QString> meaningsOfLinks(KVPresentation *presentation, const MovedLinks *links)
{
    const drawing::LinkFolder *places = placesOf(presentation);
    QHash<QString, QString> all = places ? places->known().moved : QHash<QString, QString>();
    const QHash<QString, QString> there = links ? links->meanings() : QHash<QString, QString>();
    for (auto link = there.begin(); link != there.end(); ++link)
        all.insert(link.key(), link.value());
    return all;
}

void MovedLinks::noteMeanings()
{
    // From now on source() and target() tell places themselves, as m_meanings is handed over only
    // this once.
    m_isNoted = true;
    if (drawing::LinkFolder *places = placesOf(m_presentation))
        places->learn({ {}, {}, m_meanings });
}

void MovedLinks::apply()
{
    // Nobody changed anything, so there is nothing to undo.
    const TransactionLockGuard unrecorded(m_presentation->coreDocument(), true);
    // Uses the answers that find() left and works out the others now, so it gives the same result
    // without find(), only without a way to stop it.
    eachShownAddress(m_presentation, [this](const QString &address) { return source(address); });
    eachClickedAddress(m_presentation, [this](const QString &address) { return target(address); });
}

void keepLinks(KVPresentation *presentation, const std::shared_ptr<MovedLinks> &links)
{
    // The order matters: apply() fills in the files shown and the meanings, which the next two
    // steps hand on. noteMove() comes last because it lists the addresses as they stand after the
    // move.
    links->apply();
    links->allowShown();
    links->noteMeanings();
    presentation->saving().formerLinks.noteMove(presentation, links);
}

void keepLinks(KVPresentation *presentation, const QString &from, const QString &to)
{
    keepLinks(presentation, std::make_shared<MovedLinks>(presentation, from, to));
}

// Does something only for a path that has an older name: files that its pictures mean and that
// pass cameToBackup are shown again.
void showSharedPictures(KVPresentation *presentation)
{
    const QString path = presentation->fullPath();
    tv_stdptr<IKDrawingDataMgr> data;
    if (!hasOlderName(path) || FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return;
    drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
    QSet<QString> files; // thousands of links may name the same
    for (const auto &picture : drawing::linkedPictures(data->pictureStore()))
        files.insert(placeWithoutLinks(meantFile(picture->fileName(), QFileInfo(path).path(), places)));
    for (const QString &file : qAsConst(files)) {
        if (!file.isEmpty() && cameToBackup(file, path, cameAlong))
            places.showAgain(file);
    }
}

void markGuestLinks(KVPresentation *presentation, bool knowsGuests, bool isTemplate)
{
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    drawing::LinkFolder *places = placesOf(presentation);
    if (!places || FAILED(presentation->coreDocument()->hyperlinkManager(links.put())))
        return;
    // Notes an address as the meaning of its own name. The text doesn't change, but hasMoved()
    // answers for it from then on, and target() takes such links for those of others.
    const auto mark = [places](const QString &name, const QString &address) {
        if (leadsOut(address)) // files are known already
            places->moveLink(nameOfClick(name), address);
    };
    // The lock lasts for this one statement; the marks below go to places and don't change the
    // document.
    if (const TransactionLockGuard unrecorded(presentation->coreDocument(), true); isTemplate && isPlaceOfStrangers(QFileInfo(presentation->fullPath()).path()))
        markGuestActions(presentation->coreDocument());
    const bool isAllOfOthers = isTemplate || (!knowsGuests && isForArrivals(QFileInfo(presentation->fullPath()).path())); // on sticks people have their own
    // This manager counts from 0, unlike the script collections, and the loop ends with the first
    // number that has no link.
    for (int i = 0; isAllOfOthers && SUCCEEDED(links->GetItem(i, link.put())); ++i) {
        const QString address = toQString(link->GetAddress());
        mark(isTemplate ? address : markOfBox(address), address);
    }
    for (const QString &address : isTemplate ? QSet<QString>() : unseenAddresses(presentation->coreDocument())) {
        // When guests are known, an unseen address is marked only if the one people see in its box
        // is marked already; otherwise all unseen ones are.
        if (!knowsGuests || places->hasMoved(nameOfClick(markOfBox(address))))
            mark(address, address);
    }
}

// For links whose starting folder no longer counts: their text stays and the file they led to is
// noted as their meaning. With /data/talk as the folder, "film.mp4" then stands for
// /data/talk/film.mp4. Both visits answer the address unchanged, so the document isn't touched.
void loseRelativeLinks(KVPresentation *presentation, const QString &folder)
{
    drawing::LinkFolder *places = placesOf(presentation);
    const auto isLost = [&](const QString &address, const QString &name) {
        // Places inside the presentation begin with "#" and need no folder. Links with a noted
        // meaning keep that one. Without places nothing counts as lost, so the visits below don't
        // use them.
        return places && !address.isEmpty() && isFileLink(address) && isRelativeLink(address) && !address.startsWith(QLatin1Char('#')) && !places->hasMoved(name);
    };
    eachShownAddress(presentation, [&](const QString &address) {
        if (isLost(address, address))
            places->moveLink(address, exactLink(wholePathOfLink(address, folder)));
        return address;
    });
    eachClickedAddress(presentation, [&](const QString &address) {
        if (const QString name = nameOfClick(address); isLost(address, name))
            places->moveLink(name, wholePathOfLink(address, folder));
        return address;
    });
}

void keepClickedLinks(KVPresentation *copy, const QString &to)
{
    const QString path = copy->fullPath(), from = path.startsWith(QLatin1Char('/')) ? QFileInfo(path).path() : QString(); // a new one has no place
    const drawing::LinkFolder *places = placesOf(copy);
    if (!places)
        return;
    const TransactionLockGuard unrecorded(copy->coreDocument(), true);
    QHash<QString, QString> targets; // thousands may lead to the same file
    eachClickedAddress(copy, [&](const QString &address) {
        if (isDrawnName(address)) // others would only learn where it led here
            return address;
        // If the folder is the same and no other meaning is noted, the address can stay; otherwise
        // movedLink works it out once for all links that share it.
        if (!targets.contains(address))
            targets.insert(address, from != to || places->hasMoved(nameOfClick(address)) ? movedLink(address, from, to, *places) : address);
        return targets.value(address);
    });
}

void FormerLinks::noteMove(KVPresentation *presentation, const std::shared_ptr<MovedLinks> &links)
{
    // These describe the state after the latest move, so older lists are dropped in any case.
    m_shown = m_clicked = {};
    // With nothing to undo or redo, no former address can come back, and the earlier moves aren't
    // needed any more.
    if (!presentation->undo().GetUndoCount() && !presentation->undo().GetRedoCount())
        return m_moves.clear();
    const IKDataLayer *layer = _zav_GetDataLayer(presentation->coreDocument()->getRecord());
    const KTransactionTool *steps = layer ? layer->transactionTool() : nullptr;
    // Steps up to this serial were made before the move and hold addresses from before it. Moves
    // are appended in the order they happen, which follow() needs for its search.
    m_moves.push_back({ steps ? steps->lastSerial() : 0, links });
    QStringList shown, clicked;
    eachShownAddress(presentation, listIn(shown));
    eachClickedAddress(presentation, listIn(clicked));
    m_shown = { shown.begin(), shown.end() };
    m_clicked = { clicked.begin(), clicked.end() };
}

void FormerLinks::follow(KVPresentation *presentation)
{
    const uint32_t now = presentation->undo().newestSerial();
    // Finds the first move that the present state hasn't been through. With moves at 5 and 9, a
    // newest step of 7 needs only the second, 4 needs both, and 10 needs none.
    const auto first = std::find_if(m_moves.begin(), m_moves.end(), [now](const Move &move) { return move.serial >= now; });
    if (first == m_moves.end())
        return;
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    const auto follow = [&](QSet<QString> &present, QString (MovedLinks::*after)(const QString &)) -> LinkChange {
        return [&present, after, first, end = m_moves.end()](const QString &address) {
            QString moved = address;
            // An address that was there after the latest move, or was handled before, is right
            // already. Others go through the remaining moves in order, each taking the answer of
            // the one before.
            for (auto move = first; !present.contains(address) && move != end; ++move)
                moved = (*move->links.*after)(moved);
            // The result counts as present from now on, so the next undo or redo doesn't move it a
            // second time.
            present.insert(moved);
            return moved;
        };
    };
    const LinkChange shown = follow(m_shown, &MovedLinks::source);
    // Pictures have moved even while they were gone.
    eachKeptAddress(presentation, shown);
    // Media may have come back with their shapes, so they are looked for there; several shapes
    // with the same one do no harm, as its new address is present after the first.
    visitAllShapes(presentation->coreDocument(), [&shown](const drawing::AbstractShape *shape) {
        if (IKExObjAtom *medium = shape->media())
            changeLink(medium, shown);
    });
    eachClickedAddress(presentation, follow(m_clicked, &MovedLinks::target));
}

// Gives the presentation the addresses for its copy for as long as this object lives. The former
// ones have to be listed before apply() overwrites them.
LinksOfCopy::LinksOfCopy(KVPresentation *presentation, MovedLinks &links)
    : m_presentation(presentation)
{
    eachAddress(presentation, listIn(m_former));
    links.apply();
}

LinksOfCopy::~LinksOfCopy()
{
    // Nothing to give back, or the presentation was closed meanwhile and has no document to write
    // to.
    if (m_former.isEmpty() || !m_presentation->coreDocument())
        return;
    const TransactionLockGuard unrecorded(m_presentation->coreDocument(), true);
    int next = 0;
    // Gives the addresses back by position, not by name, since two of them may have become the
    // same. Therefore no link may be added, removed or reordered while this object lives; the
    // check of the size only keeps surplus ones as they are.
    eachAddress(m_presentation, [&](const QString &address) { return next < m_former.size() ? m_former[next++] : address; });
}
