/*
 * Measures how fast the slide markup of sample presentations is read, once as bare tokens and once
 * into shapes. The samples come from the pptx folder below the path in VYN_SAMPLES; they are
 * loaded on first use and kept in memory for both benchmarks. Results are also given as bytes per
 * second, based on the summed size of the markup. What the second benchmark takes beyond the first
 * is roughly the price of building the shapes.
 */
#include "core/base/com_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/root_model.h"
#include "core/markup/dml.h"
#include "core/store/data_layer.h"
#include "core/text/font_table.h"

#include <benchmark/benchmark.h>

#include <QDir>

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

class Root : public AbstractRootModel {
public:
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }
};

// Holds on to its package, because markupShapes() passes that to the reader along with the markup.
struct Part {
    std::shared_ptr<const opc::Package> package;
    QString name;
    QByteArray markup;
};

/// Everything in the samples that holds shapes.
const std::vector<Part> &parts()
{
    static const std::vector<Part> all = [] {
        std::vector<Part> found;
        const QDir folder(qEnvironmentVariable("VYN_SAMPLES") + "/pptx");
        for (const QString &file : folder.entryList({ "*.pptx" }, QDir::Files)) {
            const std::shared_ptr<const opc::Package> package = opc::Package::open(folder.filePath(file));
            // A file that cannot be opened yields no names and is passed over.
            for (const QString &name : package ? package->partNames() : QStringList()) {
                // The beginning also fits slideLayouts and slideMasters, so these are included.
                // Relationship files end in .rels and stay out.
                if (name.startsWith("ppt/slide") && name.endsWith(".xml"))
                    found.push_back({ package, name, package->read(name) });
            }
        }
        return found;
    }();
    return all;
}

int64_t size()
{
    int64_t sum = 0;
    for (const Part &part : parts())
        sum += part.markup.size();
    return sum;
}

void markupTokens(benchmark::State &state)
{
    for (auto _ : state) {
        for (const Part &part : parts()) {
            xml::Reader reader(part.markup);
            reader.readRoot();
            // Passes over all that is inside the root, so the markup is read to its end but
            // nothing is built from it.
            reader.skip();
        }
    }
    state.SetBytesProcessed(int64_t(state.iterations()) * size());
}
BENCHMARK(markupTokens)->Unit(benchmark::kMillisecond);

void markupShapes(benchmark::State &state)
{
    for (auto _ : state) {
        // Everything is new in each round, so nothing read earlier makes a later round faster.
        // Within a round, all parts share the picture store, the fonts and the cache.
        const auto root = ObjectRef<Root>::adopt(new Root);
        tv_stdptr<IKDataLayer> store;
        _zav_CreateDataLayer(store.put());
        tv_stdptr<IKDrawingService> service;
        CreateDrawingService2(service.put());
        tv_stdptr<IKDrawingDataMgr> pictures;
        service->createDataMgr(store.get(), pictures.put());
        const auto fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());
        dml::ReadCache cache;
        for (const Part &part : parts()) {
            ShapeTree *tree = adopt(root.get(), new ShapeTree);
            tree->init(pictures.get(), false);
            xml::Reader reader(part.markup);
            reader.readRoot();
            dml::ReadContext c { reader, part.package.get(), part.name, pictures.get(), fonts.get(), nullptr, &cache };
            // Goes down two levels, to cSld and then to spTree, and ignores all other elements on
            // the way.
            for (xml::Children slide(reader); slide.next();) {
                if (reader.name() != "cSld"_x)
                    continue;
                for (xml::Children child(reader); child.next();) {
                    if (reader.name() == "spTree"_x)
                        dml::readShapes(c, tree);
                }
            }
        }
    }
    state.SetBytesProcessed(int64_t(state.iterations()) * size());
}
BENCHMARK(markupShapes)->Unit(benchmark::kMillisecond);

}
