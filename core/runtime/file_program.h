#pragma once
#include <QByteArray>
#include <QList>
#include <QString>

#include <functional>
#include <utility>

/// Opens a file or folder in the program that people use for such names. The desktop would look into it and choose for itself: a stranger's photo may
/// be a program, too. False where there is none. Tests stand in its place.
extern std::function<bool(const QString &)> openInItsProgram;

/// What the program tells its libraries by the environment.
void setOwnVariable(const char *name, const QByteArray &value);
/// While it lives, other programs start without that: they have the same libraries. Of the window's thread.
class PlainEnvironment {
public:
    PlainEnvironment();
    ~PlainEnvironment();
    PlainEnvironment(const PlainEnvironment &) = delete;

private:
    QList<std::pair<QByteArray, QByteArray>> m_own;
};
