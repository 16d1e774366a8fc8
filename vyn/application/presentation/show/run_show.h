#pragma once
#include "core/base/types.h"

class KVPresentation;

/// The speaker gets a desk in the midst of a talk, as at its start: a display has come that others don't see. S_FALSE when there
/// is no show, or it has one, or nobody wants it.
HRESULT openDeskOfShow(KVPresentation *presentation);
