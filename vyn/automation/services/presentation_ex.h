#pragma once
#include "vyn/application/presentation/presentation.h"

/// What add-ins of the suite ask of a document. One for each presentation, which keeps it.
HRESULT createPresentationEx(KVPresentation *presentation, void **out);
