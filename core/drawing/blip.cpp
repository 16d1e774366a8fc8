/*
 * Keeps a fill's picture, effects, vector form and original layer in records behind small value
 * classes. Getters answer with null or an empty value when there is no record, while changes go
 * through edit(), which gives the value a record of its own. Records compare pictures by content,
 * so equal ones from two documents match.
 */
#include "core/drawing/blip.h"

#include "core/drawing/effect.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/svg.h"

namespace drawing {

struct PictureLayerData final : ZavAtomData {
    bool isEqual(const ZavAtomData *other) const override
    {
        // The cast is unchecked: other has to be null or of this same type. Null counts as
        // different.
        const auto *o = static_cast<const PictureLayerData *>(other);
        return o && isSameBlip(atom.get(), o->atom.get()) && effects == o->effects;
    }
    ZavAtomData *clone() const override { return new PictureLayerData(*this); }

    BlipAtomPtr atom;
    Effects effects;
};

struct BlipData final : ZavAtomData {
    bool isEqual(const ZavAtomData *other) const override
    {
        const auto *o = static_cast<const BlipData *>(other);
        return o && isSameBlip(atom.get(), o->atom.get()) && effects == o->effects && svg == o->svg
            && layer == o->layer;
    }
    ZavAtomData *clone() const override { return new BlipData(*this); }

    BlipAtomPtr atom;
    Effects effects;
    Svg svg;
    PictureLayer layer;
};

IKBlipAtom *PictureLayer::blipAtom() const
{
    return isNull() ? nullptr : data()->atom.get();
}

void PictureLayer::setBlipAtom(IKBlipAtom *atom)
{
    // Setting the same atom again skips edit(), so no record is made or split off for nothing.
    // Null on an empty value stays empty.
    if (atom != blipAtom())
        edit()->atom = atom;
}

Effects PictureLayer::effects() const
{
    return isNull() ? Effects() : data()->effects;
}

Effects &PictureLayer::mutableEffects()
{
    return edit()->effects;
}

IKBlipAtom *Blip::blipAtom() const
{
    return isNull() ? nullptr : data()->atom.get();
}

void Blip::setBlipAtom(IKBlipAtom *atom)
{
    if (atom != blipAtom())
        edit()->atom = atom;
}

Effects Blip::effects() const
{
    return isNull() ? Effects() : data()->effects;
}

Effects &Blip::mutableEffects()
{
    return edit()->effects;
}

Svg Blip::blipSvg() const
{
    return isNull() ? Svg() : data()->svg;
}

Svg &Blip::mutableSvg()
{
    return edit()->svg;
}

void Blip::setBlipSvg(const Svg &svg)
{
    edit()->svg = svg;
}

PictureLayer Blip::imageLayer() const
{
    return isNull() ? PictureLayer() : data()->layer;
}

// Use the reference at once, since a copy made of the blip later may share the record it points
// into.
PictureLayer &mutableImageLayer(Blip &blip)
{
    blip.mutableEffects(); // from here on the record is this value's own
    return blip.atom().as<BlipData>()->layer;
}

bool Blip::hasImageProperties() const
{
    return imageLayer().blipAtom();
}

bool isSameBlip(const IKBlipAtom *a, const IKBlipAtom *b)
{
    if (a == b)
        return true;
    // Type and name are compared before the bytes, so equal bytes under two file names are two
    // pictures.
    if (!a || !b || a->type() != b->type() || a->fileName() != b->fileName())
        return false;
    const auto x = a->source(), y = b->source();
    // Without bytes on both sides, type and name decide. Bytes on one side only means different.
    if (!x || !y)
        return !x && !y;
    return zbase::isSameContent(*x, *y);
}

}
