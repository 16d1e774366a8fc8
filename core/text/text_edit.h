#pragma once
// Editing a text frame: keys, mouse, caret, undo by step.
#include "core/text/text_filter_helper.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
