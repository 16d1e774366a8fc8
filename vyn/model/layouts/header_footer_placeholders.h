#pragma once
// Date, slide number, footer and header placeholders, which masters hand on to layouts and slides.
#include "vyn/model/shapes/placeholder.h"

#include <vector>

class VynIndividualShape;
struct IMasterBase;
struct ISlideBase;

namespace drawing {
class AbstractShape;
}

bool isHeaderFooterPlaceholder(const drawing::AbstractShape *shape);

/// Those of a master or layout that its slides show.
std::vector<VynIndividualShape *> GetHeadersFooters(IMasterBase *master);
/// The page gets a copy of each source whose kind it lacks.
void AddHeadersFooters(ISlideBase *page, const std::vector<VynIndividualShape *> &sources);
/// The layout's own take the text of the master's; those that the master doesn't show go.
void copyHeaderFooterDataToLayout(ISlideBase *layout, const std::vector<VynIndividualShape *> &sources);
/// A layout from elsewhere shows its own as its new master does: text, look and place.
void followHeadersFooters(ISlideBase *layout);
/// Those of a slide that look as in its layout: people gave them no look of their own.
std::vector<VynIndividualShape *> footersAsDesigned(ISlideBase *slide);
/// They keep their words, but look as new ones of the slide's layout do.
void followFooterLook(ISlideBase *slide, const std::vector<VynIndividualShape *> &footers);
/// The number of a slide says what that of its new layout does, if it did so on the former. "2 / 20" loses its total only when
/// the slide is from elsewhere: here it is still right.
void followSlideNumber(ISlideBase *former, ISlideBase *slide, bool isFromElsewhere);

/// Makes the shape a placeholder like the source, with the source's text.
void copyPlaceholderWithIndex(const VynIndividualShape *source, VynIndividualShape *target, uint32_t index);
/// Replaces the target's text. False when the source has none.
bool copyPlaceholderText(const VynIndividualShape *source, VynIndividualShape *target);
/// The same, in the look that the target's text has now.
bool copyPlaceholderWords(const VynIndividualShape *source, VynIndividualShape *target);
