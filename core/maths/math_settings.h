#pragma once
// How the equations of a document end their lines.
#include "core/base/unknown.h"

struct IKDataLayer;

struct IKOMathSettings : IUnknown {
    enum Break { BeforeOperator = 0, AfterOperator = 1, RepeatOperator = 2 };
    virtual HRESULT GetBreakBin(int *rule) = 0;
    virtual HRESULT SetBreakBin(int rule) = 0;
    /// A repeated minus: 0 "--", 1 "+-", 2 "-+".
    virtual HRESULT GetBreakSub(int *rule) = 0;
    virtual HRESULT SetBreakSub(int rule) = 0;
};
Z_NAMED_IID(IKOMathSettings)

/// A record of the document: changes belong to a step and can be undone.
HRESULT createMathSettings(IKDataLayer *layer, IKOMathSettings **out);
