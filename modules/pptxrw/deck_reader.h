#pragma once
#include "core/base/budget.h"
#include "modules/pptxrw/read_host.h"

class VynShapeTree;
struct ICommentAuthors;
struct IMaster;
struct IMasterBase;
struct ISlide;
struct ISlideBase;
struct ISlideLayout;
struct ISlideShowSettings;

#include <functional>
#include <QSize>

#include <deque>
#include <limits>
#include <optional>

namespace pptxrw {

/// Reads a file, or single parts of one, into a presentation. One for each call.
class DeckReader {
public:
    /// The package may be null for parts that stand alone.
    DeckReader(KPresentation *presentation, const opc::Package *package);
    ~DeckReader();

    /// The whole file into an empty document, for about so many seconds; S_FALSE when the next call finds more. What is broken
    /// is left out and named in damage().
    HRESULT readDocument(double seconds = std::numeric_limits<double>::infinity());

    /// For what people want all of, or had in memory already: nothing is left out for its size. They may stop it, see Budget::rest().
    void takeAll();

    // Single parts from their markup.
    /// Among the designs; -1 appends.
    HRESULT readMaster(const QByteArray &markup, const QString &part, int index, IMaster **out);
    /// Among all layouts of the document; -1 appends.
    HRESULT readLayout(const QByteArray &markup, const QString &part, IMaster *master, int index, ISlideLayout **out);
    HRESULT readTheme(const QByteArray &markup, const QString &part, IMasterBase *master);
    /// Into a page that exists: slide, notes page, notes master, handout master.
    HRESULT readPage(const QByteArray &markup, const QString &part, ISlideBase *page);

    // For documents that people work on: what is read is part of the step that is open.
    struct Design {
        QString part;
        QStringList layouts;
    };
    struct Contents {
        std::vector<Design> designs;
        QStringList slides;
        QSize slideSize, notesSize; ///< EMU
    };
    /// The parts that the package holds.
    Contents contents() const;
    /// Links to the slide find it under this number, and at this position, from 1.
    void setSlidePlace(const QString &part, int number, int position) { m_numbers.setPlace(part, number, position); }
    /// Links to custom shows name them by these ids.
    void setShowName(int id, const QString &name) { m_host.showNames.insert(id, name); }
    /// The pages come from a stranger's presentation of that origin.
    void setGuest(const QString &origin) { m_host.guest = origin; }
    const QString &guest() const { return m_host.guest; }
    /// Parts of another document come into this one.
    bool isTakingIn() const;
    /// Slides come without their notes pages: see copyNotesText.
    bool leavesNotes() const;
    /// The whole slide with its notes and comments, in place of what is on it.
    void readSlideInto(const QString &part, ISlide *slide);
    /// A master with its theme, but without layouts.
    HRESULT readMasterWithTheme(const QString &part, int index, IMaster **out);
    HRESULT readLayoutOf(const QString &part, IMaster *master, int index, ISlideLayout **out);
    /// The shapes of a page, on top of those that are there.
    HRESULT readShapesOnto(const QString &part, VynShapeTree *tree);

    /// Sentences for a person.
    const QStringList &damage() const { return m_damage; }
    /// The file holds more, which takeAll() would have brought.
    bool isShortened() const { return m_isShortened || (m_package && m_package->isShortened()); }

private:
    QString related(const QString &part, const char *type) const;
    QByteArray markupOf(const QString &part) const;
    dml::ReadContext context(xml::Reader &reader, const QString &part);
    /// Calls read(part, id) for each part of a list, once. repeated: becomes true where one is named again.
    void eachPart(xml::Reader &list, const QString &owner, const std::function<void(const QString &, unsigned)> &read,
        bool *repeated = nullptr) const;

    HRESULT readAllButSlides();
    void readPresentation(dml::ReadContext &c);
    void readDesign(const QString &part, unsigned id);
    void removeSpareLayouts();
    void addDefaultDesign();
    void noteDefaultDesign();
    void readPageMaster(const QString &part, IMasterBase *master);
    void readSlide(const QString &part, unsigned id);
    void readNotes(const QString &part, ISlide *slide);

    void readSlideData(dml::ReadContext &c, ISlideBase *page);
    void readPageShapes(dml::ReadContext &c, VynShapeTree *tree);
    void readPageControls(dml::ReadContext &c, VynShapeTree *tree);
    bool mayLackLooks() const; ///< as LibreOffice writes them
    QSizeF sourceSize(ISlideBase *page) const;
    void readBackground(dml::ReadContext &c, ISlideBase *page);
    void readThemeOverride(const QString &part, ISlideBase *page);
    void readTextStyles(dml::ReadContext &c, ISlideBase *page);
    void readHeaderFooter(dml::ReadContext &c, ISlideBase *page);
    void readModifyPassword(const xml::Reader &reader);
    void setOrigin(ISlideBase *page, const QString &part, unsigned id);
    /// Other programs know a layout's places by their numbers alone: where a stranger's date has that of the contents, people's
    /// words would look like the date there. Each gets its own, also on the slides.
    void tellPlacesApart(ISlideBase *layout);
    void followPlaces(ISlideBase *slide, ISlideBase *layout);

    // What belongs to the document as a whole; in deck_records.cpp.
    zbase::tv_stdptr<ISlideShowSettings> showSettings();
    void readExtensions(dml::ReadContext &c);
    void readSections(xml::Reader &reader);
    void readShowNames(); ///< buttons of designs, which come first, name them by number
    void readNamedShows(dml::ReadContext &c);
    void readExtraColors(xml::Reader &reader);
    /// What the document keeps of them lies among its other raw parts.
    void readPresentationProperties(const QString &part, zav::RawParts *raw);
    void readPrintSettings(dml::ReadContext &c);
    void readShowSettings(dml::ReadContext &c);
    void readAuthors(const QString &part);
    /// Authors of comments that come into a document with authors of its own.
    void adoptAuthors();
    int authorHere(int id, ICommentAuthors *authors) const;
    /// Of the slide in that part.
    void readComments(const QString &slidePart, ISlide *slide);

    KPresentation *m_presentation;
    const std::shared_ptr<opc::Package> m_package;
    const QString m_main; ///< the part that lists the slides
    SlideNumbers m_numbers;
    ReadHost m_host;
    const bool m_isFromLibreOffice, m_meansYesBySilence;
    bool m_isRestored = false; ///< what LibreOffice forgets; some files don't say that they come from there
    zbase::tv_stdptr<IKDrawingDataMgr> m_pictures;
    zbase::tv_stdptr<IKFontTable> m_fonts;
    dml::ReadCache m_cache;
    QHash<QString, ISlideLayout *> m_layouts; ///< by part; the document holds them
    struct NewNumber {
        int type;
        unsigned former, now;
    };
    QHash<ISlideBase *, std::vector<NewNumber>> m_newNumbers; ///< of places, by layout
    std::optional<QHash<int, int>> m_authors; ///< ids that comments' authors have here, where they come from elsewhere
    QHash<QByteArray, std::vector<IMaster *>> m_copies; ///< designs that LibreOffice wrote, by their theme
    std::deque<std::pair<QString, unsigned>> m_slides; ///< that readDocument has still to read: part and id
    bool m_hasBegun = false;
    static constexpr int64_t kMostSteps = 5000000; ///< a hundred and fifty thousand shapes
    static constexpr int64_t kEndless = std::numeric_limits<int64_t>::max();
    Budget m_budget { kMostSteps };
    int m_pagesWithOwnRoom = 0;
    int64_t m_stepsOfAll = 0; ///< that pages took, also from room of their own
    /// What a stranger's page took isn't missing to people's own behind it: the first of them have room for thousands of shapes, and many more for some
    /// hundred, or as much as their parts weigh. False without any.
    bool readWithRoom(const QStringList &parts, const std::function<void()> &readPage);
    QStringList m_damage;
    bool m_isShortened = false;
};

}
