#pragma once
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"

namespace drawing {

/// A part inside of a shape's content that is selected and formatted in its place, such as an element of a chart. Found
/// by dynamic_cast of the content. Setters belong into a transaction and announce the change.
class IInnerLook {
public:
    virtual Fill innerFill() const = 0;
    virtual void setInnerFill(const Fill &fill) = 0;
    virtual Outline innerLine() const = 0;
    virtual void setInnerLine(const Outline &line) = 0;
    virtual EffectList innerEffects() const = 0;
    virtual void setInnerEffects(const EffectList &effects) = 0;
    /// Deletes the part. False when none is selected: then the shape itself is meant.
    virtual bool removeInner() = 0;

protected:
    ~IInnerLook() = default;
};

}
