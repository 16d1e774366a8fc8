#pragma once
#include "vyn/io/content/attributes.h"

class KVynExportEnv;

/// What happens on a click and under the pointer. False when nothing does.
bool writeInteractions(KVynExportEnv &env, KContentWriter &out, IUnknown *actions, KAttributes &list);
