/*
 * Passes calls on to the module "pptxrw", whose functions are found by name while the program
 * runs. Each wrapper names an entry and its type from the header, and the template `call` loads
 * the module, resolves the entry and hands back its result. Lists that come as references go on as
 * pointers, so they need to last just as long as the call. Link hosts take another way: a callback
 * is registered once and asks the module later.
 */
#include "vyn/io/filters/presentation_module.h"

#include "core/base/module_loader.h"
#include "core/markup/slide_ways.h"
#include "vyn/io/registration.h"

// Entry can't be deduced and is given by the caller. Nothing checks the name against it, so both
// have to match what the module exports. E_FAIL may come from the entry itself or mean that the
// module or the name wasn't found.
template <class Entry, class... Arguments>
static HRESULT call(const char *name, Arguments... arguments)
{
    KModule module(QStringLiteral("pptxrw"));
    auto *entry = module.load() ? module.resolve<Entry>(name) : nullptr;
    return entry ? entry(arguments...) : E_FAIL;
}

void registerLinkHosts()
{
    // The module is loaded when a shape needs its hosts, not at registration. If that fails, the
    // hosts stay as they were made.
    dml::setLinkHostMaker([](const drawing::AbstractShape *shape) {
        KModule module(QStringLiteral("pptxrw"));
        auto *make = module.load() ? module.resolve<MakeLinkHostsEntry>("MakeLinkHosts") : nullptr;
        dml::LinkHosts hosts;
        if (make)
            make(shape, &hosts);
        return hosts;
    });
}

HRESULT exportPages(IStream *stream, IPresentation *presentation, const PageList &pages)
{
    return call<ExportSlidesEntry>("ExportSlides", stream, presentation, &pages);
}

HRESULT importPages(SlidesImportEnvParam *param)
{
    return call<ImportSlidesEntry>("ImportSlides", param);
}

HRESULT exportShapes(IStream *stream, const ShapePointers &shapes)
{
    return call<ExportDrawingsEntry>("ExportDrawings", stream, &shapes);
}

HRESULT importShapes(IStream *stream, VynShapeTree *page, ShapePointers *added)
{
    return call<ImportDrawingsEntry>("ImportDrawings", stream, page, added);
}

HRESULT compareDesigns(IMaster *first, IMaster *second, bool withAdditions)
{
    return call<CompareDesignObjectsEntry>("compareDesignObjects", first, second, withAdditions);
}

HRESULT compareDesignPages(IMasterBase *first, IMasterBase *second)
{
    return call<CompareDesignPagesEntry>("CompareDesignPages", first, second);
}

HRESULT exportText(IStream *stream, const std::vector<TxPart> &parts)
{
    return call<ExportArtTextEntry>("ExportArtText", stream, &parts);
}

HRESULT importText(IStream *stream, KTextStreamBase *text, int position, int *added)
{
    return call<ImportArtTextEntry>("ImportArtText", stream, text, position, added);
}

HRESULT exportTextFormat(IStream *stream, drawing::AbstractTextFrame *text)
{
    return call<TextFormatEntry>("ExportTextFormat", stream, text);
}

HRESULT importTextFormat(IStream *stream, drawing::AbstractTextFrame *text)
{
    return call<TextFormatEntry>("ImportTextFormat", stream, text);
}

HRESULT exportPiece(IStream *stream, ISlideBase *page, PresentationPiece piece)
{
    // The order must be that of PresentationPiece, whose value is the index: Timing is 5 and leads
    // to "ExportTiming". A new piece needs its name at the same position here.
    static constexpr const char *entries[] = { "ExportTheme", "ExportLayout", "ExportTextStyles", "ExportColorMapping", "ExportTableStyles", "ExportTiming",
        "ExportBackground", "ExportDefaultText", "ExportTransition" };
    return call<ExportPieceEntry>(entries[int(piece)], stream, page);
}

HRESULT exportMetroBlob(IStream *stream, drawing::AbstractShape *shape)
{
    return call<ExportMetroBlobEntry>("ExportMetroBlob", stream, shape);
}
