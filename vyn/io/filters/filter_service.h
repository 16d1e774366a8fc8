#pragma once
#include "core/base/ptr.h"
#include "core/markup/filter_service.h"

#include <QString>

struct IKFilterEventNotify;
struct tagFILTERMEDIUM;

/// Reads and writes documents through the modules that know their formats. One for the program.
class KVynFilterService {
public:
    /// Fills the document (it answers IPresentation). The filter id tells what the file was.
    HRESULT load(const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document, uint32_t *filterId);
    /// The first half of saving; the other may run on any thread.
    HRESULT takeSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out);
    /// Tells on any thread whether a file of that format can be read again; null when nobody reads it.
    FilterFormatCorrect *formatTest(int format);
    HRESULT save(const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document);
    /// Null when no format is known.
    IKFilterService *getCoreFilterService();

private:
    zbase::tv_stdptr<IKFilterService> m_service;
};
