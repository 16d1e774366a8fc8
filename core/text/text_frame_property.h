/*
 * Keeps the layout settings of a text frame in one record and offers them by name. The record
 * carries a presence bit beside its values, so "set here" and "value in force" are two questions:
 * test... reads the bit, while a getter returns the member or, where overridden, an inherited
 * value. Reads go through frameData(), and a subclass supplies the storage by frameRecord() and
 * editFrameData(). TextFrameProperty is the variant that holds its record itself and needs no
 * frame.
 */
#pragma once
// How a frame arranges its text: insets, anchors, wrapping, columns, fitting.
#include "core/drawing/angle.h"
#include "core/drawing/preset_shape_type.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/text_face.h"
#include "core/store/atom_data.h"

#include <QMargins>
#include <memory>

namespace drawing {

class Geometry2D;

/// The record behind a text frame. A field counts when its presence bit is set.
class TextFrameData : public ZavAtomData {
public:
    // The four inset bits have to stay the lowest ones, because testTextInset() checks them
    // together with the mask 0xF (1 + 2 + 4 + 8).
    enum Field : uint32_t {
        InsetLeft = 1u << 0,
        InsetTop = 1u << 1,
        InsetRight = 1u << 2,
        InsetBottom = 1u << 3,
        Anchor = 1u << 4,
        AnchorCenter = 1u << 5,
        Vertical = 1u << 6,
        Wrap = 1u << 7,
        AutoFit = 1u << 8,
        FontScale = 1u << 9,
        LineReduction = 1u << 10,
        Columns = 1u << 11,
        ColumnSpacing = 1u << 12,
        ColumnRightToLeft = 1u << 13,
        HorOverflow = 1u << 14,
        VerOverflow = 1u << 15,
        Rotation = 1u << 16,
        RotateText = 1u << 17,
        UpRight = 1u << 18,
        LineSpacing = 1u << 19,
        ParaSpacing = 1u << 20,
        AntiAlias = 1u << 21,
        FromWordArt = 1u << 22,
        FlatText = 1u << 23,
        FlatTextZ = 1u << 24,
        Warp = 1u << 25,
        Scene = 1u << 26,
        Shape = 1u << 27,
    };

    // Starts at 0, so nothing counts as set, while the members below already hold the defaults
    // that getters answer in that case.
    uint32_t present = 0;
    // At 914400 EMU to the inch these are 0.1 inch at the sides and 0.05 inch above and below.
    int inset[4] = { 91440, 45720, 91440, 45720 }; ///< left, top, right, bottom in EMU
    TextAnchoringType anchor = TextAnchoringType::Top;
    TextVerticalType vertical = TextVerticalType::Horizontal;
    TextWrapEnum wrap = TextWrapEnum::Square;
    TextAutoFit autoFit = TextAutoFit::None;
    TextHorOverflowEnum horOverflow = TextHorOverflowEnum::Overflow;
    TextVerOverflowEnum verOverflow = TextVerOverflowEnum::Overflow;
    bool anchorCenter = false, columnRightToLeft = false, rotateText = false, upRight = false, lineSpacing = false,
         paraSpacing = false, antiAlias = false, fromWordArt = false, flatText = false;
    int columns = 1;
    int columnSpacing = 0; ///< EMU
    int flatTextZ = 0;
    // A factor, not a percentage: 1.0 leaves letters at their own size. It has an effect only
    // while the fitting mode is ShrinkText.
    double fontScale = 1.0;
    double lineReduction = 0.0;
    drawing::Angle rotation;
    PresetShapeType warp = PresetShapeType(227);
    std::shared_ptr<Geometry2D> warpGeometry; ///< with its adjust values; shared, replaced and never changed
    Scene3D scene;
    Shape3D shape;

    bool isEqual(const ZavAtomData *other) const override;
    // Copies member by member, so the presence bits go along and the clone points to the same
    // warpGeometry. Changing that geometry in place would alter each record that shares it.
    ZavAtomData *clone() const override { return new TextFrameData(*this); }
};

/// The properties by name. For each: a getter, test... (set here?), set..., reset....
/// Placeholders override getters to answer what they inherit.
class AbstractTextFrameProperty {
public:
    virtual ~AbstractTextFrameProperty() = default;

// Just the getter is virtual. test...() looks at this object's own record, so a placeholder can
// answer an inherited value while its test says false. On a fresh record textWrap() gives Square
// and testTextWrap() gives false.
#define TX_FRAME_PROPERTY(Type, getter, Name, bit, member)                                                             \
    virtual Type getter() const { return frameData().member; }                                                         \
    bool test##Name() const { return (frameData().present & TextFrameData::bit) != 0; }                                \
    void set##Name(Type value);                                                                                        \
    void reset##Name();

    TX_FRAME_PROPERTY(TextAnchoringType, textAnchorType, TextAnchorType, Anchor, anchor)
    TX_FRAME_PROPERTY(bool, textAnchorCenter, TextAnchorCenter, AnchorCenter, anchorCenter)
    TX_FRAME_PROPERTY(TextVerticalType, verticalType, VerticalType, Vertical, vertical)
    TX_FRAME_PROPERTY(TextWrapEnum, textWrap, TextWrap, Wrap, wrap)
    TX_FRAME_PROPERTY(TextAutoFit, autoFit, AutoFit, AutoFit, autoFit)
    TX_FRAME_PROPERTY(int, column, Column, Columns, columns)
    TX_FRAME_PROPERTY(int, columnSpacing, ColumnSpacing, ColumnSpacing, columnSpacing)
    TX_FRAME_PROPERTY(bool, columnRightToLeft, ColumnRightToLeft, ColumnRightToLeft, columnRightToLeft)
    TX_FRAME_PROPERTY(TextHorOverflowEnum, horOverflow, HorOverflow, HorOverflow, horOverflow)
    TX_FRAME_PROPERTY(TextVerOverflowEnum, verOverflow, VerOverflow, VerOverflow, verOverflow)
    TX_FRAME_PROPERTY(Angle, textFrameRotation, TextFrameRotation, Rotation, rotation)
    TX_FRAME_PROPERTY(bool, rotateText, RotateText, RotateText, rotateText)
    TX_FRAME_PROPERTY(bool, upRight, UpRight, UpRight, upRight)
    TX_FRAME_PROPERTY(bool, lineSpacing, LineSpacing, LineSpacing, lineSpacing)
    TX_FRAME_PROPERTY(bool, paraSpacing, ParaSpacing, ParaSpacing, paraSpacing)
    TX_FRAME_PROPERTY(bool, antiAlias, AntiAlias, AntiAlias, antiAlias)
    TX_FRAME_PROPERTY(bool, fromWordArt, FromWordArt, FromWordArt, fromWordArt)
    TX_FRAME_PROPERTY(bool, flatText, FlatText, FlatText, flatText)
    TX_FRAME_PROPERTY(int, flatTextZPos, FlatTextZPos, FlatTextZ, flatTextZ)
    TX_FRAME_PROPERTY(Scene3D, textFrameScene3D, TextFrameScene3D, Scene, scene)
    TX_FRAME_PROPERTY(Shape3D, shape3DProperties, Shape3DProperties, Shape, shape)
#undef TX_FRAME_PROPERTY

    /// How much smaller than their own size letters and gaps are shown; only where texts shrink.
    double fontScale() const { return autoFit() == TextAutoFit::ShrinkText ? frameData().fontScale : 1; }
    // The mode comes from the virtual autoFit() and may be inherited, but the amount is read from
    // this object's own record. A stored 0.2 reads as 0 as long as the mode is None.
    double lineSpaceReduction() const { return autoFit() == TextAutoFit::ShrinkText ? frameData().lineReduction : 0; }
    // Looks at the bit alone, so it can be true while fontScale() answers 1 because texts do not
    // shrink.
    bool testFontScale() const { return (frameData().present & TextFrameData::FontScale) != 0; }
    bool testLineSpaceReduction() const { return (frameData().present & TextFrameData::LineReduction) != 0; }
    void setFontScale(double value);
    void setLineSpaceReduction(double value);
    void resetFontScale();
    void resetLineSpaceReduction();

    /// EMU.
    virtual QMargins textInset() const;
    virtual void setTextInset(const QMargins &emu);
    void resetTextInset();
    /// Any side set here.
    bool testTextInset() const { return (frameData().present & 0xF) != 0; }
    // The four side getters go through the virtual textInset(), so overriding that one changes
    // them all. The tests below still read this record's own bits.
    int textInsetLeft() const { return textInset().left(); }
    int textInsetTop() const { return textInset().top(); }
    int textInsetRight() const { return textInset().right(); }
    int textInsetBottom() const { return textInset().bottom(); }
    bool testTextInsetLeft() const { return (frameData().present & TextFrameData::InsetLeft) != 0; }
    bool testTextInsetTop() const { return (frameData().present & TextFrameData::InsetTop) != 0; }
    bool testTextInsetRight() const { return (frameData().present & TextFrameData::InsetRight) != 0; }
    bool testTextInsetBottom() const { return (frameData().present & TextFrameData::InsetBottom) != 0; }
    // Sides are numbered in the order of TextFrameData::inset: 0 left, 1 top, 2 right, 3 bottom.
    void setTextInsetLeft(int emu) { setInset(0, emu); }
    void setTextInsetTop(int emu) { setInset(1, emu); }
    void setTextInsetRight(int emu) { setInset(2, emu); }
    void setTextInsetBottom(int emu) { setInset(3, emu); }

    /// The warp of the text: 187 to 226, 227 = none.
    virtual PresetShapeType textShapeType() const { return frameData().warp; }
    /// The warp with its adjust values; null without one.
    virtual const Geometry2D *txWarpGeometry() const { return frameData().warpGeometry.get(); }
    // Tests the bit and not the pointer, so a true answer does not replace the null check on
    // txWarpGeometry().
    bool testTxWarpGeometry() const { return (frameData().present & TextFrameData::Warp) != 0; }
    void setPresetTextGeometry(PresetShapeType code);
    // The record shares ownership of the geometry, while txWarpGeometry() only lends a raw
    // pointer. Callers must not keep that pointer across a write, which may let go of the last
    // owner.
    void setTxWarpGeometry(std::shared_ptr<Geometry2D> geometry, PresetShapeType code);
    void resetTxWarpGeometry();

    /// The 3-D look of the text with what the shape adds.
    virtual Scene3D getTextFrameScene3D() const { return textFrameScene3D(); }

    // Getters read members straight from this reference without a check, so it has to refer to a
    // record even where nothing was set.
    const TextFrameData &frameData() const;

protected:
    virtual const ZavAtomPtr &frameRecord() const = 0;
    /// Called before each write; answers the record to write to.
    virtual TextFrameData *editFrameData() = 0;

private:
    void setInset(int side, int emu);
};

/// The same properties without a frame: defaults of new shapes, copied formats.
class TextFrameProperty : public AbstractTextFrameProperty {
public:
    TextFrameProperty() = default;
    // Explicit, so that a frame never turns into a detached set of properties by an implicit
    // conversion.
    explicit TextFrameProperty(const AbstractTextFrameProperty &other);

protected:
    const ZavAtomPtr &frameRecord() const override { return m_data; }
    TextFrameData *editFrameData() override;

private:
    // The sole storage of this variant. frameRecord() hands it out by reference, so reading a
    // property does not copy the pointer.
    ZavAtomPtr m_data;
};

}
