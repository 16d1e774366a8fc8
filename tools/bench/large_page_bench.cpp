// Pages with far more on them than people put there, whoever made them. Reading, layout and painting must each grow in a
// line: ten times as much content may take ten times as long.
#include "core/layer/selection.h"
#include "core/markup/dml.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <benchmark/benchmark.h>

namespace {

// The columns are fixed, so only the rows make it grow: 200 rows are 20,000 cells. With 100
// columns of 90000 and 200 rows of 30000 the cells fill the frame of 9000000 by 6000000 exactly.
QByteArray table(int rows)
{
    constexpr int columns = 100;
    QByteArray out = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"4\" name=\"Table\"/><p:cNvGraphicFramePr/><p:nvPr/>"
                     "</p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"9000000\" cy=\"6000000\"/></p:xfrm>"
                     "<a:graphic><a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/table\"><a:tbl>"
                     "<a:tblPr firstRow=\"1\" bandRow=\"1\"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"
                     "</a:tableStyleId></a:tblPr><a:tblGrid>";
    out += QByteArray("<a:gridCol w=\"90000\"/>").repeated(columns) + "</a:tblGrid>";
    const QByteArray cell = "<a:tc><a:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr sz=\"300\"/><a:t>12</a:t></a:r></a:p>"
                            "</a:txBody><a:tcPr marL=\"0\" marR=\"0\"/></a:tc>";
    out += ("<a:tr h=\"30000\">" + cell.repeated(columns) + "</a:tr>").repeated(rows);
    return out + "</a:tbl></a:graphicData></a:graphic></p:graphicFrame>";
}

// Rows of 100 boxes, 90000 apart and 80000 wide, so they never touch. Box 250 is at 4500000,
// 180000. Identifiers start at 4 and are unique within the page.
QByteArray shapes(int count)
{
    QByteArray out;
    for (int i = 0; i < count; ++i) {
        const QByteArray id = QByteArray::number(i + 4), x = QByteArray::number(i % 100 * 90000), y = QByteArray::number(i / 100 * 90000);
        out += "<p:sp><p:nvSpPr><p:cNvPr id=\"" + id + "\" name=\"Box " + id + "\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\""
            + x + "\" y=\"" + y + "\"/><a:ext cx=\"80000\" cy=\"80000\"/></a:xfrm><a:prstGeom prst=\"roundRect\"/><a:solidFill>"
              "<a:schemeClr val=\"accent2\"/></a:solidFill></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:rPr sz=\"400\"/><a:t>a</a:t></a:r></a:p>"
              "</p:txBody></p:sp>";
    }
    return out;
}

/// A text box with these paragraphs.
QByteArray textBox(const QByteArray &paragraphs)
{
    return "<p:sp><p:nvSpPr><p:cNvPr id=\"4\" name=\"Text\"/><p:cNvSpPr txBox=\"1\"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
           "<a:ext cx=\"9000000\" cy=\"6000000\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr><p:txBody><a:bodyPr wrap=\"square\"/>"
        + paragraphs + "</p:txBody></p:sp>";
}

// Bold and italic take turns, so no two neighbours are alike and could be joined to one run. They
// come in pairs: an odd count loses its last run.
QByteArray runs(int count)
{
    return textBox("<a:p>" + QByteArray("<a:r><a:rPr b=\"1\"/><a:t>a</a:t></a:r><a:r><a:rPr i=\"1\"/><a:t>b</a:t></a:r>").repeated(count / 2) + "</a:p>");
}

// Without a single space, so there is no gap between words where a line could be broken.
QByteArray word(int letters) { return textBox("<a:p><a:r><a:t>" + QByteArray(letters, 'w') + "</a:t></a:r></a:p>"); }

/// Each brings two namespaces of its own.
QByteArray formulas(int count)
{
    QByteArray out;
    for (int i = 0; i < count; ++i) {
        // Also goes into the numerator, so no two formulas are the same.
        const QByteArray number = QByteArray::number(i);
        out += "<a:p xmlns:n" + number + "=\"urn:n" + number + "\"><a14:m xmlns:a14=\"http://schemas.microsoft.com/office/drawing/2010/main\">"
               "<m:oMath xmlns:m=\"http://schemas.openxmlformats.org/officeDocument/2006/math\"><m:f><m:num><m:r><m:t>a+" + number
            + "</m:t></m:r></m:num><m:den><m:r><m:t>b</m:t></m:r></m:den></m:f></m:oMath></a14:m></a:p>";
    }
    return textBox(out);
}

/// As many as a place may have, in force above all of these elements.
QByteArray namespaces(int elements)
{
    constexpr int most = 900;
    QByteArray declared, used;
    for (int i = 0; i < most; ++i)
        declared += " xmlns:n" + QByteArray::number(i) + "=\"urn:n" + QByteArray::number(i) + "\"";
    // Half of the elements are runs, the other half use the declared prefixes in turn: element 901
    // has n1 again. From 1800 elements on, each declaration is looked up at least once.
    for (int i = 0; i < elements / 2; ++i)
        used += "<a:r><a:t>a</a:t></a:r><n" + QByteArray::number(i % most) + ":x/>";
    return textBox("<a:p" + declared + ">" + used + "</a:p>");
}

// A presentation with one layout, to which read() adds slides and of which show() opens the
// latest. read() has to come first, because slide is null until then.
struct Page {
    void read(const QByteArray &content)
    {
        // The makers above use the prefixes a and p without declaring them, so both must be
        // declared here at the root.
        const QByteArray markup = "<p:spTree xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" xmlns:p=\""
                                  "http://schemas.openxmlformats.org/presentationml/2006/main\"><p:nvGrpSpPr/><p:grpSpPr/>"
            + content + "</p:spTree>";
        // Each call adds one more slide and leaves the earlier ones alone. A pane that is already
        // shown therefore keeps the slide it was made for.
        slide = p.addSlide(layout);
        xml::Reader reader(markup);
        reader.readRoot();
        // New for each call, so no reading gains from what an earlier one has cached.
        dml::ReadCache cache;
        // The made-up markup refers to no other part, so there is no package, picture store or
        // font table to pass.
        dml::ReadContext c { reader, nullptr, {}, nullptr, nullptr, nullptr, &cache };
        dml::readShapes(c, slide->getShapeTree());
    }
    zbase::tv_stdptr<ShownPane> show()
    {
        SlideLayer *layer = slide->getSlideLayer();
        // The pane is created from the selection alone, so the selection must point to the slide's
        // layer before that.
        layer->getSelection(selection)->selectModel(layer, ReplaceSelection);
        return ShownPane::create(p.document.get(), SlideView, selection, { 1400, 900 });
    }

    // Must stay the first member: layout and selection are initialized from it, in the order of
    // declaration.
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    const int selection = p->allotSelDescriptor();
    ISlide *slide = nullptr;
};

// The values are indexes into the stage names used for registration, so both must keep the same
// order.
enum Stage { Reading, Layout, Painting };

// Makes the content and paints it once before the clock starts, so that Painting measures the
// repeated painting of a pane that is already laid out.
void largePage(benchmark::State &state, QByteArray (*make)(int), Stage stage)
{
    const QByteArray content = make(int(state.range(0)));
    Page page;
    page.read(content);
    const zbase::tv_stdptr<ShownPane> shown = page.show();
    shown->painted();
    for (auto _ : state) {
        if (stage == Reading) {
            page.read(content);
        } else if (stage == Layout) { // goes with the first painting
            // Each round needs a slide that was never painted, or its layout could already be
            // there. Reading that slide is kept out of the time.
            state.PauseTiming();
            page.read(content);
            state.ResumeTiming();
            // The pane is a temporary, so creating and destroying it both count.
            benchmark::DoNotOptimize(page.show()->painted());
        } else {
            benchmark::DoNotOptimize(shown->painted());
        }
    }
}

// Initialized before main() begins, which puts the benchmarks in place before they are run. The
// value itself is not used. Six pages in three stages and two sizes make 36 benchmarks, with names
// that begin like "largePage/runs/read".
const bool registered = [] {
    const struct { const char *name; QByteArray (*make)(int); int most; } pages[] = {
        { "runs", runs, 100000 }, { "word", word, 1000000 }, { "tableRows", table, 200 }, { "shapes", shapes, 5000 },
        { "formulas", formulas, 5000 }, { "namespaces", namespaces, 100000 },
    };
    const char *stages[] = { "read", "layOut", "paint" };
    for (const auto &page : pages) {
        for (const Stage stage : { Reading, Layout, Painting }) {
            const std::string name = std::string("largePage/") + page.name + '/' + stages[stage];
            benchmark::RegisterBenchmark(name.c_str(), largePage, page.make, stage)
                ->Arg(page.most / 10)->Arg(page.most)->Iterations(3)->Unit(benchmark::kMillisecond);
        }
    }
    return true;
}();

}
