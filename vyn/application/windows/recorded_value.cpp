#include "vyn/application/windows/recorded_value.h"

#include "core/app/command/legacy_command.h"
#include "vyn/application/windows/command_route.h"

QVariant recordedValue(const CommandCall &call)
{
    const auto *given = dynamic_cast<CommandValue *>(call.arguments); // turns numbers into texts
    if (const QString text = !given || given->value().type() == QVariant::String ? call.text() : QString(); !text.isEmpty())
        return text;
    const int number = call.number(StateValue, call.number(StateIndex, call.number(StateChecked, NoValue)));
    return number == NoValue ? QVariant() : QVariant(number);
}
