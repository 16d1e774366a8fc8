/*
 * Keeps what one place in a table's grid says of itself and tells the table when that changes.
 * Setters skip equal values and write through edit(), which calls the change log before anything
 * is written. Change notices are sorted into mere looks and things that can alter the height of
 * the text. The text frame hangs below the model as its first child, and the functions for texts
 * make, move or drop that child.
 */
#include "vyn/tables/model/cell_model.h"

#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"

namespace objtable {

// The cast is not checked at run time, so the other data must be that of a cell, too. Null counts
// as unequal.
bool CellData::isEqual(const ZavAtomData *other) const
{
    const auto *that = static_cast<const CellData *>(other);
    return that && index == that->index && fill == that->fill
        && std::equal(std::begin(lines), std::end(lines), std::begin(that->lines));
}

CellModel::CellModel()
    : m_data(new CellData)
{
}

// Measured height and picture room are not taken over: they start as unknown and empty.
CellModel::CellModel(const CellModel &other)
    : AbstractAtomModel()
    , ITableCellText()
    , ITextColumn()
    , m_data(other.m_data)
{
}

int CellModel::getModelType() const
{
    return ModelType::TableCell;
}

TableGraphic *CellModel::table() const
{
    return dynamic_cast<TableGraphic *>(getParent());
}

bool CellModel::beginsAtRight() const
{
    return table() && table()->uses(RightToLeft);
}

CellData &CellModel::edit(unsigned hint)
{
    // The data is fetched after the logging, so that a write lands in what m_data holds by then.
    logPropertyChange(0, m_data.get(), hint);
    return *static_cast<CellData *>(m_data.get());
}

void CellModel::setIndex(int index)
{
    if (index == getIndex())
        return;
    edit(ChangeHint::Everything).index = index;
    if (TableGraphic *table = this->table())
        table->markNeedAutoFit();
}

void CellModel::setFill(const drawing::Fill &fill)
{
    if (!(fill == data().fill))
        edit(ChangeHint::Fill).fill = fill;
}

void CellModel::setLine(CellPart part, const drawing::Outline &line)
{
    if (!(line == data().lines[part]))
        edit(ChangeHint::Outline).lines[part] = line;
}

// ---------------------------------------------------------------------------------------------------------------- text

VynObjTableTextFrame *CellModel::textFrame() const
{
    return static_cast<VynObjTableTextFrame *>(getChild(0));
}

VynObjTableTextFrame *CellModel::makeTextFrame()
{
    return getChildCount() ? textFrame() : adopt<VynObjTableTextFrame>(this, new VynObjTableTextFrame);
}

void CellModel::removeTextFrame()
{
    if (AbstractModel *frame = getChild(0))
        removeChild(frame);
}

void CellModel::takeTextFrame(CellModel *from)
{
    // The reference keeps the frame alive between its two parents. This place loses its own text
    // even when the other has none to give.
    const ObjectRef<VynObjTableTextFrame> frame(from->textFrame());
    removeTextFrame();
    if (!frame)
        return;
    from->removeTextFrame();
    addChild(frame.get());
}

void CellModel::continueText(const CellModel &source)
{
    VynObjTableTextFrame *from = source.textFrame();
    if (!from || !from->textstream())
        return;
    VynObjTableTextFrame *own = makeTextFrame();
    own->setFrameProperties(*from);
    _synchronizeTextFontInfo(from, own);
}

void CellModel::copyLook(const CellModel &source, bool withLines)
{
    const CellData &look = source.data();
    CellData &own = edit(ChangeHint::Everything);
    own.fill = look.fill;
    m_pictureRoom = source.m_pictureRoom;
    // With lines this runs over all six, from LeftLine to UpDiagonal; without them, over the two
    // diagonals, which are numbered last.
    for (int part = withLines ? int(LeftLine) : int(DownDiagonal); part < CellPartEnd; ++part)
        own.lines[part] = look.lines[part];
}

zav::KStyleSheet *CellModel::cellStyleSheet()
{
    int row = 0, column = 0;
    const TableGraphic *table = this->table();
    return table && table->find(this, &row, &column) ? TableProperties(table).textStyle(row, column) : nullptr;
}

void CellModel::ensureWidth(int width)
{
    TableGraphic *table = this->table();
    int row = 0, column = 0;
    if (!table || !table->find(this, &row, &column))
        return;
    const int last = table->area(row, column).endCol;
    BordersPos borders = table->columnBorders();
    // A cell from 100 to 400 that needs 350 lacks 50. Its last column takes them and the borders
    // behind move along, so the other columns keep their widths.
    const int missing = width - (borders[size_t(last)] - borders[size_t(column)]);
    if (missing <= 0)
        return;
    for (size_t i = size_t(last); i < borders.size(); ++i)
        borders[i] += missing;
    table->setColumnBorders(std::move(borders));
}

void CellModel::notifyModelChanged(unsigned hint)
{
    AbstractAtomModel::notifyModelChanged(hint);
    TableGraphic *table = this->table();
    if (!table)
        return;
    // Texts make their row grow, and lines are shared with the cells around. The texts of these stay as they are.
    constexpr unsigned Looks = ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects;
    // A new fill alone keeps the measured height. Other bits of Everything, a text or a theme
    // change throw it away and ask for a new fit.
    const bool isText = hint & ((ChangeHint::Everything & ~Looks) | ChangeHint::Text | ChangeHint::Theme);
    if (isText) {
        forgetHeight();
        table->markNeedAutoFit(this);
    }
    table->notifyModelChanged((hint & Looks) | (isText ? unsigned(ChangeHint::Text) : 0));
}

}
