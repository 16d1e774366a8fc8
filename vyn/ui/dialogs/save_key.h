#pragma once
// Keys of dialogs that stay open beside a document, which needn't be the one in front.
#include "core/base/types.h"

#include <functional>

class QDialog;
struct IKDocument;

/// In its own window; nothing without a document.
void runIn(IKDocument *document, ULONG command);
/// Ctrl+S saves the document.
void saveByKeys(QDialog *dialog, const std::function<IKDocument *()> &document);
