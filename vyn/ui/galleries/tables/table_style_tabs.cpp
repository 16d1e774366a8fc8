/*
 * Shows one page at a time under a title and a row of buttons. A button just reports that it was
 * pressed; setCurrentTab() then marks the right button, switches the stack and tells listeners.
 * Button and page belong together by index, because addTab() appends to both lists at once. The
 * stack alone knows which page is current.
 */
#include "vyn/ui/galleries/tables/table_style_tabs.h"

#include "core/app/style/draw_help.h"

#include <QPainter>
#include <QStackedWidget>
#include <QVBoxLayout>

namespace {

// The state is appended to both keys, so an active button asks for "text-active" and
// "text-shadow-active" under its class name. Renaming a class therefore changes which theme
// entries it finds. Without an entry the text has the common colour and its shadow is transparent.
void drawShadowed(
    QPainter *painter, const QWidget *widget, const QRect &rect, int flags, const QString &text, const QString &state)
{
    const auto color = [&](const QString &key, const QColor &fallback) {
        return KDrawHelpFunc::getColorFromTheme(
            widget, QLatin1String(widget->metaObject()->className()), key + state, fallback);
    };
    KDrawHelpFunc::drawShadowText(painter, rect, flags | Qt::TextSingleLine, text,
        color(QStringLiteral("text"), KDrawHelpFunc::getCommonTextColor(widget)),
        color(QStringLiteral("text-shadow"), Qt::transparent));
}

}

// ---- Buttons ----

KxTableStyleTabBtn::KxTableStyleTabBtn(const QString &text, QWidget *parent)
    : QWidget(parent)
    , m_text(text)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

QSize KxTableStyleTabBtn::sizeWith(int margin) const
{
    // Measured in bold even while the button is not active, so the row does not shift when another
    // tab becomes bold.
    QFont bold = font();
    bold.setBold(true);
    return { QFontMetrics(bold).horizontalAdvance(m_text) + 2 * margin, px(24) };
}

QSize KxTableStyleTabBtn::sizeHint() const
{
    return sizeWith(px(12));
}

QSize KxTableStyleTabBtn::minimumSizeHint() const
{
    // Lets a narrow row squeeze the margins but not the text: a text 50 wide asks for 74 and
    // accepts 58, before scaling.
    return sizeWith(px(4));
}

void KxTableStyleTabBtn::setActive(bool active)
{
    m_active = active;
    update();
}

void KxTableStyleTabBtn::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const KSkinColors &colors = KAppSkin::instance()->colors();
    // Active wins over hovered, here as in the choice of text colours below.
    const QColor back = m_active ? colors.checked : m_hovered ? colors.hover : QColor(Qt::transparent);
    KDrawHelper::drawBackGroundPlus(
        &painter, QRectF(rect()).adjusted(0, px(1), 0, -px(1)), back, QColor(), KQIVStyle::dpiScaled(10));
    QFont font = painter.font();
    font.setBold(m_active);
    painter.setFont(font);
    drawShadowed(&painter, this, rect(), Qt::AlignCenter, m_text,
        m_active        ? QStringLiteral("-active")
            : m_hovered ? QStringLiteral("-hover")
                        : QString());
}

void KxTableStyleTabBtn::mousePressEvent(QMouseEvent *)
{
    // Tabs change on the press, without waiting for the release.
    Q_EMIT clicked();
}

void KxTableStyleTabBtn::enterEvent(QEvent *)
{
    m_hovered = true;
    update();
}

void KxTableStyleTabBtn::leaveEvent(QEvent *)
{
    m_hovered = false;
    update();
}

// ---- Title ----

KxTableStyleTabHeadWidget::KxTableStyleTabHeadWidget(const QString &title, QWidget *parent)
    : QWidget(parent)
    , m_title(title)
{
    setFixedHeight(px(27));
}

void KxTableStyleTabHeadWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(px(14));
    font.setBold(true);
    painter.setFont(font);
    drawShadowed(&painter, this, rect().adjusted(px(10), px(3), 0, 0), Qt::AlignLeft | Qt::AlignVCenter, m_title, {});
}

// ---- Pages ----

KxTableStyleTabWidget::KxTableStyleTabWidget(const QString &title, QWidget *parent)
    : QWidget(parent)
    , m_pages(new QStackedWidget(this))
    , m_row(new QHBoxLayout)
{
    m_row->setSpacing(px(4));
    m_row->setContentsMargins(px(6), px(8), px(4), px(8));
    // The stretch stays last, since addTab() inserts before it; this keeps the buttons at the
    // left.
    m_row->addStretch(1);
    auto *layout = new QVBoxLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(new KxTableStyleTabHeadWidget(title, this));
    layout->addLayout(m_row);
    layout->addWidget(m_pages, 1);
}

void KxTableStyleTabWidget::addTab(const QString &text, QWidget *page)
{
    auto *button = new KxTableStyleTabBtn(text, this);
    // Taken before appending, so it is the position of the new button and also of its page. The
    // click handler keeps this number, which holds as long as tabs are only added at the end.
    const int index = m_buttons.size();
    m_buttons.append(button);
    m_row->insertWidget(index, button);
    m_pages->addWidget(page);
    // The stack makes its first page current by itself, and the first button has to agree.
    button->setActive(index == 0);
    connect(button, &KxTableStyleTabBtn::clicked, this, [this, index] { setCurrentTab(index); });
}

int KxTableStyleTabWidget::currentTab() const
{
    return m_pages->currentIndex();
}

void KxTableStyleTabWidget::setCurrentTab(int index)
{
    // Choosing the current tab again emits nothing. Past this check there is at least one tab, so
    // currentTab() is a valid index below.
    if (index < 0 || index >= m_buttons.size() || index == currentTab())
        return;
    // Must come before the stack switches, because currentTab() reads the old index from it.
    m_buttons[currentTab()]->setActive(false);
    m_buttons[index]->setActive(true);
    m_pages->setCurrentIndex(index);
    Q_EMIT currentChanged(index);
}
