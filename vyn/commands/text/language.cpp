// Chinese in the letters of another region, and other words for the one at the caret.
#include "vyn/commands/text/language.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/base/parameters.h"
#include "core/chart/chart_layer.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/text/spelling/thesaurus.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/model/text/find_text.h"

#include <set>

/// Letters that differ change one by one, so that each keeps its look.
static int convert(const KFoundText &part, ChineseScript script, bool inContext)
{
    // Returns how many replacements succeeded. The piece is converted as a whole, so that with
    // inContext a letter is judged among its neighbours even if it is then replaced alone.
    const QString old = part.frame->textstream()->text().mid(part.range.start, part.range.length);
    const QString text = toChineseScript(old, script, inContext);
    if (text == old)
        return 0;
    // With another length the positions no longer match, so the whole range is replaced and counts
    // as one.
    if (text.size() != old.size())
        return replaceText(part, text) == S_OK;
    int changed = 0;
    // One letter goes in for one, so later offsets stay valid. When 皇后后来 becomes 皇后後來, only the
    // third and fourth letters are replaced, and the result is 2.
    for (int i = 0; i < text.size(); ++i) {
        if (text[i] != old[i])
            changed += replaceText({ part.frame, { part.range.start + i, 1 } }, text[i]) == S_OK;
    }
    return changed;
}

HRESULT convertChinese(ChineseScript script, bool inContext)
{
    const TextTarget selected = selectedTexts(selection::view()).stored();
    const auto converted = [&](const QString &text) { return toChineseScript(text, script, inContext); };
    std::vector<KFoundText> parts;
    // A set, because several pieces can belong to one chart, whose data is to be renamed once.
    std::set<chart::KCTChartLayer *> charts; // selected as a whole, with the names in their data
    int changed = 0;
    for (const TextPiece &piece : selected.pieces()) {
        parts.push_back({ piece.frame(), piece.visible() });
        auto *chart = dynamic_cast<chart::KCTChartLayer *>(piece.frame()->getParent());
        if (chart && chart->selectedElement().part == chart::Part::None)
            charts.insert(chart);
    }
    // A caret says where people are, not what they mean.
    if (std::all_of(parts.begin(), parts.end(), [](const KFoundText &part) { return !part.range.length; })) {
        // An empty selection comes here too, as all_of holds for no parts at all. The carets are
        // dropped, because the loop below adds the frames again with their whole text.
        parts.clear();
        charts.clear();
        changed += changeUnseenTexts(selection::presentation(), [&](QString &text) {
            // The conversion is worked out before exchange writes it, so old holds the text as it
            // was and the comparison tells whether it changed.
            const QString old = std::exchange(text, converted(text));
            return int(text != old);
        });
        for (drawing::AbstractTextFrame *frame : textsOf(selection::presentation()))
            parts.push_back({ frame, wholeText(frame).visible() });
    }
    for (const KFoundText &part : parts)
        changed += convert(part, script, inContext);
    // Chart data takes the same conversion but has no frame, so it can't go through parts. When
    // the whole presentation is converted, this set is empty.
    for (chart::KCTChartLayer *chart : charts)
        changed += chart->renameData(converted);
    return changed ? S_OK : S_FALSE;
}

QStringList collectSynonymSuggestions(const QString &word, int language)
{
    constexpr int Most = 10;
    // A word without case, such as one of digits, equals both its forms and isn't taken for
    // capitals. NASA sets both flags, Paris just the second.
    const bool isCapitals = word == word.toUpper() && word != word.toLower(), isCapital = !word.isEmpty() && word[0].isUpper();
    QStringList found;
    int seen = 0;
    for (const Thesaurus::Meaning &meaning : Thesaurus::instance()->meanings(word, language)) {
        for (const QString &entry : meaning.words) {
            // Counts the entries looked at, not those kept: if two of the first ten repeat others,
            // eight come back.
            if (++seen > Most)
                return found;
            // Lists add notes such as "(generic term)".
            QString other = entry.section(QLatin1Char('('), 0, 0).trimmed();
            if (isCapitals)
                other = other.toUpper();
            else if (isCapital && !other.isEmpty())
                other[0] = other[0].toUpper();
            // Compared after notes are cut and case is set, so entries that end up alike appear
            // once. The order stays that of the thesaurus, and the popup picks by it.
            if (!other.isEmpty() && !found.contains(other))
                found.append(other);
        }
    }
    return found;
}

namespace {

const NamedText kToSimplified { "Translate to Simplified Chinese" };
const NamedText kToTraditional { "Translate to Traditional Chinese" };

// Three commands share this: two name their script themselves, and the recent one takes it from
// the settings at each call.
class KCommand_TCSCConvertor final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static ChineseScript scriptFor(uint32_t id)
    {
        // For the recent command 0 in the settings means simplified, anything else traditional.
        const bool isSimplified = id == CmdRecentTranslateToChinese
            ? !KVApplication::getInstance()->settings()->number(Setting::TCSCConvertDirection)
            : id == CmdTranslateToSimplifiedChinese;
        return isSimplified ? ChineseScript::Simplified : ChineseScript::Traditional;
    }
    HRESULT run(const CommandCall &call) override
    {
        const ChineseScript script = scriptFor(call.id);
        const bool inContext = KVApplication::getInstance()->settings()->number(Setting::TCSCConvertTransMode);
        return call.change(script == ChineseScript::Simplified ? kToSimplified : kToTraditional, [&] { return convertChinese(script, inContext); });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        if (call.id == CmdRecentTranslateToChinese)
            item.setCaption(wstr((scriptFor(call.id) == ChineseScript::Simplified ? kToSimplified : kToTraditional).text()));
    }
};

class KCommand_ChineseTranslation final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (runDialog(ChineseDialog, nullptr) != DialogConfirmed)
            return S_FALSE;
        // The dialog leaves its answer in the settings, and the recent command reads them. So the
        // copy needs just another id, and the step is begun by the handler of that command.
        CommandCall convert = call;
        convert.id = CmdRecentTranslateToChinese;
        return runCommand(convert);
    }
};

// What run gets is an index, not a word, so it builds the list again. It picks what was shown as
// long as the word at the caret is still the same.
class KCommand_SynonymsSuggestionsPopup final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const SpellChecker::Mistake word = wordAtCaret();
        // An index outside the list gives an empty string. That also covers the placeholder, which
        // GetStrings adds for show and this list doesn't hold.
        const QString chosen = collectSynonymSuggestions(word.word, word.language).value(call.number(StateIndex, 0));
        return chosen.isEmpty() ? E_FAIL : replaceWordAtCaret(chosen);
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const SpellChecker::Mistake word = wordAtCaret();
        QStringList words = collectSynonymSuggestions(word.word, word.language);
        if (words.isEmpty())
            words.append(NamedText("(no synonyms suggestions)").text());
        m_words.clear();
        for (const QString &other : words)
            m_words.addString(other);
        item->setStringList(&m_words);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const SpellChecker::Mistake word = wordAtCaret();
        item.setEnabled(!collectSynonymSuggestions(word.word, word.language).isEmpty());
    }
    // A member, because the item is given a pointer to it. Each GetStrings clears and refills it.
    KROStringsImpl m_words;
};

}

static KCommand_TCSCConvertor translation({ "TranslateToSimplifiedChinese", "TranslateToTraditionalChinese", "RecentTranslateToChinese" }, NeedsChange);
static KCommand_ChineseTranslation ask({ "ChineseTranslation" }, NeedsChange);
static KCommand_SynonymsSuggestionsPopup synonyms({ "SynonymsSuggestions" }, NeedsChange | NeedsText);
