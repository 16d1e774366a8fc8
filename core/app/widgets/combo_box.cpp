#include "core/app/widgets/combo_box.h"

#include "core/app/style/style.h"

#include <QAbstractItemView>
#include <QScrollBar>

KLiteComboBox::KLiteComboBox(QWidget *parent)
    : QComboBox(parent)
{
    setSizeAdjustPolicy(AdjustToContents);
}

void KLiteComboBox::showPopup()
{
    m_open = true;
    Q_EMIT popupShown();
    if (isEditable()) { // what stands there may have come another way than from the list
        const QString text = currentText();
        const QSignalBlocker quiet(this);
        setCurrentIndex(findText(text));
        setEditText(text);
    }
    // Boxes in bars are narrower than much of what they offer.
    const int bar = count() > maxVisibleItems() ? view()->verticalScrollBar()->sizeHint().width() : 0;
    view()->setMinimumWidth(qMin(view()->sizeHintForColumn(0) + bar, int(KQIVStyle::dpiScaled(400))));
    QComboBox::showPopup();
}

void KLiteComboBox::hidePopup()
{
    QComboBox::hidePopup();
    if (!m_open)
        return;
    m_open = false;
    Q_EMIT popupHidden();
}
