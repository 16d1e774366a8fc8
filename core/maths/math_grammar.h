#pragma once
// How closely the signs of an equation's one-line form hold what stands beside them. Reading a line, writing one and typing
// follow this one table.
#include <QString>

#include <cstdint>

namespace omath {

/// From the loosest to the closest. A sign that is typed completes all that binds closer than itself.
enum class Binding {
    End, ///< of the line
    Close, ///< ) ] }
    Column, ///< & @
    Operator, ///< + = , and whatever has no other meaning
    Large, ///< ∑ ∫ lim, over a whole term
    Over, ///< / ¦
    Apply, ///< sin, over a row of factors
    Script, ///< ^ _ ┬ ┴
    Around, ///< √ ▭ ¯ ■
    Accent,
    Operand, ///< letters, digits, functions that were built before
    Open, ///< ( [ {
    Blank, ///< ends an operand, and is used up by what it builds
};
Binding bindingOf(uint32_t character);

/// What two signs mean that keyboards have: "->" is →, "/=" is ≠. 0: nothing together.
uint32_t joinedSign(uint32_t first, uint32_t second);
/// Bars open and close; which of both depends on what stands before them.
inline bool isBar(uint32_t character) { return character == '|' || character == 0x2016; }
/// ∑ ∏ ∫
bool isLargeOperator(uint32_t character);
bool isFunctionName(const QString &name);
/// What stands below its name, as of "lim".
bool takesLimits(const QString &name);

}
