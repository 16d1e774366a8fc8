#pragma once
#include <QByteArray>

/// The toolkit's readers of XML hold each attribute of an element against all others: some thousands in a small file take them minutes.
bool hasFewAttributes(const QByteArray &markup);
