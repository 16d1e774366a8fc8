/*
 * Answers notifications that ask for an add-on by filling in the request itself, and starts the
 * plugin where the sender wants that. A table ties each notification code to a plugin name, a
 * settings key and an error text. The handler looks the code up there, sets the availability first
 * and then lets it decide whether the plugin may run.
 */
#include "vyn/ui/show/show_add_ons.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"

#include <QCoreApplication>

namespace {

constexpr struct AddOn {
    int code;
    const char *name, *enabled, *failure;
} kAddOns[] = {
    { NotifyApower, "zapower", "zapower/supportscreenrecorder", QT_TRANSLATE_NOOP("KxVynShowAddOnCtrl", "Apower Load Failed") },
    { NotifyBulletScreen, "bulletscreen", "bulletscreen/supportbulletscreen", QT_TRANSLATE_NOOP("KxVynShowAddOnCtrl", "BulletScreen Load Failed") },
};

}

KxVynShowAddOnCtrl::KxVynShowAddOnCtrl(IKCoreObject *application)
    : KCoreNotifyBase(application, nullptr)
{
}

bool KxVynShowAddOnCtrl::coreNotify(zavNotify *notify)
{
    for (const AddOn &addOn : kAddOns) {
        if (notify->code != addOn.code)
            continue;
        // The cast is unchecked and rests on the code compared above, so a new row in the table
        // needs a code that is sent with this same type.
        auto *request = static_cast<zavVynServicePopupNotify *>(notify);
        const QString name = QLatin1String(addOn.name);
        // A setting that was never written counts as true, so an installed add-on is offered until
        // it is switched off.
        request->available = KPluginManager::isThere(name) && KPluginsSettings().value(QLatin1String(addOn.enabled), true).toBool();
        // The plugin runs only as the last operand: a mere question, with no action set, starts
        // nothing and shows no box.
        if (request->available && request->action
            && !KPluginManager::getInstance()->run(name, { { "source", "vyn_playertoobar" }, { "silent", true }, { "x", request->x }, { "y", request->y } }))
            KxApplication::messageBox(QCoreApplication::translate("KxVynShowAddOnCtrl", addOn.failure), BoxWarning);
    }
    return true;
}
