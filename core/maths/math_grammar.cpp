/*
 * Sorts characters into the classes of Binding and recognises signs and names that mean something
 * together. The answers depend on the arguments and constant tables alone, so calls may come in
 * any order. The sign table serves bindingOf(), which joinedSign() in turn uses to tell which
 * signs can be struck through.
 */
#include "core/maths/math_grammar.h"

#include <QSet>

namespace omath {

static const QString kLargeOperators = QStringLiteral("∑∏∐∫∬∭∮∯∰⋀⋁⋂⋃⨀⨁⨂⨄⨆");

// Built from kLargeOperators, which must stay defined above it to be initialised first. U+2592
// binds like a large operator here, yet isLargeOperator() denies it.
static const struct {
    Binding binding;
    QString signs;
} kSigns[] = {
    { Binding::Blank, QStringLiteral(" ") },
    { Binding::Close, QStringLiteral(")]}⟩⌋⌉〗┤") },
    { Binding::Column, QStringLiteral("&@") },
    { Binding::Large, kLargeOperators + QChar(0x2592) },
    { Binding::Over, QStringLiteral("/⁄∕¦⒞") },
    { Binding::Apply, QString(QChar(0x2061)) },
    { Binding::Script, QStringLiteral("^_┬┴") },
    { Binding::Around, QStringLiteral("√∛∜▭□¯▁⟡⬄⇳■█⒨ⓢ⒱⒩ⓈⒸ⍁⍂⏞⏟⏜⏝⎴⎵⏠⏡") },
    { Binding::Open, QStringLiteral("([{⟨⌊⌈〖├") },
    { Binding::Operand, QStringLiteral("∞∂∇∆′″‴'!%°\\\"“”") },
};

// The first match wins: combining marks, then letters and digits, then the table. The rest are
// operators, among them "|", which callers tell apart with isBar().
Binding bindingOf(uint32_t c)
{
    if (!c)
        return Binding::End;
    if ((c >= 0x300 && c <= 0x36F) || (c >= 0x20D0 && c <= 0x20EF))
        return Binding::Accent;
    if (QChar::isLetterOrNumber(c))
        return Binding::Operand;
    for (const auto &row : kSigns) {
        // Without the limit a higher character would be cut to 16 bits: 0x1F028 would pass for
        // "(".
        if (c < 0x10000 && row.signs.contains(QChar(ushort(c))))
            return row.binding;
    }
    return Binding::Operator;
}

uint32_t joinedSign(uint32_t first, uint32_t second)
{
    static constexpr struct {
        char first, second;
        char16_t joined;
    } signs[] = { { '-', '>', u'→' }, { '<', '=', u'≤' }, { '>', '=', u'≥' }, { '+', '-', u'±' }, { '-', '+', u'∓' }, { '~', '=', u'≅' },
        { ':', '=', u'≔' }, { '<', '<', u'≪' }, { '>', '>', u'≫' } };
    for (const auto &sign : signs) {
        if (uint32_t(sign.first) == first && uint32_t(sign.second) == second)
            return sign.joined;
    }
    constexpr ushort Stroke = 0x338;
    // Only operators can be struck, so "/" before a letter or a bracket stays a sign of its own.
    if (first != '/' || second > 0xFFFF || bindingOf(second) != Binding::Operator)
        return 0;
    const QString struck = (QString(QChar(ushort(second))) + QChar(Stroke)).normalized(QString::NormalizationForm_C);
    // Composition yields one character only where Unicode has one: "=" with the stroke becomes ≠,
    // while "+" stays two and gives 0.
    return struck.size() == 1 ? struck[0].unicode() : 0;
}

bool isLargeOperator(uint32_t c) { return c < 0x10000 && kLargeOperators.contains(QChar(ushort(c))); }

// Case counts: "Pr" is a name, "Sin" is not.
bool isFunctionName(const QString &name)
{
    static const QSet<QString> names { "sin", "cos", "tan", "cot", "sec", "csc", "sinh", "cosh", "tanh", "coth", "arcsin",
        "arccos", "arctan", "log", "ln", "lg", "exp", "lim", "limsup", "liminf", "min", "max", "sup", "inf", "det", "dim",
        "gcd", "deg", "arg", "ker", "hom", "mod", "Pr", "sgn" };
    return names.contains(name);
}

// Each name here is also in isFunctionName(); a new one belongs in both lists.
bool takesLimits(const QString &name)
{
    static const QSet<QString> names { "lim", "limsup", "liminf", "min", "max", "sup", "inf", "det", "gcd", "Pr" };
    return names.contains(name);
}

}
