#pragma once

struct IUnknown;

/// Shows a dialog of the program by its number until it closes. Answers a ZAV_ShellDialogResult, 0 when nobody knows it.
int runDialog(int id, IUnknown *object, void *userData = nullptr);
