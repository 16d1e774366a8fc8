#pragma once
#include <QLocale>

/// Digits and signs of numbers as the program counts with them, whatever script and width they were typed in: 12.5 for ۱۲٫۵ and １２．５.
QString withUsualDigits(QString text);
/// People type the decimal sign of their language, or the other one, because a keypad, a plan or a habit has it: both count.
/// Puts their own in its place where the text has only the other one.
void useOwnDecimalSign(QString &text, const QLocale &locale);
/// The number in a text that is typed to its end: "1,000" is a thousand in English, "12,5" twelve and a half.
double typedNumber(const QString &text, const QLocale &locale = QLocale(), bool *isNumber = nullptr);
