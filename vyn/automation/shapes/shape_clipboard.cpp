/*
 * Turns the contents of the clipboard into shapes on one page, and copies a range of shapes the
 * other way. pasteOntoPage() is the way in for pasting: it has paste() choose a format, which
 * calls a method of a short-lived Page, and whatever that makes is appended to the caller's list.
 * The list is the shared state: the part behind its old end is what this paste added, and the
 * steps that follow work on that part. Places and sizes of shapes are in EMU here, while
 * pageSizeOf(), pageRectOf(), setPageRect() and the scripting calls use points. Moving copies off
 * what they would hide, or to a given centre, is a separate step for the caller, by
 * offsetInsertedShapes() and moveTo().
 */
#include "vyn/automation/shapes/shape_clipboard.h"

#include "core/app/dialog/message_box.h"
#include "core/base/link_address.h"
#include "core/base/place_grid.h"
#include "core/base/stream.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/diagram_part.h"
#include "core/drawing/fill.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_files.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/input.h"
#include "core/layer/shell_service.h"
#include "core/markup/package.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/table_clipboard.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/clipboard/object_formats.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/html/html_table.h"
#include "vyn/io/html/import_html.h"
#include "vyn/io/objects/object_sign.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

#include <QCoreApplication>
#include <QHash>
#include <QImage>
#include <QLocale>
#include <QMimeData>
#include <QPointer>
#include <QRegularExpression>
#include <QTimer>
#include <QUrl>

#include <iterator>
#include <numeric>
#include <set>

using drawing::AbstractShape;
using zbase::tv_bstr;
using zbase::tv_stdptr;

// In EMU and in the coordinates of the shape's parent, so a part of a group has to go through
// parentToPage() before it is compared with shapes of the page.
static QRectF placeOf(const AbstractShape *shape)
{
    return { shape->offset(), shape->extents() };
}

// A null rectangle stands for nothing yet. An empty list therefore gives a null one, and shapes
// with neither width nor height don't widen the bounds of others.
static QRectF boundsOf(const ShapeList &shapes)
{
    QRectF bounds;
    for (const AbstractShape *shape : shapes)
        bounds = bounds.isNull() ? placeOf(shape) : bounds.united(placeOf(shape));
    return bounds;
}

constexpr double Hair = EmuPerTwip; // parts of a stretched group are measured again when they leave it

// The corner's shifts across and down are added up before they are compared. With 635 EMU to the
// twip, 300 right and 300 down is still the same place, 400 and 400 is not. Width and height are
// each compared alone.
static bool isSamePlace(const QRectF &a, const QRectF &b)
{
    const QSizeF more = a.size() - b.size();
    return (a.topLeft() - b.topLeft()).manhattanLength() < Hair && std::abs(more.width()) < Hair && std::abs(more.height()) < Hair;
}

namespace {

// Serves one paste onto one tree. Each way of pasting appends its shapes to the caller's list, and
// several methods then go on with m_added.last(), so a shape must be appended before they finish
// it.
class Page {
public:
    Page(VynShapeTree *tree, const PasteWish &wish, ShapeList *added)
        : m_tree(tree)
        , m_wish(wish)
        , m_added(*added)
    {
        // Without a document m_shapes stays null. The methods that insert through it check that
        // first and fail before anything is changed.
        if (IKDocument *document = documentOf(tree))
            createShapes(document, tree, m_shapes.put());
    }

    /// To others: see LinkFolder.
    bool mayGoBack() const
    {
        // Also false when the tree has no drawing data, which makes paste() try the object before
        // the picture.
        tv_stdptr<IKDrawingDataMgr> data;
        return SUCCEEDED(m_tree->GetDrawingDataMgr(data.put())) && drawing::linkFolderOf(data->pictureStore()).mayGoBack();
    }
    HRESULT pasteShapes(const QMimeData *data)
    {
        // Two versions are kept: bringIntoPage() reads the slide size of the source from the copy
        // as it came, while the import and animate() use the one that withOwnLook() made when the
        // format is to be kept.
        const QByteArray copied = vynMimeData::copiedShapes(data);
        const QByteArray package = m_wish.mode == PasteMode::KeepsFormat ? withOwnLook(copied) : copied;
        tv_stdptr<IStream> stream;
        ShapePointers added;
        IPresentation *presentation = getSlideBase(m_tree)->getPresentation();
        // Set up before the import from the package that is really imported, but applied only once
        // the shapes are there.
        const WholeLinks links(presentation, sourceOfCopy(data, presentation, package));
        const TxEmbeddedFonts::Use fonts(vynMimeData::fontsIn(data));
        HRESULT hr = package.isEmpty() ? E_FAIL : createStreamOnBytes(package, stream.put());
        if (SUCCEEDED(hr))
            hr = importShapes(stream.get(), m_tree, &added);
        // An import that succeeds without a shape counts as failed, which lets paste() go on to a
        // picture or text when the data isn't this program's own.
        if (added.empty())
            hr = E_FAIL; // other programs may write an empty page
        // Runs after a failed import too, so that whatever did arrive is in the caller's list.
        for (AbstractShape *shape : added) {
            m_added.append(shape);
            if (auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData()))
                removeUselessLines(table); // merged cells that were copied alone
        }
        // Stays 1 unless bringIntoPage() had to make the shapes smaller. animate() needs the
        // factor to shorten the ways of the effects alike.
        double scale = 1;
        if (SUCCEEDED(hr)) {
            scale = bringIntoPage(copied, added);
            // Copied cells arrive as one table, the first shape. Within their own page they stay
            // where the import put them.
            if (vynMimeData::readDataDescriptorFromMime(data) == vynMimeData::CellsCopied && !vynMimeData::comesFromPage(data, m_tree->getSlide()))
                placeCells(added.front());
            numberCopies({ added.begin(), added.end() });
        }
        links.apply();
        const bool isFromElsewhere = !vynMimeData::comesFrom(data, presentation);
        // Shapes from the same presentation are left as they are, and so are those that shall keep
        // their format: the loop then runs over an empty list.
        for (AbstractShape *shape : isFromElsewhere && m_wish.mode != PasteMode::KeepsFormat ? added : ShapePointers())
            takePageTheme(shape);
        // Comes after takePageTheme(), so the check meets the looks that the texts end up with. It
        // covers shapes that keep their format as well, since those can also be hard to read on
        // the new page.
        const std::vector<TextPiece> texts = isFromElsewhere ? textsIn({ added.begin(), added.end() }).pieces() : std::vector<TextPiece>();
        for (const TextPiece &text : texts)
            keepMarkedSeen(dynamic_cast<KTextStreamBase *>(text.stream()), text.visible());
        // Has to come before dropDoubles(): it pairs the added shapes with the copied ones by
        // their index and counts them from the end of the tree, and neither would fit once some
        // are taken out.
        if (SUCCEEDED(hr))
            animate(package, added, vynMimeData::comesFromPage(data, m_tree->getSlide()), scale);
        dropDoubles(added);
        return hr;
    }
    HRESULT pastePicture(const QMimeData *data, const KPasteSpecItem &format)
    {
        tv_stdptr<IKDrawingDataMgr> pictures;
        tv_stdptr<IKBlipAtom> picture;
        if (!m_shapes || FAILED(m_tree->GetDrawingDataMgr(pictures.put())))
            return E_FAIL;
        // The bytes themselves, where there are some: a photo stays as small and as good as it was.
        const QByteArray bytes = format.format == PasteFormatKind::Image ? QByteArray() : data->data(format.mimeType);
        // Pixels are asked for only when the format has no bytes of its own, or when the plain
        // image was wanted.
        const auto image = bytes.isEmpty() ? vynMimeData::pictureIn(data) : QImage();
        const HRESULT hr = !bytes.isEmpty() ? pictures->pictureStore()->create(BlipUnknown, drawing::inKnownFormat(zbase::byteSource(bytes)), picture.put())
            : image.isNull()                ? E_FAIL
                                            : pictures->pictureStore()->createFromImage(BlipPng, image, picture.put());
        // A picture that was stored but shows nothing is not inserted. The code below then tries
        // the files.
        if (SUCCEEDED(hr) && !picture->image().isNull())
            return insert(picture.get(), seenSize(picture->image()));
        // Reached when there was no picture or it couldn't be stored or shown. Files named by the
        // same data get a try, and PictureUnreadable tells the caller that there are none.
        const QStringList files = filesIn(data);
        return files.isEmpty() ? PictureUnreadable : pasteFiles(files);
    }
    /// The file behind what was copied, or the way to it, under a picture of it.
    HRESULT pasteObject(const QMimeData *data)
    {
        const ObjectWish &wish = m_wish.object;
        const EmbeddedFile file = wish.isLinked ? vynMimeData::linkIn(data) : vynMimeData::objectIn(data, getSlideBase(m_tree)->getPresentation());
        tv_stdptr<IKDrawingDataMgr> pictures;
        tv_stdptr<IKBlipAtom> picture;
        // An empty name means that the data holds no such file or link.
        if (file.name.isEmpty() || !m_shapes || FAILED(m_tree->GetDrawingDataMgr(pictures.put())))
            return E_FAIL;
        // When an icon is wished for, the picture is left out on purpose. A null image then
        // selects the sign of the file, which is also what data without any picture gets.
        auto shown = wish.isIcon ? QImage() : vynMimeData::pictureIn(data);
        const bool isIcon = shown.isNull();
        const QString label = wish.iconLabel.isEmpty() ? QFileInfo(file.name).fileName() : wish.iconLabel;
        HRESULT hr = pictures->pictureStore()->createFromImage(
            BlipPng, isIcon ? signOfFile(file.name, label, wish.iconFile, wish.iconIndex) : shown, picture.put());
        if (SUCCEEDED(hr))
            hr = insert(picture.get());
        // Only the stored copy gets the name that the link folder gives. The label and the
        // permission below go by the name as it came.
        EmbeddedFile stored = file;
        if (file.isLinked)
            stored.name = drawing::linkFolderOf(pictures->pictureStore()).nameForOwn(file.name);
        // The last shape is the picture that insert() has just appended. The file is put behind
        // it, so this can't come earlier.
        if (SUCCEEDED(hr))
            KVynOleCoreObject::embed(m_added.last(), stored, isIcon, label);
        // The document is allowed to read the linked file before links::follow() goes after it. An
        // embedded file takes over what was allowed at its source, but only if the data is a
        // VynMimeData object of this program, not merely data in the same format.
        if (SUCCEEDED(hr) && file.isLinked) {
            Gate::allow(Asker::of(documentOf(m_added.last())), Wish::ReadFile, file.name);
            links::follow(m_added.last());
        } else if (const auto *own = dynamic_cast<const vynMimeData::VynMimeData *>(data); SUCCEEDED(hr) && own) {
            Gate::allowEmbedded(Asker::of(documentOf(m_added.last())), file.name, file.bytes, own->copied.links.known.allowed);
        }
        return hr;
    }
    // Succeeds as soon as one file has given a shape. Others may fail without undoing it, and each
    // failure is told by itself if the user is to hear of it.
    HRESULT pasteFiles(const QStringList &files)
    {
        tv_stdptr<IKDrawingDataMgr> pictures;
        if (!m_shapes || FAILED(m_tree->GetDrawingDataMgr(pictures.put())))
            return E_FAIL;
        QStringList photos;
        // Linked files and icons go to insertObject() without being read as pictures, so reading
        // them ahead would be wasted.
        const bool areEmbedded = !m_wish.object.isLinked && !m_wish.object.isIcon;
        std::copy_if(files.begin(), files.end(), std::back_inserter(photos), [=](const QString &file) { return areEmbedded && familyOfFile(file) == QLatin1String("image"); });
        const WithoutEvents quiet; // a step is open
        std::vector<drawing::PictureFile> read;
        drawing::readPictureFiles(photos, pictures->pictureStore(), &read);
        // Holds the pictures that were read together for as long as the loop below creates them
        // one by one from the same files.
        const drawing::ReadPictures known(photos, std::move(read));
        HRESULT result = E_FAIL;
        for (const QString &file : files) {
            // The length of the list, not the result, shows whether a file gave a shape: S_FALSE,
            // for media on a page that takes none, also adds nothing and brings no message.
            const int before = m_added.size();
            const HRESULT hr = insertFile(pictures.get(), zbase::tv_bstr(file), file);
            if (FAILED(hr) && m_wish.tellsUser)
                tellFailure(file);
            if (m_added.size() == before)
                continue;
            // All would lie in the same place.
            constexpr double Step = 500 * EmuPerTwip; // 500 twips
            // The shift grows with what the list held before this file. Starting from an empty
            // list, the first file stays, the second moves 500 twips, which are 25 points, to the
            // right and down, and the third 50. What filled a placeholder keeps the place of that
            // one.
            if (!m_added.last()->isPlaceholder())
                m_added.last()->setOffset(m_added.last()->offset() + QPointF(Step, Step) * before);
            result = S_OK;
        }
        return result;
    }
    HRESULT pasteTable(const objtable::CellBlock &cells, bool fillsPlaceholder = true)
    {
        AbstractShape *table = addTable(m_tree, cells, fillsPlaceholder);
        if (table)
            m_added.append(table);
        // The finished grid is compared with the cells that were wanted, as addTable() may hold
        // fewer. isCut covers cells that were dropped before they came here. The message names the
        // rows and columns that the table really has.
        if (const auto *grid = table ? dynamic_cast<const objtable::TableGraphic *>(table->getGraphicData()) : nullptr;
            grid && m_wish.tellsUser && (cells.isCut || cells.rows > grid->getRowCount() || cells.columns > grid->getColCount()))
            tellLater(QCoreApplication::translate("vyn_vynuil", "Only the first %1 rows and %2 columns were pasted: a table on a slide can't hold more.")
                          .arg(grid->getRowCount()).arg(grid->getColCount()));
        return table ? S_OK : E_FAIL;
    }
    HRESULT pasteText(const QMimeData *data, PasteMode mode)
    {
        AbstractShape *shape = nullptr;
        KTextStreamBase *text = addBox(&shape);
        if (!text)
            return E_FAIL;
        // There is no text around whose look it could take.
        const PasteMode look = mode == PasteMode::Usual && contentKindIsText(data) ? PasteMode::KeepsFormat : mode;
        const HRESULT hr = ::pasteText(data, text, {}, look);
        // fitBox() measures the box with its text and appends it to the list, so it has to follow
        // the text.
        if (SUCCEEDED(hr))
            fitBox(shape);
        return hr;
    }

    // Makes a shape of each piece of the markup, stacks them if there are several, and last lays
    // over the tables what stood inside their cells. Succeeds if at least one shape came of it.
    HRESULT pasteMarkup(const QMimeData *data, PasteMode mode)
    {
        const HtmlLook look = mode == PasteMode::KeepsFormat ? HtmlLook::Own : HtmlLook::OfTarget;
        // Texts of documents find none around whose look they could take.
        const HtmlLook textLook = hasRichText(data) ? HtmlLook::Own : look;
        const KImportHtml page = wholePageIn(data);
        const int before = m_added.size();
        // What stands between texts has its place there, also after Reset.
        const bool isAlone = page.pieces().size() == 1 && !(page.pieces().front().table && !page.pieces().front().table->caption.empty());
        // Tables are remembered with their pieces because the contents of their cells can be laid
        // over them only after arrangeHtmlShapes() has given them their final place.
        std::vector<std::pair<const HtmlPiece *, AbstractShape *>> tables;
        for (const HtmlPiece &piece : page.pieces()) {
            // A wish with words names a shape beside which the pictures shall stand. Texts and
            // tables of the markup are then passed over.
            if (m_wish.words && piece.kind != HtmlPiece::Picture)
                continue;
            if (piece.table && !piece.table->caption.empty())
                pasteParagraphs(piece.table->caption, look);
            if (piece.kind == HtmlPiece::Picture)
                pasteImage(page, piece, isAlone);
            else if (piece.kind == HtmlPiece::Text)
                pasteParagraphs(piece.paragraphs, textLook);
            else if (SUCCEEDED(pasteTable(seenCells(piece, look), isAlone)))
                tables.emplace_back(&piece, m_added.last());
        }
        // Beside words even a single picture is arranged. Otherwise one shape alone keeps the
        // place it got when it was inserted, and takeRoom(), which removes an empty placeholder,
        // isn't called for it.
        if (m_wish.words && m_added.size() > before)
            arrangeHtmlShapes(before, roomBeside(m_wish.words));
        else if (m_added.size() > before + 1)
            arrangeHtmlShapes(before, takeRoom());
        for (const auto &[piece, table] : tables) {
            placeOverCells(*piece, table, [&](const HtmlPiece &inner) {
                // The length of the list tells whether the inner piece gave a shape, since
                // pasteImage() returns nothing. Null is the answer when it didn't. Inner pieces
                // never fill a placeholder, as they belong over their cell.
                const int known = m_added.size();
                if (inner.kind == HtmlPiece::Table)
                    pasteTable(seenCells(inner, look), false);
                else
                    pasteImage(page, inner, false);
                return m_added.size() > known ? m_added.last() : nullptr;
            });
        }
        return m_added.size() > before ? S_OK : E_FAIL;
    }

private:
    // A picture has one of three sources: bytes that are at hand, an address on the web, or a file
    // that needs asking first. Without any of them nothing is inserted; with one of the last two a
    // waiting picture takes the place.
    void pasteImage(const KImportHtml &page, const HtmlPiece &piece, bool isAlone)
    {
        tv_stdptr<IKDrawingDataMgr> pictures;
        tv_stdptr<IKBlipAtom> picture;
        QSizeF size;
        const zbase::ByteSourcePtr bytes = page.importImage(piece, &size);
        const QString address = page.webAddress(piece), file = bytes ? QString() : page.fileToAskFor(piece, &size);
        if ((!bytes && address.isEmpty() && file.isEmpty()) || !m_shapes || FAILED(m_tree->GetDrawingDataMgr(pictures.put())))
            return;
        // What lies on the web, or among temporary files, comes when somebody agrees to it.
        if (!bytes && file.isEmpty())
            size = piece.size.isEmpty() ? KImgDownLoadMgr::sizeWhileUnknown() : piece.size;
        constexpr double SmallestBesideWords = 72; // points; authors' faces, signs and banners belong to their page, as do pixels that count readers
        // The size of a picture on the web that the markup doesn't state is only a stand-by value,
        // so it can't be held against the smallest size. Beside words such a picture is left out.
        const bool isUnknown = !bytes && file.isEmpty() && piece.size.isEmpty();
        if (m_wish.words && (isUnknown || std::min(size.width(), size.height()) < SmallestBesideWords))
            return;
        IKPictureStore *const store = pictures->pictureStore();
        drawing::LinkFolder &places = drawing::linkFolderOf(store);
        // Kept in a lambda so that a name is taken from the link folder only for a picture that
        // has to wait, not for one whose bytes are here.
        const auto waiting = [&] { return file.isEmpty() ? address : places.nameFor(file, places, guessedLink(file)); };
        // Creating and inserting run in this order within one condition, and the first failure
        // ends it. A picture that went into a placeholder ends here as well, before its size would
        // be overwritten.
        if (FAILED(bytes ? store->create(BlipUnknown, drawing::inKnownFormat(bytes), picture.put())
                         : KImgDownLoadMgr::createWaitingPicture(store, waiting(), size, picture.put()))
            || FAILED(insert(picture.get(), { -1, -1 }, isAlone)) || m_added.last()->isPlaceholder())
            return;
        const QSizeF whole = pageSizeOf(m_tree);
        // Too wide or too high is enough to shrink it, with its proportions kept: 1920 by 540
        // points on a page of 960 by 540 becomes 960 by 270.
        if (size.width() > whole.width() || size.height() > whole.height())
            size.scale(whole, Qt::KeepAspectRatio);
        m_added.last()->setExtents(size * EmuPerPoint);
    }
    /// Documents say black for what stands on paper, and dark pages white.
    void keepSeen(std::vector<HtmlParagraph> *paragraphs) const
    {
        for (HtmlParagraph &paragraph : *paragraphs) {
            for (HtmlRun &run : paragraph.runs) {
                // A run loses its colour when that couldn't be seen on this page. Highlighted runs
                // keep theirs, as they are read against the highlight and not against the page.
                if (run.font.color.isValid() && !run.font.highlight.isValid() && !isSeenOn(getSlideBase(m_tree), run.font.color))
                    run.font.color = QColor();
            }
        }
    }
    objtable::CellBlock seenCells(HtmlPiece piece, HtmlLook look) const
    {
        // The grid is copied because the piece shares it with the parsed page. keepSeen() changes
        // the paragraphs, and the cells' inner pieces are still read from the parsed page later.
        const auto table = std::make_shared<KHtmlTableGrid>(*piece.table);
        for (KHtmlTableCell &cell : table->cells) {
            // Only cells without a background or pattern of their own show the page behind their
            // words, so only these are compared with it.
            if (!cell.style.background.isValid() && !cell.style.pattern)
                keepSeen(&cell.paragraphs);
        }
        piece.table = table;
        // Own stays Own, but any other look becomes Emphasised for cells.
        return cellsOf(piece, look == HtmlLook::Own ? look : HtmlLook::Emphasised);
    }
    void pasteParagraphs(std::vector<HtmlParagraph> paragraphs, HtmlLook look)
    {
        AbstractShape *shape = nullptr;
        KTextStreamBase *text = addBox(&shape);
        if (!text)
            return;
        // Sizes matter only where the markup's own look is kept.
        if (look == HtmlLook::Own)
            normaliseHtmlFontSizes(&paragraphs);
        // Unseen colours are taken out before the text goes in. keepMarkedSeen() then goes over
        // the whole inserted text, and fitBox() comes last because it needs the finished text.
        keepSeen(&paragraphs);
        insertText(text, 0, paragraphs, look);
        keepMarkedSeen(text, { 0, text->GetLength() });
        fitBox(shape);
    }
    // pageRectOf() answers in points on the page; all reckoning with rooms here is in EMU.
    static QRectF placeOnPage(const AbstractShape *shape)
    {
        const QRectF points = pageRectOf(shape);
        return { points.topLeft() * EmuPerPoint, points.size() * EmuPerPoint };
    }
    /// The empty place for contents, which goes then; what is free below the title where there is none, or only a low one. EMU.
    QRectF takeRoom()
    {
        QRectF place, room({}, pageSizeOf(m_tree) * EmuPerPoint);
        // The place is measured before the placeholder is taken out of the tree. It goes even if
        // its place turns out too low to be used below.
        if (VynIndividualShape *empty = emptyPlaceholderFor(m_tree, PlaceholderObject)) {
            place = placeOnPage(empty);
            empty->getParent()->removeChild(empty);
        }
        const double middle = room.center().y();
        // Only a title that ends in the upper half pushes the room down. One in the middle or at
        // the foot, as on a title page, would leave next to nothing below it.
        for (const VynIndividualShape *title : titlesOf(m_tree->getSlide())) {
            if (placeOnPage(title).bottom() < middle)
                room.setTop(placeOnPage(title).bottom());
        }
        constexpr double LinePart = 0.25; // some layouts have a place for a line only
        // With a title ending at 120 of 540 points the room is 420 high, so a placeholder lower
        // than 105 is passed over for it. A null place, when there was no placeholder, has height
        // 0 and gives the room too.
        return place.height() < LinePart * room.height() ? room : place;
    }
    /// Words that leave too little give up a part of their place, but tables and diagrams keep their form.
    QRectF roomBeside(AbstractShape *words)
    {
        constexpr double Part = 1 / 3.;
        QRectF room = takeRoom(), place = placeOnPage(words);
        const double wanted = room.width() * Part;
        // A table's frame may still have its old height during the step, so the height is taken
        // from the laid out rows, which are in twips.
        if (auto *table = dynamic_cast<objtable::TableGraphic *>(words->getGraphicData())) {
            table->ensureLayout(); // its frame grows at the end of the step
            place.setHeight(table->rowPositions().back() * EmuPerTwip);
        }
        // In a room 900 points wide the pictures want 300. Words that end at 560 leave 340 on
        // their right, and the pictures get all of that. The left side is tried only if the right
        // one is too narrow.
        if (room.right() - place.right() >= wanted) {
            room.setLeft(std::max(room.left(), place.right()));
        } else if (place.left() - room.left() >= wanted) {
            room.setRight(std::min(room.right(), place.left()));
        } else if (room.intersects(place) && !words->getGraphicData() && !drawing::isDiagramPart(words)) {
            // Neither side is wide enough, so plain words give way: if they reach from 50 to 850
            // points in a room of 900, the pictures get 550 to 850 and the words keep 50 to 550.
            // The room is set first because it is reckoned from the old right edge of the words.
            room.setRight(place.right());
            room.setLeft(room.right() - wanted);
            place.setRight(room.left());
            // The text is fitted again afterwards, as it breaks into more lines in the narrower
            // box.
            setPageRect(words, { place.topLeft() / EmuPerPoint, place.size() / EmuPerPoint });
            fitText(words);
        }
        return freePartOf(room, words, place);
    }
    /// Above or below what people have there, as long as anything could be seen in it.
    QRectF freePartOf(QRectF room, const AbstractShape *words, const QRectF &placeOfWords) const
    {
        // What is left above or below a shape must be at least a sixth of the room. In a room 600
        // high, a shape from 400 to 500 cuts it down to the upper 400, while one from 50 to 560
        // leaves only 50 and 40, so the room stays and the pictures may overlap it.
        const double least = room.height() / 6;
        for (int i = 0; i < m_tree->childCount(); ++i) {
            AbstractShape *other = m_tree->childAt(i);
            // The place of the words is handed in by roomBeside(), since a table's own frame can
            // still be out of date.
            const QRectF place = other == words ? placeOfWords : placeOnPage(other);
            // What this paste added doesn't stand in its own way, nor do empty placeholders. The
            // room is drawn in by a hair so that a neighbour that only touches its edge doesn't
            // count.
            if (m_added.contains(other) || (other->isPlaceholder() && !hasContent(other)) || !place.intersects(room.adjusted(Hair, Hair, -Hair, -Hair)))
                continue;
            const double above = place.top() - room.top(), below = room.bottom() - place.bottom();
            if (std::max(above, below) >= least)
                above > below ? room.setBottom(place.top()) : room.setTop(place.bottom());
        }
        return room;
    }
    /// Until all fit below each other. Pictures give way first, but what they show must stay seen.
    void shrink(int first, const QSizeF &room)
    {
        constexpr double SmallPicture = 0.5, Least = 0.1;
        constexpr double Margins = 2 * 3.6 * EmuPerPoint; ///< above and below words, which stay
        double pictures = 0, texts = 0, others = 0;
        for (int i = first; i < m_added.size(); ++i) {
            // A text box is split: its margins count among the others, which can't shrink, and
            // only the rest counts as text.
            const double height = m_added[i]->extents().height();
            (m_added[i]->isPicture() ? pictures : m_added[i]->isTextBox() ? texts : others) += m_added[i]->isTextBox() ? height - Margins : height;
            others += m_added[i]->isTextBox() ? Margins : 0;
        }
        // Pictures shrink alone first, down to half, then pictures and texts together. With a room
        // of 500, pictures of 600, texts of 200 and others of 50, 250 is left for the pictures;
        // that would be 0.42, so small is 0.5. Then rest is 450 / 500 = 0.9: pictures take 270,
        // texts 180 and others 50, which is 500 again.
        const double small = pictures ? qBound(SmallPicture, (room.height() - others - texts) / pictures, 1.0) : 1;
        // The 1.0 keeps the division from a zero when there are neither pictures nor texts. Below
        // Least nothing shrinks further, so a very long page can still reach beyond its room.
        const double rest = qBound(Least, (room.height() - others) / std::max(1.0, small * pictures + texts), 1.0);
        for (int i = first; i < m_added.size(); ++i) {
            const QSizeF size = m_added[i]->extents();
            if (m_added[i]->isPicture()) {
                // The width of the room limits a picture too. Neither factor makes it larger, as
                // small and rest are at most 1.
                m_added[i]->setExtents(size * std::min(small * rest, room.width() / size.width()));
            } else if (m_added[i]->isTextBox() && rest < 1) {
                // The lower box needs smaller letters, which is what this kind of fitting gives.
                // It is set before the last fit() in arrangeHtmlShapes(), which fits the text to
                // the new height.
                m_added[i]->textFrame()->setAutoFit(drawing::TextAutoFit::ShrinkText);
                m_added[i]->setExtents({ size.width(), Margins + (size.height() - Margins) * rest });
            }
        }
    }
    /// Below each other in the middle of their room, as they stood in the markup.
    void arrangeHtmlShapes(int first, const QRectF &room)
    {
        double width = 0;
        // The widest shape sets the width of the column, but no more than the room has. All text
        // boxes take this width, so that they line up.
        for (int i = first; i < m_added.size(); ++i)
            width = std::max(width, std::min(room.width(), m_added[i]->extents().width()));
        // Heights of text boxes are right only after this has run for the current width, so it is
        // called again after each change of width and after shrink().
        const auto fit = [&] {
            for (int i = first; i < m_added.size(); ++i) {
                if (!m_added[i]->isTextBox())
                    continue;
                m_added[i]->setExtents({ width, m_added[i]->extents().height() });
                fitText(m_added[i]);
            }
        };
        const auto height = [&] {
            return std::accumulate(m_added.begin() + first, m_added.end(), 0.0, [](double sum, const AbstractShape *shape) { return sum + shape->extents().height(); });
        };
        fit();
        // Long texts need fewer lines in wider boxes.
        if (const double narrow = width, tall = height(); tall > room.height()) {
            width = room.width();
            fit();
            // The wider boxes stay only if they save at least a point in height. Otherwise the old
            // width comes back, and the texts are fitted again for it.
            if (height() > tall - EmuPerPoint) {
                width = narrow;
                fit();
            }
        }
        // Works on the heights that fit() has just measured. It changes the boxes, hence the
        // second fit() before the heights are added up for the middle.
        shrink(first, room.size());
        fit();
        // All shapes share one left edge, so narrower pictures stand at the left of the column. In
        // a room 900 wide that starts at 30, a column of 600 begins at 180. If the column is still
        // too high, the zero keeps its top at the top of the room.
        const double left = room.left() + std::max(0.0, (room.width() - width) / 2);
        double top = room.top() + std::max(0.0, (room.height() - height()) / 2);
        for (int i = first; i < m_added.size(); ++i) {
            m_added[i]->setOffset({ left, top });
            top += m_added[i]->extents().height();
        }
    }
    // Makes an empty box of a provisional size and returns its text, or null when box or text
    // can't be had. The box isn't in the list yet; fitBox() puts it there, so whoever fills it has
    // to call that afterwards.
    KTextStreamBase *addBox(AbstractShape **shape)
    {
        tv_stdptr<vynoldapi::Shape> box;
        constexpr float Height = 20;
        const auto width = float(pageSizeOf(m_tree).width() / 2);
        if (!m_shapes || FAILED(m_shapes->AddTextbox(oldapi::ZavTextOrientation(1), -1, -1, width, Height, box.put())))
            return nullptr;
        *shape = getCoreShapeOfApiShape(box.get());
        return *shape ? dynamic_cast<KTextStreamBase *>((*shape)->textFrame()->ensureTextStream()) : nullptr;
    }
    /// In the middle of the page, as nobody said where.
    void fitBox(AbstractShape *shape)
    {
        // Has to run before the centre is reckoned, since it can change the size of the box.
        if (drawing::AbstractTextframeVisual *visual = shape->textFrame()->textVisual())
            visual->autoFit(0);
        // A box larger than the page gives a negative rest and starts at the edge instead of
        // outside it.
        const QSizeF room = pageSizeOf(m_tree) * EmuPerPoint - shape->extents();
        shape->setOffset({ std::max(0.0, room.width() / 2), std::max(0.0, room.height() / 2) });
        m_added.append(shape);
    }
    /// What lay at the foot of a poster would lie below a slide, where nobody sees it; what filled a wide slide, beside an upright one.
    /// Answers how much smaller all became.
    double bringIntoPage(const QByteArray &copied, const ShapePointers &all)
    {
        ShapeList added;
        std::copy_if(all.begin(), all.end(), std::back_inserter(added), [](const AbstractShape *shape) { return !shape->isPlaceholder(); });
        const std::unique_ptr<opc::Package> package = opc::Package::fromBytes(copied);
        const opc::Relationship *main = package ? package->relationships({}).first("officeDocument") : nullptr;
        // Finds the slide size of the source in EMU, with cx written before cy. Without a match
        // nothing is known about the source, and the shapes stay as they came.
        static const QRegularExpression form(QStringLiteral("<p:sldSz\\b[^>]*\\bcx=\"(\\d+)\"[^>]*\\bcy=\"(\\d+)\""));
        const QRegularExpressionMatch size = form.match(main ? QString::fromUtf8(package->read(main->target)) : QString());
        const QRectF page({}, pageSizeOf(m_tree) * EmuPerPoint), source(0, 0, size.captured(1).toDouble(), size.captured(2).toDouble());
        // A difference of up to one point counts as the same size.
        const bool isOtherSize = size.hasMatch()
            && (std::abs(source.width() - page.width()) > EmuPerPoint || std::abs(source.height() - page.height()) > EmuPerPoint);
        if (!isOtherSize || added.isEmpty())
            return 1;
        const QRectF place = boundsOf(added);
        const bool isSeen = std::any_of(added.begin(), added.end(), [&page](const AbstractShape *shape) { return page.intersects(placeOf(shape)); });
        // Nothing is moved when all lies within the page, nor when at least one shape can be seen
        // and the whole already reached over the edge of its own slide.
        if (page.contains(place) || (isSeen && !source.contains(place))) // some like what hangs over an edge
            return 1;
        // One factor for both directions, and never above 1: shapes 1200 points wide on a page of
        // 960 by 540 give 0.8 if their height fits.
        const double room = std::min({ 1.0, page.width() / place.width(), page.height() / place.height() });
        // A centre beyond the right or lower edge is brought back to that edge. moveTo() still
        // counts it as on the page there, and so pulls the whole inside.
        const QPointF centre(std::min(place.center().x(), page.right()), std::min(place.center().y(), page.bottom()));
        // The two sizes differ only by the factor, so every shape shrinks alike. moveTo() follows,
        // as it measures the bounds anew.
        for (AbstractShape *shape : room < 1 ? added : ShapeList())
            KSlideScale(source.size(), source.size() * room, ScaleSlideMode::Fit).updateMasterShapeState(shape, true);
        moveTo(added, centre);
        return room;
    }
    /// They may come from the end of a long table, which reached below its slide. On another one they lie where a table would.
    void placeCells(AbstractShape *table)
    {
        const auto *own = dynamic_cast<const VynIndividualShape *>(table);
        const VynIndividualShape *followed = own && own->isPlaceholder() ? own->follow() : nullptr;
        const drawing::Transform2D *place = followed ? followed->transform2DFetcher() : nullptr;
        const QRectF page({}, pageSizeOf(m_tree) * EmuPerPoint), now = placeOf(table);
        // A table in a placeholder goes to the corner of the one it follows and keeps its size.
        // Any other is moved only if it doesn't lie wholly within the page.
        if (place)
            table->setOffset(place->offset());
        else if (!page.contains(now))
            moveTo({ table }, { std::min(now.center().x(), page.right()), std::min(now.center().y(), page.bottom()) });
    }
    /// Whoever copies all of a slide wants no second footer upon that of the page, whatever both say.
    void dropDoubles(const ShapePointers &added)
    {
        ShapeList doubles;
        for (VynIndividualShape *own : slidePlaceholders(m_tree->getSlide())) {
            // Only headers and footers that the page had before are compared; those that have just
            // come are passed over.
            if (!isHeaderFooterType(own->placeholderType()) || std::count(added.begin(), added.end(), own))
                continue;
            // A shape is a double if it has text and lies where the page's own one does. They are
            // gathered first and removed afterwards, so the lists aren't changed while they are
            // walked through.
            for (AbstractShape *shape : added) {
                if (shape->textFrame() && shape->textFrame()->hasText() && isSamePlace(placeOf(shape), placeOf(own)))
                    doubles.append(shape);
            }
        }
        // If everything that came is a double, all of it stays: somebody who copies just a footer
        // wants to see it pasted.
        for (AbstractShape *shape : size_t(doubles.size()) < added.size() ? doubles : ShapeList()) {
            m_added.removeOne(shape);
            m_tree->removeChild(shape);
        }
    }
    void animate(const QByteArray &copied, const ShapePointers &added, bool isSamePage, double scale)
    {
        const std::unique_ptr<opc::Package> package = opc::Package::fromBytes(copied);
        const opc::Relationship *main = package ? package->relationships({}).first("officeDocument") : nullptr;
        const opc::Relationship *page = main ? package->relationships(main->target).first("slide") : nullptr;
        // A plain search of the page's markup saves unpacking the whole copy when there are no
        // effects in it.
        if (!page || !package->read(page->target).contains("<p:timing"))
            return;
        const UnpackedCopy copy(copied);
        const VynShapeTree *tree = copy.slide() ? copy.slide()->getShapeTree() : nullptr;
        ShapeCopies pairs;
        // Shapes are paired by their order in the copy and in the import, and the shorter of both
        // ends it. Without a tree the loop doesn't start, and the empty list of pairs ends the
        // method.
        for (size_t i = 0; tree && i < added.size() && int(i) < tree->childCount(); ++i)
            noteCopies(tree->childAt(int(i)), added[i], &pairs);
        if (pairs.empty())
            return;
        // Ways are parts of their page, and the shapes stay as far from each other as they were.
        const QSizeF from = pageSizeOf(tree), to = pageSizeOf(m_tree);
        // From a page 720 points wide to one of 960, with a scale of 1, ways are multiplied by
        // 0.75: half of the old page was 360 points, and 0.375 of the new one is 360 again. Must
        // be done before animateCopies() takes the effects over.
        if (tv_stdptr<ITimingRoot> timing; from != to && SUCCEEDED(copy.slide()->getTimingRoot(timing.put())))
            timing->ScaleWays(scale * from.width() / to.width(), scale * from.height() / to.height());
        animateCopies(KEzuOperation(copy.slide()), pairs, m_tree->getSlide(), isSamePage);
        // The number is the index of the first new shape, counted from the end of the tree: with
        // 10 children of which 3 came, it is 7.
        if (isFromStrangers(nullptr, m_tree->getSlide()->getPresentation())) // these effects weren't there when the shapes came
            guestsArrived(m_tree->getSlide(), m_tree->childCount() - int(added.size()));
    }
    static bool contentKindIsText(const QMimeData *data) { return vynMimeData::readDataDescriptorFromMime(data) == vynMimeData::TextCopied; }
    /// Programs tell any low resolution for what they copy from the screen.
    QSizeF seenSize(const zpt::VariantImage &image) const
    {
        constexpr double ScreenDots = 96;
        // The negative size leaves it to InsertPicture(). That goes for drawings and for pictures
        // that state 96 dots per inch or more in both directions.
        if (!image.isRaster() || std::min(image.originalDpiX(), image.originalDpiY()) >= ScreenDots)
            return { -1, -1 };
        // 960 dots at 96 per inch are 10 inches, or 720 points. At a stated 72 per inch they would
        // have taken 960.
        return adjustShapeSizeToPage(QSizeF(image.orgWidth(), image.orgHeight()) * PointsPerInch / ScreenDots, pageSizeOf(m_tree));
    }
    // A placeholder is filled only if both the wish allows it and the picture came alone. Nothing
    // is appended when no shape comes back.
    HRESULT insert(IKBlipAtom *picture, const QSizeF &size = { -1, -1 }, bool isAlone = true)
    {
        const auto shapes = zbase::queryInterface<IVynShapesEx>(m_shapes.get());
        oldapi::ZavShape *object = nullptr;
        const HRESULT hr = shapes->InsertPicture(picture, { { -1, -1 }, size }, isAlone && m_wish.fillsPlaceholder, &object);
        // Takes over the reference that the call gave out and releases it on leaving.
        const auto holder = zbase::adoptPtr(object);
        if (AbstractShape *shape = SUCCEEDED(hr) ? getCoreShapeOfApiShape(object) : nullptr)
            m_added.append(shape);
        return hr;
    }

    /// Nothing plays on notes pages and handouts.
    bool takesMedia() const
    {
        // A tree without a slide counts as one of a slide.
        const int category = m_tree->getSlide() ? m_tree->getSlide()->getCategory() : CategorySlide;
        return category != CategoryNotesPage && category != CategoryNotesMaster && category != CategoryHandoutMaster;
    }
    /// S_FALSE: nothing for this page.
    HRESULT insertFile(IKDrawingDataMgr *pictures, const zbase::tv_bstr &name, const QString &file)
    {
        using namespace oldapi;
        constexpr int FromFile = 1;
        tv_stdptr<IKBlipAtom> picture;
        const ObjectWish &wish = m_wish.object;
        if (wish.isLinked || wish.isIcon)
            return insertObject(name, wish);
        const QString family = familyOfFile(file);
        const bool isMedium = family == QLatin1String("video") || family == QLatin1String("audio"); // that may be too long to read at once
        // Every file but a medium is tried as a picture first, whatever its name says. Only after
        // that does an image name mean failure, while other files become objects.
        if (!isMedium && SUCCEEDED(pictures->pictureStore()->createFromFile(FromFile, file, picture.put())))
            return insert(picture.get());
        if (family == QLatin1String("image"))
            return E_FAIL;
        if (!isMedium)
            return insertObject(name, { false, !isPaintedHere(file) });
        if (!takesMedia())
            return S_FALSE;
        tv_stdptr<vynoldapi::Shape> added;
        const HRESULT hr = m_shapes->AddMediaObject(name.get(), zavFalse, zavTrue, -1, -1, -1, -1, added.put());
        if (SUCCEEDED(hr))
            m_added.append(getCoreShapeOfApiShape(added.get()));
        return hr;
    }
    HRESULT insertObject(const zbase::tv_bstr &name, const ObjectWish &wish)
    {
        using namespace oldapi;
        tv_stdptr<vynoldapi::Shape> added;
        const HRESULT hr = m_shapes->AddOLEObject(-1, -1, -1, -1, nullptr, name.get(), wish.isIcon ? zavTrue : zavFalse,
            zbase::tv_bstr(wish.iconFile).get(), wish.iconIndex, zbase::tv_bstr(wish.iconLabel).get(), wish.isLinked ? zavTrue : zavFalse, added.put());
        if (SUCCEEDED(hr))
            m_added.append(getCoreShapeOfApiShape(added.get()));
        return hr;
    }
    /// Once the undo step is over: a message lets other events in.
    static void tellLater(const QString &message)
    {
        // The text is copied into the call, which runs when this paste and its Page are long over.
        QTimer::singleShot(0, qApp, [message] { KVApplication::getInstance()->showMessageBox(message, BoxWarning); });
    }
    static void tellFailure(const QString &file)
    {
        static const NamedText noPicture { "Unidentifiable picture format." },
            noMovie { "Qiv Presentation cannot insert movie from the selected file. Please check the path and file name and try again." },
            noSound { "Qiv Presentation cannot insert sound from the selected file. Please check the path and file name and try again." };
        const QString family = familyOfFile(file);
        const NamedText *text = family == QLatin1String("video") ? &noMovie
            : family == QLatin1String("audio")                   ? &noSound
            : family == QLatin1String("image")                   ? &noPicture
                                                                 : nullptr;
        // Pictures, films and sounds get their own message with the file on a line below it. For
        // other files the general sentence names the file itself.
        const QString message = text ? text->text() + QLatin1Char('\n') + file + zpt::missingReader(file)
                                     : withNames(QCoreApplication::translate("vyn_vynuil", "“%1” can't be read."), { file });
        tellLater(message);
    }

    VynShapeTree *const m_tree;
    // Held by reference like the list below, so both must outlive the Page. In paste() they belong
    // to the caller.
    const PasteWish &m_wish;
    ShapeList &m_added;
    tv_stdptr<vynoldapi::Shapes> m_shapes;
};

/// Data types that name one format.
constexpr struct {
    PasteDataType type;
    PasteFormatKind format;
} kTypes[] = {
    { PasteBitmap, PasteFormatKind::Bitmap },
    { PasteMetafile, PasteFormatKind::Metafile },
    { PasteWindowsMetafile, PasteFormatKind::WindowsMetafile },
    { PasteGif, PasteFormatKind::Gif },
    { PasteJpeg, PasteFormatKind::Jpeg },
    { PastePng, PasteFormatKind::Png },
    { PasteSvg, PasteFormatKind::Svg },
    { PasteImage, PasteFormatKind::Image },
};

}

HRESULT copyToClipboard(IKShapeRange *range)
{
    ShapeList shapes;
    if (FAILED(_gatherShapes(range, GatherAsSelected, shapes)))
        return E_FAIL;
    // An empty range has no first shape to ask for its document, so null is handed on with the
    // empty copy.
    return copyOut(shapes.isEmpty() ? nullptr : documentOf(shapes.first()), vynMimeData::copyOfShapes({ shapes.begin(), shapes.end() }));
}

// Chooses one way of pasting and gives back its result. With PasteDefault the format comes from
// choosePasteFormat(), and some formats fall back on a picture or text; a type that names a format
// gets that one or fails.
static HRESULT paste(const QMimeData *data, VynShapeTree *tree, const PasteWish &wish, ShapeList *added)
{
    using namespace vynMimeData;
    Page page(tree, wish, added);
    // Files and slides lie somewhere; all else has no place to lead to.
    if (wish.object.isLinked && wish.type != PasteFiles)
        return filesIn(data).isEmpty() ? page.pasteObject(data) : page.pasteFiles(filesIn(data));
    switch (wish.type) {
    case PasteDefault: {
        const KPasteSpecItem best = choosePasteFormat(data, SlideView, wish.mode);
        switch (best.format) {
        case PasteFormatKind::None: return E_FAIL;
        case PasteFormatKind::Shapes: {
            // When the data carries this program's own descriptor, a failure is final. Otherwise
            // the picture is tried, then the text.
            const HRESULT hr = page.pasteShapes(data);
            // Another program may mean other bytes by the same name.
            if (SUCCEEDED(hr) || !ownData(data, Descriptor).isEmpty())
                return hr;
            return data->hasImage() ? page.pastePicture(data, { PasteFormatKind::Image, {} }) : data->hasText() ? page.pasteText(data, wish.mode) : hr;
        }
        case PasteFormatKind::Files: return page.pasteFiles(filesIn(data));
        case PasteFormatKind::FormattedText:
        case PasteFormatKind::Text:
            return wish.tabsMakeTable && hasColumns(data->text()) ? page.pasteTable(splitTextIntoGrid(shownTextIn(data)))
                                                               : page.pasteText(data, wish.mode);
        case PasteFormatKind::Html: return page.pasteMarkup(data, wish.mode);
        case PasteFormatKind::Slides: return wish.object.isIcon ? page.pasteObject(data) : page.pastePicture(data, { PasteFormatKind::Image, {} });
        case PasteFormatKind::Object: {
            // Its document holds more than the picture that people see, such as the speaker's notes of a slide: others get that only if people ask for an object.
            const bool isPictureEnough = page.mayGoBack() && data->hasImage();
            // E_FAIL is no error here: it sends data whose picture is enough down the same path as
            // an object that couldn't be pasted, to the picture in the last line.
            const HRESULT hr = isPictureEnough ? E_FAIL : page.pasteObject(data);
            return SUCCEEDED(hr) || !data->hasImage() ? hr : page.pastePicture(data, { PasteFormatKind::Image, {} });
        }
        default: return isPicture(best.format) ? page.pastePicture(data, best) : E_FAIL;
        }
    }
    case PasteShapes: return page.pasteShapes(data);
    case PasteFiles: return page.pasteFiles(filesIn(data));
    case PasteObject:
    case PasteEmbedSource: return page.pasteObject(data);
    case PastePlainText: return data->hasText() ? page.pasteText(data, PasteMode::PlainText) : E_FAIL;
    case PasteHtml:
    case PasteRichText: return !htmlIn(data).isEmpty() ? page.pasteMarkup(data, PasteMode::KeepsFormat) : E_FAIL;
    default: break;
    }
    // Reached by types that the switch passed on. One that isn't in the table either ends in
    // E_INVALIDARG.
    for (const auto &[type, format] : kTypes) {
        if (type != wish.type)
            continue;
        for (const KPasteSpecItem &offered : enumClipboardPasteFormats(data)) {
            if (offered.format == format)
                return page.pastePicture(data, offered);
        }
        // Whoever offers one kind of pixels can give any.
        const bool isVector = format == PasteFormatKind::Metafile || format == PasteFormatKind::WindowsMetafile || format == PasteFormatKind::Svg;
        // Pixels that aren't offered in the wished format are taken as PNG instead, then as a
        // plain image. Drawings have no such replacement and fail.
        for (const KPasteSpecItem &offered : isVector ? std::vector<KPasteSpecItem>() : enumClipboardPasteFormats(data)) {
            if (offered.format == PasteFormatKind::Png)
                return page.pastePicture(data, offered);
        }
        return data->hasImage() && !isVector ? page.pastePicture(data, { PasteFormatKind::Image, {} }) : E_FAIL;
    }
    return E_INVALIDARG;
}

namespace {

/// One command may bring many pictures one by one. What they take together is told when it has ended, without those that it
/// took back.
class NewPictures : public QObject {
public:
    explicit NewPictures(KVPresentation *presentation)
        : QObject(&presentation->notices())
        , m_presentation(presentation)
    {
        // The timer fires once the running command has returned to the event loop. Both the
        // timer's context and the parent of this object are the presentation's notices, so if
        // these go first, neither is left behind.
        QTimer::singleShot(0, parent(), [this] {
            tell();
            delete this;
        });
    }
    static NewPictures *of(KVPresentation *presentation)
    {
        // The pointer becomes null when the object deletes itself, so the next command starts a
        // new count. Another presentation gets its own object, while the earlier one still tells
        // what it has counted.
        static QPointer<NewPictures> latest;
        if (!latest || latest->m_presentation != presentation)
            latest = new NewPictures(presentation);
        return latest;
    }
    void add(const IKBlipAtom *picture) { ++m_pictures[picture]; }

private:
    void tell()
    {
        const double good = m_presentation->coreDocument() ? dotsOnScreens(m_presentation->coreDocument()) : 0;
        // 2 << 20 are 2,097,152 bytes, counted over all pictures together.
        constexpr qint64 Large = 2 << 20;
        qint64 size = 0;
        std::vector<drawing::BlipAtomPtr> large;
        const auto pictureOf = [](const AbstractShape *shape) { return shape->isPicture() ? shape->picture().blip().blipAtom() : nullptr; };
        QHash<const IKBlipAtom *, int> shown;
        // Takes each large picture once. If it is shown three times but was added twice, one was
        // there before, and it takes no new room. Pictures that were taken back appear on no page
        // and so never get here.
        const auto count = [&](AbstractShape *shape) {
            IKBlipAtom *picture = pictureOf(shape);
            const int added = m_pictures.value(picture);
            // Copies of those that were there take no room.
            if (!added || shown.value(picture) > added || !_CanPicDecreResolution(shape, good))
                return;
            // With its entry gone, further shapes with the same picture find a count of 0 and
            // aren't added up again.
            m_pictures.remove(picture);
            large.emplace_back(picture);
            size += picture->source()->size();
        };
        if (m_presentation->coreDocument()) {
            // The first round counts how often each picture is shown in the whole document;
            // count() needs those numbers complete, so it can't run in the same round.
            visitAllShapes(m_presentation->coreDocument(), [&](AbstractShape *shape) { ++shown[pictureOf(shape)]; });
            visitAllShapes(m_presentation->coreDocument(), count);
        }
        if (size >= Large)
            m_presentation->notices().addLargePictures(QLocale().formattedDataSize(size, 0, QLocale::DataSizeTraditionalFormat), std::move(large));
    }

    KVPresentation *const m_presentation;
    QHash<const IKBlipAtom *, int> m_pictures; ///< how often each was added; only to be compared: they may be gone
};

}

// Does nothing when the user has turned this message off. Calls from one command are collected by
// NewPictures and told together.
void requestShapeCompression(const ShapeList &added)
{
    KVApplication *program = KVApplication::getInstance();
    auto *presentation = added.isEmpty() ? nullptr : dynamic_cast<KVPresentation *>(documentOf(added.first()));
    if (!presentation || !program || !program->settings()->number(Setting::IsShowPicCompressDlg))
        return;
    for (AbstractShape *shape : added) {
        const IKBlipAtom *picture = shape->isPicture() ? shape->picture().blip().blipAtom() : nullptr;
        if (picture && picture->source())
            NewPictures::of(presentation)->add(picture);
    }
}

HRESULT pasteOntoPage(const QMimeData *data, VynShapeTree *tree, const PasteWish &wish, ShapeList *added)
{
    if (!data || !tree || !added)
        return E_FAIL;
    const PasteLimit limit(data);
    const TxComingTogether words(data->text());
    // The list may already hold shapes from before. What follows concerns only those from this
    // index on, even after a failure that left some.
    const int first = added->size();
    const HRESULT hr = paste(data, tree, wish, added);
    const ShapePointers copies(added->begin() + first, added->end());
    handOnObjects(ownerOfCopy(data), copies, dynamic_cast<KVPresentation *>(documentOf(tree)));
    OpenedObjects::get().follow(vynMimeData::copiedObjects(data), copies);
    // What somebody puts on a master stays when another design comes.
    const int page = getSlideBase(tree)->getSlideLayer()->getLayerType();
    // On slides and notes pages this is false for all. Elsewhere it is false only for single
    // placeholders.
    for (int i = first; i < added->size(); ++i)
        added->at(i)->setUserDrawn(page != LayerType::Slide && page != LayerType::NotesPage && (!added->at(i)->isPlaceholder() || added->at(i)->isGroupShape()));
    if (SUCCEEDED(hr) && wish.tellsUser) {
        requestShapeCompression(*added);
        if (auto *presentation = dynamic_cast<KVPresentation *>(documentOf(tree)))
            KImgDownLoadMgr::noteWaitingPictures(presentation);
    }
    return hr;
}

namespace {

// Remembers where shapes already lie. The grid narrows the search down to those whose upper left
// corner is near, so that not every pair has to be compared.
class TakenPlaces {
public:
    void add(AbstractShape *shape)
    {
        // In page coordinates, because parts of groups are added too.
        const QRectF place = drawing::parentToPage(*shape).mapRect(placeOf(shape));
        m_corners.add({ place.topLeft(), place.topLeft() });
        m_places.push_back({ place, isSeen(shape) });
    }
    bool hold(AbstractShape *shape, const QPointF &movedBy) const
    {
        const QRectF place = placeOf(shape).translated(movedBy);
        const std::vector<int> near = m_corners.near({ place.topLeft() - QPointF(Hair, Hair), QSizeF(2 * Hair, 2 * Hair) });
        return std::any_of(near.begin(), near.end(), [&](int number) {
            const Taken &old = m_places[size_t(number)];
            // An empty placeholder doesn't hold a place against something that can be seen, but it
            // does against another empty one.
            return isSamePlace(place, old.place) && (old.isSeen || !isSeen(shape));
        });
    }

private:
    struct Taken {
        QRectF place;
        bool isSeen;
    };
    /// Cutting a placeholder's contents leaves an empty one, which hides nothing and isn't hidden when they come back.
    static bool isSeen(AbstractShape *shape) { return !shape->isPlaceholder() || hasContent(shape); }

    PlaceGrid m_corners { Hair };
    std::vector<Taken> m_places;
};

}

// Moves new shapes off the ones that they would cover exactly. Shapes that merely overlap others
// stay.
void offsetInsertedShapes(VynShapeTree *page, const ShapeList &added)
{
    constexpr double Step = 200 * EmuPerTwip; // 200 twips
    // The new ones are on the page already and would otherwise find themselves in their own place.
    const std::set<const AbstractShape *> fresh(added.begin(), added.end());
    TakenPlaces old;
    for (int i = 0; i < page->childCount(); ++i) {
        AbstractShape *shape = page->childAt(i);
        if (fresh.count(shape))
            continue;
        old.add(shape);
        if (shape->isGroupShape()) // each part can be copied alone
            visitShapes(static_cast<drawing::GroupShape *>(shape), [&old](AbstractShape *part) { old.add(part); });
    }
    // All together: what was arranged stays so.
    QPointF way;
    // Goes on by 10 points right and down until no shape lies on an old one. With copies at 0 and
    // 10 points already there, the next ends at 20. It comes to an end because the old places are
    // finite in number.
    while (std::any_of(added.begin(), added.end(), [&](AbstractShape *shape) { return old.hold(shape, way); }))
        way += QPointF(Step, Step);
    for (AbstractShape *shape : way.isNull() ? ShapeList() : added)
        shape->setOffset(shape->offset() + way);
}

// Moves the shapes as one, so their distances stay. A centre outside the page is taken as it is,
// without pulling anything in.
void moveTo(const ShapeList &shapes, const QPointF &centre)
{
    const QRectF bounds = boundsOf(shapes);
    QPointF way = centre - bounds.center();
    const QRectF page(QPointF(), shapes.isEmpty() ? QSizeF() : pageSizeOf(shapes.first()) * double(EmuPerPoint));
    if (page.contains(centre)) { // nothing that fits hangs over its edge
        const QRectF place = bounds.translated(way);
        // On a page 960 wide, a place from 900 to 1000 goes back by 40. One from 10 to 1010 is too
        // wide and goes back by only 10, to the left edge, instead of by 50. The next line does
        // the same for the height.
        way.rx() += std::max(0.0, -place.left()) - std::max(0.0, std::min(place.left(), place.right() - page.right()));
        way.ry() += std::max(0.0, -place.top()) - std::max(0.0, std::min(place.top(), place.bottom() - page.bottom()));
    }
    for (AbstractShape *shape : shapes)
        shape->setOffset(shape->offset() + way);
}

// True and false are the answers yes and no, and nothing at all means that the user cancelled the
// paste. Without tabs in columns, or without a shell to ask through, the answer is false and no
// question appears.
std::optional<bool> confirmPasteTabsAsTable(const QMimeData *data)
{
    const auto shell = KVApplication::getInstance()->shellService();
    if (!data->hasText() || !hasColumns(data->text()) || !shell)
        return false;
    const int answer = shell->MessageBoxA(wstr(NamedText("The contents you pasted contain tabs. Do you want to paste tabs as a table?").text()), wstr(NamedText("Paste Tips").text()), BoxYesNoCancel | BoxQuestion);
    return answer == AnswerCancel ? std::nullopt : std::optional<bool>(answer != AnswerNo);
}
