#pragma once
// Dialogs that the program opens under numbers of its own, with its additions.
#include "core/app/dialog/format_dialog.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/progress_dialog.h"
#include "core/app/dialog/symbol_dialog.h"
