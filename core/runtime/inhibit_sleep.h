#pragma once
#include <QString>

#include <memory>

/// Keeps the screen on as long as it lives, while a show runs. Without a desktop that can do this nothing happens.
class KInhibitSleep {
public:
    explicit KInhibitSleep(const QString &reason);
    ~KInhibitSleep();
    KInhibitSleep(const KInhibitSleep &) = delete;

private:
    struct Request;
    std::shared_ptr<Request> m_request;
};
