#pragma once
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/shapes.h"

/// Which part of a sound or film plays, and how.
class KVynMediaFormat : public KCoreObject<vynoldapi::MediaFormat> {
    Z_MAP_BEGIN(KVynMediaFormat)
    Z_ITEM(vynoldapi::MediaFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::AbstractShape *shape);
    MEMBERS_OF_MediaFormat

private:
    struct Times;
    IKExObjAtom *media() const;
    HRESULT times(Times *out) const;
    /// check: whether the changed times make sense, which it may put right.
    template <class Set>
    HRESULT change(const char *method, Set &&set, int32_t value);
    ObjectRef<drawing::AbstractShape> m_shape;
};

/// 1 other, 2 sound, 3 video.
int mediaTypeOf(const drawing::AbstractShape *shape);

HRESULT createMediaFormat(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::MediaFormat **out);
