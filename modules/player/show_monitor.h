#pragma once
#include "vyn/show/monitor/player_mon.h"

#include <QElapsedTimer>
#include <QImage>

#include <functional>

/// Measures one show while somebody wants to know, see PlayerMonConfig.
class ShowMonitor {
public:
    ShowMonitor() { sendPlayStartIfNeeded(); }
    ~ShowMonitor() { sendPlayEndIfNeeded(); }
    ShowMonitor(const ShowMonitor &) = delete;

    /// effect: of the transition; 0 for none.
    void slideBegins(int index, int effect);
    /// One was painted. objects: what moves, as JSON.
    void framePainted(qint64 milliseconds, const std::function<QImage()> &picture, const std::function<QString()> &objects);

private:
    QElapsedTimer m_second, m_start, m_captured;
    int m_frames = 0, m_pictures = 0;
};
