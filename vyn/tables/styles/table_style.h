#pragma once
// What a table's style says of the look of its parts.
#include "core/base/ptr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/drawing/theme.h"
#include "core/store/raw_parts.h"

#include <QByteArray>
#include <QHash>
#include <QString>

#include <array>
#include <map>
#include <memory>

struct IPresentation;
namespace dml {
struct ReadContext;
}
namespace zav {
class KStyleSheet;
}

namespace objtable {

/// One line: of its own, or one of the theme's in some colour.
struct LineProp {
    drawing::Outline outline;
    drawing::StyleMatrixReference reference; ///< counts while the outline says nothing; number 0: none

    bool isNull() const { return outline.isNull() && !reference.index(); }
    bool isReference() const { return outline.isNull() && reference.index(); }
};

struct TablePartStyle {
    enum Side { Left, Top, Right, Bottom, InsideH, InsideV, FallingDiagonal, RisingDiagonal, SideCount };

    bool hasFill() const { return !fill.isNull() || fillReference.index(); }
    drawing::Fill fill;
    drawing::StyleMatrixReference fillReference; ///< counts while the fill says nothing
    std::array<LineProp, SideCount> lines;
    int bold = -1, italic = -1; ///< -1: not said
    drawing::Color textColor;
    QByteArray cell3D; ///< the relief of cells, which isn't painted, as it stands in files
    std::array<int, 3> fonts { -1, -1, -1 }; ///< ids of Latin, East Asian and complex scripts; -1: not said
};

struct TableStyle {
    enum Part {
        WholeTable,
        Band1H,
        Band2H,
        Band1V,
        Band2V,
        FirstCol,
        LastCol,
        FirstRow,
        LastRow,
        NeCell,
        NwCell,
        SeCell,
        SwCell,
        PartCount
    };

    /// Null when the style says nothing of it.
    const TablePartStyle *part(Part which) const { return parts[which].get(); }
    /// The first of some lines that is set.
    struct Place {
        Part part;
        TablePartStyle::Side side;
    };
    bool findLine(std::initializer_list<Place> places, LineProp &out) const;
    /// Which part says it of a text; null: none does.
    struct TextParts {
        const TablePartStyle *bold = nullptr, *italic = nullptr, *color = nullptr, *fonts = nullptr;
    };
    /// These formats for the texts of cells; the same object for the same parts.
    zav::KStyleSheet *textOf(const TextParts &from) const;

    QByteArray id; ///< a GUID in braces
    QString name;
    int index = -1; ///< in the gallery; -1 for styles that came with a file
    QByteArray markup; ///< as it stands in files

    drawing::Fill background;
    drawing::StyleMatrixReference backgroundReference;
    drawing::EffectList effects;
    drawing::StyleMatrixReference effectReference;
    std::array<std::unique_ptr<TablePartStyle>, PartCount> parts;

private:
    mutable std::map<std::array<const TablePartStyle *, 4>, zbase::tv_stdptr<zav::KStyleSheet>> m_texts;
};
using TableStylePtr = std::shared_ptr<const TableStyle>;

/// Stands on a:tblStyle.
TableStylePtr readTableStyle(dml::ReadContext &);
/// The same from markup alone. part: its pictures hang on it. Null when the markup is broken.
TableStylePtr readTableStyle(const dml::ReadContext &, const QString &part, const QByteArray &markup);
/// Stands on a style that a table says for itself. Files list it from then on, where its id may mean another.
TableStylePtr readOwnTableStyle(dml::ReadContext &);
/// All that a part of the package lists, by their ids in capitals. The context needs to stand nowhere.
using TableStyles = QHash<QByteArray, TableStylePtr>;
TableStyles readTableStyles(const dml::ReadContext &, const QString &part);

namespace TableStyleManager {
/// What new tables get, and what tables look like that name no style.
constexpr char Default[] = "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}";
/// The same on dark slides, where that one would glare: lines and faint bands.
constexpr char DefaultOnDark[] = "{3B4B98B0-60AC-42C2-AFA5-B58CD77FA1E5}";
constexpr char Plain[] = "{5940675A-B579-460E-94D1-54222C63F5DA}";

/// One that every presentation knows; null for others.
TableStylePtr find(const QByteArray &id);
/// Those that the file of a presentation defines, maybe otherwise than everybody knows them, and those that tables brought along since: all
/// tables that have them will look so.
TableStyles stylesOf(IPresentation *presentation);
/// One of these; null for others.
TableStylePtr find(IPresentation *presentation, const QByteArray &id);
/// The style as another presentation has it, which knows other fonts. Null where its file won't have it, as its pictures stayed behind.
TableStylePtr broughtTo(IPresentation *presentation, const TableStyle &style);
/// Where the presentation keeps that list; null: there was none.
const zav::RawParts::Part *listIn(const zav::RawParts &presentation);
/// In the order of the gallery.
const std::vector<TableStylePtr> &all();
/// By its place there; null for others.
TableStylePtr at(int index);
}

}
