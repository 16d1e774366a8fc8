/*
 * Keeps a chart as the raw parts of its file and works out all else from them on demand. refresh
 * compares the byte sources of the chart and its theme with those last seen, and drops the tree,
 * the source and the scene when they differ. Changes of the markup run through edit, which works
 * on a clone of the tidied tree from shown and writes it back by setMarkup and setParts. Cells go
 * through changeCells or setWorkbook. readChart and writeChart join the layer to the reading and
 * writing of shapes.
 */
#include "core/chart/chart_layer.h"

#include "core/base/budget.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/chart_theme.h"
#include "core/chart/extensions.h"
#include "core/chart/label_colors.h"
#include "core/chart/late_cells.h"
#include "core/chart/palette.h"
#include "core/chart/parts_listener.h"
#include "core/chart/markup_node.h"
#include "core/chart/registration.h"
#include "core/chart/user_shapes.h"
#include "core/chart/written_texts.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/markup/dml.h"
#include "core/runtime/log.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"

#include <QBuffer>
#include <QSet>

#include <algorithm>
#include <cstdlib>
#include <set>

using drawing::AbstractTextFrame;
using zav::RawParts;

namespace chart {

using namespace xml::literals;

namespace {

// Owners of parts are paths of relationship ids joined by '#'. "chart" is the element in the
// slide, "chart#rId1" the chart's own part, and "chart#rId1#rId2" something that this part refers
// to.
const QString kPlace = QStringLiteral("chart"), kRelations = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/"),
              kBookType = QStringLiteral("application/vnd.openxmlformats-officedocument.spreadsheetml.sheet");

// The parts as the atom data under which changes are logged. While one of its parts still waits to
// be worked out, it answers unequal, even to data with the same content.
class ChartData final : public ZavAtomData {
public:
    bool isEqual(const ZavAtomData *other) const override
    {
        // What nobody has looked at yet isn't worked out to be compared.
        const auto isWaiting = [](const RawParts::Part &part) { return LateCells::areWaiting(part.bytes); };
        const std::vector<RawParts::Part> &parts = rawParts().parts();
        return other && std::none_of(parts.begin(), parts.end(), isWaiting) && rawParts() == other->rawParts();
    }
    ZavAtomData *clone() const override { return new ChartData(*this); }
};

/// The parts as a small package, for looks that use pictures.
std::unique_ptr<opc::Package> packageOf(const RawParts &parts, QString *chartPart)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    xml::Writer out;
    dml::WriteContext c { out, &writer, QStringLiteral("ppt/slides/slide1.xml") };
    c.raw = &parts;
    out.start("x");
    // Writing the kept markup hands the parts to the package writer and notes the relationships.
    // The target of the last one is the chart's path in the new package.
    dml::writeKept(c, "chart");
    for (const opc::Relationship &way : c.relationships)
        *chartPart = way.target;
    return writer.finish() ? opc::Package::fromBytes(bytes) : nullptr;
}

/// Null when the chart brought none along.
const RawParts::Part *ownTheme(const RawParts &parts)
{
    const auto theme = std::find_if(parts.parts().begin(), parts.parts().end(), [](const RawParts::Part &part) {
        // Two '#' mean that the chart's part itself refers to the theme, as in "chart#rId1#rId3".
        // Those deeper down belong to something else.
        return part.name.endsWith(QLatin1String("/themeOverride")) && part.owner.count(QLatin1Char('#')) == 2;
    });
    return theme == parts.parts().end() ? nullptr : &*theme;
}

std::unique_ptr<drawing::ThemeBaseStyles> readStyles(const zbase::ByteSourcePtr &theme)
{
    const QByteArray markup = theme ? theme->read() : QByteArray();
    xml::Reader xml(markup);
    dml::ReadContext c { xml };
    // Null without a theme and for markup whose root can't be read, so that refresh treats both as
    // a chart without styles.
    return theme && xml.readRoot() ? dml::readThemeSchemes(c) : nullptr;
}

}

// Rises in the constructor and falls in the destructor, and so tells how many charts are alive.
std::atomic<int> KCTChartLayer::s_class_type_counter { 0 };

KCTChartLayer::KCTChartLayer()
    : DefaultLayer(static_cast<AbstractModel *>(this))
    , m_data(new ChartData)
{
    ++s_class_type_counter;
}

KCTChartLayer::~KCTChartLayer()
{
    --s_class_type_counter;
}

int KCTChartLayer::getModelType() const
{
    return ModelType::ChildCanvas;
}

int KCTChartLayer::getLayerType() const
{
    return LayerType::Chart;
}

AbstractModel *KCTChartLayer::cloneContent(drawing::AbstractShape *)
{
    auto *copy = new KCTChartLayer;
    copy->m_data = m_data;
    // Without this, ownPart would take the untouched part of the copy for a changed one. The
    // caches aren't copied: the copy builds its own from the parts.
    copy->m_asRead = m_asRead;
    // Shapes drawn upon the chart need a new tree from the page's shape tree. A chart without such
    // shapes, or outside a frame, is copied without one.
    drawing::ShapeTree *drawn = userShapeTree(), *twin = drawn && frame() ? frame()->shapeTree()->createUserShapeTree() : nullptr;
    if (!twin)
        return copy;
    adopt(copy, twin);
    twin->setExtents(drawn->extents());
    twin->setRawParts(drawn->rawParts());
    for (int i = 0; i < drawn->childCount(); ++i) {
        // A shape that can't be cloned is left out, and the others still follow in their order.
        if (drawing::AbstractShape *shape = drawn->childAt(i)->cloneShape())
            adopt(twin, shape);
    }
    return copy;
}

drawing::AbstractShape *KCTChartLayer::frame() const
{
    // Null while the chart lies in no shape, which callers have to expect.
    return dynamic_cast<drawing::AbstractShape *>(getParent());
}

KCTChartLayer *chartOf(const drawing::AbstractShape *shape)
{
    return shape ? dynamic_cast<KCTChartLayer *>(shape->getGraphicData()) : nullptr;
}

// ----------------------------------------------------------------------------------------------------------------- parts

const RawParts::Part *KCTChartLayer::chartPart() const
{
    for (const RawParts::Part &part : parts().parts()) {
        // With one '#', "chart#rId1" is found but "chart#rId1#rId2" isn't. The pointer leads into
        // the list of parts, so it mustn't be used after setParts has replaced that list.
        if (!part.isLink && part.name.endsWith(QLatin1String("/chart")) && part.owner.startsWith(kPlace + QLatin1Char('#')) && part.owner.count(QLatin1Char('#')) == 1)
            return &part;
    }
    return nullptr;
}

void KCTChartLayer::noteAsRead()
{
    const RawParts::Part *part = chartPart();
    // The source is kept rather than its content. A later replacement shows by another pointer,
    // with nothing read.
    m_asRead = part ? part->bytes : nullptr;
}

const RawParts::Part *KCTChartLayer::ownPart() const
{
    const RawParts::Part *part = chartPart();
    // The markup is read only when the source is still the one from the file. Then the extension
    // for found colours alone makes the part count as the chart's own.
    return part && (part->bytes != m_asRead || part->bytes->read().contains(kFoundColorExtension.uri)) ? part : nullptr;
}

const RawParts::Part *KCTChartLayer::workbookPart() const
{
    const RawParts::Part *chart = chartPart();
    // With values that nobody has looked at, the chart needn't be asked where its cells are.
    if (const auto late = LateCells::behind(chart ? chart->bytes : nullptr)) {
        // changeCells gives the chart and the workbook sources with the same cells behind them.
        // That bond identifies the workbook without parsing the chart.
        for (const RawParts::Part &part : parts().parts()) {
            if (&part != chart && LateCells::behind(part.bytes) == late)
                return &part;
        }
    }
    refresh();
    // The id from c:externalData completes the path: "chart#rId1" and "rId2" give
    // "chart#rId1#rId2". What is found may be a mere link, so callers check isLink before they
    // read cells.
    const QString owner = chart && !m_bookId.isEmpty() ? chart->owner + QLatin1Char('#') + m_bookId : QString();
    for (const RawParts::Part &part : parts().parts()) {
        if (!owner.isEmpty() && part.owner == owner && !part.name.endsWith(QLatin1String("/hyperlink"))) // those stay as they are where a copy is pasted
            return &part;
    }
    return nullptr;
}

void KCTChartLayer::setParts(const RawParts &parts)
{
    // Logged before the new parts are set, so that the state before the change can be noted.
    logPropertyChange(0, m_data.get(), ChangeHint::Everything);
    m_data->setRawParts(parts);
}

/// Appends it when there is no part with that owner.
void KCTChartLayer::replacePart(const QString &owner, const RawParts::Part &with)
{
    RawParts changed;
    bool isDone = false;
    for (const RawParts::Part &part : parts().parts()) {
        const bool isIt = part.owner == owner;
        // The new part takes the place of the old one, so the sequence of the parts stays.
        changed.append(isIt ? with : part);
        isDone |= isIt;
    }
    if (!isDone)
        changed.append(with);
    setParts(changed);
}

void KCTChartLayer::refresh() const
{
    const RawParts::Part *part = chartPart(), *theme = ownTheme(parts());
    const zbase::ByteSourcePtr bytes = part ? part->bytes : nullptr, own = theme ? theme->bytes : nullptr;
    // Sources are compared by pointer, which makes this cheap enough for each getter to call
    // first. Code that changes a part must therefore give it a new source.
    if (bytes == m_known && own == m_knownTheme)
        return;
    m_known = bytes;
    m_markup = bytes ? bytes->read() : QByteArray();
    // Found colours are taken out before anybody sees the markup. So m_markup can differ from the
    // bytes of the part, and readers use markup() instead of the part.
    if (const std::unique_ptr<Node> root = m_markup.contains(kFoundColorExtension.uri) ? Node::parse(m_markup) : nullptr) {
        forgetLabelColors(*root);
        m_markup = root->toMarkup();
    }
    // All three were derived from the old markup, and each is built again when next asked for.
    m_source.reset();
    m_tree.reset();
    m_scene.reset();
    m_bookId.clear();
    // Whoever changes the chart may hold its colours: they stay as long as they are the same.
    std::unique_ptr<ChartTheme> before = std::move(m_theme);
    // The exchange stores the new theme source and gives back the earlier one for the comparison
    // in one step.
    const bool isSameTheme = own == std::exchange(m_knownTheme, own);
    xml::Reader xml(m_markup);
    // Without readable markup the chart has neither a workbook id nor a theme of its own; the old
    // theme was moved out above and ends here.
    if (m_markup.isEmpty() || !xml.readRoot())
        return;
    std::optional<drawing::SchemeColorMapping> mapping;
    for (xml::Children child(xml); child.next();) {
        if (xml.name() == "externalData"_x)
            m_bookId = xml.relation("id"_x);
        else if (xml.name() == "clrMapOvr"_x)
            mapping = dml::readColorMapping(xml);
    }
    // The mapping is compared as well, since the same theme part gives other colours under another
    // mapping.
    if (before && isSameTheme && mapping == before->ownMapping()) {
        m_theme = std::move(before);
        return;
    }
    std::unique_ptr<drawing::ThemeBaseStyles> styles = readStyles(own);
    // With neither styles nor a mapping m_theme stays null, and theme() hands out the page's. A
    // mapping alone gets empty styles to work with.
    if (styles || mapping)
        m_theme = std::make_unique<ChartTheme>(styles ? std::move(styles) : std::make_unique<drawing::ThemeBaseStyles>(), mapping);
}

drawing::IThemeAgent *KCTChartLayer::theme(drawing::IThemeAgent *page) const
{
    refresh();
    if (!page)
        page = pageTheme();
    if (!m_theme)
        return page;
    // Set at each call, because the chart may have come to another page or the caller may ask for
    // a certain one. The chart keeps ownership of what is returned.
    m_theme->setPage(page);
    return m_theme.get();
}

drawing::IThemeAgent *KCTChartLayer::pageTheme() const
{
    return frame() ? frame()->themeAgent() : nullptr;
}

void KCTChartLayer::followPage()
{
    refresh();
    if (!m_theme)
        return;
    const RawParts::Part *theme = ownTheme(parts());
    RawParts rest;
    for (const RawParts::Part &part : parts().parts()) {
        // The '#' at both ends keeps ids apart that begin alike: "chart#rId1#rId3" must not take
        // "chart#rId1#rId30" with it, but does take "chart#rId1#rId3#rId1".
        if (!theme || !(part.owner + QLatin1Char('#')).startsWith(theme->owner + QLatin1Char('#'))) // with its pictures
            rest.append(part);
    }
    setParts(rest);
    edit([](Node &root) { return root.remove("c:clrMapOvr"), S_OK; });
    // edit tells nobody when the chart had no mapping to remove and nothing else changed. The
    // theme is gone all the same, so that is announced here.
    notifyModelChanged(ChangeHint::Everything);
}

HRESULT KCTChartLayer::setPalette(int palette)
{
    // Its own colours go, its fonts stay.
    if (const RawParts::Part *own = ownTheme(parts())) {
        // A copy, since replacePart swaps the list that own points into. The new byte source lets
        // refresh see that the theme has changed.
        RawParts::Part theme = *own;
        if (const std::unique_ptr<Node> root = Node::parse(theme.bytes->read())) {
            root->remove("a:clrScheme");
            theme.bytes = zbase::byteSource(root->toMarkup());
            replacePart(theme.owner, theme);
        }
    }
    return edit([palette](Node &root) { return root.remove("c:clrMapOvr"), applyPalette(root, palette), S_OK; });
}

const QByteArray &KCTChartLayer::markup() const
{
    refresh();
    return m_markup;
}

static constexpr size_t MostSeries = 1000; // each change holds them against each other; no program makes so many

/// Whatever is done to a chart goes through all of it, several times. So what no chart has in such numbers is left out.
static void leaveOutMasses(Node &node, int *left)
{
    // These may be numerous in real charts and are spared the limit for each parent. All other
    // children of a "c:" element share one count of 1,000, whatever their names.
    static const QSet<QByteArray> common { "c:pt", "c:ser", "c:dPt", "c:dLbl", "c:legendEntry", "c:pivotFmt", "c:secondPiePt", "a:p" };
    constexpr int MostOthers = 1000;
    int others = 0;
    const bool isOfChart = node.name().startsWith("c:");
    node.removeIf([&](const Node &child) {
        // The limit for the parent is tested first, so a child dropped by it uses up nothing of
        // the total. Points don't count towards that total, which *left carries through the whole
        // recursion.
        return (isOfChart && !common.contains(child.name()) && ++others > MostOthers) || (!child.is("c:pt") && --*left < 0);
    });
    for (const auto &child : node.children()) {
        if (!child->children().empty() && !child->is("c:pt"))
            leaveOutMasses(*child, left);
    }
}

/// Other programs show other forms of an element, or the last of two, and wouldn't learn what people change in ours.
static void leaveOneForm(Node &node)
{
    static const QSet<QByteArray> single { "c:chart", "c:plotArea", "c:title", "c:legend", "c:tx", "c:cat", "c:val", "c:xVal", "c:yVal", "c:bubbleSize", "c:numRef", "c:strRef",
        "c:numLit", "c:strLit", "c:multiLvlStrRef", "c:numCache", "c:strCache", "c:rich" };
    // Compares without the prefix, as files may bind any prefix to a namespace.
    const auto isCalled = [](const Node &node, const char *name) { return node.name().mid(node.name().lastIndexOf(':') + 1) == name; };
    QSet<QByteArray> known;
    node.removeIf([&](const Node &child) {
        if (!isCalled(child, "AlternateContent")) {
            const bool isAxis = child.name().endsWith("Ax"); // one for each number
            // Axes of different kinds with one number collide here: after a c:valAx with id 5, a
            // c:dateAx with id 5 is dropped. Reading the id as a number makes "05" and "5" the
            // same.
            const QByteArray name = isAxis ? "axis " + QByteArray::number(std::strtoll(child.value("c:axId").toLatin1().constData(), nullptr, 10)) : child.name();
            const bool isSecond = known.contains(name);
            if (isAxis || single.contains(name))
                known.insert(name);
            // The first of its name stays. Names outside the set are not noted and may repeat.
            return isSecond;
        }
        bool isStyle = node.is("c:chartSpace"); // nearly all charts have theirs in two forms
        // Stays true only if each form holds nothing but style elements. Any other choice between
        // forms is removed whole, and so is each one below the root.
        for (const auto &form : child.children())
            isStyle = isStyle && std::all_of(form->children().begin(), form->children().end(), [&](const auto &each) { return isCalled(*each, "style"); });
        return !isStyle;
    });
    for (const auto &child : node.children()) {
        if (!child->children().empty() && !child->is("c:pt"))
            leaveOneForm(*child);
    }
}

/// Changes find each series by its number, and other programs take the categories of the first in the file.
static void numberSeries(Node &root)
{
    std::set<int> taken;
    std::vector<Node *> unnumbered, every = allSeriesOf(root);
    std::stable_partition(every.begin(), every.end(), [](const Node *series) { return series->is("c:ser"); }); // those that are seen keep theirs
    for (Node *series : every) {
        const double number = series->number("c:idx", -1);
        // The range is tested before the conversion, since turning a double beyond int into an int
        // is undefined. Written as a negation, the test also rejects what is not a number.
        if (!(number >= 0 && number <= MostSeriesNumber) || !taken.insert(int(number)).second)
            unnumbered.push_back(series);
    }
    int next = 0;
    for (Node *series : unnumbered) {
        // Fills the gaps from below. With 0, 0 and 2 in the file, the second series finds 0 taken
        // and gets 1; a further one would skip 2 and get 3.
        while (!taken.insert(next).second)
            ++next;
        series->set("c:idx", next);
    }
    for (Node *group : groupsOf(root)) {
        std::vector<Node *> all = group->all("c:ser");
        const auto isBefore = [](const Node *a, const Node *b) { return a->number("c:order") < b->number("c:order"); };
        // Groups already in order keep their nodes untouched, and those beyond the limit aren't
        // sorted, as edit refuses such charts anyway.
        if (all.size() > MostSeries || std::is_sorted(all.begin(), all.end(), isBefore))
            continue;
        std::stable_sort(all.begin(), all.end(), isBefore);
        for (const Node *series : all)
            group->put(group->take(series));
    }
}

const Node &KCTChartLayer::shown() const
{
    refresh();
    // The tree is built once for each state of the markup. The reference that is returned holds
    // until the chart changes, so a change works on a clone.
    if (!m_tree) {
        std::unique_ptr<Node> root = Node::parse(m_markup);
        // Unreadable markup gives an empty chart, so callers get a tree in any case.
        if (!root)
            root = Node::parse("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"/>");
        int most = 200000;
        // Masses go first, which leaves less for the steps behind. Numbering comes after second
        // forms are gone, so that a dropped series can't take a number.
        leaveOutMasses(*root, &most);
        leaveOneForm(*root);
        numberSeries(*root);
        for (Node *group : groupsOf(*root)) {
            for (Node *series : group->all("c:ser")) {
                settleData(*series, group->name());
                // Bubble sizes left behind in a group of another kind are removed, after the data
                // of the series have been settled.
                if (!allowsInSeries(group->name(), "c:bubbleSize"))
                    series->remove("c:bubbleSize");
            }
        }
        root->make("c:chart/c:plotArea"); // whoever only looks finds it and makes nothing
        m_tree = std::move(root);
    }
    return *m_tree;
}

static PartsListener s_partsListener = nullptr;

void setPartsListener(PartsListener listener)
{
    // There is one listener for all charts. A new one replaces the old, and null ends the calls.
    s_partsListener = listener;
}

static ShownParts shownParts(const Node &root)
{
    ShownParts parts;
    for (const Node *series : seriesOf(root)) {
        parts.series.push_back(int(series->number("c:idx")));
        // The longest series counts: with 4 and 6 points this is 6.
        parts.points = std::max(parts.points, pointCount(*series));
    }
    return parts;
}

HRESULT KCTChartLayer::edit(const std::function<HRESULT(Node &)> &change)
{
    if (seriesOf(shown()).size() > MostSeries) {
        zrt::reportProblem(NamedText("Charts with more than 1,000 series can't be changed.").text());
        return E_FAIL;
    }
    // The change gets a clone, so a failure at any step below leaves the chart as it was.
    std::unique_ptr<Node> root = shown().clone();
    const SeenColors colors(theme(), ownLookOf({ Part::ChartArea }).fill);
    constexpr int64_t MostPoints = 6000000; // takes half a minute
    Budget points(MostPoints);
    const HRESULT hr = [&] {
        // The budget is in force only while change runs; the steps after it are not counted. A
        // change that ran out of it may have stopped halfway, so its result is thrown away whole.
        const Budget::Use counted(&points);
        return change(*root);
    }();
    if (FAILED(hr))
        return hr;
    if (points.isSpent()) {
        zrt::reportProblem(NamedText("This would make the chart too large.").text());
        return E_FAIL;
    }
    // Nothing of the change may stay.
    if (keepToRules(*root) && root->toMarkup() == shown().toMarkup())
        return E_FAIL;
    sayPlainly(*root);
    followFormats(*root);
    // From here on the new tree is held against shown(), which still gives the old one. These
    // steps therefore have to come before setMarkup.
    followTimes(shown(), *root);
    colorNewPoints(shown(), *root, theme() ? theme()->colorInterpreter() : drawing::SchemeColorInterpreter());
    followLegend(shown(), *root);
    followLabelWords(shown(), *root);
    dropLostLabels(shown(), *root);
    sayWhatIsOff(*root);
    const ShownParts before = shownParts(shown()), after = shownParts(*root);
    setMarkup(root->toMarkup());
    // Must come between the two lines around it. refresh drops the tree when it sees the new part,
    // and would otherwise do so later, to the tree set below.
    refresh();
    m_tree = std::move(root); // spares reading what was just written
    // Series that merely changed places count as the same. The listener hears of series that came
    // or went and of another greatest number of points.
    const bool hasSameSeries = std::is_permutation(before.series.begin(), before.series.end(), after.series.begin(), after.series.end());
    if (s_partsListener && frame() && !(hasSameSeries && before.points == after.points))
        s_partsListener(frame(), before, after);
    return hr;
}

void KCTChartLayer::setMarkup(const QByteArray &markup)
{
    // Equal markup makes no new part, and so neither an entry for undo nor a notification.
    if (markup == this->markup())
        return;
    const RawParts::Part *old = chartPart();
    if (old) {
        // Pictures that people replaced would stay in the file.
        const auto isReplaced = [&markup, begin = old->owner + QLatin1Char('#')](const RawParts::Part &part) {
            // Looks at pictures that the chart refers to directly. "chart#rId1#rId4" goes when
            // "rId4" in quotes is nowhere in the new markup; the pictures of its other parts have
            // a further '#' and stay.
            return part.owner.startsWith(begin) && part.contentType.startsWith(QLatin1String("image/")) && part.owner.indexOf(QLatin1Char('#'), begin.size()) < 0
                && !markup.contains('"' + part.owner.mid(begin.size()).toUtf8() + '"');
        };
        RawParts changed;
        for (const RawParts::Part &part : parts().parts()) {
            if (&part == old)
                changed.append({ part.owner, part.name, part.contentType, zbase::byteSource(markup, part.bytes->name()) });
            else if (!isReplaced(part))
                changed.append(part);
        }
        setParts(changed);
    } else {
        // A chart without a part gets two: the element in the slide, which names rId1, and the
        // part with the markup under "chart#rId1", where chartPart finds it.
        RawParts fresh;
        fresh.append({ kPlace, kPlace, QString(),
            zbase::byteSource("<c:chart xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" "
                              "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" r:id=\"rId1\"/>") });
        fresh.append({ kPlace + QLatin1String("#rId1"), kRelations + QLatin1String("chart"),
            QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.chart+xml"),
            zbase::byteSource(markup, QStringLiteral("ppt/charts/chart1.xml")) });
        setParts(fresh);
    }
    notifyModelChanged(ChangeHint::Everything);
}

KCTTextFrame *KCTChartLayer::textFrame(const PartRef &part)
{
    // Frames may be behind the chart since the last transaction, so they follow before one is
    // handed out.
    catchUp();
    for (AbstractModel *child : children()) {
        auto *frame = dynamic_cast<KCTTextFrame *>(child);
        if (frame && frame->of() == part)
            return frame;
    }
    // A frame is made when somebody first asks, and only for a part that can have words and has
    // some now. Callers have to expect null.
    if (!(rowOf(part.part).can & PartRow::HasWords) || wordsOf(part).empty())
        return nullptr;
    // Undo would take it away from whoever holds it.
    lockTransaction();
    auto *frame = adopt<KCTTextFrame>(this, new KCTTextFrame(part));
    unlockTransaction();
    // The new frame takes its words from the chart here; until then it merely knows which part it
    // belongs to.
    frame->follow();
    return frame;
}

std::vector<AbstractTextFrame *> writtenTexts(KCTChartLayer &chart, size_t most)
{
    std::vector<PartRef> written;
    const auto take = [&](const Node *element, const PartRef &part) {
        // Only words written in the chart itself count. Titles that come from cells have no c:rich
        // and are passed over.
        if (written.size() < most && element && element->find("c:tx/c:rich"))
            written.push_back(part);
    };
    take(elementOf(chart.shown(), { Part::Title }), { Part::Title });
    for (const Axis &axis : chart.source()->axes) {
        const PartRef title { Part::AxisTitle, -1, -1, axis.id };
        take(elementOf(chart.shown(), title), title);
    }
    for (const Node *series : seriesOf(chart.shown())) {
        const Node *labels = series->find("c:dLbls");
        for (const Node *label : labels ? labels->all("c:dLbl") : std::vector<Node *>())
            take(label, { Part::Labels, int(series->number("c:idx")), int(label->number("c:idx")) });
    }
    std::vector<AbstractTextFrame *> texts;
    for (const PartRef &each : written) {
        if (KCTTextFrame *frame = chart.textFrame(each))
            texts.push_back(frame);
    }
    return texts;
}

std::vector<AbstractTextFrame *> KCTChartLayer::wordTexts()
{
    constexpr size_t Most = 5000; // who replaces a word means all of them, but nobody writes more
    return writtenTexts(*this, Most);
}

void KCTChartLayer::visitFonts(const std::function<void(const QString &, const QString &)> &visit) const
{
    // Goes by the scene instead of the markup, so it meets each run with the font it is laid out
    // with, also where the file names none.
    for (const SceneText &text : scene(shownSize())->texts) {
        for (const SceneText::Run &run : text.runs)
            visit(run.font, run.text);
    }
}

/// What shows without a word in the file is said, so that it can change.
static void sayLengths(Node &root, const Scene &shown, int style)
{
    for (const SceneItem &item : shown.items) {
        const bool isMarker = item.of.part == Part::Marker;
        // A marker has no element of its own among the parts: its series is looked up, and
        // c:marker is made below that.
        Node *element = elementOf(root, isMarker || item.of.part == Part::Series ? PartRef { Part::Series, item.of.series } : item.of);
        if (element && isMarker && !element->find("c:marker/c:size"))
            element->set("c:marker/c:size", usualMarkerSize(style));
        const bool hasLine = !item.line.fill().isNull() && item.line.fill().type() != drawing::FillNone;
        // The width is written where a line is really painted and the file gives none. Otherwise
        // scaling would leave that line as thick as before.
        Node *line = element && hasLine && item.of.part != Part::LegendEntry ? element->make(isMarker ? "c:marker/c:spPr/a:ln" : "c:spPr/a:ln") : nullptr;
        if (line && line->attribute("w").isEmpty())
            line->setAttribute("w", QString::number(std::lround(item.line.width())));
    }
}

void KCTChartLayer::scaleContent(double factor)
{
    static const struct {
        const char *element;
        std::vector<const char *> attributes;
    } kLengths[] = {
        { "a:ln", { "w" } }, { "a:tile", { "tx", "ty", "sx", "sy" } }, { "a:outerShdw", { "blurRad", "dist" } },
        { "a:innerShdw", { "blurRad", "dist" } }, { "a:glow", { "rad" } }, { "a:softEdge", { "rad" } }, { "a:bevelT", { "w", "h" } },
        { "a:bevelB", { "w", "h" } }, { "a:defRPr", { "kern" } }, { "a:rPr", { "kern" } }, { "a:endParaRPr", { "kern" } },
    };
    constexpr int SmallestMarker = 2, LargestMarker = 72;
    // Taken before the change, because sayLengths writes down how the chart looked until now.
    const std::shared_ptr<const Scene> before = scene(shownSize());
    edit([&](Node &root) {
        sayLengths(root, *before, source()->style);
        // Words that say nothing have this size.
        Node *all = root.make("c:txPr");
        for (const char *part : { "a:bodyPr", "a:lstStyle" })
            all->make(part);
        // 1000 is 10 points, as sz counts hundredths of a point. It is written before the walk
        // below, which then scales it like any other size.
        if (Node *usual = all->make("a:p/a:pPr/a:defRPr"); usual->attribute("sz").isEmpty())
            usual->setAttribute("sz", "1000");
        eachNode(root, [&](Node &node) {
            const int size = node.attribute("sz").toInt();
            if (size && (node.is("a:defRPr") || node.is("a:rPr") || node.is("a:endParaRPr")))
                node.setAttribute("sz", QString::number(std::clamp(int(std::lround(size * factor / 10)) * 10, 100, 400000)));
            // Rounded to tenths of a point: 1050 times 1.5 is 1575, which becomes 1580. Sizes stay
            // between 1 and 4,000 points, and a missing or zero size is left alone.
            for (const auto &lengths : kLengths) {
                for (const char *length : node.is(lengths.element) ? lengths.attributes : std::vector<const char *>()) {
                    if (const QString value = node.attribute(length); !value.isEmpty())
                        node.setAttribute(length, QString::number(std::lround(value.toDouble() * factor)));
                }
            }
            if (node.is("c:marker") && node.find("c:size"))
                node.set("c:size", std::clamp(int(std::lround(node.number("c:size") * factor)), SmallestMarker, LargestMarker));
        });
        return S_OK;
    });
}

void KCTChartLayer::renameFonts(const std::function<QString(const QString &)> &newName)
{
    QHash<QString, QString> names;
    // New names are gathered in a first pass that only reads. If none differs, there is no edit
    // and so no step for undo.
    eachNode(const_cast<Node &>(shown()), [&](const Node &node) {
        const QString name = node.attribute("typeface"), other = name.isEmpty() || names.contains(name) ? name : newName(name);
        if (other != name)
            names.insert(name, other);
    });
    if (names.isEmpty())
        return;
    edit([&names](Node &root) {
        eachNode(root, [&names](Node &node) {
            // Each attribute is looked up once by its old name, so two fonts can trade names
            // without one change undoing the other.
            if (const auto other = names.constFind(node.attribute("typeface")); other != names.constEnd())
                node.setAttribute("typeface", *other);
        });
        return S_OK;
    });
}

bool KCTChartLayer::replaceFont(const QString &name, const QString &replacement)
{
    // A look into the raw markup saves parsing. The name is escaped first, as it would stand in an
    // attribute.
    if (!markup().contains("typeface=\"" + name.toHtmlEscaped().toUtf8() + '"'))
        return false;
    renameFonts([&](const QString &known) { return known == name ? replacement : known; });
    return true;
}

void KCTChartLayer::nameFonts()
{
    const auto table = fontTable();
    const auto *fonts = dynamic_cast<KFontTable *>(table.get());
    if (fonts && markup().contains("typeface"))
        renameFonts([fonts](const QString &name) { return fonts->nameHere(name); });
}

QStringList KCTChartLayer::dataNames() const
{
    QStringList names;
    const std::unique_ptr<Node> copy = shown().clone();
    const std::shared_ptr<const Workbook> known = workbook();
    Workbook book = known ? *known : Workbook();
    // Renaming is used here just to list the names: the callback notes each and returns a null
    // string. The tree and the workbook are copies that are dropped afterwards.
    chart::renameData(*copy, &book, [&names](const QString &name) { return names.append(name), QString(); });
    // Dates are read on the axis, but stored as numbers.
    for (const Group &group : source()->groups) {
        for (const Series &series : group.series) {
            for (const QString &day : series.categories) {
                if (!day.isEmpty() && !series.categoryFormat.isEmpty())
                    names.append(NumberFormat(series.categoryFormat).format(day.toDouble(), currentLocale()));
            }
        }
    }
    return names;
}

int KCTChartLayer::renameData(const std::function<QString(const QString &)> &newName)
{
    const std::shared_ptr<const Workbook> known = workbook();
    Workbook book = known ? *known : Workbook();
    int count = 0;
    // No renamed place counts as a failure, so that edit writes nothing.
    const HRESULT hr = edit([&](Node &root) { return (count = chart::renameData(root, known ? &book : nullptr, newName)) ? S_OK : E_FAIL; });
    if (FAILED(hr))
        return 0;
    // The workbook follows once the chart has been changed. Were it written first, a failed edit
    // would leave new names in the cells and old ones in the chart.
    if (known)
        setWorkbook(book);
    return count;
}

void KCTChartLayer::onSelfAfterTransaction(ZavTransactionType)
{
    const RawParts::Part *chart = chartPart();
    const auto isTypedIn = [](const AbstractModel *child) {
        const auto *frame = dynamic_cast<const KCTTextFrame *>(child);
        return frame && frame->isTypedIn();
    };
    // Following needs a layout of the chart. All others wait until somebody asks for them.
    m_areTextsLate = (chart && LateCells::areWaiting(chart->bytes)) || std::none_of(children().begin(), children().end(), isTypedIn);
    if (!m_areTextsLate)
        followTexts();
}

void KCTChartLayer::catchUp()
{
    // The flag is cleared before the frames follow, so a call that comes back here meanwhile does
    // nothing.
    if (std::exchange(m_areTextsLate, false))
        followTexts();
}

void KCTChartLayer::followTexts()
{
    for (AbstractModel *child : children()) {
        if (auto *frame = dynamic_cast<KCTTextFrame *>(child))
            frame->follow();
    }
}

drawing::ShapeTree *KCTChartLayer::userShapeTree() const
{
    // The tree, if there is one, is the first child; a text frame at that place gives null.
    return dynamic_cast<drawing::ShapeTree *>(getChild(0));
}

drawing::ShapeTree *KCTChartLayer::ensureUserShapeTree()
{
    drawing::ShapeTree *tree = userShapeTree(), *page = frame() ? frame()->shapeTree() : nullptr;
    if (tree || !page)
        return tree;
    // Undo would take it away from whoever holds it. The first child, so that copies have it at the same place.
    lockTransaction();
    tree = adopt(this, page->createUserShapeTree(), 0);
    // The tree starts with the size of the frame, so positions in it are measured against the
    // chart as it now stands.
    tree->setExtents(drawing::placeOf(*frame()).size());
    unlockTransaction();
    return tree;
}

std::shared_ptr<const Source> KCTChartLayer::source() const
{
    refresh();
    if (!m_source) {
        m_source = std::make_shared<const Source>(read(m_markup));
        // What people choose by its number is what they change.
        if (!m_source->isNumbered)
            m_source = std::make_shared<const Source>(read(shown().toMarkup()));
    }
    return m_source;
}

static const QString kColorStyle = QStringLiteral("application/vnd.ms-office.chartcolorstyle+xml");

int KCTChartLayer::colorStyle() const
{
    constexpr int Usual = 10;
    for (const RawParts::Part &part : parts().parts()) {
        const std::unique_ptr<Node> style = part.contentType == kColorStyle ? Node::parse(part.bytes->read()) : nullptr;
        if (style)
            return style->attribute("id").toInt();
    }
    return Usual;
}

void KCTChartLayer::setColorStyle(int number)
{
    const RawParts::Part *chart = chartPart();
    if (!chart || colorStyle() == number)
        return;
    QByteArray markup = "<cs:colorStyle xmlns:cs=\"http://schemas.microsoft.com/office/drawing/2012/chartStyle\" "
                        "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" meth=\"cycle\" id=\"" + QByteArray::number(number) + "\">";
    constexpr int Colors = 6, FirstPalette = 10;
    // Style 10 takes the first palette and 13 the fourth; numbers below 10 also end at the first.
    for (int i = 0; i < Colors; ++i)
        markup += paletteColor(std::max(1, number - FirstPalette + 1), i, Colors);
    markup += "<cs:variation/></cs:colorStyle>";
    RawParts::Part part { freeOwner(), QStringLiteral("http://schemas.microsoft.com/office/2011/relationships/chartColorStyle"), kColorStyle,
        zbase::byteSource(markup, QStringLiteral("ppt/charts/colors1.xml")) };
    for (const RawParts::Part &old : parts().parts())
        part.owner = old.contentType == kColorStyle ? old.owner : part.owner;
    replacePart(part.owner, part);
}

QString KCTChartLayer::freeOwner() const
{
    const auto &all = parts().parts();
    for (int number = 1;; ++number) {
        // Tries "#rId1", "#rId2" and so on behind the chart's owner. There must be a chart part,
        // which callers check first.
        const QString owner = chartPart()->owner + QStringLiteral("#rId%1").arg(number);
        if (std::none_of(all.begin(), all.end(), [&](const RawParts::Part &part) { return part.owner == owner; }))
            return owner;
    }
}

// -------------------------------------------------------------------------------------------------------------- workbook

std::shared_ptr<const Workbook> KCTChartLayer::workbook() const
{
    const RawParts::Part *part = workbookPart();
    if (!part || part->isLink)
        return nullptr;
    // A file that can't be read is remembered too, with a null workbook, and isn't tried again
    // until the part gets another source.
    if (part->bytes != m_knownBook) {
        const Budget::Use whole(nullptr); // what a change of the chart has no time for would be gone from the file
        m_knownBook = part->bytes;
        const auto late = LateCells::behind(part->bytes);
        auto book = std::make_shared<Workbook>(late ? late->book() : Workbook());
        m_workbook = late || book->read(part->bytes->read()) ? book : nullptr;
    }
    return m_workbook;
}

bool KCTChartLayer::hasWorkbook() const
{
    const RawParts::Part *part = workbookPart();
    // Cells that wait count as a workbook at once. In other cases the file has to be readable,
    // which means reading it here.
    return part && (LateCells::behind(part->bytes) || workbook());
}

QStringList KCTChartLayer::sheetNames() const
{
    const RawParts::Part *part = workbookPart();
    if (const auto late = LateCells::behind(part ? part->bytes : nullptr))
        return late->sheetNames();
    const auto book = workbook();
    return book ? book->sheetNames() : Workbook().sheetNames();
}

HRESULT KCTChartLayer::changeCells(const std::function<std::shared_ptr<const LateCells>(const LateCells &)> &change)
{
    const RawParts::Part *chart = chartPart(), *book = workbookPart();
    if (!chart || !book || book->isLink)
        return E_FAIL;
    std::shared_ptr<const LateCells> cells = LateCells::behind(chart->bytes);
    // The first change wraps the tree and the workbook in LateCells. Later ones build on those
    // cells as long as both parts still share them, and so needn't read or write files in between.
    if (!cells || cells != LateCells::behind(book->bytes)) {
        const auto known = workbook();
        if (!known)
            return E_FAIL;
        // Called to fill m_tree, which is null when nobody has looked at the chart since its last
        // change.
        shown();
        cells = std::make_shared<const LateCells>(m_tree, *known);
    }
    cells = change(*cells);
    if (!cells)
        return E_INVALIDARG;
    // Copied before the first replacePart, which swaps the list that chart and book point into.
    RawParts::Part newChart = *chart, newBook = *book;
    newChart.bytes = LateCells::chartOf(cells, chart->bytes->name());
    newBook.bytes = LateCells::bookOf(cells, book->bytes->name());
    replacePart(newChart.owner, newChart);
    replacePart(newBook.owner, newBook);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

QString KCTChartLayer::linkedFile() const
{
    // Charts with cells of their own needn't be read for that.
    const auto isAddress = [](const RawParts::Part &part) { return part.isLink; };
    // workbookPart may have to parse the chart, so it is asked only when some part is a link at
    // all.
    const RawParts::Part *part = std::any_of(parts().parts().begin(), parts().parts().end(), isAddress) ? workbookPart() : nullptr;
    return part && part->isLink ? QString::fromUtf8(part->bytes->read()) : QString();
}

void KCTChartLayer::setLinkedFile(const QString &address)
{
    const RawParts::Part *link = workbookPart();
    if (!link || !link->isLink)
        return;
    RawParts changed;
    for (RawParts::Part part : parts().parts()) {
        if (part.owner == link->owner && address.isEmpty())
            continue;
        if (part.owner == link->owner)
            part.bytes = zbase::byteSource(address.toUtf8());
        changed.append(part);
    }
    setParts(changed);
    // The part is gone already. The element that names it goes too, or the chart would refer to a
    // relationship that doesn't exist.
    if (address.isEmpty()) {
        edit([](Node &root) {
            root.remove("c:externalData");
            return S_OK;
        });
    }
}

void KCTChartLayer::setWorkbook(const Workbook &workbook)
{
    const QByteArray file = workbook.write();
    const RawParts::Part *chart = chartPart();
    if (file.isNull() || !chart)
        return;
    const RawParts::Part *old = workbookPart();
    RawParts::Part part;
    // A readable workbook of the chart's own is replaced where it is, with its id and name. The
    // parameter hides the method, hence this->.
    if (old && !old->isLink && this->workbook()) {
        part = *old;
        part.bytes = zbase::byteSource(file, old->bytes->name());
    } else {
        // A file that is only linked keeps its link no longer: the data lie here from now on.
        const QString id = (old ? old->owner : freeOwner()).section(QLatin1Char('#'), -1);
        part = { chart->owner + QLatin1Char('#') + id, kRelations + QLatin1String("package"), kBookType,
            zbase::byteSource(file, QStringLiteral("ppt/embeddings/Microsoft_Excel_Sheet1.xlsx")) };
        edit([&](Node &root) {
            Node *data = root.make("c:externalData");
            data->setAttribute("r:id", id);
            data->set("c:autoUpdate", false);
            return S_OK;
        });
    }
    replacePart(part.owner, part);
    // Noting the new source together with the workbook spares reading back what was just written.
    m_knownBook = part.bytes;
    m_workbook = std::make_shared<const Workbook>(workbook);
}

// -------------------------------------------------------------------------------------------------------------- painting

ChartPictures KCTChartLayer::pictures() const
{
    ChartPictures pictures;
    const drawing::AbstractShape *frame = this->frame();
    // Building a package is costly, so a chart that embeds nothing gets an empty result.
    if (!markup().contains(":embed=") || !frame || !frame->shapeTree())
        return pictures;
    pictures.package = packageOf(parts(), &pictures.source.part);
    // The source merely points to the package. Both lie in one object, which must live as long as
    // the pictures are used.
    pictures.source.package = pictures.package.get();
    pictures.source.pictures = frame->shapeTree()->drawingDataMgr();
    return pictures;
}

zbase::tv_stdptr<IKFontTable> KCTChartLayer::fontTable() const
{
    AbstractGlobalData *data = const_cast<KCTChartLayer *>(this)->getGlobalData();
    IKTextEnv *texts = data ? data->getTextEnv() : nullptr;
    zbase::tv_stdptr<IKFontTable> table;
    if (texts)
        texts->GetFontTable(table.put());
    return table;
}

std::shared_ptr<const Scene> KCTChartLayer::scene(const QSizeF &size) const
{
    const std::shared_ptr<const Source> source = this->source();
    drawing::IThemeAgent *theme = this->theme();
    QStringList fonts;
    if (const drawing::ThemeFontScheme *scheme = theme ? theme->fontScheme() : nullptr)
        fonts << scheme->minorFont().latinFont().typeface << scheme->majorFont().latinFont().typeface;
    // Another state of the chart has already reset the scene by way of source(). What is left to
    // compare is what comes from outside: the size and the fonts of the theme.
    if (m_scene && size == m_sceneSize && fonts == m_sceneFonts)
        return m_scene;
    // Brought fonts have to be in use before the layout below measures text with them.
    const TxEmbeddedFonts::Use brought(broughtFonts());
    m_scene = std::make_shared<const Scene>(makeScene(*source, size, pictures().source, fonts));
    m_sceneFonts = fonts;
    m_sceneSize = size;
    return m_scene;
}

// ----------------------------------------------------------------------------------------------------------------- files

namespace {

void readChart(dml::ReadContext &c, drawing::AbstractShape *frame)
{
    auto *chart = adopt<KCTChartLayer>(frame, new KCTChartLayer);
    RawParts kept;
    // For this one call the reader collects into the chart's own list. The outer list is put back
    // before anything else is read.
    RawParts *const outer = std::exchange(c.raw, &kept);
    dml::keepMarkup(c, "chart", c.xml.fragment(), QStringLiteral("chart"));
    c.raw = outer;
    // Set on the atom directly and not by setParts, so that reading a file logs no change.
    // noteAsRead needs these parts, and so comes after.
    chart->getAtom(0)->setRawParts(kept);
    chart->noteAsRead();
    readUserShapes(c, chart);
}

bool writeChart(dml::WriteContext &c, drawing::AbstractShape *frame)
{
    const KCTChartLayer *chart = chartOf(frame);
    if (!chart)
        return false;
    // User shapes and label colours are added to a list made for the file; the chart's own parts
    // stay as they are. The list must outlive the writing, as c.raw points to it.
    const RawParts parts = partsWithLabelColors(partsWithUserShapes(c, chart), chart);
    const RawParts *const outer = std::exchange(c.raw, &parts);
    dml::writeKept(c, "chart");
    c.raw = outer;
    return true;
}

}

}

void registerChartMarkup()
{
    using namespace chart;
    // Ties the namespace of charts in graphic data to the two functions above.
    dml::registerGraphicData(QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/chart"), readChart, writeChart);
}
