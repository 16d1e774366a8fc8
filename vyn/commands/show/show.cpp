#include "vyn/commands/show/show.h"

#include "core/layer/application.h"
#include "core/layer/document.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

enum Id : ULONG { SlideShow = 7001, SlideShowFromCurrent = 8017 };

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

}

CommandRows showCommands()
{
    static KCommand_SlideShow start;
    return {
        { CommandRow::Document, SlideShow, { StateEnabled }, &start },
        { CommandRow::Document, SlideShowFromCurrent, { StateEnabled }, &start },
    };
}
