#pragma once
// One place in the grid of a table. All places of a merged cell carry the same number; the first one holds the text.
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/text/text_services.h"
#include "vyn/model/text/table_cell_text.h"

#include <QSizeF>

namespace objtable {

class TableGraphic;

/// The lines of a cell.
enum CellPart : int { NoLine = 0, LeftLine, TopLine, RightLine, BottomLine, DownDiagonal, UpDiagonal, CellPartEnd };

/// What a cell says of its own look; null values leave it to the table's style.
class CellData : public ZavAtomData {
public:
    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new CellData(*this); }

    int index = -1;
    drawing::Fill fill;
    drawing::Outline lines[CellPartEnd];
};

class CellModel final : public AbstractAtomModel, public ITableCellText, public ITextColumn {
public:
    CellModel();
    /// A cell of its own, with the same data until one of them changes. Its text stays where it is.
    CellModel(const CellModel &other);

    int getModelType() const override;
    ZavAtomPtr &getAtom(int) override { return m_data; }
    TableGraphic *table() const;

    /// The number that all places of a merged cell share.
    int getIndex() const { return data().index; }
    void setIndex(int index);

    const drawing::Fill &fill() const { return data().fill; }
    bool hasFill() const { return !data().fill.isNull(); }
    /// A null fill leaves it to the style again.
    void setFill(const drawing::Fill &fill);
    const drawing::Outline &line(CellPart part) const { return data().lines[part]; }
    bool hasLine(CellPart part) const { return !data().lines[part].isNull(); }
    void setLine(CellPart part, const drawing::Outline &line);

    /// Null for places that a merged cell covers.
    VynObjTableTextFrame *textFrame() const;
    VynObjTableTextFrame *makeTextFrame();
    void removeTextFrame();
    /// The text and its arrangement go over to this place.
    void takeTextFrame(CellModel *from);

    /// Fill, diagonals and the arrangement of the text; also the lines around it if wanted. Not the text.
    void copyLook(const CellModel &source, bool withLines);
    /// The formats that the end of the other text has.
    void continueText(const CellModel &source);

    zav::KStyleSheet *cellStyleSheet() override;
    zav::KStyleSheet *tableStyleSheet() override { return nullptr; }
    void ensureWidth(int width) override;
    bool beginsAtRight() const override;

    void notifyModelChanged(unsigned hint) override;

    /// The size that the cell had when it was last known how its picture lies in it. Empty: not known. EMU.
    const QSizeF &pictureRoom() const { return m_pictureRoom; }
    void setPictureRoom(const QSizeF &room) { m_pictureRoom = room; }

    /// How high its text makes it at a width, in twips; -1 when that must be found out.
    int knownHeight(int width) const { return width == m_measuredWidth ? m_neededHeight : -1; }
    void setKnownHeight(int width, int height) { m_measuredWidth = width, m_neededHeight = height; }
    void forgetHeight() { m_neededHeight = -1; }

private:
    const CellData &data() const { return *static_cast<const CellData *>(m_data.get()); }
    CellData &edit(unsigned hint);

    ZavAtomPtr m_data;
    int m_measuredWidth = -1, m_neededHeight = -1;
    QSizeF m_pictureRoom;
};

}
