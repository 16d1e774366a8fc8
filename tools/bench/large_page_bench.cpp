// Pages with far more on them than people put there. Each pair of numbers must grow in a line: ten times as much content
// may take ten times as long.
#include "core/layer/selection.h"
#include "core/markup/dml.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <benchmark/benchmark.h>

namespace {

QByteArray table(int rows, int columns)
{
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

struct Page {
    void read(const QByteArray &content)
    {
        const QByteArray markup = "<p:spTree xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" xmlns:p=\""
                                  "http://schemas.openxmlformats.org/presentationml/2006/main\"><p:nvGrpSpPr/><p:grpSpPr/>"
            + content + "</p:spTree>";
        slide = p.addSlide(layout);
        xml::Reader reader(markup);
        reader.readRoot();
        dml::ReadCache cache;
        dml::ReadContext c { reader, nullptr, {}, nullptr, nullptr, nullptr, &cache };
        dml::readShapes(c, slide->getShapeTree());
    }
    QImage paint()
    {
        SlideLayer *layer = slide->getSlideLayer();
        layer->getSelection(selection)->selectModel(layer, ReplaceSelection);
        return ShownPane::create(p.document.get(), SlideView, selection, { 1400, 900 })->painted();
    }

    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    const int selection = p->allotSelDescriptor();
    ISlide *slide = nullptr;
};

template <class Make> void largePage(benchmark::State &state, Make &&make, bool paints)
{
    const QByteArray content = make(int(state.range(0)));
    Page page;
    page.read(content);
    for (auto _ : state) {
        if (paints)
            benchmark::DoNotOptimize(page.paint());
        else
            page.read(content);
    }
}

QByteArray tableOf(int rows) { return table(rows, 100); }

BENCHMARK_CAPTURE(largePage, readTable, tableOf, false)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(largePage, layOutAndPaintTable, tableOf, true)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(largePage, readShapes, shapes, false)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(largePage, layOutAndPaintShapes, shapes, true)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

}
