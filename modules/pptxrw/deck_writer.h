#pragma once
#include "core/drawing/data_mgr.h"
#include "core/text/font_table.h"
#include "modules/pptxrw/comment_threads.h"
#include "modules/pptxrw/write_host.h"

#include <memory>
#include <optional>

class KPresentation;
struct IMaster;
struct IMasterBase;
struct IPresentation;
struct ISections;
struct ISlide;
struct ISlideLayout;
struct ISlideShowSettings;
struct IStream;

namespace pptxrw {

/// Writes a presentation, or some of its pages, as a package. One for each file.
class DeckWriter {
public:
    DeckWriter(KPresentation *presentation, opc::PackageWriter &package);

    /// The whole presentation but for its slides, which writeMore() adds. `format` is the filter's id: it tells
    /// presentations, templates and shows apart, and whether macros stay.
    HRESULT writeDocument(uint32_t format);
    /// For about so many seconds; false when all is written. Then the caller finishes the package, on any thread.
    bool writeMore(double seconds);
    /// A file of its own out of some pages, with all that they follow.
    HRESULT writePages(const std::vector<ISlideBase *> &pages);
    /// Shapes of one page, as a slide of its own with the design of that page.
    HRESULT writeShapes(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes);

    // One thing by itself, in a package with nothing but that and what it refers to; in deck_writer_pieces.cpp.
    HRESULT writeShapePiece(drawing::AbstractShape *shape);
    HRESULT writeLayoutPiece(ISlideBase *layout);
    HRESULT writeTextStylesPiece(ISlideBase *master);
    HRESULT writeTimingPiece(ISlideBase *page);
    HRESULT writeBackgroundPiece(ISlideBase *page);
    HRESULT writeTransitionPiece(ISlideBase *page);
    HRESULT writeDefaultTextPiece();
    HRESULT writeThemePiece(ISlideBase *master);
    /// S_FALSE when there are none.
    HRESULT writeTableStylesPiece();
    /// This one is an element, without a package.
    static QByteArray colorMapping(ISlideBase *page);

private:
    void addDesignOf(ISlideBase *page);
    void writeShapesPage();
    struct Design {
        IMaster *master;
        std::vector<ISlideLayout *> layouts;
    };

    /// A copy of a master with some of its layouts, for slides that have a theme of their own.
    struct DesignCopy {
        Design design;
        const drawing::ThemeBaseStyles *theme; ///< what the slides have in place of the master's
        QByteArray markup; ///< of the theme
        std::vector<PageNames::Page> places; ///< of the master and each layout
    };

    void nameParts();
    PageNames::Page placeOfCopy(ISlideBase *page, size_t number, QSet<uint32_t> &ids);
    void copyDesigns(QSet<uint32_t> &ids);
    void writeCopy(const DesignCopy &copy);
    void name(ISlideBase *page, uint32_t firstId = 0);

    /// The part that leads to all others. It gets its relationships at the end.
    struct MainPart {
        zav::RawParts raw;
        xml::Writer out;
        std::optional<dml::WriteContext> context;
    };
    void writePresentation(const char *mainType);
    void writeModifyPassword(xml::Writer &out);
    std::vector<std::pair<const char *, QString>> ownParts(ISlideBase *page);
    void writePage(ISlideBase *page);
    void writeThemeOverride(dml::WriteContext &c, ISlideBase *page);
    bool copyPage(ISlideBase *page, const std::vector<std::pair<const char *, QString>> &own);
    void writeLayoutList(dml::WriteContext &, ISlideBase *master);
    QString writeTheme(IMasterBase *master);
    dml::WriteContext context(xml::Writer &out, const QString &part, const zav::RawParts *raw);
    void finish(dml::WriteContext &, const char *contentType);

    // What belongs to the document as a whole; in deck_writer_records.cpp.
    void writeSizes(dml::WriteContext &);
    void writeDefaultText(dml::WriteContext &);
    void writeEmbeddedFonts(dml::WriteContext &);
    void writeNamedShows(dml::WriteContext &);
    void writeExtensions(dml::WriteContext &);
    void writeSections(dml::WriteContext &, ISections *);
    void writeSource(dml::WriteContext &);
    void writeExtraColors(dml::WriteContext &);
    void writePresentationProperties(dml::WriteContext &presentation);
    void writePrintSettings(dml::WriteContext &);
    void writeShowSettings(dml::WriteContext &, ISlideShowSettings *);
    void writeAuthors(dml::WriteContext &presentation);
    QString writeComments(ISlide *slide);
    /// Author and number of a comment in this file. Where nobody is named, all have one author: other copies may say who has which number.
    QPair<int, int> signOfRemark(int author, int number);
    void writePackageRelationships();
    HRESULT writePiece(const zav::RawParts *raw, const std::function<void(dml::WriteContext &)> &write);
    HRESULT finishPiece(const QString &part);

    KPresentation *m_presentation;
    opc::PackageWriter &m_package;
    std::vector<Design> m_designs;
    std::vector<DesignCopy> m_copies;
    QHash<ISlideBase *, QString> m_copiedLayouts; ///< parts, by the slides that follow them
    const drawing::ThemeBaseStyles *m_copiedTheme = nullptr; ///< while such a copy is written
    std::vector<ISlide *> m_slides;
    ISlideBase *m_shapesPage = nullptr;
    std::vector<drawing::AbstractShape *> m_shapes;
    bool m_isWhole = true, m_keepsMacros = true;
    bool m_keepsThreads = false; ///< comments stay in the parts of their file
    std::optional<ThreadWriter> m_threads; ///< they are written as threads
    QHash<QPair<int, int>, int> m_remarks; ///< their places where nobody is named, by author and number
    PageNames m_names;
    WriteHost m_host;
    std::unique_ptr<MainPart> m_main;
    std::vector<ISlideBase *> m_waiting; ///< pages that come last, the next one at the end
    zbase::tv_stdptr<IKFontTable> m_fonts;
    zbase::tv_stdptr<IKDrawingDataMgr> m_drawings;
};

/// Puts what `write` makes of the presentation into the stream, unless it answers S_FALSE: nothing to write.
HRESULT writePackage(IStream *stream, IPresentation *source, const std::function<HRESULT(DeckWriter &)> &write);

}
