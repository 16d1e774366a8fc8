/*
 * Holds the tables by which slides, their comments and shapes are compared. A slide's table leads
 * to its id, to the shape tree and, through asPart, to the comments, whose own table pairs them by
 * position with asList. Shapes are paired by position too and each pair is handed to KCmpShape.
 * The tables are reached through the specialisations of cmpRows, which KCmpBase calls for its
 * type.
 */
#include "vyn/io/compare/comparers.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

using drawing::AbstractShape;

// --------------------------------------------------------------------------------------------------------------- shapes

static unsigned idOf(AbstractShape &shape) { return shape.id(); }
static int rotationOf(AbstractShape &shape) { return shape.rotation().value(); }
// Gives one side of the shape's frame in twips: an x of 12700 becomes 12700 / 635 = 20.
template <int Which> static double placeOf(AbstractShape &shape)
{
    constexpr double EmuPerTwip = 635;
    const QRectF place(shape.offset(), shape.extents());
    return (Which == 0 ? place.x() : Which == 1 ? place.y() : Which == 2 ? place.width() : place.height()) / EmuPerTwip;
}

static constexpr CmpRow<AbstractShape> kNonVisual[] = {
    { "descr", asText<&AbstractShape::description> },
    { "name", asText<&AbstractShape::nameValue> },
    { "title", asText<&AbstractShape::title> },
    { "isHidden", asBool<&AbstractShape::isHidden> },
    { "id", asUInt<&idOf> },
};
static constexpr CmpRow<AbstractShape> kAttribute[] = {
    { "Rotation", asInt<&rotationOf> },
    { "HorizontalFlip", asBool<&AbstractShape::horizontalFlipped> },
    { "VerticalFlip", asBool<&AbstractShape::verticalFlipped> },
};
static constexpr CmpRow<AbstractShape> kOffset[] = { { "X", asReal<&placeOf<0>> }, { "Y", asReal<&placeOf<1>> } };
static constexpr CmpRow<AbstractShape> kExtents[] = { { "Width", asReal<&placeOf<2>> }, { "Height", asReal<&placeOf<3>> } };
static constexpr CmpRow<AbstractShape> kTransform[] = {
    { "Attribute", asGroup<kAttribute> }, { "Offset", asGroup<kOffset> }, { "Extents", asGroup<kExtents> } };
static constexpr CmpRow<AbstractShape> kNonVisualGroup[] = { { "cNvPr", asGroup<kNonVisual> } };
static constexpr CmpRow<AbstractShape> kProperties[] = { { "Transform2D", asGroup<kTransform> } };

/// Null without a text; asking doesn't make one.
static QString wordsOf(AbstractShape &shape)
{
    drawing::AbstractTextFrame *frame = shape.textFrame();
    AbstractTextStream *stream = frame ? frame->textstream() : nullptr;
    // Frame and stream may each be missing; both cases give a null text. The whole text is one
    // value, so any change reports it in full.
    return stream ? toQString(stream->GetTextContent(0)) : QString();
}
static constexpr CmpRow<AbstractShape> kText[] = { { "text", asText<&wordsOf> } };
static constexpr CmpRow<AbstractShape> kTextBox[] = { { "P", asGroup<kText> } };

template <> CmpRows<AbstractShape> cmpRows()
{
    // CmpRows keeps only pointers to the first row and past the last, so the array has to be
    // static to outlive this call.
    static constexpr CmpRow<AbstractShape> rows[] = {
        { "nvSpPr", asGroup<kNonVisualGroup> },
        { "ShapeProp", asGroup<kProperties> },
        { "textBox", asGroup<kTextBox> },
    };
    return rows;
}

// --------------------------------------------------------------------------------------------------------------- slides

template <> CmpRows<IComment> cmpRows()
{
    // This table has to stand above that of IComments: asList there uses cmpRows of IComment, and
    // a specialisation must be declared before its first use.
    static constexpr CmpRow<IComment> rows[] = {
        { "authorID", asUInt<&IComment::GetAuthorId> },
        { "index", asInt<&IComment::GetIndex> },
        { "colorIndex", asUInt<&IComment::GetAuthorColorIndex> },
        { "text", asText<&IComment::GetText> },
        { "authorName", asText<&IComment::GetAuthorName> },
        { "authorInitial", asText<&IComment::GetAuthorInitials> },
    };
    return rows;
}

template <> CmpRows<IComments> cmpRows()
{
    // The row has no third string, so 2 against 3 comments are reported as "itemCount" alone and
    // no comment is compared.
    static constexpr CmpRow<IComments> rows[] = { { "comment", asList<&IComments::Count, &IComments::Item> } };
    return rows;
}

static KCmpDiffNode compareShapes(ISlide &first, ISlide &second, const CmpRow<ISlide> &row)
{
    VynShapeTree *one = first.getShapeTree(), *other = second.getShapeTree();
    // Both slides must have a shape tree. With 5 against 6 shapes the answer is a "shapeCount"
    // node in place of "spTree", as pairs by position would mean little.
    if (one->childCount() != other->childCount())
        return compareInt(one->childCount(), other->childCount(), QStringLiteral("shapeCount"));
    KCmpDiffNode shapes(QLatin1String(row.name));
    for (int i = 0; i < one->childCount(); ++i) {
        AbstractShape *shape = one->childAt(i), *counterpart = other->childAt(i);
        if (shape && counterpart)
            shapes.addIfDiffers(KCmpShape { shape, counterpart }.compare(QStringLiteral("Shape")));
    }
    return shapes;
}

// Adds the level "cSld", so shapes are found under cSld, spTree.
static constexpr CmpRow<ISlide> kContent[] = { { "spTree", compareShapes } };

template <> CmpRows<ISlide> cmpRows()
{
    // Slides with different ids differ even if their content is equal. Comments on one side only
    // are reported as "hascomments", put together from "has" and the row's name.
    static constexpr CmpRow<ISlide> rows[] = {
        { "ID", asInt<&ISlide::getSlideId> },
        { "cSld", asGroup<kContent> },
        { "comments", asPart<&ISlide::getComments> },
    };
    return rows;
}
