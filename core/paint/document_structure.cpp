/*
 * Records what the painted things are, as a tree of parts, and writes that tree into the finished
 * PDF as its structure. While painting, each DocumentPart opens a part and closes it at the end of
 * its scope; a part with content of its own then gets its piece of the page's stream wrapped in a
 * numbered mark. Later the Writer turns the parts into structure elements and ties them to the
 * marks by page and number. Both sides must agree on these numbers, so painting has to be over
 * before write().
 */
#include "core/paint/document_structure.h"

#include "core/paint/page_device.h"

#include <QIODevice>

// Has to stand before the headers of qpdf, which look at it.
#define POINTERHOLDER_TRANSITION 4 // plain std::shared_ptr
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

#include <utility>

namespace zpt {

struct DocumentStructure::Part {
    PartInfo info;
    int page = -1, mark = -1; ///< where it is painted, and the number of its mark there
    // Pointers, so that parts keep their address when the vector grows: m_open refers to them.
    std::vector<std::unique_ptr<Part>> parts;
};

static bool holdsOthers(PartKind kind)
{
    // Relies on the order of PartKind: kinds that hold others come before Heading, those with
    // content of their own from there on.
    return kind < PartKind::Heading;
}

DocumentStructure::DocumentStructure()
    : m_document(new Part)
    , m_open { m_document.get() }
{
}

DocumentStructure::~DocumentStructure() = default;

void DocumentStructure::begin(const PartInfo &info, QIODevice *content)
{
    // Marks don't nest here: what begins inside a part with content belongs to it, and is only
    // counted so that its end() isn't taken for the outer one's.
    if (m_content) {
        ++m_within;
        return;
    }
    auto part = std::make_unique<Part>();
    part->info = info;
    part->page = m_page;
    m_open.push_back(part.get());
    // The part is already on the stack, so its owner is the one before the last.
    m_open.end()[-2]->parts.push_back(std::move(part));
    if (holdsOthers(info.kind))
        return;
    m_content = content;
    m_start = content->pos();
}

void DocumentStructure::end()
{
    if (m_within) {
        --m_within;
        return;
    }
    Part *part = m_open.back();
    m_open.pop_back();
    QIODevice *content = std::exchange(m_content, nullptr);
    const bool isCell = part->info.kind == PartKind::Cell || part->info.kind == PartKind::HeaderCell;
    // An empty cell stays, or the cells after it would move to other columns. Decoration goes
    // although it was painted: its content remains on the page without a mark.
    const bool isEmpty = content ? part->info.kind == PartKind::Decoration || content->pos() == m_start : part->parts.empty() && !isCell;
    if (isEmpty) {
        // The part closed last is its owner's last one, so this removes the right one. It is
        // deleted here, and `part` must not be used afterwards.
        m_open.back()->parts.pop_back();
        return;
    }
    if (!content)
        return;
    // Makes the page's counter the last one, beginning at 0 on a new page. Counters of later pages
    // would be dropped, so pages have to come in rising order.
    m_marks.resize(size_t(part->page) + 1);
    part->mark = m_marks.back()++;
    // Only now is it known that something was painted, so the mark is put around it afterwards.
    // The device must be able to seek, read and write; it ends up behind the closing mark, where
    // painting goes on.
    content->seek(m_start);
    const QByteArray painted = content->readAll();
    content->seek(m_start);
    content->write("/Span <</MCID " + QByteArray::number(part->mark) + ">> BDC\n" + painted + "EMC\n");
}

// ---- Into the file ----

class DocumentStructure::Writer {
public:
    explicit Writer(QPDF &pdf)
        : m_pdf(pdf)
        , m_pages(QPDFPageDocumentHelper(pdf).getAllPages())
        , m_marked(m_pages.size())
    {
    }

    void write(const Part &document)
    {
        QPDFObjectHandle root = m_pdf.makeIndirectObject(QPDFObjectHandle::parse("<< /Type /StructTreeRoot >>"));
        root.replaceKey("/K", element("/Document", root));
        // Has to come before the loop, as it fills m_marked with what the pages list there.
        addParts(document, root.getKey("/K"));
        // Readers go from what is seen on a page to its part.
        QPDFObjectHandle numbers = QPDFObjectHandle::newArray();
        for (size_t i = 0; i < m_pages.size(); ++i) {
            QPDFObjectHandle page = m_pages[i].getObjectHandle();
            page.replaceKey("/StructParents", QPDFObjectHandle::newInteger(int(i)));
            page.replaceKey("/Tabs", QPDFObjectHandle::newName("/S"));
            // Key and value take turns, in rising order of keys: for two pages 0, the parts of the
            // first, 1, the parts of the second. The key is the page's /StructParents.
            numbers.appendItem(QPDFObjectHandle::newInteger(int(i)));
            numbers.appendItem(m_pdf.makeIndirectObject(QPDFObjectHandle::newArray(m_marked[i])));
        }
        root.replaceKey("/ParentTree", m_pdf.makeIndirectObject(QPDFObjectHandle::newDictionary({ { "/Nums", numbers } })));
        root.replaceKey("/ParentTreeNextKey", QPDFObjectHandle::newInteger(int(m_pages.size())));
        m_pdf.getRoot().replaceKey("/StructTreeRoot", root);
        m_pdf.getRoot().replaceKey("/MarkInfo", QPDFObjectHandle::parse("<< /Marked true >>"));
    }

private:
    QPDFObjectHandle element(const char *type, QPDFObjectHandle parent)
    {
        // Indirect, because parents, children and the pages' lists all refer to the same element.
        QPDFObjectHandle made = m_pdf.makeIndirectObject(QPDFObjectHandle::parse("<< /Type /StructElem /K [ ] >>"));
        made.replaceKey("/S", QPDFObjectHandle::newName(type));
        made.replaceKey("/P", parent);
        return made;
    }
    QPDFObjectHandle elementIn(QPDFObjectHandle parent, const char *type)
    {
        QPDFObjectHandle made = element(type, parent);
        // The handle shares the array with the parent, so nothing has to be put back.
        parent.getKey("/K").appendItem(made);
        return made;
    }

    void addParts(const Part &owner, QPDFObjectHandle parent)
    {
        struct List {
            int level;
            QPDFObjectHandle list, entry; ///< the last one
        };
        std::vector<List> lists; // each in the last entry of the one before
        QPDFObjectHandle row;
        int shownRow = -1;
        for (const auto &part : owner.parts) {
            const PartInfo &info = part->info;
            // For a list item, `row` is its level. Deeper lists end at a shallower item, and
            // anything else than an item ends all of them.
            while (!lists.empty() && (info.kind != PartKind::ListItem || info.row < lists.back().level))
                lists.pop_back();
            switch (info.kind) {
            // A group has no element of its own: its parts go to the parent, but with lists and
            // rows of their own.
            case PartKind::Group: addParts(*part, parent); break;
            case PartKind::ListItem:
                // Levels 0, 1, 0 give a list, a second one inside the first item's body, and
                // another item in the first. With 0, 2, 1 the third item opens a new list in the
                // first item, as that of level 2 is closed by then.
                if (lists.empty() || lists.back().level < info.row)
                    lists.push_back({ info.row, elementIn(lists.empty() ? parent : lists.back().entry, "/L"), {} });
                lists.back().entry = elementIn(elementIn(lists.back().list, "/LI"), "/LBody");
                addMark(*part, lists.back().entry);
                break;
            case PartKind::HeaderCell:
            case PartKind::Cell: {
                // Cells have to come row by row, as a change of number starts a new row. Tables
                // inside a cell count for themselves, in a call of their own.
                if (std::exchange(shownRow, info.row) != info.row)
                    row = elementIn(parent, "/TR");
                const bool isHeader = info.kind == PartKind::HeaderCell;
                QPDFObjectHandle cell = elementIn(row, isHeader ? "/TH" : "/TD");
                QPDFObjectHandle about = QPDFObjectHandle::parse("<< /O /Table >>");
                if (isHeader)
                    about.replaceKey("/Scope", QPDFObjectHandle::newName("/Column"));
                if (info.rows > 1)
                    about.replaceKey("/RowSpan", QPDFObjectHandle::newInteger(info.rows));
                if (info.columns > 1)
                    about.replaceKey("/ColSpan", QPDFObjectHandle::newInteger(info.columns));
                cell.replaceKey("/A", about);
                addParts(*part, cell);
                break;
            }
            case PartKind::Table: addParts(*part, elementIn(parent, "/Table")); break;
            case PartKind::Heading: addMark(*part, elementIn(parent, "/H1")); break;
            case PartKind::Figure: addMark(*part, elementIn(parent, "/Figure")); break;
            default: addMark(*part, elementIn(parent, "/P")); break;
            }
        }
    }

    void addMark(const Part &part, QPDFObjectHandle element)
    {
        // On a page that the file doesn't have, the element stays without content.
        if (part.page < 0 || part.page >= int(m_pages.size()))
            return;
        // Marks are numbered from 0 on each page, so the number says nothing without the page.
        element.replaceKey("/Pg", m_pages[size_t(part.page)].getObjectHandle());
        element.getKey("/K").appendItem(QPDFObjectHandle::newInteger(part.mark));
        if (!part.info.words.isEmpty())
            element.replaceKey("/Alt", QPDFObjectHandle::newUnicodeString(part.info.words.toStdString()));
        std::vector<QPDFObjectHandle> &marked = m_marked[size_t(part.page)];
        // The place in the list is the number of the mark, so gaps are filled with null until
        // their part comes.
        marked.resize(std::max(marked.size(), size_t(part.mark) + 1), QPDFObjectHandle::newNull());
        marked[size_t(part.mark)] = element;
    }

    QPDF &m_pdf;
    std::vector<QPDFPageObjectHelper> m_pages;
    // Declared after m_pages, whose size it takes in the constructor.
    std::vector<std::vector<QPDFObjectHandle>> m_marked; ///< the parts of each page by their marks
};

void DocumentStructure::write(QPDF &pdf) const
{
    // Without parts the file stays as it is, and doesn't claim to be marked.
    if (!m_document->parts.empty())
        Writer(pdf).write(*m_document);
}

// ---- While it is painted ----

DocumentPart::DocumentPart(QPainter *painter, const PartInfo &info)
    : m_structure(structureOf(painter))
{
    // Without a structure for this painter both ends do nothing, so painting code needn't ask. The
    // parts must end in the reverse order of their beginning, as scopes do, because end() closes
    // whichever is innermost.
    if (m_structure)
        m_structure->begin(info, pageOf(painter));
}

DocumentPart::~DocumentPart()
{
    if (m_structure)
        m_structure->end();
}

}
