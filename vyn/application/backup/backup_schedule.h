#pragma once
#include <QElapsedTimer>
#include <QTimer>

class KVApplication;

/// Says when changed presentations are backed up: as soon as people pause, or as often as they chose.
/// Sleeps while nobody changes anything.
class BackupSchedule {
public:
    explicit BackupSchedule(KVApplication *application);
    BackupSchedule(const BackupSchedule &) = delete;

    void workChanged();

private:
    void backUp();

    KVApplication *const m_application;
    QTimer m_timer;
    QElapsedTimer m_sinceFirstChange; ///< that no backup has
};
