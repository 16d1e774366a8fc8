/*
 * Turns the lines of an outline into slides: endOfSlide cuts them into one range for each slide,
 * insertLines makes the slide in the layout that contentLayout picks, and fill puts title, body
 * and notes into it. Two ways lead there. insertOutline adds a chosen part to an open
 * presentation, while PreparedOutline builds a new one, in portions if its caller wants that. The
 * second is reached through prepareOutline, which registerOutlines offers as an import entry. Both
 * insert from front to back, so a slide can take its design from the one before.
 */
#include "vyn/io/import/outline_slides.h"

#include "core/base/budget.h"
#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/layer/format_guard.h"
#include "core/markup/filter_service.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/registration.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>

#include <algorithm>
#include <limits>
#include <utility>

using zbase::tv_stdptr;

namespace {

/// A layout with a title and room for text, of the design that is used there.
ISlideBase *contentLayout(IPresentation *presentation, int position)
{
    // Without a slide before it, or a layout on that one, the first master is taken.
    ISlide *before = position > 0 ? presentation->slides()->item(position - 1) : nullptr;
    ISlideBase *layout = before ? before->getFollowedSlide() : nullptr;
    auto *master = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : KCoreMasterBaseVisitor(presentation).getSlideMaster(0);
    return master ? layoutOfType(master, vyLayoutObject) : nullptr;
}

/// Below the title; notes have levels of their own.
int levelOf(const OutlineLine &line)
{
    return line.level == OutlineLine::Notes ? line.deeper : std::max(0, line.level - 1);
}

/// firstNumber: of its list; 0: it's no numbered point.
HtmlParagraph paragraphOf(const OutlineLine &line, int firstNumber = 0)
{
    HtmlParagraph paragraph;
    // Neighbouring characters of the same look share a run: four plain ones and two struck ones
    // give two runs.
    for (int i = 0; i < line.text.size(); ++i) {
        const OutlineLine::Look look = line.lookAt(i);
        HtmlFont font;
        font.strike = look == OutlineLine::Struck;
        font.position = look == OutlineLine::Raised ? 1 : look == OutlineLine::Lowered ? -1 : 0;
        if (paragraph.runs.empty() || !(paragraph.runs.back().font == font))
            paragraph.runs.push_back({ {}, font });
        paragraph.runs.back().text += line.text[i];
    }
    // Here number is the index of a character, which becomes a tab if the first run reaches that
    // far. It is swapped one for one, so the text keeps its length and fill can count positions by
    // line.text. A true title has level 0 and is left alone.
    if (line.numbering == OutlineLine::Written && line.level > 0) {
        paragraph.list = HtmlParagraph::Written;
        paragraph.level = line.level - 1;
        if (QString &words = paragraph.runs.front().text; words.size() > line.number)
            words[line.number] = QChar(TxTab);
    }
    if (firstNumber) {
        paragraph.list = HtmlParagraph::Number;
        paragraph.level = levelOf(line);
        paragraph.numbering = line.numbering;
        paragraph.firstNumber = firstNumber;
    }
    return paragraph;
}

void fill(ISlide *slide, const OutlineLine &title, const std::vector<OutlineLine> &body)
{
    std::vector<HtmlParagraph> seen, noted;
    std::vector<std::pair<int, int>> lists; // first and latest number, by level
    for (const OutlineLine &line : body) {
        // Cutting the list to this level forgets the deeper ones, so points below the next one
        // start anew; levels that are added begin with 0. An outer 1 with inner 1 and 2 is thus
        // still followed by an outer 2 of the same list.
        lists.resize(size_t(levelOf(line)) + 1);
        auto &[first, latest] = lists.back();
        // 0 for a line without numbering, which also ends the list. 3, 4, 5 all get 3 as their
        // first number; a 1 after them isn't 5 + 1, so it begins a list of its own.
        first = line.numbering < 0 ? 0 : first && line.number == latest + 1 ? first : line.number;
        latest = line.number;
        (line.level == OutlineLine::Notes ? noted : seen).push_back(paragraphOf(line, first));
    }
    if (auto *notes = noted.empty() ? nullptr : dynamic_cast<KTextStreamBase *>(notesText(slide, true)))
        insertText(notes, 0, noted, HtmlLook::OfTarget);
    bool isWritten = false; // in some designs the title comes behind
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        const bool isTitle = isTitleType(type);
        auto *text = shape->textFrame() && !isHeaderFooterType(type)
            ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream())
            : nullptr;
        if (isTitle && text)
            insertText(text, 0, { paragraphOf(title) }, HtmlLook::OfTarget);
        // The first shape with text that is no title takes the whole body. The flag is set only
        // when the other two tests let the shape through, so a title doesn't use it up.
        if (isTitle || !text || std::exchange(isWritten, true))
            continue;
        if (!seen.empty())
            insertText(text, 0, seen, HtmlLook::OfTarget);
        // Start of the paragraph in the inserted text: behind a first line of 5 characters the
        // next one starts at 6, as the paragraph's end takes one. Notes are passed over because
        // they went elsewhere.
        int position = 0;
        for (const OutlineLine &line : body) {
            if (line.level == OutlineLine::Notes)
                continue;
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            level.set(Pap::Level, line.level - 1);
            text->SetParaProp({ position, 0 }, level.get(), TxMerge, 0, 0);
            position += line.text.size() + 1;
        }
        fitText(shape);
    }
}

}

// Only the name counts, in upper or lower case. An empty path doesn't match, which is how
// prepareOutline turns down a medium that is no file.
bool isOutlineFile(const QString &path)
{
    return QDir::match(QStringLiteral("*.txt;*.rtf;*.docx;*.docm;*.doc;*.odt"), QFileInfo(path).fileName().toLower());
}

using Line = std::vector<OutlineLine>::const_iterator;

static bool isTitle(const OutlineLine &line) { return !line.level; }

/// At the next title. A list without end goes on on slides of its own, as each line of a text is held against all others.
static Line endOfSlide(Line title, Line end)
{
    constexpr int MostLines = 500;
    int lines = 0;
    // The search starts behind the title, so title must not be end, and a slide takes at least one
    // line, which lets the loops over slides finish. The 501st line that is no note becomes the
    // next title, whatever its level.
    return std::find_if(title + 1, end, [&lines](const OutlineLine &line) { return isTitle(line) || (line.level != OutlineLine::Notes && ++lines > MostLines); });
}

static HRESULT insertLines(IPresentation *presentation, int position, Line title, Line end)
{
    tv_stdptr<ISlide> slide;
    const HRESULT hr = insertSlide(presentation, position, slide.put(), contentLayout(presentation, position));
    if (SUCCEEDED(hr))
        fill(slide.get(), *title, { title + 1, end });
    return hr;
}

HRESULT insertOutline(const std::vector<OutlineLine> &lines, IPresentation *presentation, int position, int first, int last, int *count)
{
    // number counts from 1 all slides that the lines give, added only those inserted. With first
    // 2, last 3 and position 4, the second slide goes to 4 and the third to 5.
    int number = 0, added = 0;
    for (Line title = lines.begin(), next; title != lines.end() && Budget::take(1); title = next) {
        next = endOfSlide(title, lines.end());
        if (++number < first || (last > 0 && number > last))
            continue;
        // Slides that came before a failure aren't taken back here, and count isn't written.
        if (const HRESULT hr = insertLines(presentation, position + added, title, next); FAILED(hr))
            return hr;
        ++added;
        Budget::rest();
    }
    if (count)
        *count = added;
    return added ? S_OK : E_FAIL;
}

// ---- As a presentation of its own

namespace {

class PreparedOutline final : public zbase::KUnknown<IKPrepared> {
public:
    explicit PreparedOutline(std::vector<OutlineLine> lines)
        : m_lines(std::move(lines))
        , m_next(m_lines.begin())
    {
    }
    HRESULT fillSome(IUnknown *document, double seconds) override
    {
        const auto presentation = zbase::queryInterface<IPresentation>(document);
        // No slides yet means a first call: the blank presentation is made then, and not again
        // when filling goes on.
        HRESULT hr = !presentation ? E_INVALIDARG : m_slides ? S_OK : KVynObjectCreator::newDefaultBlankDocument(presentation.get());
        if (FAILED(hr))
            return hr;
        const TransactionLockGuard lock(presentation->documentLayer(), true);
        QElapsedTimer time;
        time.start();
        // Both limits are tested before a slide is begun, so one that starts at index 49999 is
        // still made whole. Stopping at a limit gives S_OK, with m_next at the first line left
        // over.
        while (SUCCEEDED(hr) && m_next != m_lines.end() && m_slides < MostSlides && m_next - m_lines.begin() < MostLines) {
            const Line title = std::exchange(m_next, endOfSlide(m_next, m_lines.end()));
            hr = insertLines(presentation.get(), m_slides++, title, m_next);
            // Tested after the slide, so even 0 seconds bring one. S_FALSE can also follow the
            // last slide; the next call then finds nothing left and gives S_OK.
            if (time.elapsed() >= seconds * 1000)
                return FAILED(hr) ? hr : S_FALSE;
        }
        return hr;
    }
    HRESULT fill(IUnknown *document, IKFilterEventNotify *notifier) override
    {
        const HRESULT hr = fillSome(document, std::numeric_limits<double>::infinity());
        int missing = 0;
        // Cut in the same way as in fillSome, so this counts slides and not just titles.
        for (Line slide = m_next; slide != m_lines.end(); slide = endOfSlide(slide, m_lines.end()))
            ++missing;
        if (SUCCEEDED(hr) && missing)
            tellDamage({ QCoreApplication::translate("zav_markup", "It holds more than can be shown. The last %1 slides are missing.").arg(missing) }, {}, notifier);
        return hr;
    }

private:
    static constexpr int MostSlides = 20000; ///< any long list passes for an outline
    static constexpr int MostLines = 50000; ///< each takes some thousand bytes

    // Const and declared before m_next, which points into it: it has to be built first and must
    // not change afterwards.
    const std::vector<OutlineLine> m_lines;
    Line m_next;
    // Also the position where the next slide is inserted.
    int m_slides = 0;
};

}

static HRESULT prepareOutline(uint32_t, IKFilterEventNotify *, tagFILTERMEDIUM *medium, IBreakIO *, IKPrepared **out)
{
    const QString path = medium && medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    if (!out || !isOutlineFile(path))
        return NotHandled;
    std::vector<OutlineLine> lines = readOutlineFile(path);
    if (lines.empty())
        return NotHandled;
    *out = new PreparedOutline(std::move(lines));
    return S_OK;
}

void registerOutlines()
{
    zbase::registerBuiltinModule(QStringLiteral("outlines"), { zbase::moduleEntry("filterpluginImportPrepare", prepareOutline) });
}
