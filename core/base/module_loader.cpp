#include "core/base/module_loader.h"
#include "core/base/strings.h"

#include <QDir>
#include <QMap>
#include <QMutex>

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>

namespace {

struct Module {
    void *handle = nullptr; ///< null: built in
    QMap<QByteArray, void *> entries;
    bool isThere = true; ///< a built-in one that was taken back stays in memory for its holders
};

struct Loader {
    QMutex mutex;
    QMap<QString, Module *> builtin;
    QMap<QString, Module *> loaded; ///< by file
    QMap<QString, QString> errors;
    QMap<QString, int> kept; ///< descriptors by file
    QString folder;
    void (*failureObserver)(const QString &) = nullptr;
};

Loader &loader()
{
    static auto *all = new Loader;
    return *all;
}

/// "plugins\PptxRW.dll" and "/pptxrw" are one module.
QString nameOf(const QString &path)
{
    QString name = QString(path).replace(QLatin1Char('\\'), QLatin1Char('/'));
    name = name.mid(name.lastIndexOf(QLatin1Char('/')) + 1);
    if (name.endsWith(QLatin1String(".dll"), Qt::CaseInsensitive))
        name.chop(4);
    return name;
}

/// With the lock held.
Module *builtinModule(const QString &path)
{
    Module *module = loader().builtin.value(nameOf(path).toLower());
    return module && module->isThere ? module : nullptr;
}

/// An update of the program, or its removal, puts other files in the place of those that fit to what runs, and work must
/// still be saved then. With the lock held.
void keepFiles(const QString &folder)
{
    for (const QFileInfo &file : QDir(folder).entryInfoList({ QStringLiteral("*.so") }, QDir::Files)) {
        const int descriptor = loader().kept.contains(file.filePath()) ? -1 : ::open(QFile::encodeName(file.filePath()).constData(), O_RDONLY | O_CLOEXEC);
        if (descriptor >= 0)
            loader().kept.insert(file.filePath(), descriptor);
    }
}

/// Where the file lies that had this name when we started. Empty when there was none.
QString keptFile(const QString &file)
{
    QMutexLocker lock(&loader().mutex);
    const int descriptor = loader().kept.value(file, -1);
    struct stat before, now;
    if (descriptor < 0 || ::fstat(descriptor, &before))
        return {};
    const bool isSame = !::stat(QFile::encodeName(file).constData(), &now) && now.st_ino == before.st_ino && now.st_dev == before.st_dev;
    return isSame ? file : QStringLiteral("/proc/self/fd/%1").arg(descriptor);
}

QString folderOf(const QString &path)
{
    // Only add-ons stand outside the folder of the modules, and they come with an absolute path.
    const QFileInfo file(QString(path).replace(QLatin1Char('\\'), QLatin1Char('/')));
    return file.isAbsolute() && file.dir().exists() && !file.dir().isRoot() ? file.path() : zbase::moduleFolder();
}

/// Which file our own code lies in now.
std::pair<quint64, qint64> ownFile()
{
    Dl_info info {};
    struct stat facts {};
    if (!dladdr(reinterpret_cast<const void *>(&loadModule), &info) || !info.dli_fname || ::stat(info.dli_fname, &facts) != 0)
        return {};
    return { facts.st_ino, facts.st_mtime };
}
const std::pair<quint64, qint64> s_startedFrom = ownFile();

/// Empty when no file of that name exists.
QString fileOf(const QString &path)
{
    const QString folder = folderOf(path), name = nameOf(path);
    for (const QString &form : { QStringLiteral("%1/lib%2.so"), QStringLiteral("%1/%2.so") }) {
        const QString file = form.arg(folder, name), kept = keptFile(file);
        if (!kept.isEmpty() || QFileInfo::exists(file))
            return kept.isEmpty() ? file : kept;
    }
    return {};
}

}

namespace zbase {

void registerBuiltinModule(const QString &name, std::initializer_list<ModuleEntry> entries)
{
    Loader &all = loader();
    QMutexLocker lock(&all.mutex);
    Module *&module = all.builtin[name.toLower()];
    if (!module)
        module = new Module;
    module->isThere = entries.size() > 0;
    module->entries.clear();
    for (const ModuleEntry &entry : entries)
        module->entries.insert(entry.name, entry.function);
}

void setModuleFolder(const QString &folder)
{
    QMutexLocker lock(&loader().mutex);
    loader().folder = folder;
    keepFiles(folder);
}

QString moduleFolder()
{
    QMutexLocker lock(&loader().mutex);
    if (loader().folder.isEmpty()) {
        loader().folder = zOwnModuleFolder() + QLatin1String("vyn");
        keepFiles(loader().folder);
    }
    return loader().folder;
}

void setModuleFailureObserver(void (*observer)(const QString &message))
{
    QMutexLocker lock(&loader().mutex);
    loader().failureObserver = observer;
}

bool moduleExists(const QString &name)
{
    {
        QMutexLocker lock(&loader().mutex);
        if (builtinModule(name))
            return true;
    }
    return !fileOf(name).isEmpty();
}

}

HMODULE loadModule(const QString &path)
{
    Loader &all = loader();
    const QString name = nameOf(path), folder = folderOf(path);
    QMutexLocker lock(&all.mutex);
    if (Module *module = builtinModule(path))
        return module;
    // Files are written in thousands of pieces, each of which asks for its module.
    if (Module *module = all.loaded.value(QStringLiteral("%1/lib%2.so").arg(folder, name)))
        return module;
    lock.unlock();
    const QString file = fileOf(path);
    lock.relock();
    if (Module *module = all.loaded.value(file))
        return module;
    if (file.isEmpty()) {
        all.errors[name] = QStringLiteral("There is no file \u201clib%1.so\u201d in \u201c%2\u201d.").arg(name, folder);
        return nullptr;
    }
    // Loading runs the module's own start, which may load others.
    lock.unlock();
    // A module that an update adds is of another build, which may take our objects for something else.
    const bool wasUpdated = file.startsWith(zbase::moduleFolder()) && keptFile(file).isEmpty() && ownFile() != s_startedFrom;
    void *handle = wasUpdated ? nullptr : dlopen(QFile::encodeName(file).constData(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    const QString error = wasUpdated ? QStringLiteral("The program was updated meanwhile. Save your work and start it again.")
        : handle                     ? QString()
                                     : QString::fromLocal8Bit(dlerror());
    lock.relock();
    if (!handle) {
        const QString message = QStringLiteral("\u201c%1\u201d can't be loaded: %2").arg(file, error);
        all.errors[name] = message;
        const auto observer = all.failureObserver;
        lock.unlock();
        if (observer)
            observer(message);
        return nullptr;
    }
    Module *&module = all.loaded[file];
    if (!module)
        module = new Module { handle, {} };
    return module;
}

static void *entryOf(HMODULE handle, const QByteArray &name)
{
    auto *module = static_cast<Module *>(handle);
    if (!module)
        return nullptr;
    return module->handle ? dlsym(module->handle, name.constData()) : module->entries.value(name);
}

QString moduleError(const QString &name)
{
    QMutexLocker lock(&loader().mutex);
    return loader().errors.value(nameOf(name));
}

QString getModulePath()
{
    Dl_info info {};
    // The address of anything in this shared object tells which file it came from.
    const bool isKnown = dladdr(reinterpret_cast<const void *>(&getModulePath), &info) && info.dli_fname;
    return isKnown ? QFileInfo(QFile::decodeName(info.dli_fname)).canonicalFilePath() : QString();
}

QString zOwnModuleFolder()
{
    const QString path = getModulePath();
    return path.isEmpty() ? QString() : QFileInfo(path).path() + QLatin1Char('/');
}

bool KModule::load()
{
    if (!m_module)
        m_module = loadModule(m_path);
    return isLoaded();
}

void *KModule::address(const char *name)
{
    return load() ? entryOf(m_module, name) : nullptr;
}
