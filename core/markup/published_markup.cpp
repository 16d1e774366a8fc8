/*
 * Sorts markup by two tables of published element names and drops what they don't list. On first
 * use each table becomes a hash from namespace and element name to the names that may stand
 * inside. namesWithin looks up an element met by a reader in the usual table; publishedMarkup
 * takes such a set, parses the markup into a tree and lets leaveOut prune it. Extensions are
 * judged apart from their surroundings, each by its first element in the newer table. Pointers to
 * name sets point into static data, so they stay valid and need no owner.
 */
#include "core/markup/published_markup.h"

#include "core/markup/element.h"

#include <QHash>

#include <algorithm>
#include <vector>

namespace dml {

using xml::Element;

namespace {

// For the usual elements these two serve just as keys, since namesWithin picks them by the
// reader's namespace value. The strings in newerElements, in contrast, are compared with what the
// document itself declares.
constexpr char kPages[] = "http://schemas.openxmlformats.org/presentationml/2006/main", kDrawings[] = "http://schemas.openxmlformats.org/drawingml/2006/main";

/// Elements of one namespace that stand by themselves, some in one place only, and what may stand in them.
struct Published {
    // elements is split at each single space, so it must hold no double, leading or trailing ones.
    // An entry with slashes, such as "grpSp/contentPart", is found only when the caller of
    // namesWithin names that place.
    const char *space, *elements;
    QByteArray within;
};

// The spaces at both ends matter: rows append further names directly, and without the last space
// "invGamma" and "tnLst" would run together into one unknown name.
const QByteArray kColors = " srgbClr schemeClr sysClr prstClr scrgbClr hslClr tint shade comp inv gray alpha alphaOff alphaMod hue hueOff hueMod sat satOff satMod lum lumOff lumMod"
                           " red redOff redMod green greenOff greenMod blue blueOff blueMod gamma invGamma ";
// Each list contains the one before it, so effects bring fills and colours along. They must stay
// in this order, because each is initialised from the previous.
const QByteArray kFills = kColors + "noFill solidFill gradFill gsLst gs lin path fillToRect tileRect pattFill fgClr bgClr grpFill ";
const QByteArray kEffects = kFills + "cont effect blend fill fillOverlay blur glow innerShdw outerShdw prstShdw reflection softEdge effectLst effectDag relOff alphaBiLevel alphaCeiling"
                                     " alphaFloor alphaInv alphaModFix alphaOutset alphaRepl biLevel clrChange clrFrom clrTo clrRepl duotone grayscl ";

/// Of the format itself.
const std::vector<Published> &usualElements()
{
    // An empty last field still lets the row's own elements stand in one another, as vocabularyOf
    // adds them. The names ext and extLst need no entry, for leaveOut treats them by itself.
    static const std::vector<Published> all {
        { kPages, "custData tags smartTags photoAlbum", {} },
        { kPages, "htmlPubPr webPr", "sldAll sldRg custShow" },
        { kPages, "embeddedFontLst", "embeddedFont font regular bold italic boldItalic" },
        { kPages, "nvPr/ph/ph", {} },
        { kPages, "grpSp/contentPart", "nvContentPartPr cNvPr cNvContentPartPr cpLocks nvPr xfrm off ext" },
        { kPages, "transition",
            "blinds checker circle comb cover cut diamond dissolve fade newsflash plus pull push random randomBar split strips wedge wheel wipe zoom sndAc stSnd snd endSnd"
            " vortex switch flip ripple honeycomb prism doors window ferris gallery conveyor pan glitter warp flythrough flash shred reveal wheelReverse prstTrans morph" },
        { kPages, "timing",
            kColors + "tnLst tn par seq excl cTn stCondLst endCondLst endSync prevCondLst nextCondLst cond rtn iterate tmAbs tmPct childTnLst subTnLst anim animClr animEffect animMotion"
                      " animRot animScale audio video cmd set cBhvr cMediaNode attrNameLst attrName tgtEl sldTgt sndTgt spTgt inkTgt bmkTgt bg subSp oleChartEl txEl charRg pRg graphicEl dgm chart"
                      " by from to rCtr rgb hsl tavLst tav val boolVal intVal fltVal strVal clrVal progress bldLst bldP bldDgm bldOleChart bldGraphic bldAsOne bldSub bldChart tmplLst tmpl" },
        { kDrawings, "audioCd wavAudioFile audioFile videoFile quickTimeFile snd", "st end" },
        { kDrawings, "cell3D headers", "bevel lightRig rot header" },
        { kDrawings, "effectDag", kEffects + "xfrm" },
        { kDrawings, "extraClrSchemeLst custClrLst",
            kColors + "extraClrScheme clrScheme clrMap custClr dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink" },
    };
    return all;
}

/// What newer programs add, in extensions. Those that a reader here knows needn't stand among them.
const std::vector<Published> &newerElements()
{
    static constexpr char pages2010[] = "http://schemas.microsoft.com/office/powerpoint/2010/main", pages2012[] = "http://schemas.microsoft.com/office/powerpoint/2012/main",
                          drawings2010[] = "http://schemas.microsoft.com/office/drawing/2010/main";
    // An extension whose first element has no row here is removed whole. One namespace may have
    // several rows, as long as no element is repeated among them: the later row would replace the
    // set of the earlier.
    static const std::vector<Published> all {
        { pages2010, "creationId modId isNarration showMediaCtrls browseMode defaultImageDpi discardImageEditData", {} },
        { pages2010, "media", "trim fade bmkLst bmk" },
        { pages2010, "laserClr", kColors },
        { pages2010, "laserTraceLst showEvtLst", "tracePtLst tracePt triggerEvt playEvt stopEvt pauseEvt seekEvt resumeEvt nullEvt" },
        { pages2012, "chartTrackingRefBased presenceInfo", {} },
        { pages2012, "threadingInfo", "parentCm" },
        { pages2012, "sldGuideLst notesGuideLst", kColors + "guide clr" },
        { "http://schemas.microsoft.com/office/powerpoint/2015/main", "designElem", {} },
        { "http://schemas.microsoft.com/office/powerpoint/2017/3/main", "tracksInfo", "trackLst track" },
        { "http://schemas.microsoft.com/office/powerpoint/2017/10/main", "readonlyRecommended", {} },
        { "http://schemas.microsoft.com/office/powerpoint/2018/8/main", "commentRel", {} },
        { "http://schemas.microsoft.com/office/powerpoint/2020/02/main", "designTagLst", "designTag" },
        { "http://schemas.microsoft.com/office/powerpoint/2022/03/main", "reactions", "rxn instance" },
        { "http://schemas.microsoft.com/office/powerpoint/2022/08/main", "taskDetails",
            "history event atrbtn anchr comment add asgn unasgn unasgnAll title date pcntCmplt pri undo" },
        { "http://schemas.microsoft.com/office/powerpoint/2023/02/main", "phTypeExt", {} },
        { drawings2010, "useLocalDpi isCanvas compatExt shadowObscured cameraTool", {} },
        { drawings2010, "hiddenFill hiddenLine hiddenEffects hiddenScene3d hiddenSp3d",
            kEffects + "prstDash custDash ds round bevel miter headEnd tailEnd camera lightRig rot backdrop anchor norm up bevelT bevelB extrusionClr contourClr" },
        { drawings2010, "imgProps",
            "imgLayer imgEffect artisticBlur artisticCement artisticChalkSketch artisticCrisscrossEtching artisticCutout artisticFilmGrain artisticGlass artisticGlowDiffused"
            " artisticGlowEdges artisticLightScreen artisticLineDrawing artisticMarker artisticMosiaicBubbles artisticPaintBrush artisticPaintStrokes artisticPastelsSmooth"
            " artisticPencilGrayscale artisticPencilSketch artisticPhotocopy artisticPlasticWrap artisticTexturizer artisticWatercolorSponge backgroundRemoval foregroundMark"
            " backgroundMark brightnessContrast colorTemperature saturation sharpenSoften" },
        { "http://schemas.microsoft.com/office/drawing/2012/main", "backgroundPr nonVisualGroupProps objectPr signatureLine", {} },
        { "http://schemas.microsoft.com/office/drawing/2014/main", "creationId rowId colId predDERef", {} },
        { "http://schemas.microsoft.com/office/drawing/2014/main", "cxnDERefs", "cxnDERef" },
        { "http://schemas.microsoft.com/office/drawing/2016/11/main", "picAttrSrcUrl", {} },
        { "http://schemas.microsoft.com/office/drawing/2017/decorative", "decorative", {} },
        { "http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor", "hlinkClr", {} },
        { "http://schemas.microsoft.com/office/drawing/2018/sketchyshapes", "lineSketchStyleProps",
            "custGeom prstGeom avLst gdLst gd ahLst ahXY ahPolar cxnLst cxn pos rect pathLst path moveTo lnTo cubicBezTo quadBezTo arcTo close pt type lineSketchNone lineSketchScribble"
            " lineSketchCurved lineSketchFreehand seed" },
        { "http://schemas.microsoft.com/office/drawing/2020/classificationShape", "classification", {} },
        { "http://schemas.microsoft.com/office/drawing/2021/livefeed", "liveFeedProps", "backgroundProps backgroundNormal backgroundBlur backgroundCustom" },
        { "http://schemas.microsoft.com/office/drawing/2021/oembed", "oembedShared", {} },
        { "http://schemas.microsoft.com/office/mac/drawingml/2011/main", "wrappingTextBoxFlag placeholderFlag", {} },
        { "http://schemas.microsoft.com/office/thememl/2012/main", "themeFamily", {} },
        { "http://schemas.microsoft.com/office/drawing/2018/animation/model3d", "embedAnim posterFrame", "animPr" },
        { "http://customooxmlschemas.google.com/", "slidesCustomData", {} },
        // Our own, which other readers here find among what was kept.
        { "urn:vyn:animation", "root resting", {} },
        { "urn:vyn:file-name", "name", {} },
        { "urn:vyn:medium", "file", {} },
        { "urn:vyn:old-diagram", "diagram", {} },
        { "urn:vyn:picture-room", "room", {} },
    };
    return all;
}

/// By namespace and name.
using Vocabulary = QHash<QByteArray, Names>;

Vocabulary vocabularyOf(const std::vector<Published> &published)
{
    Vocabulary vocabulary;
    for (const Published &each : published) {
        const QList<QByteArray> elements = QByteArray(each.elements).split(' '), inside = each.within.simplified().split(' ');
        // The row's own elements belong to the set because it is applied to the children of ext,
        // the first of which is such an element. The row "media" with "trim fade bmkLst bmk" thus
        // yields eight names: three wrappers for alternatives, media itself and the four inside.
        const Names names = Names { "AlternateContent", "Choice", "Fallback" } + Names(elements.begin(), elements.end()) + Names(inside.begin(), inside.end());
        for (const QByteArray &element : elements)
            vocabulary.insert(QByteArray(each.space) + ' ' + element, names);
    }
    return vocabulary;
}

// The result points into the hash, so the vocabulary must outlive it and stay unchanged; both
// callers pass constant statics.
const Names *find(const Vocabulary &vocabulary, const QByteArray &space, const QByteArray &name)
{
    const auto found = vocabulary.constFind(space + ' ' + name);
    return found == vocabulary.constEnd() ? nullptr : &*found;
}

// Without a colon indexOf gives -1, so mid starts at 0 and the whole name is returned; "p14:media"
// becomes "media".
QByteArray localName(const Element &element) { return element.name.mid(element.name.indexOf(':') + 1); }

/// What may stand in an extension, by its first element. Null when nobody published that one.
const Names *namesInExtension(const Element &extension)
{
    static const Vocabulary newer = vocabularyOf(newerElements());
    static const Names none;
    // An extension without children gets an empty set, not null, since null would make leaveOut
    // remove it.
    if (extension.children.empty())
        return &none;
    const Element &first = extension.children.front();
    // For "p14:media" the prefix is "p14" and the namespace is read from xmlns:p14 on that same
    // element. The prefix itself decides nothing, so documents may choose another one.
    const QByteArray prefix = first.name.left(std::max(0, first.name.indexOf(':')));
    return find(newer, first.attribute("xmlns:" + prefix).toUtf8(), localName(first));
}

/// names: null for a thing that stands for itself. False when all may stay.
bool leaveOut(Element &element, const Names *names)
{
    // In a list just ext and extLst may stay, whatever names holds. Elsewhere the same set applies
    // at every depth, so nesting isn't checked: a listed name may stand anywhere below.
    const bool isList = localName(element) == "extLst";
    const size_t count = element.children.size();
    bool isChanged = false;
    // A child that stays is pruned in turn before the answer is given. leaveOut stands first in
    // its condition so that it still runs when an earlier child has already set isChanged. Of two
    // extensions, one with media holding trim and an unlisted element, one unknown, the first
    // stays without the unlisted element and the second goes.
    const auto isStrange = [&](Element &child) {
        const QByteArray name = localName(child);
        const Names *const inside = isList && name == "ext" ? namesInExtension(child) : names;
        const bool mayStay = name == "extLst" || (isList ? name == "ext" && inside : !names || names->contains(name));
        isChanged = (mayStay && leaveOut(child, inside)) || isChanged;
        return !mayStay;
    };
    element.children.erase(std::remove_if(element.children.begin(), element.children.end(), isStrange), element.children.end());
    // Removed children show in the count, changes further down in isChanged; either means that the
    // original text no longer fits the tree.
    return isChanged || element.children.size() < count;
}

}

// Searches the raw text for the ends of two namespaces that also have rows in newerElements; a
// change there must be repeated here.
bool coversContent(const QByteArray &extensions)
{
    return extensions.contains("/drawing/2021/livefeed") || extensions.contains("/drawing/2021/oembed");
}

// Null means that the element isn't published at this place. publishedMarkup reads null
// differently, as leave to keep all children outside extension lists, so callers must tell the two
// apart.
const Names *namesWithin(const xml::Reader &element, const char *place)
{
    static const Vocabulary usual = vocabularyOf(usualElements());
    static const Names none;
    const QByteArray name(element.localName().data(), int(element.localName().size()));
    // The empty set merely says that these may be kept; leaveOut ignores it for them and judges
    // each extension by its content.
    if (name == "ext" || name == "extLst")
        return &none;
    const char *const space = element.ns() == xml::Ns::Presentation ? kPages : element.ns() == xml::Ns::Drawing ? kDrawings : "";
    const Names *const anywhere = find(usual, space, name);
    // The place counts only when the bare name isn't found: contentPart is accepted with the place
    // "grpSp", and ph with "nvPr/ph".
    return anywhere ? anywhere : find(usual, space, QByteArray(place) + '/' + name);
}

// The outermost element isn't checked against names unless it is an ext; for others the caller has
// to do that, and only the content is pruned.
QByteArray publishedMarkup(const QByteArray &element, const Names *names)
{
    // The list around it gives a lone ext a parent from which it can be removed like any other.
    Element all("extLst", {}, { Element::parse(element) });
    if (all.children.front().isNull())
        return {};
    const bool isExtension = localName(all.children.front()) == "ext";
    // When nothing was left out, the given bytes go back as they were instead of being written
    // anew from the tree.
    if (!leaveOut(isExtension ? all : all.children.front(), names))
        return element;
    // No child is left when the lone extension was itself unknown; the result is then empty, as it
    // is for markup that gives no element.
    return all.children.empty() ? QByteArray() : all.children.front().fragment();
}

}
