#include "vyn/application/windows/recorded_value.h"

#include "core/app/command/legacy_command.h"
#include "core/layer/command_ids.h"
#include "vyn/application/windows/command_route.h"

/// Whether there is one, its sign and the font of that, as the commands for lists read it again.
static QVariant listValue(const CommandCall &call)
{
    const int sign = call.number(StateValue, NoValue);
    if (sign == NoValue || !call.number(StateChecked, 0))
        return call.number(StateChecked, 0);
    const QString font = call.text();
    return QStringLiteral("%1 %2").arg(font.isEmpty() ? QStringLiteral("style") : font).arg(sign);
}

QVariant recordedValue(const CommandCall &call)
{
    const auto *given = dynamic_cast<CommandValue *>(call.arguments); // turns numbers into texts
    if (!given && call.arguments && (call.id == CmdBullets || call.id == CmdNumbering))
        return listValue(call);
    if (given && given->value().type() == QVariant::Map)
        return given->value();
    if (const QString text = !given || given->value().type() == QVariant::String ? call.text() : QString(); !text.isEmpty())
        return text;
    const int number = call.number(StateValue, call.number(StateIndex, call.number(StateChecked, NoValue)));
    return number == NoValue ? QVariant() : QVariant(number);
}
