/*
 * Builds a small panel that shows the two running times of a rehearsal and sends clicks to the
 * show's active view as commands. The panel counts no time itself: a timer calls refresh() five
 * times a second, which asks the view for both times and the rehearsal tool bar for the paused
 * state. Clicks take the other way, through run(), and change nothing in the panel, so their
 * effect is seen at the next refresh. The title is painted rather than a widget, so margin,
 * painting and drag area all follow from titleHeight().
 */
#include "vyn/shell/show/rehearsal_bar.h"

#include "core/app/application/application.h"
#include "core/app/style/style.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/player.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QTime>
#include <QToolButton>

KxRehearsalToolbar::KxRehearsalToolbar(QWidget *window, IKSlideShowWindow *show)
    : ShowPanel(window)
    , m_show(show)
    , m_slide(new QLabel(this))
    , m_total(new QLabel(this))
{
    setWindowTitle(tr("Rehearsal"));
    auto *row = new QHBoxLayout(this);
    // The top margin keeps the row clear of the painted title and of the close button, which isn't
    // in the layout.
    row->setContentsMargins(px(6), titleHeight() + px(4), px(6), px(5));
    row->setSpacing(px(4));
    const auto add = [&](const QString &name, const char *icon, uint32_t command) {
        auto *button = new QToolButton(this);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setIcon(KApplication::loadIcon(QLatin1String(icon)));
        button->setToolTip(name);
        connect(button, &QToolButton::clicked, this, [this, command] { run(command); });
        row->addWidget(button);
        return button;
    };
    const auto addTime = [&](QLabel *label, const QString &name) {
        label->setToolTip(name);
        label->setAlignment(Qt::AlignCenter);
        // Reserves room for two-digit hours, so that the row needn't grow while the digits change.
        label->setMinimumWidth(label->fontMetrics().horizontalAdvance(QStringLiteral("88:88:88")) + px(8));
        row->addWidget(label);
    };
    add(tr("Next"), "Next", ShowCommand::RehearsalNext);
    m_pause = add(tr("Pause"), "CountDownPause", ShowCommand::RehearsalPause);
    addTime(m_slide, tr("Slide Time"));
    add(tr("Repeat"), "CountDownReset", ShowCommand::RehearsalRepeat);
    addTime(m_total, tr("Slide Total Time"));

    auto *close = new QToolButton(this);
    close->setAutoRaise(true);
    close->setFocusPolicy(Qt::NoFocus);
    close->setIcon(KApplication::loadIcon(QStringLiteral("Close")));
    close->setToolTip(tr("End the rehearsal"));
    connect(close, &QToolButton::clicked, this, [this] { run(ShowCommand::EndShow); });
    adjustSize();
    // Needs the final width, so it comes after adjustSize(). Nothing moves the button later.
    close->setGeometry(width() - px(3) - titleHeight(), px(2), titleHeight(), titleHeight());
    move(px(16), px(16));
    connect(&m_clock, &QTimer::timeout, this, &KxRehearsalToolbar::refresh);
    m_clock.start(200);
    refresh();
}

int KxRehearsalToolbar::titleHeight() const
{
    return fontMetrics().height() + px(2);
}

void KxRehearsalToolbar::run(uint32_t command)
{
    // Without an active view the click is dropped.
    if (auto *view = static_cast<IKVynView *>(m_show->GetActiveShowView()))
        view->GetActionTarget()->Exec(nullptr, command, {}, nullptr);
}

void KxRehearsalToolbar::refresh()
{
    const auto progress = zbase::queryInterface<IKShowProgress>(m_show->GetActiveShowView());
    int slide = 0, total = 0;
    // The last times stay in the labels when the view can't give new ones.
    if (!progress || FAILED(progress->GetRehearsalTimes(&slide, &total)))
        return;
    const auto text = [](int milliseconds) {
        // Whole days are dropped: 90061000 ms leaves 3661000 ms and reads 1:01:01.
        return QTime(0, 0).addMSecs(milliseconds % (24 * 3600 * 1000)).toString(QStringLiteral("H:mm:ss"));
    };
    m_slide->setText(text(slide));
    m_total->setText(text(total));
    // Asked at each refresh rather than remembered from a click, so a pause that came another way
    // changes the icon too.
    const bool isPaused = m_show->GetRehearsalToolBar()->GetState() == IKRehearsalToolBar::Paused;
    m_pause->setIcon(KApplication::loadIcon(isPaused ? QStringLiteral("CountDownGoOn") : QStringLiteral("CountDownPause")));
}

void KxRehearsalToolbar::paintEvent(QPaintEvent *event)
{
    ShowPanel::paintEvent(event);
    const QRect title(px(6), 1, width() - px(6), titleHeight() + px(2));
    QPainter(this).drawText(title, Qt::AlignVCenter | Qt::AlignLeft, windowTitle());
}

bool KxRehearsalToolbar::isHandle(const QPoint &point) const
{
    // The same last row as that of the title in paintEvent(), whose rectangle starts at 1.
    return point.y() <= titleHeight() + px(2);
}
