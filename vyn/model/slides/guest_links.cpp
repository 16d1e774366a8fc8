#include "vyn/model/slides/guest_links.h"

#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/drawing/contrast.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

using zbase::tv_stdptr;

bool isGuestLink(IPresentation *presentation, const QString &address)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return !address.isEmpty() && presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put()))
        && drawing::linkFolderOf(data->pictureStore()).hasMoved(nameOfClick(address));
}

QString markOfBox(const QString &address) { return QLatin1String("box ") + address; }

bool endsWithContent(IPresentation *presentation, const QString &address, bool isAll)
{
    return isGuestLink(presentation, address) || (isAll && leadsOut(address) && isGuestLink(presentation, markOfBox(address)));
}

static QString addressOf(IKActionSettingsImpl *actions, IKActionSettingsImpl::Kind way)
{
    tv_stdptr<IKActionSettingImpl> action;
    tv_stdptr<IKHyperlink> link;
    const bool leads = actions && SUCCEEDED(actions->GetItem(way, action.put())) && action && SUCCEEDED(action->GetHyperlink(link.put())) && link;
    return leads ? toQString(link->GetAddress()) : QString();
}

QString clickedAddress(IKActionSettingsImpl *actions) { return addressOf(actions, IKActionSettingsImpl::MouseClick); }

QString anyAddress(IKActionSettingsImpl *actions)
{
    const QString clicked = clickedAddress(actions);
    return clicked.isEmpty() ? addressOf(actions, IKActionSettingsImpl::MouseOver) : clicked;
}

bool hasLinksOut(IPresentation *presentation)
{
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    presentation->hyperlinkManager(links.put());
    for (int i = 0; links && SUCCEEDED(links->GetItem(i, link.put())); ++i) {
        if (leadsOut(toQString(link->GetAddress())))
            return true;
    }
    return false;
}

static bool looksLinked(KTextFontBase *font)
{
    drawing::IThemeAgent *theme = font->theme();
    const TxCharFormat ink = txInkOf(font, theme, theme ? theme->colorInterpreter() : drawing::SchemeColorInterpreter());
    constexpr double Alike = 2; // a line that can be told from its letters may be one that can't be told from what is behind them
    const QColor line = ink.underlineColor;
    return ink.underline && (!line.isValid() || (line.alpha() == 0xFF && drawing::contrast(line, ink.color) < Alike));
}

static void addUnseen(AbstractModel *model, QSet<QString> *found)
{
    const auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    AbstractTextStream *text = frame ? frame->textstream() : nullptr;
    zav::KPropertyBagRef look;
    for (int span = 0; text && SUCCEEDED(text->GetCurChpx(span, look.put(), nullptr)); ++span) {
        const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(look.value(Chp::Actions)));
        const QString address = anyAddress(actions.get());
        tv_stdptr<KTextFontBase> font;
        if (leadsOut(address) && !found->contains(address) && SUCCEEDED(text->GetCurTextFont(span, font.put(), nullptr)) && !looksLinked(font.get()))
            found->insert(address);
    }
    for (AbstractModel *child : model->children())
        addUnseen(child, found);
}

bool isSeenLink(AbstractModel *text, const QString &address)
{
    QSet<QString> unseen;
    addUnseen(text, &unseen);
    return !unseen.contains(address);
}

QSet<QString> unseenAddresses(IPresentation *presentation)
{
    QSet<QString> found;
    // Most have none, or few on a thousand slides.
    for (ISlideBase *page : hasLinksOut(presentation) ? allPages(presentation) : std::vector<ISlideBase *>()) {
        if (page->getShapeTree())
            addUnseen(page->getShapeTree(), &found);
    }
    return found;
}
