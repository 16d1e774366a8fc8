/*
 * Packs copied texts, shapes, cells and pages into clipboard data and reads such data back. Each
 * copyOf function asks for the right to copy, exports a package, has dataFor add the source and
 * the fonts, and ends in guarded, which wraps what must not leave its presentation. Texts, shapes
 * and cells also get plain text and markup for other programs; further formats are made when
 * somebody asks for them. On the way back contentsFor unwraps the data first, then the descriptor
 * names its kind and ownData fetches the bytes.
 */
#include "vyn/io/clipboard/clipboard_data.h"

#include "core/base/com_object.h"
#include "core/base/little_endian.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/layer/clipboard.h"
#include "core/layer/document_rights.h"
#include "core/paint/variant_image.h"
#include "core/text/font_table.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QtEndian>

#include <algorithm>
#include <set>

using namespace objtable;
using zbase::tv_stdptr;

namespace vynMimeData {

// Written by this program for itself: dataFor notes the first three, by which comesFrom,
// sourceOfLinks and comesFromPage recognise the origin; copyOfTexts notes the color.
static const char SourceName[] = "application/x-vyn-presentation", SourceFolder[] = "application/x-vyn-folder",
                  SourcePage[] = "application/x-vyn-page", UsualColor[] = "application/x-vyn-usual-color";

// ---- The descriptor: records of a tag, a length and that many bytes

constexpr quint16 GroupTag = 0xF000, ContentTag = 0xC000, PayloadSize = 4;

// The caller makes sure that two bytes are there; the offset may be odd.
static quint16 wordAt(const QByteArray &bytes, int offset)
{
    return qFromLittleEndian<quint16>(bytes.constData() + offset);
}

static QByteArray describe(ContentKind kind)
{
    QByteArray bytes;
    // Two records of eight bytes. The first carries 0 and ContentTag, the second 0 and the kind. A
    // reader steps over the first and finds the kind at byte 8 + 6 = 14.
    for (const quint16 word : { GroupTag, PayloadSize, quint16(0), ContentTag, ContentTag, PayloadSize, quint16(0), quint16(kind) })
        appendLittle(bytes, word);
    return bytes;
}

/// The name under which the data has a format; empty when it hasn't.
static QString offeredType(const QMimeData *data, const char *format)
{
    const QStringList types = data ? data->formats() : QStringList();
    // Systems may offer a format under a longer name than its own, so names are compared after
    // clipboardFormatName. The offered name is returned, since the data can be fetched by that one
    // alone.
    const auto type = std::find_if(types.begin(), types.end(), [&](const QString &offered) { return clipboardFormatName(offered) == QLatin1String(format); });
    return type == types.end() ? QString() : *type;
}

ContentKind readDataDescriptorFromMime(const QMimeData *data)
{
    const QByteArray bytes = ownData(data, Descriptor);
    for (int at = 0; at + 4 <= bytes.size();) {
        const int length = wordAt(bytes, at + 2);
        // A record without content, or one that claims more bytes than there are, ends the walk;
        // the kind is then told from the formats.
        if (!length || at + 4 + length > bytes.size())
            break;
        if (wordAt(bytes, at) == ContentTag && length == PayloadSize)
            return ContentKind(wordAt(bytes, at + 6));
        at += 4 + length;
    }
    // Other programs know the formats without the descriptor.
    constexpr struct {
        const char *format;
        ContentKind kind;
    } known[] = { { SlidesPackage, SlidesCopied }, { Drawings, ShapesCopied }, { Table, ShapesCopied }, { DraggedPicture, ShapesCopied },
        { Objects, ShapesCopied }, { TextPiece, TextCopied } };
    // The first row that is offered wins, so data with both slides and drawings counts as slides.
    const auto offered = std::find_if(std::begin(known), std::end(known), [&](const auto &row) { return !offeredType(data, row.format).isEmpty(); });
    return offered == std::end(known) ? NothingKnown : offered->kind;
}

// ---- The data

VynMimeData::VynMimeData(ContentKind kind, const char *format, const QByteArray &package)
    : copied(qstrcmp(format, Table) ? kind : CellsCopied, package) // others get the same of a table as of its cells
{
    setData(format, package);
    // Keeps the kind as it was passed: a table copied as a shape is described as ShapesCopied,
    // though copied.kind, which picks the formats for others, says CellsCopied.
    setData(Descriptor, describe(kind));
}

/// Designs and layouts are for this program alone; their kinds are no bits.
static bool offers(ContentKind kind, const ClipboardFormat &format)
{
    const bool takesLong = isPicture(format.format) && qstrcmp(format.mimeType, "image/png");
    // The comparison comes first, because only kinds below LayoutsCopied can be tested as bits.
    // Once the program is ending, PNG is the one picture format left, so that nobody waits for the
    // slower ones.
    return kind < LayoutsCopied && format.kinds & kind && !(takesLong && VynMimeData::isProgramEnding);
}

QStringList VynMimeData::formats() const
{
    // Lists what was stored with setData and then what could be made on request. Nothing is
    // rendered here.
    QStringList all = QMimeData::formats();
    for (const ClipboardFormat &format : clipboardFormats()) {
        // The toolkit would offer its own kind of picture in all formats that it can write, and some take minutes for a slide.
        if (offers(copied.kind, format) && format.make && !all.contains(QLatin1String(format.mimeType)))
            all.append(QLatin1String(format.mimeType));
    }
    return all;
}

QVariant VynMimeData::retrieveData(const QString &type, QVariant::Type wanted) const
{
    for (const ClipboardFormat &format : clipboardFormats()) {
        if (!offers(copied.kind, format) || type != QLatin1String(format.mimeType))
            continue;
        // Has to live until the format is made: the embedded fonts of the source are in use for
        // just that long.
        const TxEmbeddedFonts::Use brought(fonts);
        return format.make ? QVariant(format.make(copied)) : QVariant(copied.picture());
    }
    // Reached for formats that the table doesn't offer for this kind, such as the package and the
    // descriptor.
    return QMimeData::retrieveData(type, wanted);
}

std::shared_ptr<const TxEmbeddedFonts::OfDocument> fontsIn(const QMimeData *data)
{
    // The fonts hang on the object, not on a format, so they are found only while the data is
    // still the object that was copied here. Otherwise the caller gets none(), not null.
    const auto *own = dynamic_cast<const VynMimeData *>(data);
    return own && own->fonts ? own->fonts : TxEmbeddedFonts::none();
}

QByteArray ownData(const QMimeData *data, const char *format)
{
    const QString type = offeredType(data, format);
    return type.isEmpty() ? QByteArray() : data->data(type);
}

QByteArray copiedShapes(const QMimeData *data)
{
    QByteArray shapes;
    for (const char *format : { Drawings, Table, DraggedPicture, Objects }) {
        // The first format that has bytes is taken, the later ones are not even fetched.
        if (shapes.isEmpty())
            shapes = ownData(data, format);
    }
    return shapes;
}

bool comesFrom(const QMimeData *data, IPresentation *presentation)
{
    const auto *own = dynamic_cast<KPresentation *>(presentation);
    // Without the check for an empty identity, a presentation that has none would match all data
    // without a source, since ownData gives empty bytes for a missing format.
    return own && !own->identity().isEmpty() && ownData(data, SourceName) == own->identity().toUtf8();
}

QImage pictureIn(const QMimeData *data)
{
    if (!data->inherits("QInternalMimeData")) // the toolkit's, for other programs
        return qvariant_cast<QImage>(data->imageData());
    QStringList types = data->formats().filter(QRegularExpression(QStringLiteral("^image/")));
    // PNG is tried first and the rest keep their order. A format that can't be decoded is passed
    // over for the next one. Data must not be null here, unlike in most readers above.
    std::stable_partition(types.begin(), types.end(), [](const QString &type) { return type == QLatin1String("image/png"); });
    for (const QString &type : qAsConst(types)) {
        if (const QImage picture = zpt::VariantImage::fromRawData(data->data(type)).toImage(); !picture.isNull())
            return picture;
    }
    return {};
}

std::optional<int> usualColor(const QMimeData *data)
{
    const QByteArray said = ownData(data, UsualColor);
    return said.isEmpty() ? std::nullopt : std::optional<int>(said.toInt());
}

bool comesFromPage(const QMimeData *data, ISlideBase *page)
{
    // The number of the page is compared only within the same presentation, so equal numbers in
    // two presentations don't match.
    return page && comesFrom(data, page->getPresentation()) && ownData(data, SourcePage) == QByteArray::number(idOf(page));
}

WholeLinks::Source sourceOfLinks(const QMimeData *data, IPresentation *target)
{
    const auto *own = dynamic_cast<const VynMimeData *>(data);
    const QString folder = QString::fromUtf8(ownData(data, SourceFolder));
    const bool isSame = own && comesFrom(data, target);
    tv_stdptr<IKDrawingDataMgr> pictures;
    // The folder noted on copying is compared with where the presentation keeps its links now. A
    // copy from an unsaved presentation has no folder and so never counts as moved.
    const bool hasMoved = isSame && !folder.isEmpty() && SUCCEEDED(target->getDrawingDataManager(pictures.put()))
        && drawing::linkFolderOf(pictures->pictureStore()).path() != folder; // it was saved elsewhere since
    // Still the copied object, still the same presentation in the same place: its links hold as
    // they are, and the empty result says so.
    if (isSame && !hasMoved)
        return {};
    return { true, folder, own ? own->copied.links.known : drawing::KnownLinks(), !own, isSame, own ? own->file : QString() };
}

// ---- Copying

template <class Export> static QByteArray exported(Export &&write)
{
    // Any failure gives empty bytes. dataFor turns these into null, guarded lets null through, and
    // handOverClipboardData answers E_FAIL, so a failed export leaves the clipboard as it was.
    tv_stdptr<IStream> stream;
    return SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(write(stream.get())) ? readWholeStream(stream.get())
                                                                                               : QByteArray();
}

ShapePointers objectsIn(const ShapePointers &shapes)
{
    ShapePointers objects;
    const auto add = [&objects](drawing::AbstractShape *shape) {
        if (KVynOleCoreObject::isObject(shape) || chart::chartOf(shape))
            objects.push_back(shape);
    };
    for (drawing::AbstractShape *shape : shapes) {
        add(shape);
        // Goes into groups as well. copyOfPages relies on this: it passes the shape trees of its
        // pages, which are groups themselves.
        visitShapes(dynamic_cast<drawing::GroupShape *>(shape), add);
    }
    return objects;
}

CopiedObjects copiedObjects(const QMimeData *data)
{
    const auto *own = dynamic_cast<const VynMimeData *>(data);
    return own ? own->objects : CopiedObjects();
}

/// Empty without one.
static QString fileOf(ISlideBase *page)
{
    zbase::tv_bstr folder, name;
    IKDocument *document = documentOf(page->getSlideLayer());
    // A document that was never saved has no folder and so no file; the callers take the empty
    // text for that.
    const bool hasFile = document && SUCCEEDED(document->GetPath(folder.put())) && SUCCEEDED(document->GetName(name.put())) && !folder.empty();
    return hasFile ? bstrToQString(folder.get()) + QLatin1Char('/') + bstrToQString(name.get()) : QString();
}

static QString folderOf(ISlideBase *page)
{
    const QString file = fileOf(page);
    // Without a file no slash is found, and left(-1) returns the whole text, which is empty then.
    return file.left(file.lastIndexOf(QLatin1Char('/')));
}

/// page: from which it comes.
static std::unique_ptr<QMimeData> dataFor(ContentKind kind, const char *format, const QByteArray &package, ISlideBase *page, const ShapePointers &shapes = {})
{
    if (package.isEmpty())
        return nullptr;
    auto data = std::make_unique<VynMimeData>(kind, format, package);
    data->objects.shapes = objectsIn(shapes);
    // Without a page nothing is noted of the source, so comesFrom won't recognise the data later.
    if (const auto *presentation = page ? dynamic_cast<KPresentation *>(page->getPresentation()) : nullptr) {
        tv_stdptr<IKFontTable> table;
        page->getPresentation()->getFontTable(table.put());
        data->fonts = KFontTable::broughtTo(table.get());
        tv_stdptr<IKDrawingDataMgr> pictures;
        if (SUCCEEDED(page->getPresentation()->getDrawingDataManager(pictures.put())))
            data->copied.links.known = drawing::linkFolderOf(pictures->pictureStore()).known();
        data->setData(SourceName, presentation->identity().toUtf8());
        data->file = fileOf(page);
        // The folder is kept twice: in the links for formats made later, and as a format of its
        // own, which sourceOfLinks reads.
        data->copied.links.folder = folderOf(page);
        data->setData(SourceFolder, data->copied.links.folder.toUtf8());
        data->setData(SourcePage, QByteArray::number(idOf(page)));
    }
    return data;
}

static bool isCopyPermitted(const AbstractModel *part)
{
    // Either right lets a copy begin. Which of them it was matters in guarded, where the lesser
    // one gets the contents wrapped.
    return mayDo(documentOf(part), RightCopy) || mayDo(documentOf(part), RightCopyInside);
}

namespace {

/// What may only come back into its own presentation. All others see is that there is something.
class WithheldMimeData : public QMimeData {
public:
    explicit WithheldMimeData(std::unique_ptr<QMimeData> contents)
        : contents(std::move(contents))
    {
        // The one format that is offered; the real contents are reached through contentsFor and
        // are freed together with this object.
        setData("Talvane Document Security Describe", "1");
    }
    const std::unique_ptr<QMimeData> contents;
};

}

static std::unique_ptr<QMimeData> guarded(std::unique_ptr<QMimeData> data, const AbstractModel *part)
{
    return !data || mayDo(documentOf(part), RightCopy) ? std::move(data) : std::make_unique<WithheldMimeData>(std::move(data));
}

const QMimeData *contentsFor(IPresentation *reader, const QMimeData *data)
{
    const auto *withheld = dynamic_cast<const WithheldMimeData *>(data);
    if (!withheld)
        return data;
    // Unwrapped for the presentation that it was copied from; all others get null, so callers must
    // expect null even while the clipboard holds something.
    return comesFrom(withheld->contents.get(), reader) ? withheld->contents.get() : nullptr;
}

/// Points stand behind tabs below their titles and those above them: so they find their levels again on the way back.
static QString plainOutlineOf(const std::vector<TxPart> &parts)
{
    const auto isTitle = [](const TxPart &part) {
        const VynIndividualShape *place = asPlaceholder(part.text->GetTextFrame()->hostShape());
        return place && isTitleType(place->placeholderType());
    };
    const bool hasTitle = std::any_of(parts.begin(), parts.end(), isTitle);
    struct Line {
        QString words;
        int depth;
        bool isWhole; ///< what a copy begins with may be the end of one
    };
    std::vector<Line> lines;
    // Starts at the deepest level and falls to the least depth among the lines, which then gets no
    // tab. Points of the levels 2 and 3 copied without a title come out with none and one; below a
    // title, which has depth 0, a point of level 0 gets one.
    int top = TxMaxLevel;
    for (const TxPart &part : parts) {
        auto *text = dynamic_cast<KTextStreamBase *>(part.text);
        TxBeanGCPRange line;
        for (int at = part.range.start; at < part.range.end(); at = line.end()) {
            tv_stdptr<KTextParaBase> format;
            int level = 0;
            if (FAILED(text->GetCurTextPara(text->LocateParaGCP(at), format.put(), &line)))
                break;
            format->GetOutline(&level);
            // A paragraph may reach beyond the copied range, so the line is cut there, while the
            // loop goes on from the paragraph's real end.
            const int end = std::min(line.end(), part.range.end());
            lines.push_back({ positionedTextOf(text, { at, end - at }), isTitle(part) ? 0 : level + hasTitle, at == line.start });
            top = std::min(top, lines.back().depth);
        }
        // Of several texts copyOfTexts leaves out the closing mark, so the break between them is
        // put in here; behind the last one there is none.
        if (!lines.empty() && &part != &parts.back())
            lines.back().words += QLatin1Char('\n');
    }
    QString all;
    for (const Line &line : lines)
        all += QString(line.isWhole ? line.depth - top : 0, QLatin1Char('\t')) + line.words;
    return all;
}

std::unique_ptr<QMimeData> copyOfTexts(const std::vector<TxPart> &asked)
{
    std::vector<TxPart> parts;
    QString html;
    for (const auto &[text, range] : asked) {
        // Between texts there is a mark already.
        const int length = asked.size() == 1 ? range.length : std::min(range.length, text->GetLength() - 1 - range.start);
        auto *own = dynamic_cast<KTextStreamBase *>(text);
        // A text that holds nothing but its closing mark has a length of 0 here and is left out,
        // also from the markup.
        if (!own || length < 1)
            continue;
        parts.push_back({ text, own->integralRange({ range.start, length }) });
        html += htmlParagraphsOf(own, parts.back().range);
    }
    if (parts.empty() || !isCopyPermitted(parts.front().text->GetTextFrame()))
        return nullptr;
    auto data = dataFor(TextCopied, TextPiece, exported([&](IStream *out) { return exportText(out, parts); }), getSlideBase(parts.front().text->GetTextFrame()));
    if (data) {
        data->setText(plainOutlineOf(parts));
        data->setHtml(htmlPage(html));
        // Said for a single text only, as several may differ; usualColor() then finds nothing and
        // returns no value.
        if (parts.size() == 1)
            data->setData(UsualColor, QByteArray::number(usualColorIn(dynamic_cast<KTextStreamBase *>(parts.front().text), parts.front().range)));
    }
    return guarded(std::move(data), parts.front().text->GetTextFrame());
}

static const TableGraphic *tableOf(const drawing::AbstractShape *shape)
{
    return dynamic_cast<const TableGraphic *>(const_cast<drawing::AbstractShape *>(shape)->getGraphicData());
}

static QByteArray packageOf(const ShapePointers &shapes)
{
    return exported([&](IStream *out) { return exportShapes(out, shapes); });
}

/// Other programs take these where they can't take shapes.
struct Words {
    QStringList plain;
    QString markup;
    bool areAll = true; ///< no picture or chart says something, too
};

/// Of all that is in groups, too.
static void addTexts(const drawing::AbstractShape *shape, Words *words, int depth = 0)
{
    constexpr int Deepest = 50;
    if (depth && shape->isHidden())
        return; // nobody chose it
    if (const auto *group = dynamic_cast<const drawing::GroupShape *>(shape)) {
        // Groups nested deeper than the limit add no text, which bounds the recursion.
        for (int i = 0; depth < Deepest && i < group->childCount(); ++i)
            addTexts(group->childAt(i), words, depth + 1);
        return;
    }
    if (const TableGraphic *table = tableOf(shape)) {
        words->plain.append(plainTextOf(table, table->wholeRange()));
        words->markup += htmlOf(table, table->wholeRange());
        return;
    }
    // A single picture or chart is enough to clear it, and copyOfShapes then leaves the markup
    // away. Tables have returned before and don't count against it.
    words->areAll &= !shape->isPicture() && !shape->hasChart();
    const drawing::AbstractTextFrame *frame = shape->textFrame();
    auto *text = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    if (!text)
        return;
    words->plain.append(positionedTextOf(text, { 0, text->GetLength() - 1 }));
    words->markup += htmlParagraphsOf(text, { 0, text->GetLength() - 1 });
}

static void collect(const drawing::GroupShape *group, const std::set<drawing::AbstractShape *> &wanted, ShapePointers *found)
{
    for (int i = 0; i < group->childCount() && found->size() < wanted.size(); ++i) {
        drawing::AbstractShape *shape = group->childAt(i);
        // A wanted group is taken as a whole and not searched further. The size check in the loop
        // ends the walk as soon as all are found.
        if (wanted.count(shape))
            found->push_back(shape);
        else if (const auto *inner = dynamic_cast<const drawing::GroupShape *>(shape))
            collect(inner, wanted, found);
    }
}

/// People select in any order, but copies must cover each other as their originals do.
static ShapePointers inOrder(const ShapePointers &shapes)
{
    ISlideBase *page = getSlideBase(shapes.front());
    const std::set<drawing::AbstractShape *> wanted(shapes.begin(), shapes.end());
    ShapePointers found;
    if (const VynShapeTree *tree = page ? page->getShapeTree() : nullptr)
        collect(tree, wanted, &found);
    // When some weren't met in the tree, as without a page or with a shape given twice, the order
    // of the caller stays: for a, a, b just two of three are found. A copy in another order is
    // better than one that lacks shapes.
    return found.size() == shapes.size() ? found : shapes;
}

/// What kinds of shapes these are, for programs that only want to know that.
static QByteArray shapesTag(const ShapePointers &shapes)
{
    QStringList kinds, objects;
    const auto add = [&kinds](const QString &kind) {
        if (!kind.isEmpty() && !kinds.contains(kind))
            kinds.append(kind);
    };
    for (const drawing::AbstractShape *shape : shapes) {
        // One entry for each object, but one for all shapes of a kind.
        if (shape->isOleObjectShape()) {
            const QString name = KVynOleCoreObject(const_cast<drawing::AbstractShape *>(shape)).progId();
            objects.append(name.isEmpty() ? QStringLiteral("object") : name);
        }
        if (shape->hasMedia()) {
            // Appended past add(), so two shapes with media give Object twice, and their other
            // kinds are skipped.
            kinds.append(QStringLiteral("Object"));
            continue;
        }
        add(shape->getInnerEnglishName());
        add(shape->hasTable() ? QStringLiteral("Table") : QString());
        add(shape->hasChart() ? QStringLiteral("Chart") : QString());
        add(shape->hasPictureProp() ? QStringLiteral("Picture") : QString());
    }
    const QJsonObject tag { { "objectsTag", objects.join(QLatin1Char(';')) }, { "shapesTag", kinds.join(QLatin1Char(';')) } };
    return QJsonDocument(tag).toJson(QJsonDocument::Compact);
}

std::unique_ptr<QMimeData> copyOfShapes(const ShapePointers &selected)
{
    if (selected.empty() || !isCopyPermitted(selected.front()))
        return nullptr;
    // Comes after the check for an empty selection, since inOrder looks at the first shape.
    const ShapePointers shapes = inOrder(selected);
    const TableGraphic *table = shapes.size() == 1 ? tableOf(shapes.front()) : nullptr;
    const auto areAll = [&](auto &&is) { return std::all_of(shapes.begin(), shapes.end(), is); };
    const bool areObjects = areAll([](const drawing::AbstractShape *shape) { return shape->isOleObjectShape(); });
    auto data = dataFor(ShapesCopied, areObjects ? Objects : table ? Table : Drawings, packageOf(shapes), getSlideBase(shapes.front()), shapes);
    if (data)
        data->setData("Talvane Shapes Tag", shapesTag(shapes));
    if (data && areAll([](const drawing::AbstractShape *shape) { return shape->isPicture(); }))
        data->setData(PicturesAlone, {});
    Words words;
    // Goes through the ordered shapes, so the texts follow the order on the page and not that of
    // the selection.
    for (const drawing::AbstractShape *shape : shapes)
        addTexts(shape, &words);
    if (data && !words.plain.isEmpty())
        data->setText(words.plain.join(QLatin1Char('\n')));
    // Mails prefer it to the picture of all.
    if (data && !words.plain.isEmpty() && words.areAll)
        data->setHtml(htmlPage(words.markup));
    return guarded(std::move(data), selected.front());
}

/// The whole table went out; the rest of it is cut off where nobody sees it.
static QByteArray onlyCells(const QByteArray &package, const KObjTableCellRange &cells)
{
    // Works on an unpacked copy, so the table in the document stays whole. The frame belongs to
    // this copy, which therefore has to live until the frame is packed again.
    const UnpackedCopy copy(package);
    drawing::AbstractShape *frame = copy.slide() ? copy.slide()->getShapeTree()->childAt(0) : nullptr;
    auto *table = const_cast<TableGraphic *>(frame ? tableOf(frame) : nullptr);
    if (!table)
        return {};
    // A bit beside the cells that they are copies of.
    constexpr double Step = 200 * EmuPerTwip;
    // Must be read before keepOnly, while the borders still tell where the first wanted cell was.
    // The size below is read afterwards, when the last borders enclose what is left.
    const QPointF place(table->columnBorders()[size_t(cells.firstCol)] + Step, table->rowBorders()[size_t(cells.firstRow)] + Step);
    keepOnly(table, cells);
    frame->setOffset(frame->offset() + place);
    frame->setExtents(QSizeF(table->columnBorders().back(), table->rowBorders().back()));
    return packageOf({ frame });
}

std::unique_ptr<QMimeData> copyOfCells(const TableGraphic *table, const KObjTableCellRange &wanted)
{
    if (!isCopyPermitted(table->frame()))
        return nullptr;
    const KObjTableCellRange cells = table->expanded(wanted);
    const QByteArray package = packageOf({ table->frame() });
    // If the wanted cells make up the whole table, its package is used as it is, without unpacking
    // it again.
    auto data = dataFor(CellsCopied, Table, cells == table->wholeRange() ? package : onlyCells(package, cells),
        getSlideBase(table->frame()));
    if (data) {
        data->setText(plainTextOf(table, cells));
        data->setHtml(htmlPage(htmlOf(table, cells)));
    }
    return guarded(std::move(data), table->frame());
}

/// Among masters a layout stands for its own, which brings it along.
static PageList ofOneKind(const PageList &pages)
{
    const auto isLayout = [](ISlideBase *page) { return page->getCategory() == CategoryLayout; };
    if (std::all_of(pages.begin(), pages.end(), isLayout))
        return pages;
    PageList result;
    for (ISlideBase *page : pages) {
        // Replaces a layout by its master and drops repetitions, keeping the place of the first.
        // Two layouts of one master and a second master give both masters, once each.
        ISlideBase *whole = isLayout(page) ? page->getFollowedSlide() : page;
        if (std::find(result.begin(), result.end(), whole) == result.end())
            result.push_back(whole);
    }
    return result;
}

std::unique_ptr<QMimeData> copyOfPages(const PageList &selected)
{
    const PageList pages = ofOneKind(selected);
    if (pages.empty() || !isCopyPermitted(pages.front()->getSlideLayer()))
        return nullptr;
    // The first page can speak for all, because ofOneKind has left either layouts alone or none of
    // them.
    const int category = pages.front()->getCategory();
    const ContentKind kind = category == CategoryLayout ? LayoutsCopied : category == CategorySlide ? SlidesCopied : MastersCopied;
    IPresentation *presentation = pages.front()->getPresentation();
    ShapePointers trees;
    for (ISlideBase *page : pages)
        trees.push_back(page->getShapeTree());
    auto data = dataFor(kind, SlidesPackage, exported([&](IStream *out) { return exportPages(out, presentation, pages); }), pages.front(), trees);
    zbase::tv_bstr name;
    const QString folder = folderOf(pages.front());
    // The link is for a single slide in a saved file. A folder that isn't empty also proves that
    // there is a document, since fileOf finds none without it, so GetName can be called on it.
    if (data && kind == SlidesCopied && pages.size() == 1 && !folder.isEmpty()
        && SUCCEEDED(documentOf(pages.front()->getSlideLayer())->GetName(name.put()))) {
        const QString file = QDir(folder).filePath(bstrToQString(name.get()));
        const QString number = QString::number(numberOf(static_cast<ISlide *>(pages.front())));
        data->setData(SlideLink, linkSource(file, number));
        // File and slide are joined by an exclamation mark: the third slide ends in !3.
        data->setData(SlideLinkDescriptor, objectDescriptor(file + QLatin1Char('!') + number));
    }
    return guarded(std::move(data), pages.front()->getSlideLayer());
}

const QMimeData *getClipboardMimeData(IPresentation *reader)
{
    return contentsFor(reader, zav_io::ClipboardManager::Instance()->getClipboard()->getData());
}

HRESULT handOverClipboardData(std::unique_ptr<QMimeData> data)
{
    if (!data)
        return E_FAIL;
    // Ownership ends here: after release() nothing in this function frees the data, so the
    // clipboard has to.
    zav_io::ClipboardManager::Instance()->getClipboard()->setData(data.release());
    return S_OK;
}

}
