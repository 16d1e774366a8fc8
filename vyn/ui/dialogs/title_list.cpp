/*
 * Lets typing find a slide by its title, past the number in front of it, going round from the last
 * row to the first; without a match, QListWidget searches in its own way.
 */
#include "vyn/ui/dialogs/title_list.h"

#include <QApplication>
#include <QRegularExpression>

void TitleList::keyboardSearch(const QString &typed)
{
    // Takes off "12. " as well as "(12) ".
    static const QRegularExpression number(QStringLiteral("^(\\d+\\.|\\(\\d+\\)) ?"));
    const bool goesOn = m_sinceLast.isValid() && !m_sinceLast.hasExpired(QApplication::keyboardInputInterval());
    m_typed = goesOn ? m_typed + typed : typed;
    m_sinceLast.start();
    // One letter leads on to the next title, more of them narrow it down.
    const int first = qMax(0, currentRow()) + (goesOn ? 0 : 1);
    for (int i = 0; i < count(); ++i) {
        const int row = (first + i) % count();
        if (item(row)->text().remove(number).startsWith(m_typed, Qt::CaseInsensitive))
            return setCurrentRow(row);
    }
    QListWidget::keyboardSearch(typed);
}
