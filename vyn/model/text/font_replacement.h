#pragma once
#include "core/base/types.h"

#include <QMap>
#include <QString>

#include <functional>

struct IPresentation;

/// Names count exactly.
struct FontReplaceRequest {
    QMap<QString, QString> fonts; ///< old and new ones
    std::function<QString(const QString &name)> replacementFor {}; ///< asked for texts instead; empty keeps the font
    std::function<HRESULT()> step {}; ///< before each object; a failure ends it all
};

/// Puts other fonts in the place of some, on all pages and in their themes and styles. S_FALSE when nothing has them.
/// Within the caller's step.
HRESULT replaceFonts(IPresentation *presentation, const FontReplaceRequest &request);
