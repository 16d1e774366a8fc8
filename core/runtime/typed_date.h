#pragma once
#include <QDate>
#include <QLocale>

/// The order in which people write the parts of a date.
QString dateForm(const QLocale &locale);
/// What spreadsheets show there for their plain date, which their files call "m/d/yyyy": "dd.mm.yyyy".
QString plainDatePattern(const QLocale &locale);
/// A day in one of the forms in which people write it; invalid for everything else.
QDate readDate(const QString &text);
