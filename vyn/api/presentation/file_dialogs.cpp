/*
 * Asks the user for file names through the shell service and then saves or opens presentations.
 * Both dialogs get their wishes as a map of strings and answer with another map, of which the file
 * names and, for saving, the chosen filter are read. Saving relies on one list of file types: its
 * order makes the filter text, the preselected entry and the way from the answer back to a format.
 * Cancelling gives S_FALSE, a missing shell service E_FAIL.
 */
#include "vyn/api/presentation/file_dialogs.h"

#include "core/app/dialog/file_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/markup/filter_service.h"
#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/presentation/presentations.h"
#include "vyn/api/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

/// "Presentation|*.pptx|Template|*.potx"
static QString saveFilter(const std::vector<const FileType *> &types)
{
    // Two entries for a type, text and pattern, so the pair at position n belongs to types[n].
    QStringList entries;
    for (const FileType *type : types)
        entries << text(type->description) << QLatin1Char('*') + QLatin1String(type->extension);
    return entries.join(QLatin1Char('|'));
}

// The order of fileTypes() is kept, as saveAsByUser takes positions in this list for filter
// numbers.
static std::vector<const FileType *> savedTypes()
{
    std::vector<const FileType *> types;
    for (const FileType &type : fileTypes()) {
        if (type.directions & FilterSave)
            types.push_back(&type);
    }
    return types;
}

/// What people would type: the title of the talk.
static QString proposedName(KVPresentation *presentation)
{
    int slides = 0;
    if (presentation->hasFile())
        return QFileInfo(presentation->fullPath()).completeBaseName();
    presentation->coreDocument()->slides()->getCount(&slides);
    const QString title = slides ? slideTitleText(presentation->coreDocument()->slides()->item(0)) : QString();
    constexpr int Longest = 60;
    // A run of control characters or of characters that Windows forbids in names becomes one
    // space: "Q1/Q2: plan?" ends as "Q1 Q2 plan". The last trimming is for a cut at 60 that leaves
    // a space at the end.
    static const QRegularExpression unfit(QStringLiteral("[\\x00-\\x1F/\\\\:*?\"<>|]+"));
    const QString name = QString(title).replace(unfit, QStringLiteral(" ")).simplified().left(Longest).trimmed();
    // Without a usable title, or with one whose leading dot would hide the file on some systems,
    // the presentation's own name is proposed.
    return name.isEmpty() || name.startsWith(QLatin1Char('.')) ? presentation->fullPath() : name;
}

HRESULT saveAsByUser(KVPresentation *presentation)
{
    KVApplication *application = presentation->application();
    const auto shell = application->shellService();
    if (!shell)
        return E_FAIL;
    const std::vector<const FileType *> types = savedTypes();
    const auto current = std::find_if(
        types.begin(), types.end(), [=](const FileType *type) { return type->format == presentation->format(); });
    // A format that isn't among the saved types preselects the first one.
    const int index = current == types.end() ? 0 : int(current - types.begin());
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Save As"));
    parameters.addString(QStringLiteral("InitialDir"),
        presentation->hasFile() ? QFileInfo(presentation->fullPath()).path()
                                : application->settings()->text(Setting::DefaultFileLocation));
    parameters.addString(QStringLiteral("DefaultFileName"), proposedName(presentation));
    parameters.addString(QStringLiteral("Filter"), saveFilter(types));
    parameters.addString(QStringLiteral("FilterIndex"), QString::number(index + 1));
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(SaveFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return S_FALSE;
    KSaveRequest request;
    request.saveAs = true;
    request.path = mapValue(answer.get(), u"FileNames");
    // Filters count from 1. A missing answer reads as 0, becomes -1 and thus a huge size_t, which
    // fails the test below and leaves format 0.
    const size_t chosen = size_t(mapValue(answer.get(), u"FilterIndex").toInt() - 1);
    request.format = chosen < types.size() ? int(types[chosen]->format) : 0;
    return presentation->save(request);
}

HRESULT saveByUser(KVPresentation *presentation)
{
    return presentation->hasFile() && !presentation->IsReadOnly() ? presentation->Save() : saveAsByUser(presentation);
}

HRESULT openByUser(KVApplication *application)
{
    const auto shell = application->shellService();
    if (!shell)
        return E_FAIL;
    constexpr int SeveralFiles = 0x200;
    IKSettings *settings = application->settings();
    const QString last = settings->text(Setting::LastOpenFilePath);
    const QString patterns = openPatterns().join(QLatin1Char(';'));
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Open"));
    // The remembered folder may be gone by now; then the default one is used.
    parameters.addString(
        QStringLiteral("InitialDir"), QFileInfo(last).isDir() ? last : settings->text(Setting::DefaultFileLocation));
    parameters.addString(QStringLiteral("Filter"),
        QStringList { text("Presentations"), patterns, text("All files"), QStringLiteral("*.*") }.join(
            QLatin1Char('|')));
    parameters.addString(QStringLiteral("Options"), QString::number(SeveralFiles));
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(OpenFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return S_FALSE;
    HRESULT result = S_OK;
    const QString chosen = mapValue(answer.get(), u"FileNames");
    // A name may hold what stands between several.
    const QStringList paths =
        QFileInfo::exists(chosen) ? QStringList(chosen) : chosen.split(QLatin1Char(';'), Qt::SkipEmptyParts);
    for (const QString &path : paths) {
        // Set before opening, so the folder is remembered even when the file fails to open.
        settings->setText(Setting::LastOpenFilePath, QFileInfo(path).path());
        const HRESULT hr = application->presentations()->openFile(path, VynOpenArgs(), nullptr);
        // A failure doesn't keep the other files from being opened; the last one is what the
        // caller hears of.
        result = FAILED(hr) ? hr : result;
    }
    return result;
}
