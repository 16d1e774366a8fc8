// The module's entries for single things of a presentation, which files of other formats keep beside what they say their way.
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/drawing/shape.h"
#include "modules/pptxrw/deck_writer.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

using namespace pptxrw;

// The presentation is found through the page. A null page becomes a null presentation in the call
// to writePackage, and is not dereferenced here. The callable gets the DeckWriter and picks the
// one piece to write.
template <class Write>
static HRESULT writePiece(IStream *stream, ISlideBase *page, Write &&write)
{
    return writePackage(stream, page ? page->getPresentation() : nullptr, write);
}

MODULE_ENTRY HRESULT ExportMetroBlob(IStream *stream, drawing::AbstractShape *shape)
{
    // The shape's page is looked up first, since writePiece finds the presentation through a page;
    // a null shape skips the lookup. The lambda holds only the pointer, so the shape must outlive
    // the call.
    return writePiece(stream, shape ? getSlideBase(shape) : nullptr, [shape](DeckWriter &writer) { return writer.writeShapePiece(shape); });
}

MODULE_ENTRY HRESULT ExportTheme(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeThemePiece(page); });
}

MODULE_ENTRY HRESULT ExportLayout(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeLayoutPiece(page); });
}

MODULE_ENTRY HRESULT ExportTextStyles(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTextStylesPiece(page); });
}

MODULE_ENTRY HRESULT ExportTiming(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTimingPiece(page); });
}

MODULE_ENTRY HRESULT ExportBackground(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeBackgroundPiece(page); });
}

MODULE_ENTRY HRESULT ExportTransition(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTransitionPiece(page); });
}

MODULE_ENTRY HRESULT ExportDefaultText(IStream *stream, ISlideBase *page)
{
    // The page serves only to find the presentation, as the writer's call takes none.
    return writePiece(stream, page, [](DeckWriter &writer) { return writer.writeDefaultTextPiece(); });
}

MODULE_ENTRY HRESULT ExportColorMapping(IStream *stream, ISlideBase *page)
{
    // The mapping comes from a static function and goes to the stream without writePackage, so
    // both pointers are checked here and E_INVALIDARG answers for either being null.
    return stream && page ? writeToStream(stream, DeckWriter::colorMapping(page)) : E_INVALIDARG;
}

MODULE_ENTRY HRESULT ExportTableStyles(IStream *stream, ISlideBase *page)
{
    // As with the default text, the page only leads to the presentation.
    return writePiece(stream, page, [](DeckWriter &writer) { return writer.writeTableStylesPiece(); });
}
