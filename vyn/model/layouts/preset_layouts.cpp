/*
 * Finds ready-made slides on disk by their numbered file names and inserts a chosen one into a
 * presentation. The name, such as presetLayout_3, is the key throughout: title, picture, preview
 * and slide file are looked up by it. The folder and the importer are static and shared by all
 * callers. Without an importer an insertion fails, while listing still works.
 */
#include "vyn/model/layouts/preset_layouts.h"

#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_collections.h"

#include <QCoreApplication>
#include <QDir>
#include <QMap>
#include <QSettings>

static QString s_root;
static KPresetCustomLayoutHelper::SlideImporter s_importer = nullptr;

void KPresetCustomLayoutHelper::setRoot(const QString &folder)
{
    s_root = folder;
}

void KPresetCustomLayoutHelper::setSlideImporter(SlideImporter importer)
{
    s_importer = importer;
}

/// "layout", "thumbnail" or "preview".
static QDir folderOf(const char *kind)
{
    const QString name = QLatin1String(kind);
    const QDir own(s_root + name + QStringLiteral("/wideLayout"));
    // Each kind falls back by itself: a root that has layout/wideLayout but no
    // thumbnail/wideLayout gives its own slides with the shipped pictures.
    if (!s_root.isEmpty() && own.exists())
        return own;
    const QString shipped = name == QLatin1String("layout")
        ? QStringLiteral("templates/Vyn Default Object/Preset Slide Layout/wideLayout")
        : QStringLiteral("presetLayout/%1/wideLayout").arg(name);
    return QDir(zrt::i18n::getFilePath(shipped, QString()));
}

/// Names by number.
static QMap<int, QString> numberedFiles(const char *kind, const QString &filter)
{
    // The map sorts by number, so 2 comes before 10, which sorting by name would reverse.
    // presetLayout_2 and presetLayout_02 share a key, and the one read later stays.
    QMap<int, QString> names;
    for (const QFileInfo &file : folderOf(kind).entryInfoList({ filter }, QDir::Files)) {
        const QStringList parts = file.completeBaseName().split(QLatin1Char('_'));
        // presetLayout_12 gives 12. More or fewer parts, another first part or a second part that
        // is no number give 0, and 0 is left out.
        const int number = parts.size() == 2 && parts.at(0) == QLatin1String("presetLayout") ? parts.at(1).toInt() : 0;
        if (number)
            names.insert(number, file.completeBaseName());
    }
    return names;
}

QString KPresetCustomLayoutHelper::getDesignName()
{
    return NamedText("PresetLayout").text();
}

QStringList KPresetCustomLayoutHelper::layoutNames()
{
    const QStringList pictures = numberedFiles("thumbnail", QStringLiteral("*.png")).values();
    QStringList names = numberedFiles("layout", QStringLiteral("*.pptx")).values();
    names.erase(
        std::remove_if(names.begin(), names.end(), [&](const QString &name) { return !pictures.contains(name); }),
        names.end());
    return names;
}

KThumbnailInfo KPresetCustomLayoutHelper::getLayoutInfo(const QString &name)
{
    KThumbnailInfo info;
    info.bPresetLayout = true;
    info.name = name;
    info.thumbPath = folderOf("thumbnail").filePath(name + QStringLiteral(".png"));
    info.previewPath = folderOf("preview").filePath(name + QStringLiteral(".png"));
    info.templatePath = folderOf("layout").filePath(name + QStringLiteral(".pptx"));
    return info;
}

QString KPresetCustomLayoutHelper::title(const QString &name)
{
    const QSettings names(
        zrt::i18n::getFilePath(QStringLiteral("presetLayout/names.ini"), QString()), QSettings::IniFormat);
    return QCoreApplication::translate("PresetLayout", names.value(QStringLiteral("names/") + name, name).toString().toUtf8().constData());
}

HRESULT KPresetCustomLayoutHelper::newPresetSlide(IPresentation *presentation, const QString &name, int position)
{
    if (!presentation || !s_importer || !layoutNames().contains(name))
        return E_FAIL;
    const HRESULT hr = s_importer(presentation, getLayoutInfo(name).templatePath, position);
    // The importer has put the slide at this position by now, so the same index finds it. After a
    // failed import another slide may stand there, and it is left alone.
    if (SUCCEEDED(hr))
        showHeadersFooters(presentation->slides()->item(position));
    return hr;
}
