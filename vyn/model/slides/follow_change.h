#pragma once
#include "core/base/types.h"

class DKSlideDataBase;
class SlideLayer;

/// Gives a slide another layout, or a layout another master. Its shapes are told when the transaction ends, and again
/// after undo and redo. Nothing of that while the document is being built.
HRESULT changeFollowed(SlideLayer *slide, DKSlideDataBase *record, int id);
