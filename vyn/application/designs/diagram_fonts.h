#pragma once
#include <QString>

#include <utility>
#include <vector>

struct IPresentation;
struct ISlide;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// The font that words in diagrams have on a page.
QString diagramFont(ISlideBase *page);
/// Lays out the diagrams in a shape anew where the letters of their page's font need it.
void followFont(drawing::AbstractShape *shape, const QString &before, const QString &now);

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
