#pragma once
// Numbers, dates and times by pattern, as spreadsheets write them: "#,##0.00", "0%", "yyyy-mm-dd", "h:mm AM/PM".
#include "core/base/variant.h"

#include <QLocale>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

/// A pattern read once and used often. Up to four parts, parted by ";": positive, negative, zero, text.
/// Quoted text stands for itself; [$-407] chooses a language, [dbnum7] a way of writing numbers, [>=100] a condition.
class NumberFormat {
public:
    explicit NumberFormat(const QString &pattern);
    ~NumberFormat();

    /// Patterns for dates take the number as days since 1899-12-30. The language is the pattern's, else this one.
    QString format(double value, const QLocale &locale) const;

    /// The same words on every day: parts and conditions that wait for one are left out.
    QString formatDate(const QDateTime &time, const QLocale &locale) const;

    /// 0xRRGGBB, where the pattern paints such values: "[Red]-0".
    std::optional<uint32_t> color(double value) const;

    struct Token {
        enum Kind {
            Literal, Digit, Point, Group, Exponent, General, Text, AmPm,
            Year, BuddhistYear, Month, Day, Hour, Minute, Second, SecondParts, AllHours, AllMinutes, AllSeconds,
        } kind;
        QString text; ///< of literals, and the letters or signs of all others
    };
    struct Part {
        std::vector<Token> tokens;
        QString locale;
        int numerals = -1;
        QChar comparison; ///< '<', '=', '>', or 'l' and 'g' with equality, '!' for all others; null: none
        double limit = 0;
        std::optional<uint32_t> color;
        int percents = 0;
        bool hasTime = false, hasNumber = false, twelveHours = false, isBuddhist = false;
    };

private:
    const Part &partFor(double value, bool *keepsSign) const;
    QString text(const Part &part, double value, bool sign, const QLocale &given) const;

    std::vector<Part> m_parts;
};

/// A pattern with the signs of a language, as people write it there: "#.##0,00" in German; and back.
QString localPattern(const QString &pattern, const QLocale &locale);
QString patternOfLocal(const QString &typed, const QLocale &locale);

/// As people write amounts and dates where they live.
QLocale currentLocale();
