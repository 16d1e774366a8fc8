#pragma once
#include <QByteArray>
#include <QtEndian>

/// As old formats of files and clipboards store numbers.
template <class Number> void appendLittle(QByteArray &bytes, Number number)
{
    const Number little = qToLittleEndian(number);
    bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
}
