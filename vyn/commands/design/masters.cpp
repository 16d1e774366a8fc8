#include "vyn/commands/design/masters.h"

#include "core/store/trans_command.h"
#include "core/store/transaction.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"

#include <algorithm>

std::vector<ISlideBase *> selectedMasters()
{
    std::vector<ISlideBase *> found;
    for (ISlide *slide : selection::slides()) {
        ISlideBase *layout = slide->getFollowedSlide();
        ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
        if (master && std::find(found.begin(), found.end(), master) == found.end())
            found.push_back(master);
    }
    const auto shown = selection::slide();
    if (found.empty() && shown && shown->isMasterKind())
        found.push_back(shown.get());
    return found;
}

void announceThemeChange(ISlideBase *master)
{
    SlideLayer *layer = master->getSlideLayer();
    IKTextTransactionTool *undo = selection::transactionTool();
    zbase::tv_stdptr<IKTransCommand> refresh;
    if (undo && SUCCEEDED(layer->createThemeChangeCommand(refresh.put())))
        undo->appendCommand(refresh.get(), 0);
    layer->onThemeChanged();
}
