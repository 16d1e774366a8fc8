#include "vyn/automation/shapes/media/sound_recorder.h"

#include <QFileInfo>

#include <csignal>

SoundRecorder::SoundRecorder(const QString &source)
    : m_source(source)
{
}

SoundRecorder::~SoundRecorder()
{
    m_process.kill();
    m_process.waitForFinished();
}

bool SoundRecorder::hasMicrophone()
{
    QProcess trial;
    trial.start(QStringLiteral("gst-launch-1.0"), QStringLiteral("-v autoaudiosrc ! audio/x-raw ! identity eos-after=2 ! fakesink").split(QLatin1Char(' ')));
    constexpr int Patience = 3000;
    const bool isOver = trial.waitForFinished(Patience);
    if (!isOver && trial.state() != QProcess::Running) // there is no such tool
        return false;
    // Headsets without a wire, and the tool's first start, take longer: nobody shall hear that there is no microphone.
    if (!isOver) {
        ::kill(pid_t(trial.processId()), SIGINT);
        if (!trial.waitForFinished(Patience))
            trial.kill();
    }
    // Without a microphone it makes up silence, and is quick.
    return (!isOver || trial.exitCode() == 0) && !trial.readAllStandardOutput().contains("fake-auto-audio-src");
}

bool SoundRecorder::start(const QString &path)
{
    m_path = path;
    const QFileInfo file(path);
    m_process.setWorkingDirectory(file.absolutePath());
    // At an interrupt the tool ends the file as it should be.
    m_process.start(QStringLiteral("gst-launch-1.0"),
        QStringLiteral("-q -e %1 ! audioconvert ! audioresample ! audio/x-raw,format=S16LE,rate=%2,channels=1 ! wavenc ! filesink")
                .arg(m_source)
                .arg(Rate)
                .split(QLatin1Char(' '))
            + QStringList(QStringLiteral("location=") + file.fileName()));
    m_length.start();
    return m_process.waitForStarted();
}

/// What is said meanwhile is not part of the file.
void SoundRecorder::setPaused(bool paused)
{
    if (isRunning())
        ::kill(pid_t(m_process.processId()), paused ? SIGSTOP : SIGCONT);
}

bool SoundRecorder::stop()
{
    setPaused(false);
    constexpr int Patience = 20000; // the end of the file, on a busy machine
    m_length.invalidate();
    if (isRunning())
        ::kill(pid_t(m_process.processId()), SIGINT);
    m_process.waitForFinished(Patience);
    return QFileInfo(m_path).size() > Header;
}
