#pragma once

/// What changed about a model, as a set of bits.
namespace ChangeHint {
enum : unsigned {
    Fill = 0x2,
    Effects = 0x4,
    ThreeD = 0x8,
    Outline = 0x10, ///< borders too
    Geometry = 0x20,
    Data = 0x40, ///< SmartArt, warp or effect data: the document is told
    Name = 0x80, ///< name, title, tags: nothing to repaint
    Position = 0x100,
    Size = 0x200,
    Anchor = Position | Size, ///< given on each change of the anchor
    Rotation = 0x400,
    Flip = 0x800,
    Visibility = 0x4000,
    Structure = 0x20000, ///< children, cell selection
    Theme = 0x40000, ///< passed on to all cells and texts
    Text = 0x80000, ///< contents
    TextLayout = 0x100000, ///< list styles, text box
    Media = 0x400000,
    ChartTextSize = 0x2000000,
    ChartGeometry = 0x8000000,

    /// What a changed table size touches.
    TableSize = 0x104FF0,
    /// All that shows. A change that meets it needs a new layout.
    Everything = 0x124FFE,
    CellTheme = 0x164FFE,
    TextReplaced = 0x1A4FFE,

    // Tested, never sent.
    MattersToAnimation = 0x4F7E,
    MattersToMedia = Media | Anchor,
};
}
