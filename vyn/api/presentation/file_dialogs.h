#pragma once
#include "core/base/types.h"

class KVApplication;
class KVPresentation;

/// Saves for the user, who is asked for a name when the document has none yet, or may not be written where it is.
/// S_FALSE when he changed his mind.
HRESULT saveByUser(KVPresentation *presentation);
HRESULT saveAsByUser(KVPresentation *presentation);
/// Opens what the user chooses, several files at once if he likes.
HRESULT openByUser(KVApplication *application);
