#pragma once
#include "core/base/unknown.h"

/// Print settings that dialogs need and scripts don't. A face of the print options object of a presentation.
struct IKPrintOptionsInfo : IUnknown {
    // See IPrintOption: settings that came with the file, and those of the user.
    virtual int GetKeepFlag() = 0;
    virtual HRESULT SetKeepFlag(BOOL flag) = 0;
    virtual HRESULT EndDocumentSettings() = 0;
    virtual HRESULT SetDocumentSettings(BOOL flag) = 0;
    virtual HRESULT GetExtraSetting(int *out) = 0;
    virtual HRESULT SetExtraSetting(int value) = 0;
    /// Both sides of the paper, which the user turns.
    virtual void SetDuplex(bool flag) = 0;
    virtual bool GetDuplex() = 0;
    // For the next job only: they are not kept with the document.
    virtual void SetReversePrint(bool flag) = 0;
    virtual bool GetReversePrint() = 0;
    virtual void SetPrintToFile(bool flag) = 0;
    virtual bool GetPrintToFile() = 0;
};
Z_IID(IKPrintOptionsInfo, "C8E2AE96-ACB7-4973-9246-DDC8DE14B095")
