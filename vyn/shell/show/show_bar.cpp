/*
 * Shows a row of buttons at the lower left of the show while the pointer moves, and hides it once
 * the pointer rests. A timer has followPointer() compare the pointer with its last place, so no
 * mouse events of the show are needed. Clicks go to the target that m_show returns at that moment;
 * once it returns null they do nothing.
 */
#include "vyn/shell/show/show_bar.h"

#include "core/app/application/application.h"
#include "core/app/style/style.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/player.h"

#include <QCursor>
#include <QHBoxLayout>
#include <QToolButton>

// 15 looks, 200 ms apart, make a rest of 3 seconds.
constexpr int LookInterval = 200, LooksBeforeRest = 15;

KxShowToolBar::KxShowToolBar(QWidget *window, std::function<IActionTarget *()> show)
    : ShowPanel(window)
    , m_show(std::move(show))
    , m_pointer(QCursor::pos())
{
    const struct {
        QString name;
        const char *icon;
        uint32_t command;
    } buttons[] = { { tr("Previous"), "Previous", ShowCommand::Previous }, { tr("Next"), "Next", ShowCommand::Next },
        { tr("Pen"), "BallpointPen", ShowCommand::BallpointPen }, { tr("Laser Pointer"), "LaserPen", ShowCommand::LaserPen },
        { tr("Eraser"), "EraserOne", ShowCommand::EraserOne }, { tr("Pointer"), "SelectObjects", ShowCommand::Arrowhead },
        { tr("End Show"), "Close", ShowCommand::EndShow } };
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(6), px(4), px(6), px(4));
    row->setSpacing(px(2));
    for (const auto &entry : buttons) {
        auto *button = new QToolButton(this);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setIcon(KApplication::loadIcon(QLatin1String(entry.icon)));
        button->setToolTip(entry.name);
        // The command is copied, because the array it comes from ends with the constructor.
        connect(button, &QToolButton::clicked, this, [this, command = entry.command] {
            if (IActionTarget *target = m_show())
                target->Exec(nullptr, command, {}, nullptr);
        });
        row->addWidget(button);
    }
    adjustSize();
    move(px(16), window->height() - height() - px(16));
    hide();
    connect(&m_watch, &QTimer::timeout, this, &KxShowToolBar::followPointer);
    m_watch.start(LookInterval);
}

void KxShowToolBar::followPointer()
{
    // Stays 0 without a target, and the pointer alone decides then.
    ZVALUE isBlack = 0;
    if (IActionTarget *target = m_show())
        target->Get(nullptr, stateCode(StateEnabled, ShowCommand::EndBlackScreen), nullptr, &isBlack);
    const QPoint now = QCursor::pos();
    const bool isBusy = underMouse() && isVisible();
    // Counts looks in a row: one move, or a pointer over the visible bar, starts again at 0, so
    // the bar never goes while it is being used.
    m_rest = now == m_pointer && !isBusy ? m_rest + 1 : 0;
    // On the other display lies the speaker's desk.
    const bool isHere = parentWidget()->isActiveWindow() && parentWidget()->geometry().contains(now);
    if (now != m_pointer && isHere && !isVisible() && !isBlack) {
        // Worked out again, because the window may have another height than when the bar was
        // built.
        move(px(16), parentWidget()->height() - height() - px(16));
        show();
        raise();
    } else if (isBlack || m_rest >= LooksBeforeRest) {
        // A black screen hides the bar at once, without waiting for the rest.
        hide();
    }
    m_pointer = now;
}
