#pragma once
// Chooses the filter for a file or clipboard format: the program registers its formats, modules serve them.
#include "core/base/unknown.h"

struct IBreakIO;
struct IKFilterEventNotify;
struct IKFilterMediaInit;
struct IKFormatRegistrar;
struct tagFILTERMEDIUM;

/// A module by its named entries, whether it lies in a file or in the program.
struct IKModule : IUnknown {
    /// E_FAIL when there is no such entry.
    virtual HRESULT getProcAddress(const char *name, void **entry) = 0;
};
Z_IID(IKModule, "A9728915-D291-45A0-9402-FB1336D5A545")

enum FilterDirection : uint32_t { FilterOpen = 1, FilterSave = 2, FilterClipboard = 4 };

/// Takes the formats of a module.
struct IKFormatRegistrar : IUnknown {
    /// `media`: kinds of tagFILTERMEDIUM that the format can be read from or written to.
    /// `pattern`: "*.htm;*.html", or the clipboard format's name.
    virtual HRESULT registerFormat(uint32_t id, const WCHAR *name, uint32_t directions, uint32_t media,
        const WCHAR *pattern, const WCHAR *description, uint32_t reserved) = 0;
};
Z_NAMED_IID(IKFormatRegistrar)

/// Reads or writes one format.
struct IKFilter : IUnknown {
    virtual HRESULT getFormatId(uint32_t *id) = 0;
    virtual HRESULT getName(BSTR *name) = 0;
    /// Reads the medium into the target, or writes the target to the medium.
    virtual HRESULT run(tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *target, ZVALUE extra) = 0;
    /// S_OK when the medium holds the format.
    virtual HRESULT probe(tagFILTERMEDIUM *medium) = 0;
};
Z_NAMED_IID(IKFilter)

struct IKFilterService : IUnknown {
    /// `directions`: FilterClipboard with FilterOpen or FilterSave.
    virtual HRESULT createClipboardFilter(const WCHAR *name, uint32_t directions, IKFilter **out) = 0;
    virtual HRESULT createFilter(const WCHAR *name, uint32_t mediumKind, uint32_t direction, IKFilter **out) = 0;
    /// Formats whose pattern fits the file's name are asked first, then all others.
    virtual HRESULT detectFilter(tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IKFilter **out) = 0;
};
Z_NAMED_IID(IKFilterService)

// The entries of a filter module, all HRESULT. A format's id below 0xFFF00000 is read and written as a stream of
// elements, by objects that FilterCreate makes; those above are read and written whole by FilterTransfer.

/// "filterpluginRegister"
using FilterRegister = HRESULT(IKFormatRegistrar *);
/// "filterpluginFormatCorrect": S_OK when the medium holds that format.
using FilterFormatCorrect = HRESULT(tagFILTERMEDIUM *, ZVALUE, uint32_t *id);
/// "filterpluginImportCreate", "filterpluginExportCreate"
using FilterCreate = HRESULT(uint32_t id, ZVALUE extra, IKFilterMediaInit **out);
/// "filterpluginBuiltinImport"
using FilterTransfer = HRESULT(uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *, IUnknown *document);

/// A document as plain data of one moment: bytes, texts and sources of bytes, never a model or a picture on the screen.
struct IKSnapshot : IUnknown {
    /// Makes the file of it. Once, on any thread. IoStoppedByUser when it was cancelled.
    virtual HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) = 0;
};
Z_NAMED_IID(IKSnapshot)
/// "filterpluginExportSnapshot", on the window's thread: the one entry of all writers.
using FilterSnapshot = HRESULT(uint32_t id, IKFilterEventNotify *, IUnknown *document, IKSnapshot **out);

/// Registers the formats of `module` at once. `name` is for the log.
HRESULT _zav_CreateFilterService(IKModule *module, const WCHAR *name, IKFilterService **out);
