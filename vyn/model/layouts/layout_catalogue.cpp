/*
 * Holds a fixed table of slide layouts and answers questions about it. makeCatalogue writes the
 * table out once, from rectangles that many layouts share, and layoutCatalogue keeps the result
 * for as long as the program runs. findCatalogueLayout searches that same table and hands out
 * pointers into it, so callers neither own nor free what they get. layoutGroupName stands apart:
 * it needs just a group number and never touches the table.
 */
#include "vyn/model/layouts/layout_catalogue.h"

#include <algorithm>

namespace {

// These numbers go unchanged into CataloguePlaceholder::type, so a new order or value here changes
// what readers of the catalogue see.
enum Type { Title = 1, Body = 2, CentredTitle = 3, Subtitle = 4, UprightTitle = 5, UprightBody = 6, Object = 7, Chart = 8, ClipArt = 9, Medium = 10, Diagram = 11, Table = 12 };
constexpr auto Full = CataloguePlaceholder::Full, Half = CataloguePlaceholder::Half, Quarter = CataloguePlaceholder::Quarter;

// The slide below its title, and parts of it.
constexpr int Left = 1080, Top = 5040, Width = 19440, HalfWidth = 9540, Height = 14256, HalfHeight = 6886, Right = 10980, Below = 12406;
// The right edge is 1080 + 19440 = 20520, which leaves the same 1080 free as on the left. Halves
// leave gaps between them: left ends at 10620 and right starts at 10980, above ends at 11926 and
// below starts at 12406. A change to one constant must keep these sums in step.
const QRect whole(Left, Top, Width, Height), left(Left, Top, HalfWidth, Height), right(Right, Top, HalfWidth, Height),
    above(Left, Top, Width, HalfHeight), below(Left, Below, Width, HalfHeight), topLeft(Left, Top, HalfWidth, HalfHeight),
    topRight(Right, Top, HalfWidth, HalfHeight), bottomLeft(Left, Below, HalfWidth, HalfHeight), bottomRight(Right, Below, HalfWidth, HalfHeight);
// The usual title ends at 866 + 3600 = 4466, above Top. The upright one takes the right side
// instead, from 15660 to 20520, so layouts with it give their other places by hand, ending at 1080
// + 14220 = 15300.
const CataloguePlaceholder title { Title, Full, { 1080, 866, 19440, 3600 } }, uprightTitle { UprightTitle, Full, { 15660, 866, 4860, 18430 } };

// Entries stand group by group, not by id, so an id is no index: id 11 is the second entry. The
// ids 1 to 31 each occur once, and they match the positions of the same names in layoutTypeName.
std::vector<CatalogueLayout> makeCatalogue()
{
    constexpr auto Text = CatalogueLayout::Text, Content = CatalogueLayout::Content, Both = CatalogueLayout::TextAndContent, Other = CatalogueLayout::Other;
    return {
        { 1, "Title Slide", Text, { { CentredTitle, Full, { 1620, 6710, 18360, 4630 } }, { Subtitle, Full, { 3240, 12240, 15120, 5520 } } } },
        { 11, "Title Only", Text, { title } },
        { 2, "Title and Text", Text, { title, { Body, Full, whole } } },
        { 3, "Title and 2-Column Text", Text, { title, { Body, Half, left }, { Body, Half, right } } },
        { 25, "Title and Vertical Text", Text, { title, { UprightBody, Full, whole } } },
        { 27, "Vertical Title and Text", Text, { uprightTitle, { UprightBody, Full, { 1080, 866, 14220, 18430 } } } },
        { 12, "Blank", Content, {} },
        { 15, "Content", Content, { { Object, Full, { 1080, 866, 19440, 18430 } } } },
        { 16, "Title and Content", Content, { title, { Object, Full, whole } } },
        { 29, "Title and 2 Content", Content, { title, { Object, Half, left }, { Object, Half, right } } },
        { 30, "Title, Content and 2 Content", Content, { title, { Object, Half, left }, { Object, Quarter, topRight }, { Object, Quarter, bottomRight } } },
        { 31, "Title, 2 Content and Content", Content, { title, { Object, Quarter, topLeft }, { Object, Quarter, bottomLeft }, { Object, Half, right } } },
        { 24, "Title and 4 Content", Content, { title, { Object, Quarter, topLeft }, { Object, Quarter, topRight }, { Object, Quarter, bottomLeft }, { Object, Quarter, bottomRight } } },
        { 13, "Title, Text and Content", Both, { title, { Body, Half, left }, { Object, Half, right } } },
        { 14, "Title, Content and Text", Both, { title, { Object, Half, left }, { Body, Half, right } } },
        { 21, "Title, Text and 2 Content", Both, { title, { Body, Half, left }, { Object, Quarter, topRight }, { Object, Quarter, bottomRight } } },
        { 22, "Title, 2 Content and Text", Both, { title, { Object, Quarter, topLeft }, { Object, Quarter, bottomLeft }, { Body, Half, right } } },
        { 20, "Title and Text over Content", Both, { title, { Body, Half, above }, { Object, Half, below } } },
        { 19, "Title and Content over Text", Both, { { Title, Full, { 1080, 865, 19440, 3600 } }, { Object, Half, above }, { Body, Half, below } } },
        { 23, "Title and 2 Content over Text", Both, { title, { Object, Quarter, topLeft }, { Object, Quarter, topRight }, { Body, Half, below } } },
        { 28, "Vertical Title and Text over Chart", Other, { uprightTitle, { UprightBody, Half, { 1080, 866, 14220, 8974 } }, { Chart, Half, { 1080, 10320, 14220, 8974 } } } },
        { 26, "Title, Clip Art and Vertical Text", Other, { title, { ClipArt, Half, left }, { UprightBody, Half, right } } },
        { 9, "Title, Text and Clip Art ", Other, { title, { Body, Half, left }, { ClipArt, Half, right } } },
        { 10, "Title, Clip Art and Text", Other, { title, { ClipArt, Half, left }, { Body, Half, right } } },
        { 5, "Title, Text and Chart", Other, { title, { Body, Half, left }, { Chart, Half, right } } },
        { 6, "Title, Chart and Text", Other, { title, { Chart, Half, left }, { Body, Half, right } } },
        { 17, "Title, Text and Media Clip", Other, { title, { Body, Half, left }, { Medium, Half, right } } },
        { 18, "Title, Media Clip and Text", Other, { title, { Medium, Half, left }, { Body, Half, right } } },
        { 4, "Title and Table", Other, { title, { Table, Full, whole } } },
        { 7, "Title and Diagram or Organization Chart", Other, { title, { Diagram, Full, whole } } },
        { 8, "Title and Chart", Other, { title, { Chart, Full, whole } } },
    };
}

}

const std::vector<CatalogueLayout> &layoutCatalogue()
{
    // Built at the first call and not changed afterwards, which keeps pointers to its entries
    // valid.
    static const std::vector<CatalogueLayout> catalogue = makeCatalogue();
    return catalogue;
}

const CatalogueLayout *findCatalogueLayout(int id)
{
    const std::vector<CatalogueLayout> &all = layoutCatalogue();
    // Goes through the entries from the start, because the ids are not sorted. The address is
    // taken from the shared table, not from a copy.
    const auto found = std::find_if(all.begin(), all.end(), [id](const CatalogueLayout &layout) { return layout.id == id; });
    return found == all.end() ? nullptr : &*found;
}

QString layoutGroupName(int group)
{
    static const NamedText names[] = { "Text Layouts", "Content Layouts",
        "Text and Content Layouts", "Other Layouts" };
    // Groups count from 1 and the array from 0: group 3 gives names[2], "Text and Content
    // Layouts". Numbers such as 0 or 5 give an empty string instead of reading outside the array.
    return group >= CatalogueLayout::Text && group <= CatalogueLayout::Other ? names[group - 1].text() : QString();
}
