#pragma once
#include "core/layer/selection.h"
#include "vyn/tables/model/cell_range.h"

namespace objtable {

class TableGraphic;

/// Either some cells of the table, or the text of one.
class TableSelection final : public DefaultSingleSubLayerSelection {
public:
    TableSelection(TableGraphic *table, int selectionId);

    /// Without the text that is being edited; empty while there are no selected cells.
    /// The whole table when some of the selected ones are gone.
    KObjTableCellRange cells() const;
    void selectCells(const KObjTableCellRange &cells);
    /// The selected cells, else the one whose text is edited; empty when neither.
    KObjTableCellRange range() const;

    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool hasSelectionContentInnerLayer() override;
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;

private:
    TableGraphic *m_table;
    KObjTableCellRange m_cells; ///< as they were selected
};

}
