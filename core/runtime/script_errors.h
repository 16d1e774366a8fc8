#pragma once
#include "core/base/types.h"

#include <QString>

/// An error for a script: its text, and the numbers of the module and of the error.
struct ScriptError {
    QString text;
    int module = 0;
    int number = 0;
};

/// Errors from 1000 to 2999 are those that every script language knows.
constexpr int FirstBasicError = 1000, LastBasicError = 2999;

/// The result that tells a script's engine of the error; lastScriptError has the text, for each thread.
HRESULT _zav_Error_Return(const ScriptError *error);
