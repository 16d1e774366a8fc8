// How sections look in one window, and the other things that it keeps for commands.
#include "core/base/share.h"
#include "core/base/strings.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/views/view.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"

#include <algorithm>

// Keeps the state of sections for one window: which are expanded, which is current and which is
// active, along with the remembered slide and smaller values for commands. Sections are given by
// numbers from 1 and looked up afresh in the document's list at each call. The current section and
// the flag for all sections are only claims, which the getters check against the slides that are
// really selected. SetCurrentSectionIndex() clears both, so the flag has to be set after it.
zbase::tv_stdptr<ISections> KVDocumentWindow::sectionList() const
{
    zbase::tv_stdptr<ISections> sections;
    if (VynDocumentLayer *document = documentLayer(); document && document->getPresentation())
        document->getPresentation()->getSections(sections.put());
    return sections;
}

HRESULT KVDocumentWindow::GetSection(int section, ISection **out) const
{
    const auto sections = sectionList();
    // Numbers start at 1 here but at 0 in the list, so section 3 is item 2.
    return zbase::share(sections ? sections->getSection(section - 1) : nullptr, out);
}

// An entry is found again only if both the object and its identifier match, so another section
// that comes to lie at the same address doesn't inherit the state. The section must not be null.
static QPair<ISection *, QString> keyOf(ISection *section)
{
    return { section, toQString(section->getIdentifier()) };
}

bool KVDocumentWindow::IsSectionExpanded(int section)
{
    zbase::tv_stdptr<ISection> found;
    // The lookup is tested first, so that keyOf() never gets a null section. Sections that aren't
    // found or have no entry count as expanded.
    return FAILED(GetSection(section, found.put())) || m_expandedSections.value(keyOf(found.get()), true);
}

HRESULT KVDocumentWindow::SetSectionExpanded(int section, bool expanded)
{
    zbase::tv_stdptr<ISection> found;
    // Setting what already holds fires no event. Expanding a section without an entry is such a
    // case, since true is the default.
    if (FAILED(GetSection(section, found.put())) || m_expandedSections.value(keyOf(found.get()), true) == expanded)
        return S_OK;
    m_expandedSections[keyOf(found.get())] = expanded;
    if (const auto events = zbase::queryInterface<IPresentationEventHost>(m_presentation))
        events->FireEvent(PresentationEvent::Sections, 0);
    return S_OK;
}

/// Whoever selects other slides, be it by script, has left the header: Delete must not take its section.
static bool isSelected(VynDocumentSelection *selection, ISection *section)
{
    SlideContainerSelection *list =
        selection && selection->isSlideContainerActive(CategorySlide) ? selection->getActiveSlideContainerSelection() : nullptr;
    // Without an active selection of slides the list stays null and the answer is false.
    const std::vector<SlideLayer *> slides = list ? list->getSelectedSlides() : std::vector<SlideLayer *>();
    // Equal counts, with each selected slide inside the section, mean that exactly its slides are
    // selected; two out of three fail on the count. An empty section matches an empty selection,
    // so its header can stay current.
    return list && int(slides.size()) == section->getSlideCount()
        && std::all_of(slides.begin(), slides.end(), [=](SlideLayer *slide) { return section->containsSlide(numberOf(slide->getSlide())); });
}

// The flag alone isn't enough: as many slides must be selected as the document has. With 9 of 10
// selected the answer is false, though m_allSections stays set.
bool KVDocumentWindow::GetSectionSelectFlag()
{
    VynDocumentSelection *selection = m_allSections ? documentSelection() : nullptr;
    return selection && selection->isSlideContainerActive(CategorySlide)
        && int(selection->getActiveSlideContainerSelection()->getSelectedSlides().size()) == documentLayer()->getSlideCount(CategorySlide);
}

int KVDocumentWindow::GetCurrentSectionIndex()
{
    const auto sections = m_currentSection ? sectionList() : nullptr;
    for (int i = 0; sections && i < sections->getCount(); ++i) {
        // The remembered section is looked for in the list before it is used, so one that has left
        // the document gives 0.
        if (sections->getSection(i) == m_currentSection)
            return isSelected(documentSelection(), m_currentSection) ? i + 1 : 0;
    }
    return 0;
}

HRESULT KVDocumentWindow::SetCurrentSectionIndex(int section)
{
    // Both are cleared before the lookup, so that 0 or a number that isn't found leaves no section
    // current. Only the latter can fail; 0 is a valid way to say none.
    m_allSections = false;
    m_currentSection = nullptr;
    if (!section)
        return S_OK;
    zbase::tv_stdptr<ISection> found;
    const HRESULT result = GetSection(section, found.put());
    m_currentSection = found.get();
    return result;
}

// Makes a section current and selects its slides, which GetCurrentSectionIndex() needs in order to
// report it. With 0 the current section is cleared and the slides stay selected as they are.
void KVDocumentWindow::focusSection(int section)
{
    SetCurrentSectionIndex(section);
    if (!section)
        return;
    SetActiveSectionNumber(section);
    zbase::tv_stdptr<ISection> own;
    GetSection(section, own.put());
    const KSelectionBatch batch(m_selection.get());
    m_selection->ClearSlideRange(); // an empty one has none
    // Backwards: the last one that is selected is shown.
    for (int i = own ? own->getSlideCount() : 0, add = 0; i-- > 0; add = 1) {
        // With three slides i runs 2, 1, 0: the last slide is selected with add 0, the others join
        // it with add 1, and the section's first slide comes last. A slide that isn't found is
        // passed over.
        zbase::tv_stdptr<ISlide> slide;
        const int id = makeSlideId(CategorySlide, uint32_t(own->getSlideAt(i)));
        if (SUCCEEDED(documentLayer()->getPresentation()->slides()->getById(id, slide.put())))
            m_selection->SelectSlide(slide.get(), add);
    }
}

// The number is stored without checking that such a section exists; only a list of sections is
// required. Unlike the current section, it doesn't depend on the selected slides.
HRESULT KVDocumentWindow::SetActiveSectionNumber(int section)
{
    if (!sectionList())
        return E_FAIL;
    m_activeSection = section;
    return S_OK;
}

HRESULT KVDocumentWindow::SelectLastNonEmptySection(bool all)
{
    const auto sections = sectionList();
    const int count = sections ? sections->getCount() : 0;
    if (count <= 0)
        return S_FALSE;
    // If every section is empty, the last one remains chosen. With 4, 2 and 0 slides the loop
    // stops at section 2.
    int chosen = count;
    for (int i = count; i > 0; --i) {
        if (sections->getSection(i - 1)->getSlideCount() > 0) {
            chosen = i;
            break;
        }
    }
    SetActiveSectionNumber(chosen);
    SetCurrentSectionIndex(chosen);
    // Has to follow SetCurrentSectionIndex(), which resets it. No slides are selected here, so the
    // getters report this state only while the matching slides are selected.
    m_allSections = all;
    return S_OK;
}

// ---- What the window remembers ----

int KVDocumentWindow::GetSelectionKey()
{
    VynDocumentLayer *document = documentLayer();
    // The key is allotted on first use and then kept. Without a document it stays negative, and a
    // later call tries again.
    if (m_selectionKey < 0 && document)
        m_selectionKey = document->allotSelDescriptor();
    return m_selectionKey;
}

void KVDocumentWindow::RememberCurrentSlide()
{
    int index = -1;
    zbase::tv_stdptr<ISlide> slide;
    if (m_selection && m_selection->GetDisplayedSlide(slide.put()) == S_OK)
        documentLayer()->getPresentation()->slides()->indexOf(slide.get(), &index);
    // Stored counting from 1: index 4 becomes 5, and -1, when no slide was found, becomes 0.
    m_rememberedSlide = index + 1;
}

// Corrects the stored number as well as returning it. Slide 7 remembered in a document that now
// has 4 gives 1, not 4; 0 is returned only when there are no slides.
int KVDocumentWindow::GetRememberedSlideIndex()
{
    const int count = documentLayer() ? documentLayer()->getSlideCount(CategorySlide) : 0;
    if (!count)
        m_rememberedSlide = 0;
    else if (m_rememberedSlide > count || !m_rememberedSlide)
        m_rememberedSlide = 1;
    return m_rememberedSlide;
}

HRESULT KVDocumentWindow::QueryView(const GUID &id, void **out)
{
    *out = nullptr;
    // An id that doesn't match still ends in S_OK, so callers have to test the pointer rather than
    // the result.
    if (m_view && id == iidOf<vynoldapi::View>())
        m_view->QueryInterface(id, out);
    return S_OK;
}

HRESULT KVDocumentWindow::CreateView(vynoldapi::View **out)
{
    if (!out || !m_presentation)
        return out ? E_FAIL : E_INVALIDARG;
    // Each call makes a new view for this window; m_view is left alone.
    KVView *view = zbase::KComObject<KVView>::create();
    view->init(this);
    *out = view;
    return S_OK;
}

HRESULT KVDocumentWindow::GetPaneEventTarget(IUnknown **out)
{
    return zbase::share(m_paneEventTarget.get(), out);
}

HRESULT KVDocumentWindow::GetPaneFit(int kind, int *fit)
{
    return fit ? (*fit = paneFit(kind), S_OK) : E_INVALIDARG;
}

HRESULT KVDocumentWindow::SetPresentationTag(int tag)
{
    // The tag is handed to the presentation rather than kept in the window. The cast also gives
    // null for a window without a presentation, which ends in E_FAIL.
    auto *presentation = dynamic_cast<KVPresentation *>(m_presentation);
    return presentation ? (presentation->setWindowTag(tag), S_OK) : E_FAIL;
}

HRESULT KVDocumentWindow::GetPresentationTag(int *tag)
{
    const auto *presentation = dynamic_cast<KVPresentation *>(m_presentation);
    return presentation ? (*tag = presentation->windowTag(), S_OK) : E_FAIL;
}

HRESULT KVDocumentWindow::GetSectionsStateInfo(IKSectionsStateInfo **out)
{
    // The window itself serves as the state object, so what is handed out shares its lifetime and
    // its current values.
    return zbase::share<IKSectionsStateInfo>(this, out);
}

// Useful only while print preview is shown, because switching to another view drops the snapshot.
// Restoring doesn't use it up, so it can be repeated.
bool KVDocumentWindow::RestorePreviewSelection()
{
    if (!m_beforePreview)
        return false;
    m_selection->restore(m_beforePreview.get());
    return true;
}
