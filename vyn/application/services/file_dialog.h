#pragma once
#include "core/api/file_dialog.h"

class KVApplication;

/// A new dialog of a ZavFileDialogType.
HRESULT createFileDialog(KVApplication *application, int type, IKCoreObject **out);
