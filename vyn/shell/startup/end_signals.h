#pragma once
#include <memory>

class QSocketNotifier;

/// When the system shuts down or the user logs out, nobody can be asked about unsaved changes. They are backed up, and
/// the next start offers them.
class EndSignals {
public:
    EndSignals();
    ~EndSignals();
    EndSignals(const EndSignals &) = delete;

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};
