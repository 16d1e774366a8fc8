#pragma once
// Changes of a certain thing, whatever is selected or in front by now: for windows that hold one while people work on.
#include "core/base/types.h"

#include <functional>

class AbstractModel;
struct NamedText;

/// People may change the presentation that holds it. False once it is gone.
bool mayChange(const AbstractModel *thing);
/// One undo step of that presentation, or part of the open one. A failure or S_FALSE leaves neither a change nor a step,
/// and nothing is tried where people may change nothing.
HRESULT changeIn(const AbstractModel *thing, const NamedText &name, const std::function<HRESULT()> &edit);
