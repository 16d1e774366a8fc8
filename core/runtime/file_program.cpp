/*
 * Starts other programs with the environment as it was before this one changed it. setOwnVariable
 * remembers the former values, PlainEnvironment swaps them in and out, and openInItsProgram holds
 * one until it returns, because a new process inherits the environment at its start.
 */
#include "core/runtime/file_program.h"

#include <QDesktopServices>
#include <QFile>
#include <QMap>
#include <QMimeDatabase>
#include <QUrl>

#include <gio/gio.h>

#include <memory>

// Null and empty differ: qgetenv answers null for a variable that isn't set, so null removes it
// again, while an empty value is set as such.
static void setVariable(const QByteArray &name, const QByteArray &value) { value.isNull() ? qunsetenv(name.constData()) : qputenv(name.constData(), value); }

/// As they were before.
static QMap<QByteArray, QByteArray> s_former;

void setOwnVariable(const char *name, const QByteArray &value)
{
    // Just the first call may store the former value. A second one would find our own value there
    // and take it for the original.
    if (!s_former.contains(name))
        s_former.insert(name, qgetenv(name));
    qputenv(name, value);
}

PlainEnvironment::PlainEnvironment()
{
    for (auto former = s_former.begin(); former != s_former.end(); ++former) {
        // The present value is read before it is overwritten, for the destructor to put back.
        m_own.append({ former.key(), qgetenv(former.key().constData()) });
        setVariable(former.key(), former.value());
    }
}

PlainEnvironment::~PlainEnvironment()
{
    for (const auto &[name, value] : m_own)
        setVariable(name, value);
}

std::function<bool(const QString &)> openInItsProgram = [](const QString &path) {
    const PlainEnvironment plain;
    // This desktop goes by names itself. Which programs people prefer, only it knows.
    if (qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(QLatin1Char(':')).contains(QLatin1String("KDE")))
        return QDesktopServices::openUrl(QUrl::fromLocalFile(path));
    const auto free = [](auto *object) { g_object_unref(object); };
    const QByteArray kind = QMimeDatabase().mimeTypeForFile(path).name().toUtf8();
    const std::unique_ptr<GAppInfo, decltype(free)> program(g_app_info_get_default_for_type(kind.constData(), false), free);
    const std::unique_ptr<GFile, decltype(free)> file(g_file_new_for_path(QFile::encodeName(path).constData()), free);
    // A list of one that lies on the stack; the launch doesn't take it over, and the file remains
    // with its pointer.
    GList files { file.get(), nullptr, nullptr };
    return program && g_app_info_launch(program.get(), &files, nullptr, nullptr);
};
