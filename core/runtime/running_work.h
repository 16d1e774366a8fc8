#pragma once
#include <QElapsedTimer>
#include <QObject>
#include <QVector>

#include <functional>

/// Something that goes on while people work: saving, a download, a film being made. The status bar lists all of them, and a
/// crash names them. Lives on the window's thread.
class KRunningWork : public QObject {
    Q_OBJECT
public:
    /// title: for people, such as "Saving “Budget.pptx”". cancel: what its button does; none when it can't be stopped.
    KRunningWork(const QString &title, std::function<void()> cancel, QObject *parent = nullptr);
    ~KRunningWork() override;

    const QString &title() const { return m_title; }
    bool canCancel() const { return bool(m_cancel); }
    void cancel();
    void setProgress(qint64 done, qint64 total); ///< total -1: unknown
    /// It is done, and open shows what came out. It stays until somebody looks at that or puts the message away.
    void setResult(std::function<void()> open);
    bool isDone() const { return bool(m_open); }
    void openResult();
    int percent() const { return m_percent; } ///< -1: unknown
    int secondsLeft() const; ///< as fast as until now; -1: nobody can tell yet

    static QVector<KRunningWork *> all(); ///< the oldest first, those that are done last

private:
    const QString m_title;
    std::function<void()> m_cancel, m_open;
    int m_percent = -1;
    QElapsedTimer m_time;
    int m_crashNote;
};

/// Tells whoever shows the works that one came, went or got further.
class KRunningWorks : public QObject {
    Q_OBJECT
public:
    static KRunningWorks *instance();
Q_SIGNALS:
    void changed();
    void listWanted(); ///< somebody wants to see them all
};
