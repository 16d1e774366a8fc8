#pragma once
#include "core/base/types.h"

class QString;

/// Where the caret is, else behind the text of the selected shape, else in a new text box in the middle of the page. font:
/// empty for that of the text.
HRESULT insertSymbol(const QString &font, uint32_t character);
