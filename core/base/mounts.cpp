/*
 * Splits the system's list of mounts into lines and fields, decodes the escaped ones and skips
 * lines that lack a needed field.
 */
#include "core/base/mounts.h"

#include <QByteArrayList>

/// Spaces and the like stand there as "\040".
static QByteArray unescaped(const QByteArray &text)
{
    QByteArray plain;
    for (int i = 0; i < text.size(); ++i) {
        const bool isEscaped = text[i] == '\\' && i + 3 < text.size();
        // Three octal digits make one byte: "\040" is 32, a space.
        plain.append(isEscaped ? char(text.mid(i + 1, 3).toInt(nullptr, 8)) : text[i]);
        i += isEscaped ? 3 : 0;
    }
    return plain;
}

std::vector<Mount> readMounts(const QByteArray &list)
{
    constexpr int Id = 0, Root = 3, Place = 4, Kind = 0, Source = 1;
    std::vector<Mount> mounts;
    for (const QByteArray &line : list.split('\n')) {
        const int middle = line.indexOf(" - ");
        // Optional fields before " - " vary in number, so kind and source are counted from behind
        // it.
        const QByteArrayList where = line.left(middle).split(' '), what = line.mid(middle + 3).split(' ');
        if (middle >= 0 && where.size() > Place && what.size() > Source)
            mounts.push_back({ where[Id].toInt(), unescaped(where[Root]), unescaped(where[Place]), what[Kind], unescaped(what[Source]) });
    }
    return mounts;
}
