#pragma once
// Words of the presentation markup, at the number of their enumerator.
#include <QString>

#include <iterator>
#include <utility>

namespace pptxrw {

constexpr const char *kPlaceholderTypes[] = { "title", "body", "ctrTitle", "subTitle", "dt", "sldNum", "ftr", "hdr",
    "obj", "chart", "tbl", "clipArt", "dgm", "media", "sldImg", "pic" };
constexpr const char *kPlaceholderSizes[] = { "full", "half", "quarter" };

/// Layout types count from 1.
constexpr const char *kLayoutTypes[] = { "", "title", "tx", "twoColTx", "tbl", "txAndChart", "chartAndTx", "dgm",
    "chart", "txAndClipArt", "clipArtAndTx", "titleOnly", "blank", "txAndObj", "objAndTx", "objOnly", "obj",
    "txAndMedia", "mediaAndTx", "objOverTx", "txOverObj", "txAndTwoObj", "twoObjAndTx", "twoObjOverTx", "fourObj",
    "vertTx", "clipArtAndVertTx", "vertTitleAndTx", "vertTitleAndTxOverChart", "twoObj", "objAndTwoObj", "twoObjAndObj",
    "cust", "secHead", "twoTxTwoObj", "objTx", "picTx" };
constexpr int kCustomLayout = 32;

/// What slides are made for, by the kind of their size.
constexpr const char *kSlideSizes[] = { "", "screen4x3", "letter", "A4", "35mm", "overhead", "banner", "custom", "ledger", "A3",
    "B4ISO", "B5ISO", "B4JIS", "B5JIS", "hagakiCard", "", "", "screen16x9", "screen16x10" };

/// Tells in a package of copied pages which presentation they are from.
constexpr char kSourceExtension[] = "{5B2A7C1E-0D3F-4C60-9E55-1D2E5C0F7A31}";
constexpr char kMainPart[] = "ppt/presentation.xml";
/// The slide that copied shapes are written on.
constexpr char kShapesPart[] = "ppt/slides/slide1.xml";

/// The published way to say that a link has the colour of its text, and what that leaves out of a link's own look.
constexpr char kLinkColorExtension[] = "{A12FA001-AC4F-418D-AE19-62706E023703}";
constexpr char kLinkColorSpace[] = "http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor";
constexpr char kLinkLookExtension[] = "{3F0C5A86-2D14-4B7E-A9C1-6E8D70B25F19}";
constexpr const char *kLinkUnderlines[] = { "", "true", "false" };

/// How equations end their lines. The formats for texts tell it in the same words, this one has no place of its own for it.
constexpr char kMathExtension[] = "{0C6E4D52-7B1F-4E0B-8E9A-3D1B6F2A9C47}";
constexpr const char *kOperatorBreaks[] = { "before", "after", "repeat" };

/// What goes on paper, by the print options' output type. Kinds that files can't tell take the nearest word.
constexpr const char *kPrintedSheets[] = { "", "slides", "handouts2", "handouts3", "handouts6", "notes", "outline",
    "outline", "handouts4", "handouts9", "handouts1", "handouts3" };
/// By its colour type.
constexpr const char *kPrintedColors[] = { "", "clr", "gray", "bw" };

/// By ShowAction.
constexpr const char *kJumps[] = { "noaction", "nextslide", "previousslide", "firstslide", "lastslide",
    "lastslideviewed", "endshow" };

/// Slides in markup that no file holds.
inline QString partInMemory(int number)
{
    return QStringLiteral("ppt/slides/slide%1.xml").arg(number);
}
inline int numberInMemory(const QString &part)
{
    return part.section(QLatin1String("slide"), -1).section(QLatin1Char('.'), 0, 0).toInt();
}

/// How files number the ways to hash a password.
constexpr std::pair<int, const char *> kHashAlgorithms[] = { { 1, "MD2" }, { 2, "MD4" }, { 3, "MD5" }, { 4, "SHA-1" },
    { 12, "SHA-256" }, { 13, "SHA-384" }, { 14, "SHA-512" } };

template <class Reader, size_t N>
int wordIndex(const Reader &xml, unsigned long attribute, const char *const (&words)[N], int missing)
{
    const auto value = xml.raw(attribute);
    for (size_t i = 0; i < N && !value.empty(); ++i) {
        if (value == words[i])
            return int(i);
    }
    return missing;
}

}
