/*
 * Keeps the list of add-ins and reads, clears with Gate and runs their macros. An add-in enters
 * through Add or, from the user's settings, through LoadRegistered; both use require, which finds
 * it by name or makes it. Loading reads the file, asks Gate for a Pass, hands that to the engine
 * and runs Auto_Open; unloading runs Auto_Close and drops the project. The settings keep the path,
 * the auto-load flag and a hash of the allowed text, so the next start can recognise it. Macros
 * may change the list while they run.
 */
#include "vyn/automation/macros/add_ins.h"

#include "core/base/answer.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/list_place.h"
#include "core/base/real_path.h"
#include "core/base/strings.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/settings_store.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>

#include <sys/stat.h>
#include <unistd.h>

using zbase::tv_stdptr;

static const QString kGroup = QStringLiteral("6.0/vyn/AddIns"), kPath = QStringLiteral("Path"), kAutoLoad = QStringLiteral("AutoLoad"),
                     kText = QStringLiteral("Text");

// ---- One ----

void KVynAddIn::init(KVynAddIns *all, KMacroStore *macros, const QString &path)
{
    m_macros = macros;
    m_path = path;
    m_lock = _XFileLockWrite(wstr(path));
    // Its parent is the application: a collection would never let it go.
    _Create(all->GetApplication(), all->GetParent());
}

KVynAddIn::~KVynAddIn()
{
    // Both values mean that no lock is held. The add-in is set up even then, so there may be
    // nothing to unlock.
    if (m_lock != NoFileLock && m_lock != FileLockFailed)
        _XFileUnlockWrite(m_lock);
}

QString KVynAddIn::name() const
{
    // Only the last ending goes: "tools.v2.js" is named "tools.v2".
    return QFileInfo(m_path).completeBaseName();
}

HRESULT KVynAddIn::get_FullName(BSTR *result)
{
    // The string is made only if there is somewhere to put it; otherwise nobody would free it.
    return answer(result, result ? bstrFrom(m_path) : nullptr);
}

HRESULT KVynAddIn::get_Name(BSTR *result)
{
    return answer(result, result ? bstrFrom(name()) : nullptr);
}

HRESULT KVynAddIn::get_Path(BSTR *result)
{
    return answer(result, result ? bstrFrom(QDir::toNativeSeparators(QFileInfo(m_path).absolutePath())) : nullptr);
}

HRESULT KVynAddIn::get_Registered(int32_t *result)
{
    return answer(result, m_registered);
}

HRESULT KVynAddIn::put_Registered(int32_t value)
{
    m_registered = value;
    store();
    return S_OK;
}

HRESULT KVynAddIn::get_AutoLoad(int32_t *result)
{
    return answer(result, m_autoLoad);
}

HRESULT KVynAddIn::put_AutoLoad(int32_t value)
{
    // Each start would trust it, whoever wished that.
    if (value && !m_autoLoad && !Gate::ask(RunningMacros::owner(), Wish::RunAtEachStart, m_path))
        return E_ACCESSDENIED;
    m_autoLoad = value;
    // Auto-load needs a settings entry, and store writes one only for a registered add-in. So
    // switching it on registers too, while switching it off leaves the registration as it was.
    return put_Registered(value ? 1 : m_registered);
}

void KVynAddIn::store() const
{
    KSettingsStore &settings = KSettingsStore::user();
    // The name is the key, not the path: /a/Tools.js and /b/Tools.js would share one entry.
    const QString group = kGroup + QLatin1Char('/') + name();
    // Removed first, so that an add-in no longer registered leaves nothing behind.
    settings.removeGroup(group);
    if (!m_registered)
        return;
    settings.setValue(group, kPath, m_path);
    settings.setValue(group, kAutoLoad, m_autoLoad ? 1 : 0);
    settings.setValue(group, kText, m_trustedText);
}

HRESULT KVynAddIn::get_MacroTrust(int32_t *result)
{
    // While undecided, the result isn't written.
    if (m_trust == Undecided)
        return S_FALSE;
    if (result)
        *result = m_trust;
    return S_OK;
}

void KVynAddIn::trust(const QString &text)
{
    // This is the hash that store saved, not the macros; load compares it with the hash of what
    // the file holds by then.
    m_trustedText = text;
    if (macroSecurityLevel() == AskAboutMacros) // the other levels answer by themselves
        m_trust = Trusted;
}

HRESULT KVynAddIn::get_Loaded(int32_t *result)
{
    return answer(result, isLoaded());
}

HRESULT KVynAddIn::put_Loaded(int32_t value)
{
    // Loading twice does nothing, so Auto_Open isn't run again.
    if (value)
        return isLoaded() ? S_OK : load();
    QString problem;
    // Needs the project, so it runs before the reset. A problem in it doesn't keep the add-in
    // loaded.
    if (isLoaded())
        m_project->run(QStringLiteral("Auto_Close"), nullptr, nullptr, &problem);
    m_project.reset();
    return S_OK;
}

HRESULT KVynAddIn::read()
{
    const QFileInfo file(m_path);
    m_source = { MacroSource::OfAddIn, file.fileName(), file.absoluteFilePath(), {}, Asker::ofAddIn(file.absoluteFilePath()) };
    // A .js file is the source itself, read as UTF-8. Anything else is opened as a presentation
    // and its macros are taken out.
    if (file.suffix().compare(QLatin1String("js"), Qt::CaseInsensitive) == 0) {
        QFile text(m_path);
        if (!openToRead(text))
            return STG_E_FILENOTFOUND;
        m_source.text = QString::fromUtf8(text.readAll());
        return S_OK;
    }
    OpenFreePresentationFileHelper presentation;
    const HRESULT hr = presentation.read(m_path, nullptr);
    if (SUCCEEDED(hr))
        m_source.text = macrosOf(presentation.document());
    return hr;
}

/// Whether nobody but who looks after the computer can have put it there. For who always works as he does, all files look so.
static bool isOfAdministrator(const QString &path)
{
    const QString real = placeWithoutLinks(path);
    if (real.isEmpty() || !::getuid() || !knowsItsWriters(real))
        return false;
    // Goes from the file up to the root, since whoever may write to a folder can replace what lies
    // in it. For /opt/x/tools.js that is the file, /opt/x, /opt and /.
    for (QString place = real;; place = QFileInfo(place).path()) {
        struct stat facts {};
        // Owned by user 0, not writable for everyone, and writable for a group only if that is
        // group 0: mode 775 passes with group 0 and fails with another. A place that can't be
        // examined fails too.
        if (::stat(QFile::encodeName(place).constData(), &facts) || facts.st_uid || facts.st_mode & S_IWOTH || (facts.st_mode & S_IWGRP && facts.st_gid))
            return false;
        if (place == QLatin1String("/"))
            return true;
    }
}

HRESULT KVynAddIn::load()
{
    HRESULT hr = read();
    if (FAILED(hr))
        return hr;
    // Without an engine or macros it ends here, before anybody is asked.
    if (!m_macros->engine() || m_source.text.isEmpty())
        return E_FAIL;
    const QString now = QString::fromLatin1(QCryptographicHash::hash(m_source.text.toUtf8(), QCryptographicHash::Sha256).toHex());
    // An earlier consent holds for the text it was given to. With another hash the add-in itself
    // becomes the asker again, unless isOfAdministrator vouches for the file.
    if (m_trust == Trusted && m_trustedText != now && !isOfAdministrator(m_path))
        m_trust = Undecided;
    // Who refused may think better of it; or a script asked while nobody was there.
    const Pass text = Gate::ask(m_trust == Trusted && mayMacrosRun() ? Asker::people() : m_source.owner, Wish::RunMacros, m_source.text);
    m_trust = text ? Trusted : Refused;
    if (!text)
        return E_ACCESSDENIED;
    if (macroSecurityLevel() == AskAboutMacros) // at others nobody is asked, and people may go back to that
        m_trustedText = now;
    // Saves the new hash; for an add-in that isn't registered this writes nothing.
    store();
    QString problem;
    hr = m_macros->engine()->load(text, m_source.owner, m_source.name, mayMacrosRun, m_project.put(), &problem);
    if (SUCCEEDED(hr))
        m_project->run(QStringLiteral("Auto_Open"), nullptr, nullptr, &problem);
    // The problem may come from loading or from Auto_Open. The result is that of loading alone, so
    // an add-in whose Auto_Open fails stays loaded.
    if (!problem.isEmpty())
        zrt::reportProblem(withNames(QCoreApplication::translate("vyn_vynuil", "The add-in “%1” doesn't work: %2"), { name() }, { problem }));
    return hr;
}

// ---- All ----

void KVynAddIns::init(IKApplication *application, KMacroStore *macros)
{
    m_macros = macros;
    _Create(application, application);
}

HRESULT KVynAddIns::get_Count(int32_t *result)
{
    return answer(result, GetCount());
}

HRESULT KVynAddIns::Item(VARIANT index, vynoldapi::AddIn **result)
{
    const VariantArg argument(index);
    if (!result || argument.isMissing() || (!argument.isNumber() && !argument.isText()))
        return E_INVALIDARG;
    vynoldapi::AddIn *found = nullptr;
    if (argument.isNumber()) {
        found = itemAt(uint32_t(listPlace(argument.toLong())));
    } else {
        const QString wanted = toQString(argument.toBstr());
        for (uint32_t i = 0; !found && i < GetCount(); ++i) {
            if (static_cast<KVynAddIn *>(itemAt(i))->name().compare(wanted, Qt::CaseInsensitive) == 0)
                found = itemAt(i);
        }
    }
    if (!found)
        return argument.isNumber() ? E_INVALIDARG : DISP_E_BADINDEX;
    // The list keeps its own reference; the caller gets one more to release.
    found->AddRef();
    *result = found;
    return S_OK;
}

HRESULT KVynAddIns::Add(BSTR fileName, vynoldapi::AddIn **result)
{
    if (!fileName || !result)
        return E_INVALIDARG;
    const QString path = bstrToQString(fileName);
    if (QFileInfo(path).completeBaseName().isEmpty()) // ".js": its settings would be those of all
        return E_INVALIDARG;
    tv_stdptr<vynoldapi::AddIn> known;
    // A missing file is accepted if an add-in of that name is listed already; require then returns
    // that one.
    if (!QFileInfo::exists(path) && FAILED(Item(KVariant(QFileInfo(path).completeBaseName()), known.put())))
        return STG_E_FILENOTFOUND;
    return require(path, result);
}

HRESULT KVynAddIns::require(const QString &path, vynoldapi::AddIn **result)
{
    const QString name = QFileInfo(path).completeBaseName();
    // Found by name alone, so a file of the same name in another folder gives the add-in already
    // listed. The result must not be null here, as it is written below.
    if (SUCCEEDED(Item(KVariant(name), result)))
        return S_OK;
    auto *made = zbase::KComObject<KVynAddIn>::create();
    made->init(this, m_macros, path);
    uint32_t place = 0;
    // Keeps the list sorted by name without regard to capitals: Beta goes between Alpha and gamma.
    while (place < GetCount() && static_cast<KVynAddIn *>(itemAt(place))->name().compare(name, Qt::CaseInsensitive) <= 0)
        ++place;
    insertItem(place, made);
    *result = made;
    return S_OK;
}

HRESULT KVynAddIns::Remove(VARIANT index)
{
    tv_stdptr<vynoldapi::AddIn> found;
    if (FAILED(Item(index, found.put())))
        return E_FAIL;
    found->put_AutoLoad(0); // before its Auto_Close, which may end the program
    found->put_Registered(0);
    found->put_Loaded(0);
    // Removed by pointer and not by index, since Auto_Close may have shifted the places.
    removeItem(found.get());
    return S_OK;
}

HRESULT KVynAddIns::LoadRegistered()
{
    KSettingsStore &store = KSettingsStore::user();
    for (const QString &name : store.subgroups(kGroup)) {
        const QString group = kGroup + QLatin1Char('/') + name, path = store.value(group, kPath).toString();
        tv_stdptr<vynoldapi::AddIn> addIn;
        // Its folder may come back, on a server or a stick.
        if (path.isEmpty() || FAILED(require(path, addIn.put())))
            continue;
        if (store.value(group, kAutoLoad).toString() == QLatin1String("1")) {
            // Must come before put_AutoLoad, which stores at once and would otherwise overwrite
            // the saved hash with an empty one.
            static_cast<KVynAddIn *>(addIn.get())->trust(store.value(group, kText).toString());
            addIn->put_AutoLoad(1);
            addIn->put_Loaded(1); // it may uninstall itself
        } else {
            addIn->put_Registered(1);
        }
    }
    // One add-in that fails to load doesn't stop the others or the start.
    return S_OK;
}

void KVynAddIns::unloadAll()
{
    // Only the projects end; the settings aren't touched here, so the next start can bring the
    // add-ins back.
    for (uint32_t i = 0; i < GetCount(); ++i)
        itemAt(i)->put_Loaded(0);
}
