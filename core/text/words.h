#pragma once
#include <QStringList>

#include <vector>

/// The words of a text, without the blanks and signs between them. Where a script leaves no room between words, a dictionary
/// tells them apart.
QStringList wordsOf(const QString &text);
/// Where these words and the signs between them begin and end, in order.
std::vector<int> wordBordersOf(const QString &text);
/// Each as it stands, without blanks around it.
QStringList sentencesOf(const QString &text);
