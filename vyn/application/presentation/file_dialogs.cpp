#include "vyn/application/presentation/file_dialogs.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/markup/filter_service.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QFileInfo>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

/// "Presentation|*.pptx|Template|*.potx"
static QString saveFilter(const std::vector<const FileType *> &types)
{
    QStringList entries;
    for (const FileType *type : types)
        entries << text(type->description) << QLatin1Char('*') + QLatin1String(type->extension);
    return entries.join(QLatin1Char('|'));
}

static std::vector<const FileType *> savedTypes()
{
    std::vector<const FileType *> types;
    for (const FileType &type : fileTypes()) {
        if (type.directions & FilterSave)
            types.push_back(&type);
    }
    return types;
}

QString fileNameFromTitle(QString title)
{
    static const QString ends = QStringLiteral("\r\n\v\f~`@#$%^&-_=+'—([{·‘“〈《「『【〔〖（．［｛￡￥!),.:;?]}¨ˇˉ―‖’”…∶、。〃々〉》」』】〕〗"
                                               "！＂＇），：；？］｀｜｝～￠\\/*\"<>|");
    constexpr int Longest = 100;
    title.remove(QLatin1Char('\t')).remove(QChar(0x3000));
    QString phrase;
    for (const QChar c : title + QLatin1Char('.')) {
        if (!ends.contains(c) && c.isPrint())
            phrase += c;
        else if (const QString name = phrase.trimmed(); name.isEmpty())
            phrase.clear();
        else
            return name.left(Longest).trimmed();
    }
    return {};
}

/// What people would type: the title of the talk.
static QString proposedName(KVPresentation *presentation)
{
    if (presentation->hasFile())
        return QFileInfo(presentation->fullPath()).completeBaseName();
    int slides = 0;
    presentation->coreDocument()->slides()->getCount(&slides);
    const QString name
        = slides ? fileNameFromTitle(slideTitleText(presentation->coreDocument()->slides()->item(0))) : QString();
    return name.isEmpty() ? presentation->fullPath() : name;
}

static const NamedText MacrosGetLost { "vyn_vyncore",
    "The following features cannot be saved in macro-free presentations:\n · VB project\nTo save a file with these "
    "features, click No, and then choose a macro-enabled file type in the File Type list.\nTo continue saving as a "
    "macro-free presentation, click Yes.\n",
    "VY_SAVEMACROWARNING_JSDISABLED" };

/// The user may still choose a kind of file that keeps them.
static bool mayLoseMacros(KVPresentation *presentation, int format)
{
    const bool loses = format == FormatPptx || format == FormatPotx || format == FormatPpsx;
    return !loses || !presentation->coreDocument()->hasVbaProject()
        || presentation->application()->showMessage(MacrosGetLost.text(), BoxYesNo | BoxInformation) == AnswerYes;
}

namespace {
struct Target {
    QString path; ///< empty: the user chose none
    int format = 0;
};
}

static Target askForTarget(KVPresentation *presentation, IKShellService *shell)
{
    std::vector<const FileType *> types = savedTypes();
    const auto current = std::find_if(
        types.begin(), types.end(), [=](const FileType *type) { return type->format == presentation->format(); });
    const int index = current == types.end() ? 0 : int(current - types.begin());
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Save As"));
    parameters.addString(QStringLiteral("InitialDir"),
        presentation->hasFile() ? QFileInfo(presentation->fullPath()).path()
                                : presentation->application()->settings()->text(Setting::DefaultFileLocation));
    parameters.addString(QStringLiteral("DefaultFileName"), proposedName(presentation));
    parameters.addString(QStringLiteral("Filter"), saveFilter(types) + QStringLiteral("|PDF|*.pdf"));
    parameters.addString(QStringLiteral("FilterIndex"), QString::number(index + 1));
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(SaveFileBox, &parameters, answer.put()) != InputChosen || !answer)
        return {};
    const size_t chosen = size_t(mapValue(answer.get(), u"FilterIndex").toInt() - 1);
    return { mapValue(answer.get(), u"FileNames"),
        chosen < types.size()        ? int(types[chosen]->format)
            : chosen == types.size() ? int(FormatPdf)
                                     : int(FormatUnknown) };
}

static HRESULT save(KVPresentation *presentation, KSaveRequest &request, SaveWay way)
{
    const HRESULT begun = presentation->saving().start(request);
    return FAILED(begun) || way == SaveWay::GoesOn ? begun : presentation->saving().wait();
}

HRESULT saveAsByUser(KVPresentation *presentation, SaveWay way)
{
    const auto shell = presentation->application()->shellService();
    if (!shell)
        return E_FAIL;
    Target target;
    do {
        target = askForTarget(presentation, shell.get());
        if (target.path.isEmpty())
            return S_FALSE;
    } while (!mayLoseMacros(presentation, target.format));
    if (target.format == FormatPdf) {
        if (!mayFixPages(presentation))
            return S_FALSE;
        PdfRequest request;
        request.path = target.path;
        request.asSlides = true;
        tv_stdptr<IShellDialog> progress;
        HRESULT hr = shell->NewDialog(PdfProgressDialog, static_cast<IKPresentationInfo *>(presentation), nullptr,
            nullptr, &request, progress.put());
        if (SUCCEEDED(hr))
            progress->ShowModal();
        else if (FAILED(hr = exportPdf(presentation, request)))
            presentation->application()->showMessage(exportFailureText(target.path, hr), BoxWarning);
        // The presentation itself is not saved by that.
        return FAILED(hr) ? hr : S_FALSE;
    }
    if (isExportFormat(target.format)) {
        const HRESULT hr = exportWebPage(presentation, target.path);
        if (FAILED(hr))
            presentation->application()->showMessage(exportFailureText(target.path, hr), BoxWarning);
        return FAILED(hr) ? hr : S_FALSE;
    }
    KSaveRequest request;
    request.saveAs = true;
    request.path = target.path;
    request.format = target.format;
    return save(presentation, request, way);
}

HRESULT saveByUser(KVPresentation *presentation, SaveWay way)
{
    const bool canReplace
        = presentation->hasFile() && !presentation->IsReadOnly() && canSaveFormat(presentation->format());
    KSaveRequest request;
    const HRESULT saved = canReplace ? save(presentation, request, way) : S_OK;
    return canReplace && !request.wantsOtherName ? saved : saveAsByUser(presentation, way);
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
        settings->setText(Setting::LastOpenFilePath, QFileInfo(path).path());
        const HRESULT hr = application->presentations()->openFile(path, VynOpenArgs(), nullptr);
        result = FAILED(hr) ? hr : result;
    }
    return result;
}
