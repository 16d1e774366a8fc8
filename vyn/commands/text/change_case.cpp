// Small letters and capitals.
#include "core/app/application/application.h"
#include "core/edit/selected_formats.h"
#include "core/layer/command_ids.h"
#include "core/layer/application.h"
#include "core/layer/input.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/text/letter_case.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

/// Without a wish, the next of: capitals, small letters, each word with a capital.
LetterCase nextCase(const QString &text)
{
    const bool isUpper = std::none_of(text.begin(), text.end(), [](QChar c) { return upperCase(c, 0) != c; }), isLower = text == text.toLower();
    return isUpper ? LetterCase::Lower : isLower ? LetterCase::Title : LetterCase::Upper;
}

class KCommand_ChangeCase final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const TextTarget text = selectedTexts(KxApplication::coreApplication()->activeView(), true);
        // The first word tells for all: charts have some that stay as they are in their data.
        static const QRegularExpression word(QStringLiteral("[\\p{Lu}\\p{Ll}]{2}"));
        QString letters;
        for (const TextPiece &piece : text.pieces())
            letters += letters.contains(word) ? QString() : piece.text() + QLatin1Char(' ');
        if (letters.toUpper() == letters.toLower())
            return S_FALSE;
        return text.editAndFit([&] { return changeCase(text, LetterCase(call.number(StateValue, int(nextCase(letters))))); });
    }
};

}

static KCommand_ChangeCase change({ { "ChangeCase", "Change Case" } }, Changes | NeedsText);
