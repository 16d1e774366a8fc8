#pragma once
#include <QString>

#include <memory>

/// Keeps the screen on as long as it lives, while a show runs. Without a display nothing happens.
class KInhibitSleep {
public:
    explicit KInhibitSleep(const QString &reason);
    ~KInhibitSleep();
    KInhibitSleep(const KInhibitSleep &) = delete;

private:
    struct Request;
    std::shared_ptr<Request> m_request;
    struct _XDisplay *m_display; ///< its own screen saver waits as long as this is open; null without one
};
