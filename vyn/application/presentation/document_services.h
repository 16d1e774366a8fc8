#pragma once
#include "core/base/types.h"
#include "core/base/unknown.h"

class KVPresentation;

/// What presentations hand out by GetDocumentService though it stands above them. Each is set once, by the library that has it,
/// and made once for each presentation, which keeps it until it closes. Answers with a reference.
using DocumentServiceMaker = HRESULT (*)(KVPresentation *presentation, void **out);
void setDocumentService(const GUID &id, DocumentServiceMaker maker);
/// Null without one.
DocumentServiceMaker documentService(const GUID &id);
