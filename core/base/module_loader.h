#pragma once
// Modules: shared objects that are found by name and reached through named entries.
#include "core/base/types.h"

#include <QString>

#include <initializer_list>

namespace zbase {

struct ModuleEntry {
    const char *name;
    void *function;
};
/// Gives a function in the form that a module table keeps.
template <class Function>
ModuleEntry moduleEntry(const char *name, Function *function)
{
    return { name, reinterpret_cast<void *>(function) };
}

/// A module inside the program itself; found before any file. Tests put their fakes here. An empty list removes it.
void registerBuiltinModule(const QString &name, std::initializer_list<ModuleEntry> entries);

/// Where modules lie; first the folder "vyn" beside our own library.
void setModuleFolder(const QString &folder);
QString moduleFolder();

/// A module that can be found, without loading it.
bool moduleExists(const QString &name);

/// Hears of modules that are there but can't be loaded; those that are missing are their callers' business.
void setModuleFailureObserver(void (*observer)(const QString &message));

}

/// What a module can be asked for by its name.
#define MODULE_ENTRY extern "C" __attribute__((visibility("default")))

/// The last component of the path, without ".dll", is the name. Null when there is no such module or it doesn't load:
/// moduleError() then tells a person why. Modules are never unloaded.
HMODULE loadModule(const QString &path);
QString moduleError(const QString &name);

/// The shared object that this code is in.
QString getModulePath();
/// Its folder, with "/" at the end.
QString zOwnModuleFolder();

/// A module with the names of Qt's own loader.
class KModule {
public:
    explicit KModule(const QString &path) : m_path(path) { }
    bool load();
    bool isLoaded() const { return m_module != nullptr; }
    QString errorString() const { return moduleError(m_path); }

    template <class Function>
    Function *resolve(const char *name)
    {
        return reinterpret_cast<Function *>(address(name));
    }

private:
    void *address(const char *name);

    QString m_path;
    HMODULE m_module = nullptr;
};
