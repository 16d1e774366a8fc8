#pragma once
#include "core/base/notify_records.h"

#include <QString>

/// How a document is to be opened. Listeners see it as zavOpenNotify.
struct VynOpenArgs : zavOpenNotify {
    QString openPassword, modifyPassword; ///< known already; else the user is asked
    QString displayName; ///< of a document that comes from a stream
    bool addToRecentFiles = true;
    bool readOnly = false; ///< also an answer
    bool untitled = false; ///< a new document with that content
    bool allowSecondCopy = false; ///< though the file is open already
    bool quiet = false; ///< no questions, no messages
};
