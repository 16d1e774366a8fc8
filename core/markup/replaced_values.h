#pragma once
#include <QByteArray>

/// Replaces each `before` with the value behind it, up to the next quotation mark. change: QByteArray (const QByteArray &value)
template <class Change> QByteArray replacedValues(const QByteArray &markup, const QByteArray &before, Change &&change)
{
    QByteArray out;
    int done = 0;
    for (int at = markup.indexOf(before); at >= 0; at = markup.indexOf(before, done)) {
        const int start = at + before.size(), end = markup.indexOf('"', start);
        if (end < 0)
            break;
        out += markup.mid(done, at - done) + change(markup.mid(start, end - start));
        done = end;
    }
    return out + markup.mid(done);
}
