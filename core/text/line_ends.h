#pragma once
#include <QTextLayout>

struct TxParaFormat;

/// Moves the end of a line that was broken by its width to where the paragraph's rules for East Asian text want it: some
/// characters may not begin or end lines, commas and stops may hang over the edge. width: as the line's.
void txKeepLineEnds(QTextLine &line, const QString &text, double width, const TxParaFormat &para);
/// A number at the beginning that is too wide for its line fills it.
void txKeepNumber(QTextLine &line, const QString &text, double width);
/// Tabs that lead behind the edge begin the next line, also at the end of the text.
void txKeepTabs(QTextLine &line, const QTextLayout &layout, double width);
