/*
 * Finds, changes, refreshes and breaks the links that shapes hold to files. kindOf decides where a
 * link is kept: in the object's link record, the medium's text, the chart or the picture's blip.
 * The stored name goes through the document's LinkFolder to what it means now, and then through
 * fileOfMedium to a full path or an address. Updating and breaking ask the Gate about files before
 * they take anything in. KVynOleLinks does this for one shape or for many in one undo step, and
 * keeps the workbooks and object pictures it has read as long as it lives.
 */
#include "vyn/automation/shapes/media/links.h"

#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/film_places.h"
#include "core/base/link_address.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/document_rights.h"
#include "core/paint/variant_image.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/followed_files.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/io/objects/object_sign.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QUrl>

using namespace drawing;
using zbase::tv_stdptr;

namespace links {

// The order matters. An object or a medium is judged by its own link alone, so an embedded one is
// None even if its picture is linked. A chart without a linked file goes on to the picture check.
Kind kindOf(const AbstractShape *shape)
{
    if (!shape)
        return Kind::None;
    if (KVynOleCoreObject::isObject(shape))
        return KVynOleCoreObject(const_cast<AbstractShape *>(shape)).isLinked() ? Kind::Object : Kind::None;
    if (const IKExObjAtom *media = shape->media())
        return media->text(MediaLink).isEmpty() ? Kind::None : Kind::Medium;
    const chart::KCTChartLayer *chart = chart::chartOf(shape);
    if (chart && !chart->linkedFile().isEmpty())
        return Kind::Chart;
    return shape->isLinkedPicture() ? Kind::Picture : Kind::None;
}

static IKBlipAtom *linkedPicture(const AbstractShape *shape) { return pictureOf(shape).blip().blipAtom(); }

// The LinkFolder belongs to the picture store of the whole document, so what is noted for one
// shape counts for the others. The shape must stand on a canvas with a drawing data manager, as
// neither is checked.
static LinkFolder &placesOfPictures(const AbstractShape *shape)
{
    tv_stdptr<IKDrawingDataMgr> data;
    const_cast<AbstractShape *>(shape)->GetCanvas()->GetDrawingDataMgr(data.put());
    return linkFolderOf(data->pictureStore());
}

// This is a copy: a change to it reaches the shape only through SetLinkRecord.
static KVynOleLinkRecord recordOf(const AbstractShape *shape)
{
    return KVynOleCoreObject(const_cast<AbstractShape *>(shape)).GetLinkRecord();
}

/// Of the whole file, whichever part of it is shown.
static QString storedLinkOf(const AbstractShape *shape)
{
    switch (kindOf(shape)) {
    case Kind::Object: return recordOf(shape).linkFile;
    case Kind::Medium: return shape->media()->text(MediaLink);
    case Kind::Chart: return chart::chartOf(shape)->linkedFile();
    case Kind::Picture: return linkedPicture(shape) ? linkedPicture(shape)->fileName() : QString();
    default: return {};
    }
}

/// As it is meant where the presentation lies now.
static QString linkOf(const AbstractShape *shape)
{
    const QString link = storedLinkOf(shape);
    return link.isEmpty() ? link : placesOfPictures(shape).meaningOf(link);
}

// The counterpart of setSource, which splits the text again. A workbook "/data/book.xlsx" with the
// part "Sheet1" becomes "/data/book.xlsx!Sheet1"; without a part the file stands alone.
QString sourceOf(const AbstractShape *shape)
{
    const QString link = linkOf(shape), file = isExactLink(link) ? pathOfLink(link) : link, part = partOf(shape);
    return part.isEmpty() ? file : file + QLatin1Char('!') + part;
}

static QString folderOf(IKDocument *document)
{
    zbase::tv_bstr folder;
    if (const auto presentation = zbase::queryInterface<vynoldapi::PresentationBase>(document))
        presentation->get_Path(folder.put());
    return folder.toQString();
}

// What localFile finds wins, else the link's own path is taken. With the folder "/talks" and
// nothing found, "film.mp4" becomes "/talks/film.mp4". A path that would call a host comes back as
// a link instead, and callers notice that by comparing the result with pathOfFile.
QString fileOfMedium(const QString &folder, const QString &link)
{
    const QString found = localFile(link, folder);
    const QString path = found.isEmpty() ? pathOfLink(link) : found;
    const QString whole = isAddress(path) ? path : QDir(folder).absoluteFilePath(path);
    return isAddress(path) || !wouldCallHost(whole, folder) ? whole : linkToFile(whole);
}

QString fileOfMedium(const QString &folder, const IKExObjAtom *medium) { return fileOfMedium(folder, linkOfMedium(medium)); }

// Changes only what starts with "file:". Callers use that as a test: if file and pathOfFile(file)
// differ, they don't look at the disk before they have asked.
QString pathOfFile(const QString &file) { return file.startsWith(QLatin1String("file:")) ? pathOfLink(file) : file; }

QString fileOf(IKDocument *document, const QString &link)
{
    tv_stdptr<IKDrawingDataMgr> data;
    const auto *presentation = dynamic_cast<KVPresentation *>(document);
    // Without drawing data there is no LinkFolder to ask, and the link is taken as it is written.
    const bool hasData = presentation && presentation->coreDocument() && SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put()));
    return fileOfMedium(folderOf(document), hasData ? linkFolderOf(data->pictureStore()).meaningOf(link) : link);
}

QString fileOf(const AbstractShape *shape)
{
    return fileOfMedium(folderOf(documentOf(shape)), linkOf(shape));
}

QString partOf(const AbstractShape *shape) { return kindOf(shape) == Kind::Object ? recordOf(shape).linkItem : QString(); }

bool isLost(const AbstractShape *shape)
{
    // A scheme needs two letters or more, so "C:/a.png" is still looked for on the disk, while
    // "http:" and names that start with two slashes or backslashes count as lying on a server.
    static const QRegularExpression onServer(QStringLiteral(R"(^(?!file:)[a-z]{2,}:|^[/\\]{2})"), QRegularExpression::CaseInsensitiveOption);
    const QString file = fileOf(shape);
    // The disk comes last, so that QFileInfo isn't asked about anything that lies on a server.
    return file == pathOfFile(file) && !file.contains(onServer) && !QFileInfo::exists(file);
}

/// Now and tomorrow. Returns what to call it.
static QString letShow(AbstractShape *shape, const QString &source)
{
    const QString file = pathOfFile(fileOf(documentOf(shape), source));
    LinkFolder &places = placesOfPictures(shape);
    if (pathOfFile(fileOf(shape)) == file) // as it is called now: nobody may save the other name
        places.allowLink(storedLinkOf(shape), file);
    // The caller stores this name in the shape, while the Gate gets the resolved path. The two may
    // differ, so neither can stand in for the other.
    const QString name = places.nameForShown(source, file);
    Gate::allow(Asker::of(documentOf(shape)), Wish::ReadFile, file);
    return name;
}

bool mayPlay(const AbstractShape *shape, const QString &folder)
{
    const LinkFolder &places = placesOfPictures(shape);
    const bool isAmongOthers = isForArrivals(folder) && !places.isMadeHere();
    // An embedded medium plays without further checks. A linked one is examined only when the
    // presentation lies where files arrive and wasn't made here, or when its link came from a
    // guest.
    if (shape->media()->data() || !(isAmongOthers || places.isOfGuest(storedLinkOf(shape))))
        return true;
    const QString file = fileOfMedium(folder, shape->media()), path = pathOfFile(file);
    // Mails bring a talk and its film one by one, and lessons lie on sticks.
    const bool isOfOthers = isForStrangers(QFileInfo(path).path()) && ownerOf(path, {}) == FileOwner::People;
    const bool isBeside = isAmongOthers ? cameAlong(file, folder) : isPutBeside(storedLinkOf(shape), folder, places);
    // One good reason is enough, and the agreement noted for this link comes last.
    return isAddress(file) || isOfOthers || isBeside || mayTravel(shape, file);
}

bool mayPlay(const AbstractShape *shape) { return mayPlay(shape, folderOf(documentOf(shape))); }

// Notes the agreement twice: in the LinkFolder for this link and file, and at the Gate for the
// document. mayTravel and isGuess look at the first, Gate::isAllowed at the second.
void letIn(const AbstractShape *shape, const QString &file)
{
    placesOfPictures(shape).allowLink(storedLinkOf(shape), file);
    Gate::allow(Asker::of(documentOf(shape)), Wish::ReadFile, file);
}

bool mayTravel(const AbstractShape *shape, const QString &file)
{
    return placesOfPictures(shape).takes(storedLinkOf(shape), file);
}

/// A new link atom reads the file anew, if it may, unless it gets the copy that the document keeps.
static HRESULT linkPicture(AbstractShape *shape, const QString &path, const zbase::ByteSourcePtr &copy = {})
{
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> link;
    IKDrawingCanvas *canvas = shape->GetCanvas();
    HRESULT hr = canvas ? canvas->GetDrawingDataMgr(data.put()) : E_FAIL;
    if (SUCCEEDED(hr))
        hr = data->pictureStore()->createLink(path, link.put(), copy);
    if (FAILED(hr))
        return hr;
    // The shape stays untouched until the link atom exists. Only the blip is exchanged in the
    // present fill, so its other settings remain.
    Fill picture = pictureOf(shape);
    picture.setBlip(Blip(link.get()));
    setPictureOf(shape, picture);
    return S_OK;
}

static QString nameIn(const QString &link) { return QFileInfo(isExactLink(link) ? pathOfLink(link) : link).fileName(); }

/// Whether nobody chose the icon or its caption.
static bool hasUsualSign(const AbstractShape *shape, const KVynOleLinkRecord &link)
{
    const QString name = nameIn(link.linkFile);
    const IKBlipAtom *shown = linkedPicture(shape);
    if (!(link.options & KVynOleLinkRecord::ShownAsIcon) || link.iconLabel != name || !shown)
        return false;
    constexpr auto Format = QImage::Format_ARGB32;
    // QImage finds images of different formats unequal, so both are brought to one format before
    // their pixels are compared.
    return shown->image().toImage().convertToFormat(Format) == signOfFile(link.linkFile, name).convertToFormat(Format);
}

static HRESULT setLinkedFile(AbstractShape *shape, const QString &file, const QString &item)
{
    KVynOleCoreObject object(shape);
    KVynOleLinkRecord link = object.GetLinkRecord();
    // Must be found out before the record gets the new file, because the usual icon and caption
    // are worked out from the old one.
    const bool bearsName = hasUsualSign(shape, link);
    link.linkFile = file;
    link.linkItem = item;
    const HRESULT hr = object.SetLinkRecord(link);
    // An icon that somebody chose stays. The usual one is made anew with the new file's name, but
    // only after the record was stored with exactly S_OK.
    return hr == S_OK && bearsName ? object.SetIconDisplay({}, 0, nameIn(file)) : hr;
}

HRESULT setSource(AbstractShape *shape, const QString &source)
{
    LinkFolder &places = placesOfPictures(shape);
    // Comes before the kinds are told apart, so the places know of the new source before they are
    // asked for a name for it.
    places.moveLink(source, {});
    switch (kindOf(shape)) {
    case Kind::Object: {
        const bool isWhole = QFileInfo(fileOf(documentOf(shape), source)).isFile(); // its name may have a "!"
        // Only the first "!" divides: "book.xlsx!Sheet1!A1:B2" gives the file "book.xlsx" and the
        // part "Sheet1!A1:B2". If a file with the whole text as its name exists, nothing is
        // divided.
        const QString file = isWhole ? source : source.section(QLatin1Char('!'), 0, 0), part = isWhole ? QString() : source.section(QLatin1Char('!'), 1);
        // Next month's workbook has more than the cells that people want to show. Slides have other numbers there.
        return setLinkedFile(shape, places.nameForOwn(file), part.isEmpty() && !isPaintedHere(file) ? itemIn(pathOfFile(fileOf(documentOf(shape), file)), recordOf(shape).linkItem) : part);
    }
    // Media and pictures go through letShow, which also allows the file to be read. Objects and
    // charts only get a new name here; reading is allowed when they are updated.
    case Kind::Medium: return shape->media()->setText(MediaLink, letShow(shape, source));
    case Kind::Chart: chart::chartOf(shape)->setLinkedFile(linkToFile(places.nameForOwn(source))); return S_OK;
    case Kind::Picture: return linkPicture(shape, letShow(shape, source));
    default: return S_FALSE;
    }
}

/// Strangers may know a file that the presentation reads, and want other parts of it.
static bool isGuessedPart(const AbstractShape *shape)
{
    // Only these kinds show a part that can be chosen by name, so a picture or a medium is never a
    // guessed part.
    return (kindOf(shape) == Kind::Object || kindOf(shape) == Kind::Chart) && isGuessedLink(linkOf(shape));
}

QString clickedLinkOf(const AbstractShape *shape)
{
    const QString link = recordOf(shape).linkFile;
    return isGuessedLink(link) ? linkOf(shape) : link; // drawn names lead nowhere by themselves
}

bool mayBeGuessed(const AbstractShape *shape)
{
    return isGuessedPart(shape) || Gate::isOfGuest(Asker::of(documentOf(shape)), clickedLinkOf(shape));
}

/// Whether it is an object with a slide of the very presentation that it stands in.
static bool showsItself(const AbstractShape *shape)
{
    const QString file = kindOf(shape) == Kind::Object ? fileOf(shape) : QString();
    // findByPath needs a plain path, so a file that is still a link is ruled out first. Then the
    // open presentation must be the very document of the shape, not just one of the same name.
    return !file.isEmpty() && file == pathOfFile(file) && KVApplication::getInstance()->presentations()->findByPath(file) == documentOf(shape);
}

void follow(AbstractShape *shape)
{
    // Without this permission waitsForPeople holds back an object that shows a slide of its own
    // presentation, whatever its options say.
    if (showsItself(shape))
        Gate::allow(Asker::of(documentOf(shape)), Wish::ShowSlide, recordOf(shape).linkItem);
    placesOfPictures(shape).allow(pathOfFile(fileOf(shape))); // else it would be a guess wherever people copy it
    KVynOleItemManager::follow(shape);
}

/// Objects of others that show slides of this very presentation would keep what people delete.
static bool waitsForPeople(const AbstractShape *shape)
{
    return isGuessedPart(shape) || (showsItself(shape) && !Gate::isAllowed(Asker::of(documentOf(shape)), Wish::ShowSlide, recordOf(shape).linkItem));
}

bool updatesByItself(const AbstractShape *shape)
{
    // Comes before the stored options, so a file that claims to update by itself can't get round
    // the people who have to agree.
    if (waitsForPeople(shape))
        return false;
    switch (kindOf(shape)) {
    case Kind::Object: {
        const auto options = KVynOleCoreObject(const_cast<AbstractShape *>(shape)).GetLinkRecord().options;
        // Both flags count, and NeverByItself wins over UpdatesByItself.
        return options & KVynOleLinkRecord::UpdatesByItself && !(options & KVynOleLinkRecord::NeverByItself);
    }
    case Kind::Chart: {
        const chart::Node *data = chart::chartOf(shape)->shown().find("c:externalData");
        // A chart without external data, or without that flag, doesn't update by itself.
        return data && data->flag("c:autoUpdate");
    }
    case Kind::Picture: return !linkedPicture(shape) || !linkedPicture(shape)->source(); // else it shows the copy that the document holds
    // Media end here, and so do shapes without a link; callers that need a link have to check
    // kindOf themselves.
    default: return true;
    }
}

HRESULT setUpdatesByItself(AbstractShape *shape, bool wanted)
{
    // Stores the link anew by the name it has for people now. This comes before the flag is set,
    // because updatesByItself answers false as long as the part counts as guessed.
    if (wanted && isGuessedPart(shape))
        setSource(shape, sourceOf(shape));
    if (wanted && showsItself(shape))
        follow(shape);
    switch (kindOf(shape)) {
    case Kind::Object: {
        KVynOleCoreObject object(shape);
        KVynOleLinkRecord link = object.GetLinkRecord();
        link.options = wanted ? link.options | KVynOleLinkRecord::UpdatesByItself : link.options & ~KVynOleLinkRecord::UpdatesByItself;
        return object.SetLinkRecord(link);
    }
    case Kind::Chart:
        return chart::chartOf(shape)->edit([wanted](chart::Node &root) {
            root.make("c:externalData")->set("c:autoUpdate", wanted);
            return S_OK;
        });
    // Pictures and media have no flag to store, so the wish is accepted and nothing changes.
    default: return S_OK;
    }
}

using MayRead = std::function<bool(const QString &)>;

/// E_FAIL when the file is no workbook that can be read here, S_FALSE when its name leads to one by now that may not be read.
static HRESULT readWorkbook(const QString &path, const MayRead &mayRead, chart::Workbook *book)
{
    constexpr int Patience = 30; // seconds, however slowly its server answers
    struct Read {
        zbase::ByteSourcePtr bytes;
        QString file;
    };
    // Shared with the reading function, which also copies the path: if the wait ends first, a late
    // reader still writes into memory that exists.
    const auto read = std::make_shared<Read>();
    if (!askServer(path, [path, read] { read->bytes = zbase::fileSource(path, &read->file); }, Patience) || !read->bytes)
        return STG_E_FILENOTFOUND;
    // The question is about the file that was really opened, which may have another name than the
    // path. It comes after opening but before the content is read into the workbook.
    return !mayRead(read->file) ? S_FALSE : book->read(read->bytes->read()) ? S_OK : E_FAIL;
}

/// People let the presentation have that file, but perhaps by a link of their own, and only as an icon: whoever sent it may have guessed the same.
static bool isGuess(const Asker &asker, const AbstractShape *shape, const QString &path)
{
    const Kind kind = kindOf(shape);
    // Pictures and media need only be taken by their link, while objects and charts must have been
    // chosen for exactly this file.
    const bool isLetIn = kind == Kind::Picture || kind == Kind::Medium ? mayTravel(shape, path) : placesOfPictures(shape).isChosen(storedLinkOf(shape), path);
    // A guess needs three things: the asker isn't a person, this link wasn't let in, and the
    // document may read the file already. If it may not, the usual question for reading follows
    // anyway.
    return !asker.isPeople() && !isLetIn && Gate::isAllowed(asker, Wish::ReadFile, path);
}

static bool mayTakeIn(const Asker &asker, const AbstractShape *shape, const QString &path)
{
    // A guess has permission to read already, so asking for ReadFile would settle nothing; it is
    // asked whether the file may be handed on.
    return bool(Gate::ask(asker, isGuess(asker, shape, path) ? Wish::HandOnFile : Wish::ReadFile, path));
}

HRESULT breakLink(const Asker &asker, AbstractShape *shape)
{
    IKDocument *document = documentOf(shape);
    const Kind kind = kindOf(shape);
    const QString file = fileOf(shape), path = pathOfFile(file);
    const MayRead ask = [&asker, shape](const QString &real) { return mayTakeIn(asker, shape, real); };
    // Objects need no permission because they keep the picture they show. For the others, a plain
    // path where nothing lies passes without a question, as there is nothing to read. A guessed
    // part is refused without asking.
    const bool mayRead = kind == Kind::Object || (!isGuessedPart(shape) && ((file == path && !QFileInfo::exists(path)) || ask(path)));
    // A chart goes on even when refused: it loses its link but keeps its values.
    if (!mayRead && kind != Kind::Chart)
        return S_FALSE;
    switch (kind) {
    case Kind::Object: KVynOleCoreObject(shape).becomePicture(); return S_OK;
    case Kind::Medium: {
        IKExObjAtom *media = shape->media();
        if (media->data())
            return S_FALSE;
        QString real;
        const zbase::ByteSourcePtr bytes = zbase::withoutPlaces(zbase::fileSource(fileOf(shape), &real));
        // Asks about the file that was opened, which may differ from the path asked about above.
        const HRESULT hr = bytes && ask(real) ? media->setData(bytes) : E_FAIL;
        // The link is emptied only after the data is stored, so a failure leaves the medium linked
        // as before.
        return SUCCEEDED(hr) ? media->setText(MediaLink, {}) : hr;
    }
    case Kind::Chart: {
        // The values stay in any case, also when the file may not be read or says something else by now. With their cells people can go on changing
        // them; the others of that workbook are people's own.
        chart::KCTChartLayer *chart = chart::chartOf(shape);
        chart::Workbook book;
        // followSheet works on a copy, so the chart's own markup stays as it was unless the cells
        // can be taken over, too.
        const std::unique_ptr<chart::Node> root = chart->shown().clone();
        const bool isRead = mayRead && readWorkbook(fileOf(document, chart->linkedFile()), ask, &book) == S_OK;
        // The cells are taken only if the sheets are found and hold the values that the chart
        // shows. If one cell says 12 where the chart shows 10, the chart keeps its 10 and gets no
        // workbook.
        const bool isSame = isRead && chart::followSheet(*root, book) && !chart::hasOtherValues(*root, book);
        if (const std::optional<chart::Workbook> cells = isSame ? chart::cellsAlone(*root, book) : std::nullopt) {
            // Markup and workbook go together: the markup was fitted to this book's sheets by
            // followSheet.
            chart->setMarkup(root->toMarkup());
            chart->setWorkbook(*cells);
        } else {
            chart->setLinkedFile({});
        }
        return S_OK;
    }
    case Kind::Picture: {
        auto *page = dynamic_cast<VynShapeTree *>(shape->shapeTree());
        Fill picture = pictureOf(shape), read;
        // Read into a fill of its own. If that fails, the linked picture is still in place, and if
        // it succeeds, only the blip moves over.
        const HRESULT hr = page ? readPicture(page, fileOf(document, linkOf(shape)), PictureFile::Stored, &read) : E_FAIL;
        if (FAILED(hr))
            return hr;
        picture.setBlip(read.blip());
        setPictureOf(shape, picture);
        return S_OK;
    }
    default: return S_FALSE;
    }
}

}

KVynOleLinks::KVynOleLinks(KVPresentation *presentation)
    : m_presentation(presentation)
{
}

static void collect(const GroupShape *group, std::vector<AbstractShape *> *found, int depth = 0)
{
    constexpr int Deepest = 50;
    // A shape that is no group arrives as null and ends the loop at once. Groups nested more than
    // 50 deep are passed over, which bounds the recursion.
    for (int i = 0; group && depth < Deepest && i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        if (links::kindOf(shape) != links::Kind::None)
            found->push_back(shape);
        // A linked shape is listed before its children, which gives the order from outside in.
        collect(dynamic_cast<const GroupShape *>(shape), found, depth + 1);
    }
}

std::vector<AbstractShape *> KVynOleLinks::CollectLinks() const
{
    std::vector<AbstractShape *> found;
    for (ISlideBase *page : m_presentation->coreDocument() ? allPages(m_presentation->coreDocument()) : std::vector<ISlideBase *>())
        collect(page->getShapeTree(), &found);
    return found;
}

HRESULT KVynOleLinks::UpdateLink(const Asker &asker, AbstractShape *shape, ObjectPicture when) const
{
    // Asks the Gate anew for each path, unlike Update, which has asked beforehand and then only
    // looks up the answers.
    return update(shape, when, [&asker, shape](const QString &path) { return links::mayTakeIn(asker, shape, path); });
}

HRESULT KVynOleLinks::update(AbstractShape *shape, ObjectPicture when, const std::function<bool(const QString &)> &mayRead) const
{
    const links::Kind kind = links::kindOf(shape);
    const QString file = links::fileOf(shape), path = links::pathOfFile(file);
    if (kind == links::Kind::None || !mayDo(m_presentation, RightEdit))
        return kind == links::Kind::None ? S_FALSE : E_ACCESSDENIED;
    // A missing file on a plain path is reported without asking anybody. Where a host would have
    // to be called, this is skipped, and the disk is first looked at after mayRead has agreed.
    if (file == path && !QFileInfo(path).isFile())
        return STG_E_FILENOTFOUND;
    if (!mayRead(path))
        return S_FALSE;
    if (!QFileInfo(path).isFile())
        return STG_E_FILENOTFOUND;
    // Permission and following are noted before the object is updated, as the update was wanted
    // for this very file.
    if (kind == links::Kind::Object || kind == links::Kind::Chart) {
        links::letIn(shape, path);
        links::follow(shape);
    }
    if (kind == links::Kind::Object) {
        const QString part = links::recordOf(shape).linkItem;
        // Keyed by file and part, since two objects may show different sheets of one workbook:
        // "book.xlsx!Sheet1" and "book.xlsx!Sheet2" are two entries.
        return updateObject(m_presentation, shape, { path, {}, true, part }, when, &m_pictures[path + QLatin1Char('!') + part]);
    }
    std::shared_ptr<chart::Workbook> book;
    HRESULT hr = S_OK;
    if (kind == links::Kind::Chart) {
        // The outcome is kept along with the book, so a failure isn't tried again either. Three
        // charts of one workbook lead to one read, but each of them has passed mayRead above.
        auto &[result, known] = m_books[path];
        if (!known) {
            known = std::make_shared<chart::Workbook>();
            result = links::readWorkbook(path, mayRead, known.get());
        }
        book = known, hr = result;
    }
    // S_FALSE ends here, too, so a workbook that can't be used opens no undo step.
    if (hr != S_OK)
        return hr;
    KTransToolGuard step(m_presentation->GetTextTransactionTool(), "Update Link");
    bool isWhole = true;
    if (kind == links::Kind::Chart) {
        hr = chart::chartOf(shape)->edit([&](chart::Node &root) -> HRESULT {
            // With a sheet gone there are two outcomes. If the sheets that are left bring no other
            // values, the edit ends with LinkedPartMissing and refreshes nothing. Otherwise the
            // values are refreshed and the step succeeds, but the caller still gets
            // LinkedPartMissing below.
            isWhole = chart::followSheet(root, *book);
            if (!isWhole && !chart::hasOtherValues(root, *book)) // of the sheets that are left
                return LinkedPartMissing;
            chart::refreshValues(root, *book);
            return S_OK;
        });
    } else if (kind == links::Kind::Picture) {
        const QString link = links::linkOf(shape);
        // Setting the same link again makes a new link atom, and that is what reads the file anew.
        // A guessed link is replaced by the exact path.
        hr = links::setSource(shape, isGuessedLink(link) ? exactLink(path) : link); // people have chosen it now
    } else {
        // Nothing is copied from a medium; it is let in if it couldn't play yet, and the shape is
        // told to show itself anew.
        if (!links::mayPlay(shape))
            links::letIn(shape, path);
        shape->notifyModelChanged(ChangeHint::Fill);
    }
    step.done = SUCCEEDED(hr);
    return isWhole ? hr : LinkedPartMissing;
}

QString KVynOleLinks::explain(HRESULT failure, const AbstractShape *shape)
{
    const QString path = links::fileOf(shape);
    if (failure == LinkedPartMissing)
        return withFile(QCoreApplication::translate("Links", "What this presentation shows of “%1” can't be found there. It stays as it is."), path);
    // A file that is there but failed is called unreadable; anything else is called unavailable.
    return QFileInfo(path).isFile() ? withNames(QCoreApplication::translate("Links", "“%1” can't be read."), { path }) : NamedText("The linked file is unavailable and can't be updated.").text();
}

std::vector<AbstractShape *> KVynOleLinks::CollectAutomaticLinks(links::Kind kind) const
{
    std::vector<AbstractShape *> found = CollectLinks();
    const auto isOther = [kind](const AbstractShape *shape) { return links::kindOf(shape) != kind || !links::updatesByItself(shape); };
    // The remaining shapes keep the order in which CollectLinks found them.
    found.erase(std::remove_if(found.begin(), found.end(), isOther), found.end());
    return found;
}

HRESULT KVynOleLinks::Update(const Asker &asker, const std::vector<AbstractShape *> &some) const
{
    // What lies beside the presentation came with it. But of people's own workbook, a stranger's chart may take whatever it likes, and an object keeps
    // a copy, which goes along from then on.
    const auto isOwn = [folder = asker.alone().folder()](const AbstractShape *shape, const QString &path) {
        return links::kindOf(shape) != links::Kind::Object && cameAlong(path, folder) && !hasParts(path) && !isExactLink(links::linkOf(shape));
    };
    QStringList others, guesses, refused;
    for (const AbstractShape *shape : some) {
        const QString file = links::fileOf(shape), path = links::pathOfFile(file);
        // Nobody is asked about files that came along or are missing on a plain path. Those behind
        // a host are asked about without looking whether they exist.
        if (!isOwn(shape, path) && (file != path || QFileInfo(path).isFile()))
            (links::isGuess(asker, shape, path) ? guesses : others).append(path);
    }
    // The answers aren't kept here because update looks them up with Gate::isAllowed. Those for
    // handing on are kept in refused, as the document may read these files in any case.
    Gate::ask(asker, Wish::ReadFile, others);
    const QVector<Pass> agreed = guesses.isEmpty() ? QVector<Pass>() : Gate::ask(asker, Wish::HandOnFile, guesses);
    // The answers stand in the order of the guesses, so one index serves both lists.
    for (int i = 0; i < agreed.size(); ++i)
        refused += agreed[i] ? QStringList() : QStringList(guesses[i]);
    const LongCommand breaks(m_presentation);
    const BreaksAllowed betweenLinks(true);
    KTransToolGuard step(m_presentation->GetTextTransactionTool(), "Update Links");
    // Set before the loop, so that the step counts as done however the loop ends: a link that
    // fails, or a stop halfway, leaves the earlier updates in place.
    step.done = 1;
    HRESULT result = S_OK;
    for (AbstractShape *shape : some) {
        if (!goOnChanging())
            return S_FALSE;
        const HRESULT hr = update(shape, ObjectPicture::Later, [&](const QString &path) {
            // Asks no questions, only looks up what was agreed. isGuess is tried again for each
            // shape, because a file refused to one link may still be shown by another that people
            // chose. A workbook that turns out to be a different file needs permission under that
            // name.
            return isOwn(shape, path) || (Gate::isAllowed(asker, Wish::ReadFile, path) && !(refused.contains(path) && links::isGuess(asker, shape, path)));
        });
        // The first real failure stays, and S_FALSE gives way to it: S_OK, S_FALSE, E_FAIL,
        // S_FALSE ends as E_FAIL.
        result = FAILED(result) || hr == S_OK ? result : hr;
    }
    return result;
}

void eachUpdatedFile(KVPresentation *presentation, const std::function<QString(const QString &)> &change)
{
    // The shapes are gathered before the first link is changed, so the changes can't disturb the
    // walk through the pages.
    for (AbstractShape *shape : KVynOleLinks(presentation).CollectLinks()) {
        const links::Kind kind = links::kindOf(shape);
        if (kind != links::Kind::Object && kind != links::Kind::Chart)
            continue;
        const KVynOleLinkRecord link = kind == links::Kind::Object ? links::recordOf(shape) : KVynOleLinkRecord();
        // An object's file is handed over as its record holds it, a chart's after linkOfTarget;
        // linkToFile turns the latter back when it is stored.
        const QString file = kind == links::Kind::Object ? link.linkFile : linkOfTarget(links::storedLinkOf(shape)), wanted = change(file);
        // An unchanged name writes nothing, so these shapes keep their record and icon untouched.
        if (wanted == file)
            continue;
        if (kind == links::Kind::Object) {
            // The part is passed on as it was, since only the file has another name.
            links::setLinkedFile(shape, wanted, link.linkItem);
        } else {
            links::placesOfPictures(shape).moveLink(wanted, {});
            chart::chartOf(shape)->setLinkedFile(linkToFile(wanted));
        }
    }
}
