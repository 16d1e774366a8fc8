/*
 * Keeps a shape's common properties in ShapeData and the seldom-used ones in RareShapeData, which
 * hangs below it in a RareShapeValue and may be absent. Reading the rare part goes through get(),
 * which copes with absence, and writing goes through edit(). Yes-or-no properties share two bit
 * words, one for whether a flag is stated and one for its value, so that "no" and "not said" stay
 * different.
 */
#pragma once
// The record behind a shape. Only shapes themselves and their readers need it.
#include "core/drawing/control_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/ink.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"

namespace drawing {

/// Decorative text of old files.
class VmlArtText {
public:
    QString textString;
    int textSpacing = 0x10000; ///< 16.16, 1.0 = as the font says
    QString textFont;
    double textSize = 36; ///< points
    int textAlign = 1;
    bool bold = false, italic = false, normalizeHeight = false, vertical = false;

    friend bool operator==(const VmlArtText &a, const VmlArtText &b);
};

/// What few shapes have.
struct RareShapeData final : ZavAtomData {
    bool isEqual(const ZavAtomData *other) const override;
    // A member-wise copy: media, control and tags still point to the objects of the original.
    // AbstractShape::cloneShape() replaces them afterwards for a copied shape.
    ZavAtomData *clone() const override { return new RareShapeData(*this); }

    Outline hiddenOutline;
    zbase::tv_stdptr<IKExObjAtom> media;
    MediaType mediaType = MediaNone;
    zbase::tv_stdptr<IKControlObject> control;
    zbase::tv_stdptr<IKTags> tags;
    ink::Ink ink;
    std::optional<VmlArtText> artText;
    zav::KPropertyBagRef oldProperties;
    int diagramNodeKind = -1, diagramNodeLayout = -1;
    std::optional<QRectF> childSpace; ///< of a group, EMU
};

class RareShapeValue : public ZavAtomWrapper<RareShapeData> {
public:
    const RareShapeData &get() const;
    RareShapeData &edit() { return *ZavAtomWrapper::edit(); }
};

struct ShapeData final : ZavAtomData {
    enum Flag : unsigned {
        Hidden = 1, UserDrawn = 2, Vml = 4, TextBox = 8, Connector = 0x10, BackgroundFill = 0x20,
        RelativeResize = 0x40, StartConnected = 0x80, EndConnected = 0x100, ShadeToTitle = 0x200
    };

    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new ShapeData(*this); }

    bool isSet(Flag flag) const { return stated & flag; }
    // False both for a flag stated as false and for one never stated; isSet() tells these apart.
    bool isOn(Flag flag) const { return on & flag; }
    // States the flag either way. From 0 and 0, set(TextBox, false) gives stated = 8 and on = 0;
    // set(TextBox, true) gives 8 and 8.
    void set(Flag flag, bool value)
    {
        stated |= flag;
        on = value ? on | flag : on & ~unsigned(flag);
    }
    // Clears both words, so that no bit is left in on without its partner in stated.
    void unset(Flag flag)
    {
        stated &= ~unsigned(flag);
        on &= ~unsigned(flag);
    }

    Fill fill;
    Outline outline;
    EffectList effects;
    Scene3D scene3D;
    Shape3D shape3D;
    ShapeStyle style;
    Fill picture;
    Geometry2D geometry;
    Transform2D transform;
    QString name, title, description;
    unsigned stated = 0, on = 0; ///< Flag bits: said at all, and true
    unsigned locks = 0;
    BlackWhiteMode blackWhiteMode = BlackWhiteAuto;
    int oldType = -1; ///< type number of old markup, or -1
    ConnectionInfo start, end;
    RareShapeValue rare;
};

}
