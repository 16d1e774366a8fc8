#pragma once
#include <QString>

/// For other programs: spreadsheets take a copied cell that begins with = and the like for a formula, and some formulas start programs
/// or call servers. Behind a sign that nobody sees it stays a text.
QString cellForOthers(const QString &text);
/// The same in its markup.
QString markupForOthers(const QString &text, const QString &markup);
/// What is pasted here loses the sign again.
QString withoutCellSigns(const QString &text);
