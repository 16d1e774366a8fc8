#pragma once
// Formats of modules from elsewhere. Such a module needs to know nothing of this program: it tells or hears a document as
// elements with numbered attributes: readers those that all programs of the suite know (vyn/io/content/shared_tags.h), or the
// same that our own writers of old formats hear (vyn/io/content/content_tags.h).
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"

#include <QString>

struct FilterFormat {
    uint32_t id; ///< its own, not zero
    const char *extension; ///< ".deck"
    const char *description; ///< for people, in English
    uint32_t directions; ///< FilterDirection
};
struct IKFormatRegistrar {
    virtual HRESULT add(const FilterFormat &format) = 0; ///< E_INVALIDARG when id or extension is taken

protected:
    ~IKFormatRegistrar() = default;
};

/// "filterpluginRegister": names the formats of the module.
using FilterRegister = HRESULT(IKFormatRegistrar *);
/// "filterpluginImportCreate" makes an IKContentSource, "filterpluginExportCreate" an IKContentHandler. Both answer
/// IKFilterMediaInit, too, and get their file by that; a reader says NotHandled to one that is something else.
using FilterCreate = HRESULT(uint32_t id, IKFilterEventNotify *, IUnknown **out);

/// Adds the formats of a module: its name, or the whole path of one from elsewhere.
HRESULT registerFilterModule(const QString &module);
/// Those of all modules in the folder "formats" beside our own ones. Once, before anybody asks for kinds of files.
void registerAddedFormats();

// What the filter service does with such formats.

/// Null when the module of that format can't read so; else it has all that the worker needs.
FilterPrepare *contentReaderOf(const char *module);
/// E_NOTIMPL when the module can't write so.
HRESULT takeContentSnapshot(const char *module, uint32_t id, IKFilterEventNotify *, IUnknown *document, IKSnapshot **out);
