/*
 * Lays out the row below the document and drives the controls in it. The bar asks each entry of a
 * list command for its widget, labels mirror the text of one command, and the zoom control keeps
 * slider, percentage and step buttons in agreement. A zoom picked by the user runs through
 * choose(), which updates the display and emits valueChanged; one set from outside enters through
 * updateValue() and emits nothing, so the two directions cannot chase each other.
 */
#include "core/app/ribbon/status_bar.h"

#include "core/app/application/application.h"
#include "core/app/command/command.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/style/draw_help.h"

#include <QHBoxLayout>
#include <QHelpEvent>
#include <QPainter>
#include <QStyle>

#include <cmath>

namespace {

KToolButton *plainButton(const char *icon, QWidget *parent)
{
    auto *button = new KToolButton(parent);
    button->setIcon(KApplication::loadIcon(QLatin1String(icon)));
    return button;
}

}

KStatusBar::KStatusBar(QWidget *parent)
    : QWidget(parent)
    , m_left(new QHBoxLayout)
    , m_right(new QHBoxLayout)
{
    setObjectName(QStringLiteral("statusBar"));
    setFixedHeight(rowPx(26));
    setMinimumWidth(px(300)); // its buttons would make the window wider than small screens
    auto *layout = new QHBoxLayout(this);
    // One pixel at the top keeps the widgets off the line that paintEvent() draws there.
    layout->setContentsMargins(px(8), 1, px(8), 0);
    layout->setSpacing(px(8));
    for (QHBoxLayout *half : { m_left, m_right }) {
        half->setSpacing(px(2));
        half->setContentsMargins(0, 0, 0, 0);
    }
    // Texts come and go; they are shortened before the window outgrows the screen.
    auto *texts = new QWidget(this);
    texts->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    // Without this the layout would set a minimum size on its widget, and long texts could widen
    // the window after all.
    m_left->setSizeConstraint(QLayout::SetNoConstraint);
    texts->setLayout(m_left);
    layout->addWidget(texts, 1);
    layout->addLayout(m_right);
}

void KStatusBar::setDefaultCommand(KCommand *command)
{
    m_command = command;
    const auto *list = qobject_cast<KAbstractListCommand *>(command);
    if (!list)
        return;
    // Once an entry asks for the right, it and those after it go there: with A, B marked "right"
    // and C, A stands left, B and C right.
    bool right = false;
    for (const KAbstractListCommand::Entry &entry : list->entries()) {
        if (entry.command)
            right = right || entry.command->property("align").toString() == QLatin1String("right");
        QWidget *widget = entry.command ? entry.command->requestWidget(this, KCommand::PocketWidget) : nullptr;
        if (!entry.command && entry.mark == KAbstractListCommand::Separator) {
            auto *line = new QWidget(this);
            line->setFixedSize(px(9), px(14));
            widget = line;
        }
        if (widget)
            (right ? m_right : m_left)->addWidget(widget, 0, Qt::AlignVCenter);
    }
    // Takes the spare width, so that the texts stay together at the left edge.
    m_left->addStretch(1);
}

void KStatusBar::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.fillRect(rect(), c.window);
    painter.fillRect(QRect(0, 0, width(), 1), c.line);
}

KStatusBarLabel::KStatusBarLabel(QWidget *parent)
    : QLabel(parent)
{
    setContentsMargins(px(4), 0, px(4), 0);
}

void KStatusBarLabel::setDefaultCommand(KCommand *command)
{
    m_command = command;
    command->attachWidget(this);
    setObjectName(command->commandName());
    const auto sync = [this, command] {
        setText(command->getDrawText());
        // A label without text is hidden, so that it leaves no gap in the row.
        setVisible(command->isVisible() && !command->text().isEmpty());
        updateGeometry();
    };
    connect(command, &KCommand::changed, this, sync);
    sync();
}

QSize KStatusBarLabel::sizeHint() const
{
    // A wish alone: in narrow windows texts are shortened, and a firm width would cover the next one.
    const auto *item = qobject_cast<KStatusItemCommand *>(m_command.data());
    return QLabel::sizeHint().expandedTo(QSize(item ? px(item->minimumWidth()) : 0, 0));
}

QSize KStatusBarLabel::minimumSizeHint() const
{
    // What always stands there, such as the slide's number, is read whole; passing texts give way first.
    const auto *item = qobject_cast<KStatusItemCommand *>(m_command.data());
    const QSize whole = QLabel::minimumSizeHint();
    // A text 90 wide whose command has a minimumWidth() of 40 cannot shrink below 90. With 0 it
    // may shrink to no width at all, but keeps its height.
    return item && item->minimumWidth() > 0 ? whole : QSize(0, whole.height());
}

bool KStatusBarLabel::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip && m_command && !m_command->detail().isEmpty()
        && KToolTip::showForCommand(m_command, this, static_cast<QHelpEvent *>(event)->globalPos()))
        return true;
    return QLabel::event(event);
}

void KStatusBarLabel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    // Shortened anew for the present width on each paint; text() itself stays whole, so the size
    // hints still measure the full text.
    const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width());
    style()->drawItemText(&painter, contentsRect(), Qt::AlignVCenter | Qt::AlignLeft, palette(), isEnabled(), shown, foregroundRole());
}

KStatusButton::KStatusButton(QWidget *parent)
    : KToolButton(parent)
{
}

KCustomStatusMenuButton::KCustomStatusMenuButton(QWidget *parent)
    : KMenuButton(parent)
{
}

KZoomSlider::KZoomSlider(QWidget *parent, int, int)
    : QWidget(parent)
    , m_out(plainButton("ShrinkZoom", this))
    , m_in(plainButton("GrowZoom", this))
    , m_percent(new KToolButton(this))
    , m_fit(plainButton("ZoomFit-s-down-vyn", this))
    , m_slider(new QSlider(Qt::Horizontal, this))
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    m_percent->setButtonStyle(KToolButton::ShowText);
    // As wide as the longest value, or the slider would move under the pointer.
    m_percent->setText(QStringLiteral("8888%"));
    m_percent->setFixedWidth(m_percent->sizeHint().width());
    // Positions are hundredths of the way from the middle to a limit, not percentages: -100 is
    // m_lowest, 0 is 100 % and 100 is m_highest.
    m_slider->setRange(-100, 100);
    m_slider->setPageStep(20);
    m_slider->setFixedWidth(px(110));
    m_slider->setFocusPolicy(Qt::NoFocus);
    for (QWidget *widget : { static_cast<QWidget *>(m_out), static_cast<QWidget *>(m_slider),
             static_cast<QWidget *>(m_in), static_cast<QWidget *>(m_percent), static_cast<QWidget *>(m_fit) })
        layout->addWidget(widget);
    connect(m_out, &QAbstractButton::clicked, this, [this] { step(-1); });
    connect(m_in, &QAbstractButton::clicked, this, [this] { step(1); });
    connect(m_percent, &QAbstractButton::clicked, this, &KZoomSlider::onZoomButtonClicked);
    connect(m_slider, &QSlider::valueChanged, this, [this](int position) { choose(percentAt(position)); });
    updateValue(100);
}

void KZoomSlider::setDefaultCommand(KCommand *command)
{
    m_command = command;
    command->attachWidget(this);
    setObjectName(command->commandName());
    const auto sync = [this, command] {
        setEnabled(command->isEnabled());
        setVisible(command->isVisible());
    };
    connect(command, &KCommand::changed, this, sync);
    sync();
}

void KZoomSlider::prepareTooltips(const QString &trigger, const QString &add, const QString &sub, const QString &slide)
{
    m_percent->setToolTip(trigger);
    m_in->setToolTip(add);
    m_out->setToolTip(sub);
    m_slider->setToolTip(slide);
    m_slider->setAccessibleName(slide);
}

int KZoomSlider::percentAt(int position) const
{
    // Equal ways on the slider multiply the zoom equally, on each side of 100 %.
    const double end = position < 0 ? m_lowest : m_highest;
    // With limits of 10 and 400, position 50 gives 100 * 4^0.5 = 200 % and position -50 gives 100
    // * 0.1^0.5, rounded to 32 %.
    return qRound(100 * std::pow(end / 100, std::abs(position) / 100.0));
}

int KZoomSlider::positionOf(int percent) const
{
    const double end = percent < 100 ? m_lowest : m_highest;
    // The middle needs no logarithm, and a limit of 100 would make the divisor below log(1) = 0.
    if (percent == 100 || end == 100)
        return 0;
    const int way = qRound(100 * std::log(percent / 100.0) / std::log(end / 100));
    return percent < 100 ? -way : way;
}

void KZoomSlider::updateValue(int percent)
{
    m_zoom = qBound(m_lowest, percent, m_highest);
    // Otherwise the slider would answer with choose() and a rounded value: 105 % stands at
    // position 4, which reads back as 106 %, and that would be announced as the user's choice.
    const QSignalBlocker quiet(m_slider);
    // While the user drags, this may move the slider a little, because the percentage was rounded:
    // position -50 gives 32 %, whose own place is -49.
    m_slider->setValue(positionOf(m_zoom));
    m_percent->setText(QStringLiteral("%1%").arg(m_zoom));
    m_out->setEnabled(m_zoom > m_lowest);
    m_in->setEnabled(m_zoom < m_highest);
}

void KZoomSlider::setRange(int lowest, int highest)
{
    // Both limits end up in logarithms, so they must be above zero. The upper one is raised to the
    // lower if need be, since qBound() wants them in order: 50 and 20 become 50 and 50.
    m_lowest = qMax(1, lowest);
    m_highest = qMax(m_lowest, highest);
    // Brings the present zoom within the new limits without valueChanged: at 400 %, a new upper
    // limit of 200 shows 200 % and tells nobody.
    updateValue(m_zoom);
}

void KZoomSlider::choose(int percent)
{
    if (percent == m_zoom)
        return;
    updateValue(percent);
    // Sends the value after clamping, which may differ from the one asked for.
    Q_EMIT valueChanged(m_zoom);
}

// Whole division finds the neighbouring ten: from 104 up is (10 + 1) * 10 = 110 and down is (113 /
// 10 - 1) * 10 = 100, while from 100 down is 90. A limit that is no full ten is still reached,
// because the result is clamped.
void KZoomSlider::step(int direction)
{
    // To the next full ten.
    const int next = direction > 0 ? (m_zoom / 10 + 1) * 10 : ((m_zoom + 9) / 10 - 1) * 10;
    choose(qBound(m_lowest, next, m_highest));
}

void KZoomSlider::onFitButtonClick() { }

void KZoomSlider::onZoomButtonClicked()
{
    Q_EMIT zoomButtonClicked();
}
