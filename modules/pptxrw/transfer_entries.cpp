// The module's entries for pages and shapes that go from one place to another.
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "modules/pptxrw/deck_writer.h"
#include "modules/pptxrw/page_import.h"
#include "modules/pptxrw/page_writer.h"
#include "modules/pptxrw/text_exchange.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/font_table.h"

using namespace pptxrw;
using drawing::AbstractTextFrame;

// Shared by ImportSlides and ImportDrawings. The arguments are checked first, then the right to
// edit, and the stream is read last, so a call refused by those checks leaves it unread. A null
// target fails the cast and ends as E_INVALIDARG; bytes that make no package end as E_FAIL.
template <class Read>
static HRESULT readFrom(IStream *stream, IPresentation *target, Read &&read)
{
    auto *presentation = dynamic_cast<KPresentation *>(target);
    if (!stream || !presentation)
        return E_INVALIDARG;
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    auto package = opc::Package::fromBytes(readWholeStream(stream));
    if (!package)
        return E_FAIL;
    // The package moves into the import, so it must not be used here any more. The import lives
    // until the callback returns; nothing may hold on to it longer.
    PageImport import(presentation, std::move(package));
    return read(import);
}

MODULE_ENTRY HRESULT ExportSlides(IStream *stream, IPresentation *presentation, const PageList *pages)
{
    if (!pages || pages->empty())
        return E_INVALIDARG;
    return writePackage(stream, presentation, [&](DeckWriter &writer) { return writer.writePages(*pages); });
}

MODULE_ENTRY HRESULT ImportSlides(SlidesImportEnvParam *param)
{
    if (!param)
        return E_INVALIDARG;
    return readFrom(param->source, param->target, [&](PageImport &import) {
        // Set before the kind is looked at, so the caller has the source's size even when the
        // import then fails. When readFrom gives up earlier, both fields stay as they were.
        param->sourceWidth = uint32_t(import.sourceSize().width());
        param->sourceHeight = uint32_t(import.sourceSize().height());
        switch (param->kind) {
        case SlidesImportEnvParam::Slides: return import.slides(param->position, param->design, param->origin);
        case SlidesImportEnvParam::Designs: return import.designs(param->position);
        case SlidesImportEnvParam::Layouts:
            // Layouts need a design to go into, so a missing one is refused here; for slides it is
            // passed on even when null.
            return param->design ? import.layouts(param->position, param->design) : E_INVALIDARG;
        }
        return E_INVALIDARG;
    });
}

MODULE_ENTRY HRESULT ExportDrawings(IStream *stream, const ShapePointers *shapes)
{
    // The first shape names the page, and through it the presentation, for the whole list. The
    // others aren't compared with it, so callers pass shapes of one page.
    ISlideBase *page = shapes && !shapes->empty() ? getSlideBase(shapes->front()) : nullptr;
    if (!page)
        return E_INVALIDARG;
    return writePackage(stream, page->getPresentation(), [&](DeckWriter &writer) { return writer.writeShapes(page, *shapes); });
}

MODULE_ENTRY HRESULT ImportDrawings(IStream *stream, VynShapeTree *page, ShapePointers *added)
{
    if (!page || !page->getSlide())
        return E_INVALIDARG;
    return readFrom(stream, page->getSlide()->getPresentation(),
        [&](PageImport &import) { return import.shapes(page, added); });
}

// Follows the text to its frame and on to the document. A null on the way comes out as null, which
// lets callers check once.
static KPresentation *presentationOf(KTextStreamBase *text)
{
    AbstractTextFrame *frame = text ? text->GetTextFrame() : nullptr;
    return frame ? dynamic_cast<KPresentation *>(getDocumentLayer(frame)) : nullptr;
}

MODULE_ENTRY HRESULT ExportArtText(IStream *stream, const std::vector<TxPart> *parts)
{
    KPresentation *presentation = parts && !parts->empty() ? presentationOf(dynamic_cast<KTextStreamBase *>(parts->front().text)) : nullptr;
    if (!stream || !presentation)
        return E_INVALIDARG;
    // Ranges are checked before anything is written, so one bad part fails the whole call. In a
    // text of length 10 an end of 10 passes and 11 is refused, as are empty ranges.
    for (const auto &[text, range] : *parts) {
        if (range.start < 0 || range.length < 1 || range.end() > text->GetLength())
            return E_INVALIDARG;
    }
    const QByteArray piece = writeTextPiece(presentation, *parts);
    return piece.isEmpty() ? E_FAIL : writeToStream(stream, piece);
}

MODULE_ENTRY HRESULT ImportArtText(IStream *stream, KTextStreamBase *text, int position, int *added)
{
    KPresentation *presentation = presentationOf(text);
    if (!stream || !presentation)
        return E_INVALIDARG;
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    const int length = insertTextPiece(presentation, text, position, readWholeStream(stream));
    // A negative length means failure: -1 gives the caller 0 and E_FAIL, while 0 gives 0 and S_OK.
    // After the earlier returns the count is left untouched.
    if (added)
        *added = std::max(length, 0);
    return length < 0 ? E_FAIL : S_OK;
}

MODULE_ENTRY HRESULT ExportTextFormat(IStream *stream, AbstractTextFrame *text)
{
    auto *own = text ? dynamic_cast<KTextStreamBase *>(text->ensureTextStream()) : nullptr;
    KPresentation *presentation = presentationOf(own);
    if (!stream || !presentation)
        return E_INVALIDARG;
    // own can't be null here, since presentationOf gives null for a null text and that was turned
    // away above.
    const QByteArray format = writeTextPiece(presentation, { { own, { 0, own->GetLength() } } });
    return format.isEmpty() ? E_FAIL : writeToStream(stream, format);
}

MODULE_ENTRY HRESULT ImportTextFormat(IStream *stream, AbstractTextFrame *text)
{
    KPresentation *presentation = presentationOf(text ? dynamic_cast<KTextStreamBase *>(text->ensureTextStream()) : nullptr);
    if (!stream || !presentation)
        return E_INVALIDARG;
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    return applyTextFormat(presentation, text, readWholeStream(stream)) ? S_OK : E_FAIL;
}

// S_OK means alike and S_FALSE different. Both count as success, so callers must compare with S_OK
// and not ask SUCCEEDED.
MODULE_ENTRY HRESULT CompareDesignPages(IMasterBase *first, IMasterBase *second)
{
    const auto digest = [](IMasterBase *page) {
        auto *presentation = dynamic_cast<KPresentation *>(page->getPresentation());
        return page->isSlideMaster() ? PageWriter::designDigest(presentation, page) : PageWriter::layoutDigest(presentation, page);
    };
    return areFontsNamedAlike(first->getPresentation(), second->getPresentation()) && digest(first) == digest(second) ? S_OK : S_FALSE;
}

MODULE_ENTRY HRESULT compareDesignObjects(IMaster *first, IMaster *second, bool withAdditions)
{
    if (!first || !second)
        return E_INVALIDARG;
    auto *one = dynamic_cast<KPresentation *>(first->getPresentation());
    auto *other = dynamic_cast<KPresentation *>(second->getPresentation());
    const auto kind = withAdditions ? PageWriter::WithAdditions : PageWriter::WithoutAdditions;
    const int layouts = first->followLayoutCount();
    // Equal counts come first because the loop below uses the first master's count to index both.
    // Layouts are compared by position, so the same ones in another order count as different.
    bool isEqual = layouts == second->followLayoutCount() && areFontsNamedAlike(one, other)
        && PageWriter::designDigest(one, first, kind) == PageWriter::designDigest(other, second, kind);
    for (int i = 0; i < layouts && isEqual; ++i)
        isEqual = PageWriter::layoutDigest(one, first->followLayout(i), kind) == PageWriter::layoutDigest(other, second->followLayout(i), kind);
    return isEqual ? S_OK : S_FALSE;
}
