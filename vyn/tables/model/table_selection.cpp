/*
 * Holds the selected cells of a table beside the single selected sublayer of the base class, which
 * stands for the text of one cell. Each of the two ways to select clears the other first, so that
 * cells and text don't stand selected together. The range is kept as it was when selected and
 * measured against the table again at each reading.
 */
#include "vyn/tables/model/table_selection.h"

#include "core/layer/change_hints.h"
#include "vyn/tables/model/table_graphic.h"

namespace objtable {

namespace {

class TableSelectionData final : public IMVCSelectionData {
public:
    TableSelectionData(TableGraphic *table, const KObjTableCellRange &cells)
        : m_table(table)
        , m_cells(cells)
    {
    }
    void restoreSelection(int selectionId) override
    {
        auto *selection = static_cast<TableSelection *>(m_table->getSelection(selectionId));
        // The table may have shrunk since the copy was made. If nothing of the range is left,
        // selectCells() returns at once and the present selection stays.
        selection->selectCells(m_cells.intersected(m_table->wholeRange()));
    }
    IMVCSelectionData *clone() const override { return new TableSelectionData(*this); }

private:
    TableGraphic *m_table;
    KObjTableCellRange m_cells;
};

}

TableSelection::TableSelection(TableGraphic *table, int selectionId)
    : DefaultSingleSubLayerSelection(selectionId)
    , m_table(table)
{
}

void TableSelection::selectCells(const KObjTableCellRange &cells)
{
    if (cells.isEmpty())
        return;
    clearSelectionContent();
    if (AbstractSelection *above = selectionAbove())
        above->selectSubLayer(m_table, ReplaceSelection, true);
    // Only now, since clearSelectionContent() empties m_cells.
    m_cells = m_table->expanded(cells);
    fireSelectionEvent(m_table, SelectionJoined, m_table);
    m_table->notifyModelChanged(ChangeHint::Structure);
}

KObjTableCellRange TableSelection::cells() const
{
    const KObjTableCellRange whole = m_table->wholeRange();
    if (m_cells.isEmpty())
        return m_cells;
    // With rows 0 to 4 selected and only 3 rows left, the intersection differs from m_cells, and
    // the whole table is the answer.
    return m_cells.intersected(whole) == m_cells ? m_table->expanded(m_cells) : whole;
}

KObjTableCellRange TableSelection::range() const
{
    int row = 0, column = 0;
    const KObjTableCellRange cells = this->cells();
    AbstractLayer *text = const_cast<TableSelection *>(this)->getActiveSubLayer();
    if (cells.isEmpty() && text && m_table->find(text->getModel()->getParent(), &row, &column))
        return m_table->area(row, column);
    return cells;
}

IMVCSelectionData *TableSelection::createSeletionDataCopy()
{
    const KObjTableCellRange cells = this->cells();
    return cells.isEmpty() ? DefaultSingleSubLayerSelection::createSeletionDataCopy()
                           : new TableSelectionData(m_table, cells);
}

void TableSelection::clearSelectionContent()
{
    DefaultSingleSubLayerSelection::clearSelectionContent();
    // Without selected cells the table isn't told of a change.
    if (m_cells.isEmpty())
        return;
    m_cells = {};
    m_table->notifyModelChanged(ChangeHint::Structure);
}

bool TableSelection::hasSelectionContentInnerLayer()
{
    return !cells().isEmpty() || DefaultSingleSubLayerSelection::hasSelectionContentInnerLayer();
}

void TableSelection::_selectSubLayerSelf(AbstractLayer *layer, int option, bool inside)
{
    // Before the base class selects the layer, since this clears the base's content too.
    if (!m_cells.isEmpty())
        clearSelectionContent();
    DefaultSingleSubLayerSelection::_selectSubLayerSelf(layer, option, inside);
}

}
