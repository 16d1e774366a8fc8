#include "vyn/model/layouts/layout_catalogue.h"

#include <algorithm>

namespace {

enum Type { Title = 1, Body = 2, CentredTitle = 3, Subtitle = 4, UprightTitle = 5, UprightBody = 6, Object = 7, Chart = 8, ClipArt = 9, Medium = 10, Diagram = 11, Table = 12 };
constexpr auto Full = CataloguePlaceholder::Full, Half = CataloguePlaceholder::Half, Quarter = CataloguePlaceholder::Quarter;

// The slide below its title, and parts of it.
constexpr int Left = 1080, Top = 5040, Width = 19440, HalfWidth = 9540, Height = 14256, HalfHeight = 6886, Right = 10980, Below = 12406;
const QRect whole(Left, Top, Width, Height), left(Left, Top, HalfWidth, Height), right(Right, Top, HalfWidth, Height),
    above(Left, Top, Width, HalfHeight), below(Left, Below, Width, HalfHeight), topLeft(Left, Top, HalfWidth, HalfHeight),
    topRight(Right, Top, HalfWidth, HalfHeight), bottomLeft(Left, Below, HalfWidth, HalfHeight), bottomRight(Right, Below, HalfWidth, HalfHeight);
const CataloguePlaceholder title { Title, Full, { 1080, 866, 19440, 3600 } }, uprightTitle { UprightTitle, Full, { 15660, 866, 4860, 18430 } };

constexpr char Domain[] = "vyn_vyncore";
NamedText called(const char *english, const char *key)
{
    return { Domain, english, key };
}

std::vector<CatalogueLayout> makeCatalogue()
{
    constexpr auto Text = CatalogueLayout::Text, Content = CatalogueLayout::Content, Both = CatalogueLayout::TextAndContent, Other = CatalogueLayout::Other;
    return {
        { 1, called("Title Slide", "VY_LAYOUT_TITLE"), Text, { { CentredTitle, Full, { 1620, 6710, 18360, 4630 } }, { Subtitle, Full, { 3240, 12240, 15120, 5520 } } } },
        { 11, called("Title Only", "VY_LAYOUT_TITLEONLY"), Text, { title } },
        { 2, called("Title and Text", "VY_LAYOUT_TEXT"), Text, { title, { Body, Full, whole } } },
        { 3, called("Title and 2-Column Text", "VY_LAYOUT_TWOCOLUMNTEXT"), Text, { title, { Body, Half, left }, { Body, Half, right } } },
        { 25, called("Title and Vertical Text", "VY_LAYOUT_VERTICALTEXT"), Text, { title, { UprightBody, Full, whole } } },
        { 27, called("Vertical Title and Text", "VY_LAYOUT_VERTICALTITLEANDTEXT"), Text, { uprightTitle, { UprightBody, Full, { 1080, 866, 14220, 18430 } } } },
        { 12, called("Blank", "VY_LAYOUT_BLANK"), Content, {} },
        { 15, called("Content", "VY_LAYOUT_LARGEOBJECT"), Content, { { Object, Full, { 1080, 866, 19440, 18430 } } } },
        { 16, called("Title and Content", "VY_LAYOUT_OBJECT"), Content, { title, { Object, Full, whole } } },
        { 29, called("Title and 2 Content", "VY_LAYOUT_TWOOBJECTS"), Content, { title, { Object, Half, left }, { Object, Half, right } } },
        { 30, called("Title, Content and 2 Content", "VY_LAYOUT_OBJECTANDTWOOBJECTS"), Content, { title, { Object, Half, left }, { Object, Quarter, topRight }, { Object, Quarter, bottomRight } } },
        { 31, called("Title, 2 Content and Content", "VY_LAYOUT_TWOOBJECTSANDOBJECT"), Content, { title, { Object, Quarter, topLeft }, { Object, Quarter, bottomLeft }, { Object, Half, right } } },
        { 24, called("Title and 4 Content", "VY_LAYOUT_FOUROBJECTS"), Content, { title, { Object, Quarter, topLeft }, { Object, Quarter, topRight }, { Object, Quarter, bottomLeft }, { Object, Quarter, bottomRight } } },
        { 13, called("Title, Text and Content", "VY_LAYOUT_TEXTANDOBJECT"), Both, { title, { Body, Half, left }, { Object, Half, right } } },
        { 14, called("Title, Content and Text", "VY_LAYOUT_OBJECTANDTEXT"), Both, { title, { Object, Half, left }, { Body, Half, right } } },
        { 21, called("Title, Text and 2 Content", "VY_LAYOUT_TEXTANDTWOOBJECTS"), Both, { title, { Body, Half, left }, { Object, Quarter, topRight }, { Object, Quarter, bottomRight } } },
        { 22, called("Title, 2 Content and Text", "VY_LAYOUT_TWOOBJECTSANDTEXT"), Both, { title, { Object, Quarter, topLeft }, { Object, Quarter, bottomLeft }, { Body, Half, right } } },
        { 20, called("Title and Text over Content", "VY_LAYOUT_TEXTOVEROBJECT"), Both, { title, { Body, Half, above }, { Object, Half, below } } },
        { 19, called("Title and Content over Text", "VY_LAYOUT_OBJECTOVERTEXT"), Both, { { Title, Full, { 1080, 865, 19440, 3600 } }, { Object, Half, above }, { Body, Half, below } } },
        { 23, called("Title and 2 Content over Text", "VY_LAYOUT_TWOOBJECTSOVERTEXT"), Both, { title, { Object, Quarter, topLeft }, { Object, Quarter, topRight }, { Body, Half, below } } },
        { 28, called("Vertical Title and Text over Chart", "VY_LAYOUT_VERTICALTITLEANDTEXTOVERCHART"), Other, { uprightTitle, { UprightBody, Half, { 1080, 866, 14220, 8974 } }, { Chart, Half, { 1080, 10320, 14220, 8974 } } } },
        { 26, called("Title, Clip Art and Vertical Text", "VY_LAYOUT_CLIPARTANDVERTICALTEXT"), Other, { title, { ClipArt, Half, left }, { UprightBody, Half, right } } },
        { 9, called("Title, Text and Clip Art ", "VY_LAYOUT_TEXTANDCLIPART"), Other, { title, { Body, Half, left }, { ClipArt, Half, right } } },
        { 10, called("Title, Clip Art and Text", "VY_LAYOUT_CLIPARTANDTEXT"), Other, { title, { ClipArt, Half, left }, { Body, Half, right } } },
        { 5, called("Title, Text and Chart", "VY_LAYOUT_TEXTANDCHART"), Other, { title, { Body, Half, left }, { Chart, Half, right } } },
        { 6, called("Title, Chart and Text", "VY_LAYOUT_CHARTANDTEXT"), Other, { title, { Chart, Half, left }, { Body, Half, right } } },
        { 17, called("Title, Text and Media Clip", "VY_LAYOUT_TEXTANDMEDIACLIP"), Other, { title, { Body, Half, left }, { Medium, Half, right } } },
        { 18, called("Title, Media Clip and Text", "VY_LAYOUT_MEDIACLIPANDTEXT"), Other, { title, { Medium, Half, left }, { Body, Half, right } } },
        { 4, called("Title and Table", "VY_LAYOUT_TABLE"), Other, { title, { Table, Full, whole } } },
        { 7, called("Title and Diagram or Organization Chart", "VY_LAYOUT_ORGCHART"), Other, { title, { Diagram, Full, whole } } },
        { 8, called("Title and Chart", "VY_LAYOUT_CHART"), Other, { title, { Chart, Full, whole } } },
    };
}

}

const std::vector<CatalogueLayout> &layoutCatalogue()
{
    static const std::vector<CatalogueLayout> catalogue = makeCatalogue();
    return catalogue;
}

const CatalogueLayout *findCatalogueLayout(int id)
{
    const std::vector<CatalogueLayout> &all = layoutCatalogue();
    const auto found = std::find_if(all.begin(), all.end(), [id](const CatalogueLayout &layout) { return layout.id == id; });
    return found == all.end() ? nullptr : &*found;
}

QString layoutGroupName(int group)
{
    static const NamedText names[] = { { Domain, "Text Layouts", "VY_LAYOUTGROUP_TEXT" }, { Domain, "Content Layouts", "VY_LAYOUTGROUP_OBJECT" },
        { Domain, "Text and Content Layouts", "VY_LAYOUTGROUP_TEXTANDOBJECT" }, { Domain, "Other Layouts", "VY_LAYOUTGROUP_OTHER" } };
    return group >= CatalogueLayout::Text && group <= CatalogueLayout::Other ? names[group - 1].text() : QString();
}
