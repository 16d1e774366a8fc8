// What every presentation gets before people see it.
#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/base/com_object.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "core/api/enums.h"
#include "core/text/fonts.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/text/used_fonts.h"

#include <QGuiApplication>
#include <QTimer>

using zbase::tv_stdptr;

/// The usual masters are made for usual pages.
static void fitToPages(ISlideBase *master)
{
    for (drawing::AbstractShape *shape : collectSlideShapes(master, [](drawing::AbstractShape *) { return true; }))
        rescaleNotesMasterPlaceholder(master, dynamic_cast<VynIndividualShape *>(shape));
}

// Makes whichever of the two masters is missing and leaves existing ones alone. If the notes
// master fails, its error is returned and no handout master is tried.
HRESULT ensurePageMasters(KPresentation *model)
{
    HRESULT hr = S_OK;
    if (!model->notesMaster()) {
        hr = model->newDefaultNotesMaster(tv_stdptr<INotesMaster>().put());
        fitToPages(model->notesMaster());
        const QSizeF slide = slideSize(model);
        KSlideScale(slide, slide, ScaleSlideMode::Fit).changeNotespageImageSlidePh(model->notesMaster());
    }
    if (SUCCEEDED(hr) && !model->handoutMaster()) {
        hr = model->newDefaultHandoutMaster(tv_stdptr<IHandoutMaster>().put());
        fitToPages(model->handoutMaster());
    }
    return hr;
}

HRESULT KVPresentation::ensurePageMasters()
{
    return ::ensurePageMasters(m_model.get());
}

// Sorts the slides, in presentation order, into one list per section, then rewrites the sections
// whose own list differs. Slides numbered 256, 257 and 258 that end up at places 0, 1 and 1 give
// the lists {256} and {257, 258}.
void KVPresentation::rebuildSectionSlideLists()
{
    tv_stdptr<ISections> sections;
    int slides = 0;
    if (FAILED(m_model->getSections(sections.put())) || !sections->getCount())
        return;
    m_model->slides()->getCount(&slides);
    std::vector<int> numbers, places;
    for (int i = 0; i < slides; ++i) {
        numbers.push_back(numberOf(m_model->slides()->item(i)));
        places.push_back(sections->findSectionOfSlide(numbers.back()));
    }
    // What comes back is used as indexes into lists, so each value has to lie between 0 and
    // getCount() - 1, also for a slide that no section has claimed.
    places = sectionsInOrder(places);
    std::vector<std::vector<int>> lists(size_t(sections->getCount()));
    for (size_t i = 0; i < places.size(); ++i)
        lists[size_t(places[i])].push_back(numbers[i]);
    for (size_t i = 0; i < lists.size(); ++i) {
        ISection *section = sections->getSection(int(i));
        std::vector<int> old;
        for (int k = 0; k < section->getSlideCount(); ++k)
            old.push_back(section->getSlideAt(k));
        if (old == lists[i])
            continue;
        section->clearSlides();
        for (const int number : lists[i])
            section->insertSlide(number, -1);
    }
}

// Completes the model first, then adds what rests on it: properties, the window if one is wanted,
// the hook for pictures and the start of undo. If a page master can't be made, it ends before
// createWindow().
HRESULT KVPresentation::_FinishLoad(bool withWindow)
{
    const PerfProxy::KEnvState measured("KVPresentation::_FinishLoad");
    // No return may come between here and the reset below, or the presentation would stay marked
    // as being set up. So hr is looked at only after that.
    m_settingUp = true;
    const HRESULT hr = ensurePageMasters();
    // Nobody could add a slide otherwise. Only files that are made to hold people up have hundreds of masters without any.
    constexpr int Most = 20;
    // Ends at the first index without a master. Because of the &&, made counts just the masters
    // without layouts: of 25 such masters the first 20 get layouts and 5 stay as they are.
    for (int i = 0, made = 0; IMaster *master = m_model->designs()->masterItem(i); ++i) {
        if (!master->followLayoutCount() && ++made <= Most)
            CreateLayouts(master);
    }
    rebuildSectionSlideLists();
    m_settingUp = false;
    if (FAILED(hr))
        return hr;
    if (IKDocumentProperties *builtin = properties(BuiltinProperties)) {
        m_storedTitle = titleFromSlides(builtin, m_model.get());
        setDocumentProperty(builtin, PropEditingSince, KVariant::fromDate(_XGetCurrentTime()));
    }
    if (withWindow)
        createWindow(nullptr);
    // People come back from the program in which they have retouched a photo.
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, &notices(), [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            followPicturesSoon(this);
    });
    // The way back begins here.
    const HRESULT started = m_undo.StartTrans(1);
    return FAILED(started) ? started : m_undo.CommitTrans(u"Being New Presentation", CommitReset, 0);
}

// Adds a title slide to a presentation that has none. With slides, or without a master to build
// on, it changes nothing and still returns S_OK.
HRESULT KVPresentation::ensureFirstSlide()
{
    int slides = 0;
    m_model->slides()->getCount(&slides);
    if (slides || !m_model->designs()->masterItem(0))
        return S_OK;
    m_undo.StartTrans(1);
    const HRESULT hr = newSlide(m_model.get(), 0, oldapi::vyLayoutTitle, tv_stdptr<ISlide>().put());
    return SUCCEEDED(hr) ? m_undo.CommitTrans(u"Being New Presentation", CommitReset, 0) : m_undo.Rollback();
}

/// What a presentation remembers of its fonts between two changes.
struct IKFontSearch : IUnknown {
    MissingFontSearch search;
};
Z_IID(IKFontSearch, "6C0B7E52-91D4-4D0E-A35F-2E8817C460D9")

namespace {
class FontSearch : public IKFontSearch {
    Z_MAP_BEGIN(FontSearch)
    Z_ITEM(IKFontSearch)
    Z_MAP_END
protected:
    ~FontSearch() = default;
};
}

/// Looking through all texts takes time. Changes make a difference only to files that came with missing fonts.
QStringList KVPresentation::missingFonts()
{
    // m_missingFontsAt has three meanings: Never ends the matter for good, any other negative
    // value says that no search has finished yet, and from 0 on it is the value of now at the last
    // finished search.
    constexpr int Never = -2;
    // One sum is enough, since neither part can fall and hide a rise of the other: 7 changes and
    // generation 2 make 9, one more of either makes 10.
    const int now = int(m_changes) + TxFonts::generation(); // both only grow
    if (!m_model || !m_openedFromFile || m_missingFontsAt == Never || m_missingFontsAt == now)
        return m_missingFonts;
    const bool first = m_missingFontsAt < 0;
    const int usual = !zrt::configs::getBool(QStringLiteral("Support/DisableFontMissRemind"));
    // Asked as long as no search has finished; later changes of this setting have no effect here.
    // The support setting is turned round because it disables.
    if (first && !_zav_RegQueryValueI(RootVyn, u"Application Settings", u"FontMissRemind", usual)) {
        m_missingFontsAt = Never;
        return {};
    }
    const GUID id = iidOf<IKFontSearch>();
    // The search is kept under its id between calls. A new one each time would start from the
    // beginning and lose the pieces already done.
    auto known = std::find_if(m_services.begin(), m_services.end(), [&id](const auto &own) { return own.first == id; });
    if (known == m_services.end())
        known = m_services.emplace(known, id, zbase::adoptPtr<IUnknown>(zbase::KComObject<FontSearch>::create()));
    // The window goes on meanwhile; whoever else asks wants to know all.
    constexpr int Piece = 20;
    KAppIdleService *idle = KApplication::idleService();
    MissingFontSearch &search = static_cast<IKFontSearch *>(known->second.get())->search;
    const QStringList found = search.find(m_model.get(), idle && idle->isRunning() ? Piece : 0);
    if (!search.isFinished()) {
        // Until the search is finished callers get the previous list. Idle work is marked from the
        // event loop, which brings the next piece.
        QTimer::singleShot(0, idle, &KAppIdleService::markDirty);
        return m_missingFonts;
    }
    m_missingFonts = found;
    // A file whose first search finds nothing isn't searched again. If fonts were missing once,
    // even an empty result gets a stamp, so the next change leads to another search.
    m_missingFontsAt = first && m_missingFonts.isEmpty() ? Never : now;
    return m_missingFonts;
}

void KVPresentation::OnLoadCompleted()
{
    if (m_permission && m_permission->IsProtected())
        protection().setFlags(protection().flags()); // its models refuse what the reader may not do
    m_events.FireEvent(PresentationEvent::WindowOpened, 0);
}
