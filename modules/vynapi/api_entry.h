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
    virtual HRESULT Terminate() = 0;
};
Z_NAMED_IID(IKApiGlobalEntry)

/// Runs a script file; answers the exit code of the process. Errors go to the error stream.
using VynRunScriptFunction = int(IUnknown *application, const QString &file, const QStringList &arguments);
