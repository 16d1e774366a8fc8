/*
 * Turns what a click or a hover does into attributes of old files. writeInteractions gives each of
 * the two its own entry, lets writeInteraction fill it, and points to it from the caller's list
 * only if it does something. Sounds and links go to the lists of the export environment, and the
 * entry holds just their places.
 */
#include "vyn/io/content/interactions.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_env.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"

using zbase::tv_stdptr;

enum Code { Nothing, Macro, Program, Jump, Link, ObjectVerb, Medium, Show }; ///< the numbers of old files

static int actionCode(int action)
{
    // The action is the index here: 1 to 6 all give Jump, 7 gives Link and 10 gives Show. Numbers
    // outside the table, such as -1 or 13, give Nothing.
    constexpr int codes[] = { Nothing, Jump, Jump, Jump, Jump, Jump, Jump, Link, Macro, Program, Show, ObjectVerb, Medium };
    return action >= 0 && action < int(std::size(codes)) ? codes[action] : Nothing;
}

static bool writeInteraction(KVynExportEnv &env, IKActionSettingImpl *setting, KAttributes &list)
{
    const int action = setting->GetAction();
    int code = actionCode(action);
    const QString show = code == Show ? toQString(setting->GetSlideShowName()) : QString();
    // A show that the presentation doesn't have becomes Nothing before the code is written, so its
    // name is left out below as well.
    if (code == Show && !hasCustomShow(env.presentation(), show))
        code = Nothing;
    list.addInt(content::ActionCode, code);
    tv_stdptr<IKExObjAtom> sound;
    if (SUCCEEDED(setting->GetSound(sound.put())) && sound)
        list.addInt(content::Index, env.registerMedia(sound.get()));
    list.addBool(content::ActionAnimates, setting->GetAnimateAction()).addBool(content::ActionStopsSound, setting->GetStopSound());
    list.addBool(content::ActionReturns, setting->GetShowAndReturn());
    // Jump covers several actions, so the action's own number tells which one is meant.
    if (action >= NextSlide && action <= EndShow)
        list.addInt(content::ActionJump, action);
    // Settings remember what people chose before; files tell only what the click does now.
    if ((code == Macro || code == Program) && setting->GetRun())
        list.addString(content::ActionText, toQString(setting->GetRun()));
    else if (setting->GetOfGuest())
        list.addString(content::ActionText, knownGuestMark({}));
    if (code == Show)
        list.addString(content::Name, show);
    if (setting->GetActionVerb())
        list.addInt(content::ActionVerb, toQString(setting->GetActionVerb()).toInt());
    tv_stdptr<IKHyperlink> link;
    if ((code == Jump || code == Link) && SUCCEEDED(setting->GetHyperlink(link.put())) && link)
        list.addInt(content::ActionLink, env.registerHyperlink(link.get()));
    // An action of Nothing still counts when it plays or stops a sound or animates the shape.
    return code || sound || setting->GetAnimateAction() || setting->GetStopSound();
}

bool writeInteractions(KVynExportEnv &env, KContentWriter &out, IUnknown *actions, KAttributes &list)
{
    const auto settings = zbase::queryInterface<IKActionSettingsImpl>(actions);
    bool isAny = false;
    for (const auto &[kind, id] : { std::pair { IKActionSettingsImpl::MouseClick, content::ActionOnClick },
             { IKActionSettingsImpl::MouseOver, content::ActionOnHover } }) {
        tv_stdptr<IKActionSettingImpl> setting;
        // Without settings both rounds end here, and the caller gets false with its list
        // unchanged.
        if (!settings || FAILED(settings->GetItem(kind, setting.put())) || !setting)
            continue;
        KAttributes *entry = out.appendNewAttributes();
        if (writeInteraction(env, setting.get(), *entry)) {
            list.addPointer(id, entry);
            isAny = true;
        }
    }
    return isAny;
}
