#pragma once
#include "core/base/notify_records.h"
#include "vyn/io/filters/filter_service.h"

#include <QString>

#include <memory>
#include <optional>

class KPptBreakIO;
class KVApplication;
class KVPresentation;
class KVynFileLock;

/// How a document is to be opened. Listeners see it as zavOpenNotify.
struct VynOpenArgs : zavOpenNotify {
    QString openPassword, modifyPassword; ///< known already; else the user is asked
    bool isCopyOfOpen = false; ///< of a document that is open here: nobody typed the password, and what strangers' files may not bring is gone already
    QString displayName; ///< of a document that comes from a stream
    bool addToRecentFiles = true;
    bool readOnly = false; ///< people chose it
    bool isOnlyForReading = false; ///< an answer: others have the file, or it can't be written
    std::optional<QString> takenBy; ///< an answer: somebody else has the file; maybe without his name
    bool takesAll = false; ///< however much the file holds: people have chosen to wait for it
    bool untitled = false; ///< a new document with that content
    bool allowSecondCopy = false; ///< though the file is open already
    bool quiet = false; ///< no questions, no messages
    bool runsAtOnce = false; ///< as a show: nobody needs to be asked who else has it open
    std::optional<HRESULT> checked; ///< what checkFileToOpen has answered already
    std::shared_ptr<KVynFileLock> lock; ///< taken meanwhile
    std::optional<PreparedFile> prepared; ///< else the file is read where the document is filled
    ReadContents::Digest contents; ///< of the file, once it is read
    KVPresentation *document = nullptr; ///< that `prepared` has begun to fill; null: a new one
};

/// It lies where files of others arrive, and people didn't make it.
bool isFileOfStrangers(const QString &path, const ReadContents::Digest &contents);
/// What presentations made from a template of that format are saved as; 0 for what is no template.
int formatMadeFrom(int templateFormat);

/// S_OK when the file of `args` can be read, perhaps as read-only. S_FALSE when it is open already, E_ABORT when the user
/// declined. What can't be read is told to him here. With `work` another thread waits for the disk, and asks on the window's.
HRESULT checkFileToOpen(KVApplication *application, VynOpenArgs &args, KPptBreakIO *work = nullptr);
