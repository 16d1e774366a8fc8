#pragma once
#include "core/base/types.h"

#include <QStringList>

class KPresentation;

/// The macros that a presentation brings along: one text of JavaScript, a part of its own in the file.
QString macrosOf(KPresentation *presentation);
/// Within the caller's step; an empty text removes them.
HRESULT setMacros(KPresentation *presentation, const QString &text);
/// The relationship types of all parts with macros, also those of other programs, which are kept and never run.
QStringList macroParts(KPresentation *presentation);
/// Within the caller's step.
HRESULT removeMacroPart(KPresentation *presentation, const QString &relationshipType);
/// Kinds of files without macros leave these parts out.
bool isMacroPart(const QString &relationshipType);
