#include "vyn/application/presentation/output/document_links.h"

#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/base/variant.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/layer/format_guard.h"
#include "core/store/transaction_tool.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/script_objects.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"

#include <QFileInfo>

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
    for (int32_t i = 1; i <= count; ++i) {
        tv_stdptr<vynoldapi::Hyperlink> link;
        zbase::tv_bstr address, place;
        if (FAILED(links->Item(i, link.put())) || FAILED(link->get_Address(address.put())))
            continue;
        const QString wanted = change(address.toQString());
        if (wanted == address.toQString())
            continue;
        // A new address begins at its start.
        link->get_SubAddress(place.put());
        link->put_Address(zbase::tv_bstr(wanted).get());
        if (!place.empty())
            link->put_SubAddress(place.get());
    }
}

static void eachClickedAddress(KVPresentation *presentation, const LinkChange &change)
{
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::Design> design;
    forScripts(presentation)->get_Slides(slides.put());
    forScripts(presentation)->get_Designs(designs.put());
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

/// Markup that was kept as it came shows files, too: charts and diagrams read their pictures from it, and shapes that have several forms are
/// written back with their films and objects. So do styles of tables. False when there are none.
static bool changeKept(zav::RawParts &kept, const LinkChange &change)
{
    const auto isLink = [](const zav::RawParts::Part &part) {
        const bool isOfForms = part.owner.startsWith(QLatin1String("alternate#")) && !part.name.endsWith(QLatin1String("/hyperlink"));
        return part.contentType.isEmpty() && (isOfForms || part.name.endsWith(QLatin1String("/image")));
    };
    if (std::none_of(kept.parts().begin(), kept.parts().end(), isLink))
        return false;
    zav::RawParts changed;
    for (zav::RawParts::Part part : kept.parts()) {
        const QString target = isLink(part) ? QString::fromUtf8(part.bytes->read()) : QString();
        const bool isObject = part.name.endsWith(QLatin1String("/oleObject"));
        const int end = isObject ? target.indexOf(QLatin1Char('!')) : -1; // a part of the file may be named behind it
        const QString now = linkOfTarget(target.left(end)), wanted = isLink(part) ? change(now) : now;
        if (wanted != now) {
            const QString link = isObject ? linkToFile(wanted).replace(QLatin1Char('!'), QLatin1String("%21")) : linkToFile(wanted);
            part.bytes = zbase::byteSource((end < 0 ? link : link + target.mid(end)).toUtf8());
        }
        changed.append(part);
    }
    return std::exchange(kept, changed) != changed;
}

/// Where pages lead, but for pictures and films.
static void eachKeptAddress(KVPresentation *presentation, const LinkChange &change)
{
    if (scriptObjects().eachUpdatedFile)
        scriptObjects().eachUpdatedFile(presentation, change);
    visitAllShapes(presentation->coreDocument(), [&change](drawing::AbstractShape *shape) {
        chart::KCTChartLayer *chart = chart::chartOf(shape);
        zav::RawParts ofShape = shape->rawParts(), ofChart = chart ? chart->parts() : zav::RawParts();
        if (changeKept(ofShape, change))
            shape->setRawParts(ofShape);
        if (changeKept(ofChart, change))
            chart->setParts(ofChart);
    });
    zav::KDTDAtom *const record = presentation->coreDocument()->getRecord();
    if (zav::RawParts ofDocument = record->rawParts(); changeKept(ofDocument, change))
        record->setRawParts(ofDocument);
}

static void changeLink(IKExObjAtom *medium, const LinkChange &change)
{
    const QString now = medium->data() ? QString() : medium->text(MediaLink), wanted = change(now);
    if (wanted != now)
        medium->setText(MediaLink, wanted);
}

void eachShownAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return;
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

void eachAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which)
{
    eachShownAddress(presentation, change, which);
    eachClickedAddress(presentation, change);
}

static void moveLinks(KVPresentation *presentation, const QString &from, const QString &to, const drawing::LinkFolder &known)
{
    // Nobody changed anything, so there is nothing to undo.
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    eachShownAddress(presentation, [&](const QString &address) { return movedSource(address, from, to, known); });
    eachClickedAddress(presentation, [&](const QString &address) { return movedLink(address, from, to, known); });
}

static drawing::LinkFolder *placesOf(KVPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

void keepLinks(KVPresentation *presentation, const QString &from, const QString &to)
{
    drawing::LinkFolder *places = placesOf(presentation);
    if (!places)
        return;
    QStringList shown;
    eachShownAddress(presentation, [&](const QString &address) {
        shown += shownFile(address, from, *places);
        return address;
    });
    moveLinks(presentation, from, to, *places);
    presentation->saving().formerLinks.noteMove(presentation, from, to);
    // In the new place these aren't beside it any more.
    shown.removeAll({});
    shown.removeDuplicates();
    for (const QString &file : qAsConst(shown))
        places->allow(file);
    if (!shown.isEmpty())
        Gate::allow(Asker::of(presentation), Wish::ReadFile, shown);
}

void FormerLinks::noteMove(KVPresentation *presentation, const QString &from, const QString &to)
{
    m_present.clear();
    if (!presentation->undo().GetUndoCount() && !presentation->undo().GetRedoCount())
        return m_moves.clear();
    const IKDataLayer *layer = _zav_GetDataLayer(presentation->coreDocument()->getRecord());
    const KTransactionTool *steps = layer ? layer->transactionTool() : nullptr;
    m_moves.push_back({ steps ? steps->lastSerial() : 0, from, to });
    eachShownAddress(presentation, [this](const QString &address) {
        m_present.insert(address);
        return address;
    });
}

void FormerLinks::follow(KVPresentation *presentation)
{
    const uint32_t now = presentation->undo().newestSerial();
    const auto first = std::find_if(m_moves.begin(), m_moves.end(), [now](const Move &move) { return move.serial >= now; });
    const drawing::LinkFolder *places = first == m_moves.end() ? nullptr : placesOf(presentation);
    if (!places)
        return;
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    const LinkChange follow = [&](const QString &address) {
        QString moved = address;
        for (auto move = first; !m_present.contains(address) && move != m_moves.end(); ++move)
            moved = movedSource(moved, move->from, move->to, *places);
        m_present.insert(moved);
        return moved;
    };
    // Pictures have moved even while they were gone.
    eachKeptAddress(presentation, follow);
    visitAllShapes(presentation->coreDocument(), [&follow](const drawing::AbstractShape *shape) {
        if (IKExObjAtom *medium = shape->media())
            changeLink(medium, follow);
    });
}

LinksOfCopy::LinksOfCopy(KVPresentation *presentation, const QString &to)
    : m_presentation(presentation)
{
    const QString from = QFileInfo(presentation->fullPath()).path();
    const drawing::LinkFolder *places = placesOf(presentation);
    if (!presentation->hasFile() || from == to || !places)
        return;
    eachAddress(presentation, [&](const QString &address) {
        m_former.append(address);
        return address;
    });
    moveLinks(presentation, from, to, *places);
}

LinksOfCopy::~LinksOfCopy()
{
    if (m_former.isEmpty() || !m_presentation->coreDocument())
        return;
    const TransactionLockGuard unrecorded(m_presentation->coreDocument(), true);
    int next = 0;
    eachAddress(m_presentation, [&](const QString &address) { return next < m_former.size() ? m_former[next++] : address; });
}
