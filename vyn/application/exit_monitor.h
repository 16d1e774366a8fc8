#pragma once
#include "core/base/types.h"

/// What a crash report tells of open work: how many presentations there were, and how many held unsaved changes.
class KExceptExitMonitor {
public:
    void update(int documents, int modified);
    /// The program ends as it should.
    void setClosed();

private:
    int m_documents = -1, m_modified = -1;
};

/// What earlier runs left when they ended badly goes to the observer of usage events, who may be nobody, and is
/// forgotten. Nothing is sent anywhere.
void reportEarlierRuns();
