#pragma once
#include "vyn/io/content/export_env.h"
#include "vyn/io/filters/presentation_module.h"

#include <QColor>

#include <deque>
#include <functional>
#include <unordered_map>
#include <vector>

namespace zav {
class RawParts;
}
struct IMaster;
struct ISlide;
struct ISlideLayout;
struct IKTags;

/// What is told at once. Once telling has failed, only those follow that close what is open.
struct TellingStep {
    std::function<void()> tell;
    bool closes = false;
};

/// Tells the pages of a presentation.
class KPageSource {
public:
    KPageSource(KVynExportEnv &env, KContentWriter &out);

    /// Masters, those of handouts and notes, and slides, each in a step of its own.
    void addSteps(std::deque<TellingStep> &steps);

private:
    void writePageMasters();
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
