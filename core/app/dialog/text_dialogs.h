#pragma once
#include "core/text/text_target.h"

/// What a dialog about text works on: the object when it is an IKTextRange, else what is selected in the active view.
TextTarget textsToFormat(IUnknown *object, bool forChange = false);
