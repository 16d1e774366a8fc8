/*
 * Stands in for the classes of a surrounding suite, so that code written against them compiles and
 * runs without one. Queries answer null or false, and the window classes add nothing to
 * QMainWindow but their place in the chain of inheritance.
 */
#pragma once
// Bases for a program that runs inside the frame of a suite. This one stands alone: everything answers "absent".
#include <QMainWindow>
#include <QObject>

class KxApplication;

class KPyrelChildProcess : public QObject {
public:
    explicit KPyrelChildProcess(QObject *parent)
        : QObject(parent)
    {
    }
    // Callers learn from this that there is no suite; the two pointers below are null to match.
    virtual bool isConnected() const { return false; }
    virtual void *queryPyrelClientBinder() { return nullptr; }
    virtual void *cobClient() { return nullptr; }
};

namespace pyrelchild {
class KPyrelServicesHandler {
public:
    virtual ~KPyrelServicesHandler() = default;
};
}

class KLiteMainWindow : public QMainWindow {
public:
    using QMainWindow::QMainWindow;
};
class KPyrelMainWindow : public KLiteMainWindow {
public:
    using KLiteMainWindow::KLiteMainWindow;
};
class KxPyrelMainWindow : public KPyrelMainWindow {
public:
    using KPyrelMainWindow::KPyrelMainWindow;
};

class KPyrelTab { };
struct KPyrelStartupCounter {
};
template <class Scope>
struct KPyrelChildProcessGuard {
    // Takes arguments of whatever number and type and ignores them, so that code can create the
    // guard as it would inside a suite.
    template <class... Arguments>
    explicit KPyrelChildProcessGuard(Arguments &&...)
    {
    }
};

class KxAppCenterDelegate : public QObject {
public:
    explicit KxAppCenterDelegate(QObject *parent)
        : QObject(parent)
    {
    }
    // False tells the caller that no app was started.
    virtual bool runApp(const QString &name, QObject *context, QObject *receiver, int mode) { return false; }
};
