/*
 * Shows the remaining time in a panel over the show, with buttons to pause, choose another time
 * and close. A timer calls pass each second, which lowers m_left and either redraws through
 * showTime or closes the panel. The time comes from CountDownSharedState if one was chosen there,
 * else from the settings. The destructor saves the place of the panel and clears the shared
 * choice.
 */
#include "vyn/ui/show/count_down_widget.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/runtime/settings.h"
#include "vyn/ui/show/count_down.h"
#include "vyn/ui/show/count_down_dialogs.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

namespace {

const QString s_group = QStringLiteral("Application Settings"), s_x = QStringLiteral("CountDownWidgetX"),
              s_y = QStringLiteral("CountDownWidgetY"), s_width = QStringLiteral("CountDownWidgetWidth");
constexpr int SecondsOfPrompt = 10;

}

// The reminder is read once here, so a change of the settings applies to the next panel, not to an
// open one.
kxVynCountDownWidget::kxVynCountDownWidget(QWidget *show)
    : ShowPanel(show)
    , m_time(new QLabel(this))
    , m_reminder(CountDownSettings::read().reminder)
{
    // Closing, by the button or from pass, therefore deletes the panel and so runs the destructor,
    // which stores the position.
    setAttribute(Qt::WA_DeleteOnClose);
    auto *row = new QHBoxLayout(this);
    const int margin = qRound(KQIVStyle::dpiScaled(10));
    row->setContentsMargins(margin, margin, margin, margin);
    QFont font = m_time->font();
    font.setPixelSize(qRound(KQIVStyle::dpiScaled(24)));
    m_time->setFont(font);
    m_time->setAlignment(Qt::AlignCenter);
    // Room for the full set of digits is reserved, so the buttons don't shift while the digits
    // change.
    m_time->setMinimumWidth(QFontMetrics(font).horizontalAdvance(QStringLiteral("88:88:88")) + margin);
    row->addWidget(m_time, 1);
    const auto add = [&](const char *icon, const QString &tip, auto &&act) {
        auto *button = new QToolButton(this);
        button->setAutoRaise(true);
        // A click must not take the keyboard focus from the show.
        button->setFocusPolicy(Qt::NoFocus);
        button->setIcon(KApplication::loadIcon(QLatin1String(icon)));
        button->setToolTip(tip);
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, act);
        return button;
    };
    // A running clock is paused and a stopped one goes on, as the argument is the present state.
    m_pause = add("CountDownPause", tr("Pause"), [this] { pause(m_clock.isActive()); });
    m_reset = add("CountDownReset", tr("Another time"), [this] { chooseTime(); });
    add("Close", tr("Close"), [this] { close(); });
    // A clock that goes for hours must not run late.
    m_clock.setTimerType(Qt::PreciseTimer);
    m_clock.setInterval(1000);
    connect(&m_clock, &QTimer::timeout, this, &kxVynCountDownWidget::pass);
    // Must come before the position is worked out: it fills the label and fits the size, and the
    // corner and the comparison of widths below use that size.
    startCountDown();

    KxSettings store;
    store.beginGroup(s_group);
    const QPoint corner(show->width() - width(), 0);
    // Another language or resolution makes it wider; then it keeps to the edge.
    const bool isSame = store.value(s_width).toInt() == width();
    const QPoint last(isSame ? store.value(s_x, corner.x()).toInt() : corner.x(), store.value(s_y, corner.y()).toInt());
    // A show area that is now smaller may not hold the old place; then the panel goes to the top
    // right corner.
    move(show->rect().contains(QRect(last, size())) ? last : corner);
}

kxVynCountDownWidget::~kxVynCountDownWidget()
{
    KxSettings store;
    store.beginGroup(s_group);
    store.setValue(s_x, x());
    store.setValue(s_y, y());
    store.setValue(s_width, width());
    // Otherwise the next panel would start with this one's choice instead of the default time.
    CountDownSharedState::instance() = {};
}

void kxVynCountDownWidget::startCountDown()
{
    const CountDownSharedState &chosen = CountDownSharedState::instance();
    m_left = chosen.time ? chosen.time : CountDownSettings::read().time;
    m_promptsAtEnd = chosen.promptAtEnd;
    // Starts the timer, or restarts it if it runs, so the first second is a full one, and resets
    // the button to Pause.
    pause(false);
    showTime();
    adjustSize(); // another one may have ended with more words
}

void kxVynCountDownWidget::pause(bool on)
{
    if (on)
        m_clock.stop();
    else
        m_clock.start();
    m_pause->setIcon(KApplication::loadIcon(on ? QStringLiteral("CountDownGoOn") : QStringLiteral("CountDownPause")));
    m_pause->setToolTip(on ? tr("Go on") : tr("Pause"));
}

void kxVynCountDownWidget::pass()
{
    constexpr int SecondsAtZero = 3;
    --m_left;
    // With the prompt the panel stays through -10 and closes at -11; without it, 00:00:00 stays
    // through -3 and it closes at -4.
    if (-m_left > (m_promptsAtEnd ? SecondsOfPrompt : SecondsAtZero))
        close();
    else
        showTime();
}

void kxVynCountDownWidget::showTime()
{
    const bool isPrompt = m_left < 0 && m_promptsAtEnd;
    // At -1 this counts 10 + 1 - 1 = 10, and at -10 it has come down to 1.
    m_time->setText(isPrompt ? tr("Timeout") + QLatin1Char(' ') + QString::number(SecondsOfPrompt + 1 + m_left) + QLatin1Char(' ') + tr("Second Auto Off")
                             : countDownText(qMax(0, m_left)));
    m_pause->setVisible(!isPrompt);
    m_reset->setVisible(!isPrompt);
    if (isPrompt)
        adjustSize();
    QPalette colors = m_time->palette();
    // The normal colour is taken from the panel, not from the label, whose own palette may still
    // be red from the last call.
    colors.setColor(QPalette::WindowText, m_left <= m_reminder ? Qt::red : palette().color(QPalette::WindowText));
    m_time->setPalette(colors);
}

void kxVynCountDownWidget::chooseTime()
{
    // The time stands still while the dialog is open. On Cancel it goes on only if it ran before,
    // so a paused count-down stays paused.
    const bool isRunning = m_clock.isActive();
    m_clock.stop();
    kxVynCountDownSetWidget dialog(window());
    if (runModal(&dialog) == QDialog::Accepted)
        startCountDown();
    else if (isRunning)
        m_clock.start();
}
