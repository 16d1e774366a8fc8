#pragma once
// What of a workbook an object shows.
#include <QSizeF>
#include <QString>

struct ShownPart {
    QString item; ///< of a linked file: its cells, "Prices!R1C1:R5C3"
    QSizeF size; ///< EMU: a chart that stands alone fills it. Empty where nobody has seen the object yet
};

/// A copy for another program to paint: only the linked cells, or else of the sheet in front those that the file names for objects, or else all. They
/// lie on one large sheet of paper without headers and footers. Empty for what can't be read here, and where the linked part is gone.
QString copyOfShownSheet(const QString &path, const QString &folder, const ShownPart &shown, bool *lacksPart = nullptr);

/// For a workbook that people choose in place of another: the same part, or the same cells of the sheet in front. Empty for all other files.
QString itemIn(const QString &path, const QString &item);

/// Some programs forget which cells of an embedded workbook its object shows when they save it.
QByteArray withPartShownBefore(const QByteArray &workbook, const QByteArray &earlier);
