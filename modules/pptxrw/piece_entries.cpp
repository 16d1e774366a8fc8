// The module's entries for single things of a presentation, which files of other formats keep beside what they say their way.
#include "core/base/stream.h"
#include "core/drawing/shape.h"
#include "modules/pptxrw/deck_writer.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

using namespace pptxrw;

template <class Write>
static HRESULT writePiece(IStream *stream, ISlideBase *page, Write &&write)
{
    return writePackage(stream, page ? page->getPresentation() : nullptr, write);
}

ENTRY HRESULT ExportMetroBlob(IStream *stream, drawing::AbstractShape *shape)
{
    return writePiece(stream, shape ? getSlideBase(shape) : nullptr, [shape](DeckWriter &writer) { return writer.writeShapePiece(shape); });
}

ENTRY HRESULT ExportTheme(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeThemePiece(page); });
}

ENTRY HRESULT ExportLayout(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeLayoutPiece(page); });
}

ENTRY HRESULT ExportTextStyles(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTextStylesPiece(page); });
}

ENTRY HRESULT ExportTiming(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTimingPiece(page); });
}

ENTRY HRESULT ExportBackground(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeBackgroundPiece(page); });
}

ENTRY HRESULT ExportTransition(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [page](DeckWriter &writer) { return writer.writeTransitionPiece(page); });
}

ENTRY HRESULT ExportDefaultText(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [](DeckWriter &writer) { return writer.writeDefaultTextPiece(); });
}

ENTRY HRESULT ExportColorMapping(IStream *stream, ISlideBase *page)
{
    return stream && page ? writeToStream(stream, DeckWriter::colorMapping(page)) : E_INVALIDARG;
}

ENTRY HRESULT ExportTableStyles(IStream *stream, ISlideBase *page)
{
    return writePiece(stream, page, [](DeckWriter &writer) { return writer.writeTableStylesPiece(); });
}
