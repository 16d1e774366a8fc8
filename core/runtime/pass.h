#pragma once
#include <QString>

/// Leave to do one thing that reaches beyond a file: to open this address, to run this text. Only the gate makes it, once whoever has a
/// say has agreed (vyn/application/gate/gate.h). What acts takes it, so nobody can forget to ask.
class Pass {
public:
    /// Refused.
    Pass() = default;
    explicit operator bool() const { return m_isGiven; }
    /// Nothing else may be opened or run with it.
    const QString &target() const { return m_target; }

private:
    friend class Gate;
    explicit Pass(const QString &target)
        : m_isGiven(true)
        , m_target(target)
    {
    }
    bool m_isGiven = false;
    QString m_target;
};
