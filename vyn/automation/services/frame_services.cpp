/*
 * Lets scripts open several files as one untitled presentation, move through the slides of the
 * active one and handle the main windows as frames numbered from 1. Each call starts from the
 * application and looks up what is active at that moment, so nothing is remembered between calls.
 * Questions about something that is not there are answered with 0 or false, while going to a slide
 * without a view fails.
 */
#include "vyn/automation/services/frame_services.h"

#include "core/base/answer.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/services/value_list.h"

using zbase::tv_stdptr;

namespace {

class KPyrelVynServicesHandler : public KCoreObject<vynoldapi::FrameServices> {
    Z_MAP_BEGIN(KPyrelVynServicesHandler)
    Z_ITEM(vynoldapi::FrameServices)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // The first file becomes the presentation, and each further one adds its first slide. Three
    // files thus add two slides to those of the first.
    HRESULT openTessalTemp(VARIANT files, BSTR name, vynoldapi::_Presentation **result) override
    {
        const QStringList paths = textsIn(files);
        if (paths.isEmpty() || !result)
            return E_INVALIDARG;
        VynOpenArgs arguments;
        arguments.untitled = true;
        arguments.displayName = bstrToQString(name);
        arguments.addToRecentFiles = false;
        tv_stdptr<KVPresentation> opened;
        HRESULT hr = KVApplication::getInstance()->presentations()->openFile(paths.first(), arguments, opened.put());
        tv_stdptr<vynoldapi::Slides> slides;
        // An open that succeeds without giving a presentation is made a failure here, so the loop
        // below can rely on slides while hr is a success.
        if (SUCCEEDED(hr))
            hr = opened ? forScripts(opened.get())->get_Slides(slides.put()) : E_FAIL;
        // Starts at 1 because paths[0] is the presentation itself. The first file that fails ends
        // the loop.
        for (int i = 1; i < paths.size() && SUCCEEDED(hr); ++i) {
            int32_t count = 0, added = 0;
            // Asked again in each round, since the previous insertion has made the presentation
            // longer.
            slides->get_Count(&count);
            hr = slides->InsertFromFile(zbase::tv_bstr(paths[i]).get(), count + 1, 1, 1, &added);
        }
        // What came until then stays.
        if (SUCCEEDED(hr))
            *result = forScripts(opened.detach());
        // After a failure *result has not been written. After a success the reference held by
        // opened has passed to the caller through detach().
        return hr;
    }

    // Without an active presentation the count is 0 and not an error.
    HRESULT get_pictureCount(int32_t *result) override
    {
        int32_t count = 0;
        tv_stdptr<vynoldapi::Slides> slides;
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (presentation && SUCCEEDED(forScripts(presentation)->get_Slides(slides.put())))
            slides->get_Count(&count);
        return answer(result, count);
    }
    HRESULT get_currentPictureIndex(int32_t *result) override
    {
        int32_t index = 0;
        tv_stdptr<vynoldapi::_Slide> slide;
        // The view can answer with success and still have no slide, hence the last test. The index
        // then stays 0.
        if (const auto view = currentView(); view && SUCCEEDED(view->get_Slide(slide.put())) && slide)
            slide->get_SlideIndex(&index);
        return answer(result, index);
    }
    HRESULT put_currentPictureIndex(int32_t index) override
    {
        const auto view = currentView();
        // The index is passed on unchecked, and the answer is whatever GotoSlide makes of it.
        return view ? view->GotoSlide(index) : E_FAIL;
    }

    HRESULT get_frameCount(int32_t *result) override { return answer(result, int32_t(frames()->GetCount())); }
    // True if the window in front in that frame is a document window whose active pane shows a
    // slide or the sorter. A frame number out of range gives false.
    HRESULT isEditViewCurrent(int32_t frame, BOOL *result) override
    {
        IKVynMainWindow *main = frameAt(frame);
        auto *window = main ? dynamic_cast<KVDocumentWindow *>(main->activeWindow()) : nullptr;
        IKVynView *pane = window ? window->GetActivePaneCore() : nullptr;
        return answer(result, BOOL(pane && (pane->GetKind() == SlideView || pane->GetKind() == SorterView)));
    }
    // A window that is not one of the program's own, a frame that does not exist and a move that
    // fails are all answered with false, so callers have to look at result.
    HRESULT moveSubWindowToFrame(vynoldapi::DocumentWindow *window, int32_t frame, BOOL *result) override
    {
        auto *own = dynamic_cast<KVDocumentWindow *>(window);
        IKVynMainWindow *target = frameAt(frame);
        return answer(result, BOOL(own && target && SUCCEEDED(KVApplication::getInstance()->moveWindow(own, target))));
    }

private:
    static KVMainWindows *frames() { return KVApplication::getInstance()->mainWindowCollection(); }
    static IKVynMainWindow *frameAt(int32_t number)
    {
        // Testing for a positive number first keeps the cast to unsigned from turning -1 into a
        // huge number. With two frames, 1 and 2 give items 0 and 1, while 0 and 3 give null.
        return number > 0 && uint32_t(number) <= frames()->GetCount() ? frames()->itemAt(uint32_t(number - 1)) : nullptr;
    }
    // Comes back empty if there is no active presentation or no document window, so callers have
    // to check it before use.
    static tv_stdptr<vynoldapi::View> currentView()
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(presentation ? presentation->GetActiveDocumentWindow() : nullptr);
        tv_stdptr<vynoldapi::View> view;
        if (window)
            window->get_View(view.put());
        return view;
    }
};

}

// The application is taken from the parent, which therefore must not be null.
IKCoreObject *createFrameServices(IKCoreObject *parent)
{
    auto *made = zbase::KComObject<KPyrelVynServicesHandler>::create();
    made->_Create(parent->GetApplication(), parent);
    return made;
}
