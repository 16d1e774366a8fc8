// Links of shapes in markup that the program writes for itself.
#include "core/base/module_loader.h"
#include "core/drawing/shape.h"
#include "modules/pptxrw/read_host.h"
#include "modules/pptxrw/write_host.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

using namespace pptxrw;

namespace {

const SlideNumbers kNumbers = SlideNumbers::inMemory();

// A function, because the flag has to be set before the constant below is made.
PageNames namesInMemory()
{
    PageNames names;
    names.isInMemory = true;
    return names;
}
const PageNames kNames = namesInMemory();

// Adds one condition to the usual writer: application properties are written only for comparing,
// when there is no package, and only if there is a place for raw parts. In all other cases the
// override writes nothing.
class LinkWriter final : public pptxrw::WriteHost {
public:
    using WriteHost::WriteHost;
    /// Whoever only compares has to see all that people change.
    void writeApplicationProperties(dml::WriteContext &c, drawing::AbstractShape *shape) override
    {
        if (!c.package && c.raw)
            WriteHost::writeApplicationProperties(c, shape);
    }
};

}

// Leaves *hosts as it was when the shape is on no page or the page belongs to no KPresentation, so
// callers have to be ready for hosts that are not set.
MODULE_ENTRY void MakeLinkHosts(const drawing::AbstractShape *shape, dml::LinkHosts *hosts)
{
    ISlideBase *page = getSlideBase(shape);
    auto *presentation = page ? dynamic_cast<KPresentation *>(page->getPresentation()) : nullptr;
    if (presentation)
        *hosts = { std::make_unique<pptxrw::ReadHost>(presentation, kNumbers), std::make_unique<LinkWriter>(presentation, kNames) };
}
