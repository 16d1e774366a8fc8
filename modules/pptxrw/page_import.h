#pragma once
#include "modules/pptxrw/deck_reader.h"

struct IPresentation;

namespace pptxrw {

/// Brings pages and shapes out of a package into a presentation that people work on.
class PageImport {
public:
    PageImport(KPresentation *target, std::unique_ptr<opc::Package> package);
    ~PageImport();

    HRESULT slides(int position, IMaster *design, IPresentation *origin);
    HRESULT designs(int position);
    /// `index` is one among the layouts of all masters.
    HRESULT layouts(int index, IMaster *master);
    HRESULT shapes(VynShapeTree *page, std::vector<drawing::AbstractShape *> *added);

    QSize sourceSize() const { return m_contents.slideSize; }

private:
    struct Scratch;

    void readSource();
    /// The page of the target that the part was written from; null when it came from elsewhere or is gone.
    ISlideBase *original(const QString &part) const;
    /// The whole package as a presentation of its own.
    Scratch &scratch();
    void adoptDesign(ISlideBase *page);
    ISlideBase *pageOf(const QString &part);

    /// source: the page that they lay on, if it is known.
    HRESULT shapesFrom(ISlideBase *source, VynShapeTree *page, std::vector<drawing::AbstractShape *> *added);
    SlideMark guestOf(const QString &slidePart) const;
    QString masterPartOf(const QString &layoutPart) const;
    IMaster *masterFor(const QString &masterPart);
    ISlideLayout *layoutFor(const QString &layoutPart);
    ISlideLayout *layoutIn(IMaster *design, const QString &layoutPart);
    IMaster *newMaster(const QString &part, int position);
    ISlideLayout *newLayout(const QString &layoutPart, IMaster *master, int index);
    QString layoutPartOf(const QString &slidePart) const;

    KPresentation *m_target;
    std::unique_ptr<opc::Package> m_package;
    DeckReader m_reader;
    const DeckReader::Contents m_contents;
    QHash<QString, int> m_idsThere; ///< of pages where they were copied, by part
    QHash<QString, int> m_sourceIds; ///< the same; empty for packages from elsewhere
    QString m_origin; ///< the presentation that they come from, for markOfGuest; empty: this one, or unknown
    bool m_keepsLook = false; ///< texts look as they did, also elsewhere in the same presentation
    QHash<QString, ISlideLayout *> m_layouts; ///< found or made, by part
    QHash<QString, IMaster *> m_masters;
    std::unique_ptr<Scratch> m_scratch;
};

}
