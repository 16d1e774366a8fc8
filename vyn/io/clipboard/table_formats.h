#pragma once
// Cells as other programs exchange them.
#include "vyn/io/html/import_html.h"

#include <QStringList>
#include <QVector>

class QMimeData;

/// Rows and tabs; texts that hold such themselves stand in quotes.
QString plainTextOf(const objtable::TableGraphic *table, const KObjTableCellRange &range);
/// Without the page around it.
QString htmlOf(const objtable::TableGraphic *table, const KObjTableCellRange &range);

/// Beside plain text, where sheets have more digits in it than they show.
constexpr char kShownCells[] = "application/x-vyn-shown-cells";
/// The plain text for people to read: of copied cells what their sheet shows.
QString shownTextIn(const QMimeData *data);
/// Tabs stand between words. Those before them indent lines of code.
bool hasColumns(const QString &plain);
/// Whether its markup lacks some that other formats hold: spreadsheets tell there what they hide, such as what a price costs the shop.
bool hidesCells(const QMimeData *data);
/// The words of a copied table, row by row, from plain text or else from markup.
QVector<QStringList> cellTextsIn(const QMimeData *data);
/// The same for lines of a CSV file that somebody copied out of an editor; empty for anything else.
QVector<QStringList> cellsInCsv(const QString &plain);
objtable::CellBlock splitTextIntoGrid(const QString &plain);

/// Without cells when there is anything else than one table.
objtable::CellBlock cellsInHtml(const QMimeData *data, HtmlLook look);
/// More table than words, such as one with its heading. A column is a list.
bool isMostlyTable(const QMimeData *data);
/// A cell that was copied alone, when it has a colour, which tells something; else empty.
objtable::CellBlock colouredCellInHtml(const QString &html, HtmlLook look);
