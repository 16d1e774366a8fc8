#pragma once
// A table in one pane: pointer and keys select cells, go from cell to cell and move lines. Texts edit themselves.
#include "core/base/com_object.h"
#include "core/edit/alike_texts.h"
#include "core/layer/layer_control.h"
#include "core/layer/rubber_band.h"
#include "core/text/text_target.h"
#include "vyn/tables/model/cell_range.h"

class KDgTxCmds;
namespace drawing {
class TextSelection;
}

namespace objtable {

class TableGraphic;
class TableSelection;
class TableVisual;

class VynObjTableControl final : public DefaultLayerControl, public ISelectedTexts {
public:
    VynObjTableControl(AbstractLayer *layer, AbstractContext *context);
    ~VynObjTableControl() override;

    TableGraphic *table();
    TableVisual *tableVisual();
    TableSelection *tableSelection();
    /// Selected, or edited; else empty.
    KObjTableCellRange selectedCells();
    void selectCells(const KObjTableCellRange &cells);
    /// What is typed next still goes where people were.
    void selectAllCells();
    /// The edited text, else those of all selected cells.
    TextTarget selectedTexts(bool forChange) override;
    bool hasSelectedTexts() override { return true; }
    /// Selects the text in it, so that typing replaces it.
    void editCell(int row, int column);
    void placeCaret(int row, int column, bool atEnd);
    /// Whoever writes with the table itself selected goes on in its first cell.
    void startWriting();
    void endCellTextEditing();

    AbstractVisualFactory *getVisualFactory() override;
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT onWideChar(ULONG character) override;
    bool canDropText(const QMimeData *data) override;
    HRESULT onDropText(const QPointF &point, const QMimeData *data) override;

private:
    enum Drag { NoDrag, CellText, Cells, Rows, Columns, RowBorder, ColumnBorder };

    bool isBorderToMove(int hitCode);
    HRESULT press(const QPointF &point, ZAV_ShiftState shift);
    HRESULT drag(const QPointF &point);
    HRESULT release(const QPointF &point, ZAV_ShiftState shift);
    HRESULT rightClick(ZAV_MouseEvent event, const QPointF &point);
    void start(Drag drag);
    bool hasDraggedLine();
    void finish();
    void setCursorForHit(int code);
    bool moveCaretToNeighbourCell(const KObjTableCellRange &from, ULONG key);
    void tabToCell(const KObjTableCellRange &from, bool back);
    bool isEditable();
    KObjTableCellRange cellsFromAnchor();
    void findAnchor();
    void selectFromAnchor();
    /// The selection reaches from where it began to this cell.
    void extendTo(int row, int column);
    void extendRangeByArrow(ULONG key);
    HRESULT showCellPopupMenu();
    HRESULT keyForCells(ULONG key, ZAV_ShiftState shift);
    drawing::TextSelection *editedText();

    /// The line that is being moved.
    struct Line : zbase::KFakeUnknown<IRubberDrawer> {
        explicit Line(VynObjTableControl *control)
            : control(control)
        {
        }
        HRESULT draw(zpt::PainterExt *painter) override;
        VynObjTableControl *const control;
        QPointF place;
    };

    std::unique_ptr<KDgTxCmds> m_textCommands;
    Drag m_drag = NoDrag;
    QPointF m_press;
    bool m_isOnlyPressed = false; ///< no drag has begun
    int m_border = 0, m_taken = 0; ///< the line that is moved, and the row or column in which it was taken
    struct Place {
        int row = 0, column = 0;
    } m_anchor, m_far; ///< between which the selected cells lie
    KObjTableCellRange m_left; ///< for all cells
    drawing::AlikeTexts m_alikeTexts;
    Line m_line { this };
};

/// The table that the user works on in a pane: its control, or null. The table's frame may be all that is selected.
VynObjTableControl *activeTable(AbstractLayerControl *pane);

}
