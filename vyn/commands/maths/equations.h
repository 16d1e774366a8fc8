#pragma once
// Inserting equations and changing their parts.
#include "core/text/text_stream_face.h"
#include "core/base/types.h"

#include <QString>

namespace equations {
constexpr int OptionsDialog = 32836;

/// There is a slide or a text to take one.
bool canInsert();
/// The caret or selection lies in an equation.
bool isEditing();
/// Puts what the line says where the caret is; without an edited text, into a box of its own. An empty line makes a
/// new equation to be typed.
HRESULT insert(const QString &line);
}
