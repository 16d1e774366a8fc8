#pragma once
#include "modules/pptreader/lock.h"
#include "modules/pptwriter/drawing_records.h"

struct IBreakIO;

namespace ppt {

/// Makes a binary presentation out of a document that was told. On any thread.
class DeckRecords {
public:
    explicit DeckRecords(const ContentNode &document);

    /// An empty answer when the work was cancelled. Without a password everybody can open it.
    std::vector<QByteArray> file(IBreakIO *work, const QString &password = {});

private:
    struct Page {
        uint32_t id = 0; ///< by which pages know each other
        uint32_t object = 0; ///< by which the file finds it
    };
    uint32_t addObject(const QByteArray &record);
    void writePages(IBreakIO *work);
    /// Or a copy of one in other colours.
    Page writeMaster(const ContentNode &master);
    Page writeTitleMaster(const ContentNode &layout);
    /// Of notes or handouts; 0 without one.
    uint32_t writePageMaster(const ContentNode &master);
    Page writeSlide(const ContentNode &slide);
    void writeNotes(const ContentNode &notes, const Page &slide, uint32_t id);
    void writePageStart(RecordWriter &out, const ContentNode &page, int layout, uint32_t master, uint32_t notes, int flags);
    void writePageEnd(RecordWriter &out, const ContentNode &page, const DrawingRecords &drawing);
    void writeHeaderFooter(RecordWriter &out, const ContentNode &page, int kind);
    QByteArray comments(const ContentNode &page) const;
    QByteArray transition(const ContentNode &page);

    QByteArray documentRecord();
    void writeSizes(RecordWriter &out) const;
    void writeTextSettings(RecordWriter &out) const;
    QByteArray commentAuthors() const;
    void writePageList(RecordWriter &out, int kind, const std::vector<Page> &pages) const;
    void writePrintOptions(RecordWriter &out) const;
    void writeViews(RecordWriter &out) const;
    void writeShowSettings(RecordWriter &out) const;
    void writeNamedShows(RecordWriter &out) const;
    void writeMacros(RecordWriter &out) const;

    const ContentNode &m_document, &m_settings;
    DeckParts m_parts;
    ShapeNumbers m_numbers;
    QByteArray m_stream;
    std::vector<uint32_t> m_offsets; ///< of objects, from 2 on; the first one is the document
    std::vector<Page> m_masters, m_slides, m_notes;
    QHash<int, uint32_t> m_masterIds; ///< by those of the presentation
    QHash<int, uint32_t> m_copies; ///< of masters, by number
    uint32_t m_notesMaster = 0, m_handoutMaster = 0, m_macros = 0;
    int m_drawings = 0;
};

/// Title, author and the like, as all old documents have them. By name.
/// `links`: what all of the document lead to, without which some programs follow none to slides.
Lock::Streams summaryStreams(const ContentNode &properties, const std::vector<std::pair<QString, QString>> &links);

}
