#pragma once
// Fields that show how many slides there are.

class KPlaceholderFilter;

constexpr int FieldSlideCount = 0xFFFF; ///< beside TxFieldKind: old formats have none

namespace dml {

/// Hosts of documents with slides.
class SlideCounter {
public:
    virtual KPlaceholderFilter *createSlideCount() = 0; ///< with a reference; null where the words tell it

protected:
    ~SlideCounter() = default;
};

}
