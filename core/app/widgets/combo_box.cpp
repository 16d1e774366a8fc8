#include "core/app/widgets/combo_box.h"

KLiteComboBox::KLiteComboBox(QWidget *parent)
    : QComboBox(parent)
{
    setSizeAdjustPolicy(AdjustToContents);
}

void KLiteComboBox::showPopup()
{
    m_open = true;
    Q_EMIT popupShown();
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
