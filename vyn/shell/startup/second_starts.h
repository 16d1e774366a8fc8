#pragma once
#include <QLocalServer>

class KxStartup;

/// One program has all files of a person: whoever starts it again finds there what he wanted to open. A start with
/// options runs alone.
class SecondStarts {
public:
    explicit SecondStarts(const KxStartup &startup);

    /// The program that runs has taken the files: this one has nothing to do.
    bool areTaken() const { return m_areTaken; }

private:
    void accept();
    /// Without paths, he wants to begin something new.
    static void open(const QStringList &paths);

    bool m_areTaken = false;
    QLocalServer m_server;
};
