/*
 * Keeps one text for each kind of notice and emits changed() when an entry is set or erased, so
 * that a display can read all() again.
 */
#include "vyn/application/presentation/opening/notices.h"

void KPresentationNotices::add(Kind kind, const QString &detail)
{
    m_all[kind] = detail;
    Q_EMIT changed();
}

void KPresentationNotices::addLargePictures(const QString &size, std::vector<drawing::BlipAtomPtr> pictures)
{
    // Stored before add() emits changed(), as a slot may read largePictures() at once.
    m_largePictures = std::move(pictures);
    add(LargePictures, size);
}

void KPresentationNotices::remove(Kind kind)
{
    if (kind == LargePictures)
        m_largePictures.clear();
    if (m_all.erase(kind))
        Q_EMIT changed();
}

void KPresentationNotices::settle(Kind kind)
{
    // Noted before remove() emits changed(), so a slot that asks isSettled() already gets true.
    m_settled.insert(kind);
    remove(kind);
}
