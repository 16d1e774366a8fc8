#pragma once
#include "core/base/byte_source.h"
#include "core/base/ptr.h"
#include "core/drawing/value.h"

#include <QString>

namespace zpt {
class VariantImage;
}

/// Kinds of stored pictures.
enum BlipType : int {
    BlipUnknown = 0, BlipEmf = 2, BlipWmf = 3, BlipPict = 4, BlipJpeg = 5, BlipPng = 6, BlipBmp = 7, BlipTiff = 8,
    BlipGif = 9, BlipWdp = 10, BlipSvg = 11, BlipOther = 12
};
enum BlipUsage : int { BlipUserPicture = 0, BlipBuiltInTexture = 2, BlipUserTexture = 3 };

/// One picture of a document's picture store, as it was read: the bytes are never converted. Equal bytes are one atom.
struct IKBlipAtom : IUnknown {
    virtual BlipType type() const = 0;
    virtual void setType(BlipType type) = 0;
    virtual BlipUsage usage() const = 0;
    virtual void setUsage(BlipUsage usage) = 0;
    /// Where a linked picture lies, or the name of a texture; else empty.
    virtual QString fileName() const = 0;
    virtual void setFileName(const QString &name) = 0;
    /// Size and checksum are known without reading. Null for a link whose file was not read.
    virtual zbase::ByteSourcePtr source() const = 0;
    /// Reads the bytes on first use; shared by all who ask.
    virtual zpt::VariantImage image() const = 0;
};
Z_NAMED_IID(IKBlipAtom)
/// The document may hold a copy of it, too.
inline bool isLinkedBlip(const IKBlipAtom *picture)
{
    return picture && picture->usage() == BlipUserPicture && !picture->fileName().isEmpty();
}
/// Others see it only where its file lies.
inline bool isOnlyLinked(const IKBlipAtom *picture) { return isLinkedBlip(picture) && !picture->source(); }

namespace drawing {

class Effects;
class Svg;

using BlipAtomPtr = zbase::tv_stdptr<IKBlipAtom>;

struct PictureLayerData;
struct BlipData;

/// The picture as it was before its artistic effects, and those effects.
class PictureLayer : public ZavAtomWrapper<PictureLayerData> {
public:
    /// No reference; null when there is none.
    IKBlipAtom *blipAtom() const;
    void setBlipAtom(IKBlipAtom *atom);
    Effects effects() const;
    Effects &mutableEffects();
};

/// The picture of a fill: its atom, recolouring and effects.
class Blip : public ZavAtomWrapper<BlipData> {
public:
    Blip() = default;
    explicit Blip(IKBlipAtom *atom) { setBlipAtom(atom); }

    /// No reference; null when there is none.
    IKBlipAtom *blipAtom() const;
    void setBlipAtom(IKBlipAtom *atom);

    Effects effects() const;
    Effects &mutableEffects();

    /// The vector picture that the atom is a stand-in of.
    Svg blipSvg() const;
    Svg &mutableSvg();
    void setBlipSvg(const Svg &svg);

    PictureLayer imageLayer() const;
    /// The atom shows the picture with its effects or frame, the image layer keeps the original.
    bool hasImageProperties() const;
};

/// The same picture: one atom, or equal bytes in two documents.
bool isSameBlip(const IKBlipAtom *a, const IKBlipAtom *b);

}
