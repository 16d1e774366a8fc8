/*
 * Applies designs to the active presentation on behalf of scripts. The applying methods choose a
 * DesignUse, either fixed or worked out from the view and the selected pages, and pass it to one
 * shared step that turns the script's argument into a design, opens an undo step and runs
 * applyDesign. Two methods stand apart: ApplyTemplateFile hands on to the presentation's own
 * ApplyTemplate, and RequestDesignPreview draws a design into a picture file. Nothing is kept
 * between calls, so window, view and selection are read afresh.
 */
#include "vyn/automation/services/design_tool.h"

#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <QFileInfo>

using zbase::tv_stdptr;

namespace {

/// The design that a script names: a Design object, or what the first slide of a file shows.
class DesignSource {
public:
    // An object wins over text: the string is read only if the variant holds no design. With
    // neither, m_result keeps its initial E_INVALIDARG.
    DesignSource(const VARIANT &source, KVPresentation *receiver)
    {
        const VariantArg what(source);
        m_design = zbase::queryInterface<IMaster>(what.toUnknown()).get();
        const QString path = m_design ? QString() : bstrToQString(what.toBstr());
        if (m_design || path.isEmpty())
            return;
        // The name set below includes the extension, so a design from decks/Blue.potx becomes
        // "Blue.potx". It is set only if there is a receiver and the receiver has no equivalent
        // design yet.
        m_result = readDesigns(m_file, receiver, TemplateFile(path).path(), &m_design);
        // People look for it by the name of the file.
        if (SUCCEEDED(m_result) && receiver && !findEquivalentDesign(m_design, receiver->coreDocument(), false))
            m_design->setName(wstr(QFileInfo(path).fileName()));
    }
    // A design passed as an object never touches m_result, so the pointer is asked first.
    HRESULT result() const { return m_design ? S_OK : m_result; }
    IMaster *design() const { return m_design; }

private:
    // Lives as long as the DesignSource. m_design holds no reference of its own, so use design()
    // only while the source exists.
    OpenFreePresentationFileHelper m_file;
    IMaster *m_design = nullptr;
    HRESULT m_result = E_INVALIDARG;
};

class KDesignTool : public KCoreObject<vynoldapi::DesignTool> {
    Z_MAP_BEGIN(KDesignTool)
    Z_ITEM(vynoldapi::DesignTool)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // In the master view the design takes the place of the selected masters, or is just added if
    // none is selected. Elsewhere several selected slides mean kDesignForSelection; a single one
    // means kDesignForAll while the presentation has one design, and kDesignForMasters once it has
    // more. One selected slide and two designs thus give kDesignForMasters.
    HRESULT ApplyDesign(VARIANT source) override
    {
        // Without a presentation the answer is S_OK; a presentation with no document window in
        // front gives E_FAIL.
        const KVDocumentWindow *window = activeWindow();
        if (!activePresentation() || !window)
            return activePresentation() ? E_FAIL : S_OK;
        const int view = viewType();
        const bool amongMasters = view == ViewType::SlideMaster;
        if (!amongMasters && view != ViewType::Normal && view != ViewType::SlideSorter && view != ViewType::NotesPage)
            return E_FAIL;
        const std::vector<ISlideBase *> pages = selectedPages();
        int designs = 0;
        activePresentation()->coreDocument()->designs()->getCount(&designs);
        // Having no slides selected is not an error: S_FALSE tells the caller that nothing was
        // changed.
        if (pages.empty() && !amongMasters)
            return S_FALSE;
        return apply(source, amongMasters ? (pages.empty() ? kDesignAdded : kDesignInPlaceOfMasters)
                : pages.size() > 1 ? kDesignForSelection
                : designs == 1     ? kDesignForAll
                                   : kDesignForMasters);
    }
    HRESULT ReplaceDesign(VARIANT source) override { return apply(source, kDesignForAllAlone); }
    HRESULT ApplyToSelectedSlides(VARIANT source) override { return applyToSlides(source, kDesignForSelection); }
    HRESULT ApplyToMatchingSlides(VARIANT source) override { return applyToSlides(source, kDesignForMasters); }
    HRESULT ReplaceDesignInMasterView(VARIANT source) override
    {
        // The view is checked first, so in other views the source is not even read.
        return viewType() == ViewType::SlideMaster ? ReplaceDesign(source) : E_FAIL;
    }
    HRESULT ApplyDesignInMasterView(VARIANT source) override
    {
        // Past this check ApplyDesign can only take its master branch and ends with
        // kDesignInPlaceOfMasters or kDesignAdded.
        return viewType() == ViewType::SlideMaster ? ApplyDesign(source) : E_FAIL;
    }
    HRESULT AddDesign(VARIANT source) override { return apply(source, kDesignAdded); }
    HRESULT ApplyTemplateFile(BSTR path) override
    {
        // The path goes on as it is: DesignSource is not involved, and no undo step is opened
        // here.
        KVPresentation *presentation = activePresentation();
        return presentation ? forScripts(presentation)->ApplyTemplate(path) : E_FAIL;
    }
    HRESULT RequestDesignPreview(VARIANT source, BSTR picture, int32_t width, int32_t height) override
    {
        constexpr int Largest = 10000;
        // Each side must lie between 1 and 10000. This is checked before a source file is opened
        // for nothing.
        if (width <= 0 || height <= 0 || width > Largest || height > Largest || !SysStringLen(picture))
            return E_INVALIDARG;
        // No receiver is given, so a design read from a file keeps its name.
        const DesignSource read(source, nullptr);
        if (FAILED(read.result()))
            return read.result();
        const QImage image = KDrawUtil4IO(read.design()).image({ width, height });
        return image.save(bstrToQString(picture)) ? S_OK : STG_E_WRITEFAULT;
    }

private:
    static KVPresentation *activePresentation() { return KVApplication::getInstance()->activePresentation(); }
    static KVDocumentWindow *activeWindow()
    {
        KVPresentation *presentation = activePresentation();
        return presentation ? dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow()) : nullptr;
    }
    static int viewType()
    {
        // Stays None without a document window, which matches none of the views that callers
        // accept.
        int32_t type = ViewType::None;
        if (KVDocumentWindow *window = activeWindow())
            window->get_ViewType(&type);
        return type;
    }
    // The pages are masters in the master view and slides in the others, brought to their common
    // base. An empty list can also mean that there is no document window.
    static std::vector<ISlideBase *> selectedPages()
    {
        KVDocumentWindow *window = activeWindow();
        if (!window)
            return {};
        if (viewType() == ViewType::SlideMaster) {
            const std::vector<IMasterBase *> masters = window->selection()->GetSelectedMasters();
            return { masters.begin(), masters.end() };
        }
        const std::vector<ISlide *> slides = window->selection()->GetSelectedSlides();
        return { slides.begin(), slides.end() };
    }
    HRESULT applyToSlides(const VARIANT &source, const DesignUse &use)
    {
        // In the master view the pages would be masters and not empty, hence the separate test of
        // the view.
        return selectedPages().empty() || viewType() == ViewType::SlideMaster ? E_FAIL : apply(source, use);
    }
    HRESULT apply(const VARIANT &source, const DesignUse &use)
    {
        KVPresentation *presentation = activePresentation();
        if (!presentation)
            return E_FAIL;
        // Files are read before the step.
        const DesignSource read(source, presentation);
        if (FAILED(read.result()))
            return read.result();
        // Opened only once a design is at hand, so an unreadable source leaves no step behind.
        KTransToolGuard step(presentation->GetTextTransactionTool(), "Design Template");
        const HRESULT hr = applyDesign(presentation->coreDocument(), read.design(), use, selectedPages());
        // Only S_OK marks the step as done. S_FALSE is no failure for the caller, yet it leaves
        // the step unmarked.
        step.done = hr == S_OK;
        return hr;
    }
};

}

// The parent supplies the application and must not be null. The caller takes over the reference,
// as the test does with adoptPtr.
IKCoreObject *createDesignTool(IKCoreObject *parent)
{
    auto *tool = zbase::KComObject<KDesignTool>::create();
    tool->_Create(parent->GetApplication(), parent);
    return tool;
}
