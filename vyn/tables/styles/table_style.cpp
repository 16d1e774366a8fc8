/*
 * Turns the markup of table styles into TableStyle objects and answers from them. Reading goes
 * down level by level: the children of a style pick a part or the background, the children of a
 * part give text, borders and fill, and a helper reads the element that the reader stands on when
 * it is called. Styles from a file's list and those that a table says for itself go through the
 * overload on bytes, which opens its own reader and keeps the markup. Styles are handed out as
 * const, though asking for text formats still fills a cache in them.
 */
#include "vyn/tables/styles/table_style.h"

#include "core/chart/markup_node.h"
#include "core/drawing/dl_values.h"
#include "core/markup/dml.h"
#include "core/markup/dml_names.h"
#include "core/text/font_table.h"
#include "core/text/text_styles.h"

#include <QUuid>

using namespace drawing;
using namespace dml;

namespace objtable {

// The order of the places is their rank, so callers put the strongest first. A part that is
// missing, or whose line there is null, is passed over and the next place gets asked. When nothing
// is found, `out` stays as it was.
bool TableStyle::findLine(std::initializer_list<Place> places, LineProp &out) const
{
    for (const Place &place : places) {
        const TablePartStyle *part = this->part(place.part);
        if (part && !part->lines[place.side].isNull()) {
            out = part->lines[place.side];
            return true;
        }
    }
    return false;
}

// The result is an index into TableStyle::parts. -1 also comes for the background's element, which
// readTableStyle handles apart.
static int partOf(uint64_t name)
{
    switch (name) {
    case "wholeTbl"_x:
        return TableStyle::WholeTable;
    case "band1H"_x:
        return TableStyle::Band1H;
    case "band2H"_x:
        return TableStyle::Band2H;
    case "band1V"_x:
        return TableStyle::Band1V;
    case "band2V"_x:
        return TableStyle::Band2V;
    case "firstCol"_x:
        return TableStyle::FirstCol;
    case "lastCol"_x:
        return TableStyle::LastCol;
    case "firstRow"_x:
        return TableStyle::FirstRow;
    case "lastRow"_x:
        return TableStyle::LastRow;
    case "neCell"_x:
        return TableStyle::NeCell;
    case "nwCell"_x:
        return TableStyle::NwCell;
    case "seCell"_x:
        return TableStyle::SeCell;
    case "swCell"_x:
        return TableStyle::SwCell;
    }
    return -1;
}

// The result is an index into TablePartStyle::lines, or -1 for a name that is no side.
static int sideOf(uint64_t name)
{
    switch (name) {
    case "left"_x:
        return TablePartStyle::Left;
    case "top"_x:
        return TablePartStyle::Top;
    case "right"_x:
        return TablePartStyle::Right;
    case "bottom"_x:
        return TablePartStyle::Bottom;
    case "insideH"_x:
        return TablePartStyle::InsideH;
    case "insideV"_x:
        return TablePartStyle::InsideV;
    case "tl2br"_x:
        return TablePartStyle::FallingDiagonal;
    case "tr2bl"_x:
        return TablePartStyle::RisingDiagonal;
    }
    return -1;
}

static StyleMatrixReference readReference(dml::ReadContext &c)
{
    // Read in a statement of its own: as two arguments of one call, number and colour could be
    // read in either order.
    const unsigned index = unsigned(c.xml.integer(xml::nameCode("idx")));
    return StyleMatrixReference(index, dml::readColorInside(c));
}

static void readLines(dml::ReadContext &c, TablePartStyle &part)
{
    // The outer element tells the side, the one inside it whether the line is a reference or an
    // outline. If both are there both are kept, and LineProp lets the outline win.
    for (xml::Children border(c.xml); border.next();) {
        const int side = sideOf(c.xml.name());
        // The side is tested first, so an unknown border never gets to index the array with -1.
        for (xml::Children line(c.xml); side >= 0 && line.next();) {
            LineProp &own = part.lines[size_t(side)];
            if (c.xml.name() == "lnRef"_x)
                own.reference = readReference(c);
            else if (c.xml.name() == "ln"_x)
                own.outline = readOutline(c);
        }
    }
}

static std::unique_ptr<TablePartStyle> readPart(dml::ReadContext &c)
{
    auto part = std::make_unique<TablePartStyle>();
    // Three answers: -1 when the attribute is absent, 1 for "on", else 0. A plain bool would lose
    // the difference between off and not said.
    const auto flag = [&c](uint64_t name) { return c.xml.has(name) ? c.xml.code(name) == "on"_x : -1; };
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "tcTxStyle"_x) {
            part->bold = flag("b"_x);
            part->italic = flag("i"_x);
            // The colour inside a font reference is only second choice. It waits here until all
            // children are read, so the order of the elements doesn't matter.
            Color font;
            for (xml::Children text(c.xml); text.next();) {
                if (isColor(c.xml)) {
                    part->textColor = readColor(c);
                } else if (c.xml.name() == "fontRef"_x) {
                    using namespace TxThemeFont;
                    // A reference sets all three scripts at once, while a font element sets them
                    // one by one. Both write the same array, so what comes later in the markup
                    // wins.
                    if (c.xml.code("idx"_x) == "major"_x)
                        part->fonts = { MajorLatin, MajorAsian, MajorComplex };
                    else if (c.xml.code("idx"_x) == "minor"_x)
                        part->fonts = { MinorLatin, MinorAsian, MinorComplex };
                    font = readColorInside(c);
                } else if (c.xml.name() == "font"_x) {
                    for (xml::Children face(c.xml); face.next();) {
                        const uint64_t names[] = { "latin"_x, "ea"_x, "cs"_x };
                        // The names stand in the order of TablePartStyle::fonts, so the distance
                        // from the start is the index: "ea" gives 1, the East Asian font. Other
                        // children are passed over.
                        const auto *script = std::find(std::begin(names), std::end(names), c.xml.name());
                        if (script != std::end(names))
                            part->fonts[size_t(script - names)] = readFont(c);
                    }
                }
            }
            if (part->textColor.isEmpty())
                part->textColor = font;
        } else if (c.xml.name() == "tcStyle"_x) {
            for (xml::Children look(c.xml); look.next();) {
                if (c.xml.name() == "tcBdr"_x) {
                    readLines(c, *part);
                } else if (c.xml.name() == "fillRef"_x) {
                    part->fillReference = readReference(c);
                } else if (c.xml.name() == "fill"_x) {
                    // The fill proper is a child of this element, so the reader has to go one
                    // level down. With several children the last one counts.
                    for (xml::Children fill(c.xml); fill.next();)
                        part->fill = readFill(c);
                } else if (c.xml.name() == "cell3D"_x) {
                    part->cell3D = c.xml.fragment();
                }
            }
        }
    }
    return part;
}

static void readBackground(dml::ReadContext &c, TableStyle &style)
{
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "fillRef"_x:
            style.backgroundReference = readReference(c);
            break;
        case "effectRef"_x:
            style.effectReference = readReference(c);
            break;
        case "fill"_x:
            for (xml::Children fill(c.xml); fill.next();)
                style.background = readFill(c);
            break;
        case "effect"_x:
            for (xml::Children effect(c.xml); effect.next();)
                style.effects = readEffects(c);
            break;
        }
    }
}

// The key is the addresses of the four parts, not what they say, so parts must not change or be
// replaced once a text has asked. The caller gets a borrowed pointer; the cache holds the sheet.
zav::KStyleSheet *TableStyle::textOf(const TextParts &from) const
{
    // A reference into the map: the first asking makes an empty entry, and the assignment below
    // fills it for later ones.
    zbase::tv_stdptr<zav::KStyleSheet> &sheet = m_texts[{ from.bold, from.italic, from.color, from.fonts }];
    if (sheet)
        return sheet.get();
    sheet = zav::KStyleSheet::create(nullptr);
    // The last level is included, so that text at any depth gets the same formats.
    for (int level = 0; level <= TxMaxLevel; ++level) {
        zav::KStyle *style = sheet->ensureLevel(level, false);
        // The value goes over as it is, so callers must name a part here only if its flag isn't
        // -1. The same holds for italic.
        if (from.bold)
            style->setProperty(Chp::Bold, from.bold->bold);
        if (from.italic)
            style->setProperty(Chp::Italic, from.italic->italic);
        constexpr uint32_t scripts[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex };
        // The scripts are in the order of the fonts array. A font of -1 is left out, so a part
        // that names only a Latin font says nothing of the other two.
        for (size_t i = 0; from.fonts && i < std::size(scripts); ++i) {
            if (from.fonts->fonts[i] >= 0)
                style->setProperty(scripts[i], from.fonts->fonts[i]);
        }
        if (from.color) {
            DlFill *fill = DlFill::NewInstance(Fill(from.color->textColor));
            style->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(fill));
            // Gives up the reference that came with NewInstance, now that the property is set.
            fill->Release();
        }
    }
    return sheet.get();
}

TableStylePtr readTableStyle(dml::ReadContext &c)
{
    auto style = std::make_shared<TableStyle>();
    // Capitals here are what lets lookups by id.toUpper() find the style, however the file writes
    // its id.
    style->id = c.xml.string("styleId"_x).toUpper().toLatin1();
    style->name = c.xml.string("styleName"_x);
    for (xml::Children child(c.xml); child.next();) {
        const int part = partOf(c.xml.name());
        // If a part is there twice, the later one replaces the earlier as a whole; they aren't
        // merged.
        if (part >= 0)
            style->parts[size_t(part)] = readPart(c);
        else if (c.xml.name() == "tblBg"_x)
            readBackground(c, *style);
    }
    return style;
}

TableStylePtr readTableStyle(const dml::ReadContext &c, const QString &part, const QByteArray &markup)
{
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return nullptr;
    // Reads from the markup given, but takes package, pictures and fonts from the outer context,
    // whose own reader isn't moved.
    dml::ReadContext inner { reader, c.package, part, c.pictures };
    inner.fonts = c.fonts;
    // The object was made non-const just above and nobody else holds it yet, so it may still be
    // written to.
    const auto style = std::const_pointer_cast<TableStyle>(readTableStyle(inner));
    style->markup = markup;
    return style;
}

TableStylePtr readOwnTableStyle(dml::ReadContext &c)
{
    const QByteArray markup = c.xml.fragment();
    const auto root = chart::Node::parse(markup);
    if (!root)
        return nullptr;
    // Within a table the element has another name. With this one and an id it reads like a style
    // from a list.
    root->rename("a:tblStyle");
    // The id is derived from the markup as the table had it, so equal markup gives the same id
    // every time and such tables share one style in lists.
    root->setAttribute("styleId", QUuid::createUuidV5(QUuid(), markup).toString().toUpper());
    return readTableStyle(c, c.part, root->toFragment());
}

TableStyles readTableStyles(const dml::ReadContext &c, const QString &part)
{
    TableStyles styles;
    xml::Reader file(c.package->read(part));
    if (!file.readRoot())
        return styles;
    for (xml::Children child(file); child.next();) {
        // Each style is read from its own piece of markup, so a broken one is left out without
        // harm to the rest. Of two with the same id the later one stays.
        if (const TableStylePtr style = readTableStyle(c, part, file.fragment()))
            styles.insert(style->id, style);
    }
    return styles;
}

}
