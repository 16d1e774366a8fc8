/*
 * Finds the equations in a text stream, keeps their layouts, and guards their structure while text
 * is edited. Nearly everything starts from equations(), which calls find() to bring the sorted
 * list up to date when the stream or its revision has changed. The caret of the equation being
 * edited is kept in m_caret, with -1 for none; it decides whether text inserted at an equation's
 * edge belongs to it. Layouts are cached by text and start, and change hands when an equation
 * merely moves. While m_locks is set, ranges to delete or reformat aren't widened and inserted
 * text isn't fitted.
 */
#include "core/maths/math_manager.h"

#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/theme.h"
#include "core/maths/math_editor.h"
#include "core/maths/math_settings.h"
#include "core/maths/registration.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"

#include <QHash>

#include <algorithm>
#include <cmath>
#include <limits>

using namespace omath;

KOMathMgr::KOMathMgr(drawing::AbstractTextFrame *frame)
    : m_frame(frame)
{
}

KOMathMgr::~KOMathMgr() = default;

AbstractTextStream *KOMathMgr::stream() const
{
    return m_frame->textstream();
}

// A span that can't be read counts as no math. The bounds keep the stored number within the
// places, so that placeOf may cast it. Callers that need no range pass null.
static int placeValue(AbstractTextStream *stream, int span, TxBeanGCPRange *range)
{
    zav::KPropertyBagRef bag;
    if (FAILED(stream->GetCurChpx(span, bag.put(), range)))
        return NoMath;
    const ZVALUE *value = bag.get() ? bag.get()->ownValue(Chp::Math) : nullptr;
    return value ? qBound(int(NoMath), int(*value), int(DisplayRight)) : NoMath;
}

void KOMathMgr::find() const
{
    AbstractTextStream *text = stream();
    const uint32_t revision = text ? text->revision() : 0;
    if (text == m_known && revision == m_revision)
        return;
    // The cached tree holds document positions, which a change in the text may shift.
    m_tree.reset();
    // Long texts are made piece by piece, each of which asks.
    auto *own = dynamic_cast<KTextStreamBase *>(text);
    // Streams of another kind can't tell where they changed and are read again from the beginning.
    const int changed = own ? own->takeChangedFrom() : 0;
    if (text == m_known && changed == std::numeric_limits<int>::max()) {
        m_revision = revision;
        return;
    }
    // One character before the change is included, because an equation that ends there may now go
    // on. With equations at 10 to 20 and 30 to 40 and a change at 41, reading begins at 40, the
    // second is dropped as it ends there, and its start, 30, becomes the new beginning. The first
    // is kept.
    int from = text == m_known ? std::max(0, std::min(changed, text ? text->GetLength() : 0) - 1) : 0;
    while (!m_equations.isEmpty() && (text != m_known || m_equations.last().end() >= from))
        from = std::min(from, m_equations.takeLast().start);
    m_known = text;
    m_revision = revision;
    int last = NoMath;
    for (int span = from ? text->LocateSpanGCP(from) : 0, count = text ? text->GetSpanCount() : 0; span < count; ++span) {
        TxBeanGCPRange range;
        // A paragraph mark at the end of a math span isn't part of the equation. This also keeps
        // equations of neighbouring paragraphs apart, since the end of one then no longer meets
        // the start of the next.
        const int place = placeValue(text, span, &range);
        if (place != NoMath && range.length > 0 && text->GetTextChar(range.end() - 1) == TxParagraphMark)
            --range.length;
        if (place != NoMath && range.length > 0) {
            // What touches is one equation, wherever its parts came from.
            if (last != NoMath && !m_equations.isEmpty() && m_equations.last().end() == range.start)
                m_equations.last().length += range.length;
            else
                m_equations.append(range);
        }
        last = place;
    }
}

const QVector<TxBeanGCPRange> &KOMathMgr::equations() const
{
    find();
    return m_equations;
}

bool KOMathMgr::hasMath() const
{
    return !equations().isEmpty();
}

/// The first that ends behind the position.
static auto firstBehind(const QVector<TxBeanGCPRange> &equations, int position)
{
    // The binary search relies on the list being in order and free of overlaps, as find() builds
    // it. An equation that ends exactly at the position is passed over.
    return std::partition_point(equations.begin(), equations.end(),
        [position](const TxBeanGCPRange &equation) { return equation.end() <= position; });
}

// The end is exclusive here: right behind an equation the answer is false, and *range isn't
// written. editedMath counts both ends in.
bool KOMathMgr::mathRangeAt(int position, TxBeanGCPRange *range) const
{
    const QVector<TxBeanGCPRange> &all = equations();
    const auto found = firstBehind(all, position);
    if (found == all.end() || position < found->start)
        return false;
    *range = *found;
    return true;
}

QVector<TxBeanGCPRange> KOMathMgr::GetTopMaths(const TxBeanGCPRange &range) const
{
    QVector<TxBeanGCPRange> out;
    // An empty range asks for the character at its start, so a range of length 0 at 10 finds an
    // equation from 10 to 20.
    const int end = range.start + std::max(1, range.length);
    const QVector<TxBeanGCPRange> &all = equations();
    for (auto at = firstBehind(all, range.start); at != all.end() && at->start < end; ++at)
        out.append(*at);
    return out;
}

MathPlace KOMathMgr::placeOf(const TxBeanGCPRange &equation) const
{
    AbstractTextStream *text = stream();
    // The equation's first span decides, even if it was joined from parts with different places.
    return text ? MathPlace(placeValue(text, text->LocateSpanGCP(equation.start), nullptr)) : NoMath;
}

MathPlace KOMathMgr::shownPlace(const TxBeanGCPRange &equation) const
{
    const MathPlace place = placeOf(equation);
    // An equation with text beside it in its line is shown inline, whatever place it has stored;
    // the stored place is left alone.
    return place >= DisplayCenterGroup && !isAlone(equation) ? InlineMath : place;
}

List KOMathMgr::tree(const TxBeanGCPRange &equation) const
{
    AbstractTextStream *text = stream();
    // Nodes get positions of the document here, while those from Source::tree count from 0. Don't
    // mix the two when calling placeAt.
    if (!text)
        return {};
    // The text up to the equation's end, so that positions count from its start.
    return parse(text->text(0, equation.end()), equation.start, equation.end(), [text](int position) {
        zav::KPropertyBagRef bag;
        text->GetCurChpx(text->LocateSpanGCP(position), bag.put(), nullptr);
        const ZVALUE *value = bag.get() ? bag.get()->ownValue(Chp::MathStructure) : nullptr;
        return value ? KSharedBlock::toQString(*value) : QString();
    });
}

bool KOMathMgr::isAlone(const TxBeanGCPRange &equation) const
{
    AbstractTextStream *text = stream();
    const auto ends = [](WCHAR c) { return c == TxParagraphMark || c == TxLineBreak; };
    return (equation.start == 0 || ends(text->GetTextChar(equation.start - 1)))
        && (equation.end() >= text->GetLength() || ends(text->GetTextChar(equation.end())));
}

// -------------------------------------------------------------------------------------------------------------- layout

/// Letters lean unless somebody says otherwise; a run's own word on it counts as much as the equation's.
static bool leans(KTextFontBase *font)
{
    // Three cases: words in normal text follow Italic alone; an explicit style leans from 2 on;
    // with neither, the letter leans unless the run itself switches Italic off. An Italic that is
    // off by inheritance doesn't make it upright.
    int isInherited = 0, isDefault = 0, isUnset = 0;
    const int style = int(font->GetProp2(Chp::MathStyle, &isInherited, &isDefault));
    isInherited = 0;
    const int slanted = int(font->GetProp2(Chp::Italic, &isInherited, &isUnset));
    if (font->GetPropA(Chp::MathNormal, nullptr))
        return slanted;
    return isDefault ? (isUnset || isInherited || slanted) : style >= 2;
}

static Look lookOf(KTextFontBase *font, double scale, const drawing::SchemeColorInterpreter &colors, IKFontTable *table)
{
    const auto number = [font](uint32_t id) { return int(font->GetPropA(id, nullptr)); };
    Look look;
    int size = 0;
    font->GetSize(&size);
    // Scaled sizes are rounded to whole points of 20 twips and never fall below one: 360 at 0.7 is
    // 252 and becomes 260. At scale 1 the size stays exactly as it is.
    look.size = scale == 1 ? size : std::max(20.0, std::floor(size * scale / 20 + 0.5) * 20);
    look.isText = number(Chp::MathNormal);
    look.script = number(Chp::MathScript);
    int isInherited = 0, isDefault = 0;
    const int style = int(font->GetProp2(Chp::MathStyle, &isInherited, &isDefault));
    // Styles 1 and 3 are bold, but only when set explicitly; a default value says nothing about
    // weight.
    look.bold = number(Chp::Bold) || (!isDefault && (style == 1 || style == 3));
    look.italic = leans(font);
    look.underline = number(Chp::Underline);
    look.strike = number(Chp::Strike);
    const auto *holder = reinterpret_cast<drawing::DlFill *>(font->GetPropA(Chp::TextColor, nullptr));
    drawing::Fill fill = holder && holder->hasInner() ? holder->inner() : drawing::Fill();
    // Without a fill of its own the text takes the theme's text colour, and black if that can't be
    // resolved.
    if (fill.isNull())
        fill = drawing::Fill(drawing::Color(drawing::Color::Text1));
    look.color = drawing::FillFetcher(colors, fill).fillColor();
    if (!look.color.isValid())
        look.color = Qt::black;
    if (auto *fonts = look.isText ? dynamic_cast<KFontTable *>(table) : nullptr)
        look.family = fonts->renderFamily(number(Chp::FontLatin), 0);
    return look;
}

// Structure, breaks and fields come from the frame's own stream, but fonts from the shown one,
// asked with the same span number. The two must therefore be divided into the same spans. The
// stream must exist, which layout() checks beforehand.
Source KOMathMgr::source(const TxBeanGCPRange &equation, double width, double scale, ITextStream *shown) const
{
    AbstractTextStream *text = stream();
    Source out;
    out.text = text->text(equation.start, equation.length);
    out.width = width;
    out.place = shownPlace(equation);
    int rule = IKOMathSettings::BeforeOperator;
    if (IKOMathSettings *settings = m_frame->getOMathSettings())
        settings->GetBreakBin(&rule);
    out.endsWithOperator = rule != IKOMathSettings::BeforeOperator;
    drawing::SchemeColorInterpreter colors;
    if (drawing::IThemeAgent *theme = m_frame->getTheme())
        colors = theme->colorInterpreter();
    IKFontTable *table = text->GetFontTable();
    QHash<const zav::KPropertyBag *, Look> looks; // runs of one bag look alike within a paragraph
    for (int at = equation.start, span = text->LocateSpanGCP(at); at < equation.end() && span >= 0; ++span) {
        zav::KPropertyBagRef bag;
        TxBeanGCPRange range;
        // A span that ends at or before the current place would give a run without length, so
        // reading stops there.
        if (FAILED(text->GetCurChpx(span, bag.put(), &range)) || range.end() <= at)
            break;
        auto look = looks.constFind(bag.get());
        if (look == looks.constEnd()) {
            zbase::tv_stdptr<KTextFontBase> font;
            if (FAILED(shown->GetCurTextFont(span, font.put(), nullptr)) || !font)
                break;
            look = looks.insert(bag.get(), lookOf(font.get(), scale, colors, table));
        }
        Source::Run run;
        // Spans may reach beyond the equation, so the run is cut to it; the lengths then add up to
        // the text.
        run.length = std::min(range.end(), equation.end()) - at;
        run.look = *look;
        if (const ZVALUE *value = bag.get() ? bag.get()->ownValue(Chp::MathStructure) : nullptr)
            run.structure = KSharedBlock::toQString(*value);
        const ZVALUE *breaks = bag.get() ? bag.get()->ownValue(Chp::MathBreak) : nullptr;
        // The two bits are independent: 2 ends a line before the run, 1 aligns it, and 3 does
        // both.
        run.breaks = breaks && *breaks & 2;
        run.aligns = breaks && *breaks & 1;
        const ZVALUE *field = bag.get() ? bag.get()->ownValue(Chp::FieldType) : nullptr;
        // Only a single run that covers the whole equation is a prompt. As soon as something else
        // stands beside it, the equation counts as written.
        out.isPrompt = field && *field == TxFieldMath && run.length == equation.length;
        out.runs.append(run);
        at += run.length;
    }
    return out;
}

// The cache owns the result. A later call may drop it or give it to the same equation at another
// start, so don't keep the pointer beyond the use at hand.
IMathLayout *KOMathMgr::layout(const TxBeanGCPRange &equation, double width, double scale, ITextStream *shown)
{
    if (!stream() || equation.length <= 0 || equation.end() > stream()->GetLength())
        return nullptr;
    Source wanted = source(equation, width, scale, shown ? shown : stream());
    const uint32_t now = stream()->revision();
    // Once per revision, layouts unused for more than two revisions go: at revision 10 one last
    // asked for at 7 is dropped, one from 8 stays.
    if (m_tidied != now) {
        for (auto at = m_layouts.begin(); at != m_layouts.end();)
            at = now - at->second.revision > 2 ? m_layouts.erase(at) : std::next(at);
        m_tidied = now;
    }
    const Key key { qHash(wanted.text), equation.start };
    auto near = m_layouts.lower_bound(key);
    for (; near != m_layouts.end() && near->first == key; ++near) {
        // The key holds only a hash and the start, so the whole source is compared. The same text
        // in another width or colour has the same key but needs its own layout.
        if (near->second.layout->source() == wanted) {
            near->second.revision = now;
            return near->second.layout.get();
        }
    }
    // Text before it grew or shrank. Equal equations elsewhere in the text keep theirs, so only the neighbours are asked.
    const auto isMoved = [&](const auto &entry) {
        // An entry already used in this revision belongs to an equation that is still there;
        // taking it would rob an equal equation.
        return entry.first.first == key.first && entry.second.revision != now && entry.second.layout->source() == wanted;
    };
    auto before = near, behind = near;
    auto moved = m_layouts.end();
    // Up to eight steps, each looking at one neighbour before the key and, if that one doesn't
    // fit, at one behind. behind has already gone on when it matches, hence the step back.
    for (int i = 0; i < 8 && moved == m_layouts.end(); ++i) {
        if (before != m_layouts.begin() && isMoved(*--before))
            moved = before;
        else if (behind != m_layouts.end() && isMoved(*behind++))
            moved = std::prev(behind);
    }
    Cached entry { nullptr, now };
    if (moved != m_layouts.end()) {
        entry = { std::move(moved->second.layout), now };
        // All positions inside a layout are relative, so a new start is enough to reuse it.
        entry.layout->setStart(equation.start);
        m_layouts.erase(moved);
    } else {
        entry.layout = std::make_unique<Layout>(wanted, equation.start);
    }
    return m_layouts.emplace(key, std::move(entry))->second.layout.get();
}

// ------------------------------------------------------------------------------------------------------------- editing

void KOMathMgr::ensureMathValidOnTextInsert(int, int) { }

void KOMathMgr::ensureMathValidOnTextDelete(TxBeanGCPRange *range, bool)
{
    // The range is widened first, since the caret must follow what is really deleted. If 5
    // characters go at 10, a caret at 30 moves to 25, and one at 12 goes to 10.
    if (!m_locks)
        makeRangeIntegral(range);
    if (m_caret > range->start)
        m_caret = std::max(range->start, m_caret - range->length);
}

void KOMathMgr::enusureMathPropChangeIntegrity(TxBeanGCPRange *range)
{
    // Marks carry the format of bars and signs.
    if (!m_locks)
        makeRangeIntegral(range);
}

void KOMathMgr::makeRangeIntegral(TxBeanGCPRange *range) const
{
    // A range within one equation is widened only as far as that equation's structure demands. A
    // range from 15 to 25 over an equation from 10 to 20 becomes 10 to 25. GetTopMaths refreshes
    // the list before the cached tree is looked at, so a stale tree is already gone.
    int start = range->start, end = range->end();
    for (const TxBeanGCPRange &equation : GetTopMaths(*range)) {
        if (start >= equation.start && end <= equation.end()) {
            // Whoever goes through an equation asks for each of its parts.
            if (!m_tree || m_tree->first != equation.start)
                m_tree.emplace(equation.start, tree(equation));
            *range = integralRange(m_tree->second, *range);
            return;
        }
        // What reaches out of an equation takes all of it.
        start = std::min(start, equation.start);
        end = std::max(end, equation.end());
    }
    *range = { start, end - start };
}

bool KOMathMgr::editedMath(TxBeanGCPRange *range) const
{
    if (m_caret < 0)
        return false;
    for (const TxBeanGCPRange &equation : equations()) {
        if (m_caret >= equation.start && m_caret <= equation.end()) {
            *range = equation;
            return true;
        }
    }
    return false;
}

bool KOMathMgr::IsEditingMath() const
{
    TxBeanGCPRange equation;
    return editedMath(&equation);
}

bool KOMathMgr::isVariable(int position) const
{
    TxBeanGCPRange equation;
    zbase::tv_stdptr<KTextFontBase> font;
    return QChar(stream()->GetTextChar(position)).isLetter() && mathRangeAt(position, &equation)
        && SUCCEEDED(stream()->GetCurTextFont(stream()->LocateSpanGCP(position), font.put(), nullptr))
        && !font->GetPropA(Chp::MathNormal, nullptr) && leans(font.get());
}

void KOMathMgr::EnterEdit(int position)
{
    m_caret = position;
}

void KOMathMgr::LeaveEdit()
{
    m_caret = -1;
}

void KOMathMgr::selectionMoved(const TxBeanGCPRange &selection)
{
    TxBeanGCPRange edited;
    // This must be asked before m_caret changes, as it tells where the caret came from. Moving
    // from inside an equation to its end stays in it; arriving at that end from the text beside it
    // doesn't.
    const bool wasEditing = editedMath(&edited);
    const int position = selection.end();
    if (position != m_textEnd)
        m_textEnd = -1;
    for (const TxBeanGCPRange &equation : equations()) {
        const bool inside = position > equation.start && position < equation.end();
        const bool touches = position >= equation.start && position <= equation.end();
        // At its ends an equation goes on for whoever comes from inside, and where there is nothing beside it.
        if (inside || (touches && ((wasEditing && edited == equation) || isAlone(equation)))) {
            m_caret = position;
            return;
        }
    }
    m_caret = -1;
}

void KOMathMgr::fitInserted(int position, QString &text, zav::KPropertyBagRef &chp)
{
    if (m_locks)
        return;
    AbstractTextStream *own = stream();
    // The target takes the text in: the position lies inside it, or the caret is editing at its
    // edge. A neighbour merely touches, and matters only because an inherited format would bring
    // its math along.
    const TxBeanGCPRange *target = nullptr, *neighbour = nullptr;
    for (const TxBeanGCPRange &equation : equations()) {
        if (position < equation.start || position > equation.end())
            continue;
        const bool inside = position > equation.start && position < equation.end();
        if (inside || m_caret == position)
            target = &equation;
        else
            neighbour = &equation;
    }
    if (!target && !neighbour)
        return;
    const auto bagBefore = [&](int at) {
        zav::KPropertyBagRef bag;
        own->GetCurChpx(own->LocateSpanGCP(at), bag.put(), nullptr);
        return bag;
    };
    // Without a given format, text takes that of the character before it, which may be a mark or
    // part of an equation.
    const bool isImplicit = !chp;
    if (isImplicit)
        chp = bagBefore(std::max(position - 1, 0));
    const auto hasLines = [&text] { return text.contains(QChar(TxParagraphMark)) || text.contains(QChar(TxLineBreak)); };
    if (target && hasLines() && placeAt(tree(*target), position).function) {
        // They can't end inside a fraction.
        text.replace(QChar(TxParagraphMark), QLatin1Char(' ')).replace(QChar(TxLineBreak), QLatin1Char(' '));
    }
    const bool hasMarks = text.contains(QChar(StartMark)) || text.contains(QChar(EndMark));
    // Set after line ends have been replaced; each replacement is one character for one, so the
    // size holds.
    if (target)
        m_caret = position + text.size();
    if (target && !hasLines()) {
        if (!chp.has(Chp::Math)) {
            // Text from elsewhere takes the equation's looks.
            chp = bagBefore(std::max(target->start, position - 1));
        }
        chp.set(Chp::Math, placeOf(*target));
        // Here words in normal text have just ended, so what follows leans again as math. The
        // exchange makes this happen once only.
        if (position == std::exchange(m_textEnd, -1)) {
            chp.remove(Chp::MathNormal);
            chp.set(Chp::Italic, 1);
        }
        // The format may come from a mark. Its structure must not stick to ordinary characters,
        // but text that brings its own marks needs it.
        if (!hasMarks)
            chp.remove(Chp::MathStructure);
        chp.remove(Chp::MathBreak);
        // Without the field's properties, text typed into a prompt no longer counts as part of it.
        chp.remove(Chp::FieldType);
        chp.remove(Chp::FieldId);
        chp.remove(Chp::FieldFormat);
        return;
    }
    // Reached by text beside an equation and by line ends outside of any function. A borrowed
    // format leaves math; a given one loses its math properties only if it was aimed at an
    // equation, and is otherwise kept.
    if (isImplicit && chp.has(Chp::Math)) {
        leaveMath(&chp);
    } else if (target) {
        for (const uint32_t id : kMathProps)
            chp.remove(id);
    }
}

void KOMathMgr::align(const TxBeanGCPRange &range, int alignment)
{
    const MathPlace place = alignment == TxAlignCenter ? DisplayCenter : alignment == TxAlignRight ? DisplayRight : DisplayLeft;
    // GetTopMaths returns a copy, so the loop isn't disturbed when setPlace changes the text and
    // the list is built anew. Equations with text beside them are passed over, and alignments
    // other than centre and right mean left.
    for (const TxBeanGCPRange &equation : GetTopMaths(range)) {
        if (isAlone(equation))
            omath::MathEditor(m_frame).setPlace(equation, place);
    }
}

void registerMaths()
{
    drawing::AbstractTextFrame::setMathMgrMaker([](drawing::AbstractTextFrame *frame, IKOMathMgr **manager) {
        // One object serves both interfaces: the frame gets it as manager through the pointer and
        // as text face through the return value.
        auto *made = new KOMathMgr(frame);
        *manager = made;
        return static_cast<IKOMathTextFace *>(made);
    });
}
