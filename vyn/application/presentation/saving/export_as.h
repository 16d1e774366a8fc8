#pragma once
#include "core/base/types.h"

class KVPresentation;
class QString;

/// Scripts save other kinds of files like presentations: a PDF, the text of the slides, or a folder with a picture of
/// each. The number is that of the type in scripts, 11 for what the name says. NotHandled when it is a presentation.
HRESULT exportAs(KVPresentation *presentation, const QString &path, int scriptType);
/// A single file for names that end in ".mht" or ".mhtml", else a page with a folder of pictures.
HRESULT exportWebPage(KVPresentation *presentation, const QString &path);
