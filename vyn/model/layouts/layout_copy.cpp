#include "core/drawing/background_shape.h"
#include "core/drawing/theme.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractShape;
using zbase::tv_stdptr;

/// Texts of another document name its fonts; copied once more they name those of their new one.
static void adoptFonts(const AbstractModel *source, AbstractModel *copy)
{
    const auto *from = dynamic_cast<const drawing::AbstractTextFrame *>(source);
    auto *to = dynamic_cast<drawing::AbstractTextFrame *>(copy);
    auto *text = dynamic_cast<KTextStreamBase *>(from ? from->textstream() : nullptr);
    if (text && to)
        text->CopyDataTo(dynamic_cast<KTextStreamBase *>(to->ensureTextStream()));
    for (int i = 0; i < source->getChildCount() && i < copy->getChildCount(); ++i)
        adoptFonts(source->children()[size_t(i)], copy->children()[size_t(i)]);
}

AbstractShape *copyShapeTo(ISlideBase *page, const AbstractShape *source)
{
    AbstractShape *copy = source->cloneShape();
    if (!copy)
        return nullptr;
    LayoutCreator::CreateClientData(copy, page);
    adopt(page->getShapeTree(), copy, -1);
    if (getDocumentLayer(source) != getDocumentLayer(copy))
        adoptFonts(source, copy);
    return copy;
}

static void copyLook(ISlideLayout *source, ISlideLayout *copy)
{
    copy->setDisplayMasterShapes(source->displayMasterShapes());
    if (const drawing::SchemeColorMapping *mapping = source->getSchemeColorMapping())
        copy->setSchemeColorMapping(new drawing::SchemeColorMapping(*mapping));
    if (const drawing::ThemeBaseStyles *styles = source->getThemeOverride())
        copy->setThemeOverride(new drawing::ThemeBaseStyles(*styles));
    if (const VynBackground *background = source->getBackground(0))
        copy->getBackground(1)->copyDataFrom(*background);
}

static void copyHeadersFooters(ISlideLayout *source, ISlideLayout *copy)
{
    tv_stdptr<IHeaderFooter> from, to;
    if (FAILED(source->getHeadersFooters(from.put())) || FAILED(copy->getHeadersFooters(to.put())))
        return;
    to->SetDateFlag(from->GetDateFlag());
    to->SetSlideNumberFlag(from->GetSlideNumberFlag());
    to->SetHeaderFlag(from->GetHeaderFlag());
    to->SetFooterFlag(from->GetFooterFlag());
}

HRESULT DuplicateLayout(IMaster *master, ISlideLayout *layout, ISlideLayout **out)
{
    if (!master || !layout || !out)
        return E_INVALIDARG;
    QStringList names = layoutNames(master);
    const int position = changeLayoutApiPosToContainerIndex(master, master->followLayoutCount());
    const auto layouts = zbase::queryInterface<ISlideLayouts>(master->getPresentation());
    const HRESULT hr = layouts ? layouts->insert(position, master, out) : E_FAIL;
    if (FAILED(hr))
        return hr;
    ISlideLayout *copy = *out;
    copy->setSlideLayoutType(layout->slideLayoutType());
    copy->setLayoutFlag(layout->layoutFlag());
    copy->setSecondName(layout->secondName());
    const WCHAR *name = nullptr;
    if (SUCCEEDED(layout->getName(&name)))
        copy->setName(name);
    regulateLayoutName(copy, &names);
    copyLook(layout, copy);
    // A new layout may come with placeholders of its own.
    const auto all = [](AbstractShape *) { return true; };
    for (AbstractShape *shape : collectSlideShapes(copy, all))
        shape->getParent()->removeChild(shape);
    for (const AbstractShape *shape : collectSlideShapes(layout, all))
        copyShapeTo(copy, shape);
    copyHeadersFooters(layout, copy);
    return hr;
}
