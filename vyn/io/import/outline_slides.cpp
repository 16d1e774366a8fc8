#include "vyn/io/import/outline_slides.h"

#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/layer/format_guard.h"
#include "core/markup/filter_service.h"
#include "core/text/list_format.h"
#include "core/text/numbering.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/import/outline_file.h"
#include "vyn/io/registration.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDir>
#include <QFileInfo>

using zbase::tv_stdptr;

namespace {

/// A layout with a title and room for text, of the design that is used there.
ISlideBase *contentLayout(IPresentation *presentation, int position)
{
    constexpr int Content = 16;
    const KCoreMasterBaseVisitor masters(presentation);
    ISlide *before = position > 0 ? presentation->slides()->item(position - 1) : nullptr;
    ISlideBase *layout = before ? before->getFollowedSlide() : nullptr;
    auto *master = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : masters.getSlideMaster(0);
    const auto entry = masters.find(master);
    ISlideLayout *found = entry == masters.end() ? nullptr : entry->findLayoutByType(Content);
    return found || entry == masters.end() ? found : entry->getLayout(entry->getLayoutCount() > 1 ? 1 : 0);
}

void addLine(KTextStreamBase *text, const QString &line)
{
    if (text->GetLength() > 1) {
        text->InsertParagraph(text->GetLength() - 1);
        // The number and the place of the one before are its own.
        text->SetParaProp({ text->GetLength() - 1, 0 }, zav::KPropertyBagRef(getDefaultParaPropTable()).get(), TxReplace, 0, 0);
    }
    insertPlainText(text, text->GetLength() - 1, line);
}

/// The last paragraph gets the number that the line has. numbering: of the lines before, first: where the list of each level began.
void addNumber(KTextStreamBase *text, const OutlineLine &line, TxNumbering &numbering, int (&first)[TxMaxLevel + 1])
{
    const int level = qBound(0, line.level - 1, TxMaxLevel);
    TxListEntry list { line.numbering, first[level], -1 };
    const int next = numbering.next(level, line.number ? &list : nullptr);
    if (!line.number)
        return;
    if (next != line.number) {
        list.start = first[level] = line.number;
        numbering.next(level, &list);
    }
    tv_stdptr<IKTextRange> place;
    TxListFormat format;
    format.type = TxNumberList;
    format.sign = line.numbering;
    format.first = first[level];
    if (SUCCEEDED(_TxCreateTextRange(text, { text->GetLength() - 1, 0 }, place.put())))
        txSetList(TextTarget(place.get()), format);
}

/// Once all is written: what comes behind struck words would be struck out, too.
void strikeOut(KTextStreamBase *text, const std::vector<TxBeanGCPRange> &ranges)
{
    zav::KPropertyBagRef strike(getDefaultTextPropTable());
    strike.set(Chp::Strike, 1);
    for (const TxBeanGCPRange &range : ranges)
        text->SetTextProp(range, strike.get(), TxMerge, 0, 0, nullptr);
}

/// Of the line that was written last.
void noteStruckOut(KTextStreamBase *text, const OutlineLine &line, std::vector<TxBeanGCPRange> &ranges)
{
    for (const auto &[from, length] : line.struck)
        ranges.push_back({ text->GetLength() - 1 - line.text.size() + from, length });
}

void fill(ISlide *slide, const OutlineLine &title, const std::vector<OutlineLine> &body)
{
    std::vector<TxBeanGCPRange> struck;
    KTextStreamBase *spoken = nullptr;
    for (const OutlineLine &line : body) {
        auto *notes = line.level == OutlineLine::Notes ? dynamic_cast<KTextStreamBase *>(notesText(slide, true)) : nullptr;
        if (!notes)
            continue;
        spoken = notes;
        addLine(notes, line.number ? numberText(line.numbering, line.number) + QLatin1Char(' ') + line.text : line.text);
        noteStruckOut(notes, line, struck);
    }
    if (spoken)
        strikeOut(spoken, struck);
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        const bool isTitle = type == PlaceholderTitle || type == PlaceholderCenterTitle;
        auto *text = shape->textFrame() && !isHeaderFooterType(type)
            ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream())
            : nullptr;
        struck.clear();
        if (isTitle && text) {
            insertPlainText(text, 0, title.text);
            noteStruckOut(text, title, struck);
            strikeOut(text, struck);
        }
        if (isTitle || !text)
            continue;
        TxNumbering numbering;
        int first[TxMaxLevel + 1] = {};
        for (const OutlineLine &line : body) {
            if (line.level == OutlineLine::Notes)
                continue;
            addLine(text, line.text);
            noteStruckOut(text, line, struck);
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            level.set(Pap::Level, line.level - 1);
            text->SetParaProp({ text->GetLength() - 1, 0 }, level.get(), TxMerge, 0, 0);
            addNumber(text, line, numbering, first);
        }
        strikeOut(text, struck);
        fitText(shape);
        return;
    }
}

}

bool isOutlineFile(const QString &path)
{
    return QDir::match(QStringLiteral("*.txt;*.rtf;*.docx;*.docm;*.doc;*.odt"), QFileInfo(path).fileName().toLower());
}

static HRESULT insertLines(const std::vector<OutlineLine> &lines, IPresentation *presentation, int position, int first, int last, int *count)
{
    int number = 0, added = 0;
    for (auto line = lines.begin(); line != lines.end();) {
        const auto next = std::find_if(line + 1, lines.end(), [](const OutlineLine &one) { return !one.level; });
        if (++number < first || (last > 0 && number > last)) {
            line = next;
            continue;
        }
        tv_stdptr<ISlide> slide;
        const HRESULT hr = insertSlide(presentation, position, slide.put(), contentLayout(presentation, position));
        if (FAILED(hr))
            return hr;
        fill(slide.get(), *line, { line + 1, next });
        line = next;
        ++position;
        ++added;
    }
    if (count)
        *count = added;
    return added ? S_OK : E_FAIL;
}

HRESULT insertOutline(const QString &path, IPresentation *presentation, int position, int first, int last, int *count)
{
    return insertLines(readOutlineFile(path), presentation, position, first, last, count);
}

// ---- As a presentation of its own

namespace {

class PreparedOutline final : public zbase::KUnknown<IKPrepared> {
public:
    explicit PreparedOutline(std::vector<OutlineLine> lines)
        : m_lines(std::move(lines))
    {
    }
    HRESULT fill(IUnknown *document, IKFilterEventNotify *) override
    {
        const auto presentation = zbase::queryInterface<IPresentation>(document);
        const HRESULT hr = presentation ? KVynObjectCreator::newDefaultBlankDocument(presentation.get()) : E_INVALIDARG;
        if (FAILED(hr))
            return hr;
        const TransactionLockGuard lock(presentation->documentLayer(), true);
        return insertLines(m_lines, presentation.get(), 0, 1, -1, nullptr);
    }

private:
    const std::vector<OutlineLine> m_lines;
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
