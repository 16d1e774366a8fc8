/*
 * Turns what is done to the active presentation between start() and stop() into the lines of a
 * script function. Steps arrive through Ears, calls of scripts and other programs through called()
 * and ScriptCall, commands through commandBegins() and commandEnded(). Steps, and commands that
 * asked people something, are told by comparing m_page, the last look at the page, with a new one,
 * so m_page must be brought up to date after a change or the next source tells it again. m_marks
 * holds the number of lines before a step, which lets undo take its lines out.
 */
#include "modules/vynapi/macro_recorder.h"

#include "core/app/application/application.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_table.h"
#include "modules/vynapi/macro_writer.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/recorded_value.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"

#include <QApplication>
#include <QDialog>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <algorithm>

using zbase::tv_stdptr;

namespace script {

/// Notices dialogs and panes that open while it lives.
class MacroRecorder::DialogWatch : public QObject {
public:
    DialogWatch()
    {
        // On the application object a filter sees events before the objects of the main thread get
        // them. It lets them pass, and Qt removes it when this object is destroyed.
        qApp->installEventFilter(this);
        const KxMainWindow *window = KApplication::currentMainWindow();
        if (const KxTaskPaneContainer *panes = window ? window->taskpaneContainer() : nullptr)
            connect(panes, &KxTaskPaneContainer::wanted, this, [this] { hasSeenPane = true; });
    }
    bool hasSeen = false, hasSeenPane = false;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        hasSeen |= event->type() == QEvent::Show && qobject_cast<QDialog *>(object);
        return false;
    }
};

struct MacroRecorder::Ears : ITransactionEvent {
    Z_MAP_BEGIN(Ears)
    Z_ITEM(ITransactionEvent)
    Z_MAP_END
public:
    HRESULT OnStartTransEvent(ITransactionEventHost *) override
    {
        if (recorder)
            recorder->stepBegins();
        return S_OK;
    }
    HRESULT OnCommitTransEvent(ITransactionEventHost *, const WCHAR *name, ZavCommitTransMode mode) override
    {
        // stepsUndone() counts back by marks, so a step that committed nothing must not leave one.
        if (recorder && mode != CommitNothing)
            recorder->stepMade(toQString(name), mode);
        return S_OK;
    }
    HRESULT OnRollbackEvent(ITransactionEventHost *) override { return S_OK; }
    HRESULT OnUndoRedoEvent(ITransactionEventHost *, int steps) override
    {
        if (recorder)
            recorder->stepsUndone(steps);
        return S_OK;
    }
    HRESULT OnTransactionIdle() override { return S_OK; }
    // Null once stop() has let go, so an event that still arrives does nothing.
    MacroRecorder *recorder = nullptr;
};

MacroRecorder &MacroRecorder::instance()
{
    static MacroRecorder recorder;
    return recorder;
}

MacroRecorder::~MacroRecorder() = default;

HRESULT MacroRecorder::QueryInterface(const GUID &, void **out)
{
    if (out)
        *out = nullptr;
    return E_NOINTERFACE;
}

HRESULT MacroRecorder::start()
{
    // m_presentation doubles as the sign that a recording is on; a second start leaves it as it
    // is.
    if (m_presentation)
        return S_FALSE;
    m_presentation = KVApplication::getInstance()->activePresentation();
    if (!m_presentation)
        return E_FAIL;
    m_lines.clear();
    m_selection.clear();
    m_marks.clear();
    m_undone.clear();
    m_isEnabled = true;
    m_inCommand = m_wroteStep = false;
    forgetVariables();
    m_page = PageRecord::now(nullptr);
    m_ears.attach(zbase::KComObject<Ears>::create());
    m_ears->recorder = this;
    m_presentation->transactionListeners().Advise(m_ears.get(), 0);
    listenToCommands(this, true);
    // Kept so that stop() can put the former finder back.
    m_former = setMacroRecorderFinder([](IKApplication *) -> IKMacroRecorder * { return &instance(); });
    return S_OK;
}

constexpr const char *Variable = "const ";

/// "const oval5 = …" is of use only to lines that name it.
static void dropUnusedVariables(QStringList *lines)
{
    // From the last line up: once an unused variable is gone, the earlier ones that only it named
    // count as unused too.
    for (int i = lines->size(); i-- > 0;) {
        QString &line = (*lines)[i];
        if (!line.startsWith(QLatin1String(Variable)))
            continue;
        const QString name = line.section(QLatin1Char(' '), 1, 1);
        // The name has to stand alone and not directly in quotes: for oval5, neither oval55 nor
        // "oval5" is a use.
        const QRegularExpression use(QStringLiteral("(^|[^\\w\"])%1([^\\w\"]|$)").arg(name), QRegularExpression::UseUnicodePropertiesOption);
        if (std::any_of(lines->begin() + i + 1, lines->end(), [&](const QString &later) { return later.contains(use); }))
            continue;
        // What is right of the equals sign may create something, so it stays as a statement unless
        // it is a mere look-up.
        line.remove(0, line.indexOf(QLatin1String(" = ")) + 3);
        if (line.endsWith(QLatin1Char(')')) && line.contains(QLatin1String(".Shapes.Count")))
            lines->removeAt(i); // it only looks for what another line made
    }
}

void MacroRecorder::writeVariables()
{
    const int count = m_page.shapeCount;
    for (const PageRecord::Shape &shape : qAsConst(m_page.shapes)) {
        const QString begin = QLatin1String(Variable) + shape.path + QLatin1String(" = ");
        const auto isThis = [&](const QString &line) { return line.startsWith(begin); };
        // A path with a dot is an expression that can be written anywhere, not a name to declare.
        // The others are declared once.
        if (shape.path.contains(QLatin1Char('.')) || std::any_of(m_lines.begin(), m_lines.end(), isThis))
            continue;
        // New ones come to the front, however many there are elsewhere.
        const QString page = QStringLiteral("deck.Slides(%1).Shapes").arg(m_page.slides.indexOf(m_page.shown) + 1);
        // Counted from the end of the list: shape 5 of 7 is found at Count - 2, and the last one
        // at plain Count.
        const QString behind = shape.number < count ? QStringLiteral(" - %1").arg(count - shape.number) : QString();
        m_lines.append(QStringLiteral("%1%2(%2.Count%3)").arg(begin, page, behind));
    }
}

QString MacroRecorder::stop(const QString &name)
{
    if (!m_presentation)
        return {};
    setMacroRecorderFinder(m_former);
    listenToCommands(this, false);
    m_ears->recorder = nullptr;
    m_presentation->transactionListeners().Unadvise(m_ears.get());
    m_ears.reset();
    m_presentation.reset();
    // Waits until here, as any later line could still have named a variable.
    dropUnusedVariables(&m_lines);
    QString text = QStringLiteral("function %1()\n{\n    const deck = Application.ActivePresentation;\n").arg(name);
    for (const QString &line : qAsConst(m_lines))
        text += QLatin1String("    ") + line + QLatin1String(";\n");
    return text + QLatin1String("}\n");
}

void MacroRecorder::look()
{
    const QScopedValueRollback<bool> looking(m_isLooking, true);
    m_page = PageRecord::now(&m_page);
}

void MacroRecorder::write(const QString &line)
{
    m_lines.append(line);
    // A new line ends what could be redone, as a new step does in the presentation.
    m_undone.clear();
}

// ---- Steps ----

void MacroRecorder::stepBegins()
{
    // People have gone to another slide since.
    if (!m_inCommand && PageRecord::shownNow() != m_page.shown)
        look();
    m_marked = PageRecord::markedText();
}

void MacroRecorder::stepMade(const QString &name, ZavCommitTransMode mode)
{
    // Typing goes on in the step before: its line says all of it.
    const bool goesOn = mode == CommitMerge && m_wroteStep && !m_inCommand && m_isEnabled;
    if (goesOn) {
        // Back to where the step's lines began; the comparison below starts from m_beforeStep, so
        // the new lines cover the whole. After "ab" and a merged "c" they say "abc". m_wroteStep
        // is set only once a mark exists and stepsUndone() clears it, so m_marks isn't empty here.
        while (m_lines.size() > m_marks.back())
            m_lines.removeLast();
    } else if (mode != CommitMerge || m_marks.empty()) { // a step may have begun before the recording
        m_marks.push_back(m_lines.size());
        m_beforeStep = m_page;
    }
    m_wroteStep = !m_inCommand && m_isEnabled;
    // Steps inside a command write nothing here: commandEnded() decides what to tell, and needs to
    // know that there was one.
    m_hasCommandChanged |= m_inCommand;
    if (!m_wroteStep)
        return;
    look();
    if (!goesOn)
        m_beforeStep.forgetReplaced(m_marked, m_page);
    const QStringList lines = differences(m_beforeStep, m_page);
    for (const QString &line : lines)
        write(line);
    if (lines.isEmpty()) // who plays the macro would miss it, and not know why
        write(QStringLiteral("// %1 can't be recorded").arg(literal(name)));
    writeVariables();
}

void MacroRecorder::stepsUndone(int steps)
{
    for (; steps > 0 && !m_marks.empty(); --steps) {
        m_undone.push_back(m_lines.mid(m_marks.back()));
        m_lines = m_lines.mid(0, m_marks.back());
        m_marks.pop_back();
    }
    for (; steps < 0 && !m_undone.empty(); ++steps) {
        m_marks.push_back(m_lines.size());
        m_lines += m_undone.back();
        m_undone.pop_back();
    }
    // A merging step after this must write its own lines instead of cutting away older ones, the
    // selection has to be written again, and the page as undone becomes the one to compare with.
    m_wroteStep = false;
    m_selection.clear();
    look();
}

// ---- Calls of scripts and other programs ----

HRESULT MacroRecorder::EnableRecording(BOOL enable)
{
    // While off, stepMade() still keeps marks, so undo stays in step, but writes no lines.
    m_isEnabled = enable != 0;
    return S_OK;
}

static KVariant argumentOf(const zavMacroNotify::Argument &argument)
{
    const std::type_info &type = *argument.type;
    if (type == typeid(float))
        return KVariant(double(*static_cast<const float *>(argument.value)));
    if (type == typeid(double))
        return KVariant(*static_cast<const double *>(argument.value));
    // Texts are pointers too, so they have to be picked out before the test for pointers below.
    // That one relies on GCC and Clang beginning the names of pointer types with P.
    if (type == typeid(BSTR) || type == typeid(const WCHAR *))
        return KVariant(toQString(*static_cast<const WCHAR *const *>(argument.value)));
    if (type == typeid(VARIANT))
        return KVariant(*static_cast<const VARIANT *>(argument.value));
    // Objects begin with their first interface, which is one of theirs.
    if (type.name()[0] == 'P')
        return KVariant(*static_cast<IUnknown *const *>(argument.value));
    // Two bytes long; the last line would read four.
    if (type == typeid(VARIANT_BOOL))
        return KVariant(*static_cast<const VARIANT_BOOL *>(argument.value) != 0);
    return KVariant(*static_cast<const int32_t *>(argument.value));
}

// Only the outermost call on an object with a path takes m_call; calls made during it find it
// taken and stay silent. The line is made now because afterwards the object may be gone or
// elsewhere.
MacroRecorder::ScriptCall::ScriptCall(IUnknown *object, const QString &member, bool isSetting, const std::vector<KVariant> &arguments)
{
    MacroRecorder &recorder = instance();
    const QString path = recorder.IsRecording() && !recorder.m_call ? pathOf(object) : QString();
    if (path.isEmpty())
        return;
    QStringList values;
    for (const KVariant &argument : arguments)
        values.append(literal(argument));
    // One arg() call fills all places at once, so "%1" inside a recorded text isn't taken for a
    // place.
    m_line = QString(isSetting ? QStringLiteral("%1.%2 = %3") : QStringLiteral("%1.%2(%3)")).arg(path, member, values.join(QLatin1String(", ")));
    recorder.m_call = this;
}

MacroRecorder::ScriptCall::~ScriptCall()
{
    if (instance().m_call == this)
        instance().m_call = nullptr;
}

// Written only if called() heard something meanwhile, so a script's mere questions leave no line.
void MacroRecorder::ScriptCall::succeeded()
{
    if (!m_isHeard)
        return;
    instance().write(m_line);
    instance().look();
    instance().writeVariables();
}

// Inside a command or an open step nothing is written, as commandEnded() or stepMade() tells the
// change. For a script's own call the words of the script are kept instead, by marking m_call.
void MacroRecorder::called(const zavMacroNotify &call)
{
    if (m_inCommand || !m_presentation || m_presentation->undo().GetTransDepth())
        return;
    if (m_call) {
        m_call->m_isHeard = true;
        return;
    }
    const QString method = QString::fromLatin1(call.methodName), path = pathOf(call.sender);
    QString line;
    if (path.isEmpty()) {
        const Interface *face = Interface::of(call.sender);
        line = QStringLiteral("// %1.%2 can't be recorded").arg(face ? face->displayName() : QString(), method);
    } else if (method.startsWith(QLatin1String("put_"))) {
        // Some setters don't tell their value, so it is read back.
        const QString property = method.mid(4);
        // "put_Left" gives the property Left. If reading it yields nothing, the first argument of
        // the call stands in for the value.
        KVariant value = read(call.sender, property.toLatin1().constData());
        if (value.vt == VT_EMPTY && call.argumentCount())
            value = argumentOf(call.argument(0));
        line = QStringLiteral("%1.%2 = %3").arg(path, property, literal(value));
    } else {
        QStringList arguments;
        for (int i = 0; i < call.argumentCount(); ++i)
            arguments.append(literal(argumentOf(call.argument(i))));
        line = QStringLiteral("%1.%2(%3)").arg(path, method, arguments.join(QLatin1String(", ")));
    }
    write(line);
    look();
    writeVariables();
}

// ---- Commands ----

static KVariant itemOf(const KVariant &list, int index)
{
    return access(list.punkVal, QStringLiteral("Item"), Access::Call, { KVariant(int32_t(index)) }).value;
}

/// The selected shapes, as a macro finds them on that slide again. Empty when there are none.
static QString selectedShapes(const KVariant &window, const KVariant &selection, const QString &slide)
{
    const KVariant range = read(selection.punkVal, "ShapeRange");
    const int count = range.vt == VT_UNKNOWN ? read(range.punkVal, "Count").lVal : 0;
    const KVariant view = read(window.punkVal, "View"), shown = view.vt == VT_UNKNOWN ? read(view.punkVal, "Slide") : KVariant();
    const KVariant shapes = shown.vt == VT_UNKNOWN ? read(shown.punkVal, "Shapes") : KVariant();
    // Views without a slide and selections without shapes end here, before the list is built from
    // shapes.punkVal.
    if (!count || shapes.vt != VT_UNKNOWN)
        return {};
    const ShapeList all(shapes.punkVal);
    QStringList items;
    for (int i = 1; i <= count; ++i) {
        const KVariant shape = itemOf(range, i);
        const int number = shape.vt == VT_UNKNOWN ? read(shape.punkVal, "ZOrderPosition").lVal : 0;
        items.append(count > 1 ? all.index(slide, number) : all.path(slide, number));
    }
    return count > 1 ? QStringLiteral("%1.Shapes.Range([%2])").arg(slide, items.join(QLatin1String(", "))) : items.first();
}

/// Selects what is selected now.
static QString selectingLine(const PageRecord &page)
{
    enum Kind { Slides = 1, Shapes = 2, Text = 3 };
    const KVariant window = read(static_cast<IKCoreObject *>(KVApplication::getInstance()), "ActiveWindow");
    const KVariant selection = window.vt == VT_UNKNOWN ? read(window.punkVal, "Selection") : KVariant();
    if (selection.vt != VT_UNKNOWN || !page.shown)
        return {};
    const QString slide = QStringLiteral("deck.Slides(%1)").arg(page.slides.indexOf(page.shown) + 1);
    const int kind = read(selection.punkVal, "Type").lVal;
    if (kind == Slides) {
        const KVariant range = read(selection.punkVal, "SlideRange");
        const int count = range.vt == VT_UNKNOWN ? read(range.punkVal, "Count").lVal : 0;
        QStringList numbers;
        for (int i = 1; i <= count; ++i)
            numbers.append(QString::number(read(itemOf(range, i).punkVal, "SlideIndex").lVal));
        const QString selects = count > 1 ? QStringLiteral("deck.Slides.Range([%1]).Select()").arg(numbers.join(QLatin1String(", "))) : slide + QStringLiteral(".Select()");
        // Copying means the slides only in the list of them.
        constexpr int Thumbnails = 11; // as scripts number them
        const auto viewOf = [](const KVariant &pane) { return pane.vt == VT_UNKNOWN ? read(pane.punkVal, "ViewType").lVal : 0; };
        const KVariant panes = read(window.punkVal, "Panes");
        const bool isList = viewOf(read(window.punkVal, "ActivePane")) == Thumbnails && viewOf(itemOf(panes, 1)) == Thumbnails;
        // stop() indents and ends each entry of m_lines only once, so the second statement brings
        // its own break and indent.
        return isList ? selects + QLatin1String(";\n    Application.ActiveWindow.Panes(1).Activate()") : selects;
    }
    const QString shapes = kind == Shapes || kind == Text ? selectedShapes(window, selection, slide) : QString();
    const KVariant text = kind == Text ? read(selection.punkVal, "TextRange") : KVariant();
    if (shapes.isEmpty())
        return {};
    objtable::VynObjTableControl *table = tables::active();
    const KObjTableCellRange cells = table ? table->selectedCells() : KObjTableCellRange();
    // Text inside exactly one cell. Cell() counts from 1: firstRow 0 and firstCol 2 become Cell(1,
    // 3).
    if (!cells.isEmpty() && text.vt == VT_UNKNOWN && table->table()->cellsIn(cells).size() == 1)
        return QStringLiteral("%1.Table.Cell(%2, %3).Shape.TextFrame.TextRange.Characters(%4, %5).Select()").arg(shapes).arg(cells.firstRow + 1)
            .arg(cells.firstCol + 1).arg(read(text.punkVal, "Start").lVal).arg(read(text.punkVal, "Length").lVal);
    if (!cells.isEmpty())
        return QStringLiteral("%1.Table.GetCellRange(%2, %3, %4, %5).Select()").arg(shapes).arg(cells.firstRow).arg(cells.endRow).arg(cells.firstCol).arg(cells.endCol);
    return text.vt == VT_UNKNOWN ? QStringLiteral("%1.TextFrame.TextRange.Characters(%2, %3).Select()")
                                       .arg(shapes).arg(read(text.punkVal, "Start").lVal).arg(read(text.punkVal, "Length").lVal)
                                 : shapes + QStringLiteral(".Select()");
}

/// Undoing takes lines out; recording, and what only shows panes, is none of the work.
static bool isNoWork(uint32_t command)
{
    return command == CmdUndo || command == CmdRedo || command == CmdRecordMacro || command == CmdTaskPane;
}

void MacroRecorder::commandBegins(const CommandCall &call)
{
    m_inCommand = true;
    const QVariant value = recordedValue(call);
    QStringList named;
    const QVariantMap all = value.toMap();
    // Truth values are written bare as true or false, all others as texts.
    for (auto each = all.begin(); each != all.end(); ++each)
        named.append(literal(each.key()) + QLatin1String(": ") + (each->type() == QVariant::Bool ? each->toString() : literal(each->toString())));
    // Begins with a comma because commandEnded() sets it right behind the name: 3 becomes ", 3",
    // which gives runCommand(name, 3). Without a value there is nothing to add.
    m_argument = !value.isValid()            ? QString()
        : !named.isEmpty()                   ? QStringLiteral(", { %1 }").arg(named.join(QLatin1String(", ")))
        : value.type() == QVariant::String ? QLatin1String(", ") + literal(value.toString())
                                           : QStringLiteral(", %1").arg(value.toInt());
    if (call.preview || isNoWork(call.id))
        return;
    look();
    // Noted before the command runs, as it may change the selection.
    m_wanted = selectingLine(m_page);
    m_dialogs = std::make_unique<DialogWatch>();
    m_hasCommandChanged = false;
}

/// Something is drawn or clicked with it afterwards.
static bool takesTool(uint32_t command)
{
    constexpr uint32_t Tools[] = { CmdDynamicShape, CmdInsertLine, CmdInsertArrow, CmdInsertRectangle, CmdInsertOval,
        CmdInsertTextboxHorizontal, CmdInsertTextboxVertical, CmdDrawScribble, CmdFormatPainter, CmdAnimationPainter };
    return std::find(std::begin(Tools), std::end(Tools), command) != std::end(Tools);
}

void MacroRecorder::commandEnded(const CommandCall &call, HRESULT result)
{
    m_inCommand = false;
    const std::unique_ptr<DialogWatch> dialogs = std::move(m_dialogs);
    // The command itself may have ended the recording.
    if (!m_presentation)
        return;
    const CommandInfo *info = commandInfo(call.id);
    const bool isWork = result == S_OK && info && !call.preview && !isNoWork(call.id);
    const PageRecord before = m_page;
    // What people chose in a dialog is known now; the command would ask again. One that only takes up a tool or opens a
    // pane has done nothing yet, and whoever plays the macro isn't there to use it.
    const bool hasAsked = dialogs && (dialogs->hasSeen || dialogs->hasSeenPane), isTool = takesTool(call.id);
    if (isWork && (hasAsked || isTool))
        look();
    // Without a dialog, pane or tool there was no new look, so both pages are the same and the
    // command itself is written below.
    const QStringList lines = canTell(before, m_page) ? differences(before, m_page) : QStringList();
    for (const QString &line : lines)
        write(line);
    // A cancelled dialog changed nothing and leaves no line. One whose change can't be put into
    // lines is still recorded as the command, which asks again when played.
    const bool isRun = isWork && lines.isEmpty() && !isTool && (!hasAsked || m_hasCommandChanged);
    // Bold and then italic on one shape need the selecting line just once.
    if (isRun && !m_wanted.isEmpty() && m_wanted != m_selection)
        write(m_wanted);
    if (isRun)
        write(QStringLiteral("runCommand(%1%2)").arg(literal(QString::fromLatin1(info->name)), m_argument));
    // A step that merges afterwards must not cut away the lines written here.
    m_wroteStep = false;
    look();
    writeVariables();
    if (isRun)
        m_selection = selectingLine(m_page); // a macro has the same one then
}

}
