#pragma once
#include <QString>

#include <utility>
#include <vector>

struct IPresentation;
struct ISlide;

/// Words in diagrams are as large as their boxes allow. Slides that get other fonts need them laid out anew.
class DiagramFonts {
public:
    /// Remembers the fonts that the slides have now.
    explicit DiagramFonts(IPresentation *presentation);
    /// After the change, in its step.
    void follow() const;

private:
    std::vector<std::pair<ISlide *, QString>> m_before;
};
