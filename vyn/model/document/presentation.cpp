/*
 * Builds a presentation on a data layer, hands out its interfaces and ends it again. Construction
 * has two steps: the constructor makes the root record, then init hangs the document, slide ids
 * and comment authors below it and makes the helpers that need them. Views come later, on first
 * request, and stay in members. At the end, terminate ends slides, guides and drawings, and the
 * destructor clears the history and detaches the text filter.
 */
#include "vyn/model/document/presentation.h"

#include "core/base/class_table.h"
#include "core/base/com_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/mru_colors.h"
#include "core/runtime/gpcrypt.h"
#include "core/store/transaction_tool.h"
#include "core/text/text_styles.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/client_anchors.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/view_layers.h"
#include "vyn/model/text/slide_text_filter.h"

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;
using Data = DKPresentationData;

HRESULT KPresentation::create(IKDataLayer *layer, KPresentation **out)
{
    // Checked before anything is made, so these errors leave out as it was.
    if (!layer || !out)
        return E_INVALIDARG;
    *out = new KPresentation(layer);
    // The pointer is written before init runs: after a failed init the caller still holds the
    // object and has to release it.
    return (*out)->init();
}

KPresentation::KPresentation(IKDataLayer *layer)
    : m_identity(guidToText(newGuid()))
    , m_layer(layer)
{
    zav::createAtom(layer, m_data.put());
}

QString KPresentation::origin() const
{
    // A deferred digest is computed by the first get() and shared by later ones, so this call may
    // read a whole file. Without a digest, or with an empty one, the identity answers instead.
    const QByteArray contents = m_origin.valid() ? m_origin.get() : QByteArray();
    return contents.isEmpty() ? m_identity : QString::fromLatin1(contents);
}

void KPresentation::setOrigin(const QString &path, const ReadContents::Digest &contents)
{
    m_origin = contents.valid() ? contents : std::async(std::launch::deferred, zrt::gpcrypt::digestOfFile, path).share(); // most are never asked for it
}

// Makes a record of type T on the same data as the root and stores it there under the property.
template <class T>
static HRESULT addRecord(DKPresentationData *data, int property)
{
    tv_stdptr<T> record;
    const HRESULT hr = zav::createAtom(data, record.put());
    return SUCCEEDED(hr) ? data->setObjectProperty(property, record.get()) : hr;
}

// The order matters: the notes anchor below is given document(), which is null until the first
// record has been stored.
HRESULT KPresentation::init()
{
    HRESULT hr = addRecord<DKDocument>(m_data.get(), Data::Document);
    if (SUCCEEDED(hr))
        hr = addRecord<DKSlideIdMgr>(m_data.get(), Data::SlideIdManager);
    tv_stdptr<KCommentAuthors> authors;
    if (SUCCEEDED(hr))
        hr = zav::createAtom(m_data.get(), authors.put());
    // Checked once for the three records; a failed step skips those after it, and the helpers are
    // not made.
    if (FAILED(hr))
        return hr;
    m_data->setObjectProperty(Data::CommentAuthors, static_cast<ICommentAuthors *>(authors.get()));
    m_notesAnchor = adoptPtr<IKClientAnchor>(KComObject<KNotesAnchorImpl>::create(this, document()));
    m_textFilter = adoptPtr<IKTextFilter>(KComObject<KTextFilter>::create(this));

    tv_stdptr<IKDrawingService> service;
    tv_stdptr<IKDrawingDataMgr> drawings;
    hr = CreateDrawingService2(service.put());
    if (SUCCEEDED(hr))
        hr = service->createDataMgr(m_layer.get(), drawings.put());
    // The drawing manager goes through the ordinary setter, whose result becomes that of init.
    return SUCCEEDED(hr) ? setDrawingDataManager(drawings.get()) : hr;
}

// The slides go first and the drawing manager last. The records themselves stay until the object
// is destroyed.
HRESULT KPresentation::terminate()
{
    termSlides();
    for (auto &guides : m_guideLines)
        guides.reset();
    if (auto *drawings = m_data->objectProperty<IKDrawingDataMgr>(Data::DrawingDataManager))
        drawings->terminate();
    return S_OK;
}

// The body runs before members are destroyed, so slides that the history lets go still find the
// records and the layer in place.
KPresentation::~KPresentation()
{
    // The history holds slides that need the presentation until their end.
    if (KTransactionTool *history = m_layer->transactionTool())
        history->ResetUndo();
    m_textFilter->SetSlide(nullptr, 0); // fields of texts copied elsewhere may hold it
}

HRESULT KPresentation::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    // IUnknown is answered with the same pointer whichever face was asked, because the parts
    // forward their queries here; COM compares objects by that pointer.
    if (id == iidOf<IPresentation>() || id == iidOf<IUnknown>())
        *out = static_cast<IPresentation *>(this);
    else if (id == iidOf<ISlides>())
        *out = static_cast<ISlides *>(&m_slides);
    else if (id == iidOf<IDesigns>())
        *out = static_cast<IDesigns *>(&m_designs);
    else if (id == iidOf<ISlideLayouts>())
        *out = static_cast<ISlideLayouts *>(&m_layouts);
    else if (id == iidOf<IPageSetup>())
        *out = static_cast<IPageSetup *>(&m_pageSetup);
    else if (id == iidOf<IPresentRightInfo>())
        *out = static_cast<IPresentRightInfo *>(&m_rightInfo);
    if (!*out)
        return E_NOINTERFACE;
    // One count serves the faces too, so a reference to the slides keeps the whole presentation
    // alive.
    AddRef();
    return S_OK;
}

HRESULT KPresentation::getSlides(ISlides **out)
{
    return handOut<ISlides>(&m_slides, out);
}
HRESULT KPresentation::getDesigns(IDesigns **out)
{
    return handOut<IDesigns>(&m_designs, out);
}
HRESULT KPresentation::getPageSetup(IPageSetup **out)
{
    return handOut<IPageSetup>(&m_pageSetup, out);
}

// --- Services for slides

DKSlideIdMgr *KPresentation::getSlideIdManager() const
{
    return m_data->objectProperty<DKSlideIdMgr>(Data::SlideIdManager);
}

HRESULT KPresentation::getDocumentService(IKClientAnchor **out, int ofSlides)
{
    return ofSlides ? getSlideAnchor(out) : getNotesAnchor(out);
}

HRESULT KPresentation::getSlideAnchor(IKClientAnchor **out)
{
    // This anchor is kept in the document record, while the one for notes is a member that init
    // fills. Without a document the answer is E_FAIL.
    return document() ? handOut(document()->objectProperty<IKClientAnchor>(DKDocument::SlideAnchor), out) : E_FAIL;
}

HRESULT KPresentation::getNotesAnchor(IKClientAnchor **out)
{
    return handOut(m_notesAnchor.get(), out);
}

// --- Views

HRESULT KPresentation::getView(ViewKind kind, IViewBase **out)
{
    // Made on the first request and kept for later ones, so repeated calls give the same view.
    if (!m_views[kind]) {
        // Only the notes text view names a category of its own; the others pass 0.
        const HRESULT hr = createViewLayer(this, kind == NotesTextView ? CategoryNotesText : 0, m_views[kind].put());
        if (FAILED(hr))
            return hr;
    }
    return handOut(m_views[kind].get(), out);
}

HRESULT KPresentation::getSorterView(IViewBase **out)
{
    return getView(SorterView, out);
}
HRESULT KPresentation::getOutlineView(IViewBase **out)
{
    return getView(OutlineView, out);
}
HRESULT KPresentation::getNotesView(IViewBase **out)
{
    return getView(NotesView, out);
}
HRESULT KPresentation::getSlideView(IViewBase **out)
{
    return getView(SlideView, out);
}
HRESULT KPresentation::getNotesTextView(IViewBase **out)
{
    return getView(NotesTextView, out);
}

HRESULT KPresentation::getNormalView(INormalView **out)
{
    if (!m_normalView) {
        KNormalView *view = nullptr;
        const HRESULT hr = zav::createAtom(m_data.get(), &view, true);
        if (FAILED(hr))
            return hr;
        // Set only after success, so a failed attempt leaves the member null and the next call
        // tries again.
        m_normalView.attach(view);
    }
    return handOut(m_normalView.get(), out);
}
