/*
 * Turns a number of the AnimationUsage enum into an event name and a variant, and reports
 * durations of effects as JSON inside a common event. The table must keep the order and the
 * variant counts of the enum, because an event's place is found by adding up the counts before it.
 * Both duration functions go through postDuration() and differ in the fields they pass.
 */
#include "vyn/ui/usage/animation_usage.h"

#include "core/runtime/services.h"

#include <QJsonDocument>
#include <QJsonObject>

/// Events with variants tell them by "type", others say "state=1".
static constexpr struct {
    const char *name;
    int variants;
} Events[] = {
    { "ribbon_duration", 0 }, { "ribbon_delay", 0 }, { "tab_delete", 0 }, { "tab_start", 3 }, { "tab_direction", 0 }, { "tab_speed", 0 },
    { "tab_path", 0 }, { "tabmenu_start", 3 }, { "tabmenu_effect", 0 }, { "tabmenu_delete", 0 }, { "tabmenu_timing", 0 }, { "tab_autoplay", 0 },
    { "tab_selectpane", 0 }, { "popup_show", 3 }, { "popup_sound", 0 }, { "popup_path", 0 }, { "popup_direction", 0 }, { "popup_smooth", 3 },
    { "popup_animationtext", 2 }, { "popup_start", 3 }, { "popup_delay", 0 }, { "popup_speed", 0 }, { "popup_repeat", 0 }, { "popup_trigger", 0 },
    { "popup_triggeroption", 2 }, { "popup_textgroup", 0 },
};

// first is the number at which the current event begins. For 4, tab_start covers 3 to 5, so
// pcvyn_animation_tab_start_click goes out with type 2. Numbers from AnimationUsageCount on match
// no event, and nothing is sent.
void postAnimationUsageEvent(int usage)
{
    int first = 0;
    for (const auto &event : Events) {
        // An event without variants still takes up one number.
        const int next = first + (event.variants ? event.variants : 1);
        if (usage < next) {
            // This event tells that something was shown, not clicked, so its name gets no ending.
            const bool isShow = QLatin1String(event.name) == QLatin1String("popup_show");
            const QString name = QStringLiteral("pcvyn_animation_") + QLatin1String(event.name) + QLatin1String(isShow ? "" : "_click");
            ZDcInfoC::instance()->postGeneralEvent(name, { { event.variants ? "type" : "state", QString::number(usage - first + 1) } });
            return;
        }
        first = next;
    }
}

static void postDuration(const QJsonObject &data)
{
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("common_event"),
        { { "common_event_name", "vyn_animation_duration" }, { "common_event_data", QString::fromUtf8(QJsonDocument(data).toJson(QJsonDocument::Compact)) } });
}

void postDurationUsageEvent(double seconds)
{
    postDuration({ { QStringLiteral("duration"), QString::number(seconds) }, { QStringLiteral("position"), QStringLiteral("taskpane") } });
}

void postOptionsUsageEvent(double seconds, bool hasChanged)
{
    postDuration({ { QStringLiteral("duration"), QString::number(seconds) }, { QStringLiteral("position"), QStringLiteral("dialog") },
        { QStringLiteral("property_changed"), hasChanged ? QStringLiteral("true") : QStringLiteral("false") } });
}
