#pragma once
// The layouts that every master has, and copies of layouts.
#include "core/base/types.h"

namespace drawing {
class AbstractShape;
}
struct IMaster;
struct IPresentation;
struct ISlideBase;
struct ISlideLayout;

enum VySlideLayout : int {
    vyLayoutTitle = 1,
    vyLayoutText = 2,
    vyLayoutTwoColumnText = 3,
    vyLayoutTitleOnly = 11,
    vyLayoutBlank = 12,
    vyLayoutLargeObject = 15,
    vyLayoutObject = 16,
    vyLayoutVerticalText = 25,
    vyLayoutVerticalTitleAndText = 27,
    vyLayoutTwoObjects = 29,
    vyLayoutSectionHeader = 33,
    vyLayoutComparison = 34,
    vyLayoutContentWithCaption = 35,
    vyLayoutPictureWithCaption = 36,
};

/// Gives a master those of the eleven layouts that people expect which it lacks. Answers how many.
int CreateLayouts(IMaster *master);
/// One more layout of a type, made to fit the master; a blank one for 0. Borrowed; null when it can't be made.
ISlideLayout *CreateFollowLayout(IMaster *master, int type);
/// Where the layout of a type stands on a master with the default layouts; -1 for none.
int defaultLayoutPosition(int type, IMaster *master);

/// A copy behind the master's last layout. The layout may be one of another presentation.
HRESULT DuplicateLayout(IMaster *master, ISlideLayout *layout, ISlideLayout **out);
/// The same for slides that come to a master which lacks their layout: it fits in with the master's own ones.
HRESULT adoptLayout(IMaster *master, ISlideLayout *layout, ISlideLayout **out);
/// To a position among the layouts of a master, which may be another one of the same presentation. What it showed of its
/// old master and misses on the new one keeps its place.
HRESULT moveLayout(ISlideLayout *layout, IMaster *master, int position);
/// The slides that links on a master lead to may follow it into another presentation. Then the caller adopts these links.
enum class LinkedSlides { Stay, Follow };
/// A master with its theme, texts and layouts, fitted to the slides of the presentation, which may be another one. index:
/// among the masters; -1 appends.
HRESULT copyMaster(IMaster *source, IPresentation *target, int index, IMaster **out, LinkedSlides slides = LinkedSlides::Stay);
/// Background, colours and what the page shows of its master.
void copyPageLook(ISlideBase *source, ISlideBase *copy);
/// On top of the page's shapes.
drawing::AbstractShape *copyShapeTo(ISlideBase *page, const drawing::AbstractShape *source);
