/*
 * Answers where the actions of shapes and words lead, whether they came from guests and whether
 * people can see that words are links. Shapes keep their settings in client data and words keep
 * theirs in character properties; visitActions brings both together as single actions, for click
 * and mouse over. Two signs tell of guests: the mark on an action, set by markGuestActions and
 * cleared by trustLinksTo, and the addresses that the link folder of the picture store knows.
 * endGuestActions goes by both.
 */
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
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <functional>

using zbase::tv_stdptr;

bool isGuestLink(IPresentation *presentation, const QString &address)
{
    tv_stdptr<IKDrawingDataMgr> data;
    // An empty address never counts, and neither does one whose presentation has no data manager
    // to ask.
    return !address.isEmpty() && presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put()))
        && drawing::linkFolderOf(data->pictureStore()).hasMoved(nameOfClick(address));
}

// The prefix keeps this entry apart from that of the address itself, so one folder can hold both.
QString markOfBox(const QString &address) { return QLatin1String("box ") + address; }

constexpr IKActionSettingsImpl::Kind kWays[] = { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver };

static tv_stdptr<IKActionSettingImpl> actionOf(IKActionSettingsImpl *actions, IKActionSettingsImpl::Kind way)
{
    // Stays null without settings or when the item can't be had; callers test for that.
    tv_stdptr<IKActionSettingImpl> action;
    if (actions)
        actions->GetItem(way, action.put());
    return action;
}

QString addressOf(IKActionSettingImpl *action)
{
    tv_stdptr<IKHyperlink> link;
    // No action, no link and a link without an address all give an empty string.
    return action && SUCCEEDED(action->GetHyperlink(link.put())) && link ? toQString(link->GetAddress()) : QString();
}

void endGuestActions(IPresentation *presentation, IKPresClientData *shape, bool isAll, bool isButton)
{
    tv_stdptr<IKActionSettingsImpl> actions, left;
    if (FAILED(shape->getActionSettings(actions.put())))
        return;
    const auto ends = [&](IKActionSettingsImpl::Kind way) {
        const auto action = actionOf(actions.get(), way);
        const QString address = addressOf(action.get());
        // With isButton, a marked action without an address is spared, such as a jump to the next
        // slide; a marked one with an address still ends.
        const bool isMarked = action && action->GetOfGuest() && !(isButton && address.isEmpty());
        // An address that the folder knows ends its action even without isAll. The mark and the
        // box entry count only with it.
        return isGuestLink(presentation, address) || (isAll && (isMarked || (leadsOut(address) && isGuestLink(presentation, markOfBox(address)))));
    };
    // Shapes where nothing ends keep their settings untouched. Otherwise new ones are made, while
    // actions still holds the old ones to copy from.
    if (std::none_of(std::begin(kWays), std::end(kWays), ends) || FAILED(shape->createActionSettings(left.put(), 1)))
        return;
    for (const auto way : kWays) { // people may have added the other one
        // If the click ends and the mouse over doesn't, only the latter is carried over.
        if (const auto action = actionOf(actions.get(), way); action && !ends(way))
            action->CopyTo(actionOf(left.get(), way).get());
    }
}

bool hasGuestAction(IKActionSettingsImpl *actions)
{
    return std::any_of(std::begin(kWays), std::end(kWays), [actions](IKActionSettingsImpl::Kind way) {
        const auto action = actionOf(actions, way);
        return action && action->GetOfGuest();
    });
}

QString clickedAddress(IKActionSettingsImpl *actions) { return addressOf(actionOf(actions, IKActionSettingsImpl::MouseClick).get()); }

QString anyAddress(IKActionSettingsImpl *actions)
{
    const QString clicked = clickedAddress(actions);
    // The click wins if both ways have an address.
    return clicked.isEmpty() ? addressOf(actionOf(actions, IKActionSettingsImpl::MouseOver).get()) : clicked;
}

bool hasLinksOut(IPresentation *presentation)
{
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    presentation->hyperlinkManager(links.put());
    // Ends at the first index that the manager refuses, or at once without a manager.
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
    // A line without a colour of its own counts as a sign of a link. One with its own must be
    // opaque and have a contrast below 2 to the letters.
    return ink.underline && (!line.isValid() || (line.alpha() == 0xFF && drawing::contrast(line, ink.color) < Alike));
}

/// Of all words of one shape or text that lead somewhere. visit also gets what tells whether they look it, which takes longer.
template <class Visit> static void visitLinkedWords(AbstractModel *model, const Visit &visit)
{
    const auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    AbstractTextStream *text = frame ? frame->textstream() : nullptr;
    zav::KPropertyBagRef look;
    for (int span = 0; text && SUCCEEDED(text->GetCurChpx(span, look.put(), nullptr)); ++span) {
        // Works out the font only when called, so visitors that just want the actions don't pay
        // for it. Where no font can be had, the words count as seen.
        const auto isUnseen = [text, span] {
            tv_stdptr<KTextFontBase> font;
            return SUCCEEDED(text->GetCurTextFont(span, font.put(), nullptr)) && !looksLinked(font.get());
        };
        if (const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(look.value(Chp::Actions))))
            visit(actions.get(), isUnseen);
    }
    for (AbstractModel *child : model->children()) {
        // Shapes inside are left out, because callers go through shapes one by one; otherwise a
        // group would answer for the words of its members.
        if (!dynamic_cast<drawing::AbstractShape *>(child))
            visitLinkedWords(child, visit);
    }
}

static void addUnseen(AbstractModel *model, QSet<QString> *found)
{
    visitLinkedWords(model, [found](IKActionSettingsImpl *actions, const auto &isUnseen) {
        const QString address = anyAddress(actions);
        // The cheap questions come first: an address that was already found isn't measured again.
        if (leadsOut(address) && !found->contains(address) && isUnseen())
            found->insert(address);
    });
}

bool isSeenLink(AbstractModel *text, const QString &address)
{
    QSet<QString> unseen;
    addUnseen(text, &unseen);
    // One unseen place is enough: if the same address stands under a plain word and a marked one,
    // the answer is false. A text that doesn't have the address gives true.
    return !unseen.contains(address);
}

bool isSeenLink(AbstractModel *text, const IKActionSettingsImpl *actions)
{
    bool isSeen = true;
    // Compares the settings object itself and not its address, so other words with the same link
    // don't matter.
    visitLinkedWords(text, [&](const IKActionSettingsImpl *own, const auto &isUnseen) { isSeen = isSeen && !(own == actions && isUnseen()); });
    return isSeen;
}

void visitActions(drawing::AbstractShape *shape, const std::function<void(IKActionSettingImpl *action, int way)> &visit)
{
    const auto visitBoth = [&visit](IKActionSettingsImpl *actions) {
        for (const auto way : kWays) {
            if (const auto action = actionOf(actions, way))
                visit(action.get(), way);
        }
    };
    // Stays empty for a shape without client data; its words are visited all the same.
    tv_stdptr<IKActionSettingsImpl> actions;
    if (const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData()))
        data->getActionSettings(actions.put());
    visitBoth(actions.get());
    visitLinkedWords(shape, [&visitBoth](IKActionSettingsImpl *own, const auto &) { visitBoth(own); });
}

void markGuestActions(IPresentation *presentation)
{
    visitAllShapes(presentation, [](drawing::AbstractShape *shape) {
        visitActions(shape, [](IKActionSettingImpl *action, int) {
            // Settings may exist without doing anything. Those stay unmarked, so what people put
            // there later isn't taken for a guest's.
            if (action->GetAction() > NoAction)
                action->SetOfGuest(1);
        });
    });
}

void trustLinksTo(IPresentation *presentation, const QSet<QString> &addresses)
{
    visitAllShapes(presentation, [&addresses](drawing::AbstractShape *shape) {
        visitActions(shape, [&addresses](IKActionSettingImpl *action, int) {
            // Only the mark is cleared; the action and its link stay as they are.
            if (action->GetOfGuest() && addresses.contains(addressOf(action)))
                action->SetOfGuest(0);
        });
    });
}

QSet<QString> unseenAddresses(IPresentation *presentation)
{
    QSet<QString> found;
    // Most have none, or few on a thousand slides.
    if (hasLinksOut(presentation))
        visitAllShapes(presentation, [&found](drawing::AbstractShape *shape) { addUnseen(shape, &found); });
    return found;
}
