#pragma once
#include <QString>

/// A word with the capitals of the one that it replaces.
QString writtenLike(const QString &old, QString word);
