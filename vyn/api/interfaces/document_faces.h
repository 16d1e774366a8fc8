#pragma once
// Services of an open presentation that stand above it, for whoever lies below or plugs into it: IKDocument::service<I>().
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QStringList>

#include <vector>

struct IKMediaGraph;
namespace drawing {
class AbstractShape;
}

/// Files that its slides show, counted from 0 in the order of pages and shapes.
struct IKOleLinks : IUnknown {
    virtual int GetLinkCount() = 0;
    virtual HRESULT GetLinkSource(int index, QString *out) = 0;
    virtual HRESULT UpdateLink(int index) = 0;
    /// Those that follow their files; the first failure.
    virtual HRESULT UpdateAutomaticLinks() = 0;
};
Z_IID(IKOleLinks, "81CB046A-7BA4-42A0-9F5B-937A6B8EF4E0")
struct IKVynOleLinks : IKOleLinks { };
Z_IID(IKVynOleLinks, "A6CB492E-B9EC-44EE-88BE-A552656D97E4")

struct IKPreCommentsInfo : IUnknown {
    virtual int GetCommentCount() = 0;
    /// Of the slide with that index.
    virtual int GetCommentCountOfSlide(int slide) = 0;
    virtual HRESULT RemoveAllComments() = 0;
};
Z_IID(IKPreCommentsInfo, "FD7C225B-416D-495A-9202-2FA7E1D29F11")

/// Fonts that files bring along.
struct IKEmbFontsOp : IUnknown {
    enum Style { Regular = 0, Bold = 1, Italic = 2 };
    /// S_FALSE when the system has the family, or its maker permits only to look at it; then it is among the unloaded ones.
    virtual HRESULT LoadEmbeddedFont(const QString &name, const QByteArray &data) = 0;
    /// characters: empty for all of them.
    virtual HRESULT GetFontData(const QString &family, const QString &characters, int style, QByteArray *out) = 0;
    virtual bool IsEmbeddedFamily(const QString &name) = 0;
    /// The nearest cut that came along; the name itself when none did.
    virtual QString GetFaceName(const QString &name, int style) = 0;
    virtual QStringList GetUnloadedFonts() = 0;
};
Z_IID(IKEmbFontsOp, "44D72A89-79F6-4D2E-A223-23365E177853")

/// What plays while people edit.
struct IKMediaPlayService : IUnknown {
    /// With a reference. E_FAIL when there is nothing to play it with.
    virtual HRESULT GetMediaGraph(drawing::AbstractShape *shape, IKMediaGraph **out) = 0;
};
Z_IID(IKMediaPlayService, "DB913EE7-6655-4D4A-B0C2-BE6F242E149C")

/// How many sheets a print-out takes now.
struct IPrintPreDrawer : IUnknown {
    virtual int GetPageCount() = 0;
};
Z_NAMED_IID(IPrintPreDrawer)
struct IPrintServiceCreator : IUnknown {
    /// With a reference.
    virtual HRESULT CreatePrintService(IPrintPreDrawer **out) = 0;
};
Z_IID(IPrintServiceCreator, "45531C7D-6A05-4893-896D-DB3D7BEA681F")

struct ISlideToImage : IUnknown {
    /// format: "png", "svg", "emf" and the like. Slides count from 0.
    virtual HRESULT RenderSlideToFile(int slide, const QString &format, const QString &path) = 0;
};
Z_IID(ISlideToImage, "A512BBD1-22C6-43AF-B8CC-FE8A125E2EC6")

/// Other words for the one at the caret.
struct IKVynThesaurus : IUnknown {
    struct Meaning {
        QString kind; ///< "noun" and such
        QStringList words;
    };
    struct Word {
        int start = 0, length = 0; ///< in the edited text
        QString word;
        int language = 0;
        std::vector<Meaning> meanings;
    };
    virtual HRESULT LookUp(Word *out) = 0;
    /// In its place, with its capitals. One undo step.
    virtual HRESULT ReplaceSynonym(const QString &synonym) = 0;
};
Z_IID(IKVynThesaurus, "3DBF7950-D3A9-4A5A-B336-E0F50D144E6D")
