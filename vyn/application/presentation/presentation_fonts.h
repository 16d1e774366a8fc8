#pragma once
#include "vyn/application/presentation/presentation.h"

/// Those that its texts have, by name.
QStringList documentFonts(KVPresentation *presentation);
/// In all texts, themes and styles; one undo step. S_FALSE when nothing has the font.
HRESULT replaceDocumentFont(KVPresentation *presentation, const QString &name, const QString &replacement);
/// Every text is laid out anew.
void refreshTexts(KVPresentation *presentation);
