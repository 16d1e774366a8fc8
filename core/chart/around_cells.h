#pragma once
// What a workbook's file brings beside its cells. Once people have changed these, nothing there may say something else in their place.
#include "core/chart/workbook.h"

namespace chart {

class Node;

/// Joined cells that hide others are taken apart; buttons and pictures behind them go. Conditions keep their colours, but write no other numbers.
/// The sheet is seen from its first cell on.
void uncoverCells(Node &sheet, const std::map<std::pair<int, int>, Cell> &cells);
/// What lies over cells comes below them, and nothing reaches further than it says.
QByteArray besideCells(const QByteArray &drawing, const std::map<std::pair<int, int>, Cell> &cells);
/// Notes open where people point at their cell. All else that old drawings lay over cells goes.
QByteArray withHiddenNotes(const QByteArray &oldDrawing);
/// The looks of conditions and tables no longer say how numbers are written. Null where others may read other looks.
QByteArray withoutOtherNumbers(const QByteArray &styles);
/// Sheets that people changed are no longer hidden, and the file opens with one of them. Null where others may read other sheets.
/// isChanged: asks for the id of a relationship.
QByteArray withSheetsShown(const QByteArray &book, const std::function<bool(const QString &id)> &isChanged);

}
