#pragma once
#include "core/markup/filter_service.h"

#include <vector>

struct FileType;

/// A module that may know a file.
struct FilterReader {
    /// On any thread: it could open the file again.
    bool canRead(const tagFILTERMEDIUM *medium) const;

    const FileType *type = nullptr;
    FilterPrepare *prepare = nullptr;
};

/// Reads and writes documents through the modules that know their formats. One for the program.
class KVynFilterService {
public:
    /// Those to ask, the one that the file's name speaks for first. On the window's thread, where modules load.
    static std::vector<FilterReader> readersFor(const tagFILTERMEDIUM *medium);
    /// The one for files of that format; it may be missing.
    static FilterReader readerOf(int format);
    /// On any thread. The filter id tells what the file is. IoUnknownFormat: nobody knows it.
    static HRESULT prepare(const std::vector<FilterReader> &readers, const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier,
        IBreakIO *work, uint32_t *filterId, IKPrepared **out);

    /// Fills the document (it answers IPresentation) at once.
    HRESULT load(const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document, uint32_t *filterId);
    /// The first half of saving; the other may run on any thread.
    HRESULT takeSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out);
    HRESULT save(const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document);
};
