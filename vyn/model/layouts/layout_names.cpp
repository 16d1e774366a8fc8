#include "vyn/model/layouts/layout_names.h"

#include "core/runtime/texts.h"

#include <QVector>

template <int Count>
static QVector<QString> translated(const NamedText (&names)[Count])
{
    QVector<QString> texts;
    for (const NamedText &name : names)
        texts.append(name.text());
    return texts;
}

QString layoutTypeName(int type)
{
    static const NamedText names[] = {
        { "vyn_vyncore", "Unknown Layouts", "VY_LAYOUT_MIXED" },
        { "vyn_vyncore", "Title Slide", "VY_LAYOUT_TITLE" },
        { "vyn_vyncore", "Title and Text", "VY_LAYOUT_TEXT" },
        { "vyn_vyncore", "Title and 2-Column Text", "VY_LAYOUT_TWOCOLUMNTEXT" },
        { "vyn_vyncore", "Title and Table", "VY_LAYOUT_TABLE" },
        { "vyn_vyncore", "Title, Text and Chart", "VY_LAYOUT_TEXTANDCHART" },
        { "vyn_vyncore", "Title, Chart and Text", "VY_LAYOUT_CHARTANDTEXT" },
        { "vyn_vyncore", "Title and Diagram or Organization Chart", "VY_LAYOUT_ORGCHART" },
        { "vyn_vyncore", "Title and Chart", "VY_LAYOUT_CHART" },
        { "vyn_vyncore", "Title, Text and Clip Art ", "VY_LAYOUT_TEXTANDCLIPART" },
        { "vyn_vyncore", "Title, Clip Art and Text", "VY_LAYOUT_CLIPARTANDTEXT" },
        { "vyn_vyncore", "Title Only", "VY_LAYOUT_TITLEONLY" },
        { "vyn_vyncore", "Blank", "VY_LAYOUT_BLANK" },
        { "vyn_vyncore", "Title, Text and Content", "VY_LAYOUT_TEXTANDOBJECT" },
        { "vyn_vyncore", "Title, Content and Text", "VY_LAYOUT_OBJECTANDTEXT" },
        { "vyn_vyncore", "Content", "VY_LAYOUT_LARGEOBJECT" },
        { "vyn_vyncore", "Title and Content", "VY_LAYOUT_OBJECT" },
        { "vyn_vyncore", "Title, Text and Media Clip", "VY_LAYOUT_TEXTANDMEDIACLIP" },
        { "vyn_vyncore", "Title, Media Clip and Text", "VY_LAYOUT_MEDIACLIPANDTEXT" },
        { "vyn_vyncore", "Title and Content over Text", "VY_LAYOUT_OBJECTOVERTEXT" },
        { "vyn_vyncore", "Title and Text over Content", "VY_LAYOUT_TEXTOVEROBJECT" },
        { "vyn_vyncore", "Title, Text and 2 Content", "VY_LAYOUT_TEXTANDTWOOBJECTS" },
        { "vyn_vyncore", "Title, 2 Content and Text", "VY_LAYOUT_TWOOBJECTSANDTEXT" },
        { "vyn_vyncore", "Title and 2 Content over Text", "VY_LAYOUT_TWOOBJECTSOVERTEXT" },
        { "vyn_vyncore", "Title and 4 Content", "VY_LAYOUT_FOUROBJECTS" },
        { "vyn_vyncore", "Title and Vertical Text", "VY_LAYOUT_VERTICALTEXT" },
        { "vyn_vyncore", "Title, Clip Art and Vertical Text", "VY_LAYOUT_CLIPARTANDVERTICALTEXT" },
        { "vyn_vyncore", "Vertical Title and Text", "VY_LAYOUT_VERTICALTITLEANDTEXT" },
        { "vyn_vyncore", "Vertical Title and Text over Chart", "VY_LAYOUT_VERTICALTITLEANDTEXTOVERCHART" },
        { "vyn_vyncore", "Title and 2 Content", "VY_LAYOUT_TWOOBJECTS" },
        { "vyn_vyncore", "Title, Content and 2 Content", "VY_LAYOUT_OBJECTANDTWOOBJECTS" },
        { "vyn_vyncore", "Title, 2 Content and Content", "VY_LAYOUT_TWOOBJECTSANDOBJECT" },
    };
    static const QVector<QString> texts = translated(names);
    return texts.value(type);
}
