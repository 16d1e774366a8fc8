#pragma once
// What is compared, and where each table of values stands.
#include "core/drawing/data_mgr.h"
#include "vyn/io/compare/rows.h"

struct IDesign;
struct IKTextStyles;
struct IHandoutMaster;
struct IKControlObject;
struct INotesMaster;
struct IPresentation;
struct ISlide;
struct ISlideBase;
namespace chart {
class KCTChartLayer;
}
namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class EffectList;
class Fill;
class Geometry2D;
class Outline;
class Scene3D;
class SchemeColorMapping;
class Shape3D;
class ShapeStyle;
class StyleMatrixReference;
class ThemeBaseStyles;
}
namespace objtable {
class TableGraphic;
}
namespace zav {
class KPropertyBag;
class RawParts;
}

using KCmpPres = KCmpBase<IPresentation>;
using KCmpSlide = KCmpBase<ISlide>; ///< page_rows.cpp
using KCmpDesign = KCmpBase<IDesign>; ///< page_rows.cpp

template <> CmpRows<IPresentation> cmpRows(); ///< presentation_rows.cpp, with its records
template <> CmpRows<ISlide> cmpRows();
template <> CmpRows<IDesign> cmpRows();
template <> CmpRows<IHandoutMaster> cmpRows();
template <> CmpRows<INotesMaster> cmpRows();
template <> CmpRows<IKControlObject> cmpRows(); ///< object_rows.cpp
using KCmpControlObj = KCmpBase<IKControlObject>;

/// Two values, whose report has a name of its own.
template <class T> struct KCmpValue {
    const T &first, &second;

    KCmpDiffNode compare() const;
};
// drawing_rows.cpp
/// Sounds and films. Their sums alone would say what a forger likes.
KCmpDiffNode compareData(const zbase::ByteSourcePtr &first, const zbase::ByteSourcePtr &second);
using KCmpColor = KCmpValue<drawing::Color>;
using KCmpFill = KCmpValue<drawing::Fill>;
using KCmpOutline = KCmpValue<drawing::Outline>;
using KCmpEffectList = KCmpValue<drawing::EffectList>;
using KCmpGeometry = KCmpValue<drawing::Geometry2D>;
using KCmpScene3D = KCmpValue<drawing::Scene3D>;
using KCmpShape3D = KCmpValue<drawing::Shape3D>;
using KCmpStyleReference = KCmpValue<drawing::StyleMatrixReference>;
using KCmpShapeStyle = KCmpValue<drawing::ShapeStyle>;
template <> KCmpDiffNode KCmpColor::compare() const;
template <> KCmpDiffNode KCmpFill::compare() const;
template <> KCmpDiffNode KCmpOutline::compare() const;
template <> KCmpDiffNode KCmpEffectList::compare() const;
template <> KCmpDiffNode KCmpGeometry::compare() const;
template <> KCmpDiffNode KCmpScene3D::compare() const;
template <> KCmpDiffNode KCmpShape3D::compare() const;
template <> KCmpDiffNode KCmpStyleReference::compare() const;
template <> KCmpDiffNode KCmpShapeStyle::compare() const;

// theme_rows.cpp
KCmpDiffNode compareTheme(const drawing::ThemeBaseStyles &first, const drawing::ThemeBaseStyles &second, const QString &name);
KCmpDiffNode compareColorMapping(const drawing::SchemeColorMapping &first, const drawing::SchemeColorMapping &second, const QString &name);

/// Named after the kind that both shapes have. shape_rows.cpp
struct KCmpShape {
    drawing::AbstractShape *first, *second;

    KCmpDiffNode compare() const;
};
// text_rows.cpp
/// Fonts are numbers of their document; while this lives, they are compared by name.
class FontNamesScope {
public:
    FontNamesScope(IPresentation *first, IPresentation *second);
    ~FontNamesScope();
    FontNamesScope(const FontNamesScope &) = delete;
    FontNamesScope &operator=(const FontNamesScope &) = delete;
};
KCmpDiffNode compareFontIds(int first, int second, const QString &name);
struct KCmpTextPropsPair {
    enum Kind { Paragraph, Character };
    const zav::KPropertyBag *first, *second;
    Kind kind;
};
KCmpDiffNode compareTextProps(const KCmpTextPropsPair &properties);
/// The formats of nine levels for a kind of text (TextStyleType).
struct KCmpTextStyle {
    IKTextStyles *first, *second;
    int type;

    KCmpDiffNode compare() const;
};
KCmpDiffNode compareTextBox(drawing::AbstractTextFrame &first, drawing::AbstractTextFrame &second);
/// The same without the arrangement of the text.
KCmpDiffNode compareText(drawing::AbstractTextFrame &first, drawing::AbstractTextFrame &second);

/// table_rows.cpp
struct KCmpTableGraphic {
    objtable::TableGraphic *first, *second;

    KCmpDiffNode compare() const;
};

/// chart_rows.cpp
struct KCmpChart {
    chart::KCTChartLayer *first, *second;

    KCmpDiffNode compare() const;
};

// object_rows.cpp
/// Files of other programs behind their pictures.
KCmpDiffNode compareOleObject(drawing::AbstractShape &first, drawing::AbstractShape &second);
KCmpDiffNode compareMacros(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row);

// Both may be null. link_rows.cpp
KCmpDiffNode compareActions(IUnknown *first, IUnknown *second, const QString &name);
KCmpDiffNode compareTags(const IKTags *first, const IKTags *second, const QString &name);
/// Tags of whatever has some.
template <class T> KCmpDiffNode asTags(T &first, T &second, const CmpRow<T> &row)
{
    zbase::tv_stdptr<IKTags> one, other;
    first.getTags(one.put(), false);
    second.getTags(other.put(), false);
    return compareTags(one.get(), other.get(), QLatin1String(row.name));
}

/// What files hold beside all that is compared by value: which kinds of it there are, and how many. object_rows.cpp
KCmpDiffNode compareKept(const zav::RawParts &first, const zav::RawParts &second, const QString &name);

// Rows of slides. animation_rows.cpp
KCmpDiffNode compareBuildParagraphs(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row);
KCmpDiffNode compareTransition(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row);
KCmpDiffNode compareTimeLine(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row);

/// The report as text; empty when nothing differs.
QString differences(IPresentation *first, IPresentation *second);
