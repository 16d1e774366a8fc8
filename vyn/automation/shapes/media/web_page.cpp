/*
 * Puts web pages on slides as linked media and gives each one a small store that lives with its
 * shape. The store is one JSON object in a tag; the workbook of a page that has one is a base64
 * string inside it, so writing cells ends as writing that single property. Reads parse the tag
 * anew, while writes pass through change(), which checks rights and folds successive writes into
 * one undo step. m_serial ties the calls together: it stays 0 until a write succeeds, and until
 * then a snapshot is ignored.
 */
#include "vyn/automation/shapes/media/web_page.h"

#include "core/api/enums.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/chart/workbook.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/layer/document_rights.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QElapsedTimer>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>

HRESULT insertWebPage(KVPresentation *presentation, ISlideBase *page, const QUrl &address, const QImage &picture, vynoldapi::Shape **out)
{
    constexpr double Share = 0.8;
    VynShapeTree *tree = page->getShapeTree();
    const bool isNotesPage = bool(zbase::queryInterface<INotesPage>(page));
    const QSizeF slide = (isNotesPage ? getNotesPageSize(page->getPresentation()) : getSlideSizeF(page->getPresentation())) / TwipsPerPoint;
    // Only the ratio of the picture counts, not its pixels. On a slide of 960 by 540 points the
    // box is 768 by 432: a 16:9 picture fills it at offset 96, 54, a square one becomes 432 by
    // 432.
    const QSizeF size = QSizeF(picture.isNull() ? QSize(16, 9) : picture.size()).scaled(slide * Share, Qt::KeepAspectRatio);
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    HRESULT result = createShapes(presentation, tree, shapes.put());
    if (SUCCEEDED(result))
        result = shapes->AddMediaObject(zbase::tv_bstr(linkToWebPage(address)).get(), oldapi::zavTrue, oldapi::zavFalse,
            float(slide.width() - size.width()) / 2, float(slide.height() - size.height()) / 2, float(size.width()), float(size.height()), out);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> atom;
    // The picture is an extra: when it can't be stored, the shape stays and result still tells
    // success. *out is only read after AddMediaObject succeeded.
    if (SUCCEEDED(result) && !picture.isNull() && SUCCEEDED(tree->GetDrawingDataMgr(data.put()))
        && SUCCEEDED(data->pictureStore()->createFromImage(BlipPng, picture, atom.put())))
        getCoreShapeOfApiShape(*out)->setPicture(drawing::pictureFill(data.get(), atom.get()));
    return result;
}

using drawing::AbstractShape;

bool isWebPage(const AbstractShape *shape) { return shape->hasMedia() && !webPageOf(shape->media()).isEmpty(); }

// ---- What pages keep ----

static const QString kProperties = QStringLiteral("WEBEXTENSION"), kWorkbook = QStringLiteral("workbook"), kSourceName = QStringLiteral("dataSource");

// A null shape, absent tags and text that is no JSON object all give an empty object, so callers
// look up names without checking first.
static QJsonObject propertiesOf(AbstractShape *shape)
{
    zbase::tv_stdptr<IKTags> tags;
    const bool hasTags = shape && SUCCEEDED(shape->GetTags(tags.put(), false)) && tags;
    return hasTags ? QJsonDocument::fromJson(tags->value(kProperties).toUtf8()).object() : QJsonObject();
}

static chart::Workbook workbookIn(const QJsonObject &properties)
{
    chart::Workbook book;
    // A failed read may leave book half filled, so a new one is returned instead.
    return book.read(QByteArray::fromBase64(properties.value(kWorkbook).toString().toLatin1())) ? book : chart::Workbook();
}

static QUrl serverOf(const AbstractShape *page)
{
    return webPageOf(page->media()).adjusted(QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

/// The properties of the page whose workbook a name means: this one's, unless another one has that name. Pages of other servers, which
/// may have come with a stranger's slide, would send home what they read.
static QJsonObject sourceNamed(const QString &name, AbstractShape *asking)
{
    ISlideBase *shown = getSlideBase(asking);
    // The loop ends at the first null slide. That is at once when there is no name or the asking
    // shape is on no slide, otherwise it relies on item() giving null after the last one.
    for (int i = 0; ISlide *slide = shown && !name.isEmpty() ? shown->getPresentation()->slides()->item(i) : nullptr; ++i) {
        for (AbstractShape *page : collectSlideShapes(slide, isWebPage)) {
            const QJsonObject properties = propertiesOf(page);
            if (properties.value(kSourceName) == name && serverOf(page) == serverOf(asking))
                return properties;
        }
    }
    // A name that no page has falls back to the asker, so "=B2" and sheet names of its own
    // workbook end here.
    return propertiesOf(asking);
}

static QJsonValue valueOf(const chart::Cell &cell)
{
    return cell.kind == chart::Cell::Number ? QJsonValue(cell.number) : cell.kind == chart::Cell::Text ? QJsonValue(cell.text) : QJsonValue();
}

static QJsonValue cellsOf(const chart::Workbook &book, const chart::Range &range)
{
    // A single cell comes back bare, a larger range as a list of rows, even if only one cell of it
    // is in use.
    if (range.count() == 1)
        return valueOf(book.cell(range.sheet, range.top, range.left));
    constexpr qint64 Most = 1 << 18; // one cell in the last corner would ask for all of them
    // Cut to the used part before counting: "=A1:XFD2" names 32768 cells, but in a sheet with two
    // columns only four are read. What still exceeds 262144 cells is refused as a whole.
    const int bottom = std::min(range.bottom, book.rowCount(range.sheet) - 1), right = std::min(range.right, book.columnCount(range.sheet) - 1);
    if (qint64(bottom - range.top + 1) * (right - range.left + 1) > Most)
        return QJsonValue::Undefined;
    QJsonArray rows;
    for (int row = range.top; row <= bottom; ++row) {
        QJsonArray cells;
        for (int column = range.left; column <= right; ++column)
            cells.append(valueOf(book.cell(range.sheet, row, column)));
        rows.append(cells);
    }
    return rows;
}

static bool setCell(chart::Workbook *book, const chart::Range &range, int row, int column, const QJsonValue &value)
{
    // Values other than strings give an empty text here, so they can't be taken for a formula.
    // Only a refused formula makes this return false; null, undefined, lists and objects clear the
    // cell.
    const QString text = value.toString();
    if (text.startsWith(QLatin1Char('=')))
        return book->setFormula(range.sheet, row, column, text.mid(1));
    if (value.isDouble() || value.isBool())
        book->set(range.sheet, row, column, value.toVariant().toDouble());
    else if (value.isString())
        book->set(range.sheet, row, column, text);
    else
        book->clear(range.sheet, row, column);
    return true;
}

/// One value, or rows of them, from the first cell on as far as the range goes.
static bool setCells(chart::Workbook *book, const chart::Range &range, const QJsonValue &values)
{
    // calculate() gets the state before the change. A return of false can leave the book half
    // written, which is why SetProperty passes a local copy and drops it then.
    const chart::Workbook before = *book;
    QElapsedTimer time;
    time.start();
    // Everything is brought into rows of cells: 3 becomes [[3]]. An element that is no list counts
    // as an empty row. Surplus values are ignored, and cells without a value stay as they were.
    const QJsonArray rows = values.isArray() ? values.toArray() : QJsonArray { QJsonArray { values } };
    for (int row = 0; row < std::min(rows.size(), range.rows()); ++row) {
        const QJsonArray cells = rows[row].toArray();
        for (int column = 0; column < std::min(cells.size(), range.columns()); ++column) {
            if (time.elapsed() > chart::Workbook::Patience || !setCell(book, range, range.top + row, range.left + column, cells[column]))
                return false;
        }
    }
    book->calculate(before);
    return true;
}

KVynWebExtension::KVynWebExtension(AbstractShape *shape)
    : m_shape(shape)
{
}

HRESULT KVynWebExtension::change(const std::function<HRESULT()> &make)
{
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(m_shape.get()));
    if (!presentation || !presentation->coreDocument() || !mayDo(presentation, RightEdit))
        return E_ACCESSDENIED;
    KPresentationUndo &undo = presentation->undo();
    // The step goes on only while the newest one is still the page's own. Votes 5, 6 and 7 in a
    // row make one step; if somebody edits after the 6, the 7 starts a new one.
    const bool goesOn = m_serial && undo.newestSerial() == m_serial;
    HRESULT hr = E_FAIL;
    {
        // The inner block ends the guard before newestSerial() is read below; a serial read
        // earlier could be that of the step before. A failed change keeps the old serial.
        KTransToolGuard step(&undo, "Web Page", goesOn ? CommitMerge : CommitStep);
        hr = make();
        step.done = SUCCEEDED(hr);
    }
    m_serial = SUCCEEDED(hr) ? undo.newestSerial() : m_serial;
    return hr;
}

// The key has to exist before cells can be used, because reads and writes of "=" names look for
// it. A plain page writes nothing here.
HRESULT KVynWebExtension::init(int kind) { return kind == WithWorkbook ? SetProperty(kWorkbook, QString()) : S_OK; }

QJsonValue KVynWebExtension::GetProperty(const QString &name) const
{
    if (!name.startsWith(QLatin1Char('=')))
        return propertiesOf(m_shape.get()).value(name);
    const chart::Range range = chart::Range::parse(name);
    // The sheet part of the name may lead to another page's workbook. Only reading does this:
    // SetProperty stays with the properties of its own shape.
    const QJsonObject source = sourceNamed(range.sheet, m_shape.get());
    return range.isEmpty() || !source.contains(kWorkbook) ? QJsonValue::Undefined : cellsOf(workbookIn(source), range);
}

HRESULT KVynWebExtension::addDataSourceName(const QString &name)
{
    // An empty name would never be found, since sourceNamed() takes it to mean the asking page.
    return name.isEmpty() || !propertiesOf(m_shape.get()).contains(kWorkbook) ? E_FAIL : SetProperty(kSourceName, name);
}

HRESULT KVynWebExtension::SetProperty(const QString &name, const QJsonValue &value)
{
    constexpr int Largest = 1 << 20; // bytes, of all together: presentations are sent around
    QJsonObject all = propertiesOf(m_shape.get());
    if (name.startsWith(QLatin1Char('='))) {
        const chart::Range range = chart::Range::parse(name);
        chart::Workbook book = workbookIn(all);
        if (range.isEmpty() || !all.contains(kWorkbook) || !setCells(&book, range, value))
            return E_FAIL;
        // Cells are saved by a second call under the plain name, which doesn't start with "=", so
        // it goes no deeper. Size limit, comparison and undo thus hold for cells, too.
        return SetProperty(kWorkbook, QString::fromLatin1(book.write().toBase64()));
    }
    // Nothing changed, so no undo step. S_FALSE still counts as success, also for removing what
    // isn't there.
    if (all.value(name) == value)
        return S_FALSE;
    all.insert(name, value);
    const QByteArray text = QJsonDocument(all).toJson(QJsonDocument::Compact);
    // Checked before change(), so a refusal leaves the old properties. Base64 makes four
    // characters of three bytes, so a workbook can have 768 KiB at the very most.
    if (text.size() > Largest)
        return E_OUTOFMEMORY;
    return change([&] {
        zbase::tv_stdptr<IKTags> tags;
        const HRESULT hr = m_shape->GetTags(tags.put(), true);
        return SUCCEEDED(hr) ? tags->setValue(kProperties, QString::fromUtf8(text)) : hr;
    });
}

void KVynWebExtension::setSnapshotImage(const QImage &picture)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> atom;
    IKDrawingCanvas *canvas = m_serial && !picture.isNull() ? m_shape->GetCanvas() : nullptr;
    // All that can fail comes before change(), so a failure here opens no undo step.
    if (!canvas || FAILED(canvas->GetDrawingDataMgr(data.put())) || FAILED(data->pictureStore()->createFromImage(BlipPng, picture, atom.put())))
        return;
    // Through change() the picture joins the step of the write before it, if that is still the
    // newest, and one undo takes back both.
    change([&] {
        m_shape->setPicture(drawing::pictureFill(data.get(), atom.get()));
        return S_OK;
    });
}

QHash<QString, KxWebViewContainer::Method> KVynWebExtension::methods()
{
    // The handlers capture this, so the object must outlive the returned hash. A call without
    // "value" passes Undefined, which removes the property.
    const auto nameIn = [](const QJsonObject &call) { return call.value(QLatin1String("name")).toString(); };
    return { { QStringLiteral("getProperty"), [=](const QJsonObject &call) { return GetProperty(nameIn(call)); } },
        { QStringLiteral("setProperty"), [=](const QJsonObject &call) { return SUCCEEDED(SetProperty(nameIn(call), call.value(QLatin1String("value")))); } },
        { QStringLiteral("addDataSourceName"), [=](const QJsonObject &call) { return SUCCEEDED(addDataSourceName(nameIn(call))); } } };
}
