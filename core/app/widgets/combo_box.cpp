#include "core/app/widgets/combo_box.h"

#include "core/app/popup/popup.h"
#include "core/app/style/style.h"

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

void KPopupComboBox::showPopup()
{
    if (m_popup || !m_content)
        return;
    m_popup = new KPopupWidgetEx(this);
    m_popup->setContentWidget(m_content);
    connect(m_popup, &KPopupWidget::aboutToHide, this, [this] {
        // The content is used again at the next opening.
        if (m_content) {
            m_content->hide();
            m_content->setParent(this);
        }
        m_popup->deleteLater();
        m_popup = nullptr;
        Q_EMIT popupHidden();
    });
    m_popup->showAt(KPopupWidget::getWidgetGlobalRect(this));
    Q_EMIT popupShown();
}

void KPopupComboBox::hidePopup()
{
    if (m_popup)
        m_popup->forceClose();
}
