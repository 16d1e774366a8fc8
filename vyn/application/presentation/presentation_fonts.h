#pragma once
#include "vyn/application/presentation/presentation.h"

/// Those that its texts have, by name.
QStringList documentFonts(KVPresentation *presentation);
/// In all texts, themes and styles; one undo step. S_FALSE when nothing has the font.
HRESULT ReplaceFonts(KVPresentation *presentation, const QString &name, const QString &replacement);

/// Somebody who knows better fonts.
struct IKFontReplaceCallback {
    virtual ~IKFontReplaceCallback() = default;
    /// Before each object, from 1. A failure takes everything back.
    virtual HRESULT onProgress(uint64_t count) = 0;
    /// For texts; null keeps the font.
    virtual const WCHAR *replacementFor(const WCHAR *name) = 0;
    /// For themes and charts: each of the first list makes way for its neighbour.
    virtual void mapping(QStringList *from, QStringList *to) = 0;
};
HRESULT ReplaceFontsEx(KVPresentation *presentation, IKFontReplaceCallback *callback);
/// Every text is laid out anew.
void refreshTexts(KVPresentation *presentation);
