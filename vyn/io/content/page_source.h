#pragma once
#include "vyn/io/content/export_client.h"
#include "vyn/io/content/telling_steps.h"
#include "vyn/io/filters/presentation_module.h"

#include <QColor>

#include <optional>
#include <unordered_map>
#include <vector>

namespace zav {
class RawParts;
}
struct IMaster;
struct ISlide;
struct ISlideLayout;
struct IKTags;

/// Tells the pages of a presentation.
class KPageSource {
public:
    KPageSource(KVynExportEnv &env, KContentWriter &out, TellingSteps &steps);

    /// Masters, those of handouts and notes, and slides.
    void addSteps();

private:
    /// In steps that follow, as all that stands behind it on the page must.
    void writeDrawing(ISlideBase *page, KExportClient::Colors colors = KExportClient::Colors::OfPage);
    void writePageMaster(ISlideBase *master);
    void writeMaster(IMaster *master, int number);
    void writeLayoutAsMaster(ISlideLayout *layout, int masterNumber, int layoutNumber);
    QString uniqueMasterName(QString base);
    void findCopies();
    void writeCopy(size_t index);
    void writeSlide(ISlide *slide);
    void writeNotesSlide(ISlide *slide);
    void writeOwnColors(ISlideBase *page);
    void writeLaterTransition(ISlideBase *page);
    void writeSlideBaseAttributes(ISlideBase *page, KAttributes &list);
    void writeTransitionAttributes(ISlideBase *page, KAttributes &list);
    void writeComments(ISlide *slide, KAttributes &list);
    void writeDesign(ISlideBase *master);

    KVynExportEnv &m_env;
    KContentWriter &m_out;
    TellingSteps &m_steps;
    std::optional<KExportClient> m_drawing; ///< of the page that is being told
    QStringList m_names; ///< of all masters
    struct Copy {
        ISlideBase *original;
        ISlide *slide; ///< the first one in these colours
        std::vector<QRgb> colors;
    };
    std::vector<Copy> m_copies;
    std::unordered_map<ISlide *, int> m_copyNumbers;
};

/// Old formats have a layout's placeholders on its slides alone, so nothing else may lie on one that slides have.
bool isCarriedByMaster(ISlideLayout *layout);
/// One thing of a page in a small package; empty when there is none.
QByteArray pieceOf(ISlideBase *page, PresentationPiece piece);
/// What newer readers take in place of what is told otherwise.
void writePiece(KContentWriter &out, uint32_t tag, ISlideBase *page, PresentationPiece piece, int number = 0);
void writeTags(KContentWriter &out, IKTags *tags, KAttributes &list);
/// kept: of the document or a page.
void writeMacros(KContentWriter &out, const zav::RawParts &kept);
/// What a page shows of date, number, header and footer; of a master: what new pages show.
void headerFooterAttributes(ISlideBase *page, KAttributes &list);
