#pragma once
#include <QElapsedTimer>
#include <QProcess>

/// Records from the microphone into a WAV file, with the system's own tools.
class SoundRecorder {
public:
    /// Of its files: one channel with 16 bits for each sample.
    static constexpr int Rate = 44100, Header = 44;

    /// source: what is recorded, as the system's media tools name it.
    explicit SoundRecorder(const QString &source = QStringLiteral("autoaudiosrc"));
    ~SoundRecorder();

    /// Takes a moment.
    static bool hasMicrophone();
    bool start(const QString &path);
    /// Ends by itself when there is no microphone.
    bool isRunning() const { return m_process.state() != QProcess::NotRunning; }
    void setPaused(bool paused);
    const QString &path() const { return m_path; }
    /// Milliseconds.
    qint64 length() const { return m_length.isValid() ? m_length.elapsed() : 0; }
    /// Waits for the whole file; false when there is none.
    bool stop();

private:
    QString m_source, m_path;
    QProcess m_process;
    QElapsedTimer m_length;
};
