/*
 * Carries the grid, the guides and the way a presentation was last looked at between the model and
 * the markup of a file. Guides can be read from a list of their own or from the view properties;
 * the latter give way to guides that are already there. On the way out the guides get their own
 * list, while the view properties are changed inside the markup that was kept, so that settings
 * unknown here survive.
 */
#include "modules/pptxrw/view_settings.h"

#include "core/base/units.h"
#include "core/markup/element.h"
#include "core/markup/xml_reader.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/io/content/shown_view.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/panes/pane_lookups.h"

#include <algorithm>
#include <cmath>

using namespace xml::literals;
using xml::Element;

namespace pptxrw {

constexpr double kGuideUnit = 2.5; // twips

static void addGuide(xml::Reader &reader, KPresentation *presentation, std::vector<KGuideLine> &guides)
{
    const QSizeF slide = getSlideSizeF(presentation);
    KGuideLine guide;
    // Anything but horz, a missing orient included, is a vertical guide. writeGuides relies on
    // this and writes orient for horizontal ones alone.
    guide.vertical = reader.string("orient"_x) != QLatin1String("horz");
    // Kept as a share of the slide's width or height. On a slide 14400 twips wide, a pos of 2880
    // is 7200 twips and so 0.5.
    guide.position = reader.number("pos"_x) * kGuideUnit / (guide.vertical ? slide.width() : slide.height());
    constexpr double Highest = 1e6; // so that new ones can follow
    // Compared as a double, so a huge number never reaches the cast to int. Ids out of range leave
    // the guide its default one.
    if (const double id = reader.number("id"_x); id >= 1 && id <= Highest)
        guide.id = int(id);
    for (xml::Children color(reader); color.next();) {
        for (xml::Children value(reader); value.next();) {
            const QColor read(QLatin1Char('#') + reader.string("val"_x));
            if (read.isValid())
                guide.color = read;
        }
    }
    constexpr size_t Most = 1000;
    if (guide.position >= 0 && guide.position <= 1 && guides.size() < Most)
        guides.push_back(guide);
}

void readGuides(xml::Reader &reader, KPresentation *presentation)
{
    std::vector<KGuideLine> guides;
    for (xml::Children guide(reader); guide.next();)
        addGuide(reader, presentation, guides);
    // Replaces the guides even when the list came out empty, unlike readViewProperties, which
    // leaves them alone then.
    KVynGuideLines::of(presentation)->SetGuides(std::move(guides));
}

static bool hasGuides(KPresentation *presentation)
{
    zbase::tv_stdptr<IUnknown> guides;
    presentation->getGuideLines(0, guides.put());
    return bool(guides);
}

bool hasOwnGuides(KPresentation *presentation)
{
    return hasGuides(presentation) && !KVynGuideLines::of(presentation)->areUsual();
}

void writeGuides(xml::Writer &out, KPresentation *presentation)
{
    const QSizeF slide = getSlideSizeF(presentation);
    out.start("p:ext").attribute("uri", kGuidesExtension);
    out.start("p15:sldGuideLst").attribute("xmlns:p15", "http://schemas.microsoft.com/office/powerpoint/2012/main");
    for (const KGuideLine &guide : KVynGuideLines::of(presentation)->guides()) {
        out.start("p15:guide").attribute("id", guide.id);
        if (!guide.vertical)
            out.attribute("orient", "horz");
        out.attribute("pos", int(std::lround(guide.at(slide) / kGuideUnit))).attribute("userDrawn", true);
        // The name of a colour is #rrggbb, and the markup takes the digits alone: #f26b43 becomes
        // F26B43.
        out.start("p15:clr").empty("a:srgbClr").attribute("val", guide.color.name().mid(1).toUpper());
        out.end();
        out.end();
    }
    out.end();
    out.end();
}

/// Per cent; 0: as large as the window lets slides be.
static int readZoom(xml::Reader &reader)
{
    constexpr double Most = 10000;
    const bool fits = reader.boolean("varScale"_x);
    int percent = 0;
    for (xml::Children scale(reader); scale.next();) {
        for (xml::Children axis(reader); axis.next();) {
            // One axis is enough for the zoom, and the result is cut to whole per cent: 2 over 3
            // gives 66. The divisor is at least 1, so a d of 0 does no harm. With varScale the 0
            // from above stays.
            if (reader.name() == "sx"_x && !fits)
                percent = int(qBound(0.0, reader.number("n"_x) * 100 / qMax(1.0, reader.number("d"_x)), Most));
        }
    }
    return percent;
}

void readViewProperties(const QByteArray &markup, KPresentation *presentation)
{
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return;
    presentation->setDataFlag(DKPresentationData::ShowsComments, reader.boolean("showComments"_x, true));
    ShownView last { ViewType::Normal };
    switch (reader.code("lastView"_x)) {
    case "sldSorterView"_x: last.type = ViewType::SlideSorter; break;
    case "notesView"_x: last.type = ViewType::NotesPage; break;
    }
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "gridSpacing"_x) {
            // Some writers tell it 1024 times too large.
            constexpr double Widest = 1828800;
            // 73736192 is above the widest grid, so it is divided and gives 72008; a plain 72008
            // stays as it is. What is then under one twip or still too wide leaves the grid
            // unchanged.
            const double wide = reader.number("cx"_x), spacing = wide > Widest ? wide / 1024 : wide;
            if (spacing >= EmuPerTwip && spacing <= Widest)
                presentation->setGridDistance(float(spacing / EmuPerTwip));
        } else if (reader.name() == "slideViewPr"_x) {
            const bool hadGuides = hasGuides(presentation);
            std::vector<KGuideLine> guides;
            for (xml::Children view(reader); view.next();) {
                if (reader.name() == "cSldViewPr"_x)
                    presentation->setDataFlag(DKPresentationData::SnapsToGrid, reader.boolean("snapToGrid"_x, true));
                for (xml::Children list(reader); list.next();) {
                    if (reader.name() == "cViewPr"_x)
                        last.zoom = readZoom(reader);
                    if (reader.name() != "guideLst"_x)
                        continue;
                    for (xml::Children guide(reader); guide.next();)
                        addGuide(reader, presentation, guides);
                }
            }
            if (!hadGuides && !guides.empty())
                KVynGuideLines::of(presentation)->SetGuides(std::move(guides));
        }
    }
    setLastView(presentation, last);
}

/// The part of that name, made at its place in the order that files need.
static Element &madePart(Element &view, const QByteArray &name)
{
    static const QByteArray order[] = { "p:normalViewPr", "p:slideViewPr", "p:outlineViewPr", "p:notesTextViewPr", "p:sorterViewPr", "p:notesViewPr", "p:gridSpacing" };
    if (Element *there = view.child(name))
        return *there;
    // Names that aren't in the order rank past its end, so a new part goes before them. With
    // p:slideViewPr and p:extLst there, p:gridSpacing lands between the two.
    const auto rank = [](const QByteArray &each) { return std::find(std::begin(order), std::end(order), each); };
    const auto next = std::find_if(view.children.begin(), view.children.end(), [&](const Element &child) { return rank(child.name) > rank(name); });
    return *view.children.insert(next, Element(name));
}

/// What is usual needs no attribute.
static void setSwitch(Element &element, const QByteArray &name, bool isOn)
{
    // On and not mentioned stays unmentioned; on but mentioned becomes 1; off is written as 0.
    if (!isOn || !element.attribute(name).isNull())
        element.set(name, QString::number(isOn));
}

static std::vector<Element> scaleOf(int percent)
{
    const std::vector<std::pair<QByteArray, QString>> share { { "n", QString::number(percent) }, { "d", QStringLiteral("100") } };
    return { Element("a:sx", share), Element("a:sy", share) };
}

static Element withSettingsOf(KPresentation *presentation, Element view)
{
    constexpr int Usual = 72008;
    float twips = 0;
    presentation->getGridDistance(&twips);
    const int spacing = int(std::lround(twips * EmuPerTwip));
    // The usual spacing is written only over one that is there already, so that an old value
    // doesn't outlive the change.
    if (spacing != Usual || view.child("p:gridSpacing"))
        madePart(view, "p:gridSpacing").attributes = { { "cx", QString::number(spacing) }, { "cy", QString::number(spacing) } };

    const ShownView shown = shownViewOf(presentation);
    const bool snaps = presentation->getDataFlag(DKPresentationData::SnapsToGrid);
    // A missing slide view is made only when it has something to tell. The scale of 100 is a
    // filler that a zoom above 0 replaces further down.
    if (!view.child("p:slideViewPr") && (!snaps || shown.zoom > 0)) {
        const Element zoom("p:cViewPr", {}, { Element("p:scale", {}, scaleOf(100)), Element("p:origin", { { "x", "0" }, { "y", "0" } }) });
        madePart(view, "p:slideViewPr").children = { Element("p:cSldViewPr", {}, { zoom }) };
    }
    Element *const slides = view.child("p:slideViewPr"), *const seen = slides ? slides->child("p:cSldViewPr") : nullptr;
    if (seen)
        setSwitch(*seen, "snapToGrid", snaps);
    // A negative zoom leaves the kept one alone. For 0, varScale is enough: the old p:scale may
    // stay, as readZoom then passes over it.
    if (Element *const zoom = seen && shown.zoom >= 0 ? seen->child("p:cViewPr") : nullptr) {
        zoom->set("varScale", shown.zoom ? QString() : QStringLiteral("1"));
        if (shown.zoom)
            zoom->ensureFirst("p:scale").children = scaleOf(shown.zoom);
    }

    const auto isOther = [](const QString &type) { return type == QLatin1String("sldSorterView") || type == QLatin1String("notesView"); };
    const QString type = shown.type == ViewType::SlideSorter ? "sldSorterView" : shown.type == ViewType::NotesPage ? "notesView" : "sldView";
    // With outlineView kept and the normal view shown, neither side is the sorter or the notes, so
    // outlineView stays. A kept notesView becomes sldView.
    if (shown.type >= 0 && (isOther(type) || isOther(view.attribute("lastView"))))
        view.set("lastView", type);
    setSwitch(view, "showComments", presentation->getDataFlag(DKPresentationData::ShowsComments));
    return view;
}

QByteArray updateViewProperties(zav::RawParts &raw, KPresentation *presentation)
{
    for (zav::RawParts::Part part : zav::RawParts(raw).parts()) {
        if (!part.name.endsWith(QLatin1String("/viewProps")) || part.isLink)
            continue;
        xml::Reader reader(part.bytes->read());
        const Element old = reader.readRoot() ? Element::parse(reader.withoutAlternatives()) : Element();
        const QByteArray now = old.isNull() ? QByteArray() : withSettingsOf(presentation, old).document();
        // Both sides go through document(), so differences in how the file was laid out don't
        // count as a change. Unreadable or unchanged markup leaves the kept part as it is.
        if (old.isNull() || now == old.document())
            return {};
        raw.remove(part.owner, part.name);
        part.bytes = zbase::byteSource(now, part.bytes->name());
        raw.append(part);
        // Empty, because the kept part now carries the change; markup is returned where there was
        // none to change.
        return {};
    }
    const Element fresh = withSettingsOf(presentation, Element("p:viewPr"));
    return fresh.attributes.empty() && fresh.children.empty() ? QByteArray() : fresh.document();
}

}
