#pragma once
#include <cstdint>

namespace drawing {
/// Which way text runs in a placeholder.
enum DirectionType : int32_t { DirectionHorizontal = 0, DirectionVertical = 1 };
}

/// In the order of the file format.
enum PlaceholderType : int32_t {
    PlaceholderTitle = 0,
    PlaceholderBody = 1,
    PlaceholderCenterTitle = 2,
    PlaceholderSubtitle = 3,
    PlaceholderDate = 4, ///< 4 to 7: header and footer
    PlaceholderSlideNumber = 5,
    PlaceholderFooter = 6,
    PlaceholderHeader = 7,
    PlaceholderObject = 8, ///< content of any kind
    PlaceholderChart = 9,
    PlaceholderTable = 10,
    PlaceholderClipArt = 11,
    PlaceholderDiagram = 12,
    PlaceholderMedia = 13,
    PlaceholderSlideImage = 14,
    PlaceholderPicture = 15,
};

constexpr bool isHeaderFooterType(PlaceholderType type)
{
    return type >= PlaceholderDate && type <= PlaceholderHeader;
}

enum PlaceholderSizeType : int32_t { PlaceholderFull = 0, PlaceholderHalf = 1, PlaceholderQuarter = 2 };

/// What kind of placeholder a shape is, and which slot of its layout and master it fills. A field that is not stated
/// holds its default, but differs from one that states the default.
class Placeholder {
public:
    PlaceholderType type() const { return m_type; }
    drawing::DirectionType direction() const { return m_direction; }
    PlaceholderSizeType size() const { return m_size; }
    uint32_t index() const { return m_index; }
    bool hasType() const { return m_stated & Type; }
    bool hasDirection() const { return m_stated & Direction; }
    bool hasSize() const { return m_stated & Size; }
    bool hasIndex() const { return m_stated & Index; }

    void setType(PlaceholderType type) { m_type = type, m_stated |= Type; }
    void setDirection(drawing::DirectionType direction) { m_direction = direction, m_stated |= Direction; }
    void setSize(PlaceholderSizeType size) { m_size = size, m_stated |= Size; }
    void setIndex(uint32_t index) { m_index = index, m_stated |= Index; }

    void removeSize() { m_size = PlaceholderFull, m_stated &= ~Size; }

    /// The prompt text is the placeholder's own instead of the built-in one. Always stated.
    bool hasCustomPrompt() const { return m_customPrompt; }
    void setHasCustomPrompt(bool custom) { m_customPrompt = custom; }

    /// Takes over what the source states, and nothing else.
    void copyFrom(const Placeholder *source)
    {
        if (source->hasType())
            setType(source->type());
        if (source->hasSize())
            setSize(source->size());
        if (source->hasIndex())
            setIndex(source->index());
        if (source->hasDirection())
            setDirection(source->direction());
    }

    friend bool operator==(const Placeholder &a, const Placeholder &b)
    {
        return a.m_type == b.m_type && a.m_direction == b.m_direction && a.m_size == b.m_size && a.m_index == b.m_index
            && a.m_customPrompt == b.m_customPrompt && a.m_stated == b.m_stated;
    }
    friend bool operator!=(const Placeholder &a, const Placeholder &b) { return !(a == b); }

private:
    enum Stated : uint32_t { Type = 1, Direction = 2, Size = 4, Index = 8 };

    PlaceholderType m_type = PlaceholderObject;
    drawing::DirectionType m_direction = drawing::DirectionHorizontal;
    PlaceholderSizeType m_size = PlaceholderFull;
    uint32_t m_index = 0;
    bool m_customPrompt = false;
    uint32_t m_stated = 0;
};
