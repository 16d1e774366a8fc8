// What add-ons and other programs ask of the running one.
#include "core/app/style/skin.h"
#include "core/app/window/shell_faces.h"
#include "core/base/class_table.h"
#include "core/base/notify_records.h"
#include "core/base/variant.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/image_cache.h"
#include "core/layer/layer_control.h"
#include "core/layer/shell_service.h"
#include "core/layer/visual.h"
#include "core/paint/variant_image.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/images/file_pictures.h"
#include "vyn/view/images/slide_cache.h"

#include <QWidget>

using zbase::tv_stdptr;

int KVApplication::s_freeDocuments = 0;

// ---- Holding back what people see ----

static void setWidgetsUpdate(KVMainWindows *windows, bool on)
{
    // A null collection ends the loop at once, and windows without a shell or widget are passed
    // over.
    for (uint32_t i = 0; windows && i < windows->GetCount(); ++i) {
        const auto shell = zbase::queryInterface<IShellBaseCtrl>(windows->itemAt(i)->shellObject());
        if (QWidget *widget = shell ? shell->widget() : nullptr)
            widget->setUpdatesEnabled(on);
    }
}

void KVApplication::beginUpdate()
{
    // Calls nest: the step from 0 to 1 freezes the widgets, and deeper calls just count. Each
    // needs its endUpdate, or the windows stay frozen.
    if (++m_updates == 1)
        setWidgetsUpdate(m_mainWindows.get(), false);
}

void KVApplication::endUpdate()
{
    // Before the last end nothing happens, so with two begins the first end goes from 2 to 1 and
    // leaves the widgets frozen.
    if (--m_updates || !m_mainWindows)
        return;
    setWidgetsUpdate(m_mainWindows.get(), true);
    // The flag is cleared before listeners hear of it, so a request they make meanwhile is kept
    // for the next round.
    if (!std::exchange(m_tellsSmartDocuments, false))
        return;
    zavSmartdocNotify notice(this);
    FireCoreNotify(&notice);
    // A listener may leave an object in the notice; its reference is given up here.
    if (notice.answer)
        notice.answer->Release();
}

void KVApplication::onDeviceLost()
{
    // The shared caches are emptied before the views hear of the loss, so a view that fetches
    // pictures again while handling the notice does so after the clearing.
    KPresCache::clearAll();
    KFilePicCache::GetShareInstance().Term();
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i) {
        IKCoreObjects *windows = m_presentations->presentationAt(i)->GetDocumentWindows();
        for (uint32_t n = 0; windows && n < windows->GetCount(); ++n) {
            // Windows of another type, or without views, are passed over.
            auto *window = dynamic_cast<IKWindow *>(windows->GetItem(n));
            IKCoreObjects *views = window ? window->GetViews() : nullptr;
            for (uint32_t v = 0; views && v < views->GetCount(); ++v) {
                // The notice is made for one view and fired on that view, so listeners registered
                // at the application are not reached by it.
                zavDeviceLostNotify notice(views->GetItem(v));
                views->GetItem(v)->FireCoreNotify(&notice);
            }
        }
    }
}

void KVApplication::onDeviceReset()
{
    firePresentationsChanged();
}

bool KVApplication::onDeviceQuery()
{
    // One busy presentation is enough for true; with none open the answer is false.
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i) {
        if (m_presentations->presentationAt(i)->IsBusy())
            return true;
    }
    return false;
}

// ---- What it is ----

QString KVApplication::getCompatibleVersion()
{
    // Worked out once, so the version stays the same until the program ends.
    static const bool isVersion14 = [] {
        enum Type { AsInstalled = 3, Version14 = 4 };
        constexpr uint32_t Compatibility = 0x1000065; // 3: version 14
        const int type = _zav_RegQueryValueI(RootCommon, u"", u"compatible_type", AsInstalled);
        // A stored 4 gives 14.0 at once, and a stored 3 or a missing value leaves it to the
        // feature state. Any other number, such as 2, gives 12.0.
        return type == Version14 || (type == AsInstalled && _zav_QueryFeatureState(Compatibility) == 3);
    }();
    return isVersion14 ? QStringLiteral("14.0") : QStringLiteral("12.0");
}

HRESULT KVApplication::getContextMenuName(uint32_t index, BSTR *out)
{
    // Callers ask by position, so the order must not change and new names belong at the end. The
    // 18 names take 0 to 17; index 4, for example, is the tables' menu.
    static constexpr const WCHAR *names[] = { u"Curve", u"Connector", u"OLE Object", u"Word Art Context Menu", u"Tables Popup Menu",
        u"Chart Area Popup Menu", u"Picture Context Menu", u"Shapes", u"ActiveX Control", u"Curve Segment", u"Curve Point",
        u"Curve Point For VML", u"Rotate Mode", u"Motion Path Segment Popup Menu", u"Motion Path Point Popup Menu",
        u"Org Chart Popup Menu", u"Diagram Popup Menu", u"JdeControl Popup Menu" };
    if (!out)
        return E_INVALIDARG;
    // An unknown index still gets an allocated empty string along with E_FAIL, so the caller has a
    // string to free in both cases.
    const bool isKnown = index < std::size(names);
    *out = SysAllocString(isKnown ? names[index] : u"");
    return isKnown ? S_OK : E_FAIL;
}

// Appends to what the vector already holds. The position tells what a number counts: the test
// finds the slides at 16 of 22.
void KVApplication::collectObjectCounts(std::vector<uint32_t> *counts)
{
    int slides = 0, masters = 0;
    for (KVPresentation *presentation : m_livePresentations) {
        // Begins at 0 for each presentation; one without a core document adds nothing.
        int count = 0;
        if (KPresentation *document = presentation->coreDocument()) {
            document->slides()->getCount(&count);
            slides += count;
            document->designs()->getCount(&count);
            masters += count;
        }
    }
    // Keeps the place of kinds that have no counter here, so that the numbers after them do not
    // move up.
    constexpr int None = 0;
    const int all[] = { AbstractObject::s_class_type_counter, AbstractModel::s_class_type_counter,
        AbstractVisual::s_class_type_counter, AbstractLayerControl::s_class_type_counter,
        None, None, // diagrams are groups
        chart::KCTChartLayer::s_class_type_counter,
        None, None, // add-ons' contents
        None, // tags are values
        drawing::AbstractShape::s_class_type_counter, VynIndividualShape::s_class_type_counter, VynGroupShape::s_class_type_counter,
        VynTextFrame::s_class_type_counter, objtable::TableGraphic::s_class_type_counter, SlideLayer::s_class_type_counter, slides,
        masters, drawing::CacheImageData::s_class_type_counter,
        None, // scenes in space are values
        zpt::VariantImage::s_class_type_counter, zpt::NativeBitmap::s_class_type_counter };
    counts->insert(counts->end(), std::begin(all), std::end(all));
}

// ---- The window in front ----

HRESULT KVApplication::getAnimationTarget(const GUID &id, void **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // The result was cleared before this, so a caller never keeps an old pointer when no view is
    // active. A pointer that is found carries a reference, as QueryInterface gives it, which the
    // caller releases.
    IKView *view = activeView();
    return view ? view->QueryInterface(id, out) : E_NOINTERFACE;
}

HRESULT KVApplication::getViewModeInfo(int *viewType, int *editsPages)
{
    // Both results become 1 before anything can fail, so a caller that ignores E_FAIL still has
    // numbers to work with. The test sees this with no presentation open.
    if (!viewType || !editsPages)
        return E_INVALIDARG;
    *viewType = *editsPages = 1;
    KVPresentation *presentation = activePresentation();
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(presentation ? presentation->GetActiveDocumentWindow() : nullptr);
    int32_t type = 0;
    if (!window || FAILED(window->get_ViewType(&type)))
        return E_FAIL;
    *viewType = type;
    *editsPages = type == ViewType::Slide || type == ViewType::SlideMaster || type == ViewType::Normal;
    return S_OK;
}

HRESULT KVApplication::applyTheme(int look, const WCHAR *name)
{
    // The place in this list is the number callers pass: 0 for the system's look, 1 for light, 2
    // for dark. Anything from 3 up, or below 0, is refused.
    constexpr KAppSkin::Mode modes[] = { KAppSkin::Mode::System, KAppSkin::Mode::Light, KAppSkin::Mode::Dark };
    if (!name || look < 0 || look >= int(std::size(modes)))
        return E_INVALIDARG;
    // Without a shell service the mode stays as it was.
    if (!shellService())
        return E_FAIL;
    KAppSkin::instance()->setMode(modes[look]);
    return S_OK;
}
