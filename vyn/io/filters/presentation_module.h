#pragma once
// What the module for XML presentations does beside opening and saving files: pages and shapes as bytes, for the
// clipboard, for copies and for templates. E_FAIL when the module is missing.
#include "core/base/types.h"

#include <vector>

struct IMaster;
struct IMasterBase;
struct IPresentation;
struct ISlideBase;
struct IStream;
class KTextStreamBase;
class VynShapeTree;
struct TxPart;
namespace dml {
struct LinkHosts;
}
namespace drawing {
class AbstractShape;
class AbstractTextFrame;
}

using PageList = std::vector<ISlideBase *>;
using ShapePointers = std::vector<drawing::AbstractShape *>;

/// What to do with pages that exportPages wrote. They record what they do in the step that the caller has open.
struct SlidesImportEnvParam {
    enum Kind : int { Slides = 1, Designs = 2, Layouts = 3 };

    IStream *source = nullptr; ///< read from its beginning
    IPresentation *target = nullptr;
    Kind kind = Slides;
    /// Slides and designs: how many stand before the new ones. Layouts: the index among those of all masters.
    int position = 0;
    /// Takes the layouts. Slides bring their masters and layouts along, unless the target has the same; where this one is, its
    /// layouts may have changed since.
    IMaster *design = nullptr;
    /// Where slides were copied, while it is open: custom shows that they lead to have slides that weren't copied with them.
    IPresentation *origin = nullptr;
    // Answers, in EMU.
    uint32_t sourceWidth = 0, sourceHeight = 0;
};

/// Slides with their layouts and masters, masters with all their layouts, or layouts. A file that programs can open.
HRESULT exportPages(IStream *stream, IPresentation *presentation, const PageList &pages);
HRESULT importPages(SlidesImportEnvParam *param);

/// Shapes that lie on one page.
HRESULT exportShapes(IStream *stream, const ShapePointers &shapes);
/// On top of the page; `added` gets them, bottom first. Placeholders that the page has no place for go on looking as they
/// did, as plain shapes.
HRESULT importShapes(IStream *stream, VynShapeTree *page, ShapePointers *added);


/// S_OK: both look the same with all their layouts, whatever their names. S_FALSE: they differ.
/// withAdditions: also in what people drew on them, in transitions and in headers and footers.
HRESULT compareDesigns(IMaster *first, IMaster *second, bool withAdditions);
/// The same of two masters alone, whichever layouts they have, or of two layouts.
HRESULT compareDesignPages(IMasterBase *first, IMasterBase *second);

/// Text with its formats, links and fields; each part begins a paragraph. Read into another text, whose caller has deleted
/// what it replaces.
HRESULT exportText(IStream *stream, const std::vector<TxPart> &parts);
/// `added`: how many characters came in.
HRESULT importText(IStream *stream, KTextStreamBase *text, int position, int *added);

/// What the paragraphs of a text and its frame look like, without a letter. Read into another text, its paragraphs take
/// those looks one after the other; the last one goes on.
HRESULT exportTextFormat(IStream *stream, drawing::AbstractTextFrame *text);
HRESULT importTextFormat(IStream *stream, drawing::AbstractTextFrame *text);

/// What else a page or shape consists of, for files of other formats that keep it beside what they can say: each in a small
/// package of its own.
enum class PresentationPiece { Theme, Layout, TextStyles, ColorMapping, TableStyles, Timing, Background, DefaultText, Transition };
HRESULT exportPiece(IStream *stream, ISlideBase *page, PresentationPiece piece);
HRESULT exportMetroBlob(IStream *stream, drawing::AbstractShape *shape);

// The module's entries.
using MakeLinkHostsEntry = void(const drawing::AbstractShape *, dml::LinkHosts *);
using CompareDesignObjectsEntry = HRESULT(IMaster *, IMaster *, bool);
using CompareDesignPagesEntry = HRESULT(IMasterBase *, IMasterBase *);
using ExportSlidesEntry = HRESULT(IStream *, IPresentation *, const PageList *);
using ImportSlidesEntry = HRESULT(SlidesImportEnvParam *);
using ExportDrawingsEntry = HRESULT(IStream *, const ShapePointers *);
using ImportDrawingsEntry = HRESULT(IStream *, VynShapeTree *, ShapePointers *);
using ExportArtTextEntry = HRESULT(IStream *, const std::vector<TxPart> *);
using ImportArtTextEntry = HRESULT(IStream *, KTextStreamBase *, int, int *);
using TextFormatEntry = HRESULT(IStream *, drawing::AbstractTextFrame *);
using ExportPieceEntry = HRESULT(IStream *, ISlideBase *);
using ExportMetroBlobEntry = HRESULT(IStream *, drawing::AbstractShape *);
