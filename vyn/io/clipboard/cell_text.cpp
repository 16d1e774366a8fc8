/*
 * Puts a zero-width space before copied cells that other programs would read as formulas, and
 * takes it out again on pasting.
 */
#include "vyn/io/clipboard/cell_text.h"

#include <QRegularExpression>

constexpr QChar Sign(0x200B);

/// Options of commands, numbers and the names of accounts are none.
static bool isFormula(const QString &text)
{
    // A leading = is enough, but after -, + or @ a bracket, ! or | must follow: -5 stays as it is,
    // -2+SUM(A1) gets the sign.
    static const QRegularExpression formula(QStringLiteral("^\\s*(=|[-+@].*[(!|])"), QRegularExpression::DotMatchesEverythingOption);
    return text.contains(formula);
}

QString cellForOthers(const QString &text) { return isFormula(text) ? Sign + text : text; }

QString markupForOthers(const QString &text, const QString &markup)
{
    static const QRegularExpression beforeWords(QStringLiteral(">(?=[^<])"));
    const int words = isFormula(text) ? markup.indexOf(beforeWords) : -1;
    return words < 0 ? markup : QString(markup).insert(words + 1, Sign);
}

QString withoutCellSigns(const QString &text)
{
    static const QRegularExpression signs(QStringLiteral("(^|[\\t\\r\\n\"])\\x{200B}(?=\\s*[-=+@])"));
    return text.contains(Sign) ? QString(text).replace(signs, QStringLiteral("\\1")) : text;
}
