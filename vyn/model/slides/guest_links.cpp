#include "vyn/model/slides/guest_links.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"

using zbase::tv_stdptr;

bool isGuestLink(IPresentation *presentation, const QString &address)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return !address.isEmpty() && presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put()))
        && drawing::linkFolderOf(data->pictureStore()).hasMoved(nameOfClick(address));
}

QString clickedAddress(IKActionSettingsImpl *actions)
{
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlink> link;
    const bool leads = actions && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) && click && SUCCEEDED(click->GetHyperlink(link.put())) && link;
    return leads ? toQString(link->GetAddress()) : QString();
}
