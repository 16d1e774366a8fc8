/*
 * Finds out whether a table would lose something when drawn cell by cell. Background and effects
 * of the table are asked first, as they settle the matter without a look at its cells; then the
 * cells' fills and texts are checked until one needs the picture. Nothing is changed here.
 */
#include "vyn/io/content/table_picture.h"

#include "core/drawing/theme_agent.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"

using namespace drawing;

// One departure from the neutral values is enough, such as a horizontal ratio of 0.5.
static bool isPlaced(const Fill &fill)
{
    return fill.type() == FillPicture
        && (!(fill.stretchRectangle() == RelativeRectangle()) || fill.tileHorizontalOffset() != 0 || fill.tileVerticalOffset() != 0
            || fill.tileHorizontalRatio() != 1 || fill.tileVerticalRatio() != 1 || fill.tileFlip() != TileFlipNone
            || fill.tileAlignment() != AlignTopLeft);
}

static bool needsPicture(AbstractTextFrame *frame)
{
    constexpr int DeepestLevel = 4;
    if (!frame || !frame->hasText() || frame->isMath())
        return false;
    const TextTarget text({ wholeText(frame) });
    const auto isOddRun = [](IKTextFont *font, const TextPiece &) {
        const Fill letters = font->GetTextFill();
        const Outline rim = font->GetTextOutline();
        const bool isPlain = letters.isNull() || letters.type() == FillSolid || letters.type() == FillNone;
        return isPlain && (!rim.hasFill() || rim.fill().type() == FillNone) ? S_OK : S_FALSE;
    };
    // A paragraph on level 4 passes, one on level 5 makes the whole table a picture.
    const auto isDeep = [](KTextParaBase *para, const TextPiece &) {
        return int(para->GetPropA(Pap::Level, nullptr, nullptr)) <= DeepestLevel ? S_OK : S_FALSE;
    };
    // Compared with S_FALSE, not with success: a reading that fails counts as having found nothing
    // odd.
    return text.readRuns(isOddRun) == S_FALSE || text.readParas(isDeep) == S_FALSE;
}

// The nearest answer wins: the table's own fill, even FillNone, hides that of the style, which in
// turn hides the style's reference into the theme. Index 0 refers to nothing.
static bool hasBackground(const objtable::TableGraphic *table, IThemeAgent *theme)
{
    if (!table->background().isNull())
        return table->background().type() != FillNone;
    const objtable::TableStylePtr style = table->style();
    if (!style || !style->background.isNull())
        return style && style->background.type() != FillNone;
    const unsigned reference = style->backgroundReference.index();
    return reference && theme && theme->fillAt(int(reference)).type() != FillNone;
}

bool expAsPicture(objtable::TableGraphic *table, IThemeAgent *theme)
{
    if (!table)
        return false;
    if (hasBackground(table, theme) || !table->effects().isNull())
        return true;
    for (const objtable::CellModel *cell : table->cellsIn(table->wholeRange())) {
        if (isPlaced(cell->fill()) || needsPicture(cell->textFrame()))
            return true;
    }
    return false;
}
