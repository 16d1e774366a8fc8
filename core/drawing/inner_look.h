#pragma once
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"

#include <QString>

#include <optional>

namespace drawing {

class IThemeAgent;

/// How the words of such a part look. Empty where they differ, or shall stay as they are.
struct InnerFont {
    std::optional<int> size; ///< twips
    std::optional<bool> bold, italic;
    QString name;
    Fill fill;
    IThemeAgent *theme = nullptr; ///< that colours refer to
};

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
    /// Nothing for parts without words.
    virtual std::optional<InnerFont> innerFont() const = 0;
    virtual void setInnerFont(const InnerFont &font) = 0;
    /// All words of the part, each from its own size; twips.
    virtual void resizeInnerFont(int (*resized)(int size)) = 0;
    /// Deletes the part. False when none is selected: then the shape itself is meant.
    virtual bool removeInner() = 0;

protected:
    ~IInnerLook() = default;
};

}
