#pragma once
#include "vyn/application/presentation/presentation.h"

/// Counts what macro hosts hold as deleted, so that undoing can bring it back. One for each presentation, which keeps it.
HRESULT createDeletedProjectItems(KVPresentation *presentation, void **out);
