#pragma once
#include "core/base/files.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/automation/macros/macro_store.h"

class KVynAddIns;

/// A file whose macros are there as long as the program runs: JavaScript, or a presentation with macros. Auto_Open runs
/// when it is loaded, Auto_Close before it goes. Nobody else writes the file meanwhile.
class KVynAddIn : public KCoreObject<vynoldapi::AddIn> {
    Z_MAP_BEGIN(KVynAddIn)
    Z_ITEM(vynoldapi::AddIn)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVynAddIns *all, KMacroStore *macros, const QString &path);
    virtual ~KVynAddIn();

    QString name() const; ///< of the file, without folder and ending
    bool isLoaded() const { return m_project && mayMacrosRun(); }
    /// Whoever set it up for each start was asked then. Another text raises the question again, as synchronised folders and shares bring what
    /// others write; only not from who looks after the computer. text: the digest of the macros that were trusted.
    void trust(const QString &text);
    MacroSource source() const
    {
        MacroSource own = m_source;
        own.project = m_project;
        return own;
    }

    MEMBERS_OF_AddIn

    /// For the next start: at once, as this one may end at any time.
    void store() const;

private:
    enum Trust { Undecided = -1, Refused = 0, Trusted = 1 };
    HRESULT load();
    HRESULT read();

    KMacroStore *m_macros = nullptr;
    QString m_path; ///< as it was given
    MacroSource m_source;
    zbase::tv_stdptr<IKMacroProject> m_project; ///< while it is loaded
    FileLock m_lock = NoFileLock;
    int m_trust = Undecided;
    QString m_trustedText;
    int m_registered = 0, m_autoLoad = 0;
};

/// By name. Which are registered, and which of them load at each start, stands in the user's settings.
class KVynAddIns : public KCoreObjectVector<vynoldapi::AddIns, vynoldapi::AddIn> {
    Z_MAP_BEGIN(KVynAddIns)
    Z_ITEM(vynoldapi::AddIns)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKApplication *application, KMacroStore *macros);

    MEMBERS_OF_AddIns
    void unloadAll();

private:
    /// Whether the file is there or not.
    HRESULT require(const QString &path, vynoldapi::AddIn **result);

    KMacroStore *m_macros = nullptr;
};
