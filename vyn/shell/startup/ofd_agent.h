#pragma once
#include <QLocalSocket>

/// Turns presentations into OFD documents for another program, which listens at a local socket. Each line that comes from
/// there is a JSON object with the paths "source" and "target"; the answer is a line with "done", true or false. The
/// program ends when the other one hangs up.
class KPipCvtOFDAgent : public QObject {
public:
    explicit KPipCvtOFDAgent(const QString &pipeline);
    /// The exit code.
    int run();

private:
    void answer();
    static bool convertToOfd(const QString &source, const QString &target);

    const QString m_name;
    QLocalSocket m_pipeline;
};
