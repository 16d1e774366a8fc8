#pragma once
#include "core/base/variant.h"

class QString;
class QStringList;

/// What the program asks of its library for scripts.
struct IKApiGlobalEntry : IUnknown {
    /// The program's core entry, once it exists.
    virtual HRESULT Connect(IUnknown *coreEntry) = 0;
    /// The application for callers that find members by name.
    virtual HRESULT GetApplicationDispatch(const GUID &, const GUID &, IDispatch **out) = 0;
    /// Lets other programs in: address gets the path of the socket where they ask. Doing it again changes nothing.
    virtual HRESULT RegisterClassFactories(QString *address) = 0;
    /// Before the application ends.
    virtual HRESULT Terminate() = 0;
};
Z_NAMED_IID(IKApiGlobalEntry)
using TVGetApiGlobalEntryFunction = IKApiGlobalEntry *();

/// Runs a script file; answers the exit code of the process. Errors go to the error stream.
using VynRunScriptFunction = int(IUnknown *application, const QString &file, const QStringList &arguments);
