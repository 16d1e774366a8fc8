#include "modules/pptxrw/view_settings.h"

#include "core/base/units.h"
#include "core/markup/xml_reader.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/io/content/shown_view.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QRegularExpression>

#include <cmath>

using namespace xml::literals;

namespace pptxrw {

constexpr double kGuideUnit = 2.5; // twips

static void addGuide(xml::Reader &reader, KPresentation *presentation, std::vector<KGuideLine> &guides)
{
    const QSizeF slide = getSlideSizeF(presentation);
    KGuideLine guide;
    guide.vertical = reader.string("orient"_x) != QLatin1String("horz");
    guide.position = reader.number("pos"_x) * kGuideUnit / (guide.vertical ? slide.width() : slide.height());
    constexpr double Highest = 1e6; // so that new ones can follow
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

static QByteArray withGrid(QByteArray markup, int spacing, bool isUsual)
{
    const QByteArray number = QByteArray::number(spacing);
    const QByteArray element = "<p:gridSpacing cx=\"" + number + "\" cy=\"" + number + "\"/>";
    const int end = markup.lastIndexOf("</p:viewPr>"), old = markup.lastIndexOf("<p:gridSpacing", end);
    if (const int stop = old < 0 ? -1 : markup.indexOf("/>", old); stop >= 0)
        return markup.replace(old, stop + 2 - old, element);
    if (end < 0 || isUsual)
        return markup;
    const bool isExtended = markup.left(end).trimmed().endsWith("</p:extLst>");
    return markup.insert(isExtended ? markup.lastIndexOf("<p:extLst", end) : end, element);
}

/// What is usual needs no attribute.
static QByteArray withSwitch(QByteArray markup, const QByteArray &tag, const QByteArray &name, bool isOn)
{
    const QByteArray value = isOn ? "1" : "0", attribute = ' ' + name + "=\"";
    const int start = markup.indexOf(tag), end = start < 0 ? -1 : markup.indexOf('>', start), old = markup.indexOf(attribute, start);
    if (end >= 0 && old >= 0 && old < end) {
        const int from = old + attribute.size();
        return markup.replace(from, markup.indexOf('"', from) - from, value);
    }
    return end < 0 || isOn ? markup : markup.insert(start + tag.size(), attribute + value + '"');
}

/// isNeeded: something else has to say how slides are seen.
static QByteArray withSnapping(QByteArray markup, bool snaps, bool isNeeded)
{
    if (markup.contains("<p:cSldViewPr"))
        return withSwitch(markup, "<p:cSldViewPr", "snapToGrid", snaps);
    const int root = markup.indexOf("<p:viewPr"), start = root < 0 ? -1 : markup.indexOf('>', root) + 1;
    if ((snaps && !isNeeded) || start <= 0 || markup[start - 2] == '/')
        return markup;
    const int panes = markup.indexOf("</p:normalViewPr>");
    const QByteArray element = "<p:slideViewPr><p:cSldViewPr snapToGrid=\"" + QByteArray::number(snaps) + "\"><p:cViewPr><p:scale>"
                               "<a:sx xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" n=\"100\" d=\"100\"/>"
                               "<a:sy xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" n=\"100\" d=\"100\"/>"
                               "</p:scale><p:origin x=\"0\" y=\"0\"/></p:cViewPr></p:cSldViewPr></p:slideViewPr>";
    return markup.insert(panes < 0 ? start : panes + int(qstrlen("</p:normalViewPr>")), element);
}

static QByteArray withZoom(QByteArray markup, int percent)
{
    const int slides = markup.indexOf("<p:slideViewPr"), end = slides < 0 ? -1 : markup.indexOf("</p:slideViewPr>", slides);
    const int view = end < 0 ? -1 : markup.indexOf("<p:cViewPr", slides);
    if (percent < 0 || view < 0 || view > end)
        return markup;
    QString part = QString::fromUtf8(markup.mid(view, end - view));
    const int tag = int(qstrlen("<p:cViewPr"));
    part.replace(QRegularExpression(QStringLiteral("^(<p:cViewPr[^>]*?) varScale=\"[^\"]*\"")), QStringLiteral("\\1"));
    if (percent == 0)
        part.insert(tag, QLatin1String(" varScale=\"1\""));
    else
        part.replace(QRegularExpression(QStringLiteral("(<a:s[xy][^>]*?) n=\"[0-9]+\" d=\"[0-9]+\"")), QStringLiteral("\\1 n=\"%1\" d=\"100\"").arg(percent));
    return markup.replace(view, end - view, part.toUtf8());
}

static QByteArray withView(QByteArray markup, int type)
{
    const QByteArray view = type == ViewType::SlideSorter ? "sldSorterView" : type == ViewType::NotesPage ? "notesView" : "";
    const QByteArray attribute = " lastView=\"";
    const int root = markup.indexOf("<p:viewPr"), end = root < 0 ? -1 : markup.indexOf('>', root), old = markup.indexOf(attribute, root);
    if (end < 0 || type < 0)
        return markup;
    if (old < 0 || old > end)
        return view.isEmpty() ? markup : markup.insert(root + int(qstrlen("<p:viewPr")), attribute + view + '"');
    const int from = old + attribute.size(), size = markup.indexOf('"', from) - from;
    const QByteArray before = markup.mid(from, size);
    const bool wasOther = before == "sldSorterView" || before == "notesView";
    return view.isEmpty() && !wasOther ? markup : markup.replace(from, size, view.isEmpty() ? QByteArray("sldView") : view);
}

QByteArray updateViewProperties(zav::RawParts &raw, KPresentation *presentation)
{
    constexpr int Usual = 72008;
    float twips = 0;
    presentation->getGridDistance(&twips);
    const int spacing = int(std::lround(twips * EmuPerTwip));
    const ShownView shown = shownViewOf(presentation);
    const bool isUsual = spacing == Usual, snaps = presentation->getDataFlag(DKPresentationData::SnapsToGrid);
    const bool showsComments = presentation->getDataFlag(DKPresentationData::ShowsComments);
    const auto updated = [&](const QByteArray &markup) {
        const QByteArray slides = withZoom(withSnapping(withGrid(markup, spacing, isUsual), snaps, shown.zoom > 0), shown.zoom);
        const QByteArray now = withView(withSwitch(slides, "<p:viewPr", "showComments", showsComments), shown.type);
        return xml::isReadable(now) ? now : markup;
    };
    for (zav::RawParts::Part part : zav::RawParts(raw).parts()) {
        if (!part.name.endsWith(QLatin1String("/viewProps")) || part.contentType.isEmpty())
            continue;
        raw.remove(part.owner, part.name);
        part.bytes = zbase::byteSource(updated(part.bytes->read()), part.bytes->name());
        raw.append(part);
        return {};
    }
    if (isUsual && snaps && showsComments && shown.type != ViewType::SlideSorter && shown.type != ViewType::NotesPage && shown.zoom <= 0)
        return {};
    const QByteArray fresh = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n"
                             "<p:viewPr xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"></p:viewPr>";
    return updated(fresh);
}

}
