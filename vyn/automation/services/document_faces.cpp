/*
 * Gives the rest of the program small interfaces onto one presentation: its links, comments,
 * embedded fonts, media, printing and slide pictures. Registration ties an interface id to a
 * function that makes the object, gives it the presentation and returns the interface asked for.
 * From then on the object reads and changes the presentation through a plain pointer, looking
 * things up again at each call. Apart from that pointer, only the font service remembers anything,
 * namely the names of fonts it was not allowed to load. Slides and links are counted from 0.
 */
#include "vyn/api/interfaces/document_faces.h"

#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/share.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/font_table.h"
#include "vyn/api/interfaces/media.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/automation/registration.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/document_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/printing/print_agent.h"

#include <QBuffer>

using zbase::tv_stdptr;

namespace {

/// Its presentation keeps it until it closes, and nobody else may keep it longer.
template <class Interface> class Face : public Interface {
public:
    // Has to come before the other calls, which use m_presentation without checking it. offer()
    // does this right after creating the object.
    void init(KVPresentation *presentation) { m_presentation = presentation; }

protected:
    KVPresentation *m_presentation = nullptr;
};

// Links are collected anew by each call, so an index is good only until links are added or
// removed. Callers that go through several should not change the shapes in between.
class OleLinks : public Face<IKVynOleLinks> {
    Z_MAP_BEGIN(OleLinks)
    Z_ITEM(IKVynOleLinks)
    Z_ITEM(IKOleLinks)
    Z_MAP_END
public:
    int GetLinkCount() override { return int(KVynOleLinks(m_presentation).CollectLinks().size()); }
    HRESULT GetLinkSource(int index, QString *out) override
    {
        drawing::AbstractShape *shape = linkAt(index);
        if (!shape || !out)
            return E_INVALIDARG;
        *out = links::sourceOf(shape);
        return S_OK;
    }
    HRESULT UpdateLink(int index) override
    {
        drawing::AbstractShape *shape = linkAt(index);
        return shape ? KVynOleLinks(m_presentation).UpdateLink(RunningMacros::owner(), shape, ObjectPicture::AtOnce) : E_INVALIDARG;
    }
    // Charts are updated even if the objects failed. A failure of the objects is reported first;
    // otherwise the answer is that of the charts, so a failure of theirs is not lost.
    HRESULT UpdateAutomaticLinks() override
    {
        const KVynOleLinks all(m_presentation);
        const HRESULT objects = all.Update(RunningMacros::owner(), all.CollectAutomaticLinks(links::Kind::Object)),
                      charts = all.Update(RunningMacros::owner(), all.CollectAutomaticLinks(links::Kind::Chart));
        return FAILED(objects) ? objects : charts;
    }

private:
    // Null stands for an index out of range, which the callers turn into E_INVALIDARG. With two
    // links, 0 and 1 are found, while -1 and 2 give null.
    drawing::AbstractShape *linkAt(int index) const
    {
        const auto all = KVynOleLinks(m_presentation).CollectLinks();
        return index >= 0 && index < int(all.size()) ? all[size_t(index)] : nullptr;
    }
};

class KPreCommentsInfo : public Face<IKPreCommentsInfo> {
    Z_MAP_BEGIN(KPreCommentsInfo)
    Z_ITEM(IKPreCommentsInfo)
    Z_MAP_END
public:
    int GetCommentCount() override
    {
        int count = 0;
        // item() gives null past the last slide, and that ends the loop.
        for (int i = 0; slideAt(i); ++i)
            count += GetCommentCountOfSlide(i);
        return count;
    }
    // Answers 0 for a slide without comments as well as for an index that has no slide.
    int GetCommentCountOfSlide(int slide) override
    {
        const auto comments = commentsOf(slide);
        return comments ? comments->Count() : 0;
    }
    // All removals share one undo step. S_OK means that at least one comment went, S_FALSE that
    // there were none. A failing removal ends the work at once, and the step is then already
    // marked done if earlier comments were removed.
    HRESULT RemoveAllComments() override
    {
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), "Delete Comment");
        for (int i = 0; slideAt(i); ++i) {
            const auto comments = commentsOf(i);
            // Goes from the last comment to the first, so that a removal does not shift those
            // still to come. With three comments, items 2, 1 and 0 are taken in turn.
            for (int last = comments ? comments->Count() : 0; last > 0; --last) {
                tv_stdptr<IComment> comment;
                comments->Item(last - 1, comment.put());
                const HRESULT hr = comments->Remove(comment.get());
                if (FAILED(hr))
                    return hr;
                step.done = 1;
            }
        }
        return step.done ? S_OK : S_FALSE;
    }

private:
    ISlide *slideAt(int index) const { return m_presentation->coreDocument()->slides()->item(index); }
    tv_stdptr<IComments> commentsOf(int index) const
    {
        tv_stdptr<IComments> comments;
        if (ISlide *slide = slideAt(index))
            slide->getComments(comments.put());
        return comments;
    }
};

class KVynEmbFontsOp : public Face<IKEmbFontsOp> {
    Z_MAP_BEGIN(KVynEmbFontsOp)
    Z_ITEM(IKEmbFontsOp)
    Z_MAP_END
public:
    HRESULT LoadEmbeddedFont(const QString &name, const QByteArray &data) override
    {
        if (name.isEmpty() || data.isEmpty())
            return E_INVALIDARG;
        // S_FALSE has two meanings: the font was known already, or it may not be loaded. Only in
        // the second case is its name kept for GetUnloadedFonts.
        switch (TxEmbeddedFonts::load(data)) {
        case TxEmbeddedFonts::Loaded: return S_OK;
        case TxEmbeddedFonts::NotAllowed: m_unloaded.append(name); return S_FALSE;
        case TxEmbeddedFonts::Known: return S_FALSE;
        default: return E_FAIL;
        }
    }
    HRESULT GetFontData(const QString &family, const QString &characters, int style, QByteArray *out) override
    {
        if (!out)
            return E_INVALIDARG;
        // The TxEmbeddedFonts calls take no font table, so this object, made from the
        // presentation's table, has to stay in scope until they are done.
        const TxEmbeddedFonts::Use brought(KFontTable::broughtTo(table().get()));
        *out = TxEmbeddedFonts::save(GetFaceName(family, style), style & Bold, style & Italic, characters);
        return out->isEmpty() ? E_FAIL : S_OK;
    }
    bool IsEmbeddedFamily(const QString &name) override
    {
        const auto fonts = table().query<IKFontTableEx>();
        return fonts && fonts->isEmbeddedFont(wstr(name));
    }
    QString GetFaceName(const QString &name, int style) override
    {
        const TxEmbeddedFonts::Use brought(KFontTable::broughtTo(table().get()));
        const QString face = TxEmbeddedFonts::familyFor(name, style & Bold, style & Italic);
        // Without an embedded family for this style the name itself comes back, so callers can use
        // the answer as it is.
        return face.isEmpty() ? name : face;
    }
    // Joins the names refused by LoadEmbeddedFont with those missing fonts of the presentation
    // that TxEmbeddedFonts reports as refused. A font can be in both lists, hence the removal of
    // duplicates.
    QStringList GetUnloadedFonts() override
    {
        QStringList all = m_unloaded;
        for (const QString &name : m_presentation->missingFonts()) {
            if (TxEmbeddedFonts::isRefused(name))
                all.append(name);
        }
        all.removeDuplicates();
        return all;
    }

private:
    // Fetched for each call and not kept, so the answers follow the table that the presentation
    // has at that time.
    tv_stdptr<IKFontTable> table() const
    {
        tv_stdptr<IKFontTable> table;
        m_presentation->coreDocument()->getFontTable(table.put());
        return table;
    }
    QStringList m_unloaded;
};

class MediaPlayService : public Face<IKMediaPlayService> {
    Z_MAP_BEGIN(MediaPlayService)
    Z_ITEM(IKMediaPlayService)
    Z_MAP_END
public:
    HRESULT GetMediaGraph(drawing::AbstractShape *shape, IKMediaGraph **out) override
    {
        // A shape without media counts as a wrong argument and not as an empty answer, and out is
        // left as it was.
        if (!out || !shape || !shape->hasMedia())
            return E_INVALIDARG;
        return zbase::share(m_presentation->media().getShapeMediaGraph(shape), out);
    }
};

// Knows only the print service and not the presentation. init() has to come before GetPageCount,
// which uses the service unchecked.
class KPrintPreDrawer : public IPrintPreDrawer {
    Z_MAP_BEGIN(KPrintPreDrawer)
    Z_ITEM(IPrintPreDrawer)
    Z_MAP_END
public:
    void init(IPrintService *service) { m_service = service; }
    int GetPageCount() override { return m_service->GetPageCount(); }

private:
    tv_stdptr<IPrintService> m_service;
};

class PrintServiceCreator : public Face<IPrintServiceCreator> {
    Z_MAP_BEGIN(PrintServiceCreator)
    Z_ITEM(IPrintServiceCreator)
    Z_MAP_END
public:
    HRESULT CreatePrintService(IPrintPreDrawer **out) override
    {
        tv_stdptr<IPrintService> service;
        // A null out skips making the service and leaves through the same failure return as a
        // service that could not be made.
        const HRESULT hr = out ? _vyCreatePrintService(m_presentation->model(), printJobOfWindow(m_presentation), service.put()) : E_INVALIDARG;
        if (FAILED(hr))
            return hr;
        auto *made = zbase::KComObject<KPrintPreDrawer>::create();
        made->init(service.get());
        *out = made;
        return S_OK;
    }
};

class SlideToImage : public Face<ISlideToImage> {
    Z_MAP_BEGIN(SlideToImage)
    Z_ITEM(ISlideToImage)
    Z_MAP_END
public:
    HRESULT RenderSlideToFile(int slide, const QString &format, const QString &path) override
    {
        ISlide *page = m_presentation->coreDocument()->slides()->item(slide);
        // An index without a slide and a format that cannot be written are both turned down before
        // anything is drawn.
        if (!page || !canWritePicture(format))
            return E_INVALIDARG;
        const FileForOthers forOthers(m_presentation);
        const KDrawUtil4IO drawing(page);
        // The picture is made in memory first, so a drawing that fails does not touch the file at
        // path.
        QBuffer picture;
        picture.open(QIODevice::WriteOnly);
        // The size is the slide's own, turned from twips into whole pixels; callers cannot choose
        // another.
        return drawing.write(&picture, format, (drawing.size() / TwipsPerPixel).toSize()) ? writeWholeFile(path, picture.data()) : E_FAIL;
    }
};

// Interface is the id that is registered, Object the class that answers to it. The smart pointer
// holds the first reference only within the function: after a successful QueryInterface the
// caller's reference keeps the object, and after a failed one the object goes away on return.
template <class Interface, class Object> void offer()
{
    setDocumentService(iidOf<Interface>(), [](KVPresentation *presentation, void **out) {
        const auto object = zbase::adoptPtr(zbase::KComObject<Object>::create());
        object->init(presentation);
        return object->QueryInterface(iidOf<Interface>(), out);
    });
}

}

// Has to run before a presentation is asked for one of these services.
void registerDocumentFaces()
{
    // OleLinks answers to two ids, each registered on its own. It keeps nothing but the
    // presentation, so separate objects for the two ids would give the same answers.
    offer<IKOleLinks, OleLinks>();
    offer<IKVynOleLinks, OleLinks>();
    offer<IKPreCommentsInfo, KPreCommentsInfo>();
    offer<IKEmbFontsOp, KVynEmbFontsOp>();
    offer<IKMediaPlayService, MediaPlayService>();
    offer<IPrintServiceCreator, PrintServiceCreator>();
    offer<ISlideToImage, SlideToImage>();
    // Does not go through offer(), since the pool is created by its class id and needs no
    // presentation.
    setDocumentService(iidOf<IColorSchemeDataPool>(), [](KVPresentation *, void **out) {
        return createDocumentObject(guidFromText(documentClass::ColorSchemePool), iidOf<IColorSchemeDataPool>(), out);
    });
}
