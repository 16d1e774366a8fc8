#pragma once
#include "core/drawing/fetcher.h"
#include "vyn/io/content/export_env.h"
#include "vyn/model/shapes/fit_text.h"

#include <unordered_set>

class TellingSteps;
class VynIndividualShape;
struct ToldForm;
namespace drawing {
class GroupShape;
class ShapeTree;
}
namespace objtable {
class TableGraphic;
}

/// Tells the drawing of one page in the words of old formats.
class KExportClient {
public:
    enum class Colors { OfPage, OfCurrentSlide };
    KExportClient(KVynExportEnv &env, KContentWriter &out, TellingSteps &steps, ISlideBase *page, Colors colors);
    KExportClient(const KExportClient &) = delete;

    /// Background and shapes, each of these in a step that follows: pictures of hundreds may take minutes. Layouts come with the
    /// placeholders that they take from their master.
    void writeDrawing();

private:
    void writeBackground();
    void writeShape(drawing::AbstractShape *shape);
    void writeGroup(drawing::GroupShape *group);
    void WriteShapeAttributes(drawing::AbstractShape *shape, KAttributes &list);
    void writePlaceholder(const VynIndividualShape *shape, KAttributes &list);
    void WriteShapeAnchor(const QRectF &place, double rotation, KAttributes &list);
    void writeFormats(VynIndividualShape *shape, const ToldForm &form, KAttributes &list);
    void writeGeometry(const VynIndividualShape *shape, const ToldForm &form, KAttributes &list);
    void writeArt(drawing::AbstractTextFrame *frame, const QSizeF &size, KAttributes &list);
    void writePicture(drawing::AbstractShape *shape, KAttributes &list);
    void writeShapeMedia(drawing::AbstractShape *shape, KAttributes &list);
    void writeShapeOleObject(drawing::AbstractShape *shape, KAttributes &list);
    void WriteTable(objtable::TableGraphic *table, const QRectF &place);
    void WriteShapeText(drawing::AbstractTextFrame *frame, int type);
    std::vector<drawing::AbstractShape *> shapesOfLayout() const;
    bool holdsLines(const drawing::AbstractShape *shape);

    KVynExportEnv &m_env;
    KContentWriter &m_out;
    TellingSteps &m_steps;
    ISlideBase *const m_page;
    const bool m_isRecolored;
    int m_depth = 0; ///< groups around the shape
    double m_timeToFit = MomentToFit::Seconds; ///< left for the page's texts
    const drawing::ShapeTree *m_linesOf = nullptr;
    std::unordered_set<unsigned> m_docks; ///< shapes of that tree which hold lines
};

/// What old formats can only show as a picture, beside which newer readers find the shape itself.
bool isShownAsPicture(const drawing::AbstractShape *shape);
/// Formats of fills, lines and shadows by the numbers that they have in old files, with gradients and pictures of fills.
/// size: of what a picture covers, in EMU; without one it is told as it is stored.
void addFormats(KVynExportEnv &env, KContentWriter &out, const drawing::FillFetcher &fill, const drawing::OutlineFetcher &line,
    const drawing::EffectListFeather &effects, KAttributes &list, const QSizeF &size = {});
