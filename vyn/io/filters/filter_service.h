#pragma once
#include "core/base/ptr.h"
#include "core/base/read_contents.h"
#include "core/markup/filter_service.h"

#include <vector>

struct FileType;

/// A module that may know a file.
struct FilterReader {
    /// On any thread: it could open the file again. Means nothing once the work is cancelled.
    bool canRead(const tagFILTERMEDIUM *medium, IBreakIO *work) const;

    const FileType *type = nullptr;
    FilterPrepare *prepare = nullptr;
    FilterCheck *check = nullptr; ///< most have none
};

/// What the first half of reading has brought, which needs no document.
struct PreparedFile {
    /// The other half, on the window's thread. The document answers IPresentation. fillSome: as IKPrepared does it.
    HRESULT fillSome(IUnknown *document, double seconds) const;
    HRESULT fill(IUnknown *document, IKFilterEventNotify *notifier) const;

    HRESULT result = E_FAIL; ///< S_OK, or why there is no content
    uint32_t filterId = 0; ///< tells what the file is
    zbase::tv_stdptr<IKPrepared> content;
    ReadContents::Digest contents {}; ///< only of a file that others may replace
};

/// Reads and writes documents through the modules that know their formats.
class KVynFilterService {
public:
    /// Those to ask, the one that the file's name speaks for first. On the window's thread, where modules load.
    static std::vector<FilterReader> readersFor(const tagFILTERMEDIUM *medium);
    /// The one for files of that format; it may be missing.
    static FilterReader readerOf(int format);
    /// On any thread. IoUnknownFormat: nobody knows the file.
    static PreparedFile prepare(const std::vector<FilterReader> &readers, const tagFILTERMEDIUM *medium,
        IKFilterEventNotify *notifier, IBreakIO *work);
    /// Both halves at once.
    static HRESULT load(const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document);

    /// The first half of saving; the other may run on any thread.
    static HRESULT takeSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out);
    /// The same, but the caller lets the snapshot describe what takes long.
    static HRESULT beginSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out);
    static HRESULT save(const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document, IBreakIO *work = nullptr);
};
