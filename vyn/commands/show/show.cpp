#include "vyn/commands/show/show.h"

#include "core/layer/application.h"
#include "core/base/parameters.h"
#include "core/layer/document.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

enum Id : ULONG {
    SlideShow = 7001,
    ViewShow = 7018,
    Rehearse = 7019,
    SlideShowFromCurrent = 8017,
    PlayTiming = 3016,
    SlideShowLocation = 7085,
    SlideShowPodium = 7060,
    SlideShowPodiumFromCurrent = 7076,
    SlideShowPresenter = 8061,
    UsePresenterView = 7084,
    SlideShowReading = 3057,
    SlideShowReadingFromCurrent = 3060,
};

/// From 1; 0 without a slide.
int currentSlide()
{
    const auto info = selection::info();
    tv_stdptr<ISlide> slide;
    int index = -1;
    if (info && info->GetDisplayedSlide(slide.put()) == S_OK && slide)
        slide->getPresentation()->slides()->indexOf(slide.get(), &index);
    if (index < 0) {
        const std::vector<ISlide *> selected = selection::slides();
        if (!selected.empty())
            selected.front()->getPresentation()->slides()->indexOf(selected.front(), &index);
    }
    return index + 1;
}

class KCommand_SlideShow final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        const auto presentation = zbase::queryInterface<IKPresentationInfo>(application->activeDocument());
        if (presentation && (id == Rehearse || id == PlayTiming))
            return presentation->StartRehearsal();
        if (presentation && (id == SlideShowReading || id == SlideShowReadingFromCurrent))
            return presentation->StartReadingShow(id == SlideShowReading ? 0 : currentSlide());
        if (presentation && (id == SlideShowPodium || id == SlideShowPodiumFromCurrent || id == SlideShowPresenter))
            return presentation->StartPresenterShow(id == SlideShowPodiumFromCurrent ? currentSlide() : 0);
        return presentation ? presentation->StartSlideShow(id == SlideShowFromCurrent ? currentSlide() : 0) : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        int count = 0;
        if (IPresentation *presentation = selection::presentation())
            presentation->slides()->getCount(&count);
        item->setEnabled(count > 0);
        return S_OK;
    }
};

/// Choices that have a meaning with several displays.
class MonitorCommand : public KCommandPresentation {
protected:
    static tv_stdptr<IKSettings> settings(IKApplication *application)
    {
        tv_stdptr<IKSettings> settings;
        application->queryService(iidOf<IKSettings>(), settings.putVoid());
        return settings;
    }
    static int displays(IKApplication *application)
    {
        const auto info = zbase::queryInterface<IKApplicationInfo>(application);
        return info ? info->refreshMonitorList(1).others.size() + 1 : 1;
    }
};

class KCommand_UsePresenterView final : public MonitorCommand {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        const auto settings = this->settings(application);
        return settings ? settings->SetValue(Setting::ShowPresenteView, settings->number(Setting::ShowPresenteView) != 1)
                        : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *application, ICommandItem *item) override
    {
        const auto settings = this->settings(application);
        item->setEnabled(displays(application) > 1);
        item->setChecked(settings && settings->number(Setting::ShowPresenteView) == 1);
        return S_OK;
    }
};

/// The display that shows appear on.
class KCommand_SlideShowLocation final : public MonitorCommand {
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *arguments, IKApplication *application) override
    {
        ZVALUE display = -1;
        const auto settings = this->settings(application);
        if (!settings || !arguments || FAILED(arguments->Get(group, stateCode(StateIndex, id), nullptr, &display)) || display < 0)
            return E_FAIL;
        return settings->SetValue(Setting::DisplaySlideShowOn, display);
    }
    HRESULT Get(ULONG, void *, IKApplication *application, ICommandItem *item) override
    {
        const int count = displays(application);
        const auto settings = this->settings(application);
        item->setEnabled(count > 1);
        const int chosen = settings ? settings->number(Setting::DisplaySlideShowOn) : 0;
        item->setIndex(chosen < count ? chosen : 0);
        return S_OK;
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *application, ICommandItem *item) override
    {
        static const NamedText primary { "vyn_vynuil", "Primary Monitor", "VyPRIMARYMONITOR" };
        static const NamedText other { "vyn_vynuil", "Monitor %1", "VyOTHERMONITOR" };
        m_names.clear();
        m_names.addString(primary.text());
        for (int i = 1; i < displays(application); ++i)
            m_names.addString(other.text().arg(i + 1));
        item->setStringList(&m_names);
        return S_OK;
    }
    KROStringsImpl m_names;
};

}

CommandRows showCommands()
{
    static KCommand_SlideShow start;
    static KCommand_SlideShowLocation location;
    static KCommand_UsePresenterView presenterView;
    CommandRows rows {
        { CommandRow::Document, SlideShowLocation, { StateEnabled, StateList, StateIndex }, &location },
        { CommandRow::Document, UsePresenterView, { StateEnabled, StateChecked }, &presenterView },
    };
    for (const ULONG id : { SlideShow, ViewShow, Rehearse, PlayTiming, SlideShowFromCurrent, SlideShowPodium,
             SlideShowPodiumFromCurrent, SlideShowPresenter, SlideShowReading, SlideShowReadingFromCurrent })
        rows.push_back({ CommandRow::Document, id, { StateEnabled }, &start });
    return rows;
}
