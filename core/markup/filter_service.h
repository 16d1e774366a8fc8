#pragma once
// How the program works together with the modules that know file formats.
#include "core/base/unknown.h"

#include <QStringList>

struct IBreakIO;
struct IKFilterEventNotify;
struct tagFILTERMEDIUM;

enum FilterDirection : uint32_t { FilterOpen = 1, FilterSave = 2, FilterClipboard = 4 };

/// A file that has been read, unlocked and converted: what is left waits for nothing.
struct IKPrepared : IUnknown {
    /// On the window's thread: fills the document for about so many seconds. S_FALSE when fill() finds more to do; until then
    /// nobody may meet the document.
    virtual HRESULT fillSome(IUnknown *, double) { return S_OK; }
    /// Once, on the window's thread: all that is left.
    virtual HRESULT fill(IUnknown *document, IKFilterEventNotify *notifier) = 0;
};
Z_NAMED_IID(IKPrepared)

// The entries of a module

/// "filterpluginImportPrepare", on any thread. NotHandled: the file is something else. Without `work` or anybody to tell, what
/// can be read later is read later.
using FilterPrepare = HRESULT(uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *work, IKPrepared **out);

/// "filterpluginImportCheck", on any thread: answers what the entry above would. Only those have it that needn't read a whole
/// file to know whether it can be opened.
using FilterCheck = HRESULT(const tagFILTERMEDIUM *, IBreakIO *work);

/// A document as plain data of one moment: bytes, texts and sources of bytes, never a model or a picture on the screen.
struct IKSnapshot : IUnknown {
    /// On the window's thread: goes on describing the document for about so many seconds. S_FALSE when there is more. Nothing
    /// may change in between.
    virtual HRESULT describe(double) { return S_OK; }
    /// How many bytes the file may take, once all is described; 0 where nobody knows.
    virtual int64_t size() { return 0; }
    /// Makes the file of it. Once, on any thread. IoStoppedByUser when it was cancelled.
    virtual HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) = 0;
};
Z_NAMED_IID(IKSnapshot)
/// "filterpluginExportSnapshot", on the window's thread: the one entry of all writers.
using FilterSnapshot = HRESULT(uint32_t id, IKFilterEventNotify *, IUnknown *document, IKSnapshot **out);

/// Both steps at once, by that module alone. E_FAIL when it is missing.
HRESULT readDocument(const QString &module, tagFILTERMEDIUM *medium, IUnknown *document, IKFilterEventNotify *notifier = nullptr);

/// What a damaged file has lost, by its readers, once the rest is in the document: to whoever keeps it, else to people.
void tellDamage(const QStringList &lines, const QString &fileName, IKFilterEventNotify *notifier);
/// The same for a file that isn't damaged, but held too much to be read unasked.
void tellShortened(const QString &fileName, IKFilterEventNotify *notifier);
/// Whoever opens the file asks for all of it, however long that takes.
bool wantsAll(IKFilterEventNotify *notifier);
/// The line of a file that ends too early.
QString cutOffText();
