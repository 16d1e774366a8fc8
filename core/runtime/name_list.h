#pragma once
// Names in texts that people read. Others chose them, and they may hold anything: whole sentences, lines of their own, what covers the words
// beside them. So no text gets one by arg().
#include <QStringList>

constexpr int NameLine = 70; ///< letters that boxes show side by side

/// The text with names in its gaps: %1, %2 …, or each %s. They stay within one line, in quotes. others: our own words and numbers for the
/// gaps behind them.
QString withNames(const QString &text, const QStringList &names, const QStringList &others = {});
/// The same for the name of a file, without its folder.
QString withFile(const QString &text, const QString &path, const QStringList &others = {});
/// For questions about a name or address itself: as it is, sign by sign, and never so long that the rest of the question is out of sight.
QString readableName(const QString &name, int longest);
/// For a single line of text: the first of many names, and how many more there are. Long names lose their middle.
/// quoted: each, where the text around them has no quotes and strangers chose them.
QString nameList(const QStringList &names, bool quoted = false);
/// For a text that people see: names of Hebrew and Arabic files leave the words around them where they were.
QString withWholeNames(QString text);
