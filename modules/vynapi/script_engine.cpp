/*
 * Runs JavaScript against the objects of the program. The engine keeps numbers for these objects,
 * and the prelude wraps each number in a proxy, whose reads, writes, calls and loops come back to
 * get, put, call and item; their answers pass through toScript, which makes proxies again. Entry
 * brackets the way from the program into the language and Visit the way back, and both keep the
 * counters, times and memory figures that silence and isInsatiable judge a script by. Interrupting
 * leaves a reason that problemOf puts into words, as it does for errors of the script. Files,
 * replay and some window handling come only with allowFiles and standAlone.
 */
#include "modules/vynapi/script_engine.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/spin_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/window/main_window.h"
#include "core/base/core_object.h"
#include "core/base/files.h"
#include "core/layer/command_ids.h"
#include "core/runtime/encoding.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"
#include "core/runtime/telling.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_table.h"
#include "modules/vynapi/script_limits.h"
#include "modules/vynapi/script_session.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/testsupport/recorder/view_recorder.h"

#include <QDir>
#include <QElapsedTimer>
#include <QQmlEngine>
#include <QRegularExpression>

#include <algorithm>
#include <cstring>

#include <sys/resource.h>
#include <unistd.h>

using ObjectUse = std::shared_ptr<script::ObjectTable::Use>;
// Lets a shared pointer travel inside a QVariant, which is how toScript hands a use of an object
// to the prelude. The macro specialises a template of Qt and so has to stand outside the
// namespace.
Q_DECLARE_METATYPE(ObjectUse)

namespace script {

/// Makes the program's objects look like those of the language. "host" is the ScriptEngine. Answers the function that does it.
static const char s_prelude[] = R"JS((function (host, constants, scriptArguments) {
    "use strict";
    // The engine's own goes on after an error, and tells of the last one.
    Object.defineProperty(Array.prototype, "forEach", { writable: true, configurable: true, value: function (visit, self) {
        for (let i = 0, count = this.length; i < count; ++i) {
            if (i in this)
                visit.call(self, this[i], i, this);
        }
    } });
    // Each object answers its number to this key, which scripts can't get.
    // A function can be called: Slides(1) stands for Slides.Item(1).
    const key = Symbol(), target = function () {};
    function wrap(handle, use, number) {
        return handle[key] || (handle[key] = new Proxy(target, new Handler(handle, use, number)));
    }
    function fromScript(value) {
        if (Array.isArray(value))
            return value.map(fromScript);
        const number = typeof value === "function" ? value[key] : undefined;
        return number === undefined ? value : { $object: number };
    }
    const isNumber = name => /^\d+$/.test(String(name));
    // Paragraphs.Count: many leave out the brackets of what needs no arguments.
    const isMember = name => name === Symbol.iterator || (typeof name === "string" && /^[A-Z]/.test(name));
    // The number is that of the object as long as somebody has this.
    function Handler(handle, use, number) { this.handle = handle; this.use = use; this.number = number; this.methods = {}; }
    Handler.prototype = {
        get: function (target, name) {
            const own = this, number = own.number;
            if (name === key)
                return number;
            if (name === Symbol.iterator)
                return function* () {
                    // All of them first: loops delete what they come across, or add more.
                    const items = [];
                    for (let i = 0, item; (item = host.item(own.number, i)) !== null; ++i)
                        items.push(item);
                    // Rows and columns stand for places, where others lie once some are gone.
                    const arePlaces = /^(Row|Column)$/.test(String(items[0]));
                    for (let i = 0; i < items.length; ++i)
                        yield arePlaces ? host.item(own.number, i - items.length + host.get(own.number, "Count")) : items[i];
                };
            if (name === Symbol.toPrimitive || name === "toString" || name === "toJSON")
                return () => host.describe(own.number);
            if (typeof name === "symbol")
                return undefined;
            if (this.methods[name])
                return this.methods[name];
            // Slides[1] is the same as Slides(1).
            if (isNumber(name))
                return host.call(number, "", [Number(name)]);
            const value = host.get(number, name);
            if (value !== null && typeof value === "object" && value.$method)
                return this.methods[name] = new Proxy((...given) => host.call(own.number, name, given.map(fromScript)), {
                    get: (call, index) => isNumber(index) ? call(Number(index)) : isMember(index) ? call()[index] : call[index],
                    set: (call, index, value) => {
                        if (isNumber(index))
                            return own.setItem(name, index, value);
                        call()[index] = value;
                        return true;
                    }
                });
            return value;
        },
        set: function (target, name, value) {
            if (isNumber(name))
                return this.setItem("Item", name, value);
            host.put(this.number, name, fromScript(value));
            return true;
        },
        // Item[1] = 0.4 is the same as SetItem(1, 0.4).
        setItem: function (name, index, value) {
            host.call(this.number, "Set" + name, [Number(index), fromScript(value)]);
            return true;
        },
        apply: function (target, self, given) {
            return host.call(this.number, "", given.map(fromScript));
        },
        has: function () { return false; }
    };
    // What people know from newer engines.
    const newer = (type, members) => {
        for (const name in members) {
            if (!type[name])
                Object.defineProperty(type, name, { value: members[name], writable: true, configurable: true });
        }
    };
    const at = function (i) { return this[i < 0 ? this.length + Math.ceil(i) : Math.floor(i)]; };
    newer(Array.prototype, {
        at: at,
        flat: function (depth = 1) {
            return this.reduce((all, x) => all.concat(Array.isArray(x) && depth > 1 ? x.flat(depth - 1) : depth > 0 ? x : [x]), []);
        },
        flatMap: function (f, self) { return this.map(f, self).flat(); },
        findLast: function (f, self) { return this.slice().reverse().find(f, self); }
    });
    newer(String.prototype, {
        at: at,
        replaceAll: function (what, by) {
            return what instanceof RegExp ? this.replace(what, by)
                : typeof by === "function" ? this.split(what).reduce((all, part) => all + by(what) + part) : this.split(what).join(by);
        },
        trimStart: function () { return this.replace(/^\s+/, ""); },
        trimEnd: function () { return this.replace(/\s+$/, ""); },
        matchAll: function* (what) {
            const pattern = new RegExp(what, "g");
            for (let found; (found = pattern.exec(this)) !== null;) {
                yield found;
                if (!found[0])
                    ++pattern.lastIndex;
            }
        }
    });
    newer(Object, { fromEntries: entries => [...entries].reduce((all, pair) => { all[pair[0]] = pair[1]; return all; }, {}) });
    const all = Function("return this")();
    newer(all, { globalThis: all });
    for (const name in constants)
        Object.defineProperty(all, name, { value: constants[name] });
    all.arguments = Array.from(scriptArguments, String); // what the toolkit wraps doesn't last
    all.listen = (what, handler) => {
        const number = handler === undefined ? host.listen(what) : host.follow(fromScript(what).$object, handler);
        return () => host.endFollowing(number);
    };
    all.$call = (macro, given) => {
        try {
            return fromScript(macro(...given));
        } catch (problem) {
            throw problem instanceof Error ? problem : Object.assign(Error(problem), { lineNumber: 0 });
        }
    };
    all.$caught = problem => {
        const ours = problem instanceof TypeError ? host.messageOf(problem.message) : problem.message;
        if (ours !== problem.message) {
            problem.name = "Error";
            problem.message = ours;
        }
        return problem;
    };
    all.print = (...given) => host.print(given.map(String).join(" "));
    const box = (text, buttons, title) => host.ask(String(text), buttons, String(title));
    const input = (text, title, value) => host.askText(String(text), String(title), String(value));
    all.alert = text => { box(text, 0x40, ""); };
    all.confirm = text => box(text, 0x24, "") === 6;
    all.prompt = (text = "", value = "") => input(text, "", value);
    // Macros of other languages know these.
    all.MsgBox = (text = "", buttons = 0, title = "") => box(text, buttons, title);
    all.InputBox = (text = "", title = "", value = "") => input(text, title, value) || "";
    all.RGB = (...parts) => parts.slice(0, 3).reduceRight((colour, part) => 256 * colour + Math.max(0, Math.min(255, Math.round(part))), 0);
    for (const name of ["ActivePresentation", "ActiveWindow", "AddIns", "Presentations", "SlideShowWindows", "Windows"]) {
        Object.defineProperty(all, name, {
            get: () => all.Application[name],
            set: value => Object.defineProperty(all, name, { value: value, writable: true }),
            configurable: true
        });
    }
    all.runCommand = (name, value) => host.runCommand(name, value);
    all.commandState = name => host.commandState(name);
    all.console = { log: all.print, info: all.print, warn: all.print, error: all.print, debug: all.print };
    return wrap;
}))JS";

/// The engine doesn't look whether its stack has room for a list that it reads or hands on item by item, and has four megabytes. More costs
/// nothing until somebody needs it, but counts where a process has a limit, as previews do.
static bool giveRoom()
{
    rlimit memory {};
    // A failed query counts as no limit, and so does an infinite one.
    const bool isLimited = ::getrlimit(RLIMIT_DATA, &memory) == 0 && memory.rlim_cur != RLIM_INFINITY;
    // 512 << 20 is 536870912 bytes. Under a limit the && stops before qputenv, so the environment
    // stays as it was.
    return !isLimited && qputenv("QV4_JS_MAX_STACK_SIZE", QByteArray::number(512 << 20));
}
// Initialising a static runs giveRoom early, since the engine looks the variable up when it is
// constructed. Setting it in the constructor's body would come too late, as m_engine exists by
// then.
static const bool s_hasRoom = giveRoom();

// The order matters: limits first, then the prelude with its constants, and last the Application
// object, which toScript can only wrap once m_wrap is there. The prelude gets by without it, as
// its getters for ActivePresentation and the like look Application up when a script reads them.
ScriptEngine::ScriptEngine(IUnknown *application, const QStringList &arguments, Printer printer)
    : m_objects(application)
    , m_printer(std::move(printer))
{
    // The engine lets go of what people can't reach any longer, but doesn't delete what has an owner.
    QQmlEngine::setObjectOwnership(&m_handles, QQmlEngine::JavaScriptOwnership);
    // newQObject below would otherwise give an object without a parent to the collector, which
    // would then delete this engine from within.
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    // Evaluated before anything else, so that what this text changes is in place when the prelude
    // and the scripts run.
    m_engine.evaluate(QString::fromLatin1(scriptLimits()));
    QJSValue values = m_engine.newObject();
    // The table ends with an entry whose name is null. The prelude defines each constant without
    // "writable", so scripts can't assign another value to it.
    for (const Constant *constant = constants; constant->name; ++constant)
        values.setProperty(QString::fromLatin1(constant->name), constant->value);
    // The text is a function in brackets, so evaluating it only yields that function. Calling it
    // sets the globals up and answers wrap, which m_wrap keeps for toScript.
    QJSValue prelude = m_engine.evaluate(QString::fromLatin1(s_prelude));
    m_wrap = prelude.call({ m_engine.newQObject(this), values, m_engine.toScriptValue(arguments) });
    Q_ASSERT(m_wrap.isCallable());
    m_engine.globalObject().setProperty(QStringLiteral("Application"), toScript(KVariant(application)));
}

// The steady clock doesn't jump when somebody sets the time. The figure has no meaning by itself;
// only differences and equality of two of them count.
static qint64 milliseconds()
{
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// Since a script began, or since the last backup of its work.
static QElapsedTimer s_unsafe;

/// A long script lets no events through, which would back its work up.
static void keepWorkSafe()
{
    // Counted in milliseconds, as hasExpired expects.
    const int Pause = 20 * backup::second;
    KVApplication *application = KVApplication::getInstance();
    // While backups are switched off the timer runs on, so the first visit that ends after they
    // are switched on may save at once.
    if (!s_unsafe.hasExpired(Pause) || !application->isBackupEnabled())
        return;
    application->SaveEmergencyBackups();
    // Restarted after saving, so the time that saving takes doesn't eat into the next pause.
    s_unsafe.start();
}

// Held by run, call and the handlers of listen and follow while the script has control. Entries
// nest: a script calls a method, that raises an event, and a handler runs, so m_entries goes 1, 2,
// 1. The guard stays null where no m_guard is set.
ScriptEngine::Entry::Entry(ScriptEngine *engine)
    : guard(engine->m_guard ? engine->m_guard() : nullptr)
    , engine(engine)
{
    // The old count decides: only the step from 0 to 1 begins a run, so a nested handler doesn't
    // reset the times and the interruption of the script around it.
    if (!engine->m_entries++)
        engine->begin();
}

// The body runs before the members go, so end still measures while the guard is held.
ScriptEngine::Entry::~Entry()
{
    if (!--engine->m_entries)
        engine->end();
}

// Sets the starting point for all later judgements: backups, silence and memory count from here.
void ScriptEngine::begin()
{
    s_unsafe.start();
    // Both have to be cleared. A reason left over would make problemOf report the new run as
    // stopped, and the engine's own flag would stop it at once.
    m_interrupted = 0;
    m_engine.setInterrupted(false);
    // Without this, silence would count the idle time since the previous run as that of the new
    // script.
    m_lastVisit = milliseconds();
    // The base for the second limit in isInsatiable, which looks at the growth of the whole
    // process since the run began.
    m_memoryBefore = usedMemory();
    goOn();
}

// Takes as the script's own what the process uses beyond m_otherMemory: with 300 MB in use and 220
// MB of others, 80 MB are its own. The time is kept so that visits needn't measure twice within a
// millisecond.
void ScriptEngine::measure()
{
    m_lastMeasured = milliseconds();
    m_ownMemory = usedMemory() - m_otherMemory;
}

void ScriptEngine::end()
{
    // Collecting comes before measuring, so that the figure kept for the engine no longer contains
    // what the stopped script left behind.
    if (m_interrupted == OfMemory)
        m_engine.collectGarbage(); // whoever listens lives on
    measure();
}

// True once either limit is passed: what the script itself holds, or how much the whole process
// grew since begin, which includes pictures and documents that the script had made.
bool ScriptEngine::isInsatiable() const
{
    constexpr int64_t MostOfItsOwn = 512 << 20, LeastForPictures = 1 << 30;
    // A quarter of the physical memory, but at least 1 GB: a machine with 16 GB allows 4 GB, and
    // one with 2 GB still allows 1 GB instead of 512 MB. Worked out once, as it doesn't change
    // between calls.
    static const int64_t mostOfAll = std::max(LeastForPictures, int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 4);
    const int64_t used = usedMemory();
    // During a visit the program itself may be allocating, so the figure measured before the visit
    // counts as the script's own; outside of one, the present use does. The growth since begin is
    // always taken fresh.
    return (m_visits ? int64_t(m_ownMemory) : used - m_otherMemory) > MostOfItsOwn || used - m_memoryBefore > mostOfAll;
}

/// What a script catches says what ours said. Texts, comments and patterns may look like code; they come first, and stay.
static QString withCleanErrors(QString source)
{
    // What the first group matches is passed over as a whole by (*SKIP)(*FAIL), so a "catch"
    // within a text, comment or pattern is never found. Words such as return are consumed with the
    // blanks behind them: in "return /x/" the slash then starts a pattern, while in "a / b" it is
    // taken for a division. Templates recurse through "text" and "code" for their ${ } parts. The
    // named groups are 1 and 2, so the catch clause is group 3 and its variable group 4.
    static const QRegularExpression begin(QStringLiteral(R"PATTERN((?x)
          (?: // [^\n]* | /\* .*? \*/
            | (?<text> " (?: [^"\\\n]++ | \\. )*+ " | ' (?: [^'\\\n]++ | \\. )*+ '
                | ` (?: [^`\\$]++ | \\. | \$ \{ (?<code> (?: [^{}"'`]++ | (?&text) | \{ (?&code) \} )*+ ) \} | \$ )*+ ` )
            | \b (?: return | typeof | case | in | of | throw | else | do ) \b \s*
            | [\w$)\]] \s* / (?! [/*] ) # divides
            | / (?: [^/\\\[\n]++ | \\. | \[ (?: [^\]\\\n]++ | \\. )*+ \] )++ /
          ) (*SKIP) (*FAIL)
        | ( \b catch \s* \( \s* ([\p{L}_$][\w$]*) \s* \) \s* \{ ))PATTERN"),
        QRegularExpression::UseUnicodePropertiesOption | QRegularExpression::DotMatchesEverythingOption);
    // "catch (e) {" becomes "catch (e) { e = $caught(e);". Nothing adds a line break, so line
    // numbers in errors still fit the script's own text.
    return source.replace(begin, QStringLiteral("\\3 \\4 = $caught(\\4);"));
}

// Answers an empty string when all went well, otherwise a text for people that starts with the
// name. The name is kept, as problemOf looks for it in the stack, also for later calls and
// handlers.
QString ScriptEngine::run(const QString &source, const QString &name)
{
    constexpr int MostLetters = 2000000; // reading one takes some hundred bytes
    m_name = name;
    // Only guarded engines have this limit. It is checked before the Entry, so nothing begins for
    // a text that is refused.
    if (m_guard && source.size() > MostLetters)
        return name + QStringLiteral(": the text is too long");
    // Covers reading the source as well as running it, as both happen in evaluate.
    const Entry entry(this);
    // Only who gets there answers the last value: what a script throws needn't be an error.
    const QJSValue outcome = m_engine.evaluate(withCleanErrors(source) + QLatin1String("\n;$call"), name);
    // A script that reaches its end yields $call, which is callable, and problemOf makes an empty
    // string of it. After throw "x" the outcome is the plain text "x", neither error nor function,
    // so the answer is the name, a colon and x. The line break before ;$call keeps a comment on
    // the script's last line from swallowing it.
    return m_interrupted || outcome.isError() || outcome.isCallable() ? problemOf(outcome) : name + QStringLiteral(": ") + outcome.toString();
}

// False means that the script has no such function, and then result and problem stay untouched.
// True means that it was called, even if it failed, so callers have to look at problem, too. Only
// result may be null.
bool ScriptEngine::call(const QString &function, const std::vector<KVariant> &arguments, KVariant *result, QString *problem)
{
    const QJSValue found = m_engine.globalObject().property(function);
    if (!found.isCallable())
        return false;
    // Objects become those of the language in there.
    const QJSValue caller = m_engine.globalObject().property(QStringLiteral("$call"));
    // The arguments go as one list, which $call spreads out again. It also turns objects in the
    // answer into their numbers, which fromOutside can read, and makes an Error of anything else
    // that is thrown, so that isError catches it.
    QJSValue list = m_engine.newArray(uint(arguments.size()));
    for (size_t i = 0; i < arguments.size(); ++i)
        list.setProperty(quint32(i), toScript(arguments[i]));
    const Entry entry(this);
    const QJSValue outcome = QJSValue(caller).call({ found, list });
    *problem = problemOf(outcome);
    // After a problem the result keeps what the caller had put there.
    if (result && problem->isEmpty())
        *result = m_objects.fromOutside(outcome.toVariant());
    return true;
}

// An empty string means that there was no problem.
QString ScriptEngine::problemOf(const QJSValue &outcome) const
{
    // Comes first, since whatever an interrupted engine answers says nothing about why it was
    // stopped.
    if (m_interrupted)
        return m_name + (m_interrupted == OfMemory ? QStringLiteral(": the script was stopped, as it took too much memory") : QStringLiteral(": the script was stopped"));
    if (!outcome.isError())
        return QString();
    // The innermost line of the script itself says more than ours.
    QString line = outcome.property(QStringLiteral("lineNumber")).toString();
    // The frames start with the innermost. If none of them belongs to the script, the line of the
    // error itself stays.
    const QStringList stack = outcome.property(QStringLiteral("stack")).toString().split(QLatin1Char('\n'));
    for (const QString &frame : stack) {
        const int at = frame.indexOf(m_name + QLatin1Char(':'));
        if (at >= 0) {
            // What stands between the name with its colon and the next colon: with the name
            // "macro.js", a frame that contains "macro.js:12:5" gives 12.
            line = frame.mid(at + m_name.size() + 1).section(QLatin1Char(':'), 0, 0);
            break;
        }
    }
    QString kind = outcome.property(QStringLiteral("name")).toString();
    const QString said = outcome.property(QStringLiteral("message")).toString();
    const QString text = messageOf(said);
    // The text is now one of the program's own, so a "TypeError" in front of it would mislead.
    if (text != said)
        kind = QStringLiteral("Error");
    // Gives "macro.js:12: text", with the kind before the text unless it is a plain Error. All
    // three parts go into a single arg call, so a %1 within the message isn't replaced in turn.
    return QStringLiteral("%1:%2: %3").arg(m_name, line, kind == QLatin1String("Error") ? text : kind + QStringLiteral(": ") + text);
}

// Finds the program's words within a complaint of the language, and answers the text unchanged if
// there are none. Both problemOf and $caught in the prelude use it, so a script that catches an
// error reads the same as people do.
QString ScriptEngine::messageOf(const QString &said) const
{
    // Calling what isn't there, the language complains about our error.
    static const QRegularExpression wrapped(
        QStringLiteral("^Property '.*' of object Error: (.*) is not a function$"), QRegularExpression::DotMatchesEverythingOption);
    // "Property 'Foo' of object Error: no such member is not a function" becomes "no such member".
    if (const auto ours = wrapped.match(said); ours.hasMatch())
        return ours.captured(1);
    static const QRegularExpression ofNothing(QStringLiteral("^Value is null | of null$"));
    // Names the last member that answered no object, as answerOf noted it. If the last answer did
    // have a value, m_nothing is empty and the message stays.
    return !m_nothing.isEmpty() && said.contains(ofNothing) ? m_nothing + QStringLiteral(" has no value here") : said;
}

void ScriptEngine::interrupt(Reason reason)
{
    int none = 0;
    // Exchanges only while the value is still 0, so a second reason can't replace the one that
    // people will read. It is stored before the engine is told, so problemOf finds it as soon as
    // the script gives up.
    m_interrupted.compare_exchange_strong(none, reason); // the first one counts
    m_engine.setInterrupted(true);
}

// How long the script has run without asking the program for anything. It is 0 during a visit,
// when the program is at work or a message box waits for people. With the last visit at 1000 and
// the clock at 3500 it is 2500.
std::chrono::milliseconds ScriptEngine::silence() const
{
    return std::chrono::milliseconds(m_visits ? 0 : milliseconds() - m_lastVisit);
}

// Held while a script waits for the program. Visits nest when an event during a call runs a
// handler that calls back, and only the outermost one measures. That happens before the count goes
// up, because isInsatiable relies on m_ownMemory from then on.
ScriptEngine::Visit::Visit(ScriptEngine *engine)
    : engine(engine)
{
    // Short calls, of which there may be thousands in a row, take little memory.
    if (!engine->m_visits && engine->m_guard && engine->m_lastMeasured != milliseconds())
        engine->measure();
    ++engine->m_visits;
}

// The outermost visit offers a moment for a backup. The count drops only after that and after the
// new m_lastVisit, so silence stays 0 during a long save and never sees the old time.
ScriptEngine::Visit::~Visit()
{
    if (engine->m_visits == 1)
        keepWorkSafe();
    engine->m_lastVisit = milliseconds();
    // Skipped if the last measurement was in this same millisecond: measured at 5000 and done at
    // 5000, a short call costs no more than reading the clock.
    if (engine->m_visits == 1 && engine->m_guard && engine->m_lastMeasured != engine->m_lastVisit)
        engine->goOn();
    --engine->m_visits;
    actAfterTelling();
}

// Reads a property, or tells the prelude that the name is a method. The prelude then makes a
// function for it and keeps that, so the same proxy asks only once per method name.
QJSValue ScriptEngine::get(int object, const QString &name)
{
    const Visit visit(this);
    IUnknown *target = m_objects.at(object);
    if (isMethod(target, name)) {
        QJSValue method = m_engine.newObject();
        // The mark that the prelude's "get" looks for. No call happens yet; that comes through
        // call, once the script adds brackets.
        method.setProperty(QStringLiteral("$method"), true);
        return method;
    }
    const Outcome outcome = access(target, name, Access::Read);
    m_objects.noteWay(object, name, Access::Read, {}, outcome.value);
    if (outcome.error.isEmpty())
        return answerOf(target, name, outcome.value);
    // throwError only leaves the error for the engine to raise after the return. The code here
    // goes on, so each method has to return by itself, and its value then doesn't matter.
    m_engine.throwError(outcome.error);
    return QJSValue();
}

// Objects arrive as { $object: number }, since the prelude runs fromScript over the value first,
// and fromOutside turns them back.
void ScriptEngine::put(int object, const QString &name, const QJSValue &value)
{
    const Visit visit(this);
    const Outcome outcome = access(m_objects.at(object), name, Access::Write, { m_objects.fromOutside(value.toVariant()) });
    if (!outcome.error.isEmpty())
        m_engine.throwError(outcome.error);
}

// An empty name stands for the default member: Slides(1) arrives here with "" and [1]. The prelude
// also sends Item[1] = 0.4 this way, as "SetItem" with [1, 0.4].
QJSValue ScriptEngine::call(int object, const QString &name, const QJSValue &given)
{
    const Visit visit(this);
    std::vector<KVariant> arguments;
    const int count = given.property(QStringLiteral("length")).toInt();
    for (int i = 0; i < count; ++i)
        arguments.push_back(m_objects.fromOutside(given.property(quint32(i)).toVariant()));
    IUnknown *target = m_objects.at(object);
    const ClosedParts closed(&m_objects, target, name);
    const Outcome outcome = access(target, name, Access::Call, arguments);
    m_objects.noteWay(object, name, Access::Call, arguments, outcome.value);
    // Any spelling counts, "close" as well as "Close", but only for an engine that standAlone was
    // called for.
    if (m_isAlone && name.compare(QLatin1String("Close"), Qt::CaseInsensitive) == 0)
        removeClosedFrames();
    if (!outcome.error.isEmpty()) {
        m_engine.throwError(outcome.error);
        return QJSValue();
    }
    // Without values handed back through arguments, the script gets the plain answer, and answerOf
    // notes whether it was nothing.
    if (outcome.outs.empty())
        return answerOf(target, name, outcome.value);
    QJSValue list = m_engine.newArray();
    quint32 n = 0;
    // A list of the answer and then the handed back values in their order: 5 with a and b gives
    // [5, a, b]. A method without an answer gives [a, b], so the places shift by one.
    if (outcome.value.vt != VT_EMPTY)
        list.setProperty(n++, toScript(outcome.value));
    for (const KVariant &out : outcome.outs)
        list.setProperty(n++, toScript(out));
    return list;
}

// The item at a place counted from 0, or null behind the last one, which ends the prelude's loop.
// For rows and columns the prelude asks again with i - length + Count: if a loop deletes each of
// three rows, the second turn asks for 1 - 3 + 2 = 0, where the next row now lies.
QJSValue ScriptEngine::item(int object, int index)
{
    IUnknown *target = m_objects.at(object);
    const auto core = zbase::queryInterface<IKCoreObject>(target);
    auto *collection = dynamic_cast<IKCoreObjects *>(core.get());
    if (IKCoreObject *found = collection ? collection->GetItem(uint32_t(index)) : nullptr)
        return toScript(KVariant(static_cast<IUnknown *>(found)));
    // A collection that reports no items isn't believed yet; the way by number below asks its
    // Count first.
    if (collection && collection->GetCount() && uint32_t(index) >= collection->GetCount())
        return QJSValue(QJSValue::NullValue);

    // Some know their items only by number.
    const Interface *face = Interface::of(target);
    const Member *item = face ? face->defaultMember() : nullptr;
    // Only a default member that is a method with a fitting first argument can be asked by number.
    // For others Count isn't even read.
    const bool byNumber = item && item->flags & Method && std::strchr("eiv", *item->types);
    const Outcome count = byNumber ? access(target, QStringLiteral("Count"), Access::Read) : Outcome();
    // Without a usable Count there is an error only for what is no collection at all. A collection
    // counts as empty here and gets null below.
    if (count.value.vt != VT_I4 && !collection) {
        m_engine.throwError(describe(object) + QStringLiteral(" is no collection"));
        return QJSValue();
    }
    if (count.value.vt != VT_I4 || index >= count.value.lVal)
        return QJSValue(QJSValue::NullValue);
    // Members count from 1, so place 0 becomes Item(1). The list turns into an array of the
    // language, as call reads its length and elements.
    return call(object, QString(), m_engine.toScriptValue(QVariantList { index + 1 }));
}

// What a script sees when it turns an object into text: the kind, and the name in quotes if there
// is one. The prelude recognises rows and columns by the bare words "Row" and "Column", so the
// form without a name has to stay as it is.
QString ScriptEngine::describe(int object)
{
    IUnknown *target = m_objects.at(object);
    const Interface *face = Interface::of(target);
    const QString kind = face ? face->displayName() : QStringLiteral("Object");
    // Name is read only where the interface has it; anything else is described by its kind alone.
    const Outcome name = face && face->find(QStringLiteral("Name"), Get)
        ? access(target, QStringLiteral("Name"), Access::Read)
        : Outcome();
    const QString text = name.value.toQString();
    return text.isEmpty() ? kind : QStringLiteral("%1 “%2”").arg(kind, text);
}

/// Only what hasn't happened yet can be stopped.
static bool isStillAhead(int event)
{
    // For these events a handler that answers true stops what is about to happen. For others its
    // answer is ignored.
    constexpr int Questions[] = { EventBeforeOpen, EventBeforeQuit, EventBeforeClose, EventBeforeSave, EventBeforePrint };
    return std::find(std::begin(Questions), std::end(Questions), event) != std::end(Questions);
}

// Answers a number for endFollowing, which the prelude wraps into a function that ends the
// listening. The stored function holds a copy of the handler, so the script needn't keep it.
int ScriptEngine::listen(const QJSValue &handler)
{
    m_listeners[++m_lastListener] = std::make_unique<EventListener>(
        m_objects.at(0), [this, handler](IUnknown *sender, int event, int value, const QString &file) {
            // Where listening isn't allowed right now, false lets the event take its course as if
            // nobody listened.
            if (m_mayListen && !m_mayListen())
                return false;
            const Entry entry(this);
            // The handler is copied because call isn't const, while what a lambda captures is.
            const QJSValue answer = QJSValue(handler).call({ event, toScript(KVariant(sender)), value, file });
            if (answer.isError())
                print(problemOf(answer));
            // Short functions answer what they did last, and mean nothing by it.
            const bool stops = isStillAhead(event) && answer.isBool() && answer.toBool();
            if (stops && m_guard) // a macro, whose people wonder why nothing happens
                ask(withNames(tr("The macros of “%1” have stopped this.\n\nTo go on without them, unload the add-in under View > Add-Ins, or close the "
                                 "presentation that has them."), { m_name }),
                    BoxWarning, QString());
            return stops;
        });
    // follow draws from the same counter, so a number belongs to one of the two maps and never to
    // both.
    return m_lastListener;
}

// The number is in one map at most, and erasing it from the other does nothing. Ending twice is
// therefore harmless, too.
void ScriptEngine::endFollowing(int listener)
{
    m_listeners.erase(listener);
    m_collections.erase(listener);
}

// Like listen, but for what happens to one collection. Handlers get the event and the item, and
// their answer counts for nothing unless it is an error, which is printed.
int ScriptEngine::follow(int object, const QJSValue &handler)
{
    const auto core = zbase::queryInterface<IKCoreObject>(m_objects.at(object));
    auto *collection = dynamic_cast<IKCoreObjects *>(core.get());
    if (!collection) {
        m_engine.throwError(QStringLiteral("listen: this is no collection"));
        return 0;
    }
    m_collections[++m_lastListener] = std::make_unique<CollectionListener>(collection, [this, handler](int event, IUnknown *item) {
        if (m_mayListen && !m_mayListen())
            return;
        const Entry entry(this);
        const QJSValue answer = QJSValue(handler).call({ event, toScript(KVariant(item)) });
        if (answer.isError())
            print(problemOf(answer));
    });
    return m_lastListener;
}

void ScriptEngine::print(const QString &text)
{
    m_printer(text);
}

int ScriptEngine::ask(const QString &text, int buttons, const QString &title)
{
    // Keeps silence at 0 while people think about their answer, so that time doesn't count as the
    // script's own.
    const Visit visit(this);
    if (!QuietProgram::isQuiet())
        return zMessageBox(nullptr, text, title, buttons);
    print(text);
    // Ordered by the kind of buttons, which is the low four bits; each entry is what closing such
    // a box without a choice amounts to. confirm sends 0x24, so 4 picks AnswerNo and the script
    // gets false. alert sends 0x40, so 0 picks AnswerOk. Kinds beyond the table use its last
    // entry.
    constexpr int Closed[] = { AnswerOk, AnswerCancel, AnswerIgnore, AnswerCancel, AnswerNo, AnswerCancel };
    return Closed[qMin(buttons & 0xF, int(BoxRetryCancel))];
}

// The value is both the text that the field starts with and the place for the answer. Null means
// that nobody answered, as in a quiet program; prompt passes that on, while InputBox makes an
// empty text of it.
QJSValue ScriptEngine::askText(const QString &text, const QString &title, QString value)
{
    const Visit visit(this);
    if (QuietProgram::isQuiet())
        print(text);
    else if (KxInputBoxDlg::getText(nullptr, title.isEmpty() ? zrt::product::name() : title, text, &value))
        return value;
    return QJSValue(QJSValue::NullValue);
}

// Scripts find these three functions only after this call. String() makes a text of whatever they
// pass before it gets here.
void ScriptEngine::allowFiles()
{
    QJSValue give = m_engine.evaluate(QStringLiteral(R"JS((host, all) => {
        all.readFile = path => host.readFile(String(path));
        all.writeFile = (path, text) => host.writeFile(String(path), String(text));
        all.listFolder = path => host.listFolder(String(path));
    })JS"));
    give.call({ m_engine.newQObject(this), m_engine.globalObject() });
}

// Adds replay and makes call tidy up the windows after a Close.
void ScriptEngine::standAlone()
{
    m_isAlone = true;
    QJSValue give = m_engine.evaluate(QStringLiteral("(host, all) => { all.replay = file => host.replay(String(file)); }"));
    give.call({ m_engine.newQObject(this), m_engine.globalObject() });
}

QString ScriptEngine::readFile(const QString &path)
{
    QFile file(path);
    if (file.open(QFile::ReadOnly))
        return textFromUnknownPage(file.readAll()); // tables of spreadsheets come in many encodings
    m_engine.throwError(QStringLiteral("“%1” can't be read: %2").arg(path, file.errorString()));
    return {};
}

// Writes UTF-8, whatever encoding readFile may have found in the same file before.
void ScriptEngine::writeFile(const QString &path, const QString &text)
{
    if (const HRESULT hr = writeWholeFile(path, text.toUtf8()); FAILED(hr))
        m_engine.throwError(exportFailureText(path, hr));
}

// Gives bare names of files and folders alike, without the path. For a missing folder the error is
// raised after the return, and the list is then of no account.
QStringList ScriptEngine::listFolder(const QString &path)
{
    const QDir folder(path);
    if (!folder.exists())
        m_engine.throwError(QStringLiteral("There is no folder “%1”").arg(path));
    QStringList names = folder.entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    // "~$name" only tells who works on a file, and can't be opened.
    names.erase(std::remove_if(names.begin(), names.end(), [](const QString &name) { return name.startsWith(QLatin1String("~$")); }), names.end());
    return names;
}

void ScriptEngine::replay(const QString &file)
{
    const Visit visit(this);
    commitOpenSteps(); // people, too, only get at documents between the steps of a script
    keepPeopleOut();
    const QString problem = KxVynDgRecordOp::instance().replay(file);
    waitForFiles();
    // Raised only after waitForFiles, so the waiting happens for a failed replay, too.
    if (!problem.isEmpty())
        m_engine.throwError(problem);
}

// Compares whole names, with upper and lower case. The 0 for an unknown name is what runCommand
// and commandState take as "no such command", so they then try the buttons.
static uint32_t numberOf(const QString &name)
{
    for (const CommandInfo &command : allCommands()) {
        if (name == QLatin1String(command.name))
            return command.id;
    }
    return 0;
}

/// Some things only a button of the window does; its name in the description of the ribbon is that of the command, too.
static KCommand *buttonOf(const QString &name)
{
    // Without a main window there are no buttons, and the answer is null.
    const KxMainWindow *window = KApplication::currentMainWindow();
    KCommand *button = window ? window->commands()->findCommand(name) : nullptr;
    // Callers read whether it is enabled, and its text, right after this.
    if (button)
        button->update();
    return button;
}

/// As people type into a field or choose from its list, whose entries have numbers from 0.
static bool fill(KCommand *field, const QJSValue &value)
{
    auto *list = qobject_cast<KComboBoxCommand *>(field);
    auto *number = qobject_cast<KxSpinboxCommand *>(field);
    // In a list that takes no typing a number is a place: 2 means the third entry, and one beyond
    // the end gives an empty text. In an editable list 12 is simply typed as "12".
    const QString text = list && value.isNumber() && !list->isEditable() ? list->itemList().value(value.toInt()) : value.toString();
    // A number field takes only real numbers. The text "12" falls through to false, and runCommand
    // then says that the command can't run.
    if (number && value.isNumber())
        number->edit(value.toNumber());
    else if (list && (list->isEditable() || list->itemList().contains(text)))
        list->comboBoxTriggered(text);
    else
        return false;
    return true;
}

// Tries the command by its number first and turns to a button of the window only if nobody handled
// it. A script gets an error unless one of the two did the work.
void ScriptEngine::runCommand(const QString &name, const QJSValue &value)
{
    const Visit visit(this);
    // What comes next in the script finds the show over.
    const uint32_t number = numberOf(name), id = number == CmdEndShow ? CmdSyncExitShow : number;
    CommandValue sent(value.toVariant());
    // A left out value goes as null, which differs from one that is given but empty. Without a
    // number the result is NotHandled, which opens the way to the button.
    HRESULT result = id ? ::runCommand(CommandCall::here(id, value.isUndefined() ? nullptr : &sent)) : NotHandled;
    KCommand *button = result == NotHandled ? buttonOf(name) : nullptr;
    if (button && !button->isTriggerable())
        button = nullptr; // tabs, groups and menus hold others and do nothing themselves
    // Without a value the button is pressed; with one, its field is filled. A disabled button does
    // neither, so the result stays NotHandled and becomes "can't run here and now".
    if (button && button->isEnabled() && value.isUndefined()) {
        button->trigger();
        result = S_OK;
    } else if (button && button->isEnabled() && fill(button, value)) {
        result = S_OK;
    }
    waitForFiles();
    // Neither a number nor a usable button: the name itself is wrong. This comes first, because
    // NotHandled alone would also fit the next message.
    if (!id && !button)
        m_engine.throwError(QStringLiteral("there is no command “%1”").arg(name));
    else if (result == E_ACCESSDENIED || result == NotHandled)
        m_engine.throwError(QStringLiteral("“%1” can't run here and now").arg(name));
    else if (FAILED(result))
        m_engine.throwError(QStringLiteral("“%1” failed").arg(name));
}

// Answers enabled, checked, value and caption. The button is asked only if the command doesn't
// know its state, and the error comes only if there is neither number nor button. A command with a
// number but no known state and no button answers with what stateOf gave.
QJSValue ScriptEngine::commandState(const QString &name)
{
    const uint32_t id = numberOf(name);
    CommandState state = id ? stateOf(CommandCall::here(id)) : CommandState();
    if (const KCommand *button = state.known ? nullptr : buttonOf(name)) {
        state.enabled = button->isEnabled();
        state.checked = button->checkedHint();
        state.caption = button->text();
        if (const auto *list = qobject_cast<const KComboBoxCommand *>(button))
            state.text = list->selectedText();
        else if (const auto *number = qobject_cast<const KxSpinboxCommand *>(button))
            state.value = qRound(number->getValue());
    } else if (!id) {
        m_engine.throwError(QStringLiteral("there is no command “%1”").arg(name));
        return QJSValue();
    }
    QJSValue answer = m_engine.newObject();
    answer.setProperty(QStringLiteral("enabled"), state.enabled);
    answer.setProperty(QStringLiteral("checked"), state.checked);
    // One property for both kinds: the chosen text of a list if there is any, otherwise the
    // number.
    answer.setProperty(QStringLiteral("value"), state.text.isEmpty() ? QJSValue(state.value) : QJSValue(state.text));
    answer.setProperty(QStringLiteral("caption"), state.caption);
    return answer;
}

// Notes which member answered no object, as in "Shape.Parent", so that messageOf can name it when
// the script goes on to use the null. Any other answer clears the note, or a later error would be
// blamed on the wrong member.
QJSValue ScriptEngine::answerOf(IUnknown *object, const QString &name, const KVariant &value)
{
    const bool isNothing = value.vt == VT_UNKNOWN && !value.punkVal;
    const Interface *face = isNothing ? Interface::of(object) : nullptr;
    m_nothing = face ? face->displayName() + QLatin1Char('.') + name : QString();
    return toScript(value);
}

QJSValue ScriptEngine::toScript(const VARIANT &value)
{
    // Elements go through toScript themselves, so objects in a list become proxies and lists may
    // contain lists.
    if (value.vt & VT_ARRAY) {
        QJSValue list = m_engine.newArray();
        quint32 count = 0;
        for (const KVariant &item : elementsOf(value))
            list.setProperty(count++, toScript(item));
        return list;
    }
    // IDispatch derives from IUnknown, so punkVal serves for both kinds. An object that is null
    // goes on as a plain value.
    IUnknown *object = value.vt == VT_UNKNOWN || value.vt == VT_DISPATCH ? value.punkVal : nullptr;
    if (!object)
        return m_engine.toScriptValue(m_objects.toOutside(value));
    const int number = m_objects.numberOf(object);
    // The handler in the prelude keeps this, and the shared pointer lets go of the number when the
    // last holder is collected. Until then the number stands for this object.
    const ObjectUse use = std::make_shared<ObjectTable::Use>(&m_objects, number);
    // The handle of number n is child n, so the children must keep their order and none may be
    // removed. With three children and number 5, three more are added.
    while (m_handles.children().size() <= number)
        new QObject(&m_handles);
    // wrap looks for a proxy already kept at the handle and makes one only if there is none.
    // Asking twice for the same object thus gives the same proxy, and scripts can compare with
    // ===.
    return m_wrap.call({ m_engine.newQObject(m_handles.children().at(number)), m_engine.toScriptValue(QVariant::fromValue(use)), number });
}

}
