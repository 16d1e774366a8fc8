#pragma once
// What a workbook's file brings beside its cells. Once people have changed these, nothing there may say something else in their place.
#include "core/chart/workbook.h"

namespace chart {

class Node;

/// Joined cells that hide others are taken apart, and conditions write no figures of their own.
void uncoverCells(Node &sheet, const std::map<std::pair<int, int>, Cell> &cells);
/// The same for the looks of conditions and tables. Null where others may read other looks.
QByteArray withoutOtherNumbers(const QByteArray &styles);
/// Sheets that people changed are no longer hidden, and the file opens with one of them. Null where others may read other sheets.
/// isChanged: asks for the id of a relationship.
QByteArray withSheetsShown(const QByteArray &book, const std::function<bool(const QString &id)> &isChanged);
/// Names stand for the cells that they stood for before rows came or went. isOutdated: other programs are to work out all formulas.
QByteArray withNames(const QByteArray &book, const std::function<QString(const QString &name, const QString &sheet)> &meaning, bool isOutdated);

}
