// What the shell's menus and dialogs ask about documents.
#include "core/base/strings.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/thread_pool.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/services/options.h"
#include "vyn/application/presentation/first_slide_picture.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/shell/application/qt_application.h"

#include <QFileInfo>

static KRecentFiles *recentFiles()
{
    return KVApplication::getInstance()->recentFiles();
}

static IKSettings *settings()
{
    return KVApplication::getInstance()->settings();
}

// Without a slide in front, or without a theme, the base class answers. Otherwise there are
// sixteen colors whose order is the contract, as callers know them by index: text 1 is 0, the
// accents are 4 to 9, the theme's own dark and light ones 12 to 15.
QVector<QColor> KxVynApplication::getActiveColorMapping()
{
    using C = drawing::Color;
    const auto slide = selection::slide();
    drawing::IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
    if (!theme)
        return KxApplication::getActiveColorMapping();
    const drawing::SchemeColorInterpreter scheme = theme->colorInterpreter();
    QVector<QColor> colors;
    // Those of the page, then the theme's own, which dark pages exchange.
    for (const C::SchemeColor color : { C::Text1, C::Background1, C::Text2, C::Background2, C::Accent1, C::Accent2,
             C::Accent3, C::Accent4, C::Accent5, C::Accent6, C::Hyperlink, C::FollowedHyperlink, C::Dark1, C::Light1, C::Dark2, C::Light2 })
        colors.append(scheme.toRgb(C(color)));
    return colors;
}

// Also sees to the first slide pictures of the open presentations, so it does more than read. The
// paths keep the order of the core's list: an index in the result is valid for
// recentFiles()->fileAt, which opening and removing rely on.
QStringList KxVynApplication::recentFileList()
{
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (int i = 0; i < int(open->GetCount()); ++i)
        keepFirstSlidePicture(open->presentationAt(i));
    QStringList paths;
    for (int i = 0; i < int(recentFiles()->GetCount()); ++i)
        paths.append(recentFiles()->fileAt(i)->path());
    return paths;
}

void KxVynApplication::openRecentFile(const QString &path)
{
    VynOpenArgs args;
    // A path that isn't listed gives -1 and is opened for writing; a listed one keeps its
    // read-only mark.
    const int index = recentFileList().indexOf(path);
    args.readOnly = index >= 0 && recentFiles()->fileAt(index)->isReadOnly();
    KVApplication::getInstance()->presentations()->startOpening(path, args, [this, path](KVPresentation *opened) {
        // Whether the file exists is looked up in the background, since that can take long on a
        // network drive. The function it returns is empty if the file is there; otherwise it takes
        // the path off the list.
        const auto look = [this, path]() -> std::function<void()> {
            return QFileInfo::exists(path) ? std::function<void()>() : [this, path] { removeRecentFile(path); };
        };
        if (!opened)
            inBackground(this, look, path);
    });
}

void KxVynApplication::removeRecentFile(const QString &path)
{
    // Looked up anew, as the list may have changed since somebody saw it. A path that is gone is
    // no error.
    const int index = recentFileList().indexOf(path);
    if (index >= 0)
        recentFiles()->fileAt(index)->Delete();
}

void KxVynApplication::setRecentFilesMaximum(int count)
{
    recentFiles()->put_Maximum(count);
}

void KxVynApplication::openDocumentFromParams(const QString &path, const QMap<QString, QString> &parameters)
{
    VynOpenArgs args;
    // A missing or unreadable value becomes 0, which opens the document for writing.
    args.readOnly = parameters.value(QStringLiteral("readonly")).toInt() != 0;
    KVApplication::getInstance()->presentations()->startOpening(path, args);
}

void KxVynApplication::getAutoSaveFilePath(zbase::tv_wstring *path)
{
    *path = KVApplication::getInstance()->autoRecoverFolder();
}

void KxVynApplication::setAutoSaveFilePath(const QString &path)
{
    const zbase::tv_bstr folder(path);
    KVApplication::getInstance()->options()->put_AutoRecoverFilePath(folder.get());
}

void KxVynApplication::setBackupMode(int mode, int minutes)
{
    KVApplication::getInstance()->setBackupMode(mode, minutes);
}

int KxVynApplication::GetBackupKeepCacheDays()
{
    return settings()->number(Setting::BackupKeepCacheDays);
}

void KxVynApplication::setBackupKeepCacheDays(int days)
{
    KVApplication::getInstance()->options()->put_BackupKeepCacheDays(days);
}
