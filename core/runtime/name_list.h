#pragma once
#include <QStringList>

/// For a single line of text: the first of many names, and how many more there are. Long names lose their middle.
QString nameList(const QStringList &names);
/// For a text that people see: names of Hebrew and Arabic files leave the words around them where they were.
QString withWholeNames(QString text);
