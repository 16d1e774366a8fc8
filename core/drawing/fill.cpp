/*
 * Switches a fill from one kind to another and carries over the members that both kinds use. A
 * table of bit masks, indexed by type, decides which these are.
 */
#include "core/drawing/fill.h"

namespace drawing {

namespace {

template <class... Members>
constexpr uint64_t bits(Members... members)
{
    return (... | (uint64_t(1) << members));
}

using D = FillData;
// The rows must follow the order of the FillType values. A member missing from its row is lost
// when the type changes.
constexpr uint64_t kMembersOfType[] = {
    0, // none
    0, // background
    bits(D::HasColor), // solid
    bits(D::HasColor, D::HasBackgroundColor, D::HasPattern),
    bits(D::HasRotateWithShape, D::HasBlip, D::HasStretched, D::HasSourceRectangle, D::HasStretchRectangle,
        D::HasBlipDpi, D::HasTileHorizontalOffset, D::HasTileVerticalOffset, D::HasTileHorizontalRatio,
        D::HasTileVerticalRatio, D::HasTileAlignment, D::HasLockPictAspectRatio, D::HasTileFlip),
    bits(D::HasRotateWithShape, D::HasShadeType, D::HasStops, D::HasLinearAngle, D::HasAngleScaled,
        D::HasFocusRectangle, D::HasTileRectangle, D::HasLegacyGradientFocus, D::HasTileFlip),
    0, // group
};

}

const Fill Fill::No { FillNone };
const Fill &No_Fill = Fill::No;

void Fill::setType(FillType type)
{
    // A null fill goes on even if the type is equal, so that the type gets written.
    if (!isNull() && this->type() == type)
        return;
    const uint64_t kept = type >= 0 && type <= FillGroup ? kMembersOfType[type] : 0;
    Fill old = *this;
    *this = Fill();
    edit()->type = type;
    if (!(old.record().present & kept))
        return;
// From pattern to solid the colour survives, while pattern and background colour go. Members that
// were not set stay unset.
#define M(Type, name, Name, ...)                                                                                       \
    if (kept >> D::Has##Name & 1 && old.has##Name())                                                                   \
        set##Name(old.name());
    DRAWING_FILL_MEMBERS(M)
#undef M
}

Blip &Fill::mutableBlip()
{
    FillData *data = edit();
    // Counts as present from here on, even if the caller writes nothing.
    data->mark(FillData::HasBlip);
    return data->blip;
}

}
