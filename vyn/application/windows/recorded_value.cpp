#include "vyn/application/windows/recorded_value.h"

#include "core/app/command/legacy_command.h"
#include "vyn/application/windows/command_route.h"

QVariant recordedValue(const CommandCall &call)
{
    // Only some know texts: others answer a number for everything.
    const auto *given = dynamic_cast<CommandValue *>(call.arguments);
    const bool hasText = given ? given->value().type() == QVariant::String
                               : dynamic_cast<KxComboBoxCommand *>(call.arguments) || dynamic_cast<KxLiteLineEditorCommand *>(call.arguments);
    if (const QString text = hasText ? call.text() : QString(); !text.isEmpty())
        return text;
    const int number = call.number(StateValue, call.number(StateIndex, call.number(StateChecked, NoValue)));
    return number == NoValue ? QVariant() : QVariant(number);
}
