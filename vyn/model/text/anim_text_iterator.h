#pragma once
#include "core/text/text_stream_face.h"

class KVynTextStream;

/// The pieces in which an animated text appears one after the other, as ranges of its stream.
///
///     TxBeanGCPRange unit;
///     for (HRESULT hr = i->Current(&unit); SUCCEEDED(hr); hr = i->Next() == S_OK ? i->Current(&unit) : E_FAIL)
struct IAnimTextIterator : IUnknown {
    enum Unit { Letters = 0, Words = 1 };

    /// E_FAIL behind the last unit.
    virtual HRESULT Next() = 0;
    virtual HRESULT Current(TxBeanGCPRange *out) = 0;
};
Z_IID(IAnimTextIterator, "2DF75978-0CDD-4686-B846-D9720108508D")

/// A snapshot: the text must not change meanwhile. Blanks may join the unit that follows them. The last word of a text
/// takes the final mark along.
HRESULT createAnimTextIterator(KVynTextStream *text, const TxBeanGCPRange &range, IAnimTextIterator::Unit unit,
    bool mergeBlanks, IAnimTextIterator **out);
