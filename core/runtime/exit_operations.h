#pragma once
#include <QStringList>
#include <QVector>

#include <csignal>

/// Where crashed runs leave their reports, one file each, named by the process.
QString crashFolder();

/// Ends a program that hangs, and leaves a report as a crash does.
constexpr int StopSignal = SIGXCPU;

/// What a run was doing when it crashed.
struct CrashRecord {
    struct Operation {
        int number;
        QString sub, information;
    };
    QString path; ///< of the whole report, which nobody sends anywhere
    QVector<Operation> open;
    QStringList beside; ///< titles of the work that went on in the background
    bool isStopped = false; ///< by people, as it hung
};
/// Of all runs that crashed since somebody asked last.
QVector<CrashRecord> takeCrashRecords();

// For the crash handler. They take no lock and no memory.
void writeToReport(int file, const char *text);
void writeToReport(int file, int number); ///< not negative
void writeOpenOperations(int file); ///< one line each
