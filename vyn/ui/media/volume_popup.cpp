/*
 * Shows a slider and a mute box in a popup frame and holds the caller in a nested event loop until
 * the popup hides. Enter or a press outside marks the result as accepted and hides it; hiding
 * sends aboutToHide, which ends the loop, and exec() returns the mark. The widgets outlive the
 * loop, so volume() and mute() can be read after exec() has returned.
 */
#include "vyn/ui/media/volume_popup.h"

#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"

#include <QEventLoop>
#include <QKeyEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QSlider>
#include <QVBoxLayout>

KxVolumeRedressDlg::KxVolumeRedressDlg(QWidget *parent, int percent, Qt::CheckState mute)
    : QFrame(parent, Qt::Popup)
    , m_volume(new QSlider(Qt::Vertical, this))
    , m_mute(new KCheckBox(tr("&Mute"), this))
{
    setFrameShape(QFrame::StyledPanel);
    setAccessibleName(tr("Volume Adjustment"));
    constexpr int Percent = 100;
    m_volume->setObjectName(QStringLiteral("tbVolume"));
    // The range comes before the value, because a new slider ends at 99 and would cut 100 down to
    // that.
    m_volume->setRange(0, Percent);
    m_volume->setValue(percent);
    m_volume->setMinimumHeight(px(90));
    m_mute->setObjectName(QStringLiteral("cbMute"));
    m_mute->setCheckState(mute);
    // A partial state turns tristate on. The first click leads from partial to checked; from then
    // on clicks only switch between checked and unchecked.
    connect(m_mute, &QCheckBox::clicked, this, [this] { m_mute->setTristate(false); });
    auto *label = new QLabel(tr("&Volume"), this);
    label->setBuddy(m_volume);
    auto *column = new QVBoxLayout(this);
    for (QWidget *widget : std::initializer_list<QWidget *> { label, m_volume, m_mute })
        column->addWidget(widget, 0, Qt::AlignHCenter);
    m_volume->setFocus();
}

int KxVolumeRedressDlg::volume() const
{
    return m_volume->value();
}

Qt::CheckState KxVolumeRedressDlg::mute() const
{
    return m_mute->checkState();
}

bool KxVolumeRedressDlg::exec(const QPoint &at)
{
    QEventLoop loop;
    connect(this, &KxVolumeRedressDlg::aboutToHide, &loop, &QEventLoop::quit);
    move(at);
    show();
    m_volume->setFocus(Qt::PopupFocusReason);
    loop.exec();
    return m_isAccepted;
}

void KxVolumeRedressDlg::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_M) {
        m_mute->click();
    } else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Escape) {
        m_isAccepted = event->key() != Qt::Key_Escape;
        hide();
    } else {
        QFrame::keyPressEvent(event);
    }
}

void KxVolumeRedressDlg::mousePressEvent(QMouseEvent *event)
{
    // A popup holds the mouse, so presses outside it arrive here too, with positions beyond
    // rect().
    if (rect().contains(event->pos()))
        return;
    m_isAccepted = true;
    hide();
}

void KxVolumeRedressDlg::hideEvent(QHideEvent *event)
{
    Q_EMIT aboutToHide();
    QFrame::hideEvent(event);
}
