/*
 * Updates the commands behind visible buttons in short turns, so that events are handled in
 * between. add() only queues a window's steps and starts nothing; run() takes them from the front
 * and has the timer call it again while some are left. A forced update ignores the time limit and
 * empties the queue in one go.
 */
#include "core/app/application/button_refresh.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/layer/paint_turn.h"
#include "core/text/unchanged_texts.h"

#include <QElapsedTimer>
#include <QSet>

#include <algorithm>

static constexpr int LongestTurn = 50; // ms

ButtonRefresh::ButtonRefresh(QObject *parent)
    : QObject(parent)
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &ButtonRefresh::run);
}

void ButtonRefresh::add(KxMainWindow *window)
{
    QSet<const KCommand *> late;
    std::deque<Step> others;
    for (const Step &step : m_steps) {
        if (step.window == window)
            late.insert(step.command);
        else
            others.push_back(step);
    }
    // A refresh may create and delete commands, so it walks over a copy.
    std::deque<Step> own;
    for (KCommand *command : KCommand::withWidgets()) {
        if (command->hasVisibleWidget())
            own.push_back({ window, command });
    }
    // Otherwise a window added again before its steps are through would start over each time, and
    // the commands at the end might never have their turn.
    std::stable_partition(own.begin(), own.end(), [&](const Step &step) { return late.contains(step.command); });
    own.push_back({ window, nullptr, true });
    m_steps = std::move(others);
    m_steps.insert(m_steps.end(), own.begin(), own.end());
}

void ButtonRefresh::run()
{
    if (LongPass::isNow() && !KApplication::isForceUpdateCommand())
        return m_timer.start(0);
    QElapsedTimer clock;
    clock.start();
    const auto isOver = [&] { return m_steps.empty() || (!KApplication::isForceUpdateCommand() && clock.elapsed() > LongestTurn); };
    while (!isOver()) {
        const QPointer<KxMainWindow> window = m_steps.front().window;
        if (!window) {
            m_steps.pop_front();
            continue;
        }
        glanceAt(window, [&] {
            const UnchangedTexts texts;
            while (window && !isOver() && m_steps.front().window == window) {
                // Copied and removed first, as an update that leads to add() replaces the whole
                // queue.
                const Step step = m_steps.front();
                m_steps.pop_front();
                take(step);
            }
        });
    }
    // Time is checked only between steps: one that begins at 49 ms and takes 30 ends the turn at
    // 79.
    if (clock.elapsed() > LongestTurn)
        LongPass::begin();
    if (m_steps.empty())
        m_timer.stop();
    else
        m_timer.start(0);
}

void ButtonRefresh::take(const Step &step)
{
    if (step.command && step.command->canUpdate())
        step.command->update();
    // The closing step has no command, so no update has run since the loop checked the window.
    if (!step.isLast)
        return;
    if (step.window->headerBar())
        step.window->headerBar()->updateContextTabs();
    step.window->refreshToolBarGroup(false);
}
