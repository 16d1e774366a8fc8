#pragma once
#include "core/runtime/document_properties.h"

struct IPresentation;

enum IntegrityStamp { StampNew = 1, StampSaved = 2 };
/// A fresh value that tells this state of the document from all others.
void stampIntegrityCheckValue(IKDocumentProperties *custom, IntegrityStamp kind);

/// Counts the save and tells who made it and what the document holds now.
void updatePropertiesForSave(IKDocumentProperties *builtin, IPresentation *presentation);
