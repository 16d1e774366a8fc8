#pragma once
// Equations as scripts read and change them. Positions are those of the text, from 0.
#include "core/api/maths.h"
#include "vyn/automation/text/text_calls.h"

/// The equations that touch a text.
HRESULT CreateOMaths(IKCoreObject *parent, const TextTarget &text, oldapi::ZavOMaths **out);
