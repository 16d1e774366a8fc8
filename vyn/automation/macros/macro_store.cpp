#include "vyn/automation/macros/macro_store.h"

#include "core/app/dialog/message_box.h"
#include "core/base/budget.h"
#include "core/base/files.h"
#include "core/base/module_loader.h"
#include "core/base/strings.h"
#include "core/layer/document_rights.h"
#include "core/runtime/dirs.h"
#include "core/runtime/name_list.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/macros/add_ins.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

using zbase::tv_stdptr;

static QString tr(const char *text)
{
    return QCoreApplication::translate("vyn_vynuil", text);
}

KMacroStore &KMacroStore::instance()
{
    return static_cast<ScriptApplication *>(KVApplication::getInstance())->macros();
}

QString KMacroStore::userFolder()
{
    return zrt::dirs::userData() + QStringLiteral("/macros");
}

MacroSource KMacroStore::usualFile()
{
    return { MacroSource::OfUser, QStringLiteral("Macros.js"), userFolder() + QStringLiteral("/Macros.js"), {} };
}

static MacroSource macrosIn(KVPresentation *presentation)
{
    KPresentation *document = presentation ? presentation->coreDocument() : nullptr;
    const QString path = presentation ? presentation->fullPath() : QString();
    MacroSource source { MacroSource::OfPresentation, QFileInfo(path).fileName(), presentation && presentation->hasFile() ? path : QString(),
        document ? macrosOf(document) : QString(), Asker::of(presentation) };
    source.presentation = document ? document->identity() : QString();
    source.arrival = document ? arrivalOf(document) : QString();
    return source;
}

/// Those of the whole presentation, then those of its pages.
static void addMacrosOf(KVPresentation *presentation, QVector<MacroSource> &all)
{
    constexpr int64_t Most = 50000000; // letters
    Budget texts(Most);
    const Budget::Use counted(&texts);
    MacroSource source = macrosIn(presentation);
    all.append(source);
    const auto *window = presentation ? dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow()) : nullptr;
    const std::vector<ISlide *> slides = window ? window->selection()->GetSelectedSlides() : std::vector<ISlide *>();
    const std::vector<ISlideBase *> selected(slides.begin(), slides.end());
    for (ISlideBase *page : presentation && presentation->coreDocument() ? allPages(presentation->coreDocument()) : std::vector<ISlideBase *>()) {
        source.text = macrosOf(page);
        if (!Budget::take(source.text.size()))
            break;
        source.arrival = arrivalOf(page);
        source.page = source.text.isEmpty() && !std::count(selected.begin(), selected.end(), page) ? QString() : macroModuleOf(page);
        if (!source.page.isEmpty())
            all.append(source);
    }
}

static QString textOfFile(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QVector<MacroSource> KMacroStore::sources(bool withEmpty) const
{
    QVector<MacroSource> all;
    addMacrosOf(m_application->activePresentation(), all);
    KVPresentations *open = m_application->presentations();
    for (uint32_t i = 0; i < open->GetCount(); ++i) {
        if (open->presentationAt(i) != m_application->activePresentation())
            addMacrosOf(open->presentationAt(i), all);
    }
    tv_stdptr<vynoldapi::AddIns> addIns;
    forScripts(m_application)->get_AddIns(addIns.put());
    for (uint32_t i = 0; addIns && i < addIns->GetCount(); ++i) {
        if (const auto *addIn = dynamic_cast<KVynAddIn *>(addIns->GetItem(i)); addIn && addIn->isLoaded())
            all.append(addIn->source());
    }
    const QDir folder(userFolder());
    for (const QFileInfo &file : folder.entryInfoList({ QStringLiteral("*.js") }, QDir::Files | QDir::Readable, QDir::Name))
        all.append({ MacroSource::OfUser, file.fileName(), file.filePath(), textOfFile(file.filePath()) });
    const auto isLeftOut = [=](const MacroSource &source) {
        return source.text.isEmpty() && (!withEmpty || source.name.isEmpty() || source.kind == MacroSource::OfAddIn);
    };
    all.erase(std::remove_if(all.begin(), all.end(), isLeftOut), all.end());
    return all;
}

IKMacroEngine *KMacroStore::engine()
{
    if (!std::exchange(m_wasLoaded, true)) {
        KModule module(QStringLiteral("vynapi"));
        const auto make = module.resolve<VynMacroEngineFunction>("VynMacroEngine");
        m_engine = make ? make() : nullptr;
    }
    return m_engine;
}

/// Macros that run others, which may lead back to themselves.
class Nesting {
public:
    Nesting() { ++s_depth; }
    ~Nesting() { --s_depth; }
    Nesting(const Nesting &) = delete;

    /// Each level has an engine and a piece of the stack.
    static bool isTooDeep() { return s_depth > 16; }
    static bool isAnyRunning() { return s_depth > 0; }

private:
    static int s_depth;
};
int Nesting::s_depth = 0;

static std::vector<tv_stdptr<KVPresentation>> openOnes(KVPresentations *presentations)
{
    std::vector<tv_stdptr<KVPresentation>> all;
    for (uint32_t i = 0; i < presentations->GetCount(); ++i)
        all.emplace_back(presentations->presentationAt(i));
    return all;
}

/// Of those that came since. Nobody can take back what a failed macro did to them, and the next one would go on from there.
static void closeUnseen(KVPresentations *presentations, const std::vector<tv_stdptr<KVPresentation>> &before)
{
    for (const tv_stdptr<KVPresentation> &one : openOnes(presentations)) {
        const bool isClosed = one->IsDestroyed(); // by one before it
        if (isClosed || one->documentWindows()->GetCount() || one->showWindows()->GetCount() || std::count(before.begin(), before.end(), one))
            continue;
        if (one->autoSave().hasMore())
            one->autoSave().backUp(); // it may be the work of hours
        one->Close(VARIANT_FALSE);
    }
}

/// What a yes is about: macros may run what stands on their page, so one that came from elsewhere counts by itself, whatever others with the
/// same text may do. On all other pages runs what people write or allow.
static QString textToTrust(const Asker &asker, const MacroSource &source)
{
    const bool isKnown = source.page.isEmpty() || (source.arrival.isEmpty() && Gate::wasAllowed(asker, Wish::RunMacros, source.text));
    return isKnown ? source.text : source.text + QLatin1String("\n// ") + source.arrival;
}

/// With one question for the pages that have these macros now, which names them. Those that it has no room for ask for themselves.
static Pass askFor(const MacroSource &source, const KMacroStore &store)
{
    QStringList texts { textToTrust(source.owner, source) }, pages { source.page };
    const bool asksForPages = !source.page.isEmpty() && !Gate::isAllowed(source.owner, Wish::RunMacros, texts.first());
    for (const MacroSource &other : asksForPages ? store.sources() : QVector<MacroSource>()) {
        const QString text = textToTrust(source.owner, other);
        if (other.page.isEmpty() || other.page == source.page || !other.owner.isItself(source.owner) || other.text != source.text || Gate::isAllowed(other.owner, Wish::RunMacros, text))
            continue;
        if (pages.join(QLatin1String(", ")).size() + 2 + other.page.size() > 2 * NameLine)
            break;
        texts.append(text);
        pages.append(other.page);
    }
    const QString from = templateOfArrival(source.arrival, source.text); // people trust their own file, and may not know what else it holds
    return Gate::ask(source.owner.withPage(from.isEmpty() ? pages.join(QLatin1String(", ")) : from), Wish::RunMacros, texts).first();
}

HRESULT KMacroStore::run(
    const MacroSource &source, const QString &macro, const SAFEARRAY *arguments, VARIANT *result, QString *problem)
{
    const Nesting nesting;
    if (nesting.isTooDeep()) {
        *problem = QStringLiteral("%1: the macro “%2” runs itself again and again").arg(source.name, macro);
        return E_FAIL;
    }
    if (!engine())
        return E_FAIL;
    if (!mayDo(m_application->activePresentation(), RightRunMacros))
        return E_ACCESSDENIED;
    const Pass text = source.project ? Pass() : askFor(source, *this);
    if (!text && !source.project)
        return E_ACCESSDENIED;
    HRESULT hr = S_OK;
    const std::vector<tv_stdptr<KVPresentation>> before = openOnes(m_application->presentations());
    const KVApplication::MacroStep step(m_application, tr("Run Macro %1").arg(macro));
    tv_stdptr<IKMacroProject> project = source.project;
    const auto isOver = [&](const Listening &other) { return other.source.isSamePlace(source) && !(other.source.project->isListening() && mayListen(other.source, *other.macros)); };
    m_listening.erase(std::remove_if(m_listening.begin(), m_listening.end(), isOver), m_listening.end());
    const auto known = std::find_if(m_listening.begin(), m_listening.end(), [&](const Listening &other) {
        return other.source.isSamePlace(source) && areMacrosSame({ macro }, other.source.text, source.text);
    });
    if (known != m_listening.end())
        project = known->source.project;
    const auto macros = known != m_listening.end() ? known->macros : std::make_shared<QStringList>();
    const bool isNew = !project;
    if (isNew)
        hr = engine()->load(text, source.owner, source.title(), [this, source, macros] { return mayListen(source, *macros); }, project.put(), problem);
    const int lastListener = project ? project->lastListener() : 0;
    if (SUCCEEDED(hr))
        hr = project->run(macro, arguments, result, problem);
    if (project && project->lastListener() != lastListener && !macros->contains(macro))
        macros->append(macro);
    if (isNew && project && project->isListening()) {
        m_listening.append({ source, macros });
        m_listening.last().source.project = project;
    }
    if (!problem->isEmpty())
        closeUnseen(m_application->presentations(), before);
    return hr;
}

static ISlideBase *pageOf(KPresentation *presentation, const QString &module)
{
    const std::vector<ISlideBase *> pages = allPages(presentation);
    const auto found = std::find_if(pages.begin(), pages.end(), [&](ISlideBase *page) { return macroModuleOf(page) == module; });
    return found == pages.end() ? nullptr : *found;
}

bool KMacroStore::mayListen(const MacroSource &source, const QStringList &macros) const
{
    // A stranger's may hide what they call.
    if (source.kind == MacroSource::OfUser)
        return areMacrosSame(macros, source.text, textOfFile(source.path));
    KVPresentation *presentation = m_application->presentations()->findByIdentity(source.presentation);
    if (!presentation) // what people have open now is no matter of its own
        return false;
    ISlideBase *page = source.page.isEmpty() ? nullptr : pageOf(presentation->coreDocument(), source.page);
    const QString now = page ? macrosOf(page) : source.page.isEmpty() ? macrosOf(presentation->coreDocument()) : QString();
    const Asker asker = Asker::of(presentation);
    return now == source.text && Gate::isAllowed(asker, Wish::RunMacros, textToTrust(asker, source));
}

void KMacroStore::endListening(bool all)
{
    const auto isOver = [&](const Listening &own) { return all || !mayListen(own.source, *own.macros); };
    m_listening.erase(std::remove_if(m_listening.begin(), m_listening.end(), isOver), m_listening.end());
}

static QString s_problem;

const QString &KMacroStore::lastProblem()
{
    return s_problem;
}

/// A macro among those that came with the same page, wherever that is copied.
static QString nameWithPage(const MacroSource &source, const QString &macro) { return source.arrival + QLatin1Char('.') + macro; }

/// Whether a button and the macro that it finds belong together: what came along with one page, or with the whole file. What people bring or write there
/// is theirs, and buttons may have guessed the name. isOfPage: the button names the page of the macro.
static bool belongTogether(GuestMacro button, const MacroSource &source, const QString &macro, bool isOfPage)
{
    if (button == GuestMacro::None)
        return !isNewToButtons(source.arrival) && !Gate::wasAllowed(source.owner, Wish::OwnMacro, macro);
    return button == GuestMacro::WithPage && isOfPage && !source.arrival.isEmpty() && !Gate::wasAllowed(source.owner, Wish::OwnMacro, nameWithPage(source, macro));
}

HRESULT KMacroStore::run(const QString &wanted, const Asker &asker, const SAFEARRAY *arguments, VARIANT *result)
{
    s_problem.clear();
    QString name = wanted;
    const GuestMacro guest = takeGuestMark(&name);
    const int behindFile = name.indexOf(QLatin1Char('!')) + 1;
    const QString file = name.left(qMax(0, behindFile - 1));
    const QString inside = name.mid(behindFile);
    const QString module = inside.contains(QLatin1Char('.')) ? inside.section(QLatin1Char('.'), 0, 0) : QString();
    const QString macro = module.isEmpty() ? inside : inside.section(QLatin1Char('.'), 1);
    const auto isSame = [](const QString &name, const QString &wanted) { return name.compare(wanted, Qt::CaseInsensitive) == 0; };
    const auto isOfFile = [&](const MacroSource &source) { return file.isEmpty() || isSame(source.name, file) || isSame(source.fileModule(), file); };
    const auto isOfModule = [&](const MacroSource &source) { return module.isEmpty() || isSame(source.name, module) || isSame(source.module(), module); };
    QVector<MacroSource> all = sources();
    const auto isOwn = [&asker](const MacroSource &source) { return !asker.isPeople() && source.owner.isItself(asker); };
    const auto isOfPage = [&](const MacroSource &source) { return isOwn(source) && !module.isEmpty() && source.page == module; };
    if (!asker.isPeople()) // pages that came later take nothing away from the buttons that were there
        std::stable_partition(all.begin(), all.end(), [](const MacroSource &source) { return !cameWithPage(source.arrival); });
    std::stable_partition(all.begin(), all.end(), isOwn);
    std::stable_partition(all.begin(), all.end(), isOfPage); // the file may be called like one of its pages
    // People's buttons and shortcuts name the file of the macro: a presentation in front that bears the same name isn't meant.
    if (asker.isPeople() && !module.isEmpty())
        std::stable_partition(all.begin(), all.end(), [](const MacroSource &source) { return source.kind != MacroSource::OfPresentation; });
    const MacroSource *found = nullptr;
    for (const MacroSource &source : qAsConst(all)) {
        if (found && isOwn(*found) && !isOwn(source))
            break;
        // Those of a whole presentation lie in one module, whatever it is called.
        if (!isOfFile(source) || !(source.page.isEmpty() || isOfModule(source)) || !macroNames(source.text).contains(macro))
            continue;
        if (!found || (isOfModule(source) && !isOfModule(*found)))
            found = &source;
    }
    if (!found) {
        s_problem = QStringLiteral("finds no macro “%1”").arg(name);
        return E_FAIL;
    }
    // Macros guess nothing: whoever lets them run lets them do everything.
    const bool mayGuess = guest != GuestMacro::None || (isOwn(*found) && RunningMacros::owner().isPeople());
    const bool isForGuest = mayGuess && !belongTogether(guest, *found, macro, isOfPage(*found));
    const Wish wish = isForGuest ? Wish::RunMacroForGuest : Wish::RunMacroOfOthers;
    const QString whole = found->title() + QLatin1String(": ") + macro, target = guest == GuestMacro::None && isOwn(*found) ? macro : whole; // its own file may get another name
    const bool asks = (isForGuest || !isOwn(*found)) && !Gate::isAllowed(asker, wish, whole); // as earlier versions noted it
    if (asks && !Gate::ask(asker, wish, target))
        return E_ACCESSDENIED;
    return runForPeople(*found, macro, arguments, result);
}

HRESULT KMacroStore::runForPeople(const MacroSource &source, const QString &macro, const SAFEARRAY *arguments, VARIANT *result)
{
    QString problem;
    const HRESULT hr = run(source, macro, arguments, result, &problem);
    s_problem = problem.isEmpty() ? QString() : QStringLiteral("failed at ") + problem;
    // What runs it fails, too, and says the same.
    if (!problem.isEmpty() && !Nesting::isAnyRunning())
        m_application->showMessageBox(
            withNames(tr("The macro “%1” didn't get to its end:\n%2\n\nWhat it did until then can be undone."), { macro }, { problem }), BoxWarning);
    return hr;
}

// ---- Writing ----

/// Null when it has been closed. Who opened the file again meanwhile means the same.
static KVPresentation *presentationOf(const MacroSource &source, KVPresentations *open)
{
    KVPresentation *same = open->findByIdentity(source.presentation);
    return same ? same : open->findByPath(source.path);
}

/// page: its module, empty for the whole presentation. Within the caller's step.
static HRESULT putMacros(KPresentation *presentation, const QString &page, const QString &text)
{
    if (page.isEmpty())
        return setMacros(presentation, text);
    ISlideBase *found = pageOf(presentation, page);
    return found ? setMacros(found, text) : E_FAIL; // deleted meanwhile
}

/// Of macros that people add, as buttons may guess them.
static QStringList newNames(const MacroSource &source, const QString &text)
{
    const QStringList known = macroNames(source.text);
    QStringList added;
    for (const QString &macro : macroNames(text)) {
        if (known.contains(macro) || macro.endsWith(QLatin1String("_Click"))) // who writes "Send_Click" means the control "Send"
            continue;
        added.append(macro);
        if (!source.arrival.isEmpty())
            added.append(nameWithPage(source, macro));
    }
    return added;
}

HRESULT KMacroStore::write(const MacroSource &source, const QString &text)
{
    if (source.kind == MacroSource::OfUser) {
        QDir().mkpath(QFileInfo(source.path).path());
        return writeWholeFile(source.path, text.toUtf8());
    }
    KVPresentation *presentation = presentationOf(source, m_application->presentations());
    if (!presentation)
        return E_FAIL;
    // Changing a stranger's text is no trust in the rest of it.
    const Asker asker = Asker::of(presentation);
    const bool isTrusted = source.text.isEmpty() || Gate::wasAllowed(asker, Wish::RunMacros, textToTrust(asker, source));
    MacroSource written = source;
    written.text = text;
    const bool isPutBack = Gate::wasAllowed(asker, Wish::RunMacros, textToTrust(asker, written));
    KTransToolGuard step(&presentation->undo(), tr("Edit Macros"));
    const HRESULT hr = putMacros(presentation->coreDocument(), source.page, text);
    step.done = SUCCEEDED(hr);
    if (step.done)
        presentation->saving().areLossesAccepted = false; // the file may hold no macros
    if (step.done && !isPutBack)
        Gate::allow(asker, Wish::OwnMacro, newNames(source, text));
    if (step.done && isTrusted)
        Gate::allow(asker, Wish::RunMacros, source.arrival.isEmpty() ? text : textToTrust(asker, written));
    return hr;
}

void KMacroStore::setUnsaved(const MacroSource &source, const QString &text)
{
    KVPresentation *presentation = presentationOf(source, m_application->presentations());
    if (!presentation)
        return;
    const auto put = [presentation, source, text] {
        putMacros(presentation->coreDocument(), source.page, text);
        Gate::allow(Asker::of(presentation), Wish::OwnMacro, newNames(source, text));
    };
    presentation->autoSave().setPending(QLatin1String("macros ") + source.page, text.isNull() ? std::function<void()>() : put);
}

static MacroSource recordedMacros()
{
    const QString path = KMacroStore::userFolder() + QStringLiteral("/Recorded.js");
    return { MacroSource::OfUser, QStringLiteral("Recorded.js"), path, textOfFile(path) };
}

int KMacroStore::recordedCount() const
{
    return macroNames(recordedMacros().text).size();
}

HRESULT KMacroStore::keepRecorded(const QString &wanted, const QString &lines)
{
    const MacroSource source = recordedMacros();
    QString name = wanted;
    name.replace(QRegularExpression(QStringLiteral("[^\\p{L}\\p{Nd}_$]"), QRegularExpression::UseUnicodePropertiesOption), QStringLiteral("_"));
    if (name.isEmpty() || name[0].isDigit())
        name.prepend(QLatin1Char('_'));
    while (macroNames(source.text).contains(name))
        name += QLatin1Char('_');
    QString text = lines;
    text.replace(QLatin1String("$name"), name);
    return write(source, source.text.isEmpty() ? text : source.text + QLatin1Char('\n') + text);
}
