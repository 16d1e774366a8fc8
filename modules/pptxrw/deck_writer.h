#pragma once
#include "modules/pptxrw/write_host.h"

class KPresentation;
class VynShapeTree;
struct IKDocumentProperties;
struct IMaster;
struct IMasterBase;
struct INotesPage;
struct ISlide;
struct ISlideLayout;
struct ISlideShowSettings;

namespace pptxrw {

/// Writes a presentation, or some of its pages, as a package. One for each file.
class DeckWriter {
public:
    /// Changed: pages that are as they were read are written from the model, too. For tests of the codec.
    enum Rewrite { AsNeeded, Everything };

    DeckWriter(KPresentation *presentation, opc::PackageWriter &package, Rewrite rewrite = AsNeeded);

    /// The whole presentation. `format` is the filter's id: it tells presentations, templates and shows apart, and whether
    /// macros stay.
    HRESULT writeDocument(uint32_t format);
    /// A file of its own out of some pages, with all that they follow.
    HRESULT writePages(const std::vector<ISlideBase *> &pages);

private:
    struct Design {
        IMaster *master;
        std::vector<ISlideLayout *> layouts;
    };

    void nameParts();
    void name(ISlideBase *page, uint32_t firstId = 0);
    bool hasNotes(ISlide *slide) const;

    void writePresentation(const char *mainType);
    void writeModifyPassword(xml::Writer &out);
    void writePage(ISlideBase *page);
    /// False when the page is no longer what was read.
    bool copyPage(ISlideBase *page, const QByteArray &markup);
    void writePageContent(dml::WriteContext &, ISlideBase *page);
    void writeBackground(dml::WriteContext &, ISlideBase *page);
    void writeColorMapping(dml::WriteContext &, ISlideBase *page);
    void writeLayoutList(dml::WriteContext &, ISlideBase *master);
    void writeHeaderFooter(dml::WriteContext &, ISlideBase *page);
    void writeTextStyles(dml::WriteContext &, ISlideBase *page);
    void writeTheme(dml::WriteContext &, IMasterBase *master);
    void writeThemeOverride(dml::WriteContext &, ISlideBase *page);
    dml::WriteContext context(xml::Writer &out, const QString &part, const zav::RawParts *raw);
    void finish(dml::WriteContext &, const char *contentType);

    // What belongs to the document as a whole; in deck_writer_records.cpp.
    void writeSizes(dml::WriteContext &);
    void writeNamedShows(dml::WriteContext &);
    void writeExtensions(dml::WriteContext &);
    void writePresentationProperties(dml::WriteContext &presentation);
    void writeShowSettings(dml::WriteContext &, ISlideShowSettings *);
    void writeAuthors(dml::WriteContext &presentation);
    void writeComments(dml::WriteContext &page, ISlide *slide);
    void writePackageRelationships();

    KPresentation *m_presentation;
    opc::PackageWriter &m_package;
    const Rewrite m_rewrite;
    std::vector<Design> m_designs;
    std::vector<ISlide *> m_slides;
    bool m_isWhole = true, m_keepsMacros = true;
    PageNames m_names;
    WriteHost m_host;
    zbase::tv_stdptr<IKFontTable> m_fonts;
};

}
