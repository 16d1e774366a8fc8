/*
 * Keeps the properties of a text frame in one record, where a bit per property or inset side tells
 * whether it was set. Reading falls back to a shared record of defaults when the frame has none.
 * Writing goes through editFrameData, which in TextFrameProperty first separates a record that
 * others share. Setters store a value and raise its bit; resets put the default back and clear it,
 * so a reader of the value alone still finds something usable.
 */
#include "core/text/text_frame_property.h"

#include "core/drawing/geometry_2d.h"

namespace drawing {

// Records are equal when the same properties are set and their values agree. Values of unset
// properties do not count: two records without the Wrap bit are equal even if their wrap members
// differ. The other record must be a TextFrameData, as the cast does not check it.
bool TextFrameData::isEqual(const ZavAtomData *other) const
{
    const auto *o = static_cast<const TextFrameData *>(other);
    if (!o || o->present != present)
        return false;
    // Testing the bits of this record is enough, since both have the same ones by now.
    auto same = [this](Field field, bool equal) { return !(present & field) || equal; };
    // The bits of the sides follow one another from InsetLeft in the order of the array: left,
    // top, right, bottom.
    for (int side = 0; side < 4; ++side) {
        if (!same(Field(InsetLeft << side), inset[side] == o->inset[side]))
            return false;
    }
    // Warp geometries are compared by pointer, so two that were built separately differ even with
    // the same outline.
    return same(Anchor, anchor == o->anchor) && same(AnchorCenter, anchorCenter == o->anchorCenter)
        && same(Vertical, vertical == o->vertical) && same(Wrap, wrap == o->wrap) && same(AutoFit, autoFit == o->autoFit)
        && same(FontScale, fontScale == o->fontScale) && same(LineReduction, lineReduction == o->lineReduction)
        && same(Columns, columns == o->columns) && same(ColumnSpacing, columnSpacing == o->columnSpacing)
        && same(ColumnRightToLeft, columnRightToLeft == o->columnRightToLeft)
        && same(HorOverflow, horOverflow == o->horOverflow) && same(VerOverflow, verOverflow == o->verOverflow)
        && same(Rotation, rotation == o->rotation) && same(RotateText, rotateText == o->rotateText)
        && same(UpRight, upRight == o->upRight) && same(LineSpacing, lineSpacing == o->lineSpacing)
        && same(ParaSpacing, paraSpacing == o->paraSpacing) && same(AntiAlias, antiAlias == o->antiAlias)
        && same(FromWordArt, fromWordArt == o->fromWordArt) && same(FlatText, flatText == o->flatText)
        && same(FlatTextZ, flatTextZ == o->flatTextZ)
        && same(Warp, warp == o->warp && warpGeometry == o->warpGeometry) && same(Scene, scene == o->scene)
        && same(Shape, shape == o->shape);
}

// Made on first use and never deleted, so it stays valid for objects that are destroyed late at
// program end.
static const TextFrameData &defaults()
{
    static const TextFrameData *const data = new TextFrameData;
    return *data;
}

// The reference may point to the shared defaults or to a record that the next setter replaces, so
// do not hold it across a change.
const TextFrameData &AbstractTextFrameProperty::frameData() const
{
    const TextFrameData *data = frameRecord().as<TextFrameData>();
    return data ? *data : defaults();
}

// Writes the setter and the reset of one property. Setting raises the bit even when the value
// equals the default, which keeps "set to the default" apart from "not set". The reset tests the
// bit first, so that an unset property causes no new record or copy.
#define TX_FRAME_PROPERTY(Type, Name, bit, member)                                                                     \
    void AbstractTextFrameProperty::set##Name(Type value)                                                              \
    {                                                                                                                  \
        TextFrameData *data = editFrameData();                                                                         \
        data->member = value;                                                                                          \
        data->present |= TextFrameData::bit;                                                                           \
    }                                                                                                                  \
    void AbstractTextFrameProperty::reset##Name()                                                                      \
    {                                                                                                                  \
        if (!test##Name())                                                                                             \
            return;                                                                                                    \
        TextFrameData *data = editFrameData();                                                                         \
        data->member = defaults().member;                                                                              \
        data->present &= ~uint32_t(TextFrameData::bit);                                                                \
    }

// Name forms the method names, while bit and member name the place in the record: this line yields
// setTextAnchorType and resetTextAnchorType, working on Anchor and anchor. Insets and warp are
// written out below, because they take several bits or two members.
TX_FRAME_PROPERTY(TextAnchoringType, TextAnchorType, Anchor, anchor)
TX_FRAME_PROPERTY(bool, TextAnchorCenter, AnchorCenter, anchorCenter)
TX_FRAME_PROPERTY(TextVerticalType, VerticalType, Vertical, vertical)
TX_FRAME_PROPERTY(TextWrapEnum, TextWrap, Wrap, wrap)
TX_FRAME_PROPERTY(TextAutoFit, AutoFit, AutoFit, autoFit)
TX_FRAME_PROPERTY(double, FontScale, FontScale, fontScale)
TX_FRAME_PROPERTY(double, LineSpaceReduction, LineReduction, lineReduction)
TX_FRAME_PROPERTY(int, Column, Columns, columns)
TX_FRAME_PROPERTY(int, ColumnSpacing, ColumnSpacing, columnSpacing)
TX_FRAME_PROPERTY(bool, ColumnRightToLeft, ColumnRightToLeft, columnRightToLeft)
TX_FRAME_PROPERTY(TextHorOverflowEnum, HorOverflow, HorOverflow, horOverflow)
TX_FRAME_PROPERTY(TextVerOverflowEnum, VerOverflow, VerOverflow, verOverflow)
TX_FRAME_PROPERTY(Angle, TextFrameRotation, Rotation, rotation)
TX_FRAME_PROPERTY(bool, RotateText, RotateText, rotateText)
TX_FRAME_PROPERTY(bool, UpRight, UpRight, upRight)
TX_FRAME_PROPERTY(bool, LineSpacing, LineSpacing, lineSpacing)
TX_FRAME_PROPERTY(bool, ParaSpacing, ParaSpacing, paraSpacing)
TX_FRAME_PROPERTY(bool, AntiAlias, AntiAlias, antiAlias)
TX_FRAME_PROPERTY(bool, FromWordArt, FromWordArt, fromWordArt)
TX_FRAME_PROPERTY(bool, FlatText, FlatText, flatText)
TX_FRAME_PROPERTY(int, FlatTextZPos, FlatTextZ, flatTextZ)
TX_FRAME_PROPERTY(Scene3D, TextFrameScene3D, Scene, scene)
TX_FRAME_PROPERTY(Shape3D, Shape3DProperties, Shape, shape)
#undef TX_FRAME_PROPERTY

QMargins AbstractTextFrameProperty::textInset() const
{
    const int *inset = frameData().inset;
    return QMargins(inset[0], inset[1], inset[2], inset[3]);
}

// The side must be 0 to 3 and is not checked. Side 2 writes inset[2] and raises InsetLeft << 2,
// leaving the other sides as they were.
void AbstractTextFrameProperty::setInset(int side, int emu)
{
    TextFrameData *data = editFrameData();
    data->inset[side] = emu;
    data->present |= TextFrameData::InsetLeft << side;
}

// Afterwards all four sides count as set, even those whose value did not change.
void AbstractTextFrameProperty::setTextInset(const QMargins &emu)
{
    setInset(0, emu.left());
    setInset(1, emu.top());
    setInset(2, emu.right());
    setInset(3, emu.bottom());
}

void AbstractTextFrameProperty::resetTextInset()
{
    if (!testTextInset())
        return;
    TextFrameData *data = editFrameData();
    std::copy_n(defaults().inset, 4, data->inset);
    // The four lowest bits belong to the insets: 0x1F becomes 0x10, so the other properties stay
    // set.
    data->present &= ~0xFu;
}

void AbstractTextFrameProperty::setPresetTextGeometry(PresetShapeType code)
{
    // The null geometry also drops one that was set earlier, leaving the code alone to describe
    // the warp.
    setTxWarpGeometry(nullptr, code);
}

// Code and geometry share one bit and must change together. The geometry is not copied but stays
// shared with other holders of the pointer.
void AbstractTextFrameProperty::setTxWarpGeometry(std::shared_ptr<Geometry2D> geometry, PresetShapeType code)
{
    TextFrameData *data = editFrameData();
    data->warp = code;
    data->warpGeometry = std::move(geometry);
    data->present |= TextFrameData::Warp;
}

void AbstractTextFrameProperty::resetTxWarpGeometry()
{
    if (!testTxWarpGeometry())
        return;
    TextFrameData *data = editFrameData();
    data->warp = defaults().warp;
    data->warpGeometry.reset();
    data->present &= ~uint32_t(TextFrameData::Warp);
}

// Clones the other's record, or the defaults when it has none, so later changes here do not reach
// the source.
TextFrameProperty::TextFrameProperty(const AbstractTextFrameProperty &other)
    : m_data(other.frameData().clone())
{
}

// Copy on write: a missing record is created, a shared one is cloned, and one held only here is
// changed in place. With a share count of 2 the other holder keeps the old values. Fetch the
// pointer anew for each change, since a record shared in the meantime must be separated again.
TextFrameData *TextFrameProperty::editFrameData()
{
    if (!m_data)
        m_data = ZavAtomPtr(new TextFrameData);
    else if (m_data->shareCount() > 1)
        m_data = ZavAtomPtr(m_data->clone());
    return m_data.as<TextFrameData>();
}

}
