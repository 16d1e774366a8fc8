/*
 * Steps through the matches in a presentation's texts, replaces one or all of them, and runs the
 * Find and Replace commands. The iterator keeps the current match and the place where the search
 * began; it trusts the match only while the selection still equals it, so each match is shown and
 * selected before it is stored. Replacing one match edits the text directly, while replacing all
 * goes through the command dispatcher and gets its count back through the command's argument.
 */
#include "vyn/commands/edit/find.h"

#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/text/text_frame.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/text_place.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractTextFrame;

static const NamedText kReplace { "Replace" };

// ---- From one match to the next ----

KVFindReplaceIterator::Place KVFindReplaceIterator::selected()
{
    // A shape selected without text editing gives its frame with start 0 and length 0, so its
    // whole text lies ahead of the search. Without a single shape the frame is null, and next()
    // picks one.
    const TxPart edited = selection::editedPart();
    if (!edited.text) {
        drawing::AbstractShape *shape = selection::singleShape();
        return { shape ? shape->textFrame() : nullptr, 0, 0 };
    }
    return { edited.text->GetTextFrame(), edited.range.start, edited.range.length };
}

QString KVFindReplaceIterator::selectedText()
{
    const drawing::TextFrameControl *text = selection::editedText();
    if (!text)
        return {};
    // Only the part before the first carriage return is kept: "one\rtwo" gives "one".
    const TxBeanGCPRange range = selection::rangeIn(text);
    return seenText(text->textFrame()->textstream(), range).section(QLatin1Char('\r'), 0, 0);
}

bool KVFindReplaceIterator::hasFound()
{
    // The length is tested first, so a cleared match never equals an empty selection.
    return m_found.length && selected() == m_found;
}

bool KVFindReplaceIterator::takeSelected(const KFindTextMatcher &what)
{
    const Place now = selected();
    // The selection must cover a match exactly, not just contain one. An empty selection leaves
    // the list empty, and none_of() is then true.
    const std::vector<TxBeanGCPRange> matches = now.length ? what.matchesIn(now.frame) : std::vector<TxBeanGCPRange>();
    if (std::none_of(matches.begin(), matches.end(), [&now](const TxBeanGCPRange &match) { return match.start == now.start && match.length == now.length; }))
        return false;
    if (hasFound())
        return true; // the search goes on where it began
    // The selected match becomes the starting point, so a search that wraps round ends when it
    // gets back here.
    m_first = { now.frame, now.start, 0 };
    m_found = now;
    m_wrapped = false;
    return true;
}

bool KVFindReplaceIterator::next(const KFindTextMatcher &what)
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return false;
    // The order of this list is the order of the search; the comparison with the starting point
    // below relies on it.
    std::vector<AbstractTextFrame *> texts = textsOf(presentation);
    const Place now = selected();
    // Goes on behind the current match: start 4 and length 3 continue at 7.
    int from = now.start + now.length;
    AbstractTextFrame *frame = now.frame;
    const auto wish = [](const KFindTextMatcher &m) { return std::tie(m.text, m.matchCase, m.wholeWords, m.matchWidth); };
    // Must be compared before m_what is overwritten. A changed option counts as a new search just
    // as a changed text does.
    const bool isSame = wish(m_what) == wish(what);
    m_what = what;
    if (!isSame || !hasFound()) {
        // The user went somewhere else, so the search begins there. What is selected counts, too.
        from = now.start;
        m_wrapped = false;
        // The frame may be null or belong to none of the searched texts; then the search begins
        // with the slide in front.
        if (std::find(texts.begin(), texts.end(), frame) == texts.end()) {
            frame = firstTextFrom(texts, selection::slide().get());
            from = 0;
        }
        m_first = { frame, from, 0 };
    }
    bool wrapped = false;
    const KFoundText found = findText(texts, what, frame, from, &wrapped);
    // Adds to the earlier result, because the wrap may have happened several calls before the
    // search gets back to its start.
    m_wrapped |= wrapped;
    const auto order = [&texts](const AbstractTextFrame *text, int position) {
        return std::make_pair(std::find(texts.begin(), texts.end(), text), position);
    };
    // Compares first by text, then by position. With a start at 5 in the second text, a wrapped
    // search still accepts position 2 there, but position 7 means it has come full circle.
    const bool isBehindStart = found.frame && order(found.frame, found.range.start) >= order(m_first.frame, m_first.start);
    if (!found.frame || (m_wrapped && (isBehindStart || !m_first.frame))) {
        m_found = {};
        return false;
    }
    showFoundText(found);
    m_found = { found.frame, found.range.start, found.range.length };
    return true;
}

QRect KVFindReplaceIterator::placeOnScreen()
{
    drawing::TextFrameControl *text = selection::editedText();
    drawing::AbstractTextframeVisual *visual = text ? text->textFrame()->textVisual() : nullptr;
    if (!visual)
        return {};
    const TxBeanGCPRange range = selection::rangeIn(text);
    QPointF corners[2];
    const QRectF area = visual->calcTextRegion(&range, true, 0);
    // Both corners are mapped separately and may change sides on the way, hence normalized().
    // toAlignedRect() then rounds outwards, so the whole match stays covered.
    for (int i = 0; i < 2; ++i) {
        double x = i ? area.right() : area.left(), y = i ? area.bottom() : area.top();
        text->mapToGlobal(x, y);
        corners[i] = { x, y };
    }
    return QRectF(corners[0], corners[1]).normalized().toAlignedRect();
}

HRESULT KVFindReplaceIterator::replace(const QString &text)
{
    if (!hasFound())
        return E_FAIL;
    // On failure both the match and the starting point stay as they were.
    const HRESULT hr = selection::change(kReplace, [&] { return replaceText({ m_found.frame, { m_found.start, m_found.length } }, text); });
    if (FAILED(hr))
        return hr;
    // A replacement ahead of the starting point in the same text shifts it. With a start at 20,
    // replacing 2 characters at 5 by 4 moves it to 22.
    if (m_first.frame == m_found.frame && m_found.start < m_first.start)
        m_first.start += text.size() - m_found.length;
    // The search goes on behind the new text, which may hold the old one.
    m_found.length = text.size();
    // hasFound() compares the selection with m_found, so the new text has to be selected as well.
    showFoundText({ m_found.frame, { m_found.start, m_found.length } });
    return S_OK;
}

void KVFindReplaceIterator::SelectEnd()
{
    // Leaves a caret behind the match, then forgets the match, so the next search counts as a new
    // one. Expects m_found to hold a frame.
    showFoundText({ m_found.frame, { m_found.start + m_found.length, 0 } });
    m_found = {};
}

namespace {

/// What comes along with the command when nobody is to be asked.
struct ReplaceWish : CommandValue {
    using CommandValue::CommandValue;
    // Filled in by the command's run(); stays 0 if that never gets to replacing, and is negative
    // if the replacing was aborted.
    int count = 0; ///< how many there were
};

}

int KVFindReplaceIterator::replaceAll(const KFindTextMatcher &what, const QString &text)
{
    // The keys must match those that run() reads. Options that are off are left out, since a
    // missing key reads as false there.
    QVariantMap all { { QStringLiteral("find"), what.text }, { QStringLiteral("with"), text } };
    for (const auto &[name, isOn] : { std::pair("matchCase", what.matchCase), std::pair("wholeWords", what.wholeWords), std::pair("matchWidth", what.matchWidth) }) {
        if (isOn)
            all.insert(QLatin1String(name), true);
    }
    // As a command: who records a macro sees the slide in front only.
    ReplaceWish wish(all);
    runCommand(CommandCall::here(CmdReplace, &wish));
    return wish.count;
}

static void selectTextInFrame(drawing::TextFrameControl *edited, int start, int end)
{
    edited->getTextSelection(true)->setTextRange(start, end);
    // An empty range has to become a caret, as after SelectEnd().
    edited->getTextSelection(true)->setTextSelectionType(start < end ? TxSelCharacters : TxSelCaret);
    if (auto *edit = dynamic_cast<IKTextEditEx *>(edited->getFilterHelper()))
        edit->OnSelectionMoved();
}

/// Where people write in the outline, they go on there.
static bool showInOutline(const KFoundText &found)
{
    drawing::TextFrameControl *edited = selection::editedText();
    auto *outline = edited ? dynamic_cast<KVynOutlineTextStream *>(edited->textFrame()->textstream()) : nullptr;
    // Translates the position in the shape's text into one in the outline. A negative result means
    // no outline is being edited or the text isn't in it, and showFoundText() then goes to the
    // shape itself.
    const int start = outline ? outline->positionOf(found.frame, found.range.start) : -1;
    if (start < 0)
        return false;
    selectTextInFrame(edited, start, start + found.range.length);
    return true;
}

void showFoundText(const KFoundText &found)
{
    if (showInOutline(found))
        return;
    // The order matters: the window goes to the place first, then the frame enters editing, and
    // only then is there an edited text in which to select the match.
    if (KVDocumentWindow *window = getActiveDocumentWindow())
        showTextPlace(window, found.frame);
    drawing::AbstractTextframeVisual *text = found.frame->textVisual();
    if (!text)
        return;
    text->enterTextEditState();
    if (drawing::TextFrameControl *edited = selection::editedText())
        selectTextInFrame(edited, found.range.start, found.range.end());
}

// ---- The commands ----

namespace {

class KCommand_FindDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Only Replace with a filled map works without asking; Find, or Replace without values,
        // opens the dialog.
        const auto *given = dynamic_cast<CommandValue *>(call.arguments);
        const QVariantMap wish = given && call.id == CmdReplace ? given->value().toMap() : QVariantMap();
        if (wish.isEmpty())
            return KVApplication::getInstance()->modelessDialogs().showFindReplaceDialog(call.id == CmdReplace);
        const auto isOn = [&wish](const char *name) { return wish.value(QLatin1String(name)).toBool(); };
        const KFindTextMatcher what { wish.value(QStringLiteral("find")).toString(), isOn("matchCase"), isOn("wholeWords"), isOn("matchWidth") };
        return call.change(kReplace, [&] {
            // Needs a name: an unnamed object would be gone before replaceAllTexts() runs.
            const BreaksAllowed betweenWords(true);
            const int count = replaceAllTexts(selection::presentation(), what, wish.value(QStringLiteral("with")).toString());
            if (auto *counted = dynamic_cast<ReplaceWish *>(call.arguments))
                counted->count = count;
            // A negative count means aborted, and 0 gives S_FALSE, which still passes as success
            // but tells that nothing was replaced.
            return count < 0 ? E_ABORT : count ? S_OK : S_FALSE;
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Both commands need a presentation and are disabled in the print preview.
        IKVynView *view = selection::view();
        const bool isPaper = view && view->GetKind() == PrintPreviewView;
        item.setEnabled(selection::presentation() && !isPaper);
    }
};

}

// One class serves both commands, and call.id tells them apart in run(). Only replacing carries
// NeedsChange, as finding alters no text.
static KCommand_FindDlg searching({ "Find" }), replacing({ "Replace" }, NeedsChange);
