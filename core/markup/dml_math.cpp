/*
 * Carries equations between Office Open XML maths markup and the text of a document. In the text
 * an equation is flat: a function is a start mark, then each argument followed by an end mark, and
 * properties lie in the property bags of these marks. MathReader builds that row, with content()
 * and readFunction() calling each other for nested functions, and readMath hands the pieces on.
 * Arguments carry no names there, so reading has to put them in a fixed order and fill gaps.
 * writeMath parses the row into a tree, which MathWriter writes as markup or writePlain as a line
 * of text. Formats of runs are left to the callbacks given.
 */
#include "core/markup/math_markup.h"

#include "core/base/budget.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fill.h"
#include "core/maths/math_linear.h"
#include "core/maths/math_tree.h"
#include "core/store/block.h"
#include "core/text/tx_data.h"

#include <QHash>
#include <QMutex>
#include <QRegularExpression>

#include <iterator>
#include <list>
#include <numeric>
#include <set>
#include <string>

namespace dml {

using namespace xml::literals;
using namespace omath;
using zav::KPropertyBag;
using zav::KPropertyBagRef;

namespace {

// The place of a word in these tables is the number kept in the bags, and the writer uses it as an
// index again. Changing the order would change the meaning of numbers already stored.
constexpr const char *kScripts[] = { "roman", "script", "fraktur", "double-struck", "sans-serif", "monospace" };
constexpr const char *kStyles[] = { "p", "b", "i", "bi" };
constexpr const char *kJustifications[] = { "centerGroup", "center", "left", "right" };
// Stands in FieldFormat of a placeholder's bag, where the writer recognises it, and is also
// written as the type of the field.
const QString kPlaceholder = QStringLiteral("mathplaceholder");
constexpr size_t kMostFunctions = 20000, kMostPlaces = 50000, kMostCells = 10000; // of one equation; the rest of absurd ones is left out

QString ownText(const KPropertyBag *bag, uint32_t id)
{
    // No bag, no such value and an empty text all give an empty string; callers do not tell them
    // apart.
    const ZVALUE *value = bag ? bag->ownValue(id) : nullptr;
    return value ? KSharedBlock::toQString(*value) : QString();
}

template <size_t N>
int indexOf(const QString &word, const char *const (&words)[N], int missing)
{
    for (size_t i = 0; i < N; ++i) {
        if (word == QLatin1String(words[i]))
            return int(i);
    }
    return missing;
}

// Reads one equation into a list of texts with their bags. A fraction of a and b becomes start
// mark, a, end mark, b, end mark. The pieces are in a std::list so that those of an argument can
// be spliced into the function around it without being copied again at each level of nesting.
class MathReader {
public:
    using Piece = std::pair<QString, KPropertyBagRef>;
    using Pieces = std::list<Piece>;

    MathReader(ReadContext &c, ReadRun *run, int place)
        : c(c)
        , m_readRun(run)
        , m_place(place)
        , m_plain(getDefaultTextPropTable())
    {
        // The place goes into the bag of text without a format too, since writeMath looks for
        // Chp::Math at the first character of an equation.
        m_plain.set(Chp::Math, place);
    }

    /// All that stands in an equation or argument.
    Pieces content(Structure *own)
    {
        Pieces out;
        for (xml::Children child(c.xml); child.next();) {
            const uint64_t name = c.xml.name();
            if (name == "r"_x) {
                readRun(out);
            } else if (name == "fld"_x) {
                readPlaceholder(out);
            } else if (name == "argPr"_x) {
                // The size belongs to the argument around it, so it goes to own. The equation
                // itself has no such structure and passes null, which drops it.
                for (xml::Children size(c.xml); size.next();) {
                    if (own && c.xml.name() == "argSz"_x)
                        own->set("argSz", value());
                }
            } else if (const FunctionInfo *info
                = functionInfo(QString::fromLatin1(c.xml.localName().data(), int(c.xml.localName().size())))) {
                // Counted over the whole equation, nested functions included. Past the limit a
                // function is skipped with all its content, while text beside it is still read.
                if (++m_functions <= kMostFunctions)
                    readFunction(*info, out);
                else
                    leaveGap();
            }
        }
        return out;
    }

private:
    void leaveGap()
    {
        // Notes that something was left out, where there is a cache to note it in.
        if (c.cache)
            c.cache->hasGaps = true;
    }

    // The attribute may stand with or without the maths prefix; the one without is asked first.
    QString value() const { return c.xml.has("val"_x) ? c.xml.string("val"_x) : c.xml.string(xml::Ns::Maths, "val"_x); }

    KPropertyBagRef bag(KPropertyBagRef from) const
    {
        // With no format read, the prepared plain bag serves. Otherwise the place is added to the
        // caller's format, which came by value.
        if (!from)
            return m_plain;
        from.set(Chp::Math, m_place);
        return from;
    }

    void readRun(Pieces &out)
    {
        KPropertyBagRef run;
        // The maths properties are held back here because the bag they belong in is made only when
        // text is met, from the drawing properties that may follow them. Both must come before the
        // text they are to affect.
        std::vector<std::pair<uint32_t, int>> own;
        int breaks = 0;
        for (xml::Children child(c.xml); child.next();) {
            const uint64_t name = c.xml.name();
            // Two elements in a run are called rPr, one of maths and one of drawing; only the
            // namespace tells them apart.
            if (name == "rPr"_x && c.xml.ns() == xml::Ns::Maths) {
                for (xml::Children part(c.xml); part.next();) {
                    const QString word = value();
                    // A switch without a value is on, so a bare m:nor counts as set.
                    const bool isOn = word.isEmpty() || (word != QLatin1String("0") && word != QLatin1String("off")
                        && word != QLatin1String("false"));
                    switch (c.xml.name()) {
                    case "lit"_x: own.push_back({ Chp::MathLiteral, isOn }); break;
                    case "nor"_x: own.push_back({ Chp::MathNormal, isOn }); break;
                    // An unknown script falls back to 0, roman, and an unknown style to 2, italic.
                    case "scr"_x: own.push_back({ Chp::MathScript, indexOf(word, kScripts, 0) }); break;
                    case "sty"_x: own.push_back({ Chp::MathStyle, indexOf(word, kStyles, 2) }); break;
                    case "aln"_x: breaks |= isOn; break;
                    case "brk"_x:
                        // Packs the break into one number: bit 0 for alignment, bit 1 for a break,
                        // and from bit 2 on the operator to align at, held to 0 to 255. A break
                        // with alnAt 3 gives 2 | 12 = 14, and with aln as well 15. runProperties
                        // takes it apart again.
                        breaks |= 2 | qBound(0, c.xml.string(xml::Ns::Maths, "alnAt"_x).toInt(), 255) << 2;
                        break;
                    }
                }
            } else if (name == "rPr"_x) {
                run = m_readRun(c);
            } else if (name == "t"_x || name == "br"_x) {
                KPropertyBagRef format = bag(run);
                for (const auto &[id, number] : own)
                    format.set(id, number);
                if (breaks)
                    format.set(Chp::MathBreak, breaks);
                QString text = name == "br"_x ? QString(QChar(TxLineBreak)) : c.xml.text();
                // Control characters become spaces one for one, so a tab turns into a space; only
                // the line break made from m:br may stay.
                for (QChar &character : text) {
                    if (character < QLatin1Char(' ') && character != QChar(TxLineBreak))
                        character = QLatin1Char(' ');
                }
                if (!text.isEmpty())
                    out.push_back({ text, format });
            }
        }
    }

    void readPlaceholder(Pieces &out)
    {
        KPropertyBagRef run;
        const QString id = c.xml.string("id"_x);
        QString text;
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "rPr"_x)
                run = m_readRun(c);
            else if (c.xml.name() == "t"_x)
                text = c.xml.text().simplified();
        }
        KPropertyBagRef format = bag(run);
        // The id has to survive, as the writer gives it back on the a:fld element. A placeholder
        // whose text is empty after trimming is dropped below.
        format.setText(Chp::FieldId, id);
        format.setText(Chp::FieldFormat, kPlaceholder);
        format.set(Chp::FieldType, TxFieldMath);
        if (!text.isEmpty())
            out.push_back({ text, format });
    }

    /// m:fPr and its kind.
    void readProperties(Structure &structure, KPropertyBagRef &run)
    {
        // Properties are kept under their local names as text. The control format is the
        // exception: it goes out through run, to become the format of the function's marks.
        for (xml::Children child(c.xml); child.next();) {
            const QByteArray name(c.xml.localName().data(), int(c.xml.localName().size()));
            if (name == "ctrlPr") {
                for (xml::Children format(c.xml); format.next();) {
                    if (c.xml.name() == "rPr"_x && c.xml.ns() == xml::Ns::Drawing)
                        run = m_readRun(c);
                }
            } else if (name == "mcs") {
                // The column groups of a matrix are flattened into one string: two centred columns
                // and then a left one become "center*2,left*1". MathWriter::function splits it at
                // the same signs.
                QStringList columns;
                for (xml::Children column(c.xml); column.next();) {
                    QString side = QStringLiteral("center"), count = QStringLiteral("1");
                    for (xml::Children properties(c.xml); properties.next();) {
                        for (xml::Children one(c.xml); one.next();) {
                            if (c.xml.name() == "count"_x)
                                count = value();
                            else if (c.xml.name() == "mcJc"_x)
                                side = value();
                        }
                    }
                    columns.append(side + QLatin1Char('*') + count);
                }
                structure.set("mcs", columns.join(QLatin1Char(',')));
            } else {
                // For names such as chr or begChr an empty value means that no character is shown,
                // so it is kept. For any other property an empty value is a switch without one,
                // and becomes "1".
                const bool isCharacter = name.endsWith("hr");
                const QString word = value();
                structure.set(name.constData(), word.isEmpty() && !isCharacter ? QStringLiteral("1") : word);
            }
        }
    }

    void readFunction(const FunctionInfo &info, Pieces &out)
    {
        struct Argument {
            uint64_t name;
            Pieces pieces;
            Structure structure;
        };
        // Arguments are gathered first and written out last, because their number and order may
        // still change: rows are padded, missing ones added, and named ones sorted.
        std::vector<Argument> arguments;
        Structure structure(QString::fromLatin1(info.element));
        KPropertyBagRef run;
        const QByteArray propertiesName = QByteArray(info.element) + "Pr";
        const auto readArgument = [&] {
            constexpr int Steps = 400; // an eighth counts for the page: also an empty one has a box and an outline once it is seen, which stay
            // A refused argument is not entered at all; the padding or ordering below may put an
            // empty one in its place.
            if (++m_places > kMostPlaces || !Budget::take(Steps))
                return leaveGap();
            // The name is taken now, since content() moves the reader on to the children.
            Argument argument { c.xml.name(), {}, {} };
            argument.pieces = content(&argument.structure);
            arguments.push_back(std::move(argument));
        };
        size_t columns = 0;
        std::vector<size_t> rows;
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.localName() == std::string_view(propertiesName.constData(), size_t(propertiesName.size()))) {
                readProperties(structure, run);
            } else if (c.xml.name() == "mr"_x) {
                // The length of a row is what was really added, so cells refused by readArgument
                // do not count.
                const size_t before = arguments.size();
                for (xml::Children cell(c.xml); cell.next();)
                    readArgument();
                rows.push_back(arguments.size() - before);
                columns = std::max(columns, rows.back());
            } else {
                readArgument();
            }
        }
        if (info.type == FunctionMat) {
            // Rows of unequal length are filled up, unless thousands of empty ones stand beside a long one.
            if (const size_t most = kMostCells / std::max<size_t>(1, columns) + 1; rows.size() > most) {
                // With 3 columns at most 10000 / 3 + 1 = 3334 rows stay, with 100 columns 101. The
                // arguments are cut to the sum of the remaining row lengths, so that rows and
                // cells still match for the padding.
                rows.resize(most);
                arguments.resize(std::accumulate(rows.begin(), rows.end(), size_t(0)));
                leaveGap();
            }
            size_t at = 0;
            // Keeps at behind the last cell of the current row. For rows of 3 and 1 with 3
            // columns, nothing is inserted at 3, then two empty cells at 4, and at ends on 6.
            // Afterwards a cell's index alone gives its row and column.
            for (const size_t length : rows) {
                at += length;
                arguments.insert(arguments.begin() + long(at), columns - length, Argument { "e"_x, {}, {} });
                at += columns - length;
            }
            structure.set("columns", QString::number(std::max<size_t>(1, columns)));
        }
        if (info.isList) {
            // A list has at least one argument, even if the file has none, and its count is stored
            // because the marks alone do not tell how many belong to it.
            if (arguments.empty())
                arguments.push_back({ "e"_x, {}, {} });
            structure.set("count", QString::number(arguments.size()));
        } else {
            // Puts arguments into the order of the function's table. A denominator that stands
            // first in the file goes behind the numerator, a missing one becomes empty, and names
            // the table does not know are dropped. Of several with the same name the first is
            // taken.
            std::vector<Argument> ordered;
            for (const char *name : info.arguments) {
                if (!name)
                    continue;
                const uint64_t code = xml::nameCode(name);
                const auto found = std::find_if(
                    arguments.begin(), arguments.end(), [code](const Argument &a) { return a.name == code; });
                ordered.push_back(found == arguments.end() ? Argument { code, {}, {} } : std::move(*found));
            }
            arguments = std::move(ordered);
        }
        const KPropertyBagRef mark = bag(run);
        const QString stored = structure.stored();
        // Marks without formats of their own share one bag for each kind.
        KPropertyBagRef own, &begin = run ? own : m_marks[stored];
        // With a format of its own, begin is the empty local bag and is filled here. Otherwise it
        // refers into m_marks and is filled once for each stored structure. Nested functions have
        // been read by now, so nothing is inserted into the hash while the reference is in use.
        if (!begin) {
            begin = mark;
            begin.setText(Chp::MathStructure, stored);
        }
        out.push_back({ QString(QChar(StartMark)), begin });
        for (Argument &argument : arguments) {
            out.splice(out.end(), argument.pieces);
            // The end marks start from mark, which must stay without the function's structure.
            // Only an argument with properties of its own, such as argSz, adds them to its end
            // mark.
            KPropertyBagRef end = mark;
            if (!argument.structure.values().isEmpty())
                end.setText(Chp::MathStructure, argument.structure.stored());
            out.push_back({ QString(QChar(EndMark)), end });
        }
    }

    ReadContext &c;
    ReadRun *m_readRun;
    int m_place;
    KPropertyBagRef m_plain;
    QHash<QString, KPropertyBagRef> m_marks;
    size_t m_functions = 0, m_places = 0;
};

// ------------------------------------------------------------------------------------------------------------- writing

/// The writer wants names that stay.
const char *markup(const QByteArray &name)
{
    // A std::set does not move its entries when others are added, and none is removed, so the
    // pointer stays good. The set is shared by all callers, hence the lock. It grows only by names
    // from the function tables.
    static QMutex mutex;
    static std::set<std::string> names;
    const QMutexLocker lock(&mutex);
    return names.insert("m:" + name.toStdString()).first->c_str();
}

/// Others know no colours in equations: what nobody sees would stand beside people's numbers.
bool isClear(const KPropertyBag *bag)
{
    // Text without a colour of its own is not clear, nor is a solid fill whose colour is empty.
    const ZVALUE *fill = bag ? bag->ownValue(Chp::TextColor) : nullptr;
    const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(fill ? *fill : 0);
    return fill && (ink.type() == drawing::FillNone || (ink.type() == drawing::FillSolid && !ink.color().isEmpty() && ink.color().opacity() <= 0));
}

// Walks the parsed tree and writes the maths markup. list() sends text to runs() and functions to
// function(), which calls list() again for each argument.
class MathWriter {
public:
    MathWriter(WriteContext &c, const TxData &data, WriteRun *run)
        : c(c)
        , m_data(data)
        , m_writeRun(run)
    {
    }

    const KPropertyBag *bagAt(int position) const { return m_data.spans[m_data.spanAt(position)].chp.get(); }

    void list(const List &list)
    {
        for (const Node &node : list.nodes) {
            if (node.type >= FunctionRun)
                runs(node);
            else
                function(node);
        }
    }

private:
    void runs(const Node &node)
    {
        // Cuts the node where spans end, so that each piece has one bag. For a node from 10 to 20
        // and a span that starts at 5 with length 8, the first piece is 10 to 13.
        for (int at = node.start; at < node.end;) {
            int start = 0;
            const int span = m_data.spanAt(at, &start);
            const KPropertyBag *bag = m_data.spans[span].chp.get();
            const int end = std::min(node.end, start + m_data.spans[span].length);
            const QString text = m_data.text.mid(at, end - at);
            // Moved on before anything is skipped; the branches that continue would otherwise
            // repeat the same piece for ever.
            at = end;
            if (isClear(bag))
                continue;
            if (ownText(bag, Chp::FieldFormat) == kPlaceholder) {
                c.xml.start("a:fld").attribute("id", ownText(bag, Chp::FieldId)).attribute("type", kPlaceholder);
                m_writeRun(c, "a:rPr", bag);
                c.xml.start("a:t").text(text);
                c.xml.end();
                c.xml.end();
                continue;
            }
            c.xml.start("m:r");
            runProperties(bag, text.contains(QLatin1Char('%'))); // some take what follows for a remark
            m_writeRun(c, "a:rPr", bag);
            c.xml.start("m:t").text(text);
            c.xml.end();
            c.xml.end();
        }
    }

    void runProperties(const KPropertyBag *bag, bool isLiteral)
    {
        // The answer -1 means not set, which has to differ from 0, as 0 is the first script and
        // the first style. The bag must not be null here.
        const auto number = [bag](uint32_t id) {
            const ZVALUE *value = bag->ownValue(id);
            return value ? int(*value) : -1;
        };
        // Begun before it is known whether anything belongs inside; if nothing was written,
        // cancel() takes the element back.
        c.xml.start("m:rPr");
        bool isEmpty = true;
        const auto write = [&](const char *name, const char *value) {
            c.xml.empty(name).attribute("m:val", value);
            isEmpty = false;
        };
        if (isLiteral || number(Chp::MathLiteral) > 0)
            write("m:lit", "1");
        // Normal text excludes script and style, so these are left out even if the bag still holds
        // them.
        if (number(Chp::MathNormal) > 0) {
            write("m:nor", "1");
        } else {
            if (const int script = number(Chp::MathScript); script >= 0 && script < int(std::size(kScripts)))
                write("m:scr", kScripts[script]);
            if (const int style = number(Chp::MathStyle); style >= 0 && style < int(std::size(kStyles)))
                write("m:sty", kStyles[style]);
        }
        if (const int breaks = number(Chp::MathBreak); breaks > 0) {
            // Undoes the packing of readRun: 15 gives a break, 15 >> 2 = 3 as alnAt, and the
            // alignment. An alnAt of 0 is left out. The break is written without the helper
            // because it may need that attribute, so isEmpty is cleared by hand.
            if (breaks & 2) {
                c.xml.empty("m:brk");
                if (const int place = breaks >> 2 & 0xFF)
                    c.xml.attribute("m:alnAt", place);
                isEmpty = false;
            }
            if (breaks & 1)
                write("m:aln", "1");
        }
        if (isEmpty)
            c.xml.cancel();
        else
            c.xml.end();
    }

    void function(const Node &node)
    {
        const FunctionInfo &info = *functionInfo(node.type);
        c.xml.start(markup(info.element));
        c.xml.start(markup(QByteArray(info.element) + "Pr"));
        // The table of the function decides which properties are written and in what order, not
        // the order in which they were stored. Anything kept under a name outside the table stays
        // out of the file.
        for (const QByteArray &name : QByteArray(info.properties).split(' ')) {
            if (name.isEmpty() || !node.structure.has(name.constData()))
                continue;
            const QString value = node.structure.value(name.constData());
            if (name != "mcs") {
                c.xml.empty(markup(name)).attribute("m:val", value);
                continue;
            }
            c.xml.start("m:mcs");
            for (const QString &column : value.split(QLatin1Char(','), Qt::SkipEmptyParts)) {
                c.xml.start("m:mc").start("m:mcPr");
                c.xml.empty("m:count").attribute("m:val", column.section(QLatin1Char('*'), 1, 1));
                c.xml.empty("m:mcJc").attribute("m:val", column.section(QLatin1Char('*'), 0, 0));
                c.xml.end();
                c.xml.end();
            }
            c.xml.end();
        }
        // The format at the start of the node goes out as the control format, the way back for
        // what readProperties took from ctrlPr.
        c.xml.start("m:ctrlPr");
        m_writeRun(c, "a:rPr", bagAt(node.start));
        c.xml.end();
        c.xml.end();
        const int columns = node.type == FunctionMat ? node.columns() : 0;
        for (size_t i = 0; i < node.arguments.size(); ++i) {
            // Only a matrix has columns here, so other functions get no rows. With 3 columns and 6
            // cells, rows open before cells 0 and 3 and close after 2 and 5. The test for the last
            // argument below closes a row that is not full.
            if (columns && i % size_t(columns) == 0)
                c.xml.start("m:mr");
            const List &argument = node.arguments[i];
            // In a list all arguments bear the first name of the table; otherwise the place of an
            // argument gives its name.
            c.xml.start(markup(info.isList ? info.arguments[0] : info.arguments[i]));
            if (argument.structure.has("argSz")) {
                c.xml.start("m:argPr").empty("m:argSz").attribute("m:val", argument.structure.value("argSz"));
                c.xml.end();
            }
            list(argument);
            c.xml.end();
            if (columns && (i % size_t(columns) == size_t(columns) - 1 || i + 1 == node.arguments.size()))
                c.xml.end();
        }
        c.xml.end();
    }

    WriteContext &c;
    const TxData &m_data;
    WriteRun *m_writeRun;
};

/// An equation for programs that know text only, in a line; powers and indices are raised and lowered.
void writePlain(WriteContext &c, const TxData &data, const List &tree, WriteRun *writeRun)
{
    // Holds for each character of the line the place in the document's text it came from, which is
    // how its span and format are found.
    QVector<int> sources;
    const QString line = linearText(data.text, tree, &sources);
    const auto spanAt = [&](int at) { return data.spanAt(sources[at]); };
    const auto write = [&](int from, int end, int position) {
        // Writes one run for each stretch of the line that shares a span. An empty range writes
        // nothing, which the calls below rely on.
        for (int next; from < end; from = next) {
            next = from + 1;
            while (next < end && spanAt(next) == spanAt(from))
                ++next;
            KPropertyBagRef look(data.spans[spanAt(from)].chp);
            if (position)
                look.set(Chp::Position, position);
            c.xml.start("a:r");
            writeRun(c, "a:rPr", look.get());
            c.xml.start("a:t").text(line.mid(from, next - from));
            c.xml.end();
            c.xml.end();
        }
    };
    // Finds _ or ^ with either a bracket that has no brackets inside, as group 2, or letters and
    // digits, as group 3. In x_(i+1) that is i+1, in x^2 it is 2. Something like ^(a(b)) does not
    // match and is written as it stands. The option lets letters beyond ASCII count too.
    static const QRegularExpression script(
        QStringLiteral("([_^])(?:\\(([^()]*)\\)|([^\\W_]+))"), QRegularExpression::UseUnicodePropertiesOption);
    int from = 0;
    for (auto all = script.globalMatch(line); all.hasNext();) {
        const QRegularExpressionMatch found = all.next();
        // Group 2 has no length if the bracket was empty or absent. For x^() group 3 did not match
        // either, both its ends are -1, and nothing is raised.
        const int raised = found.capturedLength(2) ? 2 : 3;
        write(from, found.capturedStart(), 0);
        write(found.capturedStart(raised), found.capturedEnd(raised), found.captured(1) == u"^" ? 30 : -25);
        // Goes on behind the whole match, so the sign and the brackets do not appear in the text.
        from = found.capturedEnd();
    }
    write(from, line.size(), 0);
}

}

void readMath(ReadContext &c, ReadRun *readRun, const std::function<void(const QString &, const KPropertyBagRef &)> &append)
{
    // Each equation gets a reader of its own, so the limits and the shared marks start afresh.
    const auto equation = [&](int place) {
        for (const auto &[text, bag] : MathReader(c, readRun, place).content(nullptr))
            append(text, bag);
    };
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "oMath"_x) {
            equation(InlineMath);
            continue;
        }
        if (c.xml.name() != "oMathPara"_x)
            continue;
        // Used by the equations that follow in this paragraph, so oMathParaPr counts only for
        // those after it. Without it, or with an unknown word, the place is that of centerGroup.
        int place = DisplayCenterGroup;
        for (xml::Children part(c.xml); part.next();) {
            if (c.xml.name() == "oMath"_x) {
                equation(place);
            } else if (c.xml.name() == "oMathParaPr"_x) {
                for (xml::Children side(c.xml); side.next();) {
                    const QString word = c.xml.has("val"_x) ? c.xml.string("val"_x) : c.xml.string(xml::Ns::Maths, "val"_x);
                    if (c.xml.name() == "jc"_x)
                        place = DisplayCenterGroup + indexOf(word, kJustifications, 0);
                }
            }
        }
    }
}

void writeMath(WriteContext &c, const TxData &data, int start, int end, WriteRun *writeRun)
{
    MathWriter writer(c, data, writeRun);
    // The parser sees only text and marks; through this callback it asks for the structure stored
    // at a mark's position.
    const List tree = parse(data.text, start, end,
        [&](int position) { return ownText(writer.bagAt(position), Chp::MathStructure); });
    if (c.isPlain) {
        // One that is still to be typed says so only where it can be.
        if (ownText(writer.bagAt(start), Chp::FieldFormat) != kPlaceholder)
            writePlain(c, data, tree, writeRun);
        return;
    }
    // The character at start must carry Chp::Math, as the value is used without a test. MathReader
    // sets it on all the pieces it makes.
    int place = int(*writer.bagAt(start)->ownValue(Chp::Math));
    const auto ends = [&](int position) {
        return position < 0 || position >= data.text.size() || data.text[position] == QChar(TxParagraphMark)
            || data.text[position] == QChar(TxLineBreak);
    };
    // An equation stays on display only if it has its line to itself, with an end of the text, a
    // paragraph mark or a line break on both sides. With a word before it, it is written inline,
    // whatever was stored.
    if (!ends(start - 1) || !ends(end))
        place = InlineMath;
    c.xml.start("a14:m").attribute("xmlns:a14", "http://schemas.microsoft.com/office/drawing/2010/main");
    constexpr const char *space = "http://schemas.openxmlformats.org/officeDocument/2006/math";
    const bool isDisplay = place >= DisplayCenterGroup;
    if (isDisplay) {
        c.xml.start("m:oMathPara").attribute("xmlns:m", space);
        // The number gives back the index that readMath added to DisplayCenterGroup, held within
        // the four names.
        c.xml.start("m:oMathParaPr").empty("m:jc").attribute("m:val", kJustifications[qBound(0, place - 2, 3)]);
        c.xml.end();
    }
    c.xml.start("m:oMath");
    // The maths namespace is declared once, on the outermost maths element: oMathPara for display,
    // oMath otherwise. All names with the prefix m: inside depend on it.
    if (!isDisplay)
        c.xml.attribute("xmlns:m", space);
    writer.list(tree);
    c.xml.end();
    if (isDisplay)
        c.xml.end();
    c.xml.end();
}

}
