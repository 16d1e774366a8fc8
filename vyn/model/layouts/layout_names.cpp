/*
 * Turns the number of a layout type into its name by using it as the index into a table of 32
 * texts, so the order of the entries is the numbering and a new name can only go at the end.
 */
#include "vyn/model/layouts/layout_names.h"

#include "core/runtime/texts.h"

#include <QVector>

// Count is deduced from the array, so the table can grow without a number to adjust.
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
        "Unknown Layouts",
        "Title Slide",
        "Title and Text",
        "Title and 2-Column Text",
        "Title and Table",
        "Title, Text and Chart",
        "Title, Chart and Text",
        "Title and Diagram or Organization Chart",
        "Title and Chart",
        "Title, Text and Clip Art ",
        "Title, Clip Art and Text",
        "Title Only",
        "Blank",
        "Title, Text and Content",
        "Title, Content and Text",
        "Content",
        "Title and Content",
        "Title, Text and Media Clip",
        "Title, Media Clip and Text",
        "Title and Content over Text",
        "Title and Text over Content",
        "Title, Text and 2 Content",
        "Title, 2 Content and Text",
        "Title and 2 Content over Text",
        "Title and 4 Content",
        "Title and Vertical Text",
        "Title, Clip Art and Vertical Text",
        "Vertical Title and Text",
        "Vertical Title and Text over Chart",
        "Title and 2 Content",
        "Title, Content and 2 Content",
        "Title, 2 Content and Content",
    };
    // Translated once, at the first call; later calls read the same list.
    static const QVector<QString> texts = translated(names);
    // value() gives an empty string for an index outside the list: 12 is "Blank", while -1 and 32
    // yield nothing.
    return texts.value(type);
}
