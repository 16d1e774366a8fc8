#pragma once
// How a presentation makes what its slides follow. Each comes with a reference and stands in the document already.
#include "core/base/types.h"

class KPresentation;
struct IHandoutMaster;
struct IMaster;
struct INotesMaster;
struct ISlideLayout;

/// Index -1 appends, here and for layouts.
HRESULT createMaster(int index, KPresentation *document, IMaster **out);
/// The index counts the layouts of all masters.
HRESULT createSlideLayout(int index, KPresentation *document, IMaster *master, ISlideLayout **out);
HRESULT createHandoutMaster(KPresentation *document, IHandoutMaster **out);
HRESULT createNotesMaster(KPresentation *document, INotesMaster **out);
