#pragma once
#include <QObject>

struct IKApiGlobalEntry;

/// Lets other programs of the user reach the running one, while this lives.
class KxVynApiEntry {
public:
    KxVynApiEntry();
    ~KxVynApiEntry();
    KxVynApiEntry(const KxVynApiEntry &) = delete;

private:
    void open();

    IKApiGlobalEntry *m_entry = nullptr;
    QObject m_alive; ///< nothing is opened afterwards
};
