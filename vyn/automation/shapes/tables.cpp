#include "vyn/automation/shapes/tables.h"

#include "core/base/units.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_creation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/tables/model/table_graphic.h"

#include <algorithm>

using namespace drawing;

bool isTableSize(int rows, int columns)
{
    constexpr int MostLines = 75;
    return rows >= 1 && columns >= 1 && rows <= MostLines && columns <= MostLines;
}

bool canHoldTable(int rows, int columns)
{
    constexpr int64_t MostCells = 20000;
    return rows >= 1 && columns >= 1 && int64_t(rows) * columns <= MostCells;
}

/// From 0: the first accent colour on which a table's light heads can be read. Many old decks begin with a pale one.
static int accentForHeads(IThemeAgent *theme)
{
    constexpr double Least = 1.6; // they are bold
    const auto shown = [theme](int color) { return Color(Color::SchemeColor(color)).toRgb(theme->colorInterpreter()); };
    for (int accent = Color::Accent1; theme && accent <= Color::Accent6; ++accent) {
        if (contrast(shown(accent), shown(Color::Light1)) >= Least)
            return accent - Color::Accent1;
    }
    return 0;
}

/// The one that somebody made the usual one, else what suits the slide.
static QByteArray styleForNewTables(ISlideBase *page)
{
    int index = -1;
    if (page)
        page->getPresentation()->getDefaultTableStyle(&index);
    const objtable::TableStylePtr chosen = objtable::TableStyleManager::at(index);
    if (chosen && chosen->id != objtable::TableStyleManager::Default)
        return chosen->id;
    IThemeAgent *theme = page ? page->getThemeAgent() : nullptr;
    const auto light = [theme](Color::SchemeColor color) { return Color(color).toRgb(theme->colorInterpreter()).lightnessF(); };
    const bool isDark = theme && light(Color::Background1) < light(Color::Text1);
    if (isDark)
        return objtable::TableStyleManager::DefaultOnDark;
    const auto &all = objtable::TableStyleManager::all(); // the same in the other accents follow
    const auto usual = std::find(all.begin(), all.end(), objtable::TableStyleManager::find(objtable::TableStyleManager::Default));
    return usual[accentForHeads(theme)]->id;
}

double letterSizeOf(const objtable::TableGraphic *table)
{
    const objtable::CellModel *cell = table->cellAt(0, 0);
    AbstractTextStream *text = cell && cell->textFrame() ? cell->textFrame()->ensureTextStream() : nullptr;
    zbase::tv_stdptr<KTextFontBase> font;
    int size = 0;
    if (!text || FAILED(text->GetCurTextFont(0, font.put(), nullptr)) || FAILED(font->GetSize(&size)) || !size)
        size = TxDefaultFontSize;
    return size / double(TwipsPerPoint);
}

/// Some masters have tiny letters for all but titles and lists. Text boxes go by the presentation there, and new tables with them.
static void giveLettersOfTextBoxes(objtable::TableGraphic *table)
{
    constexpr double FarSmaller = 0.6;
    const std::vector<AbstractTextFrame *> texts = table->textsIn(table->wholeRange());
    const auto *first = texts.empty() ? nullptr : dynamic_cast<const VynTextFrame *>(texts.front());
    const zav::KStyleSheet *sheet = first ? first->getDefaultTextStyleSheet() : nullptr;
    const ZVALUE *size = sheet && sheet->level(0, false) ? sheet->level(0, false)->bag()->ownValue(Chp::FontSize) : nullptr;
    const int usual = size && *size ? int(*size) : TxDefaultFontSize;
    if (textSizeOn(getSlideBase(table->frame())) || letterSizeOf(table) * TwipsPerPoint > FarSmaller * usual) // labels and posters have the master's
        return;
    zav::KPropertyBagRef letters(getDefaultTextPropTable());
    letters.set(Chp::FontSize, usual);
    for (AbstractTextFrame *text : texts)
        text->textstream()->SetTextProp({ 0, text->textstream()->GetLength() }, letters.get(), TxMerge, 0, 0, nullptr);
}

/// Rows, margins and lines are made for letters of 18 points. Those of slides as small as labels are far smaller.
static void fitToSmallLetters(objtable::TableGraphic *table, bool hasPlace)
{
    constexpr double Usual = 18, FarSmaller = 0.5;
    const double ratio = letterSizeOf(table) / Usual;
    if (ratio >= FarSmaller)
        return;
    for (AbstractTextFrame *text : table->textsIn(table->wholeRange())) {
        const QMargins inset = text->textInset();
        text->setTextInsetLeft(qRound(inset.left() * ratio));
        text->setTextInsetTop(qRound(inset.top() * ratio));
        text->setTextInsetRight(qRound(inset.right() * ratio));
        text->setTextInsetBottom(qRound(inset.bottom() * ratio));
    }
    table->scaleLines(ratio);
    if (hasPlace)
        return;
    objtable::BordersPos rows = table->rowBorders();
    for (int &row : rows)
        row = qRound(row * ratio);
    table->frame()->setExtents({ table->frame()->extents().width(), double(rows.back()) });
    table->setRowBorders(std::move(rows));
}

AbstractShape *CreateObjTable(KDynamicShapeFactory &factory, int rows, int columns, const QRectF *place, bool fillsPlaceholder)
{
    constexpr double RowHeight = 30, PartOfPage = 0.7; // points
    auto *frame = static_cast<VynIndividualShape *>(factory.createNormalShape(ShapeRect, false));
    if (!frame)
        return nullptr;
    if (place) {
        setPageRect(frame, *place);
    } else {
        const QSizeF page = pageSizeOf(frame);
        const QSizeF size(page.width() * PartOfPage, rows * RowHeight);
        const QRectF free = placeForNew(frame, size); // below the title
        setPageRect(frame, { (page.width() - size.width()) / 2, free.top(), size.width(), free.height() });
        if (fillsPlaceholder && fillEmptyPlaceholder(frame, PlaceholderTable)) {
            // It starts where the placeholder does, but is no higher than its rows.
            const QRectF area = placeOf(*frame);
            frame->setOffset(area.topLeft());
            frame->setExtents(QSizeF(area.width(), rows * RowHeight * EmuPerPoint));
        }
    }
    auto *table = adopt<objtable::TableGraphic>(frame, new objtable::TableGraphic);
    table->setOptions(objtable::NewTableOptions);
    table->setStyle(styleForNewTables(const_cast<ISlideBase *>(getSlideBase(frame))));
    table->initialize(rows, columns, frame->extents().toSize());
    // Empty cells are as high as a line of their text, as they are when the file is opened again.
    for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
        text->ensureTextStream();
    giveLettersOfTextBoxes(table);
    fitToSmallLetters(table, place);
    return frame;
}
