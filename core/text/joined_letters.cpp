/*
 * Draws one edge around letters that overlap. The outline is taken apart into its closed pieces,
 * these are sorted from left to right, and those whose boxes touch sideways are gathered into a
 * word. A word is then merged so that edges inside it vanish, unless crossWithoutEnd() lets it
 * stay as it is. Merged words are kept for later paintings in a cache that threads share.
 */
#include "core/text/joined_letters.h"

#include "core/paint/common_area.h"

#include <QCache>
#include <QCryptographicHash>
#include <QMutex>

#include <algorithm>
#include <vector>

/// Merging takes a millisecond for each letter, and each painting wants the same words.
static QPainterPath merged(const QPainterPath &word)
{
    // The cache counts the elements of its paths, not the paths.
    constexpr int MostPoints = 1 << 20;
    static QMutex mutex;
    static QCache<QByteArray, QPainterPath> known(MostPoints);
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int i = 0; i < word.elementCount(); ++i) {
        const QPainterPath::Element &e = word.elementAt(i);
        const double point[] = { e.x, e.y, double(e.type) };
        hash.addData(reinterpret_cast<const char *>(point), sizeof point);
    }
    {
        // The lock is not held while a word is merged, so other threads needn't wait; two may
        // merge the same one, and the later result replaces the earlier. The copy is made under
        // the lock because the cache may delete its object afterwards.
        const QMutexLocker lock(&mutex);
        if (const QPainterPath *found = known.object(hash.result()))
            return *found;
    }
    const QPainterPath whole = word.simplified();
    const QMutexLocker lock(&mutex);
    known.insert(hash.result(), new QPainterPath(whole), whole.elementCount());
    return whole;
}

QPainterPath txAroundWords(const QPainterPath &letters)
{
    std::vector<std::pair<QRectF, QPainterPath>> parts;
    for (int i = 0; i < letters.elementCount(); ++i) {
        const QPainterPath::Element &e = letters.elementAt(i);
        if (e.isMoveTo()) {
            parts.emplace_back(QRectF(), QPainterPath(e));
        } else if (e.isLineTo()) {
            parts.back().second.lineTo(e);
        } else {
            // A curve takes three elements: this control point, the second one and the end.
            parts.back().second.cubicTo(e, letters.elementAt(i + 1), letters.elementAt(i + 2));
            i += 2;
        }
    }
    for (auto &[box, part] : parts)
        box = part.controlPointRect();
    std::stable_sort(parts.begin(), parts.end(), [](const auto &a, const auto &b) { return a.first.left() < b.first.left(); });
    QPainterPath all;
    all.setFillRule(letters.fillRule());
    for (auto first = parts.begin(); first != parts.end();) {
        QPainterPath word = first->second;
        word.setFillRule(letters.fillRule());
        double right = first->first.right();
        auto next = first + 1;
        // Boxes from 0 to 10, 8 to 20 and 25 to 30 give two words: the second begins before 10 and
        // moves the edge to 20, the third lies behind it.
        for (; next != parts.end() && next->first.left() <= right; ++next) {
            word.addPath(next->second);
            right = std::max(right, next->first.right());
        }
        all.addPath(zpt::crossWithoutEnd(word) ? word : merged(word)); // also a single letter, whose curves would look heavier than the others' short lines
        first = next;
    }
    return all;
}
