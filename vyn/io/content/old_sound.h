#pragma once
#include "core/base/byte_source.h"

struct IKExObjAtom;

/// What older programs can play of a medium in the document: a wave file, which they know neither to cut nor to fade, so that is
/// done to it. Null for others.
zbase::ByteSourcePtr soundForOldPrograms(IKExObjAtom *medium);
