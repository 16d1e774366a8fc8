#pragma once
// The drawing of a page as binary presentations store it.
#include "modules/pptwriter/deck_parts.h"
#include "modules/pptwriter/shape_formats.h"

#include <QHash>
#include <QRectF>
#include <QSet>

namespace ppt {

/// Shapes have numbers that are unique in the file. Each page takes them in blocks.
class ShapeNumbers {
public:
    /// id: the shape's own on its page, by which readers know it again; -1 for what is no shape there.
    uint32_t next(int page, int id = -1);
    /// How they were given out, for the document.
    QByteArray table(int pages) const;

private:
    struct Block {
        int page;
        uint32_t used;
    };
    std::vector<Block> m_blocks;
    QSet<uint32_t> m_taken;
    uint32_t m_last = 0, m_count = 0;
};

class DrawingRecords {
public:
    enum Kind { OfMaster, OfPage };
    /// `page`: counted from 1, together with all other pages.
    DrawingRecords(DeckParts &parts, ShapeNumbers &numbers, int page, Kind kind);
    void write(RecordWriter &out, const ContentNode &drawing);
    /// By the numbers that they have in the presentation.
    const QHash<int, uint32_t> &numbers() const { return m_known; }

private:
    uint32_t newShape(RecordWriter &out, int type, uint32_t flags, int id = -1);
    void writeShape(RecordWriter &out, const ContentNode &shape, bool isInGroup);
    void writeGroup(RecordWriter &out, const ContentNode &group, bool isInGroup);
    void writeTable(RecordWriter &out, const ContentNode &table, bool isInGroup);
    void writeTablePart(RecordWriter &out, const ContentNode &part, bool isInGroup);
    /// `object`: number of the film, sound or file that it shows; 0 without one.
    void writeClientData(RecordWriter &out, const ContentNode &shape, uint32_t object, const QByteArray &numberings);
    void writePlaceholder(RecordWriter &out, const ContentNode &shape);
    void writeDocks(RecordWriter &out);
    ShapeFormats formatsOf(const ContentNode &shape) const;
    PictureNumbers pictures() const;

    DeckParts &m_parts;
    ShapeNumbers &m_numbers;
    const int m_page;
    const Kind m_kind;
    QHash<int, uint32_t> m_known;
    std::vector<const ContentNode *> m_docked; ///< connectors
    int m_placeholders = 0;
    uint32_t m_shapes = 0, m_last = 0;
};

/// By the kind of placeholder that the oldest programs know.
int oldPlaceholder(int code);
bool isFooterCode(int code);

/// Bytes for a tag of our own, where others expect records.
QByteArray ownRecord(const QByteArray &bytes);
/// Custom names and values, and what later versions added to a record, by the names under which they know it.
void writeTags(RecordWriter &out, const ContentNode &owner, std::initializer_list<std::pair<const char *, QByteArray>> later = {});

}
