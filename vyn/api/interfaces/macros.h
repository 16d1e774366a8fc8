#pragma once
// Macros are functions that people write in JavaScript. The module for scripts runs them.
#include "core/base/unknown.h"

#include <functional>

class Asker;
class Pass;
class QString;
struct SAFEARRAY;
struct VARIANT;

/// A text with macros, in an engine of its own that ends with this object.
struct IKMacroProject : IUnknown {
    /// Result may be null. DISP_E_MEMBERNOTFOUND when the text has no such function, E_FAIL when it failed: then problem
    /// says "FILE:LINE: why".
    virtual HRESULT run(const QString &macro, const SAFEARRAY *arguments, VARIANT *result, QString *problem) = 0;
    /// Whether functions of the text still wait for events.
    virtual bool isListening() const = 0;
    /// The number of the last one that began to.
    virtual int lastListener() const = 0;
};
Z_NAMED_IID(IKMacroProject)

struct IKMacroEngine : IUnknown {
    /// Runs the text that the pass is for once, so that its functions are there. The name stands in problems. What people wrote
    /// themselves may read and write files. What listens hears of nothing unless mayListen agrees, each time.
    virtual HRESULT load(const Pass &text, const Asker &owner, const QString &name, const std::function<bool()> &mayListen, IKMacroProject **out, QString *problem) = 0;
    /// Behind the function that begins there; -1 where it has a mistake. Runs nothing.
    virtual int endOfFunction(const QString &text, int begin) = 0;
    /// Ends what is running at its next step; from any thread.
    virtual void interrupt() = 0;

    /// Writes down what people do from here on.
    virtual HRESULT startRecording() = 0;
    /// The lines that do the same again, a macro of this name.
    virtual QString stopRecording(const QString &name) = 0;
    virtual bool isRecording() = 0;

    /// What macros printed since the last time.
    virtual QString takePrinted() = 0;
};
Z_NAMED_IID(IKMacroEngine)

/// Not counted for the caller.
using VynMacroEngineFunction = IKMacroEngine *();
