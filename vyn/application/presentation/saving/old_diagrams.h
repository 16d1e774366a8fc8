#pragma once

class KVPresentation;

/// Old programs laid out diagrams that newer formats can't hold. People are asked once whether these become diagrams of
/// today or plain shapes. False when they'd rather not save.
bool settleOldDiagrams(KVPresentation *presentation);
