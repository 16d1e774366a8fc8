/*
 * Loads macro texts into projects, each with its own script engine, and runs macros by name. For
 * as long as the object made by a project's guard lives, the project is kept alive and its engine
 * is in s_running, which is how interrupt() finds the innermost one. Printed text waits in
 * s_printed until takePrinted() fetches it.
 */
#include "modules/vynapi/macro_engine.h"

#include "core/runtime/terminal.h"
#include "modules/vynapi/macro_watch.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"

#include <cstdio>

namespace script {

static ScriptEngine *s_running = nullptr;

/// The innermost macro is the one that people want to stop.
class Running {
public:
    explicit Running(ScriptEngine *engine)
        : m_outer(std::exchange(s_running, engine))
        , m_watch(engine)
    {
    }
    // Macros may run inside one another, so these objects must end in the reverse order of their
    // making.
    ~Running() { s_running = m_outer; }
    Running(const Running &) = delete;

private:
    ScriptEngine *const m_outer;
    const MacroWatch m_watch;
};

static QStringList s_printed;

/// Into the terminal, if there is one, and for who asks next.
static void printText(const QString &text)
{
    constexpr int Most = 1000;
    std::fprintf(stdout, "%s\n", qUtf8Printable(zrt::forTerminal(text)));
    s_printed.append(text);
    // The oldest goes first, so no more than 1000 texts wait here, however long a macro prints.
    if (s_printed.size() > Most)
        s_printed.removeFirst();
}

QString MacroEngine::takePrinted()
{
    return std::exchange(s_printed, {}).join(QLatin1Char('\n'));
}

MacroProject::MacroProject(IUnknown *application, const Asker &owner, const std::function<bool()> &mayListen)
    : m_engine(application, {}, printText)
{
    // An add-in may be unloaded while it handles an event.
    struct Hold {
        Hold(IKMacroProject *project, ScriptEngine *engine, const Asker &owner)
            : project(project)
            , running(engine)
            , wishes(owner)
        {
        }
        // Members are destroyed from last to first: running steps back from the engine before this
        // reference, maybe the project's last, is given up.
        const zbase::tv_stdptr<IKMacroProject> project;
        const Running running;
        const RunningMacros wishes;
    };
    m_engine.setGuard([this, owner] { return std::make_shared<Hold>(this, &m_engine, owner); });
    m_engine.listenOnlyWhile(mayListen);
    if (owner.isPeople())
        m_engine.allowFiles();
}

MacroProject::~MacroProject() = default;

HRESULT MacroProject::load(const QString &name, const QString &text, QString *problem)
{
    *problem = m_engine.run(text, name);
    return problem->isEmpty() ? S_OK : E_FAIL;
}

HRESULT MacroProject::run(const QString &macro, const SAFEARRAY *arguments, VARIANT *result, QString *problem)
{
    std::vector<KVariant> given;
    if (arguments) {
        // A borrowed wrapper for elementsOf(). It is never cleared, as the array still belongs to
        // the caller.
        VARIANT list {};
        list.vt = VT_ARRAY | VT_VARIANT;
        list.parray = const_cast<SAFEARRAY *>(arguments);
        for (KVariant &value : elementsOf(list))
            given.push_back(std::move(value));
    }
    KVariant answer;
    // False means that there is no such macro; one that ran and failed leaves its message in
    // problem.
    if (!m_engine.call(macro, given, &answer, problem))
        return DISP_E_MEMBERNOTFOUND;
    if (result)
        VariantCopy(result, &answer);
    return problem->isEmpty() ? S_OK : E_FAIL;
}

MacroEngine &MacroEngine::instance()
{
    static MacroEngine engine;
    return engine;
}

HRESULT MacroEngine::QueryInterface(const GUID &, void **out)
{
    if (out)
        *out = nullptr;
    return E_NOINTERFACE;
}

HRESULT MacroEngine::load(const Pass &text, const Asker &owner, const QString &name, const std::function<bool()> &mayListen, IKMacroProject **out, QString *problem)
{
    if (!text)
        return E_ACCESSDENIED;
    zbase::tv_stdptr<IUnknown> application;
    KVApplication::getInstance()->QueryInterface(iidOf<IUnknown>(), application.putVoid());
    const auto project = zbase::adoptPtr(zbase::KComObject<MacroProject>::create(application.get(), owner, mayListen));
    const HRESULT hr = project->load(name, text.target(), problem);
    if (SUCCEEDED(hr)) {
        // This reference is the caller's; project gives up its own on return. On failure out stays
        // untouched.
        project->AddRef();
        *out = project.get();
    }
    return hr;
}

// Tries each closing bracket in turn until the text up to it compiles; new Function() compiles
// without running it. For "function f() { return '}'; }" from 0, the first try ends at 24, inside
// the quotes, and fails; the next ends at 28, which is returned. Each try takes its whole length
// from left, and -1 means that no end was found or left ran out.
int MacroEngine::endOfFunction(const QString &text, int begin)
{
    // Nobody else knows for sure which brackets stand in texts, remarks and patterns. Up to one of these it makes no sense.
    qint64 left = 50000000; // letters to read: some seconds
    QJSEngine engine;
    QJSValue reads = engine.evaluate(QStringLiteral("text => { new Function('return ' + text) }"));
    for (int end = begin; (end = text.indexOf(QLatin1Char('}'), end) + 1) > 0 && (left -= end - begin) > 0;) {
        if (!reads.call({ text.mid(begin, end - begin) }).isError())
            return end;
    }
    return -1;
}

void MacroEngine::interrupt()
{
    if (s_running)
        s_running->interrupt();
}

}
