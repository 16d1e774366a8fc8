#pragma once
// A table: its grid, its cells and its style.
#include "core/base/units.h"
#include "core/drawing/format_item.h"
#include "core/drawing/shape_face.h"
#include "core/layer/layer.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_range.h"
#include "vyn/tables/styles/table_style.h"

#include <QSizeF>

#include <functional>
#include <utility>

namespace objtable {

/// Which parts of the table its style treats apart.
enum KTableStyleOptions : unsigned {
    UseFirstRow = 1,
    UseFirstCol = 2,
    UseLastRow = 4,
    UseLastCol = 8,
    UseBandRow = 16,
    UseBandCol = 32,
    RightToLeft = 64, ///< the first column stands at the right
    NewTableOptions = UseFirstRow | UseBandRow,
};

/// The lines of the grid from 0 on. EMU.
using BordersPos = std::vector<int>;

class TableData : public ZavAtomData {
public:
    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new TableData(*this); }

    BordersPos rows { 0 }, columns { 0 };
    /// What files keep for each row and column and nobody here reads, such as the ids by which others find them.
    std::vector<QByteArray> rowExtras, columnExtras;
    drawing::Fill background;
    drawing::EffectList effects;
    QByteArray styleId;
    TableStylePtr style;
    unsigned options = 0;
};

class TableGraphic final : public AbstractAtomModel,
                           public DefaultLayer,
                           public drawing::IShapeContent,
                           public IFormattedContent,
                           public IColoredContent,
                           public ILetteredContent,
                           public IArrivingContent,
                           public ILinedContent {
public:
    static std::atomic<int> s_class_type_counter;
    static constexpr int NarrowestColumn = 208280; ///< EMU

    TableGraphic();
    ~TableGraphic() override;

    int getModelType() const override;
    int getLayerType() const override;
    ZavAtomPtr &getAtom(int) override { return m_data; }
    AbstractSelection *createSelection(int selectionId) override;
    AbstractModel *cloneContent(drawing::AbstractShape *host) override;
    void notifyModelChanged(unsigned hint) override;
    std::vector<drawing::AbstractTextFrame *> innerTexts() override { return textsIn(wholeRange()); }
    void followFrame(const QSizeF &size) override;
    FormatTargetPtr formats(FormatsFor who) override;
    void keepSeen(const drawing::SchemeColorInterpreter &before, const Ground &behind) override;
    void fitLetters() override;
    void arrived() override;
    /// Those of its style stay with it unless the table becomes far smaller.
    void scaleLines(double factor) override;
    bool setLaidOutLater(bool isLater) override { return std::exchange(m_isLaidOutLater, isLater); }
    /// The frame follows rows that grew with their text.
    void onSelfAfterTransaction(ZavTransactionType type) override;

    /// Empty cells of that many rows and columns, which share the size. EMU.
    void initialize(int rows, int columns, const QSize &size);
    drawing::AbstractShape *frame() const;

    // --- The grid
    int getRowCount() const { return int(data().rows.size()) - 1; }
    int getColCount() const { return int(data().columns.size()) - 1; }
    KObjTableCellRange wholeRange() const { return { 0, getRowCount(), 0, getColCount() }; }
    /// Null outside of the grid.
    CellModel *slot(int row, int column) const;
    /// -1 outside of the grid.
    int getIdxOfCell(int row, int column) const;
    /// All places of the cell that covers this one.
    KObjTableCellRange area(int row, int column) const;
    /// Of all places at once, row by row.
    std::shared_ptr<const std::vector<KObjTableCellRange>> areas() const;
    /// The place that holds the text of the cell that covers this one.
    CellModel *cellAt(int row, int column) const;
    /// Where a cell lies; its first place.
    bool find(const AbstractModel *cell, int *row, int *column) const;
    /// The cells that touch the range, each once, row by row.
    std::vector<CellModel *> cellsIn(const KObjTableCellRange &range) const;
    std::vector<drawing::AbstractTextFrame *> textsIn(const KObjTableCellRange &range) const;
    /// Grown until it cuts through no cell.
    KObjTableCellRange expanded(KObjTableCellRange range) const;
    int newIndex() { return m_nextIndex++; }

    // --- Sizes
    const BordersPos &rowBorders() const { return data().rows; }
    const BordersPos &columnBorders() const { return data().columns; }
    void setRowBorders(BordersPos borders);
    void setColumnBorders(BordersPos borders);

    const QByteArray &rowExtra(int row) const;
    const QByteArray &columnExtra(int column) const;
    void setExtras(std::vector<QByteArray> rows, std::vector<QByteArray> columns);

    // --- Style
    TableStylePtr style() const;
    const QByteArray &styleId() const { return data().styleId; }
    /// As the presentation has it, so that others will see the same; else as everybody knows it.
    void setStyle(const QByteArray &id);
    /// Null: one that every presentation knows, by its id.
    void setStyle(const QByteArray &id, TableStylePtr style);
    unsigned options() const { return data().options; }
    void setOptions(unsigned options);
    bool uses(KTableStyleOptions option) const { return data().options & option; }
    const drawing::Fill &background() const { return data().background; }
    void setBackground(const drawing::Fill &fill);
    const drawing::EffectList &effects() const { return data().effects; }
    void setEffects(const drawing::EffectList &effects);

    // --- Layout, in twips: rows grow with their text. The same for all views, found by the first that asks.
    const std::vector<int> &rowPositions() const { return m_rowPositions; }
    const std::vector<int> &columnPositions() const { return m_columnPositions; }
    /// Where a place between the columns is seen, and back.
    double shownX(double x) const;
    bool needAutoFit() const { return m_needsLayout; }
    bool isLaidOutLater() const { return m_isLaidOutLater; }
    void markNeedAutoFit();
    /// Only the text of one cell changed.
    void markNeedAutoFit(const CellModel *cell);
    /// By how much each row is too low for the cells that lie in it alone, in twips; -1 where that must be found out.
    std::vector<int> rowsLack() const;
    void setRowsLack(std::vector<int> lack) { m_rowsLack = std::move(lack); }
    /// More than the text or the look of single cells: all texts may look different.
    static bool changesTexts(unsigned hint);
    void setLayout(std::vector<int> rows);
    /// Lays the table out by the view that is at hand.
    void ensureLayout();
    /// As it is seen; what nobody has laid out, as its grid says. EMU.
    QSizeF sizeOf(const CellModel *cell) const;
    /// For pictures of which it isn't known yet.
    void notePictureRooms();

private:
    /// Pictures that lay in their cells as usual do so again after these got another size.
    void fitPictures();
    const TableData &data() const { return *static_cast<const TableData *>(m_data.get()); }
    TableData &edit(unsigned hint);

    ZavAtomPtr m_data;
    int m_nextIndex = 0;
    bool m_needsLayout = true, m_mayHavePictures = true, m_isLaidOutLater = false;
    std::vector<int> m_rowPositions, m_columnPositions, m_rowsLack;
    mutable std::shared_ptr<const std::vector<KObjTableCellRange>> m_areas; ///< null: not known
};

/// Lays out the cells of a range anew with one step of notifications around the change.
class TableChange {
public:
    explicit TableChange(TableGraphic *table);
    ~TableChange();
    TableChange(const TableChange &) = delete;
    TableChange &operator=(const TableChange &) = delete;

private:
    TableGraphic *const m_table;
    bool m_wasLater;
};

}
