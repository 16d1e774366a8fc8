#pragma once
#include <QProcess>

/// Leads pictures to a media tool or from one. A usual pipe would take each of them in a hundred pieces, and for each of those
/// both sides wait for the processor.
class PicturePipe {
public:
    enum Direction { ToTool, FromTool };
    explicit PicturePipe(Direction direction);
    ~PicturePipe();
    PicturePipe(const PicturePipe &) = delete;

    /// Before the tool starts.
    void connectTo(QProcess *tool);
    /// The tool has started: only it holds the other end.
    void letGo();
    // False when the tool has ended or doesn't move any more.
    bool write(const char *bytes, qint64 count);
    bool read(char *bytes, qint64 count);
    /// All was written.
    void close();

private:
    /// After a call that failed: waits until it may be tried again.
    bool mayGoOn(short event) const;

    const Direction m_direction;
    int m_own = -1, m_other = -1;
};
