#pragma once
#include <vector>

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class AbstractTextframeVisual;
}

/// For measuring within a transaction: what is shown learns of changes at its end only. Null without words.
drawing::AbstractTextframeVisual *upToDateText(drawing::AbstractShape *shape);

/// A shape's text got another place or font: it shrinks or the shape grows, as people chose for it. Belongs into a transaction.
void fitText(drawing::AbstractShape *shape);
/// With the members of groups, and the lines that are docked to them. Diagrams fit their words together. All lie on one page.
void fitTexts(const std::vector<drawing::AbstractShape *> &shapes);
/// The text's shape got another size. Bent letters fill it at any, so from then on it no longer follows them.
void keepSizeOfBentText(drawing::AbstractTextFrame *text);

/// While it lives, the texts of a page have a moment to fit, as those of strangers could take minutes. What comes later stays as large as it is.
class MomentToFit {
public:
    static constexpr double Seconds = 2; ///< people's pages take a tenth at most
    /// left: of the page's seconds; what was needed is taken from them.
    explicit MomentToFit(double *left);
    ~MomentToFit();
    MomentToFit(const MomentToFit &) = delete;
    static bool isOver();

private:
    double *const m_left;
    const double m_outer, m_begin;
};
