#pragma once
// What a document says of itself to people who hear it: which words are headings, lists and cells, and what pictures show.
#include <QString>

#include <memory>
#include <vector>

class QIODevice;
class QPDF;
class QPainter;

namespace zpt {

enum class PartKind : char {
    // These hold others.
    Group, ///< and is nothing of its own
    Table, HeaderCell, Cell,
    // These are what is painted meanwhile. Parts within them don't count.
    Heading, Paragraph, ListItem, Figure,
    Decoration, ///< on every page, or of no meaning: nobody hears it
};

struct PartInfo {
    PartInfo(PartKind kind = PartKind::Group, const QString &words = {}, int row = 0, int rows = 1, int columns = 1)
        : kind(kind)
        , words(words)
        , row(row)
        , rows(rows)
        , columns(columns)
    {
    }

    PartKind kind;
    QString words; ///< in place of what a picture shows
    int row; ///< of a cell; the level of an entry of a list
    int rows, columns; ///< how far a cell reaches
};

/// Grows while pages are painted, in the order of painting.
class DocumentStructure {
public:
    DocumentStructure();
    ~DocumentStructure();

    void nextPage() { ++m_page; }
    void begin(const PartInfo &info, QIODevice *content);
    void end();
    void write(QPDF &pdf) const;

private:
    struct Part;
    class Writer;

    std::unique_ptr<Part> m_document;
    std::vector<Part *> m_open;
    QIODevice *m_content = nullptr; ///< of the page, while it is painted by a part that holds no others
    qint64 m_start = 0;
    int m_within = 0; ///< parts that were begun in that one
    int m_page = -1;
    std::vector<int> m_marks; ///< on each page
};

/// What is painted until the end of the scope is such a part. Does nothing on other devices.
class DocumentPart {
public:
    DocumentPart(QPainter *painter, const PartInfo &info);
    ~DocumentPart();
    DocumentPart(const DocumentPart &) = delete;
    DocumentPart &operator=(const DocumentPart &) = delete;

private:
    DocumentStructure *const m_structure;
};

}
