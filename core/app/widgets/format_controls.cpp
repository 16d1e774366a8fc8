/*
 * Two controls: a percent made of a slider and a number field, and a row of tabs. Whichever half
 * of the percent the user changes, one shared handler writes the value to both and reports it
 * once; values set by code go in silently. The tab bar keeps two indexes, the tab that is current
 * and the one chosen last. They differ while the chosen tab is hidden, and makeCurrent() is where
 * the current one changes and is announced.
 */
#include "core/app/widgets/format_controls.h"

#include "core/app/style/draw_help.h"
#include "core/app/widgets/spin_box.h"

#include <QHBoxLayout>
#include <QPainter>
#include <QToolButton>

namespace {

/// A text that is underlined while it is current, or an icon.
class TabItem : public QToolButton {
public:
    TabItem(KFormatTabBar::Look look, QWidget *parent)
        : QToolButton(parent)
        , m_look(look)
    {
        setCheckable(true);
        setAutoRaise(true);
        setFocusPolicy(Qt::StrongFocus);
        setCursor(Qt::ArrowCursor);
    }
    QSize sizeHint() const override
    {
        if (m_look == KFormatTabBar::Icons)
            return QSize(px(36), px(32));
        // Measured in bold, which paintEvent() uses for the checked tab, so the row doesn't shift
        // when another tab becomes current.
        QFont bold = font();
        bold.setBold(true);
        return QSize(QFontMetrics(bold).horizontalAdvance(text()) + px(12), px(30));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        if (m_look == KFormatTabBar::Icons) {
            // Checked wins over hovered; an invalid colour means that no background is drawn.
            const QColor back = isChecked() ? c.checked : underMouse() ? c.hover : QColor();
            if (back.isValid())
                KDrawHelper::drawBackGroundPlus(&painter, rect().adjusted(1, 1, -1, -1), back, QColor(), px(4));
            const int side = px(20);
            KDrawHelper::drawIcon(&painter, QRect((width() - side) / 2, (height() - side) / 2, side, side), icon());
        } else {
            QFont font = this->font();
            font.setBold(isChecked());
            painter.setFont(font);
            painter.setPen(isChecked() || underMouse() ? c.text : c.secondary);
            painter.drawText(rect(), Qt::AlignCenter, text());
            if (isChecked())
                painter.fillRect(QRect(px(6), height() - px(2), width() - px(12), px(2)), c.accent);
        }
        if (hasFocus() && m_look == KFormatTabBar::Icons)
            KDrawHelpFunc::drawFocusRect(&painter, rect().adjusted(2, 2, -2, -2));
    }

private:
    KFormatTabBar::Look m_look;
};

}

KFormatSlider::KFormatSlider(QWidget *parent)
    : QSlider(Qt::Horizontal, parent)
{
    // Qt's default ends at 99.
    setMaximum(100);
}

KFormatPercent::KFormatPercent(int min, int max, QWidget *parent)
    : QWidget(parent)
    , m_slider(new KFormatSlider(this))
    , m_number(new KDoubleSpinBoxBase(this))
{
    m_slider->setRange(min, max);
    m_number->setRange(min, max);
    m_number->setSuffix(QStringLiteral("%"));
    m_number->setDecimals(0);
    m_number->setFixedWidth(px(64));
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(6));
    row->addWidget(m_slider, 1);
    row->addWidget(m_number);
    setFocusProxy(m_number);
    connect(m_slider, &QSlider::sliderPressed, this, &KFormatPercent::dragStarted);
    connect(m_slider, &QSlider::sliderReleased, this, &KFormatPercent::dragEnded);
    // Emits once although it sets both controls, because setValue() keeps the slider quiet and the
    // number field reports only what the user does.
    const auto edited = [this](double value) {
        setValue(int(value));
        Q_EMIT valueEdited(int(value));
    };
    connect(m_slider, &QSlider::valueChanged, this, edited);
    connect(m_number, &KDoubleSpinBoxBase::valueEdited, this, edited);
}

void KFormatPercent::setValue(int value)
{
    const QSignalBlocker quiet(m_slider);
    m_slider->setValue(value);
    m_number->setValue(value);
}

void KFormatPercent::setMixed()
{
    // The slider has no empty state, so it rests at its minimum, unreported; the number field
    // keeps its value and hides it.
    const QSignalBlocker quiet(m_slider);
    m_slider->setValue(m_slider->minimum());
    m_number->clear();
}

KFormatTabBar::KFormatTabBar(Look look, QWidget *parent)
    : QWidget(parent)
    , m_look(look)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(look == Icons ? px(4) : px(8));
    row->addStretch();
}

int KFormatTabBar::addItem(const QIcon &icon, const QString &text)
{
    auto *item = new TabItem(m_look, this);
    item->setIcon(icon);
    item->setText(text);
    item->setAccessibleName(text); // no letter of it is a key
    if (m_look == Icons)
        item->setToolTip(text);
    // Taken before the append, so it is also the place in the layout just ahead of the stretch,
    // which stays last.
    const int index = m_items.size();
    m_items.append(item);
    static_cast<QHBoxLayout *>(layout())->insertWidget(index, item);
    connect(item, &QToolButton::clicked, this, [this, index] { setSelectedItem(index); });
    if (m_current < 0)
        setSelectedItem(index);
    return index;
}

void KFormatTabBar::setSelectedItem(int index)
{
    m_chosen = index;
    makeCurrent(index);
}

void KFormatTabBar::makeCurrent(int index)
{
    // Runs before the early return: a click on the current tab has just unchecked it, and this
    // checks it again.
    for (int i = 0; i < m_items.size(); ++i)
        m_items[i]->setChecked(i == index);
    if (index == m_current || index < 0 || index >= m_items.size())
        return;
    m_current = index;
    Q_EMIT currentChanged(index);
}

bool KFormatTabBar::isItemVisible(int index) const
{
    // isVisible() would be false for each tab while the bar itself isn't on screen.
    return index >= 0 && index < m_items.size() && !m_items[index]->isHidden();
}

void KFormatTabBar::setItemVisible(int index, bool visible)
{
    if (index < 0 || index >= m_items.size())
        return;
    m_items[index]->setVisible(visible);
    // Say tab 1 was chosen and gets hidden: the loop below makes a visible tab 0 current, but
    // m_chosen stays 1, so showing tab 1 again makes it current here.
    if (visible && (index == m_chosen || !isItemVisible(m_current)))
        return makeCurrent(index);
    // Stops at the first visible tab. With none left, the hidden one stays current until some tab
    // is shown.
    for (int i = 0; !isItemVisible(m_current) && i < m_items.size(); ++i) {
        if (isItemVisible(i))
            makeCurrent(i);
    }
}

void KFormatTabBar::setItemIcon(int index, const QIcon &icon)
{
    if (index >= 0 && index < m_items.size())
        m_items[index]->setIcon(icon);
}

void KFormatTabBar::insertToLayout(QBoxLayout *layout)
{
    layout->insertWidget(0, this);
}
