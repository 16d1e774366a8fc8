#pragma once

namespace zav {
class RawParts;
}

/// Whether a file came with digital signatures, by what the presentation keeps of it. They hold for the file as it was, so none
/// that is written takes them along.
bool hasSignatures(const zav::RawParts &kept);
void removeSignatures(zav::RawParts *kept);
