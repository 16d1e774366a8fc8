#pragma once
#include <functional>

class QDialog;
struct IKDocument;

/// Ctrl+S in a dialog that stays open beside a document saves the document. Fields of the dialog end their typing first;
/// keep does so for those that don't.
void saveByKeys(QDialog *dialog, const std::function<IKDocument *()> &document, const std::function<void()> &keep = [] {});
