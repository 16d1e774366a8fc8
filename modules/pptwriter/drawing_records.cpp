/*
 * Turns the tree of a page's drawing into nested binary records of the old presentation format.
 * DrawingRecords::write opens the page's group, sends each shape through writeShape, which hands
 * tables and groups to methods of their own, and then adds the background and the rules that tie
 * connectors to shapes. ShapeNumbers deals out numbers in blocks that belong to pages, and one
 * object of it is shared by the pages so that numbers stay unique. Markup for newer programs goes
 * to DeckParts with digests of the records, so what is digested has to match what is written.
 * Connector rules and page counts come from state that is complete only after the shapes are
 * written.
 */
#include "modules/pptwriter/drawing_records.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_types.h"
#include "modules/pptreader/group_space.h"
#include "modules/pptreader/own_tags.h"
#include "vyn/io/content/content_tags.h"

#include <cmath>

using namespace drawing;

namespace ppt {

namespace {

// Places outside groups are written in units of which 576 make an inch.
constexpr double kEmuPerUnit = EmuPerInch / 576;

// Bits of the second number in RtShapeAtom. HasType is left to newShape, which adds it for a type
// other than 0; the rest come from flagsOf or from the caller.
enum ShapeFlags : uint32_t {
    IsGroup = 1, InGroup = 2, IsPage = 4, IsObject = 0x10, FlipsAcross = 0x40, FlipsDown = 0x80, Connects = 0x100, HasPlace = 0x200, IsBackground = 0x400,
    HasType = 0x800
};

/// Without the header, for records that are written at once.
QByteArray contentsOf(const RecordWriter &record)
{
    // Cuts off the header of the first record only, so the writer must hold a single record. One
    // that holds nothing gives empty bytes.
    constexpr int HeaderSize = 8;
    return record.records().mid(HeaderSize);
}

/// Groups count in lengths of their own, which may be anything.
QRectF placeOf(const ContentNode &anchor, bool isInGroup)
{
    // Inside a group the numbers stay as they are, as the group's own space gives them their
    // scale. Outside, a width of one inch becomes 576.
    const auto at = [&](uint32_t id) { return anchor.number(id) / (isInGroup ? 1 : kEmuPerUnit); };
    return { at(content::AnchorLeft), at(content::AnchorTop), at(content::AnchorWidth), at(content::AnchorHeight) };
}

// Rotation is kept in 65536ths of a degree: 5898240 gives 90.
double degreesOf(const ContentNode &shape)
{
    return shape.number(content::Rotation) / 65536.0;
}

/// Answers its contents.
QByteArray writeAnchor(RecordWriter &out, QRectF place, double degrees, bool isInGroup)
{
    // Has to come before rounding, since the edges that are rounded and written are those of the
    // adjusted place.
    place = onItsSide(place, degrees);
    // Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2. The result stays a double so
    // that the range can be tested before anything is narrowed.
    const auto whole = [](double value) { return std::floor(value + 0.5); }; // damaged places don't fit into an int
    const double left = whole(place.left()), top = whole(place.top()), right = whole(place.right()), bottom = whole(place.bottom());
    // One edge out of range is enough to write all four in 32 bits: a right edge of 40000 makes
    // the anchor 16 bytes long instead of 8.
    const auto isSmall = [](double value) { return value >= INT16_MIN && value <= INT16_MAX; };
    Bytes anchor;
    // The order of edges depends on the record: left comes first in a group, top comes first
    // outside of one. Swapping them would mirror places across the diagonal.
    if (isInGroup)
        anchor.i32(left).i32(top).i32(right).i32(bottom);
    else if (isSmall(left) && isSmall(top) && isSmall(right) && isSmall(bottom))
        anchor.u16(int(top)).u16(int(left)).u16(int(right)).u16(int(bottom));
    else
        anchor.i32(top).i32(left).i32(right).i32(bottom);
    // Callers hand the returned bytes to placeDigest, so the digest covers the very numbers that
    // were written, after rounding.
    out.add(isInGroup ? RtChildAnchor : RtAnchor, anchor);
    return anchor;
}

uint32_t flagsOf(const ContentNode &shape)
{
    // The document's bits have other values than those of the file, so they are translated one by
    // one. Hidden is not among them; formatsOf writes it as a format.
    const int known = shape.number(content::ShapeFlags);
    uint32_t flags = HasPlace | (shape.has(content::ObjectDescription) ? uint32_t(IsObject) : 0);
    for (const auto &[bit, flag] : { std::pair { content::FlippedAcross, FlipsAcross }, { content::FlippedDown, FlipsDown }, { content::IsConnector, Connects } })
        flags |= known & bit ? uint32_t(flag) : 0;
    return flags;
}

// Types 33 to 36 are bent and 37 to 40 curved; anything else counts as straight. So 34 gives 1, 38
// gives 2 and 32 gives 0.
int connectorStyle(int type)
{
    enum Style { Straight, Bent, Curved };
    constexpr int FirstBent = 33, FirstCurved = 37, LastCurved = 40;
    return type < FirstBent || type > LastCurved ? Straight : type < FirstCurved ? Bent : Curved;
}

/// A file of another program that a shape shows.
struct Embedded {
    // Number of the object in the parts of the presentation; 0 when the shape shows none.
    uint32_t number = 0;
    QByteArray bytes;
};

/// The markup that newer programs take in place of the records.
struct KeptMarkup {
    QByteArray digest; ///< by which they see that nobody has changed the shape since
    QByteArray piece; ///< empty when a package lies among the formats
    bool isThere = false;
};
// Takes the formats by value, so a package added here never reaches the caller's copy. For groups
// and tables the callers ignore the digest and make one from the members' records instead.
KeptMarkup writeFormats(RecordWriter &out, DeckParts &parts, const ContentNode &shape, ShapeFormats formats, int type, const QByteArray &text, const Embedded &object = {})
{
    // Written before the package can be added: the digest must describe only the visible formats,
    // not the markup that it vouches for.
    RecordWriter plain;
    formats.write(plain); // what old programs see of it
    const QByteArray kept = parts.withoutShared(shape.bytes(content::KeptShape), object.number, object.bytes), piece = pieceOf(kept);
    // Markup that can't be had as a single piece travels whole among the formats. The piece in the
    // answer is then empty, while isThere still says that there is markup to keep.
    if (!kept.isEmpty() && piece.isEmpty())
        formats.setData(KeptPackage, kept);
    formats.write(out);
    return { shapeDigest(type, contentsOf(plain), parts.digested(text)), piece, !kept.isEmpty() };
}

}

// ---- Numbers ----

uint32_t ShapeNumbers::next(int page, int id)
{
    // Numbers come in blocks of 1024. The block at index 0 covers 1024 to 2047, the next one 2048
    // to 3071, so numbers below 1024 are not given out.
    constexpr uint32_t BlockSize = 1024;
    ++m_count;
    auto own = m_blocks.end(); // pages come one after the other
    // Walks back over the blocks at the end that belong to this page and stops at its first one.
    // If another page has been started since, none is found and this page would begin anew with
    // another block.
    while (own != m_blocks.begin() && std::prev(own)->page == page)
        --own;
    if (own == m_blocks.end())
        own = m_blocks.insert(own, { page, 0 });
    // In the page's first block an id is simply the offset: id 5 in the block at index 0 becomes
    // 1029.
    const auto first = uint32_t(own - m_blocks.begin() + 1) * BlockSize;
    uint32_t number = first + uint32_t(id);
    // Shapes without an id, with one beyond the block or with one already used on the page get a
    // free number instead. A duplicate id therefore never yields a duplicate number.
    if (id < 0 || id >= int(BlockSize) || m_taken.contains(number)) {
        // The page's first block is for shapes that keep their ids.
        auto more = std::prev(m_blocks.end());
        // Adds a block when the page has only its first one or its last one is full. Inserting may
        // move the blocks in memory, so the iterator to the first one must not be used afterwards;
        // it is replaced right away.
        if (more == own || more->used == BlockSize)
            more = m_blocks.insert(m_blocks.end(), { page, 0 });
        own = more;
        // With one block in the list before, the first such shape gets 2048 and the next one 2049.
        number = uint32_t(own - m_blocks.begin() + 1) * BlockSize + own->used;
    }
    // One past the highest offset in use, not a count: a block that holds only offsets 0 and 5 has
    // 6 here.
    own->used = std::max(own->used, number % BlockSize + 1);
    m_taken.insert(number);
    m_last = std::max(m_last, number);
    return number;
}

QByteArray ShapeNumbers::table(int pages) const
{
    // The number of blocks is one higher than the list, as the numbers below 1024 count as a block
    // too. With offsets 0 and 5 in a single block, the table starts with 1030, 2 and 2, followed
    // by the pages, and then names the block's page and 6.
    Bytes table;
    table.u32(m_last + 1).u32(uint32_t(m_blocks.size() + 1)).u32(m_count).i32(pages);
    for (const Block &block : m_blocks)
        table.i32(block.page).u32(block.used);
    return table;
}

// ---- Pages ----

DrawingRecords::DrawingRecords(DeckParts &parts, ShapeNumbers &numbers, int page, Kind kind)
    : m_parts(parts)
    , m_numbers(numbers)
    , m_page(page)
    , m_kind(kind)
{
}

// Expects the caller to have opened the RtShape record. Also keeps the count and the latest
// number, which write puts into the page's record at the end.
uint32_t DrawingRecords::newShape(RecordWriter &out, int type, uint32_t flags, int id)
{
    constexpr int Version = 2;
    m_last = m_numbers.next(m_page, id);
    ++m_shapes;
    out.add(RtShapeAtom, Bytes().u32(m_last).u32(flags | (type ? uint32_t(HasType) : 0)), type, Version);
    return m_last;
}

void DrawingRecords::write(RecordWriter &out, const ContentNode &drawing)
{
    constexpr int AboutPage = 0xF008, SpaceVersion = 1, Rectangle = 1;
    // Collected apart from the output, because the record that goes in front of the shapes needs
    // their count and the last number.
    RecordWriter shapes;
    shapes.start(RtShapeGroup);
    shapes.start(RtShape);
    shapes.add(RtGroupSpace, Bytes().zeros(16), 0, SpaceVersion);
    // The page itself is a shape with id 0 and takes the first number of the page's block. It must
    // come before the others, or a shape with id 0 could claim that number.
    newShape(shapes, 0, IsGroup | IsPage, 0);
    shapes.end();
    for (const ContentNode &shape : drawing.child(content::ShapeList).children)
        writeShape(shapes, shape, false);
    shapes.end();
    const ContentNode &background = drawing.child(content::Background);
    shapes.start(RtShape);
    // No id is given, and the background is not entered into m_known, so connectors can't dock to
    // it.
    const uint32_t number = newShape(shapes, Rectangle, IsBackground);
    const KeptMarkup kept = writeFormats(shapes, m_parts, background, formatsOf(background), Rectangle, {});
    // The background has no anchor, so its place digest is made from no flags and no bytes.
    if (kept.isThere)
        m_parts.keep(number, kept.digest, placeDigest(0, {}), kept.piece);
    shapes.start(RtClientData);
    writeTags(shapes, background);
    shapes.end();
    shapes.end();
    // Needs m_known to be complete: a connector may be tied to a shape that comes after it.
    writeDocks(shapes);

    out.start(RtDrawing);
    out.start(RtPage);
    out.add(AboutPage, Bytes().u32(m_shapes).u32(m_last), m_page);
    out.addRaw(shapes.records());
    out.end();
    out.end();
}

void DrawingRecords::writeDocks(RecordWriter &out)
{
    constexpr int Version = 1, Free = -1;
    if (m_docked.empty())
        return;
    out.start(RtDocks, int(m_docked.size()));
    uint32_t rule = 0;
    for (const ContentNode *connector : m_docked) {
        // An end that is loose, or tied to a shape that was not written, finds nothing in m_known
        // and gives 0. Its site then becomes -1 below.
        const uint32_t start = m_known.value(connector->number(content::StartShape, Free));
        const uint32_t end = m_known.value(connector->number(content::EndShape, Free));
        // Rules are numbered in steps of two: 2, 4, 6.
        out.add(RtConnectorDocks,
            Bytes().u32(rule += 2).u32(start).u32(end).u32(m_known.value(connector->number(content::ShapeId)))
                .i32(start ? connector->number(content::StartSite) : Free).i32(end ? connector->number(content::EndSite) : Free),
            0, Version);
    }
    out.end();
}

PictureNumbers DrawingRecords::pictures() const
{
    // The function refers to this object, so it must not be kept for longer than the object lives.
    return [this](int index) { return m_parts.pictureNumber(index); };
}

ShapeFormats DrawingRecords::formatsOf(const ContentNode &shape) const
{
    enum { IsHidden = 0x2 };
    ShapeFormats formats;
    // The order counts: the shape's own entries are added after its list of formats.
    addFormats(formats, shape.list(content::Formats), pictures());
    addFormats(formats, shape, pictures()); // pictures are cut there
    // A picture number of 0 stands for no picture and sets nothing.
    if (const int picture = shape.has(content::PictureNumber) ? m_parts.pictureNumber(shape.number(content::PictureNumber)) : 0)
        formats.set(PictureNumber, picture);
    if (const int rotation = shape.number(content::Rotation)) {
        // The old format turns first and mirrors then.
        const int flips = shape.number(content::ShapeFlags) & (content::FlippedAcross | content::FlippedDown);
        // A single mirroring reverses the sense of a turn, so 30 degrees with one flip are written
        // as -30. Two flips amount to a half turn, which leaves the sense as it is.
        formats.set(Rotation, flips && flips != (content::FlippedAcross | content::FlippedDown) ? -rotation : rotation);
    }
    if (const ContentNode &art = shape.list(content::ArtText); art.tag)
        addArtText(formats, art);
    for (const auto &[id, option] : { std::pair { content::ShapeName, int(ShapeName) }, { content::ShapeDescription, int(ShapeDescription) } }) {
        if (shape.has(id))
            formats.setText(option, shape.string(id));
    }
    for (const auto &[lock, bit] : { std::pair { LockGroup, NoGrouping }, { LockSelect, NoSelecting }, { LockRotate, NoTurning }, { LockAspect, NoOtherAspect },
             { LockMove, NoMoving }, { LockEditPoints, NoEditingOfPoints }, { LockAdjustHandles, NoAdjusting } }) {
        // Locks are bits of one option, so turning one on leaves those set before it.
        if (unsigned(shape.number(content::ShapeLocks)) & lock)
            formats.turn(Protection, bit, true);
    }
    if (shape.number(content::ShapeFlags) & content::Hidden)
        formats.turn(ShapeSwitches, IsHidden, true);
    return formats;
}

// ---- Shapes ----

void DrawingRecords::writeShape(RecordWriter &out, const ContentNode &shape, bool isInGroup)
{
    const int kind = shape.number(content::ShapeFlags);
    // Asked before the group bit, so that a node with both is written as a table. Covered goes by
    // the same rule.
    if (kind & content::IsTable)
        return writeTable(out, shape, isInGroup);
    if (kind & content::IsGroup)
        return writeGroup(out, shape, isInGroup);
    ShapeFormats formats = formatsOf(shape);
    // Gives the type and may add formats, so it comes before the shape's number and the formats
    // are written.
    const int type = addForm(formats, shape);
    if (kind & content::IsConnector)
        formats.set(ConnectorStyle, connectorStyle(type));
    TextRecords text;
    // Made before the shape is opened, because its records go into the digest as well as into the
    // text box further down.
    if (const ContentNode &own = shape.child(content::Text); own.tag)
        text = textRecords(own, m_parts);

    out.start(RtShape);
    const uint32_t number = newShape(out, type, flagsOf(shape) | (isInGroup ? uint32_t(InGroup) : 0), shape.number(content::ShapeId));
    m_known.insert(shape.number(content::ShapeId), number);
    // Keeps a pointer into the document, which must stay unchanged until writeDocks has run.
    if (shape.has(content::StartShape) || shape.has(content::EndShape))
        m_docked.push_back(&shape);
    uint32_t object = shape.has(content::MediaDescription) ? m_parts.addMedium(shape.list(content::MediaDescription)) : 0;
    Embedded embedded;
    if (shape.has(content::ObjectDescription)) {
        object = m_parts.addObject(shape.list(content::ObjectDescription));
        // Has to be set before the formats are written, which is why the object is added to the
        // parts first.
        formats.set(PictureObject, object);
        embedded = { object, shape.list(content::ObjectDescription).bytes(content::Bytes) };
    }
    const KeptMarkup kept = writeFormats(out, m_parts, shape, formats, type, text.text.records(), embedded);
    const QByteArray anchor = writeAnchor(out, placeOf(shape.list(content::Anchor), isInGroup), degreesOf(shape), isInGroup);
    // A shape with an object or medium is recorded even without markup; the piece is then empty.
    if (kept.isThere || object)
        m_parts.keep(number, kept.digest, placeDigest(flagsOf(shape), anchor), kept.piece);
    writeClientData(out, shape, object, text.numberings);
    if (!text.text.isEmpty()) {
        out.start(RtTextBox);
        out.addRaw(text.text.records());
        out.end();
    }
    out.end();
}

/// What the members of a group cover as they are written, and where that is.
struct Covered {
    // Works from the inside out: a member that is a group counts with the place computed from its
    // own members, not with its anchor. Each place goes through onItsSide as in writeAnchor, so
    // the union matches what is written for the members.
    Covered(const ContentNode &group, bool isInGroup)
    {
        for (const ContentNode &member : group.children) {
            const int kind = member.number(content::ShapeFlags);
            const bool isGroup = kind & content::IsGroup && !(kind & content::IsTable);
            space |= onItsSide(isGroup ? Covered(member, true).place : placeOf(member.list(content::Anchor), true), degreesOf(member));
        }
        const QRectF own = placeOf(group.list(content::Anchor), isInGroup), ownSpace = placeOf(group.list(content::ChildSpace), true);
        // A group without members, or with members that have no extent, falls back to the space it
        // names itself.
        space = space.isNull() ? ownSpace : space;
        const int flags = group.number(content::ShapeFlags);
        // The covered space is carried over to where the group lies, in units of the file for an
        // outer group and unscaled for an inner one; then the group's turn and flips are taken
        // into account.
        place = GroupTurn { degreesOf(group), (flags & content::FlippedAcross) != 0, (flags & content::FlippedDown) != 0 }
            .placeOf(stretched(space, ownSpace, own, isInGroup ? 1 : 1 / kEmuPerUnit), own);
    }
    QRectF space, place;
};

void DrawingRecords::writeGroup(RecordWriter &out, const ContentNode &group, bool isInGroup)
{
    constexpr int SpaceVersion = 1;
    const auto [space, place] = Covered(group, isInGroup);
    out.start(RtShapeGroup);
    out.start(RtShape);
    out.add(RtGroupSpace, Bytes().i32(space.left()).i32(space.top()).i32(space.right()).i32(space.bottom()), 0, SpaceVersion);
    const uint32_t number = newShape(out, 0, flagsOf(group) | IsGroup | (isInGroup ? uint32_t(InGroup) : 0), group.number(content::ShapeId));
    m_known.insert(group.number(content::ShapeId), number);
    ShapeFormats formats = formatsOf(group);
    if (group.number(content::ShapeFlags) & content::IsOldDiagram)
        formats.set(OldDiagram, 1);
    // The group's own space is stored as extra formats when it differs from the covered one, which
    // would otherwise replace it without a trace.
    if (const QRectF own = placeOf(group.list(content::ChildSpace), true); own != space) {
        for (const auto &[option, side] : { std::pair { SpaceLeft, own.left() }, { SpaceTop, own.top() }, { SpaceRight, own.right() }, { SpaceBottom, own.bottom() } })
            formats.set(option, int(side));
    }
    // Written ahead into a writer of their own, since the group's digest covers them, yet they may
    // follow only after the group's own shape is closed. The group has its number before its
    // members get theirs.
    RecordWriter members;
    for (const ContentNode &member : group.children)
        writeShape(members, member, true);
    const KeptMarkup kept = writeFormats(out, m_parts, group, formats, 0, {});
    const QByteArray anchor = writeAnchor(out, place, degreesOf(group), isInGroup);
    if (kept.isThere)
        m_parts.keep(number, shapeDigest(0, {}, m_parts.digested(members.records())), placeDigest(flagsOf(group), anchor), kept.piece);
    writeClientData(out, group, 0, {});
    out.end();
    out.addRaw(members.records());
    out.end();
}

/// Old programs see cells and lines in a group.
void DrawingRecords::writeTable(RecordWriter &out, const ContentNode &table, bool isInGroup)
{
    constexpr int SpaceVersion = 1, IsTable = 1;
    const QRectF place = placeOf(table.list(content::Anchor), isInGroup);
    ShapeFormats formats = formatsOf(table);
    Bytes heights;
    int rows = 0;
    double above = 0;
    // Grid lines are positions, heights are the gaps between them, so the first line only sets the
    // start. Lines at 0, 914400 and 1828800 give two rows of 576 each.
    table.child(content::Table).forEachNumber(content::GridLine, [&](int place) {
        if (rows++)
            heights.i32(qRound((place - above) / kEmuPerUnit));
        above = place;
    });
    if (!(table.number(content::ShapeFlags) & content::Hidden)) { // others show any table; a hidden one is a hidden group for them
        formats.set(TableSwitches, IsTable);
        formats.setData(TableRows, arrayOf(rows - 1, sizeof(int32_t), heights));
    }

    out.start(RtShapeGroup);
    out.start(RtShape);
    // The space equals the table's place, so cells need no scaling: they are written in the same
    // coordinates as the table itself.
    out.add(RtGroupSpace, Bytes().i32(place.left()).i32(place.top()).i32(place.right()).i32(place.bottom()), 0, SpaceVersion);
    const uint32_t number = newShape(out, 0, flagsOf(table) | IsGroup | (isInGroup ? uint32_t(InGroup) : 0), table.number(content::ShapeId));
    m_known.insert(table.number(content::ShapeId), number);
    RecordWriter parts;
    for (const ContentNode &part : table.child(content::Table).children)
        writeTablePart(parts, part, isInGroup);
    const KeptMarkup kept = writeFormats(out, m_parts, table, formats, 0, {});
    const QByteArray anchor = writeAnchor(out, place, 0, isInGroup);
    // Unlike other shapes, a table is recorded whether or not it has markup.
    m_parts.keep(number, shapeDigest(0, {}, m_parts.digested(parts.records())), placeDigest(flagsOf(table), anchor), kept.piece);
    writeClientData(out, table, 0, {});
    out.end();
    out.addRaw(parts.records());
    out.end();
}

void DrawingRecords::writeTablePart(RecordWriter &out, const ContentNode &part, bool isInGroup)
{
    constexpr int Rectangle = 1;
    const bool isLine = part.tag == content::TableLine;
    TextRecords text;
    if (const ContentNode &own = part.child(content::Text); own.tag)
        text = textRecords(own, m_parts);
    ShapeFormats formats = formatsOf(part);
    // Only cells get this; lines are parts of their own and keep their formats.
    if (!isLine)
        formats.turn(LineSwitches, 0x8, false);
    out.start(RtShape);
    // Parts get free numbers and don't enter m_known, so no connector can be tied to a cell.
    newShape(out, isLine ? int(OldLine) : Rectangle, flagsOf(part) | InGroup);
    formats.write(out);
    // The place is read as for the table, scaled unless the table is in a group, but written as
    // that of a group member. Reading it as a member's too would leave the cells of an outer table
    // unscaled.
    writeAnchor(out, placeOf(part.list(content::Anchor), isInGroup), 0, true);
    writeClientData(out, part, 0, text.numberings);
    if (!text.text.isEmpty()) {
        out.start(RtTextBox);
        out.addRaw(text.text.records());
        out.end();
    }
    out.end();
}

// ---- What the program adds to shapes ----

constexpr int OldAnything = 19;

// Codes 25 and 26 become 19, which old programs know; others stay as they are.
int oldPlaceholder(int code)
{
    constexpr int VerticalAnything = 25, Picture = 26;
    return code == VerticalAnything || code == Picture ? OldAnything : code;
}

bool isFooterCode(int code)
{
    constexpr int First = 7, Last = 10;
    return code >= First && code <= Last;
}

// The counter advances only for RtPlaceholder records, so their positions have no gaps where a
// shape is left out or written as a footer.
void DrawingRecords::writePlaceholder(RecordWriter &out, const ContentNode &shape)
{
    if (!shape.has(content::PlaceholderCode))
        return;
    const int code = shape.number(content::PlaceholderCode);
    // A photo in a form is a filled shape here. Others would take it for a place that is still empty, and show nothing.
    if (m_kind == OfPage && oldPlaceholder(code) == OldAnything && shape.list(content::Formats).has(content::FillPictureNumber) && !shape.child(content::Text).tag)
        return;
    // Pages have footers by a switch; a shape of its own is for later programs.
    if (m_kind == OfPage && isFooterCode(code))
        out.add(RtLaterFooter, Bytes().u8(code));
    else
        out.add(RtPlaceholder, Bytes().i32(m_placeholders++).u8(oldPlaceholder(code)).u8(shape.number(content::PlaceholderSize)).u16(0));
    // Keeps the real code beside the replaced one: 26 is written as 19 above and as 26 here.
    if (oldPlaceholder(code) != code)
        out.add(RtLaterPlaceholder, Bytes().u8(code));
    if (shape.has(content::MasterShape))
        out.add(RtLaterShapeId, Bytes().i32(shape.number(content::MasterShape)));
}

// Gathers everything in a writer of its own first, so that a shape with nothing to add gets no
// empty container.
void DrawingRecords::writeClientData(RecordWriter &out, const ContentNode &shape, uint32_t object, const QByteArray &numberings)
{
    RecordWriter data;
    if (object)
        data.add(RtExObjRef, Bytes().u32(object));
    const ContentNode &actions = shape.list(content::ActionList);
    for (const bool onHover : { false, true }) {
        if (const uint32_t id = onHover ? content::ActionOnHover : content::ActionOnClick; actions.has(id))
            m_parts.write(data, actions.list(id), onHover);
    }
    writePlaceholder(data, shape);
    RecordWriter later;
    // Numberings have no place in the text box; they travel as a binary tag under the name given
    // below, and empty ones leave no tag.
    if (!numberings.isEmpty())
        later.add(RtTextStyle9, numberings);
    writeTags(data, shape, { { "___PPT9", later.records() } });
    if (data.isEmpty())
        return;
    out.start(RtClientData);
    out.addRaw(data.records());
    out.end();
}

// Empty bytes give no record at all, rather than one with nothing in it.
QByteArray ownRecord(const QByteArray &bytes)
{
    RecordWriter record;
    if (!bytes.isEmpty())
        record.add(RtOwnBytes, bytes);
    return record.records();
}

void writeTags(RecordWriter &out, const ContentNode &owner, std::initializer_list<std::pair<const char *, QByteArray>> later)
{
    // Name and value are text records of the same kind; this number is what tells them apart.
    enum Text { Name, Value };
    RecordWriter tags;
    owner.list(content::Tags).forEachList(content::TagEntry, [&tags](const ContentNode &tag) {
        tags.start(RtProgStringTag);
        tags.addText(tag.string(content::TagName), Name);
        tags.addText(tag.string(content::TagValue), Value);
        tags.end();
    });
    // Binary tags follow those of the document. Entries without contents are skipped, so callers
    // can pass them unconditionally.
    for (const auto &[name, contents] : later) {
        if (contents.isEmpty())
            continue;
        tags.start(RtProgBinaryTag);
        tags.addText(QLatin1String(name), Name);
        tags.add(RtBinaryTagData, contents);
        tags.end();
    }
    if (tags.isEmpty())
        return;
    out.start(RtProgTags);
    out.addRaw(tags.records());
    out.end();
}

}
