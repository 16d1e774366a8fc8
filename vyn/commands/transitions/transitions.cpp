#include "vyn/commands/transitions/transitions.h"

#include "core/app/application/application.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

const NamedText changeStep { "vyn_vyncore", "Slide Transition", "VY_SLIDETRANSITION" };

tv_stdptr<IKSettings> settingsOf(IKApplication *application)
{
    tv_stdptr<IKSettings> settings;
    application->queryService(iidOf<IKSettings>(), settings.putVoid());
    return settings;
}

std::vector<tv_stdptr<ISlideBase>> targets()
{
    std::vector<tv_stdptr<ISlideBase>> found;
    IKVynView *view = selection::view();
    if (view && (view->GetKind() == MasterView || view->GetKind() == MasterThumbnailsView)) {
        if (const auto shown = selection::slide())
            found.push_back(shown);
        return found;
    }
    for (ISlide *slide : selection::slides())
        found.emplace_back(slide);
    return found;
}

class KCommand_SlideTransApplyToAll final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const auto current = targets();
        IPresentation *presentation = selection::presentation();
        if (current.empty() || !presentation)
            return E_FAIL;
        const SlideTransition transition = slideTransition(current.front().get());
        KTransToolGuard step(selection::transactionTool(), changeStep);
        int count = 0;
        presentation->slides()->getCount(&count);
        for (int i = 0; i < count; ++i) {
            const HRESULT hr = setSlideTransition(presentation->slides()->item(i), transition);
            if (FAILED(hr))
                return hr;
        }
        step.done = 1;
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(transitions::canChange());
        return S_OK;
    }
};

class KCommand_SlideAutoPreview final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        const auto settings = settingsOf(application);
        return settings ? settings->SetValue(Setting::PlayAutoPreview, !settings->number(Setting::PlayAutoPreview)) : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *application, ICommandItem *item) override
    {
        const auto settings = settingsOf(application);
        item->setEnabled(bool(settings));
        item->setChecked(settings && settings->number(Setting::PlayAutoPreview));
        return S_OK;
    }
};

}

std::vector<SlideTransition> transitions::selected()
{
    std::vector<SlideTransition> found;
    for (const auto &slide : targets())
        found.push_back(slideTransition(slide.get()));
    return found;
}

bool transitions::canChange()
{
    return selection::presentation() && !isActiveDocumentReadOnly() && !targets().empty();
}

HRESULT transitions::change(const std::function<void(SlideTransition &)> &change)
{
    KTransToolGuard step(selection::transactionTool(), changeStep);
    for (const auto &slide : targets()) {
        const HRESULT hr = changeTransition(slide.get(), change);
        if (FAILED(hr))
            return hr;
    }
    step.done = 1;
    return S_OK;
}

bool transitions::isPreviewed()
{
    IKApplication *application = KxApplication::coreApplication();
    const auto settings = application ? settingsOf(application) : nullptr;
    return settings && settings->number(Setting::PlayAutoPreview);
}

CommandRows transitionCommands()
{
    static KCommand_SlideTransApplyToAll applyToAll;
    static KCommand_SlideAutoPreview autoPreview;
    return {
        { CommandRow::Document, CmdSlideTransApplyToAll, { StateEnabled }, &applyToAll },
        { CommandRow::Document, CmdSlideAutoPreview, { StateEnabled, StateChecked }, &autoPreview },
    };
}
