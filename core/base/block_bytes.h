#pragma once
#include "core/base/memory.h"

#include <memory>

struct IStream;

/// The bytes of a block, for streams that lie on it.
QByteArray &gblBytes(HGBL block);

/// A block with several owners: an entry of a storage and the streams opened on it.
using SharedBlock = std::shared_ptr<GlobalBlock>;
SharedBlock shareBlock(HGBL block);
HRESULT createStreamOnSharedBlock(const SharedBlock &block, bool writable, IStream **out);
