#pragma once
// Which animation effects suit which shapes.

#include <QString>

#include <vector>

struct IKShape;
struct TxBeanGCPRange;

/// Classes of effects, as bits.
namespace EffectClass {
enum : unsigned {
    Text = 0x1,
    FillAndLineColor = 0x2,
    ColorEmphasis = 0x4,
    MotionEmphasis = 0x8,
    General = 0x10, ///< entrance, exit, motion paths
    Video = 0x20, ///< commands
    Sound = 0x40,
    Unused = 0x80,
    All = 0xFF
};
}

constexpr int DynamicNumberEffect = 153; ///< a number in the text counts up

/// By the automation's number of the effect; 0 for one that doesn't exist.
unsigned GetAnimationTypeByEffect(int effect);
/// False for the media commands, which have a way of their own.
bool CanApplyEffect(int effect, unsigned allowedClasses);

/// The classes that suit the shape.
unsigned GetShapeAnimationType(IKShape *shape);
/// False for ink, controls and what contains them.
bool AllowAddAnimation(IKShape *shape);

/// The text holds a number that can count up. With a selection, the runs that it touches must.
bool ValidDynamicNumberType(IKShape *shape, const TxBeanGCPRange *selection);
/// A number in a text, with its separators.
struct TextNumber {
    int start, length; ///< characters
    int digits; ///< before its point
    bool hasGroups; ///< a comma behind each thousand
    int decimals;
};
/// In texts of more than one character; longer ones than 20 are none.
std::vector<TextNumber> ScanNumbers(const QString &text);
bool HasDynamicDigits(const QString &text);
